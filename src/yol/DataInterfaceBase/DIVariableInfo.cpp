/*
 * Finds the smallest and largest of a list of values and joins such ranges. `of` cuts the list
 * into blocks, has findRanges scan them on all cores, each into its own slot, and merges the slots
 * afterwards on one thread, so no lock is needed.
 */
#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>

namespace trovdi {

static DIVarRanges findRanges(std::span<const float> values, int components) {
    DIVarRanges ranges;
    const auto widen = [](float& min, float& max, float value) {
        if (!std::isfinite(value)) // of a run that diverged
            return;
        // `undefined` marks a range still empty, so the first value sets both ends.
        min = min == undefined ? value : std::min(min, value);
        max = max == undefined ? value : std::max(max, value);
    };
    if (components == 1) {
        for (const float value : values)
            if (value != undefined)
                widen(ranges.min, ranges.max, value);
    } else {
        // Only the first component is tested for `undefined`; a vector is skipped or counted as a
        // whole.
        for (size_t i = 0; i + 2 < values.size(); i += 3) {
            const float* v = &values[i];
            if (v[0] == undefined)
                continue;
            widen(ranges.min, ranges.max, std::sqrt(v[0] * v[0] + v[1] * v[1] + v[2] * v[2]));
            for (int c = 0; c < 3; ++c)
                widen(ranges.componentMin[c], ranges.componentMax[c], v[c]);
        }
        ranges.hasComponentMin = ranges.hasComponentMax = ranges.componentMin[0] != undefined;
    }
    ranges.isValid = ranges.min != undefined;
    return ranges;
}

DIVarRanges DIVarRanges::of(std::span<const float> values, int components) {
    // 3 << 16 is 196608 floats, or 65536 vectors. A grain that 3 does not divide would split
    // vectors between blocks.
    constexpr size_t grain = 3 << 16; // whole vectors
    std::vector<DIVarRanges> blocks((values.size() + grain - 1) / grain);
    yol::parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
        // Needs `begin` to be a multiple of the grain, so that no two calls share a slot.
        blocks[begin / grain] = findRanges(values.subspan(begin, end - begin), components);
    });
    // A default DIVarRanges has isValid on, and merge only ever turns flags on. The scan of an
    // empty list gives one with isValid off, so a list without usable values stays invalid.
    DIVarRanges all = findRanges({}, components);
    for (const DIVarRanges& block : blocks)
        all.merge(block);
    return all;
}

void DIVarRanges::merge(const DIVarRanges& o) {
    const auto widen = [](float& min, float& max, float otherMin, float otherMax) {
        min = std::min(min, otherMin); // `undefined` is the greatest float
        // The greatest float would win every std::max, so an empty range has to be kept out on
        // either side.
        if (otherMax != undefined)
            max = max == undefined ? otherMax : std::max(max, otherMax);
    };
    widen(min, max, o.min, o.max);
    widen(hybridMin, hybridMax, o.hybridMin, o.hybridMax);
    widen(elementFaceMin, elementFaceMax, o.elementFaceMin, o.elementFaceMax);
    for (int c = 0; c < 3; ++c) {
        widen(componentMin[c], componentMax[c], o.componentMin[c], o.componentMax[c]);
        widen(hybridComponentMin[c], hybridComponentMax[c], o.hybridComponentMin[c], o.hybridComponentMax[c]);
        widen(elementFaceComponentMin[c], elementFaceComponentMax[c], o.elementFaceComponentMin[c],
              o.elementFaceComponentMax[c]);
    }
    isValid |= o.isValid;
    hasHybrid |= o.hasHybrid;
    hasElementFace |= o.hasElementFace;
    hasComponentMin |= o.hasComponentMin;
    hasComponentMax |= o.hasComponentMax;
}

} // namespace trovdi
