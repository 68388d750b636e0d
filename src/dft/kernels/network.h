// Networks of additions and of multiplications by constants, drawn while the compiler runs. Code that computes with
// Values as if they were numbers leaves the list of its operations behind; straight_line.h makes instructions of it.
//
// Signs, doublings and sums that are zero by definition cost nothing, so formulas need no special cases for them.
#pragma once

#include <utility>
#include <vector>

namespace zyn::dft::network {

struct Operation {
    enum Kind : char { none, input, add, subtract, multiply } kind = none;
    int a = 0, b = 0;  // earlier operations, or the number of an input
    double factor = 0;
};
using Operations = std::vector<Operation>;

/// `sign` times the result of an operation. The sign is ±1, of doubled values ±2, and 0 of what is zero.
struct Value {
    Operations* list = nullptr;
    int at = -1;
    double sign = 0;
};
using Values = std::vector<Value>;

constexpr Value append(Operations& list, Operation operation, double sign = 1)
{
    list.push_back(operation);
    return {&list, static_cast<int>(list.size()) - 1, sign};
}

constexpr Values inputs(Operations& list, int count)
{
    Values x;
    for (int i = 0; i < count; ++i) x.push_back(append(list, {Operation::input, i}));
    return x;
}

constexpr Value operator-(Value a) { return {a.list, a.at, -a.sign}; }

constexpr Value operator+(Value a, Value b)
{
    if (a.sign == 0) return b;
    if (b.sign == 0) return a;
    if (a.at == b.at) return a.sign + b.sign == 0 ? Value{} : Value{a.list, a.at, a.sign + b.sign};
    if (a.sign == b.sign) return append(*a.list, {Operation::add, a.at, b.at}, a.sign);
    if (a.sign != -b.sign) throw "a doubled value meets a single one";
    if (a.sign < 0) std::swap(a, b);
    return append(*a.list, {Operation::subtract, a.at, b.at}, a.sign);
}
constexpr Value operator-(Value a, Value b) { return a + -b; }

constexpr Value operator*(double factor, Value a)
{
    if (factor == 0 || a.sign == 0) return {};
    if (factor < 0) return -factor * -a;
    return factor == 1 ? a : append(*a.list, {Operation::multiply, a.at, 0, factor}, a.sign);
}

/// What `build` makes of n inputs is a matrix; this applies the transposed one. A network runs backwards for the same
/// number of multiplications, so the way back from a spectrum needs no formulas of its own.
template <class Build>
constexpr Values transposed(int n, Build build, const Values& x)
{
    Operations forward;
    const Values results = build(inputs(forward, n));
    Values sums(forward.size());
    for (std::size_t i = 0; i < results.size(); ++i)
        if (results[i].sign != 0) sums[results[i].at] = sums[results[i].at] + results[i].sign * x[i];
    for (int i = static_cast<int>(forward.size()) - 1; i >= n; --i) {
        const auto [kind, a, b, factor] = forward[i];
        sums[a] = sums[a] + (kind == Operation::multiply ? factor * sums[i] : sums[i]);
        if (kind == Operation::add) sums[b] = sums[b] + sums[i];
        if (kind == Operation::subtract) sums[b] = sums[b] - sums[i];
    }
    sums.resize(n);
    return sums;
}

/// Merges a product into the constants that it is made of, where nothing else uses those.
constexpr void merge_products(Operations& list, const Values& results)
{
    std::vector<int> uses(list.size(), 0);
    for (const Value& result : results)
        if (result.sign != 0) ++uses[result.at];
    for (const Operation& operation : list)
        if (operation.kind > Operation::input) {
            ++uses[operation.a];
            if (operation.kind != Operation::multiply) ++uses[operation.b];
        }
    const auto is_own_product = [&](int i) { return list[i].kind == Operation::multiply && uses[i] == 1; };
    for (Operation& product : list) {
        if (product.kind != Operation::multiply || uses[product.a] != 1) continue;
        Operation& of = list[product.a];
        if (of.kind == Operation::multiply) {
            product = {Operation::multiply, of.a, 0, product.factor * of.factor};
        } else if ((of.kind == Operation::add || of.kind == Operation::subtract) && is_own_product(of.a) &&
                   is_own_product(of.b)) {
            list[of.a].factor *= product.factor;
            list[of.b].factor *= product.factor;
            product = of;
        } else {
            continue;
        }
        of.kind = Operation::none;
    }
}

}  // namespace zyn::dft::network
