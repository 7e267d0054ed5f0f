#include "Corvane/src/compare/SolidsInPlace.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/OuterSides.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace yol {

namespace {

// A part with its round sides, not with the flat faces that stand for them.
class RoundPart {
  public:
    struct Face { // the last one, for one thread
        Shape shape{};
        std::function<Bulge(const Triplet& point)> bulge{};
        std::vector<float> weights{};
    };

    RoundPart(const Geometry& mesh, const Extents& near)
        : mesh_(mesh), sides_(selectOuterFaces(mesh, near)), reach_(mostBulge * findLongest(*sides_)) {
        mesh.prepareSearch(); // before many threads ask
        sides_->getExtents();
        sides_->getFaceTree();
    }

    // Whether a point lies in it, and at least so deep below its sides.
    bool holds(const Triplet& point, double depth, Face& last) const {
        Triplet place;
        const Shape side =
            sides_->findNearestFaceAgainst({}, std::max(depth, reach_), point, place, last.weights).shape;
        if (!side)
            return mesh_.findElement(point, last.weights, {}).isValid();
        if (side != last.shape) {
            const std::optional<TripletD> outwards = FacePolygon(side, sides_->getVertices()).normal();
            if (!outwards)
                return false;
            last.shape = side;
            last.bulge = findBulge({sides_.get()}, side.calcCentroid(sides_->getVertices()), Triplet(*outwards));
        }
        return last.bulge(point).height >= depth;
    }

  private:
    const Geometry& mesh_;
    const std::unique_ptr<const Geometry> sides_;
    const double reach_; // beyond which flat faces are as good as round sides
};

// The ends of an edge lie on round sides and layers themselves. So in a part that merely lies on another one, the
// middles of those across it are outside that, and those of the others as good as on its side.
bool hasEdgeIn(const Shape& element, const TripletYOLVector& vertices, const RoundPart& part, RoundPart::Face& last) {
    constexpr float deep = 0.25f; // of its length: twice as much as it may cut off a round side
    for (int side = 0; side < element.getNumFaces(); ++side) {
        const std::span<const LocalNode> corners = element.getFace(side);
        for (size_t i = 0; i < corners.size(); ++i) {
            const int from = element.getVertex(corners[i]), to = element.getVertex(corners[(i + 1) % corners.size()]);
            if (from > to) // the other one of its two faces tells
                continue;
            const Triplet &start = vertices[size_t(from)], &end = vertices[size_t(to)];
            if (part.holds((start + end) / 2, deep * (end - start).length(), last))
                return true;
        }
    }
    return false;
}

bool hasElementIn(const Geometry& mesh, const Geometry& other) {
    constexpr size_t enough = 1 << 12, elementsAtOnce = 1 << 6; // of a large mesh, some from all over it tell
    const size_t step = std::max<size_t>(1, mesh.getNumElements() / enough);
    const TripletYOLVector& vertices = mesh.getVertices();
    const RoundPart part(other, mesh.getExtents());
    std::atomic<bool> isFound = false;
    for (const ShapeSet* set : mesh.getElementSets())
        parallelFor((set->size() + step - 1) / step, elementsAtOnce, [&](size_t begin, size_t end) {
            RoundPart::Face last;
            for (size_t i = begin; i < end && !isFound; ++i)
                // Not always in the same layer.
                if (hasEdgeIn((*set)[std::min(i * step + i % step, set->size() - 1)], vertices, part, last))
                    isFound = true;
        });
    return isFound;
}

} // namespace

bool isInPlaceOf(const std::string& solid, const std::string& other) {
    DataStorage& store = *DataStorage::instance();
    const Geometry *const mesh = store.getGeometry(solid), *const otherMesh = store.getGeometry(other);
    if (!mesh || !otherMesh || !PostGeometryVariableProvider::isSolid(other) ||
        !overlap(mesh->getExtents(), otherMesh->getExtents()))
        return false;
    using ByRevisions = std::map<std::array<uint64_t, 2>, bool>;
    const std::string original =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(solid);
    const auto [known, isNew] = store.getDomainGeometry(original)->getKept<ByRevisions>().try_emplace(
        {mesh->getRevision(), otherMesh->getRevision()});
    if (isNew)
        known->second = hasElementIn(*mesh, *otherMesh) || hasElementIn(*otherMesh, *mesh);
    return known->second;
}

} // namespace yol
