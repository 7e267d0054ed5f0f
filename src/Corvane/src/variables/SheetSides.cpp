#include "Corvane/src/variables/SheetSides.h"

#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr double rounding = 1e-6;

struct Place {
    const Geometry* wall = nullptr;
    Triplet place;
    double distance = 0, size = 0; // size: of the face
};

// From the round wall for which the face stands. The nodes of a model lie on it, or beside it, however coarse that is.
double findDistance(const Triplet& node, const Triplet& normal, const Place& on) {
    constexpr double beside = 0.02; // of a face's size
    const Triplet away = node - on.place;
    const double upright = std::abs(normal.dot(away)), along = (away - normal * normal.dot(away)).length();
    return along > 0.5 * upright + beside * on.size ? on.distance
                                                    : std::abs(findBulge({on.wall}, on.place, normal)(node).height);
}

} // namespace

SheetSides::SheetSides(const Geometry& model, const std::vector<ModelWall>& walls, double usualDistance)
    : model_(model), walls_(walls), usualDistance_(usualDistance) {
    for (const ModelWall& wall : walls)
        wall.faces->getFaceTree(); // before many threads search
    model.getFaceTree();
    for (const ShapeSet* set : model.getFaceSets()) {
        std::vector<signed char> sides(set->size());
        parallelFor(sides.size(), 128, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                sides[i] = static_cast<signed char>(judge((*set)[i]));
        });
        if (std::ranges::any_of(sides, [](int side) { return side != 0; }))
            sides_[set] = std::move(sides);
    }
}

int SheetSides::judge(const Shape& element) const {
    const TripletYOLVector& nodes = model_.getVertices();
    Triplet normal, place;
    if (!element.getNormal(nodes, normal))
        return 0;
    const Triplet middle = element.calcCentroid(nodes);
    std::vector<float> weights;
    double reach = DBL_MAX;
    for (const ModelWall& wall : walls_)
        if (const Shape face = wall.faces->findNearestFace(middle, place, weights).shape)
            reach = std::min(reach, 3 * ((middle - place).length() + 2 * usualDistance_) +
                                        mostBulge * (element.lengthScale(nodes) +
                                                     face.lengthScale(wall.faces->getVertices())));
    if (model_.findNearestFaceAgainst(normal, reach, middle, place, weights).isValid())
        return 0; // a body, whose normals tell

    struct Side {
        Place place;
        bool isWet = false;
        bool isMetal() const { return place.wall && !isWet; }
    };
    const auto findSide = [&](const Triplet& node, const Triplet& direction) {
        Place fluid, metal;
        fluid.distance = metal.distance = reach;
        for (const ModelWall& wall : walls_) {
            Place& nearest = wall.isMetal ? metal : fluid;
            if (const Shape face = wall.faces
                                       ->findNearestFaceAgainst(wall.getDirection(direction), nearest.distance, node,
                                                                place, weights)
                                       .shape)
                nearest = {wall.faces, place, (node - place).length(), face.lengthScale(wall.faces->getVertices())};
        }
        const bool isWet = fluid.wall && (!metal.wall || fluid.distance <= metal.distance + 0.25 * metal.size);
        return Side{isWet ? fluid : metal, isWet};
    };
    const Side before = findSide(middle, normal), behind = findSide(middle, normal * -1);
    if (!before.place.wall || !behind.place.wall) // no sheet, or a thick one
        return before.isMetal() ? 1 : behind.isMetal() ? -1 : 0;
    double toBefore = 0, toBehind = 0, precision = 0;
    for (int k = 0; k < element.getNumVertices(); ++k) {
        const Triplet& node = nodes[static_cast<size_t>(element.getVertex(k))];
        const auto measure = [&](const Triplet& direction) {
            const Side side = findSide(node, direction);
            return side.place.wall ? findDistance(node, normal, side.place) : reach;
        };
        toBefore += measure(normal);
        toBehind += measure(normal * -1);
        precision += rounding * (node.length() + before.place.size);
    }
    constexpr double nearer = 0.75; // else the model may stand for the whole sheet
    if (toBefore + precision < nearer * toBehind)
        return 1;
    if (toBehind + precision < nearer * toBefore)
        return -1;
    return int(before.isWet) - int(behind.isWet);
}

int SheetSides::find(const Triplet& place) const {
    if (sides_.empty())
        return 0;
    Triplet own;
    std::vector<float> weights;
    const Shape element = model_.findNearestFace(place, own, weights).shape;
    const auto sides = element ? sides_.find(element.getSet()) : sides_.end();
    return sides == sides_.end() ? 0 : sides->second[static_cast<size_t>(element.getIndex())];
}

} // namespace yol
