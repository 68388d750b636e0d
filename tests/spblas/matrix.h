// A sparse matrix of whole numbers, and what a kernel's name makes of it, element by element. Sums of whole numbers are
// exact, so that one plain product checks every order of additions.
#pragma once

#include <random>
#include <string>
#include <vector>

#include "base/scalar.h"
#include "support/guarded.h"

namespace testing_support {

using zyn::Index;

inline std::mt19937 random_bits(1);
inline Index random_number(Index from, Index to) { return from + random_bits() % (to - from + 1); }

template <class T>
T number(zyn_z z)
{
    if constexpr (zyn::Complex<T>)
        return {static_cast<zyn::Real<T>>(z.re), static_cast<zyn::Real<T>>(z.im)};
    else
        return static_cast<T>(z.re);
}

template <class T>
T random_whole()
{
    return number<T>({double(random_number(-4, 4)), double(random_number(-4, 4))});
}

template <class T>
zyn_z wide(T a)
{
    return {zyn::real(a), zyn::imag(a)};
}

/// The letters of a name: "dcsr1nslnf__mvout_par".
struct Letters {
    char base, op, kind, triangle, diagonal;
    explicit Letters(const std::string& name)
        : base(name[4]), op(name[5]), kind(name[6]), triangle(name[7]), diagonal(name[8])
    {
    }
    bool transposed() const { return (kind == 'g' || kind == 't') && (op == 't' || op == 'c'); }
    bool conjugate() const { return kind == 'h' ? op == 't' : op == 's' || op == 'c'; }
    bool keeps(Index row, Index column) const
    {
        if (row == column) return diagonal != 'u' && kind != 'a';
        return triangle == 'l' ? column < row : triangle == 'u' ? column > row : kind == 'g';
    }
};

template <class T>
struct SparseMatrix {
    struct Entry {
        Index column;
        T value;
    };
    std::vector<std::vector<Entry>> rows;

    /// Adds alpha op(A) x for the rows first..last of A (from 0) to y, whatever the kind of A.
    template <class X, class Y>
    void multiply(Letters k, Index first, Index last, T alpha, X x, Y y) const
    {
        const auto add = [&](Index i, Index j, zyn_z a) {
            if (k.transposed()) std::swap(i, j);
            y(i) = number<T>(wide(y(i)) + wide(alpha) * a * wide(x(j)));
        };
        for (Index i = first; i <= last; ++i) {
            if (k.diagonal == 'u') add(i, i, {1, 0});
            for (const auto& [j, value] : rows[i]) {
                if (!k.keeps(i, j)) continue;
                const zyn_z a = k.conjugate() ? zyn::conj(wide(value)) : wide(value);
                add(i, j, a);
                if (i == j) continue;
                if (k.kind == 's') add(j, i, a);
                if (k.kind == 'h') add(j, i, zyn::conj(a));
                if (k.kind == 'a') add(j, i, -a);
            }
        }
    }
};

template <class T>
void expect_equal(const std::string& name, const Guarded<T>& seen, const std::vector<T>& expected)
{
    for (Index i = 0; i < seen.size(); ++i) ASSERT_TRUE(seen[i] == expected[i]) << name << ", element " << i;
}

}  // namespace testing_support
