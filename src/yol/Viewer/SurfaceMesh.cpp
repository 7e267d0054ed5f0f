/*
 * Flattens a geometry's faces into one list and picks from that list the vertex pairs to draw as
 * edges. The list holds, for each face, its corner count followed by its vertex indices, so a face
 * can be reached only through a table of starts built beforehand. Edge picking groups the sides of
 * the faces by their lower vertex, which brings the sides shared by several faces together, and
 * then judges each by its number of faces and the angle between their normals. The heavy loops run
 * in parallel blocks that write to separate places or claim them through atomic counters.
 */
#include "yol/Viewer/SurfaceMesh.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <cmath>
#include <numbers>

namespace yol {

namespace {

// Also the divisor that turns a block's first vertex into its slot in collectEdges, so blocks
// there must start at multiples of it.
constexpr size_t blockSize = 1 << 14;

// A side of a face, kept with its lower vertex.
struct Side {
    int32_t other;
    int32_t face;
};

// The extra last entry lets starts[f + 1] - starts[f] - 1 give the corner count of the last face
// too: a triangle and a quad give 0, 4, 9.
std::vector<size_t> findFaces(const FaceList& faces) {
    std::vector<size_t> starts(static_cast<size_t>(faces.count) + 1);
    for (size_t i = 0; i < static_cast<size_t>(faces.count); ++i)
        starts[i + 1] = starts[i] + 1 + static_cast<size_t>(faces.entries[starts[i]]);
    return starts;
}

// Unit normals by Newell's rule, which serves bent and concave polygons too.
std::vector<Triplet> computeNormals(const FaceList& faces, const std::vector<size_t>& starts,
                                    std::span<const float> xyz) {
    std::vector<Triplet> normals(static_cast<size_t>(faces.count));
    parallelFor(normals.size(), blockSize, [&](size_t begin, size_t end) {
        for (size_t f = begin; f < end; ++f) {
            const std::span corners(faces.entries.data() + starts[f] + 1, starts[f + 1] - starts[f] - 1);
            double n[3] = {};
            for (size_t i = 0; i < corners.size(); ++i) {
                const float* a = &xyz[3 * static_cast<size_t>(corners[i])];
                const float* b = &xyz[3 * static_cast<size_t>(corners[i + 1 < corners.size() ? i + 1 : 0])];
                for (int c = 0; c < 3; ++c) {
                    const int u = (c + 1) % 3, v = (c + 2) % 3;
                    // In double, because large products nearly cancel when a small face lies far
                    // from the origin.
                    n[c] += (double{a[u]} - b[u]) * (double{a[v]} + b[v]);
                }
            }
            const double length = std::sqrt(n[0] * n[0] + n[1] * n[1] + n[2] * n[2]);
            // A face without area has no direction and keeps the default Triplet; dividing would
            // give NaN.
            if (length > 0)
                normals[f] = Triplet(TripletD(n[0] / length, n[1] / length, n[2] / length));
        }
    });
    return normals;
}

// The sides of all faces by their lower vertex: those of vertex v stand from begins[v] to before begins[v + 1].
struct SidesOfVertices {
    std::vector<uint32_t> begins;
    std::vector<Side> sides;
};

// A counting sort in two passes over the same sides: count per vertex, then place. The order
// within a group depends on the threads, so the caller has to sort it.
SidesOfVertices groupSides(const FaceList& faces, const std::vector<size_t>& starts, size_t vertexCount) {
    const auto forEachSide = [&](const auto& use) {
        parallelFor(static_cast<size_t>(faces.count), blockSize, [&](size_t begin, size_t end) {
            for (size_t f = begin; f < end; ++f) {
                const int32_t* face = faces.entries.data() + starts[f];
                for (int32_t i = 1; i <= face[0]; ++i) {
                    const int32_t a = face[i], b = face[i < face[0] ? i + 1 : 1];
                    // A repeated corner makes no side: the quad 5 6 7 7 yields 5-6, 6-7 and 5-7,
                    // like a triangle.
                    if (a != b)
                        use(static_cast<size_t>(std::min(a, b)), Side{std::max(a, b), static_cast<int32_t>(f)});
                }
            }
        });
    };
    // Atomic because faces in different blocks may share a vertex.
    std::vector<std::atomic<uint32_t>> fill(vertexCount + 1);
    forEachSide([&](size_t lower, Side) { fill[lower].fetch_add(1, std::memory_order_relaxed); });
    SidesOfVertices result{std::vector<uint32_t>(vertexCount + 1), {}};
    for (size_t v = 0; v < vertexCount; ++v) {
        result.begins[v + 1] = result.begins[v] + fill[v].load(std::memory_order_relaxed);
        // From here on the counter is the next free slot of its vertex: counts 2, 0, 3 give begins
        // 0, 2, 2, 5.
        fill[v].store(result.begins[v], std::memory_order_relaxed);
    }
    result.sides.resize(result.begins.back());
    forEachSide(
        [&](size_t lower, Side side) { result.sides[fill[lower].fetch_add(1, std::memory_order_relaxed)] = side; });
    return result;
}

} // namespace

FaceList collectFaces(const Geometry& geometry) {
    FaceList list;
    size_t entries = 0;
    std::vector<const ShapeSet*> sets;
    for (const ShapeSet* set : geometry.getFaceSets()) {
        // Skipped sets take no numbers, so face indices count only the faces collected here.
        if (set->isAuxiliary())
            continue;
        sets.push_back(set);
        list.count += static_cast<int>(set->size());
        entries += set->size() + set->getNumVertexEntries();
    }
    list.entries.resize(entries);
    int32_t* to = list.entries.data();
    for (const ShapeSet* set : sets) {
        // Zero or less means that the faces of the set differ in their corner counts.
        const auto corners = static_cast<size_t>(std::max(set->getNumVertices(), 0));
        if (corners > 0) {
            parallelFor(set->size(), blockSize, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i) {
                    // With equal corner counts the place follows from the index, so blocks can run
                    // at once: triangle 2 starts at entry 8 of its set.
                    int32_t* face = to + i * (corners + 1);
                    *face = static_cast<int32_t>(corners);
                    std::copy_n(set->vertices() + i * corners, corners, face + 1);
                }
            });
            to += set->size() * (corners + 1);
        } else {
            // Here each place depends on the faces before it, hence one after another.
            for (size_t i = 0; i < set->size(); ++i) {
                const std::span<const int> face = set->getVertices(i);
                *to++ = static_cast<int32_t>(face.size());
                to = std::copy(face.begin(), face.end(), to);
            }
        }
    }
    return list;
}

// Returns pairs of vertices, the lower first. An angle of zero or less draws every side. The
// joints must be sorted by low, then high, and each vertex index must lie within xyz.
std::vector<int32_t> collectEdges(const FaceList& faces, std::span<const float> xyz, float angle,
                                  const std::vector<JointNormals::Side>& joints) {
    const std::vector<size_t> starts = findFaces(faces);
    const size_t vertexCount = xyz.size() / 3;
    std::vector<Triplet> normals;
    if (angle > 0)
        normals = computeNormals(faces, starts, xyz);
    // Compared with the dot product of unit normals: for 30 degrees the limit is 0.866, so a
    // right-angled bend (0) is drawn and one of 10 degrees (0.985) is not.
    const float limit = std::cos(angle * std::numbers::pi_v<float> / 180);
    const auto isDrawn = [&](int lower, const Side* side, size_t count) {
        // Must come first: without a positive angle there are no normals to read.
        if (angle <= 0 || count > 2)
            return true;
        const Triplet& normal = normals[static_cast<size_t>(side[0].face)];
        if (count == 2)
            return normal.dot(normals[static_cast<size_t>(side[1].face)]) < limit;
        const std::pair ends(lower, int{side->other});
        const auto joint = std::ranges::lower_bound(
            joints, ends, {}, [](const JointNormals::Side& known) { return std::pair(known.low, known.high); });
        // A side with a single face is a border and is drawn, unless a joint knows the normal
        // beyond it and the bend is small.
        return joint == joints.end() || std::pair(joint->low, joint->high) != ends || normal.dot(joint->beyond) < limit;
    };

    auto [begins, sides] = groupSides(faces, starts, vertexCount); // each group is small and sorted on its own
    // One part per block, rounded up, spares a lock; joined in order, the parts give edges by
    // ascending lower vertex.
    std::vector<std::vector<int32_t>> parts((vertexCount + blockSize - 1) / blockSize);
    parallelFor(vertexCount, blockSize, [&](size_t begin, size_t end) {
        std::vector<int32_t>& part = parts[begin / blockSize];
        for (size_t v = begin; v < end; ++v) {
            Side* const first = sides.data() + begins[v];
            Side* const last = sides.data() + begins[v + 1];
            std::sort(first, last, [](const Side& a, const Side& b) {
                return a.other != b.other ? a.other < b.other : a.face < b.face;
            });
            // Each run of equal other ends is one side with all its faces.
            for (const Side* side = first; side != last;) {
                const Side* next = side;
                while (next != last && next->other == side->other)
                    ++next;
                if (isDrawn(static_cast<int>(v), side, static_cast<size_t>(next - side)))
                    part.insert(part.end(), {static_cast<int32_t>(v), side->other});
                side = next;
            }
        }
    });
    size_t total = 0;
    for (const auto& part : parts)
        total += part.size();
    std::vector<int32_t> edges;
    edges.reserve(total);
    for (const auto& part : parts)
        edges.insert(edges.end(), part.begin(), part.end());
    return edges;
}

} // namespace yol
