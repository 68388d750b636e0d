// Transforms of lengths with small factors, one pass over the data for each factor, in O(n · sum of the factors):
//
//   X[k] = Σ x[j] · exp(∓2πi·jk / n)
//
// Input and output may be one array. Nothing is scaled.
#pragma once

#include "dft/engine/direction.h"
#include "dft/engine/stages.h"

namespace zyn::dft {

template <class T>
class MixedRadix {
public:
    /// Scrambled: forward results come with the digits of their index reversed, and backward transforms expect them so.
    /// Lengths up to 5000, floats up to 2000, stay in natural order all the same.
    enum class Spectrum { natural, scrambled };

    /// Whether the length, no power of two, has factors that make passes worth while.
    static bool suits(Index n) { return has_stages<T>(n); }

    /// `roots` are those of n or of a multiple of n. The length must suit. Throws std::bad_alloc without memory.
    MixedRadix(Index n, const Table<ComplexOf<T>>& roots, Spectrum spectrum = Spectrum::natural)
        : scrambled(spectrum == Spectrum::scrambled && n > (sizeof(T) == 8 ? 5000 : 2000)),
          stages(scrambled ? scrambled_stages<T>(n, roots) : natural_stages<T>(n, roots))
    {
    }

    /// Bytes of workspace for any of the transforms, or 0. The figure has room to align an address up to 32 bytes; the
    /// transforms expect an aligned one.
    Index work_bytes() const { return stages.work_bytes; }

    /// Interleaved data.
    void complex(Direction direction, const T* in, T* out, T* work) const;

    /// Real and imaginary parts in two arrays, forward. Exchange the two arrays of each pair for the backward
    /// transform. In natural order.
    void split(const T* re, const T* im, T* out_re, T* out_im, T* work) const;

    /// Real data forward into R0, R1, I1, R2, I2, …, and back. For odd lengths, in natural order.
    void real(Direction direction, const T* in, T* out, T* work) const;

private:
    void scrambled_complex(Direction direction, const T* in, T* out) const;

    bool scrambled;
    Stages<T> stages;
};

}  // namespace zyn::dft
