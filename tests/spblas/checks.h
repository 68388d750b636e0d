// Kernels of any storage against the product in spblas/matrix.h. The matrix is square; `multiply` and `solve` call the
// kernel.
#pragma once

#include <algorithm>

#include "spblas/matrix.h"

/// check<numbers, integers>(name, kernel) for both kernels of a name
#define CHECK_BOTH(check, p, code)                                \
    check<zyn_##p, std::int64_t>(#p #code, zyn_spblas_##p##code); \
    check<zyn_##p, std::int32_t>(#p #code, zyn_spblas_lp64_##p##code);

namespace testing_support {

template <class T>
void fill(Guarded<T>& numbers)
{
    for (T& x : numbers) x = random_whole<T>();
}

/// Where element (i, j) of a dense matrix lies.
struct Place {
    bool by_rows;
    Index ld;
    Index operator()(Index i, Index j) const { return by_rows ? i * ld + j : i + j * ld; }
};

/// y += alpha op(A) x for the rows first..last of A, by multiply(alpha, x, y)
template <class T, class Multiply>
void check_vector(const std::string& name, const SparseMatrix<T>& a, Index first, Index last, Multiply multiply)
{
    const T alpha = random_whole<T>();
    Guarded<T> x(a.rows.size()), y(a.rows.size());
    fill(x), fill(y);
    std::vector<T> expected(y.begin(), y.end());
    a.multiply(
        Letters(name), first - 1, last - 1, alpha, [&](Index i) { return x[i]; },
        [&](Index i) -> T& { return expected[i]; });
    multiply(alpha, x.data(), y.data());
    expect_equal(name, y, expected);
}

/// C += alpha op(A) B for the columns first..last of 19, which make whole blocks and every kind of rest, by
/// multiply(alpha, b, ldb, c, ldc)
template <class Int, class T, class Multiply>
void check_columns(const std::string& name, const SparseMatrix<T>& a, Index first, Index last, Multiply multiply)
{
    const Letters k(name);
    const Index m = a.rows.size(), n = 19;
    const bool by_rows = k.base == '0';
    const T alpha = random_whole<T>();
    const Int ldb = static_cast<Int>((by_rows ? n : m) + 1), ldc = ldb + 1;
    const Place in_b = {by_rows, ldb}, in_c = {by_rows, ldc};
    Guarded<T> b((by_rows ? m : n) * ldb, 1), c((by_rows ? m : n) * ldc, 1);
    fill(b), fill(c);
    std::vector<T> expected(c.begin(), c.end());
    for (Index j = first - 1; j < last; ++j)
        a.multiply(
            k, 0, m - 1, alpha, [&](Index i) { return b[in_b(i, j)]; },
            [&](Index i) -> T& { return expected[in_c(i, j)]; });
    multiply(alpha, b.data(), &ldb, c.data(), &ldc);
    expect_equal(name, c, expected);
}

/// op(A) x = alpha y for the columns first..last, by solve(y). What else lies in y has to stay.
template <class T, class Solve>
void check_solution(const std::string& name, const SparseMatrix<T>& a, double alpha, Index first, Index last,
                    Place place, Solve solve)
{
    const Index m = a.rows.size();
    Guarded<T> y((place.by_rows ? m : std::max<Index>(last, 1)) * place.ld, 1);
    fill(y);
    const std::vector<T> solution(y.begin(), y.end());
    for (Index j = first - 1; j < last; ++j) {
        for (Index i = 0; i < m; ++i) y[place(i, j)] = T{};
        a.multiply(
            Letters(name), 0, m - 1, number<T>({1 / alpha, 0}), [&](Index i) { return solution[place(i, j)]; },
            [&](Index i) -> T& { return y[place(i, j)]; });
    }
    solve(y.data());
    expect_equal(name, y, solution);
}

}  // namespace testing_support
