/*
 * Finds one or several places on each face of a surface, and the mesh element that holds each.
 * Search::run looks up the element at the middle of a face, divides the face by the size of that
 * element, and looks up the new places in turn. Where the surface isn't flat, places near round
 * walls then move onto them, and those still without a side may get one that the surface bends
 * through. Blocks of faces do this in parallel, each with its own lists; a last pass over all
 * places finds which sides are outer ones of the mesh.
 */
#include "PlacesOnFaces.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/OuterSides.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Geometry/WallsWithin.h"
#include "yol/Utilities/parallelFor.h"

#include <map>

namespace yol {
// The index in this list is the number of the face, counted through all sets. The spans don't own
// the nodes, so the face sets must outlive them.
std::vector<std::span<const int>> listFaces(const Geometry& surface) {
    std::vector<std::span<const int>> faces;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            faces.push_back(set->getVertices(i));
    return faces;
}

namespace {

constexpr size_t grain = 1 << 10;
// About 40 degrees.
constexpr float steepest = 0.77f; // cosine between the normals of a wall and of a face that runs along it

using Corners = std::array<Triplet, 4>; // a triangle has the last one twice

// Weights must add up to 1. Only the ways from the first corner are summed, so its own weight
// drops out and large coordinates cost little precision.
Triplet mix(const Corners& corners, const std::array<float, 4>& weights) {
    Triplet place;
    for (size_t i = 0; i < corners.size(); ++i)
        place += (corners[i] - corners[0]) * weights[i];
    return corners[0] + place;
}

class Search {
  public:
    // The surface must have an interpolant, and its domain numbers are the indices in meshes. A
    // flat surface leaves walls_ and bends_ empty, by which run knows to skip the steps for round
    // walls.
    Search(const Geometry& surface, const std::vector<MeshOfPoints>& meshes)
        : surface_(surface), normals_(surface.getVertexNormals()), known_(*surface.getInterpolant()),
          firstElements_(meshes.size()) {
        faces_ = listFaces(surface);
        const bool isAnyFluid = std::ranges::any_of(meshes, &MeshOfPoints::isFluid);
        std::vector<const Geometry*> fluids; // or solids without any
        for (size_t i = 0; i < meshes.size(); ++i) {
            const Geometry* const mesh = meshes[i].mesh;
            meshes_.push_back(mesh);
            if (!mesh)
                continue;
            mesh->prepareSearch();
            // Sums of the set sizes: sets of 5 and 3 elements give 0, 5, 8, so that element 2 of
            // the second set has the number 7 in the domain.
            firstElements_[i].push_back(0);
            for (const ShapeSet* set : mesh->getElementSets())
                firstElements_[i].push_back(firstElements_[i].back() + int(set->size()));
            if (meshes[i].isFluid || !isAnyFluid)
                fluids.push_back(mesh);
        }
        // Sized before the return for flat surfaces, as findBeside reads it for these too; there
        // it stays 0.
        cutOff_.resize(meshes.size());
        if (isFlat(surface))
            return;
        bends_ = findBends(surface);
        walls_.emplace(fluids);
        for (size_t i = 0; i < meshes.size(); ++i)
            if (const std::vector<float>* heights = meshes_[i] ? &meshes_[i]->getRoundSides().heights : nullptr;
                heights && !heights->empty())
                cutOff_[i] = std::ranges::max(*heights);
    }

    std::vector<PlaceOnFace> run() const {
        // Each range fills the block at begin / grain, so ranges must start at multiples of grain
        // and be no longer. 2500 faces make 3 blocks; joined by number, they keep the order of the
        // faces whichever is done first.
        std::vector<Block> blocks((faces_.size() + grain - 1) / grain);
        parallelFor(faces_.size(), grain, [&](size_t begin, size_t end) {
            Block middles;
            for (size_t i = begin; i < end; ++i)
                add({i}, middles);
            findElements(middles);
            Block& block = blocks[begin / grain];
            // Dividing needs the element at the middle, hence the lookup before. A middle that
            // stays brings its element along, and the next lookup passes it over.
            for (size_t i = 0; i < middles.places.size(); ++i)
                if (!divide(middles.places[i], block)) {
                    block.places.push_back(middles.places[i]);
                    block.sides.push_back(middles.sides[i]);
                }
            findElements(block);
            if (walls_) {
                // Settling comes first: findSidesBelow leaves out what is on a wall by then.
                settleOnRoundWalls(block);
                findSidesBelow(block);
            }
        });
        Block all;
        for (const Block& block : blocks) {
            all.places.insert(all.places.end(), block.places.begin(), block.places.end());
            all.sides.insert(all.sides.end(), block.sides.begin(), block.sides.end());
        }
        // Needs the final element and side of each place, so nothing may move them after this.
        findOuterSides(all);
        return std::move(all.places);
    }

  private:
    static constexpr int noSide = -1, noDomain = -1;
    struct Block {
        std::vector<PlaceOnFace> places;
        std::vector<int> sides; // of their elements, in which they lie
    };

    FacePolygon getPolygon(size_t face) const {
        return {faces_[face].size(), [&](size_t i) { return surface_.getVertices()[size_t(faces_[face][i])]; }};
    }
    Corners getCorners(size_t face) const {
        Corners corners;
        // Of a face with more than four corners this takes just the first four, which is why
        // divide leaves such faces alone.
        for (size_t i = 0; i < corners.size(); ++i)
            corners[i] = surface_.getVertices()[size_t(faces_[face][std::min(i, faces_[face].size() - 1)])];
        return corners;
    }

    // Places and sides grow together, since they share their indices. The rise is measured from
    // the flat point, which therefore has to be set first.
    void add(PlaceOnFace place, Block& block) const {
        const FacePolygon face = getPolygon(place.face);
        place.point = place.isMiddle() ? Triplet(face.centreOfArea()) : mix(getCorners(place.face), place.corners);
        place.point += findRise(face, place);
        block.places.push_back(place);
        block.sides.push_back(noSide);
    }

    // A round surface lies over its flat faces.
    Triplet findRise(const FacePolygon& face, const PlaceOnFace& place) const {
        const Triplet normal(face.normal().value_or(TripletD()));
        const std::span<const int> corners = faces_[place.face];
        const double area = face.areaVector().length();
        float rise = 0;
        // A single corner at an edge, or a face without area, leaves the place on the flat face.
        for (size_t i = 0; i < corners.size() && area > 0; ++i) {
            const Triplet& atCorner = normals_[size_t(corners[i])];
            if (atCorner.isUndefined() || atCorner.dot(normal) < steepest) // an edge
                return {};
            const float weight = place.isMiddle() ? float(face.weight(i).length() / area) : place.corners[i];
            // Half of what the corner rises over the place along its normal, which comes close to
            // the height of an arc. For an arc of radius 1 that spans 0.2 radians to each side,
            // both corners give sin(0.2) squared / 2 = 0.0197 at the middle; the true height is 1
            // - cos(0.2) = 0.0199.
            rise += weight * atCorner.dot(Triplet(face[i]) - place.point) / 2;
        }
        return normal * rise;
    }

    // A face that is larger than the element around its middle has several places. False: the middle is enough.
    bool divide(const PlaceOnFace& middle, Block& block) const {
        const size_t count = faces_[middle.face].size();
        if (middle.element < 0 || count > 4)
            return false;
        // In a triangle the last two corners are the same, so the side between them has no length
        // and the grid narrows towards it.
        const Corners corners = getCorners(middle.face);
        const int along = countSteps(corners[1] - corners[0], corners[2] - corners[3], middle);
        const int across = countSteps(corners[3] - corners[0], corners[2] - corners[1], middle);
        if (along * across == 1)
            return false;
        const size_t first = block.places.size();
        double area = 0;
        for (int i = 0; i < along; ++i)
            for (int j = 0; j < across; ++j) {
                // The middle of each cell: two steps give 0.25 and 0.75. Never 0 or 1, so some
                // weight is always above 0 and isMiddle can't take the place for a middle.
                const float u = (float(i) + 0.5f) / float(along), v = (float(j) + 0.5f) / float(across);
                PlaceOnFace place{middle.face};
                place.corners = {(1 - u) * (1 - v), u * (1 - v), u * v, (1 - u) * v};
                const Triplet side = (corners[1] - corners[0]) * (1 - v) + (corners[2] - corners[3]) * v;
                const Triplet other = (corners[3] - corners[0]) * (1 - u) + (corners[2] - corners[1]) * u;
                // The area of the cell but for a factor that is the same for all, which the
                // division by the sum below takes out. A triangle divided 2 by 2 gets the shares
                // 0.375, 0.375, 0.125 and 0.125.
                place.share = side.cross(other).length();
                area += double(place.share);
                // findRise reads one weight for each real corner, so the repeated corner hands its
                // weight to the third. The point stays the same.
                if (count == 3)
                    place.corners = {place.corners[0], place.corners[1], place.corners[2] + place.corners[3], 0};
                add(place, block);
            }
        for (size_t i = first; i < block.places.size(); ++i)
            block.places[i].share = float(block.places[i].share / area);
        return true;
    }

    // How many places follow each other between two sides: two in each element. An even number has none in the middle:
    // where the sides of elements lie there, one of the elements would count for both.
    int countSteps(const Triplet& way, const Triplet& other, const PlaceOnFace& middle) const {
        // A face of up to a quarter of an element keeps its middle alone; beyond four elements the
        // number of steps grows no further. Sides that reach a little over a whole number of
        // elements don't get another two.
        constexpr float small = 0.25f, rounding = 0.05f, most = 4; // in elements
        const Triplet longer = way.length() > other.length() ? way : other;
        const float length = longer.length();
        float low = FLT_MAX, high = -FLT_MAX;
        const TripletYOLVector& vertices = meshes_[size_t(middle.domain)]->getVertices();
        for (int i = 0; i < middle.shape.getNumVertices(); ++i) {
            // These products are distances along the side times its length, so length * length /
            // (high - low) is how many elements fit. A side of 6 over an element that spans 2 has
            // products that span 12, and 36 / 12 = 3 elements give 6 steps.
            const float place = longer.dot(vertices[size_t(middle.shape.getVertex(i))] - middle.point);
            low = std::min(low, place);
            high = std::max(high, place);
        }
        // An element without extent along the side, or a side without length, counts as 0 and
        // gives one step.
        const float elements = high > low ? length * length / (high - low) : 0;
        return elements <= small ? 1 : 2 * int(std::ceil(std::min(elements, most) - rounding));
    }

    // A domain whose mesh is gone counts as none, so callers may use the mesh of what they get
    // without a test.
    int getDomainAt(int corner) const {
        const int domain = known_.getDomainNumber(size_t(corner));
        return domain >= 0 && meshes_[size_t(domain)] ? domain : noDomain;
    }

    void findElements(Block& block) const {
        std::set<int> domains;
        for (const PlaceOnFace& place : block.places)
            for (const int corner : faces_[place.face])
                domains.insert(getDomainAt(corner));
        domains.erase(noDomain);
        // In rising order, and a place that has an element isn't looked up again: where domains
        // overlap, the lowest number wins. Only what lies in none of them goes on to findBeside.
        for (const int domain : domains)
            findElements(domain, block);
        for (PlaceOnFace& place : block.places)
            if (place.element < 0)
                findBeside(place, block.sides[size_t(&place - block.places.data())]);
    }

    void findElements(int domain, Block& block) const {
        std::vector<Triplet> points;
        std::vector<size_t> numbers;
        const auto isCorner = [&](int corner) { return known_.getDomainNumber(size_t(corner)) == domain; };
        for (size_t i = 0; i < block.places.size(); ++i)
            if (block.places[i].element < 0 && std::ranges::any_of(faces_[block.places[i].face], isCorner)) {
                // The search numbers its points by itself; numbers leads from there back to the
                // places.
                points.push_back(block.places[i].point);
                numbers.push_back(i);
            }
        const Geometry& mesh = *meshes_[size_t(domain)];
        mesh.findElements(points, [&](size_t i, const shapeIndex& found, const std::vector<float>& weights) {
            PlaceOnFace& place = block.places[numbers[i]];
            take(place, domain, found);
            block.sides[numbers[i]] = findSide(place, mesh, weights);
        });
    }

    // A face in a round side may have its middle in what the flat faces of the mesh cut off. One that lies further out
    // has what is on the side.
    void findBeside(PlaceOnFace& place, int& side) const {
        std::set<int> domains;
        for (const int corner : faces_[place.face])
            domains.insert(getDomainAt(corner));
        // A face with an unknown corner gets no element from beside it, or the surface would have
        // values past the end of the mesh.
        if (domains.contains(noDomain))
            return;
        // A copy, as the loop moves the place onto a side while later domains must still measure
        // from where it was.
        const Triplet point = place.point;
        std::vector<float> weights;
        double shortest = std::numeric_limits<double>::max();
        for (const int domain : domains) {
            const Geometry& mesh = *meshes_[size_t(domain)];
            Triplet onSide;
            // The shortest way so far is the limit for the next domain, so that a later find
            // replaces an earlier one only when it is nearer.
            const shapeIndex found = mesh.findNearestElement(point, shortest, onSide, weights);
            if (!found.isValid())
                continue;
            place.point = onSide;
            take(place, domain, found);
            shortest = (TripletD(onSide) - TripletD(point)).length();
            // Up to the cut-off height the point still belongs to the mesh behind its flat faces.
            // Past that, it is off the mesh.
            place.isOnWall = shortest > double(cutOff_[size_t(domain)]) + getReachOfRounding(mesh.getExtents());
            side = findSide(place, mesh, weights);
        }
    }

    void take(PlaceOnFace& place, int domain, const shapeIndex& found) const {
        place.domain = domain;
        place.element = firstElements_[size_t(domain)][size_t(found.first)] + found.second;
        place.shape = found.shape;
    }

    // Of the element, in which the place lies but for rounding, or a little more.
    static int findSide(const PlaceOnFace& place, const Geometry& mesh, const std::vector<float>& weights,
                        double more = 0) {
        constexpr float near = 0.1f;    // by the weights of the nodes on other sides
        constexpr double little = 1e-3; // of the element
        const Shape& element = place.shape;
        for (int side = 0; side < element.getNumFaces(); ++side) {
            // What remains is the weight of the nodes off this side, near 0 on the side itself.
            // This spares most sides the geometry below.
            float away = 1;
            for (const LocalNode node : element.getFace(side))
                away -= weights[size_t(node)];
            if (away > near)
                continue;
            const FacePolygon face(element, side, mesh.getVertices());
            const TripletD area = face.areaVector();
            // Both limits are multiplied by the area too, which spares a division that a side
            // without area would spoil. For a box of volume 6 on a side of area 3, a thousandth of
            // the volume allows 0.006, a distance of 0.002.
            const double depth = std::abs((TripletD(place.point) - face.mean()).dot(area)); // times the area
            const double volume = std::abs(element.volume(mesh.getVertices()));
            const double reach = std::max(getReachOfRounding(mesh.getExtents()), more);
            if (depth <= std::max(reach * area.length(), little * volume))
                return side;
        }
        return noSide;
    }

    // Around a pin the mesh goes on a little behind the wall.
    void settleOnRoundWalls(Block& block) const {
        std::vector<Triplet> points;
        for (const PlaceOnFace& place : block.places)
            points.push_back(place.point);
        // One test for the whole block, since the search for each single place costs more.
        if (!walls_->areNear(points))
            return;
        WallsWithin::Face last;
        for (size_t i = 0; i < block.places.size(); ++i) {
            PlaceOnFace& place = block.places[i];
            const std::optional<Triplet> onWall =
                place.element < 0 ? std::nullopt : walls_->findPlace(place.point, last);
            if (!onWall)
                continue;
            const Triplet way = place.point - *onWall, normal(getPolygon(place.face).normal().value_or(TripletD()));
            // Only a face that runs along the wall may move onto it; one that cuts through it
            // would lose its place. The sign doesn't matter, so places before and behind the wall
            // both move, and one already on it passes with 0 >= 0.
            if (std::abs(way.dot(normal)) >= steepest * way.length())
                settleOnWall(place, *onWall, block.sides[i]);
        }
    }

    void settleOnWall(PlaceOnFace& place, const Triplet& onWall, int& side) const {
        const Geometry& mesh = *meshes_[size_t(place.domain)];
        std::vector<float> weights;
        // The point on the round wall may lie outside the flat elements, hence the nearest one as
        // a second try. Only the domain that the place already has is searched.
        shapeIndex found = mesh.findElement(onWall, weights, {});
        if (!found.isValid())
            found = mesh.findNearestElement(onWall, std::numeric_limits<double>::max(), weights);
        take(place, place.domain, found);
        // findSide reads the point and the shape of the place, so both must be new before it runs.
        place.point = onWall;
        place.isOnWall = true;
        side = findSide(place, mesh, weights, double(cutOff_[size_t(place.domain)])); // which is flat
    }

    // A cylinder at the radius of a row of faces lies in these, though they are flat.
    void findSidesBelow(Block& block) const {
        for (size_t i = 0; i < block.places.size(); ++i)
            if (PlaceOnFace& place = block.places[i];
                place.element >= 0 && !place.isOnWall && block.sides[i] == noSide) {
                block.sides[i] = findSideBelow(place);
                place.isOverSide = block.sides[i] != noSide;
            }
    }

    int findSideBelow(const PlaceOnFace& place) const {
        constexpr double slight = 0.25; // of the height over the middle of the side
        const std::span<const int> corners = faces_[place.face];
        // The bend at the nearest vertex stands for the surface around the place. bends_ is empty
        // for a flat surface, so this may run only when walls_ is set.
        const int nearest = *std::ranges::min_element(
            corners, {}, [&](int vertex) { return (surface_.getVertices()[size_t(vertex)] - place.point).length(); });
        const auto findHeight = [&](const Triplet& point) {
            return std::abs(bends_[size_t(nearest)].getHeight(point - surface_.getVertices()[size_t(nearest)]));
        };
        const TripletYOLVector& vertices = meshes_[size_t(place.domain)]->getVertices();
        for (int side = 0; side < place.shape.getNumFaces(); ++side) {
            const std::span<const LocalNode> nodes = place.shape.getFace(side);
            Triplet middle;
            double highest = 0;
            for (const LocalNode node : nodes) {
                const Triplet& corner = vertices[size_t(place.shape.getVertex(node))];
                middle += corner * (1 / float(nodes.size()));
                highest = std::max(highest, findHeight(corner));
            }
            // The surface passes through the corners and stands off the middle: with 0.04 over the
            // middle, no corner may be further off than 0.01. A side that lies deeper has similar
            // heights everywhere and fails.
            if (highest <= slight * findHeight(middle))
                return side;
        }
        return noSide;
    }

    // What passes outer sides isn't for the place to tell, however round they are.
    void findOuterSides(Block& all) const {
        const auto asTuple = [](const ElementFace& side) { return std::tuple(side.set, side.element, side.face); };
        for (size_t i = 0; i < all.places.size(); ++i) {
            PlaceOnFace& place = all.places[i];
            if (all.sides[i] == noSide || place.element < 0)
                continue;
            const ElementFace side{size_t(place.shape.getSet()->getSetNumber()), place.shape.getIndex(), all.sides[i]};
            place.side = side.face;
            // The search relies on outer faces sorted by set, element and face.
            place.isOuter =
                std::ranges::binary_search(meshes_[size_t(place.domain)]->getOuterFaces(), asTuple(side), {}, asTuple);
            // An outer side tells by itself what is there, so the nodes needn't. A place on a wall
            // for which no side was found keeps its mark.
            place.isOnWall &= !place.isOuter;
        }
    }

    const Geometry& surface_;
    const TripletYOLVector& normals_;
    std::vector<Bend> bends_; // of the surface, at its vertices; empty where it is flat
    const Interpolant& known_;
    std::vector<const Geometry*> meshes_;
    std::vector<std::vector<int>> firstElements_; // of the sets of each mesh
    std::vector<float> cutOff_;                   // how far round sides of each mesh may lie off its faces
    std::vector<std::span<const int>> faces_;
    std::optional<WallsWithin> walls_;
};

} // namespace

// The shapes in the result lead back to the sets of the meshes, so these must outlive the places.
std::vector<PlaceOnFace> findPlacesOnFaces(const Geometry& surface, const std::vector<MeshOfPoints>& meshes) {
    return Search(surface, meshes).run();
}

} // namespace yol
