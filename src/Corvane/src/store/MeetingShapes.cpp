/*
 * Finds for each vertex a slope g that balances the elements around it: with weights of 1 / volume
 * times 1 - g·d, their offsets d add up to zero as far as that is possible. find gathers
 * Surroundings and outer normals mesh by mesh. lookAround solves the vertices that a mesh has for
 * itself at once; those at joints wait until addUp has joined the sums of the meshes. findSlope
 * gives up the directions across a border and those with the elements on one side. The result is
 * cached for two sets of meshes, and is null where every slope is zero.
 */
#include "Corvane/src/store/MeetingShapes.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/SharedNodes.h"
#include "yol/Geometry/ElementLists.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <bit>
#include <unordered_map>

namespace yol {

namespace {

// Where the elements around a vertex lie, seen from there.
struct Surroundings {
    double weight = 0;
    TripletD first;                                            // weights times offsets
    TripletD squares, products;                                // and times offsets again: xx, yy, zz; yz, zx, xy
    uint64_t shapes = 0;                                       // one bit for each
    // These starting values are neutral: merging with one that has no elements changes neither.
    float least = std::numeric_limits<float>::max(), most = 0; // of the weights

    void add(const TripletD& offset, double share, ShapeType shape) {
        const TripletD part = offset * share;
        least = std::min(least, float(share));
        most = std::max(most, float(share));
        weight += share;
        first += part;
        squares += TripletD(part[0] * offset[0], part[1] * offset[1], part[2] * offset[2]);
        products += TripletD(part[1] * offset[2], part[2] * offset[0], part[0] * offset[1]);
        shapes |= uint64_t{1} << int(shape);
    }
    void operator+=(const Surroundings& o) {
        weight += o.weight;
        first += o.first;
        squares += o.squares;
        products += o.products;
        shapes |= o.shapes;
        least = std::min(least, o.least);
        most = std::max(most, o.most);
    }

    bool haveSeveralShapes() const { return std::popcount(shapes) > 1; }
    // Polyhedra allow for cells beside such of twice their length.
    bool haveSeveralSizes() const {
        // The weights are 1 / volume, so this compares volumes: a cell twice as long in two
        // directions has 4 times the volume and counts as another size, one twice as long in a
        // single direction doesn't.
        constexpr float many = 3.5f;
        return (shapes >> int(ShapeType::Polyhedron) & 1) != 0 && most > many * least;
    }
};

// The directions out of the mesh at a vertex: one on a side, two at an edge.
class Border {
  public:
    // The lengths cancel out of the comparison, which asks for less than 60 degrees to the sum so
    // far. (0.8, 0.6, 0) joins (1, 0, 0) and makes it (1.8, 0.6, 0); (0, 0, 1) starts another.
    void add(const TripletD& normal) {
        constexpr double bent = 0.5; // as a curved side may be between two faces
        for (size_t i = 0; i < count_; ++i)
            if (normals_[i].dot(normal) > bent * normals_[i].length() * normal.length()) {
                normals_[i] += normal;
                return;
            }
        // A fourth is dropped: findSlope counts down from 3 minus the number of directions, which
        // must not go below zero.
        if (count_ < normals_.size())
            normals_[count_++] = normal;
    }
    void operator+=(const Border& o) {
        for (size_t i = 0; i < o.count_; ++i)
            add(o.normals_[i]);
    }
    // At right angles to each other, of length 1.
    std::vector<TripletD> getDirections() const {
        // After (1, 0, 0), a normal along (0.5, 0.87, 0) keeps just (0, 0.87, 0) and becomes (0,
        // 1, 0). One that is less than about 6 degrees off what the earlier ones span adds no
        // direction.
        constexpr double least = 0.1;
        std::vector<TripletD> directions;
        for (size_t i = 0; i < count_; ++i) {
            TripletD rest = normals_[i] * (1 / normals_[i].length());
            for (const TripletD& other : directions)
                rest -= other * other.dot(rest);
            if (const double length = rest.length(); length > least)
                directions.push_back(rest * (1 / length));
        }
        return directions;
    }

  private:
    std::array<TripletD, 3> normals_;
    size_t count_ = 0;
};
using Borders = std::unordered_map<int, Border>; // by vertex

// What the elements around a vertex weigh along each direction.
struct Balance {
    explicit Balance(const Surroundings& around) : first(around.first) {
        constexpr double faint = 1e-12;
        const TripletD &squares = around.squares, &products = around.products;
        rows = {TripletD(squares[0], products[2], products[1]), TripletD(products[2], squares[1], products[0]),
                TripletD(products[1], products[0], squares[2])};
        size = squares[0] + squares[1] + squares[2];
        // Where all middles lie in one plane with the vertex, the determinant would be 0. This
        // trace on the diagonal keeps the rows solvable.
        for (size_t c = 0; c < 3; ++c)
            rows[c][c] += faint * size;
    }
    // Elements eight times as long as high.
    bool isThin() const {
        // For squares of 1, 1 and 1/64 the determinant is 0.0156 and the limit 0.0160: just thin.
        // Three equal squares of 1 give 1 against 0.053.
        constexpr double thin = 1 / 512.;
        return rows[0].dot(rows[1].cross(rows[2])) < thin * size * size * size;
    }
    // Takes a direction, which must have length 1, out of the equations: first loses its part
    // along it, and the rows lose their coupling with it and get size there instead. So they can
    // still be solved, and the slope has no part along it.
    void leaveOut(const TripletD& direction) {
        const TripletD across(rows[0].dot(direction), rows[1].dot(direction), rows[2].dot(direction));
        const double both = across.dot(direction) + size;
        first -= direction * first.dot(direction);
        for (size_t c = 0; c < 3; ++c)
            rows[c] += direction * (direction[c] * both) - direction * across[c] - across * direction[c];
    }

    TripletD first;
    std::array<TripletD, 3> rows;
    double size;
};

// Weights that fall along it balance the elements. Across a border, where all lie on one side, nothing can.
// In thin layers along a curved wall the middles of all elements may lie below a vertex, though as many are nearer to
// the wall as are farther away: what changes across the layers has its value there without that.
Triplet findSlope(const Surroundings& around, const std::vector<TripletD>& border) {
    constexpr double balanced = 1e-8;
    Balance balance(around);
    const bool isThin = balance.isThin();
    if (isThin && !around.haveSeveralShapes() && !around.haveSeveralSizes())
        return {};
    const double oneSided = isThin && around.haveSeveralShapes() ? 0.5 : 0.85; // a large cell may face four small ones
    // These are references into balance, so they follow each leaveOut below.
    const auto& [first, rows, size] = balance;
    for (const TripletD& direction : border)
        balance.leaveOut(direction);
    for (size_t directions = 3 - border.size(); directions > 0; --directions) {
        const TripletD yz = rows[1].cross(rows[2]), zx = rows[2].cross(rows[0]), xy = rows[0].cross(rows[1]);
        const double determinant = rows[0].dot(yz);
        if (!(determinant > 0))
            return {};
        // Cramer's rule for rows * slope = first: the cross products, divided by the determinant,
        // are the columns of the inverse.
        const TripletD slope = (yz * first[0] + zx * first[1] + xy * first[2]) * (1 / determinant);
        // The share of the weight that balancing takes away. Four cells of volume 1 at 0.5 and one
        // of volume 8 at -1 give first 1.875, squares 1.125, slope 1.67 and part 0.76, still under
        // 0.85. Elements all at the same distance on one side give 1: nothing balances them, so
        // that direction is left out and the others are tried again.
        const double part = slope.dot(first) / around.weight;
        if (part < oneSided)
            return part > balanced ? Triplet(slope) : Triplet();
        balance.leaveOut(slope * (1 / slope.length()));
    }
    return {};
}

// Where the mesh goes on in another there is none.
Borders findBorders(const DomainGeometry& mesh, const std::vector<int>& joints) {
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<bool> isJoint(vertices.size());
    for (const int node : joints)
        isJoint[size_t(node)] = true;
    Borders borders;
    for (const auto& [set, number, side] : findOuterFaces(listElements(sets), vertices.size())) {
        const Shape element = (*sets[set])[number];
        const std::span<const LocalNode> face = element.getFace(side);
        // Only a face with all its nodes at joints counts as going on in another mesh; one that
        // merely touches them is still a border.
        const auto isAtJoint = [&](LocalNode node) { return isJoint[size_t(element.getVertex(node))]; };
        if (!joints.empty() && std::ranges::all_of(face, isAtJoint))
            continue;
        if (const auto normal = FacePolygon(face, element.getVertices(), vertices.data()).normal())
            for (const LocalNode node : face)
                borders[element.getVertex(node)].add(*normal);
    }
    return borders;
}

// Each inner vector has one sum for each joint of its mesh, in the order of shared.getVertices,
// and is changed in place.
template <class Sum>
void addUp(const SharedNodes& shared, std::vector<std::vector<Sum>>& atJoints) {
    std::vector<std::vector<Sum>*> ofMeshes;
    for (std::vector<Sum>& ofMesh : atJoints)
        ofMeshes.push_back(&ofMesh);
    shared.addUp(ofMeshes);
}

Triplet findSlope(const Surroundings& around, const Borders& borders, int vertex) {
    if (around.weight == 0)
        return {};
    const auto border = borders.find(vertex);
    return findSlope(around, border == borders.end() ? std::vector<TripletD>() : border->second.getDirections());
}

// Finds the slopes at the vertices that the mesh has for itself, and returns what it has around those at joints.
std::vector<Surroundings> lookAround(const DomainGeometry& mesh, const Borders& borders, const std::vector<int>& joints,
                                     TripletYOLVector& slopes) {
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const TripletYOLVector& centres = mesh.getElementCenters();
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<size_t> firsts{0};
    // Volumes and centres run on through all sets: with sets of 10 and 5 elements, firsts is 0,
    // 10, 15, and element 3 of the second set is at 13.
    for (const ShapeSet* set : mesh.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    std::vector<Surroundings> atJoints(joints.size());
    Triplet* const found = slopes.data();
    sumAtVertices<Surroundings>(
        mesh,
        [&](const Shape& element, size_t set, size_t number, VertexSums<Surroundings>& sums) {
            const float volume = volumes[firsts[set] + number];
            const Triplet& centre = centres[firsts[set] + number];
            // The negated comparison also catches a volume that is NaN, which would spoil the sums
            // of all its vertices.
            if (!(volume > 0) || centre.isUndefined())
                return;
            for (const int node : element.getSet()->getVertices(number))
                sums[node].add(TripletD(centre - vertices[size_t(node)]), 1 / double(volume), element.getType());
        },
        [](size_t begin, size_t end) { return std::make_unique_for_overwrite<Surroundings[]>(end - begin); },
        [&](size_t begin, size_t end, const Surroundings* sums) {
            // The joints must be in ascending order: each block looks up its first one and then
            // walks along with the vertices.
            auto joint = std::ranges::lower_bound(joints, int(begin));
            for (size_t v = begin; v < end; ++v)
                if (joint != joints.end() && *joint == int(v))
                    atJoints[size_t(joint++ - joints.begin())] = sums[v - begin];
                else
                    found[v] = findSlope(sums[v - begin], borders, int(v));
        });
    return atJoints;
}

} // namespace

std::shared_ptr<const MeetingShapes> MeetingShapes::find(const std::vector<const DomainGeometry*>& meshes,
                                                         const std::shared_ptr<const SharedNodes>& shared) {
    struct Known {
        std::vector<uint64_t> revisions;
        // Holding the pointer keeps its address from being given to other SharedNodes while it
        // serves as a key.
        std::shared_ptr<const SharedNodes> shared;
        std::shared_ptr<const MeetingShapes> shapes;
    };
    static std::array<Known, 2> known; // cases are compared in pairs; the last one used comes first
    std::vector<uint64_t> revisions;
    for (const DomainGeometry* mesh : meshes)
        revisions.push_back(mesh->getRevision());
    const auto isLast = [&] { return known[0].shared == shared && known[0].revisions == revisions; };
    // If neither entry fits, the swap has brought the older one to the front, where the new result
    // replaces it at the end.
    if (!isLast())
        std::swap(known[0], known[1]);
    if (isLast())
        return known[0].shapes;

    auto made = std::make_shared<MeetingShapes>();
    std::vector<Borders> borders;
    std::vector<std::vector<Surroundings>> atJoints;
    std::vector<std::vector<Border>> bordersAtJoints;
    for (size_t i = 0; i < meshes.size(); ++i) {
        const std::vector<int>& joints = shared->getVertices(i);
        borders.push_back(findBorders(*meshes[i], joints));
        TripletYOLVector& slopes = made->slopes_.emplace_back(meshes[i]->getVertices().size());
        atJoints.push_back(lookAround(*meshes[i], borders[i], joints, slopes));
        // A vertex without outer faces gets an empty Border, so that the entries match the joints
        // one by one.
        std::vector<Border>& own = bordersAtJoints.emplace_back();
        for (const int vertex : joints)
            own.push_back(borders[i][vertex]);
    }
    addUp(*shared, atJoints);
    addUp(*shared, bordersAtJoints);
    // lookAround has left these out, as one mesh has just its own part of the elements there.
    for (size_t i = 0; i < meshes.size(); ++i)
        for (size_t k = 0; k < atJoints[i].size(); ++k)
            if (atJoints[i][k].weight > 0)
                made->slopes_[i][size_t(shared->getVertices(i)[k])] =
                    findSlope(atJoints[i][k], bordersAtJoints[i][k].getDirections());
    const auto isEven = [](const TripletYOLVector& slopes) {
        return std::all_of(slopes.begin(), slopes.end(), [](const Triplet& slope) { return slope == Triplet(); });
    };
    // Null is cached as well, so that meshes without any slope aren't worked through again while
    // they stay known.
    if (std::ranges::all_of(made->slopes_, isEven))
        made = nullptr;
    known[0] = {std::move(revisions), shared, made};
    return made;
}

} // namespace yol
