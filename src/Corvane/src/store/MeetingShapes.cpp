#include "Corvane/src/store/MeetingShapes.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/SharedNodes.h"
#include "yol/Geometry/VertexSums.h"

#include <bit>

namespace yol {

namespace {

// Where the elements around a vertex lie, seen from there.
struct Surroundings {
    double weight = 0;
    TripletD first;                                            // weights times offsets
    std::array<TripletD, 3> rows;                              // and times offsets again
    uint64_t shapes = 0;                                       // one bit for each
    float least = std::numeric_limits<float>::max(), most = 0; // of the weights

    void add(const TripletD& offset, double share, ShapeType shape) {
        least = std::min(least, float(share));
        most = std::max(most, float(share));
        weight += share;
        first += offset * share;
        for (size_t c = 0; c < 3; ++c)
            rows[c] += offset * (share * offset[c]);
        shapes |= uint64_t{1} << int(shape);
    }
    void operator+=(const Surroundings& o) {
        weight += o.weight;
        first += o.first;
        for (size_t c = 0; c < 3; ++c)
            rows[c] += o.rows[c];
        shapes |= o.shapes;
        least = std::min(least, o.least);
        most = std::max(most, o.most);
    }

    bool haveSeveralShapes() const { return std::popcount(shapes) > 1; }
    // Polyhedra allow for cells beside such of twice their length.
    bool haveSeveralSizes() const {
        constexpr float many = 3.5f;
        return (shapes >> int(ShapeType::Polyhedron) & 1) != 0 && most > many * least;
    }
};

TripletD times(const std::array<TripletD, 3>& rows, const TripletD& vector) {
    return {rows[0].dot(vector), rows[1].dot(vector), rows[2].dot(vector)};
}

// Weights that fall along it balance the elements. Across a border, where all lie on one side, nothing can.
Triplet findSlope(const Surroundings& around) {
    constexpr double faint = 1e-12;
    const double oneSided = around.haveSeveralShapes() ? 0.5 : 0.85; // a large cell may face four small ones
    TripletD first = around.first;
    std::array<TripletD, 3> rows = around.rows;
    const double size = rows[0][0] + rows[1][1] + rows[2][2];
    for (size_t c = 0; c < 3; ++c)
        rows[c][c] += faint * size;
    for (int directions = 3; directions > 0; --directions) {
        const TripletD yz = rows[1].cross(rows[2]), zx = rows[2].cross(rows[0]), xy = rows[0].cross(rows[1]);
        const double determinant = rows[0].dot(yz);
        if (!(determinant > 0))
            return {};
        const TripletD slope = (yz * first[0] + zx * first[1] + xy * first[2]) * (1 / determinant);
        if (slope.dot(first) < oneSided * around.weight)
            return Triplet(slope);
        const TripletD border = slope * (1 / slope.length());
        const TripletD across = times(rows, border);
        const double both = across.dot(border) + size;
        first -= border * first.dot(border);
        for (size_t c = 0; c < 3; ++c)
            rows[c] += border * (border[c] * both) - border * across[c] - across * border[c];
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
            const ShapeSet& shapes = *element.getSet();
            for (const int node : shapes.getVertices(number))
                sums[node].add(TripletD(centre - vertices[size_t(node)]), 1 / double(volume), shapes.getType());
        });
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
    std::vector<std::vector<Surroundings>*> ofMeshes;
    for (size_t i = 0; i < meshes.size(); ++i) {
        around.push_back(lookAround(*meshes[i]));
        for (const int vertex : shared->getVertices(i))
            atJoints[i].push_back(around[i][size_t(vertex)]);
        ofMeshes.push_back(&atJoints[i]);
    }
    shared->addUp(ofMeshes);
    auto made = std::make_shared<MeetingShapes>();
    for (size_t i = 0; i < meshes.size(); ++i) {
        for (size_t k = 0; k < atJoints[i].size(); ++k)
            around[i][size_t(shared->getVertices(i)[k])] = atJoints[i][k];
        TripletYOLVector& slopes = made->slopes_.emplace_back(around[i].size());
        parallelFor(slopes.size(), 1 << 13, [&](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                if (around[i][v].haveSeveralShapes() || around[i][v].haveSeveralSizes())
                    slopes[v] = findSlope(around[i][v]);
        });
    }
    known[0] = {std::move(revisions), shared, made};
    return made;
}

} // namespace yol
