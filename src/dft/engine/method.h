// The ways to transform n values under one call: codelets, the power-of-two engine, passes, the definition and
// Bluestein's convolution. Input and output may be one array.
#pragma once

#include <variant>

#include "dft/engine/bluestein.h"
#include "dft/engine/codelets.h"
#include "dft/engine/direct.h"
#include "dft/engine/mixed.h"
#include "dft/engine/power_of_two.h"

namespace zyn::dft {

/// The codelets of one length for one kind of data.
template <class T>
struct Codelets {
    Codelet<T> forward, backward;  // complex or real
    SplitCodelet<T> split;

    void run(Direction direction, const T* in, T* out, T scale) const
    {
        (direction == Direction::forward ? forward : backward)(in, out, scale);
    }
};

template <class T>
class Method {
public:
    using Way = std::variant<Codelets<T>, PowerOfTwo<T>, MixedRadix<T>, DirectTransform<T>, Bluestein<T>>;

    Method(Index n, Way way) : n(n), way(std::move(way)) {}

    /// What callers plan their buffers with. The figure has room to align an address up to 32 bytes.
    Index work_bytes(bool real) const;
    /// Otherwise `work` may be null in the transforms.
    bool needs_workspace() const { return !as<Codelets<T>>() && !as<DirectTransform<T>>(); }

    void complex(Direction direction, const T* in, T* out, T* work, T scale) const;
    void split(Direction direction, const T* re, const T* im, T* out_re, T* out_im, T* work, T scale) const;
    /// With the spectrum in native order. For codelets and odd lengths.
    void real(Direction direction, const T* in, T* out, T* work, T scale) const;

private:
    template <class One>
    const One* as() const
    {
        return std::get_if<One>(&way);
    }

    Index n;
    Way way;
};

}  // namespace zyn::dft
