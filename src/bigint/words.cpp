// Numbers as words of any size, in either order of words and of bytes, with unused bits at the top of each word.
#include "base/export.h"
#include "bigint/number.h"

using namespace zyn::bigint;
using zyn::Index;

namespace {

struct Layout {
    Index count;
    std::int32_t order;
    Index size;
    std::int32_t endian;
    Index nails;

    Index bits() const { return 8 * size - nails; }  // of each word

    /// step(byte, bits) from the lowest bits of the number on; a byte that is all nails has 0 bits.
    template <class Byte, class Step>
    void for_bytes(Byte* words, Step step) const
    {
        for (Index k = 0; k < count; ++k) {
            Byte* word = words + (order == 1 ? count - 1 - k : k) * size;
            for (Index j = 0; j < size; ++j)
                step(word[endian == -1 ? j : size - 1 - j], std::clamp<Index>(bits() - 8 * j, 0, 8));
        }
    }
};

}  // namespace

ZYN_EXPORT void zyn_gmp___gmpz_import(BigInteger* r, std::uint64_t count, std::int32_t order, std::uint32_t size,
                                      std::int32_t endian, std::uint64_t nails, const void* words)
{
    const Layout layout{static_cast<Index>(count), order, size, endian, static_cast<Index>(nails)};
    const Index n = (layout.count * layout.bits() + 63) / 64;
    Result result(*r, n);
    std::fill_n(+result, n, 0);
    Index at = 0;
    layout.for_bytes(static_cast<const unsigned char*>(words), [&](unsigned char byte, Index bits) {
        if (bits == 0) return;  // and there may be no limb for them
        const Limb value = byte & ((1u << bits) - 1);
        result[at / 64] |= value << at % 64;
        if (at % 64 + bits > 64) result[at / 64 + 1] |= value >> (64 - at % 64);
        at += bits;
    });
    result.finish(n, false);
}

ZYN_EXPORT void* zyn_gmp___gmpz_export(void* words, std::uint64_t* count, std::int32_t order, std::uint32_t size,
                                       std::int32_t endian, std::uint64_t nails, const BigInteger* x)
{
    const Number a(*x);
    Layout layout{0, order, size, endian, static_cast<Index>(nails)};
    layout.count = (a.bits() + layout.bits() - 1) / layout.bits();
    if (count) *count = layout.count;
    if (layout.count == 0) return words;
    if (!words) words = allocate(layout.count * layout.size);

    const auto limb = [&](Index i) { return i < a.size ? a.limbs[i] : 0; };
    Index at = 0;
    layout.for_bytes(static_cast<unsigned char*>(words), [&](unsigned char& byte, Index bits) {
        Limb value = limb(at / 64) >> at % 64;
        if (at % 64 > 56) value |= limb(at / 64 + 1) << (64 - at % 64);
        byte = static_cast<unsigned char>(value & ((1u << bits) - 1));
        at += bits;
    });
    return words;
}
