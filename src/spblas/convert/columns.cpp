// Compressed rows and compressed columns: either is the transpose of the other.
#include "spblas/convert/job.h"
#include "spblas/counting_sort.h"

namespace zyn::spblas {
namespace {

// The matrix is square, and each set of arrays keeps its base whichever way the work goes: job[1]
// for ja and ia, job[2] for ja1 and ia1.
template <class Int>
void convert(const Int* job, Index m, double* acsr, Int* ja, Int* ia, double* acsc, Int* ja1, Int* ia1)
{
    // With job[5] = 0 transpose gets no values to read or write, so acsr and acsc stay untouched.
    double* const values = job[5] == 0 ? nullptr : acsr;
    double* const values1 = job[5] == 0 ? nullptr : acsc;
    // The direction only makes the two sets change places.
    if (job[0] == 0)
        transpose<double, Int>(m, m, {values, ja, ia, job[1]}, {values1, ja1, ia1, job[2]});
    else
        transpose<double, Int>(m, m, {values1, ja1, ia1, job[2]}, {values, ja, ia, job[1]});
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ROUTINE(Int, width)                                                                                       \
    ZYN_EXPORT void zyn_spblas_##width##zyn_dcsrcsc(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, \
                                                    double* acsc, Int* ja1, Int* ia1)                             \
    {                                                                                                             \
        convert(job, *m, acsr, ja, ia, acsc, ja1, ia1);                                                           \
    }
ROUTINE(int64_t, )
ROUTINE(int32_t, lp64_)
