#include "Corvane/src/turbo/AxisByShape.h"

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace yol {

namespace {

using Parts = std::array<double, 3>; // for each coordinate axis

// The area of a boundary as far as it runs round each axis. Planes across an axis tell nothing: boxes have them too.
Parts measureAround(const std::vector<Geometry*>& boundary) {
    constexpr double plane = 0.99, facets = 0.05; // of a normal's part
    double area = 0;
    Parts around{}, along{};
    for (const Geometry* part : boundary) {
        const TripletYOLVector &normals = part->getFaceAreaVectors(), &centres = part->getFaceCenters();
        for (size_t face = 0; face < centres.size(); ++face) {
            const Triplet &normal = normals[face], &centre = centres[face];
            area += normal.length();
            for (size_t axis = 0; axis < 3; ++axis) {
                const size_t a = (axis + 1) % 3, b = (axis + 2) % 3;
                const double radius = std::hypot(centre[a], centre[b]);
                along[axis] += std::abs(normal[axis]);
                around[axis] += radius > 0 ? std::abs(normal[b] * centre[a] - normal[a] * centre[b]) / radius : 0;
            }
        }
    }
    Parts found{};
    for (size_t axis = 0; axis < 3; ++axis)
        if (along[axis] < plane * area)
            found[axis] = std::max(0.0, area - around[axis] / facets);
    return found;
}

} // namespace

std::string findAxisByShape(const std::string& casePath) {
    constexpr double lead = 1.1; // over the next best: a thin row seems to run round others, too
    std::vector<BoundaryGeometricZAQObject*> boundaries;
    for (ZAQObject* object : ObjectDB::instance()->getObjectsByType(casePath, "BOUNDARY"))
        boundaries.push_back(dynamic_cast<BoundaryGeometricZAQObject*>(object));
    BoundaryGeometricZAQObject::buildAll(boundaries);
    Parts areas{};
    for (BoundaryGeometricZAQObject* boundary : boundaries) {
        const Parts found = measureAround(boundary->getGeometry());
        for (size_t axis = 0; axis < 3; ++axis)
            areas[axis] += found[axis];
    }
    const auto best = std::ranges::max_element(areas);
    const auto isBeaten = [&](const double& area) { return &area == &*best || lead * area < *best; };
    return std::ranges::all_of(areas, isBeaten) ? std::string(1, "XYZ"[best - areas.begin()]) : "";
}

} // namespace yol
