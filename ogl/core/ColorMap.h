#pragma once

#include "ogl/core/Vector.h"

#include <array>
#include <span>
#include <vector>

// Turns the scalar values of a graphic object into colours (entries of value, red, green, blue) or into
// transparencies (entries of value, transparency). Values beyond the ends take the end's entry.
template <int Components>
class ValueMap {
  public:
    using Entry = std::array<float, 1 + Components>; // value first

    ValueMap() = default;
    // Packed entries; without any usable one, the map stays as it was.
    void SetEntries(std::span<const float> packed) {
        std::vector<Entry> entries;
        for (; packed.size() >= 1 + Components; packed = packed.subspan(1 + Components)) {
            Entry entry;
            std::copy_n(packed.begin(), entry.size(), entry.begin());
            if (std::ranges::all_of(entry, [](float f) { return std::isfinite(f); }))
                entries.push_back(entry);
        }
        std::ranges::stable_sort(entries, {}, [](const Entry& e) { return e[0]; });
        if (!entries.empty())
            entries_ = std::move(entries);
    }
    std::span<const Entry> entries() const { return entries_; }
    bool isEmpty() const { return entries_.empty(); }

    // The entry's components at the value, interpolated linearly. The map must not be empty.
    std::array<float, Components> at(float value) const {
        std::array<float, Components> result;
        auto take = [&](const Entry& e) { std::copy_n(e.begin() + 1, Components, result.begin()); };
        // A value that is no number behaves like one below the map.
        if (!(value > entries_.front()[0]))
            return take(entries_.front()), result;
        if (value >= entries_.back()[0])
            return take(entries_.back()), result;
        const auto above =
            std::upper_bound(entries_.begin(), entries_.end(), value, [](float v, const Entry& e) { return v < e[0]; });
        const Entry &lower = above[-1], &upper = above[0];
        const float f = (value - lower[0]) / (upper[0] - lower[0]);
        for (int c = 0; c < Components; ++c)
            result[c] = lower[1 + c] + f * (upper[1 + c] - lower[1 + c]);
        return result;
    }

  private:
    std::vector<Entry> entries_;
};

using ColorMap = ValueMap<3>;
using TransparencyMap = ValueMap<1>; // 0 opaque, 1 fully transparent
