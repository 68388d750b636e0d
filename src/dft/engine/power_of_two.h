// Transforms of n = 2^k complex values, 64 and more:
//
//   X[k] = scale · Σ x[j] · exp(∓2πi·jk / n)
//
// Input and output may be one array, at any address.
#pragma once

#include "dft/engine/direction.h"
#include "dft/engine/quarter_wave.h"
#include "dft/engine/units.h"

namespace zyn::dft {

template <class T>
class PowerOfTwo {
public:
    static constexpr Index largest = sizeof(T) == 8 ? 1 << 26 : 1 << 27;

    /// `wave` is that of n or of a multiple of n. `split` data take other steps. Throws std::bad_alloc without memory.
    PowerOfTwo(Index n, const QuarterWave<T>& wave, bool split = false);
    explicit PowerOfTwo(Index n) : PowerOfTwo(n, QuarterWave<T>(n)) {}

    /// The transforms expect an aligned workspace. The figure has room to align an address up to 32 bytes.
    Index work_bytes() const { return work_bytes(n); }
    static Index work_bytes(Index n);

    /// Interleaved data.
    void complex(Direction direction, const T* in, T* out, T* work, T scale = 1) const;

    /// Real and imaginary parts in two arrays, forward. Exchange the two arrays of each pair for the backward
    /// transform.
    void split(const T* re, const T* im, T* out_re, T* out_im, T* work, T scale = 1) const;

private:
    /// Complex values that fill 256 KB and 16 KB. The rotations for them take as much.
    static constexpr Index in_cache = (1 << 18) / (2 * sizeof(T));
    static constexpr Index in_first_cache = (1 << 14) / (2 * sizeof(T));

    /// How many runs of that length become one.
    int radix(Index run) const { return (run < change) == eights_last ? 4 : 8; }

    template <class In, class Out>
    void merge_all(In in, Out out, Index length, Index run) const;

    template <class Port, class Data>
    void spread_in_pairs(Port in, Data out) const;
    template <class Data, class Out>
    void finish(Data data, T* middle, Out out, Index length) const;
    template <class Data, class Port>
    void finish(Data data, T* middle, Port out, T scale) const;

    Index n;
    Index room;                  // values that the workspace takes
    Index first_run;             // values in the runs of the first step
    bool eights_last;            // four runs are merged at a time, later eight; otherwise eight, later four
    Index change;                // how long the runs are when "later" begins
    Table<std::uint32_t> tiles;  // their numbers with the bits read backwards
    Table<Unit<T>> rotations;    // in the order of use
};

}  // namespace zyn::dft
