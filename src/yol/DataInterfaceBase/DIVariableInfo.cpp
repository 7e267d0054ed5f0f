#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <algorithm>

namespace trovdi {

void DIVarRanges::merge(const DIVarRanges& o) {
    const auto widen = [](float& min, float& max, float otherMin, float otherMax) {
        min = std::min(min, otherMin); // `undefined` is the greatest float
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
