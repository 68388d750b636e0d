// The cases of a family that differ in their orders of additions, and where a table's row holds.
#pragma once

#include <span>

#include "blas/level2/sweep.h"

namespace zyn::level2 {

enum class Storage { full, packed, band };

/// `unit` tells that the increments are 1; op is 'N', 'T' or 'C'.
struct Case {
    char kind;
    Storage storage;
    bool upper, unit;
    char op = 'N';

    constexpr bool is(char k) const { return kind == k; }
    constexpr bool real() const { return is('s') || is('d'); }
    constexpr bool packed() const { return storage == Storage::packed; }
    constexpr bool plain() const { return op == 'N'; }
};

/// Where a row of a table holds. Each text lists the letters that fit; strides: '1' or 'n'.
struct Where {
    const char *kinds, *triangles, *strides, *ops = "NTC";

    constexpr bool holds(Case c) const
    {
        const auto lists = [](const char* letters, char wanted) { return Order(letters).has(wanted); };
        return lists(kinds, c.kind) && lists(triangles, c.upper ? 'U' : 'L') && lists(strides, c.unit ? '1' : 'n') &&
               lists(ops, c.op);
    }
};

// A family has a table for each storage.

/// The row for `columns` columns that go together; each case has one, and one for single columns.
template <class Row, std::size_t storages>
constexpr Row find(const std::span<const Row> (&tables)[storages], Case c, int columns)
{
    for (const Row& row : tables[static_cast<int>(c.storage)])
        if (row.columns == columns && row.where.holds(c)) return row;
    throw "the table lacks a case";
}

/// How many columns go together.
template <class Row, std::size_t storages>
constexpr int columns_together(const std::span<const Row> (&tables)[storages], Case c)
{
    int most = 1;
    for (const Row& row : tables[static_cast<int>(c.storage)])
        if (row.where.holds(c)) most = std::max(most, row.columns);
    return most;
}

}  // namespace zyn::level2
