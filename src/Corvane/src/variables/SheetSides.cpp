/*
 * Decides for each element of a structural model on which side of a thin sheet it lies, and
 * answers for any place by its nearest element. The constructor runs judge once for all elements,
 * in parallel, and find only looks up the result. judge seeks a wall ahead of and behind the
 * element with findWall, then compares how far its nodes lie from each with measure. Each distance
 * carries a doubt from the roundness of the walls, and a side counts as nearer only beyond that
 * doubt.
 */
#include "Corvane/src/variables/SheetSides.h"

#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

// From the round wall for which the face stands. The nodes of a model lie on it, or beside it, however coarse that is.
SheetSides::Distance SheetSides::Wall::findDistance(const Triplet& node, const Triplet& normal) const {
    constexpr double beside = 0.02; // of a face's size
    const Triplet away = node - place;
    const double upright = std::abs(normal.dot(away)), along = (away - normal * normal.dot(away)).length();
    // The split into upright and along needs a normal of unit length. Where the foot lies too far
    // sideways, as past the rim of a wall, the plain distance is taken.
    if (along > 0.5 * upright + beside * size)
        return {distance, 0};
    // A parabola through the corners misses a circle the more, the farther a face reaches around that.
    const Bulge bulge = findBulge({faces}, place, normal)(node);
    // The doubt grows with the cube of the steepness's source: size 10 and a bulge doubt of 0.25
    // give most 0.5, steepness 0.05 and a factor of 40 * 0.0025 = 0.1, so 0.05. The factor stops
    // at 0.25.
    const double most = 2 * bulge.doubt, steepness = most / size;
    return {std::abs(bulge.height), most * std::min(0.25, 40 * steepness * steepness)};
}

// Keeps a reference to the model and pointers to the faces of the walls, so both must outlive this
// object.
SheetSides::SheetSides(const Geometry& model, const std::vector<ModelWall>& walls, double usualDistance)
    : model_(model), walls_(walls), usualDistance_(usualDistance) {
    for (const ModelWall& wall : walls)
        wall.faces->getFaceTree(); // before many threads search
    model.getFaceTree();
    for (const ShapeSet* set : model.getFaceSets()) {
        std::vector<Side> sides(set->size());
        // Each thread writes only the entries of its own range, so no lock is needed.
        parallelFor(sides.size(), 128, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                sides[i] = judge((*set)[i]);
        });
        if (std::ranges::any_of(sides, [](Side side) { return side != none; }))
            sides_[set] = std::move(sides);
    }
}

SheetSides::Wall SheetSides::findWall(const Triplet& point, const Triplet& direction, double reach) const {
    Wall fluid, metal;
    // The best distance so far limits each further search, so a later wall replaces an earlier one
    // only when it is nearer.
    fluid.distance = metal.distance = reach;
    std::vector<float> weights;
    Triplet place;
    for (const ModelWall& wall : walls_) {
        const TripletYOLVector& vertices = wall.faces->getVertices();
        Wall& nearest = wall.isMetal ? metal : fluid;
        const Triplet outwards = wall.getDirection(direction);
        if (const Shape face =
                wall.faces->findNearestFaceAgainst(outwards, nearest.distance, point, place, weights).shape)
            nearest = {wall.faces, wall.isMetal, place, (point - place).length(), face.lengthScale(vertices)};
    }
    // Metal at 1 with a face of size 4 gives way to a fluid's wall up to a distance of 2, since
    // faces of both may stand for the same round wall.
    const bool isWet = fluid.faces && (!metal.faces || fluid.distance <= metal.distance + 0.25 * metal.size);
    return isWet ? fluid : metal;
}

SheetSides::Distance SheetSides::measure(const Shape& element, const Triplet& direction, double reach) const {
    Distance mean;
    const int corners = element.getNumVertices();
    for (int k = 0; k < corners; ++k) {
        const Triplet& node = model_.getVertices()[static_cast<size_t>(element.getVertex(k))];
        const Wall wall = findWall(node, direction, reach);
        // A node that finds no wall counts with the full reach, which draws the mean away from
        // that side.
        const Distance distance = wall.faces ? wall.findDistance(node, direction) : Distance{reach, 0};
        mean.value += distance.value / corners;
        mean.doubt += distance.doubt / corners;
    }
    return mean;
}

SheetSides::Side SheetSides::judge(const Shape& element) const {
    const TripletYOLVector& nodes = model_.getVertices();
    Triplet normal, place;
    if (!element.getNormal(nodes, normal))
        return none;
    const Triplet middle = element.calcCentroid(nodes);
    const double size = element.lengthScale(nodes);
    std::vector<float> weights;
    double reach = DBL_MAX;
    // The wall that gives the smallest reach sets it for both directions. At a distance of 1 and a
    // usual one of 0.5 it is 3 * (1 + 1) = 6, plus the allowance for bulges.
    for (const ModelWall& wall : walls_)
        if (const Shape face = wall.faces->findNearestFace(middle, place, weights).shape)
            reach = std::min(reach, 3 * ((middle - place).length() + 2 * usualDistance_) +
                                        mostBulge * (size + face.lengthScale(wall.faces->getVertices())));
    const Shape back = model_.findNearestFaceAgainst(normal, reach, middle, place, weights).shape; // of a body
    const Wall before = findWall(middle, normal, reach), behind = findWall(middle, normal * -1, reach);
    // A missing wall counts as no metal: metal only ahead gives 1, only behind -1, and a fluid's
    // wall alone gives 0, which is none.
    if (!before.faces || !behind.faces) // no sheet, or a thick one
        return back ? none : Side(int(before.isMetal) - int(behind.isMetal));

    const Distance toBefore = measure(element, normal, reach), toBehind = measure(element, normal * -1, reach);
    // Rounding of coordinates grows with the distance from the origin, hence the first part.
    const double precision = 1e-6 * (middle.length() + size) + toBefore.doubt + toBehind.doubt;
    constexpr double nearer = 0.75; // else the model may stand for the whole sheet
    // Distances of 0.1 and 1 choose the nearer wall. With 0.8 and 1 neither is below 0.75 of the
    // other, so the side without metal is taken, and 0 remains where both walls are of one kind.
    const int side = toBefore.value + precision < nearer * toBehind.value   ? 1
                     : toBehind.value + precision < nearer * toBefore.value ? -1
                                                                            : int(behind.isMetal) - int(before.isMetal);
    if (side == 0)
        return back ? none : between;
    // The cavity of a hollow body lies behind the skin that is on the wall.
    const bool isCavity = back && measure(back, normal * float(side), reach).value <
                                      0.5 * std::min(toBefore.value, toBehind.value) - precision;
    // With the nearer wall at 1, a back that lies 0.2 from the wall on the chosen side is the skin
    // there, and this element gets none.
    return isCavity ? none : Side(side);
}

SheetSides::Found SheetSides::find(const Triplet& place) const {
    if (sides_.empty())
        return {};
    Triplet own;
    std::vector<float> weights;
    const Shape element = model_.findNearestFace(place, own, weights).shape;
    const auto sides = element ? sides_.find(element.getSet()) : sides_.end();
    // A set without a list has only elements of `none`, so the size stays 0 there, too.
    return sides == sides_.end() ? Found()
                                 : Found{sides->second[static_cast<size_t>(element.getIndex())],
                                         element.lengthScale(model_.getVertices())};
}

} // namespace yol
