#include "Corvane/src/objects/SeenSides.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/LineNormals.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

// No two faces of such a surface look opposite ways, as those of a plane.
bool isOpen(const std::vector<const Geometry*>& surfaces) {
    TripletD sum;
    for (const Geometry* surface : surfaces)
        for (const Triplet& area : surface->getFaceAreaVectors())
            if (!area.hasInvalidComponent())
                sum += TripletD(area);
    constexpr double halfRight = 0.75; // normals this near to a common direction are less than a right angle apart
    return std::ranges::all_of(surfaces, [&](const Geometry* surface) {
        return std::ranges::all_of(surface->getFaceNormals(), [&](const Triplet& normal) {
            return normal.hasInvalidComponent() || TripletD(normal).dot(sum) > halfRight * sum.length();
        });
    });
}

// How far the sides of a wall may lie apart: two meshes follow a curve in different steps.
double getReach(const Geometry& surface) {
    double area = 0;
    const FloatYOLVector& areas = surface.getFaceAreas();
    for (size_t i = 0; i < areas.size(); ++i)
        area += isDefined(areas[i]) ? double(areas[i]) : 0;
    return 0.01 * std::sqrt(area / std::max(surface.getNumFaces(), 1));
}

// The flow is on the side that the faces look away from; where a part has some thickness, however little, the line lies
// before the other side.
SeenSide getSeenSide(const Triplet& normal, const Triplet& fromOtherSide, double rounding, double least) {
    const double height = fromOtherSide.dot(normal);
    const bool isFront = height > rounding;
    return {normal * static_cast<float>(isFront ? height : std::min(height, -least)), isFront};
}

void add(const SeenSide& ofLine, SeenSide& ofVertex) {
    ofVertex.way = ofVertex.way == Triplet() ? ofLine.way : (ofVertex.way + ofLine.way) * 0.5f;
    ofVertex.isFront = ofLine.isFront;
}

} // namespace

SeenSides::SeenSides(std::vector<const Geometry*> surfaces, const std::vector<const Geometry*>& underLines) {
    std::vector<const Geometry*> all = surfaces;
    if (surfaces != underLines)
        all.insert(all.end(), underLines.begin(), underLines.end());
    if (isOpen(all))
        return;
    surfaces_ = std::move(surfaces);
    for (const Geometry* surface : surfaces_) {
        surface->getFaceTree(); // made before many threads search it
        reaches_.push_back(getReach(*surface));
    }
}

std::vector<SeenSide> SeenSides::find(const Geometry& lines) const {
    const TripletYOLVector& normals = getLineNormals(lines);
    if (normals.empty() || surfaces_.empty())
        return {};
    const TripletYOLVector middles = getMiddlesOfLines(lines);
    const IntYOLVector& ends = lines.getLines();
    // Of one domain, the sides of a thin part are told apart from those of a wall without thickness.
    constexpr double thin = 5e-3, rounded = 1e-6;
    std::vector<SeenSide> sidesOfLines(normals.size());
    parallelFor(normals.size(), 1 << 8, [&](size_t begin, size_t end) {
        std::vector<float> weights;
        Triplet place;
        for (size_t i = begin; i < end; ++i) {
            if (normals[i].isUndefined())
                continue;
            for (size_t k = 0; k < surfaces_.size() && sidesOfLines[i].way == Triplet(); ++k) {
                const Geometry& surface = *surfaces_[k];
                const bool isOfOneDomain = !lines.getDomain().empty() && surface.getDomain() == lines.getDomain();
                const double size = surface.getExtents().diagonal(),
                             reach = isOfOneDomain ? std::max(reaches_[k], thin * size) : reaches_[k];
                if (surface.findNearestFaceAgainst(normals[i], reach, middles[i], place, weights).isValid())
                    sidesOfLines[i] = getSeenSide(normals[i], middles[i] - place,
                                                  isOfOneDomain ? rounded * size : reach, rounded * size);
            }
        }
    });
    std::vector<SeenSide> sides;
    for (size_t i = 0; i < sidesOfLines.size(); ++i)
        if (sidesOfLines[i].way != Triplet()) {
            sides.resize(lines.getVertices().size());
            for (const int vertex : {ends[2 * i], ends[2 * i + 1]})
                add(sidesOfLines[i], sides[size_t(vertex)]);
        }
    return sides;
}

} // namespace yol
