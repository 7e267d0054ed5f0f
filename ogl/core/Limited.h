#pragma once

#include <concepts>

// Like std::clamp, for values that come from a file or a peer: one that is no number gives `low`, so that the result
// can always serve as an index or be made an integer.
template <std::floating_point T>
constexpr T limited(T value, T low, T high) {
    return value > low ? (value < high ? value : high) : low;
}
