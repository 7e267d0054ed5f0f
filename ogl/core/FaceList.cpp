/*
 * Finds where each polygon begins in a list of counts and vertices, and derives from it the faces
 * around each vertex and the face normals. Lists of equally large faces need only a stride, others
 * get a table of starts. The constructor checks the counts alone, so isValid has to pass before
 * the derivations run, as those use the vertices unchecked. Loops over faces run in parallel, each
 * range writing its own results or counting with atomics.
 */
#include "ogl/core/FaceList.h"

#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace {
constexpr size_t grain = 32768;

// A failing range stops at once, while the others still run to their own end or first failure.
bool allOf(size_t n, const auto& test) {
    std::atomic<bool> result{true};
    yol::parallelFor(n, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (!test(i)) {
                result = false;
                return;
            }
    });
    return result;
}
} // namespace

FaceList::FaceList(int numFaces, std::span<const int32_t> entries)
    : entries_(entries), numFaces_(static_cast<size_t>(std::max(numFaces, 0))) {
    if (numFaces_ == 0) {
        consistent_ = entries.empty();
        return;
    }
    if (entries.empty() || entries[0] < 1 || numFaces_ > entries.size())
        return;
    const size_t stride = static_cast<size_t>(entries[0]) + 1;
    // The size alone proves nothing: faces of 3, 2 and 4 vertices also fill 3 * 4 = 12 entries, so
    // the counts are compared too.
    if (entries.size() == stride * numFaces_ &&
        allOf(numFaces_, [&](size_t i) { return entries[i * stride] == entries[0]; })) {
        stride_ = stride;
        consistent_ = true;
        return;
    }
    starts_.reserve(numFaces_);
    size_t at = 0;
    while (starts_.size() < numFaces_ && at < entries.size() && entries[at] >= 0) {
        starts_.push_back(at);
        at += static_cast<size_t>(entries[at]) + 1;
    }
    consistent_ = starts_.size() == numFaces_ && at == entries.size();
}

bool FaceList::isValid(size_t numVertices) const {
    // Inconsistent lists must stop here, since starts_ may then hold fewer than numFaces_ entries.
    return consistent_ && allOf(numFaces_, [&](size_t face) {
               return std::ranges::all_of((*this)[face],
                                          [&](int32_t v) { return v >= 0 && static_cast<size_t>(v) < numVertices; });
           });
}

VertexFaces::VertexFaces(const FaceList& faces, size_t numVertices) : starts_(numVertices + 1) {
    std::fill(starts_.begin(), starts_.end(), 0);
    const auto forEachCorner = [&](const auto& visit) {
        yol::parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
            for (size_t face = begin; face < end; ++face)
                for (const int32_t vertex : faces[face])
                    visit(static_cast<size_t>(vertex), static_cast<uint32_t>(face));
        });
    };
    // Triangles 0 1 2 and 0 2 3 give counts 2 1 2 1 0, sums 2 3 5 6 6 and, once filled, starts 0 2
    // 3 5 6. The extra last entry ends the last list.
    forEachCorner(
        [&](size_t vertex, uint32_t) { std::atomic_ref(starts_[vertex]).fetch_add(1, std::memory_order_relaxed); });
    // Each start stands at its list's end until the list is filled from there downwards.
    uint32_t sum = 0;
    for (uint32_t& start : starts_)
        start = sum += start;
    faces_.resize(sum);
    forEachCorner([&](size_t vertex, uint32_t face) {
        faces_[std::atomic_ref(starts_[vertex]).fetch_sub(1, std::memory_order_relaxed) - 1] = face;
    });
    // Threads fill a list in whatever order they arrive; sorting makes the result ascending and
    // repeatable.
    yol::parallelFor(numVertices, grain, [&](size_t begin, size_t end) {
        for (size_t vertex = begin; vertex < end; ++vertex)
            std::sort(faces_.begin() + starts_[vertex], faces_.begin() + starts_[vertex + 1]);
    });
}

BigVector<Vec3f> faceNormals(const FaceList& faces, std::span<const Vec3f> positions) {
    BigVector<Vec3f> normals(faces.size());
    yol::parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face) {
            const auto corners = faces[face];
            normals[face] = {};
            if (corners.size() < 3)
                continue;
            // Relative to the first corner, small faces far from the origin keep their digits.
            const Vec3f origin = positions[static_cast<size_t>(corners[0])];
            Vec3f sum;
            // A fan of cross products, each as long as twice its triangle's area. In a flat
            // concave face the triangles that turn back subtract, so the sum keeps the right
            // direction.
            for (size_t i = 2; i < corners.size(); ++i)
                sum = sum + cross(positions[static_cast<size_t>(corners[i - 1])] - origin,
                                  positions[static_cast<size_t>(corners[i])] - origin);
            // Tiny faces: the squares of their sides would vanish.
            const float most = std::max({std::abs(sum.x), std::abs(sum.y), std::abs(sum.z)});
            if (most > 0 && std::isfinite(most))
                normals[face] = normalised(1 / most * sum);
        }
    });
    return normals;
}
