// Step 1, spread: the input in r parts, r = 8 or 4. For every j < n/r the r-point transform of x[j], x[j + n/r],
// x[j + 2n/r], … becomes a run of r values, in the place that j names when its bits are read backwards.
//
// Step 2, merge: four or eight neighbouring runs become one, until one is left.
//
// In between, registers of real parts alternate with registers of imaginary parts, so merges need no shuffles. Only the
// ports know how the caller keeps the data. They also settle the direction: a backward transform is a forward one with
// the parts exchanged on the way in and on the way out.

#include "dft/engine/power_of_two.h"

#include <algorithm>

#include "base/inline.h"
#include "dft/engine/butterflies.h"

namespace zyn::dft {
namespace {

// Ports. get(i) and put(i, unit) mean the unit that begins at value i, port + i the port that begins there.

/// The layout between the steps.
template <class T>
struct Units {
    T* data;

    Units operator+(Index i) const { return {data + 2 * i}; }
    Unit<T> get(Index i) const { return {fetch(data + 2 * i), fetch(data + 2 * i + lanes<T>)}; }
    void put(Index i, Unit<T> x) const
    {
        store(data + 2 * i, x.re);
        store(data + 2 * i + lanes<T>, x.im);
    }
};

template <class T, Direction direction>
struct InterleavedPort {
    T* data;

    InterleavedPort operator+(Index i) const { return {data + 2 * i}; }
    Unit<T> get(Index i) const
    {
        return exchange<direction>(parts_apart(fetch(data + 2 * i), fetch(data + 2 * i + lanes<T>)));
    }
    void put(Index i, Unit<T> x) const { store_interleaved(data + 2 * i, exchange<direction>(x)); }
};

template <class T>
struct SplitPort {
    T *re, *im;

    SplitPort operator+(Index i) const { return {re + i, im + i}; }
    Unit<T> get(Index i) const { return {fetch(re + i), fetch(im + i)}; }
    void put(Index i, Unit<T> x) const
    {
        store(re + i, x.re);
        store(im + i, x.im);
    }
};

template <class T, class Port>
struct Scaled {
    Port port;
    T scale;

    void put(Index i, Unit<T> x) const { port.put(i, scale * x); }
};

/// √½, as all results have it.
template <class T>
constexpr T half_root = sizeof(T) == 8 ? 0.7071067811865475 : 0.70710683f;

/// Four neighbours in each part of the input, `radix` parts in all. Each of these four columns becomes a run, in the
/// quarter of the output that the column's number names backwards.
template <int radix, class T, class In, class Out>
ALWAYS_INLINE inline void spread(In in, Index part, Out out, Index quarter)
{
    const Out to[] = {out, out + 2 * quarter, out + quarter, out + 3 * quarter};
#pragma GCC unroll 4
    for (int column = 0; column < 4; column += lanes<T>) {
        Values<Unit<T>, radix> x;
        const auto get = [&](int j) { return (in + j * part).get(column); };
        if constexpr (radix == 4)
            x = transform_4<Unit<T>>({get(0), get(1), get(2), get(3)});
        else
            transform_eight<Unit<T>>(
                get, [&x](int k, Unit<T> value) { x[k] = value; }, half_root<T>);
#pragma GCC unroll 4
        for (int k = 0; k < radix; k += lanes<T>) {
            transpose(&x[k]);
#pragma GCC unroll 4
            for (int lane = 0; lane < lanes<T>; ++lane) to[column + lane].put(k, x[k + lane]);
        }
    }
}

/// All of the input, from one array to another. Four neighbours at a time, so that the processor foresees what is read:
/// in the order of the runs 4096 doubles take 1.25 times as long. With all in the input's order, 32,768 floats do.
template <class T, class In, class Out>
[[gnu::flatten, gnu::noinline]] void spread_tiles(const Table<std::uint32_t>& tiles, Index n, In in, Out out)
{
    for (Index k = 0; k < std::ssize(tiles); ++k) {
        const Index i = tiles[k / 4] + k % 4;
        spread<8, T>(in + 4 * i, n / 8, out + 8 * Index(tiles[i]), n / 4);
    }
}

/// Each run becomes `radix` times as long. Run p of those that meet holds the inputs that p names backwards.
///
/// Four runs: 22 additions, 12 multiplications, 71 instructions, 12.4 cycles. The adders alone need 11, and no more
/// than six instructions begin in a cycle. Eight runs spill, but read and write less, and leave two passes of three: 85
/// % of the limit instead of 81 %, and 74 instead of 65 where the results are interleaved, which takes two shuffles and
/// a copy for each two values.
template <int radix, class T, class In, class Out>
[[gnu::flatten, gnu::noinline]] void merge(In in, Out out, Index n, Index run, const Unit<T>* rotations)
{
    for (Index begin = 0; begin < n; begin += radix * run) {
        const Unit<T>* w = rotations;
        for (Index i = begin; i < begin + run; i += lanes<T>, w += radix - 1) {
            const auto get = [&](int j) {
                const int place = radix == 4 ? j % 2 * 2 + j / 2 : j % 2 * 4 + j / 2 % 2 * 2 + j / 4;
                const Unit<T> x = in.get(i + place * run);
                return j ? x * w[j - 1] : x;
            };
            const auto put = [&](int k, Unit<T> x) { out.put(i + k * run, x); };
            if constexpr (radix == 4) {
                const auto x = transform_4<Unit<T>>({get(0), get(1), get(2), get(3)});
#pragma GCC unroll 4
                for (int k = 0; k < 4; ++k) put(k, x[k]);
            } else {
                transform_eight<Unit<T>>(get, put);
            }
        }
    }
}

/// How many values the workspace of a transform takes. Callers count on its size.
template <class T>
Index workspace_values(Index n)
{
    // log2, from the first length beyond the cache on
    constexpr int first = sizeof(T) == 8 ? 15 : 17;
    constexpr int doubles[] = {12, 12, 13, 14, 13, 14, 14, 14, 14, 14, 14, 14};
    constexpr int floats[] = {14, 14, 15, 16, 16, 15, 15, 16, 15, 15, 15};
    const int power = __builtin_ctzll(n);
    return power < first ? n : Index(1) << (sizeof(T) == 8 ? doubles : floats)[power - first];
}

}  // namespace

/// The fewer merges, the better, so most take eight runs. But beyond the cache, and where the parts lie in two arrays,
/// eight runs a power of two apart push each other out of the first-level cache: split data take 1.7 times as long.
template <class T>
PowerOfTwo<T>::PowerOfTwo(Index n, const QuarterWave<T>& wave, bool split)
    : n(n),
      room(workspace_values<T>(n)),
      first_run(n <= in_cache ? 8 : 4),
      eights_last(n <= in_cache && !split),
      tiles(n > in_cache ? n / (32 * 32) : n / (4 * first_run))
{
    const int doublings = __builtin_ctzll(n / first_run);
    change = first_run << (eights_last ? 2 * (2 * doublings % 3) : 3 * (doublings % 2));
    for (std::size_t i = 1; i < tiles.size(); ++i) tiles[i] = tiles[i / 2] / 2 + i % 2 * tiles.size() / 2;

    const Index step = wave.length() / n;
    rotations.reserve((n - first_run) / lanes<T>);
    for (Index run = first_run; run < n; run *= radix(run))
        for (Index i = 0; i < run; i += lanes<T>)
            for (int j = 1; j < radix(run); ++j) {
                Unit<T> w;
                for (int lane = 0; lane < lanes<T>; ++lane) {
                    const auto root = wave.root(j * (i + lane) * (n / (radix(run) * run)) * step);
                    w.re[lane] = root.re;
                    w.im[lane] = root.im;
                }
                rotations.push_back(w);
            }
}

/// Beyond the cache. Tiles of 32 rows, n / 32 apart, of 32 values change places in pairs, so `out` may be `in`. With
/// rows of 4 it takes 1.4 times as long at 2^20; spread straight into `out`, whose rows compete for the same places in
/// the cache, 65,536 values take 1.3 times as long.
template <class T>
template <class Port, class Data>
void PowerOfTwo<T>::spread_in_pairs(Port in, Data out) const
{
    constexpr int side = 32, backwards[] = {0, 4, 2, 6, 1, 5, 3, 7};
    const Index row = n / side;
    alignas(64) T memory[2][2 * side * side];
    const auto load = [&](Index from, int tile) {
        for (int i = 0; i < side / 4; ++i)
            for (int j = 0; j < side / 4; ++j)
                spread<4, T>(in + (side * from + i * row + 4 * j), n / 4,
                             Units<T>{memory[tile]} + (backwards[j] * side + 4 * backwards[i]), side * side / 4);
    };
    const auto store = [&](int tile, Index to) {
        for (int r = 0; r < side; ++r)
            for (int c = 0; c < side; c += lanes<T>)
                out.put(r * row + side * to + c, Units<T>{memory[tile]}.get(r * side + c));
    };
    for (Index i = 0; i < row / side; ++i) {
        const Index j = tiles[i];
        if (j < i) continue;
        load(i, 0);
        if (j > i) {
            load(j, 1);
            store(1, i);
        }
        store(0, j);
    }
}

template <class T>
Index PowerOfTwo<T>::work_bytes(Index n)
{
    return 2 * sizeof(T) * workspace_values<T>(n) + 32;
}

template <class T>
template <class In, class Out>
void PowerOfTwo<T>::merge_all(In in, Out out, Index length, Index run) const
{
    const Unit<T>* const w = &rotations[(run - first_run) / lanes<T>];
    if (radix(run) == 4)
        merge<4, T>(in, out, length, run, w);
    else
        merge<8, T>(in, out, length, run, w);
}

/// From the first runs to one, part by part as long as a cache is too small. What fits the workspace is merged there:
/// the arrays of split data, a power of two apart, would push each other out of the cache.
template <class T>
template <class Data, class Out>
void PowerOfTwo<T>::finish(Data data, T* middle, Out out, Index length) const
{
    const Units<T> units{middle};
    const Index part = length / radix(length / 2);
    if (length > std::min(room, in_cache)) {
        for (Index i = 0; i < length; i += part) finish(data + i, middle, data + i, part);
        merge_all(data, out, length, part);
    } else if (length > in_first_cache) {
        for (Index i = 0; i < length; i += part) finish(data + i, middle + 2 * i, units + i, part);
        merge_all(units, out, length, part);
    } else if (part == first_run) {
        merge_all(data, out, length, part);
    } else {
        merge_all(data, units, length, first_run);
        for (Index run = first_run * radix(first_run); run < part; run *= radix(run))
            merge_all(units, units, length, run);
        merge_all(units, out, length, part);
    }
}

template <class T>
template <class Data, class Port>
void PowerOfTwo<T>::finish(Data data, T* middle, Port out, T scale) const
{
    if (scale == 1)
        finish(data, middle, out, n);
    else
        finish(data, middle, Scaled<T, Port>{out, scale}, n);
}

template <class T>
void PowerOfTwo<T>::complex(Direction direction, const T* in, T* out, T* work, T scale) const
{
    const auto run = [&]<Direction d>() {
        using Port = InterleavedPort<T, d>;
        if (n <= in_cache) {
            T* const middle = in == out ? work : out;
            spread_tiles<T>(tiles, n, Port{const_cast<T*>(in)}, Units<T>{middle});
            finish(Units<T>{middle}, middle, Port{out}, scale);
        } else {
            spread_in_pairs(Port{const_cast<T*>(in)}, Units<T>{out});
            finish(Units<T>{out}, work, Port{out}, scale);
        }
    };
    if (direction == Direction::forward)
        run.template operator()<Direction::forward>();
    else
        run.template operator()<Direction::backward>();
}

template <class T>
void PowerOfTwo<T>::split(const T* re, const T* im, T* out_re, T* out_im, T* work, T scale) const
{
    const SplitPort<T> out{out_re, out_im};
    if (n <= in_cache) {
        spread_tiles<T>(tiles, n, SplitPort<T>{const_cast<T*>(re), const_cast<T*>(im)}, Units<T>{work});
        finish(Units<T>{work}, work, out, scale);
    } else {
        spread_in_pairs(SplitPort<T>{const_cast<T*>(re), const_cast<T*>(im)}, out);
        finish(out, work, out, scale);
    }
}

template class PowerOfTwo<float>;
template class PowerOfTwo<double>;

}  // namespace zyn::dft
