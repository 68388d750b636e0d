#include "dft/engine/stages.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "base/lanes.h"

namespace zyn::dft {
namespace {

/// Fours, one two in front of them, then odd primes, the largest last. Empty when a prime is too large for its O(n · p)
/// to pay, or when there is only one factor.
template <class T>
Table<int> factors(Index n)
{
    constexpr int largest_divisor = sizeof(T) == 8 ? 90 : 50;
    const bool even = n % (sizeof(T) == 8 ? 2 : 4) == 0;
    Table<int> found;
    for (; n % 4 == 0; n /= 4) found.push_back(4);
    if (n % 2 == 0) {
        found.insert(found.begin(), 2);
        n /= 2;
    }
    for (int divisor = 3; n >= divisor * divisor;)
        if (n % divisor == 0) {
            found.push_back(divisor);
            n /= divisor;
        } else if ((divisor += 2) > largest_divisor) {
            return {};
        }
    if (found.empty() || n == 1 || n > (even ? 150 : largest_divisor)) return {};
    found.push_back(static_cast<int>(n));
    return found;
}

/// Radices of small factors, and the nanoseconds that a pass over 1200 doubles takes. 4 and 2 count for more: a
/// transform that begins with 4 takes longer, and long ones wait for memory in each pass.
struct Pass {
    int radix, time;
};
constexpr Pass passes[] = {{15, 1197}, {12, 885}, {10, 976}, {8, 741}, {7, 977},
                           {6, 725},   {5, 799},  {4, 580},  {3, 558}, {2, 500}};

/// The radices below `end` whose product is n and whose passes take the least time. One is a multiple of `unit`.
class Fastest {
public:
    Fastest(Index n, Index end, Index unit) : end(end), unit(unit) { search(n, passes, 0); }
    Table<int> radices;

private:
    void search(Index n, const Pass* pass, int time)
    {
        if (time >= least) return;
        if (n == 1 && std::any_of(chosen.begin(), chosen.end(), [&](int radix) { return radix % unit == 0; })) {
            radices = chosen;
            least = time;
        }
        for (; pass != std::end(passes); ++pass)
            if (n % pass->radix == 0 && pass->radix < end) {
                chosen.push_back(pass->radix);
                search(n / pass->radix, pass, time + pass->time);
                chosen.pop_back();
            }
    }

    Index end, unit;
    int least = 1 << 30;
    Table<int> chosen;
};

/// Large primes first. The last radix lines up the columns of all other stages with the lanes of the registers.
template <class T>
Table<int> natural_radices(Index n)
{
    Table<int> radices = factors<T>(n);
    radices.erase(radices.begin(), std::find_if(radices.begin(), radices.end(), [](int factor) { return factor > 7; }));
    std::reverse(radices.begin(), radices.end());
    Index rest = n;
    for (const int prime : radices) rest /= prime;
    if (rest == 1) return radices;

    const Index unit = std::gcd(n, lanes<T>);
    Table<int> small = Fastest(rest, n, unit).radices;
    std::swap(small.back(), *std::find_if(small.begin(), small.end(), [&](int radix) { return radix % unit == 0; }));
    radices.insert(radices.end(), small.begin(), small.end());
    return radices;
}

template <class T>
Stages<T> stages_of(Index n, const Table<int>& factors, const Table<ComplexOf<T>>& roots)
{
    Stages<T> all;
    all.n = n;
    for (const int factor : factors) {
        Stage<T>& stage = all.stages.emplace_back();
        stage.radix = factor;
        if (factor > 16) stage.roots = every_root(roots, factor);
    }
    return all;
}

}  // namespace

template <class T>
bool has_stages(Index n)
{
    return !factors<T>(n).empty();
}

template <class T>
Stages<T> natural_stages(Index n, const Table<ComplexOf<T>>& roots)
{
    const Table<int> radices = natural_radices<T>(n);
    Stages<T> all = stages_of<T>(n, radices, roots);
    Index stride = 1, largest = radices.back() > 16 ? radices.back() : 0;
    all.starts = {0};
    for (std::size_t level = 0; level + 1 < radices.size(); ++level) {
        Stage<T>& stage = all.stages[level];
        stage.stride = stride;
        stage.columns = n / stride / stage.radix;
        stage.blocks = level && all.sweeps(level - 1) ? all[level - 1].blocks * all[level - 1].radix : 1;
        if (all.sweeps(level)) {
            Table<Index> next;
            for (const Index start : all.starts)
                for (int j = 0; j < stage.radix; ++j) next.push_back(start + j * stride);
            all.starts.swap(next);
        }
        stride *= stage.radix;

        // Columns in groups of as many as a pass takes at once, leg after leg. Column 0 of an odd number needs none.
        const bool apart = stage.columns % lanes<T> == 0;
        const int together = apart ? lanes<T> : lanes<T> / 2;
        const Index step = static_cast<Index>(roots.size()) / stage.length();
        stage.rotations.reserve(2 * (stage.radix - 1) * stage.columns);
        for (Index column = apart ? 0 : stage.columns % 2; column < stage.columns; column += together)
            for (int leg = 1; leg < stage.radix; ++leg) {
                const auto* root = &roots[leg * column * step];
                const auto add = [&](T part) { stage.rotations.push_back(part); };
                if (apart) {
                    for (int i = 0; i < together; ++i) add(root[i * leg * step].re);
                    for (int i = 0; i < together; ++i) add(root[i * leg * step].im);
                } else {
                    for (int i = 0; i < together; ++i) add(root[i * leg * step].re), add(root[i * leg * step].im);
                }
            }
        if (stage.radix > 16) largest = std::max<Index>(largest, apart ? lanes<T> * stage.radix : stage.radix);
    }
    all.stages.back().stride = stride;

    // Beyond 256 KB, parts are solved together whose input fills 512 bytes from each place on.
    constexpr Index in_cache = (1 << 18) / (2 * sizeof(T)), together = 512 / (2 * sizeof(T));
    while (n > in_cache && std::ssize(all.neighbours) < together && !all.sweeps(all.outer)) {
        const Stage<T>& stage = all[all.outer++];
        Table<Index> next;
        for (int j = 0; j < stage.radix; ++j)
            for (const Index place : all.neighbours) next.push_back(place + j * stage.columns);
        all.neighbours.swap(next);
    }
    all.work_bytes = 2 * sizeof(T) * (n + largest) + 64;
    return all;
}

template <class T>
Stages<T> scrambled_stages(Index n, const Table<ComplexOf<T>>& roots)
{
    Table<int> radices = factors<T>(n);
    std::reverse(radices.begin(), radices.end());
    Stages<T> all = stages_of<T>(n, radices, roots);
    Table<Index> frequencies = {0};  // the known digits of the frequency, for each group of a stage
    Index columns = n, largest = 0;
    for (Stage<T>& stage : all.stages) {
        columns /= stage.radix;
        stage.columns = columns;
        const Index groups = static_cast<Index>(frequencies.size()), step = static_cast<Index>(roots.size()) / n;
        stage.rotations.reserve(2 * (stage.radix - 1) * groups);
        for (const Index frequency : frequencies)
            for (int leg = 1; leg < stage.radix; ++leg) {
                const auto root = roots[frequency * leg * columns * step];
                stage.rotations.insert(stage.rotations.end(), {root.re, root.im});
            }
        if (columns > 1) {
            Table<Index> next;
            next.reserve(groups * stage.radix);
            for (const Index frequency : frequencies)
                for (int leg = 0; leg < stage.radix; ++leg) next.push_back(frequency + leg * groups);
            frequencies.swap(next);
        }
        if (stage.radix > 16) largest = std::max<Index>(largest, stage.radix);
    }
    all.work_bytes = largest ? 2 * sizeof(T) * largest + 64 : 0;
    return all;
}

#define INSTANTIATE(T)                                                       \
    template bool has_stages<T>(Index);                                      \
    template Stages<T> natural_stages<T>(Index, const Table<ComplexOf<T>>&); \
    template Stages<T> scrambled_stages<T>(Index, const Table<ComplexOf<T>>&);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace zyn::dft
