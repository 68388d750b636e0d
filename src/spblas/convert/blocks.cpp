// Compressed rows and compressed rows of square blocks.
#include <algorithm>

#include "serv/work_buffer.h"
#include "spblas/convert/job.h"

namespace zyn::spblas {
namespace {

/// Where a block's elements lie in memory.
struct Layout {
    Index row_step, column_step, size;
    Index operator()(Index row, Index column) const { return row * row_step + column * column_step; }
};
// job[2] is the base of jab and iab and settles the layout too: with 0 a block lies row by row,
// otherwise column by column. With lb = 3 the element (1, 2) lies at 1 * 3 + 2 = 5 or at 1 + 2 * 3
// = 7.
template <class Int>
Layout layout(const Int* job, Index lb)
{
    return job[2] == 0 ? Layout{lb, 1, lb * lb} : Layout{1, lb, lb * lb};
}

/// Blocks of a row of blocks come in the order in which their first entry is met.
template <class Int>
Int to_blocks(const Int* job, Index m, Index lb, Index ldabsr, const double* acsr, const Int* ja, const Int* ia,
              double* absr, Int* jab, Int* iab)
{
    if (lb < 1) return 1;
    if (lb > ldabsr / lb) return 2;  // the square may not fit into 64 bits
    const Index base = job[1], to_base = job[2];
    const bool only_counts = job[5] == -1, fills = job[5] > 0;
    // m is rounded up to whole blocks: m = 5 and lb = 2 give 4 / 2 + 1 = 3.
    const Index rows = m < 1 ? 0 : (m - 1) / lb + 1;  // of blocks, and as many columns
    // The last block that was begun in each column of blocks, counted from 1.
    const WorkBuffer buffer(std::max<Index>(rows, 1) * sizeof(Int));
    if (!buffer) return no_memory;
    Int* const last = static_cast<Int*>(buffer.get());
    std::fill_n(last, rows, Int(0));

    const Layout at = layout(job, lb);
    Index blocks = 0;
    bool complete = true;
    iab[0] = static_cast<Int>(to_base);
    for (Index row = 0; row < rows; ++row) {
        const Index before = blocks;
        Int* const numbers = only_counts ? jab : jab + before;  // counting needs room for one row of blocks
        for (Index i = row * lb; i < std::min(row * lb + lb, m); ++i)
            for (Index p = ia[i] - base; p < ia[i + 1] - base; ++p) {
                const Index j = ja[p] - base;
                // The limit is the rounded size, not m: with m = 5 and lb = 2 column 5 still has a
                // place in the last block, column 6 has none.
                if (!is_inside(j, rows * lb)) {
                    complete = false;
                    continue;
                }
                const Index column = j / lb;
                // Block numbers only grow, so a number up to before belongs to an earlier row of
                // blocks, and last needs no clearing between rows. With before = 4, a 3 begins
                // block 5, and a 5 finds it again.
                if (last[column] <= before) {
                    numbers[blocks - before] = static_cast<Int>(column + to_base);
                    // Entries set only some of the elements. The ldabsr - lb * lb places behind a
                    // block are left as they are.
                    if (fills) std::fill_n(absr + blocks * ldabsr, at.size, 0.0);
                    last[column] = static_cast<Int>(++blocks);
                }
                // Of several entries in the same place the last one stays; they aren't added up.
                if (fills) absr[(last[column] - 1) * ldabsr + at(i - row * lb, j - column * lb)] = acsr[p];
            }
        if (!only_counts) iab[row + 1] = static_cast<Int>(to_base + blocks);
    }
    // Replaces the base written above; the rest of iab isn't touched when only counting.
    if (only_counts) iab[0] = static_cast<Int>(blocks);
    return complete ? 0 : outside;
}

/// All elements of the blocks become entries, zeros too.
template <class Int>
Int from_blocks(const Int* job, Index rows, Index lb, const Int* ldabsr, double* acsr, Int* ja, Int* ia,
                const double* absr, const Int* jab, const Int* iab)
{
    const bool fills = job[5] != 0;
    // ldabsr is read only where values are copied.
    const Index base = job[1], from_base = job[2], distance = fills ? *ldabsr : 0;
    const Layout at = layout(job, lb);
    // The size of the result is known beforehand, lb * lb entries for a block, so nothing is
    // written if ia couldn't hold its last end.
    if (rows > 0 && lb > 0 && !has_positions<Int>((Index(iab[rows]) - iab[0]) * at.size, base)) return no_memory;
    Index count = 0;
    ia[0] = static_cast<Int>(base);
    for (Index row = 0; row < rows; ++row)
        for (Index i = 0; i < lb; ++i) {
            for (Index k = iab[row] - from_base; k < iab[row + 1] - from_base; ++k)
                for (Index j = 0; j < lb; ++j, ++count) {
                    // With both bases 1 and lb = 2, block column 3 gives columns 5 and 6.
                    ja[count] = static_cast<Int>(base + (jab[k] - from_base) * lb + j);
                    if (fills) acsr[count] = absr[k * distance + at(i, j)];
                }
            ia[row * lb + i + 1] = static_cast<Int>(base + count);
        }
    return 0;
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

// m counts rows of entries on the way to blocks, but rows of blocks on the way back, where ia
// needs m * lb + 1 places.
#define ROUTINE(Int, width)                                                                                           \
    ZYN_EXPORT void zyn_spblas_##width##zyn_dcsrbsr(const Int* job, const Int* m, const Int* lb, const Int* ldabsr,   \
                                                    double* acsr, Int* ja, Int* ia, double* absr, Int* jab, Int* iab, \
                                                    Int* info)                                                        \
    {                                                                                                                 \
        *info = job[0] == 0 ? to_blocks(job, *m, *lb, *ldabsr, acsr, ja, ia, absr, jab, iab)                          \
                            : from_blocks(job, *m, *lb, ldabsr, acsr, ja, ia, absr, jab, iab);                        \
    }
ROUTINE(int64_t, )
ROUTINE(int32_t, lp64_)
