#include "Corvane/src/store/MeetingShapes.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/SharedNodes.h"
#include "yol/Geometry/ElementLists.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <unordered_map>

namespace yol {

namespace {

// Where the elements around a vertex lie, seen from there.
struct Surroundings {
    double weight = 0;
    TripletD first;               // weights times offsets
    std::array<TripletD, 3> rows; // and times offsets again

    void add(const TripletD& offset, double share) {
        weight += share;
        first += offset * share;
        for (size_t c = 0; c < 3; ++c)
            rows[c] += offset * (share * offset[c]);
    }
    void operator+=(const Surroundings& o) {
        weight += o.weight;
        first += o.first;
        for (size_t c = 0; c < 3; ++c)
            rows[c] += o.rows[c];
    }
};

// The directions out of the mesh at a vertex: one on a side, two at an edge.
class Border {
  public:
    void add(const TripletD& normal) {
        constexpr double bent = 0.5; // as a curved side may be between two faces
        for (size_t i = 0; i < count_; ++i)
            if (normals_[i].dot(normal) > bent * normals_[i].length() * normal.length()) {
                normals_[i] += normal;
                return;
            }
        if (count_ < normals_.size())
            normals_[count_++] = normal;
    }
    void operator+=(const Border& o) {
        for (size_t i = 0; i < o.count_; ++i)
            add(o.normals_[i]);
    }
    // At right angles to each other, of length 1.
    std::vector<TripletD> getDirections() const {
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
    explicit Balance(const Surroundings& around)
        : first(around.first), rows(around.rows), size(rows[0][0] + rows[1][1] + rows[2][2]) {
        constexpr double faint = 1e-12;
        for (size_t c = 0; c < 3; ++c)
            rows[c][c] += faint * size;
    }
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
Triplet findSlope(const Surroundings& around, const std::vector<TripletD>& border) {
    constexpr double oneSided = 0.85; // a large cell may face four small ones
    Balance balance(around);
    const auto& [first, rows, size] = balance;
    for (const TripletD& direction : border)
        balance.leaveOut(direction);
    for (size_t directions = 3 - border.size(); directions > 0; --directions) {
        const TripletD yz = rows[1].cross(rows[2]), zx = rows[2].cross(rows[0]), xy = rows[0].cross(rows[1]);
        const double determinant = rows[0].dot(yz);
        if (!(determinant > 0))
            return {};
        const TripletD slope = (yz * first[0] + zx * first[1] + xy * first[2]) * (1 / determinant);
        if (slope.dot(first) < oneSided * around.weight)
            return Triplet(slope);
        balance.leaveOut(slope * (1 / slope.length()));
    }
    return {};
}

bool areAlike(const std::vector<const DomainGeometry*>& meshes) {
    std::set<ShapeType> shapes;
    for (const DomainGeometry* mesh : meshes)
        for (const ShapeSet* set : mesh->getElementSets())
            if (set->size() > 0)
                shapes.insert(set->getType());
    return shapes.size() < 2 && !shapes.contains(ShapeType::Polyhedron);
}

SharedArray<Surroundings> lookAround(const DomainGeometry& mesh) {
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<size_t> firsts{0};
    for (const ShapeSet* set : mesh.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    return sumAtVertices<Surroundings>(
        mesh, [&](const Shape& element, size_t set, size_t number, VertexSums<Surroundings>& sums) {
            const float volume = volumes[firsts[set] + number];
            const Triplet centre = element.calcCentreOfVolume(vertices);
            if (!(volume > 0) || centre.isUndefined())
                return;
            for (const int node : element.getSet()->getVertices(number))
                sums[node].add(TripletD(centre - vertices[size_t(node)]), 1 / double(volume));
        });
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
        const auto isAtJoint = [&](LocalNode node) { return isJoint[size_t(element.getVertex(node))]; };
        if (!joints.empty() && std::ranges::all_of(face, isAtJoint))
            continue;
        if (const auto normal = FacePolygon(face, element.getVertices(), vertices.data()).normal())
            for (const LocalNode node : face)
                borders[element.getVertex(node)].add(*normal);
    }
    return borders;
}

} // namespace

std::shared_ptr<const MeetingShapes> MeetingShapes::find(const std::vector<const DomainGeometry*>& meshes,
                                                         const std::shared_ptr<const SharedNodes>& shared) {
    struct Known {
        std::vector<uint64_t> revisions;
        std::shared_ptr<const SharedNodes> shared;
        std::shared_ptr<const MeetingShapes> shapes;
    };
    static std::array<Known, 2> known; // cases are compared in pairs; the last one used comes first
    if (areAlike(meshes))
        return nullptr;
    std::vector<uint64_t> revisions;
    for (const DomainGeometry* mesh : meshes)
        revisions.push_back(mesh->getRevision());
    const auto isLast = [&] { return known[0].shared == shared && known[0].revisions == revisions; };
    if (!isLast())
        std::swap(known[0], known[1]);
    if (isLast())
        return known[0].shapes;

    std::vector<SharedArray<Surroundings>> around;
    std::vector<std::vector<Surroundings>> atJoints(meshes.size());
    std::vector<Borders> borders;
    std::vector<std::vector<Border>> bordersAtJoints(meshes.size());
    std::vector<std::vector<Surroundings>*> ofMeshes;
    std::vector<std::vector<Border>*> bordersOfMeshes;
    for (size_t i = 0; i < meshes.size(); ++i) {
        around.push_back(lookAround(*meshes[i]));
        borders.push_back(findBorders(*meshes[i], shared->getVertices(i)));
        for (const int vertex : shared->getVertices(i)) {
            const auto border = borders[i].find(vertex);
            atJoints[i].push_back(around[i][size_t(vertex)]);
            bordersAtJoints[i].push_back(border == borders[i].end() ? Border() : border->second);
        }
        ofMeshes.push_back(&atJoints[i]);
        bordersOfMeshes.push_back(&bordersAtJoints[i]);
    }
    shared->addUp(ofMeshes);
    shared->addUp(bordersOfMeshes);
    auto made = std::make_shared<MeetingShapes>();
    for (size_t i = 0; i < meshes.size(); ++i) {
        for (size_t k = 0; k < atJoints[i].size(); ++k) {
            const int vertex = shared->getVertices(i)[k];
            around[i][size_t(vertex)] = atJoints[i][k];
            borders[i][vertex] = bordersAtJoints[i][k];
        }
        TripletYOLVector& slopes = made->slopes_.emplace_back(around[i].size());
        parallelFor(slopes.size(), 1 << 13, [&](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                if (around[i][v].weight > 0) {
                    const auto border = borders[i].find(int(v));
                    slopes[v] = findSlope(around[i][v], border == borders[i].end() ? std::vector<TripletD>()
                                                                                   : border->second.getDirections());
                }
        });
    }
    known[0] = {std::move(revisions), shared, made};
    return made;
}

} // namespace yol
