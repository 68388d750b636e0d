// What the solvers on rectangles, boxes and the sphere share: stages of a commit, places of the tables, work, means.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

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

enum Table { lambda_x, lambda_y, transform_1, transform_2 };  // the sphere: eigenvalues and sines

template <class R>
R* table(Table which, const int64_t* ipar, R* dpar)
{
    return dpar + ipar[ZYN_PDEPL_POSITIONS + 2 * which] - 1;
}

/// One of a solver's transforms: its arrays lie within the solver's.
template <class R>
struct InnerTransform {
    zyn_dft_record** handle;
    Index n;
    int kind;
    Table samples;
    int commit_code;
};

/// The status: 0, or that of a failure.
template <class R, std::size_t count>
int64_t set_up_transforms(const std::array<InnerTransform<R>, count>& transforms, int64_t* ipar, R* dpar)
{
    const auto section = [&](std::size_t i) { return ipar + (i ? ZYN_PDEPL_TRANSFORM_2 : ZYN_PDEPL_TRANSFORM_1); };
    const auto reals = [&](std::size_t i) { return table(i ? transform_2 : transform_1, ipar, dpar); };
    // In this order: the last number of one table takes a place that the other one's commit has read before.
    for (std::size_t i = 0; i < count; ++i) {
        init_transform(transforms[i].n, transforms[i].kind, section(i), reals(i));
        section(i)[ZYN_PDETT_ERRORS] = ipar[ZYN_PDEPL_ERRORS];
        section(i)[ZYN_PDETT_WARNINGS] = ipar[ZYN_PDEPL_WARNINGS];
        section(i)[ZYN_PDETT_PRINTER] = ipar[ZYN_PDEPL_PRINTER];
        section(i)[ZYN_PDETT_USER_THREADS] = ipar[ZYN_PDEPL_THREADS];
    }
    for (std::size_t i = 0; i < count; ++i) {
        const R* samples = table(transforms[i].samples, ipar, dpar);
        if (commit_transform(samples, transforms[i].handle, section(i), reals(i)))
            return fail(ZYN_PDE_TRANSFORM_FAILED, transforms[i].commit_code, ipar, dpar);
    }
    return 0;
}

template <class R>
Transform<R> inner_transform(int which, zyn_dft_record** handle, const int64_t* ipar, R* dpar)
{
    return committed_transform(handle, ipar + (which ? ZYN_PDEPL_TRANSFORM_2 : ZYN_PDEPL_TRANSFORM_1),
                               static_cast<const R*>(table(which ? transform_2 : transform_1, ipar, dpar)));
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

/// (2 ratio sin(angle m))² + constant for m = 0 … n
template <class R, class Angle>
void fill_eigenvalues(R* values, Index n, R ratio, R constant, Angle angle)
{
    for (Index m = 0; m <= n; ++m) {
        const R root = static_cast<R>(std::sin(static_cast<double>(angle(static_cast<R>(m))))) * (2 * ratio);
        values[m] = root * root + constant;
    }
}

inline void store(int64_t result, int64_t* ipar, int64_t* status) { ipar[ZYN_PDEPL_STATUS] = *status = result; }

}  // namespace zyn::pde
