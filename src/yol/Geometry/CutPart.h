#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// What a cut takes from one of its domains, where that may depend on the others.
class CutPart : public Geometry {
  public:
    CutPart() = default;
    explicit CutPart(Geometry&& shape, bool onlyTouchesDomain = false) : onlyTouches(onlyTouchesDomain) {
        takeOver(shape);
    }
    void keepOnly(Geometry& rest) { takeOver(rest); }
    // A part of the same kind that may take its place, when a neighbour has what is missing from the rest.
    virtual std::unique_ptr<CutPart> makeShared(Geometry&& rest) const {
        return std::make_unique<CutPart>(std::move(rest), true);
    }

    // The cut runs in the border of the domain. A neighbour may have the same faces or lines.
    bool onlyTouches = false;
};

inline bool onlyTouches(const Geometry& geometry) {
    const auto* part = dynamic_cast<const CutPart*>(&geometry);
    return part && part->onlyTouches;
}

} // namespace yol
