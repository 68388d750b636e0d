// Every kind of data, placement and layout against the definition. Gaps of the input hold NaN, and everything but the
// results keeps its value.
#include <sanitizer/asan_interface.h>

#include <cmath>
#include <cstring>
#include <map>

#include "reference.h"
#include "support/guarded.h"

using namespace reference;
using testing_support::Guarded;
using zyn::dft::Descriptor;

namespace {

template <class T>
class Transforms : public testing::Test {
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(Transforms, Precisions);

// Fills the output before a run, so that a place the transform leaves alone still holds it when
// the arrays are compared.
constexpr double untouched = 12345;

/// One side of a batch: where its numbers stand in an array of numbers, and what they are.
struct Side {
    Layout layout;
    // 1 for a real number, 2 for a real part followed by its imaginary part. Positions of the
    // layout are multiplied by it: position 5 means numbers 10 and 11 if unit is 2.
    int unit;  // numbers an element has
    // Keyed by position in the array. A position of the layout without an entry holds NaN on
    // input, and on output may take any value.
    std::map<int64_t, double> values;

    void add(int64_t element, Complex value)
    {
        // With unit 1 the imaginary part is dropped, so packed spectra add their imaginary parts
        // as real values of elements of their own.
        values[unit * layout(element)] = value.real();
        if (unit == 2) values[2 * layout(element) + 1] = value.imag();
    }
    // Goes through the whole layout rather than the keys of `values`, because a transform may also
    // write places without an expected value, such as the zeros of a packed spectrum.
    std::vector<int64_t> places() const
    {
        std::vector<int64_t> all;
        for (int64_t i = 0; i < layout.count(); ++i)
            for (int part = 0; part < unit; ++part) all.push_back(unit * layout(i) + part);
        return all;
    }
};

// Takes the lengths by value and appends the batch as the last axis, which is where the layouts
// and orders expect it.
Sizes with(Sizes lengths, int64_t count)
{
    lengths.push_back(count);
    return lengths;
}

/// Random numbers of a batch, and their spectra.
struct Batch {
    Sizes lengths;
    std::vector<std::vector<Complex>> x, spectrum;

    // Real batches get imaginary parts of 0. The spectra have the sign -1, which the checks below
    // expect of the forward direction.
    Batch(const Sizes& lengths, int64_t count, bool real) : lengths(lengths)
    {
        for (int64_t t = 0; t < count; ++t) {
            x.emplace_back(product(lengths));
            for (Complex& value : x.back()) value = {random_number(), real ? 0 : random_number()};
            spectrum.push_back(transform(x.back(), lengths, -1));
        }
    }
    int64_t size() const { return x[0].size(); }
    /// All elements of one side, or the half of them along dimension 0.
    Side side(const std::vector<std::vector<Complex>>& data, const Layout& layout, int unit) const
    {
        Side side = {layout, unit, {}};
        for (int64_t i = 0; i < layout.count(); ++i) {
            // Elements count along dimension 0 first. Its size comes from the layout, which may
            // hold half a spectrum, but the data is indexed by full rows. With lengths {8, 5} and
            // a half layout of 5 per row, i = 27 gives k = 2 and rest = 5, hence row 0 of
            // transform 1.
            const int64_t k = i % layout.sizes[0], rest = i / layout.sizes[0], rows = size() / lengths[0];
            side.add(i, data[rest / rows][k + rest % rows * lengths[0]]);
        }
        return side;
    }
};

/// Transforms one side into the other, in one array or two.
template <class T>
void check(zyn_dft_record* d, bool forward, bool in_place, const Side& from, const Side& to)
{
    const int64_t from_end = from.unit * from.layout.end, to_end = to.unit * to.layout.end;
    const T nan = std::numeric_limits<T>::quiet_NaN();
    // In place, one array has to hold the longer of the two sides and `other` stays empty.
    Guarded<T> in(in_place ? std::max(from_end, to_end) : from_end), other(in_place ? 0 : to_end);
    Guarded<T>& out = in_place ? in : other;
    // The order matters in place, where both names mean one array: NaN has to cover the filler up
    // to the end of the input, and the values come last.
    std::fill(out.begin(), out.end(), untouched);
    std::fill(in.begin(), in.begin() + from_end, nan);
    for (const auto& [place, value] : from.values) in[place] = value;
    std::vector<T> before(out.begin(), out.end()), input(in.begin(), in.end());

    d->placement = in_place ? ZYN_DFT_IN_PLACE : ZYN_DFT_NOT_IN_PLACE;
    // Placement and layouts are set before the commit, and each call commits again because they
    // differ from call to call.
    set_layouts(d, from.layout, to.layout);
    ASSERT_EQ(0, zyn_dft_commit_descriptor_core(&d, 0));
    ASAN_POISON_MEMORY_REGION(in.end(), 128);  // must not be read either
    const int status =
        (forward ? d->compute_forward : d->compute_backward)(d, in.data(), other.data(), nullptr, nullptr);
    // Comes before the status is asserted, since a failed assertion returns at once and would
    // leave the memory poisoned.
    ASAN_UNPOISON_MEMORY_REGION(in.end(), 128);
    ASSERT_EQ(0, status);

    const int64_t n = d->length_product;
    for (const auto& [place, value] : to.values)
        ASSERT_NEAR(out[place], value, std::sqrt(double(n)) * tolerance<T>(n))
            << (forward ? "forward" : "backward") << " at " << place;
    // Takes the results over into the copy, so that the comparison of bytes below judges just the
    // places outside them. In place, the positions of the input may change as well.
    for (const int64_t place : to.places()) before[place] = out[place];
    if (in_place)
        for (const int64_t place : from.places()) before[place] = out[place];
    ASSERT_EQ(0, std::memcmp(before.data(), out.data(), before.size() * sizeof(T))) << "written between the results";
    if (in_place) return;
    // Bytes are compared, not numbers, because the gaps hold NaN, which doesn't equal itself.
    ASSERT_EQ(0, std::memcmp(input.data(), in.data(), input.size() * sizeof(T))) << "the input was changed";
}

/// There and back: on one thread, on several, and for several callers at once.
template <class T>
void check_both(const Descriptor& d, bool in_place, const Side& signal, const Side& spectrum)
{
    // The backward transform returns n times the signal, so with 1/n the same two sides serve both
    // directions. Both precisions have a field of their own.
    d->backward_scale_d = 1.0 / d->length_product;
    d->backward_scale_s = 1.0f / d->length_product;
    for (const auto& [threads, user_threads] : {std::pair(1, 1), std::pair(3, 1), std::pair(1, 2)}) {
        SCOPED_TRACE(testing::Message() << (in_place ? "in place, " : "") << threads << " threads, " << user_threads
                                        << " callers");
        // Backward starts from the reference spectrum, not from the forward result, so errors of
        // the two directions can't cancel out.
        for (const bool forward : {true, false}) {
            d->threads = threads;
            d->user_threads = user_threads;
            check<T>(d, forward, in_place, forward ? signal : spectrum, forward ? spectrum : signal);
            // A fatal failure leaves just the function it occurs in. The callers have to ask for
            // it to stop as well.
            if (testing::Test::HasFatalFailure()) return;
        }
    }
}

struct Case {
    Sizes lengths;
    // Has one entry more than there are lengths. For {8, 5}, the order {2, 0, 1} puts the batch
    // closest, so equal elements of successive transforms are neighbours.
    std::vector<std::vector<int>> orders;  // in which the axes lie, the closest first; the last axis is the batch
};

const std::vector<Case> cases = {
    {{1}, {{0, 1}, {1, 0}}},
    {{2}, {{0, 1}, {1, 0}}},
    {{12}, {{0, 1}, {1, 0}}},
    {{64}, {{0, 1}, {1, 0}}},
    {{165}, {{0, 1}, {1, 0}}},
    {{1, 6}, {{0, 1, 2}}},
    {{6, 1}, {{0, 1, 2}}},
    {{2, 3}, {{0, 1, 2}, {2, 0, 1}}},
    {{8, 5}, {{0, 1, 2}, {1, 0, 2}, {2, 0, 1}, {0, 2, 1}}},
    {{9, 16}, {{0, 1, 2}, {1, 0, 2}, {2, 0, 1}, {0, 2, 1}}},
    {{48, 45}, {{0, 1, 2}, {1, 0, 2}}},  // large enough for several threads
    {{45, 48}, {{0, 1, 2}}},
    {{4, 3, 6}, {{0, 1, 2, 3}, {2, 1, 0, 3}, {1, 0, 2, 3}, {3, 0, 1, 2}}},
    {{5, 4, 1}, {{0, 1, 2, 3}}},
    {{7, 2, 5}, {{0, 1, 2, 3}, {3, 2, 1, 0}}},
    {{3, 2, 4, 2, 1, 2, 2}, {{0, 1, 2, 3, 4, 5, 6, 7}, {7, 6, 5, 4, 3, 2, 1, 0}}},
};

/// Calls test(batch, place), where place(lengths) lays the elements out.
template <class Test>
void for_each_layout(std::size_t highest_rank, bool real, Test test)
{
    for (const auto& [lengths, orders] : cases) {
        if (lengths.size() > highest_rank) continue;
        for (const int64_t count : {1, 3, 9}) {
            // Made once for each count, since the slow reference spectra don't depend on order or
            // gap.
            const Batch batch(lengths, count, real);
            for (const auto& order : orders)
                for (const int gap : {0, 1, 2}) {
                    SCOPED_TRACE(testing::Message()
                                 << "lengths " << testing::PrintToString(lengths) << " order "
                                 << testing::PrintToString(order) << " count " << count << " gap " << gap);
                    // Order and gap are fixed here and the sizes are left open, so a signal and
                    // its shorter half spectrum can be laid out alike.
                    test(batch, [&](const Sizes& sizes) { return Layout(with(sizes, count), order, gap); });
                    if (testing::Test::HasFatalFailure()) return;
                }
        }
    }
}

TYPED_TEST(Transforms, Complex)
{
    for_each_layout(7, false, [](const Batch& batch, auto place) {
        const Descriptor d = create<TypeParam>(ZYN_DFT_COMPLEX, batch.lengths);
        const Layout layout = place(batch.lengths);
        const Side signal = batch.side(batch.x, layout, 2), spectrum = batch.side(batch.spectrum, layout, 2);
        check_both<TypeParam>(d, true, signal, spectrum);
        if (!testing::Test::HasFatalFailure()) check_both<TypeParam>(d, false, signal, spectrum);
    });
}

Sizes half(Sizes lengths)
{
    // Conjugate symmetry gives the rest: 8 numbers need 5 values, 5 need 3, and 1 needs 1.
    lengths[0] = lengths[0] / 2 + 1;
    return lengths;
}

TYPED_TEST(Transforms, RealWithComplexHalfSpectrum)
{
    for_each_layout(3, true, [](const Batch& batch, auto place) {
        const Descriptor d = create<TypeParam>(ZYN_DFT_REAL, batch.lengths);
        d->packed_format = ZYN_DFT_PACKED_NYQ_LAST;  // doesn't count beside the storage
        d->conjugate_even_storage = ZYN_DFT_COMPLEX_COMPLEX;
        const Side signal = batch.side(batch.x, place(batch.lengths), 1);
        const Side spectrum = batch.side(batch.spectrum, place(half(batch.lengths)), 2);
        check_both<TypeParam>(d, false, signal, spectrum);
        if (testing::Test::HasFatalFailure()) return;
        check_both<TypeParam>(d, true, signal, spectrum);
        if (testing::Test::HasFatalFailure()) return;

        // Every real row in the place of its half spectrum.
        Layout rows = spectrum.layout;
        // Real rows can share the place of their half spectra only if these are contiguous.
        // Strides then count numbers instead of pairs: 1, 5 and 25 become 1, 10 and 50, while
        // dimension 0 keeps its stride of 1.
        if (rows.strides[0] != 1) return;
        rows.sizes[0] = batch.lengths[0];
        for (std::size_t axis = 1; axis < rows.strides.size(); ++axis) rows.strides[axis] *= 2;
        rows.end *= 2;
        check_both<TypeParam>(d, true, batch.side(batch.x, rows, 1), spectrum);
        // Goes on only if the transforms follow each other without a gap. For {8, 5} a spectrum
        // takes 2 · 5 · 5 = 50 numbers. With a stride of 53, the real numbers of transform 1 run
        // from 53 to 100, and the spectrum of transform 2 starts at 100.
        if (testing::Test::HasFatalFailure() || rows.strides.back() != product(with(half(batch.lengths), 2))) return;

        // Later transforms partly overlap the results of earlier ones.
        rows.strides.back() += 3;
        // The last transform moves by 3 · (count - 1), so this leaves room enough.
        rows.end += 3 * rows.sizes.back();
        check_both<TypeParam>(d, true, batch.side(batch.x, rows, 1), spectrum);
    });
}

/// Places of a half spectrum of n real numbers: X0, X1, … with the place of each imaginary part, or -1.
std::vector<std::pair<int64_t, int64_t>> packed_places(uint32_t format, int64_t n)
{
    std::vector<std::pair<int64_t, int64_t>> places = {{0, -1}};
    // Only an even n has a middle value to put second; an odd n falls back to the order with X1 at
    // place 1.
    const bool second = format == ZYN_DFT_PACKED_NYQ_SECOND && n % 2 == 0;
    const int64_t first = format == ZYN_DFT_PACKED_CCS || second ? 2 : 1;
    for (int64_t k = 1; k <= (n - 1) / 2; ++k) places.emplace_back(first + 2 * k - 2, first + 2 * k - 1);
    // For n = 8 the middle value X4 stands at 7 with NYQ_LAST, at 8 with CCS and at 1 with
    // NYQ_SECOND.
    if (n % 2 == 0) places.emplace_back(second ? 1 : first + n - 2, -1);
    return places;
}

TYPED_TEST(Transforms, RealWithPackedHalfSpectrum)
{
    for (const uint32_t format : {ZYN_DFT_PACKED_CCS, ZYN_DFT_PACKED_NYQ_LAST, ZYN_DFT_PACKED_NYQ_SECOND}) {
        SCOPED_TRACE(testing::Message() << "format " << format);
        for_each_layout(2, true, [&](const Batch& batch, auto place) {
            const Descriptor d = create<TypeParam>(ZYN_DFT_REAL, batch.lengths);
            d->packed_format = format;
            Sizes packed = batch.lengths;
            // CCS needs room for the zero imaginary parts: 8 becomes 10 and 5 becomes 6. A length
            // of 1 grows to 2 in dimension 0 and stays 1 elsewhere.
            for (int64_t& n : packed)
                if (format == ZYN_DFT_PACKED_CCS && !(n == 1 && &n != &packed[0])) n = 2 * (n / 2 + 1);
            const Layout layout = place(packed);
            Side spectrum = {layout, 1, {}};
            const int64_t rows = batch.lengths.size() > 1 ? batch.lengths[1] : 1,
                          all = packed.size() > 1 ? packed[1] : 1;
            for (std::size_t t = 0; t < batch.x.size(); ++t) {
                // A place of -1 stands for an imaginary part that is zero by definition. It is
                // left out, so CCS input holds NaN there.
                const auto put = [&](int64_t i, int64_t j, double value) {
                    if (i >= 0 && j >= 0) spectrum.add(i + packed[0] * (j + all * t), value);
                };
                const auto columns = packed_places(format, batch.lengths[0]);
                for (std::size_t k = 0; k < columns.size(); ++k) {
                    const auto value = [&](int64_t j) { return batch.spectrum[t][k + j * batch.lengths[0]]; };
                    const auto [re, im] = columns[k];
                    const auto ends = packed_places(format, rows);
                    // A column with an imaginary part holds complex values, which lie in two
                    // neighbouring columns with the rows in natural order.
                    for (int64_t j = 0; j < rows && im >= 0; ++j)
                        put(re, j, value(j).real()), put(im, j, value(j).imag());
                    // Columns 0 and n/2 are spectra of real numbers along the rows, so they are
                    // packed once more in the same format. With 5 rows and NYQ_LAST, the value of
                    // row 1 has its parts in rows 1 and 2.
                    for (std::size_t j = 0; j < ends.size() && im < 0; ++j)
                        put(re, ends[j].first, value(j).real()), put(re, ends[j].second, value(j).imag());
                }
            }
            check_both<TypeParam>(d, false, batch.side(batch.x, place(batch.lengths), 1), spectrum);
            if (testing::Test::HasFatalFailure()) return;
            Layout own = layout;  // in place, the numbers lie as their spectrum does
            // Only the sizes shrink to the transform's lengths. Strides, end and batch stay those
            // of the spectrum.
            std::copy(batch.lengths.begin(), batch.lengths.end(), own.sizes.begin());
            check_both<TypeParam>(d, true, batch.side(batch.x, own, 1), spectrum);
        });
    }
}

}  // namespace
