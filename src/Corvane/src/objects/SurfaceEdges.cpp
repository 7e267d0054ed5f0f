/*
 * Finds the feature edges of a surface and removes those that exist only because it is divided
 * into domains. The constructor keeps a normal beside each rim line. joinParts gathers the rims of
 * the parts, sorts them by place, marks those that go on smoothly in another domain and drops them
 * from each part's lines.
 */
#include "Corvane/src/objects/SurfaceEdges.h"

#include "Corvane/src/objects/PlaceOfCorners.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

// Whether sides of it have their own vertices in one place. These come last.
static bool isParted(const Geometry& surface) {
    const auto* const toNodes = dynamic_cast<const VertexInterpolant*>(surface.getInterpolant());
    if (!toNodes || toNodes->getNodes().empty())
        return false;
    const IntYOLVector& nodes = toNodes->getNodes();
    // Looking for the last node alone is enough, as repeated ones are at the end: in 4, 7, 9, 4 it
    // turns up at the start already.
    return std::find(nodes.begin(), nodes.end(), nodes.back()) != std::prev(nodes.end());
}

SurfaceEdges::SurfaceEdges(const Geometry& faces, double cosine, bool mayClose) {
    lines_ = SurfaceOps::featureEdges(faces, cosine, cosine >= 0.99, mayClose || isParted(faces), &besideRims_);
}

// Part and line lead back from the sorted list to the mark of the rim.
struct SurfaceEdges::Rim : PlaceOfCorners {
    uint32_t part, line;
    Triplet normal;
};

std::vector<SurfaceEdges::Rim> SurfaceEdges::listRims(uint32_t part) const {
    std::vector<Rim> rims;
    const std::span<const int> ends(std::as_const(*lines_).getLines());
    for (size_t line = 0; line < besideRims_.size(); ++line)
        if (const Triplet& normal = besideRims_[line]; !normal.isUndefined())
            rims.push_back({PlaceOfCorners(ends.subspan(2 * line, 2), std::as_const(*lines_).getVertices()), part,
                            uint32_t(line), normal});
    return rims;
}

void SurfaceEdges::joinParts(const std::vector<Part>& parts, double cosine) {
    std::vector<std::vector<Rim>> ofParts(parts.size());
    parallelFor(parts.size(), 1, [&](size_t i, size_t) { ofParts[i] = parts[i].edges->listRims(uint32_t(i)); });
    std::vector<Rim> all;
    for (const std::vector<Rim>& rims : ofParts)
        all.insert(all.end(), rims.begin(), rims.end());
    sortByPlace(all);
    // Chars, not bools: threads write marks of one part at the same time, and packed bits would
    // share their bytes.
    std::vector<std::vector<char>> goOn(parts.size());
    for (size_t i = 0; i < parts.size(); ++i)
        goOn[i].resize(parts[i].edges->besideRims_.size());
    parallelFor(all.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Rim& rim = all[i];
            const Part& own = parts[rim.part];
            goOn[rim.part][rim.line] = hasOtherInPlace(all, i, [&](const Rim& other) {
                const Part& part = parts[other.part];
                // The test is the same from either side, so both rims of a smooth seam go. Where
                // the faces meet at a sharper angle, both stay.
                return part.surface == own.surface && part.domain != own.domain &&
                       other.normal.dot(rim.normal) >= cosine;
            });
        }
    });
    // Lines go only after all comparisons, as the marks count by their old numbers. Each call
    // handles one index, so the block size must stay 1.
    parallelFor(parts.size(), 1, [&](size_t i, size_t) {
        if (std::ranges::count(goOn[i], 1) > 0)
            parts[i].edges->lines_ =
                SurfaceOps::select(*parts[i].edges->lines_, nullptr, [&](size_t line) { return !goOn[i][line]; });
    });
}

} // namespace yol
