// What the solvers on rectangles, boxes and the sphere share: stages of a commit, places of the tables, work, means.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "pde/diagnostics.h"
#include "pde/systems.h"
#include "zyn/serv.h"

namespace zyn::pde {

template <class R>
int64_t fail(int64_t status, int64_t code, const int64_t* ipar, const R* dpar)
{
    report_solver(code, ipar, dpar);
    return status;
}

/// A digit 9 in the code skips a stage of commit.
struct Stages {
    bool known, set_up, fold, scale;

    explicit Stages(int64_t code)
        : known(false), set_up(code % 10 == 0), fold(code / 10 % 10 == 0), scale(code / 100 == 0)
    {
        for (const int64_t one : {0, 9, 90, 99, 900, 909, 990, 999}) known |= code == one;
    }
    bool none() const { return !set_up && !fold && !scale; }
};

/// Places of up to four tables in dpar, one behind the other; 0: there is none.
class Layout {
public:
    explicit Layout(const std::array<Index, 4>& lengths)
    {
        Index next = ZYN_PDEPL_TABLES + 1;
        for (int table = 0; table < 4; ++table)
            if (lengths[table]) {
                places[2 * table] = next;
                places[2 * table + 1] = next + lengths[table] - 1;
                next += lengths[table];
            }
    }
    void store(int64_t* ipar) const
    {
        for (int i = 0; i < 8; ++i)
            if (places[i]) ipar[ZYN_PDEPL_POSITIONS + i] = places[i];
    }
    bool is_stored(const int64_t* ipar) const
    {
        for (int i = 0; i < 8; ++i)
            if (places[i] && ipar[ZYN_PDEPL_POSITIONS + i] != places[i]) return false;
        return true;
    }

private:
    int64_t places[8] = {};
};

/// The eigenvalues along the first two axes; on the sphere those along the longitude, and the latitudes' sines.
enum Table { lambda_x, lambda_y, transform_1, transform_2, lambda = lambda_x, sines_of_latitudes = lambda_y };

template <class R>
R* table(Table which, const int64_t* ipar, R* dpar)
{
    return dpar + ipar[ZYN_PDEPL_POSITIONS + 2 * which] - 1;
}

/// The arrays of a solver's first or second transform, which lie within the solver's.
template <class R>
std::pair<int64_t*, R*> inner_arrays(bool second, int64_t* ipar, R* dpar)
{
    return {ipar + (second ? ZYN_PDEPL_TRANSFORM_2 : ZYN_PDEPL_TRANSFORM_1),
            table(second ? transform_2 : transform_1, ipar, dpar)};
}

struct InnerTransform {
    zyn_dft_record** handle;
    Index n;
    int kind;
    Table line;       // its commit looks at the ends of this table, which are 0
    int commit_code;  // of the message when that fails
};

/// The status: 0, or that of a failure.
template <class R, std::size_t count>
int64_t set_up_transforms(const std::array<InnerTransform, count>& transforms, int64_t* ipar, R* dpar)
{
    // In this order: the last number of one table takes a place that the other one's commit has read before.
    for (std::size_t i = 0; i < count; ++i) {
        const auto [integers, reals] = inner_arrays(i, ipar, dpar);
        init_transform(transforms[i].n, transforms[i].kind, integers, reals);
        integers[ZYN_PDETT_ERRORS] = ipar[ZYN_PDEPL_ERRORS];
        integers[ZYN_PDETT_WARNINGS] = ipar[ZYN_PDEPL_WARNINGS];
        integers[ZYN_PDETT_PRINTER] = ipar[ZYN_PDEPL_PRINTER];
        integers[ZYN_PDETT_USER_THREADS] = ipar[ZYN_PDEPL_THREADS];
    }
    for (std::size_t i = 0; i < count; ++i) {
        const auto [integers, reals] = inner_arrays(i, ipar, dpar);
        const R* line = table(transforms[i].line, ipar, dpar);
        if (commit_transform(line, transforms[i].handle, integers, reals))
            return fail(ZYN_PDE_TRANSFORM_FAILED, transforms[i].commit_code, ipar, dpar);
    }
    return 0;
}

template <class R>
Transform<R> inner_transform(bool second, zyn_dft_record** handle, int64_t* ipar, R* dpar)
{
    const auto [integers, reals] = inner_arrays(second, ipar, dpar);
    return committed_transform<R>(handle, integers, reals);
}

/// Work for as many threads as ipar tells; null when there is no memory, or no number for its size.
class SolverWork {
public:
    SolverWork(Index points, int64_t threads)
    {
        uint64_t bytes;
        if (!__builtin_mul_overflow(std::max<int64_t>(threads, 1), points, &bytes) &&
            !__builtin_mul_overflow(bytes, work_for_a_point, &bytes) && bytes <= INT64_MAX)
            memory = zyn_serv_zyn_malloc(bytes, 64);
    }
    ~SolverWork() { zyn_serv_zyn_free(memory); }
    SolverWork(const SolverWork&) = delete;
    SolverWork& operator=(const SolverWork&) = delete;
    void* get() const { return memory; }

private:
    void* memory = nullptr;
};

template <class R>
void take_out_mean(R* values, Index count)
{
    double sum = 0;
    for (Index i = 0; i < count; ++i) sum += values[i];
    const R mean = static_cast<R>(sum / static_cast<double>(count));
    for (Index i = 0; i < count; ++i) values[i] -= mean;
}

/// (2 ratio sin(m angle))² for the modes m from 0 on; staggered: with 2m + 1 in place of m.
struct Eigenvalues {
    double ratio, angle;
    bool staggered = false;

    double operator()(Index m) const
    {
        const double root = std::sin(static_cast<double>(staggered ? 2 * m + 1 : m) * angle) * (2 * ratio);
        return root * root;
    }
};

inline void store(int64_t result, int64_t* ipar, int64_t* status) { ipar[ZYN_PDEPL_STATUS] = *status = result; }

}  // namespace zyn::pde
