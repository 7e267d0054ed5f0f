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

TripletYOLVector SeenSides::find(const Geometry& lines) const {
    const TripletYOLVector& normals = getLineNormals(lines);
    if (normals.empty() || surfaces_.empty())
        return {};
    const TripletYOLVector middles = getMiddlesOfLines(lines);
    const IntYOLVector& ends = lines.getLines();
    std::vector<char> haveBacks(normals.size());
    parallelFor(normals.size(), 1 << 8, [&](size_t begin, size_t end) {
        std::vector<float> weights;
        Triplet place;
        for (size_t i = begin; i < end; ++i) {
            for (size_t k = 0; k < surfaces_.size() && !haveBacks[i] && !normals[i].isUndefined(); ++k)
                haveBacks[i] =
                    surfaces_[k]->findNearestFaceAgainst(normals[i], reaches_[k], middles[i], place, weights).isValid();
        }
    });
    TripletYOLVector sides;
    for (size_t i = 0; i < haveBacks.size(); ++i)
        if (haveBacks[i]) {
            sides.resize(lines.getVertices().size());
            for (const int vertex : {ends[2 * i], ends[2 * i + 1]})
                sides[size_t(vertex)] -= normals[i]; // faces look out of the flow
        }
    return sides;
}

} // namespace yol
