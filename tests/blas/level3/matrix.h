// Matrices as the routines' callers have them: by columns, at an odd address, with NaN where nothing may be read.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <string>
#include <vector>

#include "base/scalar.h"
#include "support/guarded.h"

namespace zyn {

template <class T>
T none()
{
    return number<T>(NAN, NAN);
}

template <class T>
bool is_none(T x)
{
    return real(x) != real(x);
}

/// Small whole numbers, for which every order of additions is exact.
template <class T>
T whole(std::mt19937& random)
{
    return number<T>(int(random() % 5) - 2, int(random() % 5) - 2);
}

template <class T>
struct Matrix {
    Index rows, columns, ld;
    testing_support::Guarded<T> data;

    Matrix(Index rows, Index columns) : rows(rows), columns(columns), ld(rows + 1), data(ld * columns, 1)
    {
        std::fill(data.begin(), data.end(), none<T>());
    }
    template <class Value>
    Matrix(Index rows, Index columns, Value value) : Matrix(rows, columns)
    {
        for (Index j = 0; j < columns; ++j)
            for (Index i = 0; i < rows; ++i) (*this)(i, j) = value(i, j);
    }
    T& operator()(Index i, Index j) { return data[i + j * ld]; }
    const T& operator()(Index i, Index j) const { return data[i + j * ld]; }
    operator T*() { return data.data(); }
};

/// op(X)(i, j)
template <class T>
T element(const Matrix<T>& x, char op, Index i, Index j)
{
    return op == 'N' ? x(i, j) : op == 'T' ? x(j, i) : conj(x(j, i));
}

/// The product of two matrices that are given as functions of row and column.
template <class A, class B>
auto product(Index k, A a, B b)
{
    return [=](Index i, Index j) {
        decltype(a(0, 0) * b(0, 0)) sum{};
        for (Index p = 0; p < k; ++p) sum += a(i, p) * b(p, j);
        return sum;
    };
}

/// Every element is expected(i, j); where that is none, it is as it was: NaN.
template <class T, class Expected>
void expect_equal(const Matrix<T>& x, Expected expected)
{
    for (Index j = 0; j < x.columns; ++j) {
        for (Index i = 0; i < x.rows; ++i) {
            const T want = expected(i, j);
            ASSERT_TRUE(x(i, j) == want || (is_none(want) && is_none(x(i, j))))
                << "(" << i << ", " << j << ") of " << x.rows << " x " << x.columns << ": " << real(x(i, j)) << " "
                << imag(x(i, j)) << ", not " << real(want) << " " << imag(want);
        }
        ASSERT_TRUE(is_none(x(x.rows, j))) << "below column " << j;
    }
}

}  // namespace zyn
