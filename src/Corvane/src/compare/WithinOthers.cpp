/*
 * Looks up the points of a part in the meshes of the given domains and tells whether none is
 * missing. Points that the first pass doesn't find are moved from the flat sides of their own mesh
 * to the round surface, and those places are looked up once more. Both passes share the same
 * meshes and one slack, taken from the mesh that gives the least.
 */
#include "Corvane/src/compare/WithinOthers.h"

#include "Corvane/src/compare/PlacesInOthers.h"
#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/OuterSides.h"

namespace yol {

namespace {

// In parts of the size of a mesh.
float findSlack(const Geometry& part, const Geometry& mesh) {
    constexpr float ofWidth = 0.003f;
    // Area over diagonal measures how wide the part is, so a narrow strip gets less slack than a
    // broad face. A square of 1 m in a mesh with a diagonal of 10 m gets 0.003 * 1 / 1.41 / 10,
    // about 0.0002.
    return part.getNumFaces() > 0 ? ofWidth * float(part.getFaceAreas().getSum()) / part.getExtents().diagonal() /
                                        mesh.getExtents().diagonal()
                                  : 0;
}

// From a point on a flat side of its mesh to the round one for which that stands.
Triplet findRoundPlace(const Geometry& mesh, const Triplet& point) {
    Triplet place = point;
    double farthest = 0;
    for (const std::vector<int>& side : mesh.findSidesAt(point, getReachOfRounding(mesh.getExtents())))
        if (const Triplet normal = getNormal(side, mesh.getVertices()); !normal.isUndefined())
            if (const double height = findBulge({&mesh}, point, normal)(point).height; std::abs(height) > farthest) {
                farthest = std::abs(height);
                place = point + normal * float(height);
            }
    return place;
}

} // namespace

bool isWithinOthers(const Geometry& part, const std::set<std::string>& domains) {
    DataStorage& store = *DataStorage::instance();
    std::vector<const Geometry*> meshes;
    float slack = 0;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = areOfOneKind(part.getDomain(), domain) ? store.getGeometry(domain) : nullptr) {
            meshes.push_back(mesh);
            // Zero stands for "not set yet". Without that case std::min would keep the 0 from the
            // start.
            slack = slack == 0 ? findSlack(part, *mesh) : std::min(slack, findSlack(part, *mesh));
        }
    const Geometry* const own = store.getGeometry(part.getDomain());
    if (meshes.empty() || !own)
        return false;
    const auto findMissing = [&](const TripletYOLVector& points) {
        const auto way =
            ExternalInterpolant::make(points, meshes, ExternalInterpolant::Outside::AtCurvedSides, 100 * slack);
        return listMissing(way.get(), points.size());
    };
    // With elements, the nodes of the outer faces stand for the whole part.
    const TripletYOLVector points =
        part.getNumElements() > 0 ? selectOuterFaces(part, part.getExtents())->getVertices() : part.getVertices();
    const std::vector<size_t> missing = findMissing(points);
    if (missing.empty())
        return true;
    own->prepareSearch();
    TripletYOLVector onRoundSides(missing.size());
    std::ranges::transform(missing, onRoundSides.begin(), [&](size_t i) { return findRoundPlace(*own, points[i]); });
    return findMissing(onRoundSides).empty();
}

} // namespace yol
