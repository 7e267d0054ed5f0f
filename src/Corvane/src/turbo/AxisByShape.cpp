#include "Corvane/src/turbo/AxisByShape.h"

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

namespace yol {

namespace {

using Parts = std::array<double, 3>; // for each coordinate axis

// What a boundary tells. Sides, which are one or two planes, tell nothing: beside the right axis, they seem to run
// round another one.
class BoundaryForm {
  public:
    void add(const Triplet& normal, const Triplet& centre) {
        constexpr float alike = 1e-3f;
        const float size = normal.length();
        std::array<int, 3> direction{};
        for (size_t axis = 0; size > 0 && axis < 3; ++axis) {
            const size_t a = (axis + 1) % 3, b = (axis + 2) % 3;
            const double radius = std::hypot(centre[a], centre[b]);
            around_[axis] += radius > 0 ? std::abs(normal[b] * centre[a] - normal[a] * centre[b]) / radius : 0;
            direction[axis] = static_cast<int>(std::lround(normal[axis] / size / alike));
        }
        area_ += size;
        largestPlane_ = std::max(largestPlane_, planes_[direction] += size);
    }

    // As far as it runs round each axis.
    Parts getAreas() const {
        constexpr double plane = 0.3, facets = 0.05; // of the area, and of a normal's part
        Parts areas{};
        for (size_t axis = 0; axis < 3 && largestPlane_ < plane * area_; ++axis)
            areas[axis] = std::max(0.0, area_ - around_[axis] / facets);
        return areas;
    }

  private:
    double area_ = 0, largestPlane_ = 0;
    Parts around_{};
    std::map<std::array<int, 3>, double> planes_; // by the directions of their normals
};

} // namespace

std::string findAxisByShape(const std::string& casePath) {
    constexpr double lead = 1.1; // over the next best: a thin row seems to run round others, too
    std::vector<BoundaryGeometricZAQObject*> boundaries;
    for (ZAQObject* object : ObjectDB::instance()->getObjectsByType(casePath, "BOUNDARY"))
        boundaries.push_back(dynamic_cast<BoundaryGeometricZAQObject*>(object));
    BoundaryGeometricZAQObject::buildAll(boundaries);
    Parts areas{};
    for (BoundaryGeometricZAQObject* boundary : boundaries) {
        BoundaryForm form;
        for (const Geometry* part : boundary->getGeometry())
            for (size_t face = 0; face < part->getFaceCenters().size(); ++face)
                form.add(part->getFaceAreaVectors()[face], part->getFaceCenters()[face]);
        const Parts found = form.getAreas();
        std::ranges::transform(areas, found, areas.begin(), std::plus());
    }
    const auto best = std::ranges::max_element(areas);
    const auto isBeaten = [&](const double& area) { return &area == &*best || lead * area < *best; };
    return std::ranges::all_of(areas, isBeaten) ? std::string(1, "XYZ"[best - areas.begin()]) : "";
}

} // namespace yol
