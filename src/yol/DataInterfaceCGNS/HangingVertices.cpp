/*
 * Closes polyhedra in which one face has an edge whole where its neighbours have it in pieces, by
 * giving that face the vertices in between. HangingVertices searches the cells whose edges don't
 * pair up and keeps what it finds by edge; addToFaces() then writes longer vertex lists for the
 * faces that lack some. This repeats until no face grows, as each round can bring new gaps to
 * light. Only then are the faces of the polyhedra turned outwards.
 */
#include "yol/DataInterfaceCGNS/HangingVertices.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/EdgeMap.h"
#include "yol/DataInterfaceCGNS/CgnsOrientation.h"
#include "yol/DataInterfaceCGNS/CgnsSection.h"
#include "yol/DataInterfaceCGNS/forElementFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <mutex>
#include <numeric>
#include <tuple>

namespace yol {

using trovdi::DIEdge;

namespace {

// Starts with the edge that closes the face: 5 7 9 gives 9-5, 5-7 and 7-9. Each vertex is the end
// of one edge, on which appendWithHanging() relies.
template <class F>
void forEachEdge(std::span<const int> face, F edge) {
    for (size_t i = 0, last = face.size() - 1; i < face.size(); last = i++)
        edge(face[last], face[i]);
}

// Two faces go along their common edge in opposite directions; the order by number makes both
// edges equal.
DIEdge makeEdge(int a, int b) {
    return {std::min(a, b), std::max(a, b)};
}

// Each edge of a closed cell belongs to two of its faces, so that the numbers made of them cancel out.
bool isClosed(const trovdi::DIElementSet& set, size_t cell) {
    // A quick test without sorting or memory, so that findOpenEdges() runs only for cells that
    // fail it. The codes are mixed well, as plain numbers of different edges could cancel each
    // other out.
    uint64_t sum = 0;
    forEachFace(set, cell, [&](int, std::span<const int> face) {
        forEachEdge(face, [&](int a, int b) {
            const auto [low, high] = makeEdge(a, b);
            uint64_t code = (uint64_t(low) << 32 | uint64_t(high)) * 0x9e3779b97f4a7c15u;
            code = (code ^ code >> 32) * 0xbf58476d1ce4e5b9u;
            sum ^= code ^ code >> 29;
        });
    });
    return sum == 0;
}

std::vector<DIEdge> findOpenEdges(const trovdi::DIElementSet& set, size_t cell) {
    std::vector<DIEdge> edges, open;
    forEachFace(set, cell, [&](int, std::span<const int> face) {
        forEachEdge(face, [&](int a, int b) { edges.push_back(makeEdge(a, b)); });
    });
    std::ranges::sort(edges, std::less<>());
    // Equal edges are neighbours now and go in pairs: of two none is left, of three one.
    for (const DIEdge& edge : edges)
        if (!open.empty() && open.back() == edge)
            open.pop_back();
        else
            open.push_back(edge);
    return open;
}

// A vertex on an edge that some faces have without it.
struct HangingVertex {
    DIEdge edge;
    double way; // from its lower end
    int vertex;
};

// Looks up the hanging vertices of an edge. It keeps a reference to the mesh's coordinates, so the
// mesh must outlive it, and it knows the faces only as they were when it was made.
class HangingVertices {
  public:
    explicit HangingVertices(const trovdi::DIDomainGeometry& mesh)
        : xyz_(mesh.coordinates), firsts_(mesh.coordinates.size() / 3 + 2) {
        std::mutex mutex;
        for (const trovdi::DIElementSet& set : mesh.elementSets)
            parallelFor(size_t(set.count), 1 << 11, [&](size_t begin, size_t end) {
                std::vector<HangingVertex> found;
                for (size_t cell = begin; cell < end; ++cell)
                    if (!isClosed(set, cell))
                        findInCell(findOpenEdges(set, cell), found);
                const std::lock_guard guard(mutex);
                all_.insert(all_.end(), found.begin(), found.end());
            });
        // on() needs this order: by the lower end for firsts_, by the higher end for its search,
        // and by the way for the sequence along the edge.
        const auto inOrder = [](const HangingVertex& v) { return std::tie(v.edge, v.way, v.vertex); };
        tbb::parallel_sort(all_, [&](const auto& a, const auto& b) { return inOrder(a) < inOrder(b); });
        // Cells that share an edge find the same vertices on it.
        const auto repeated = std::ranges::unique(all_, {}, inOrder);
        all_.erase(repeated.begin(), repeated.end());
        // Counts go one place further, so that the sums give where each lower end starts: with
        // three entries for vertex 4 and none before, firsts_[4] is 0 and firsts_[5] is 3. Hence
        // the two places more than there are vertices.
        for (const HangingVertex& hanging : all_)
            ++firsts_[size_t(hanging.edge.low) + 1];
        std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
    }

    // In the order from the lower end.
    std::span<const HangingVertex> on(const DIEdge& edge) const {
        const size_t first = firsts_[size_t(edge.low)], end = firsts_[size_t(edge.low) + 1];
        if (first == end)
            return {};
        const auto highEnd = [](const HangingVertex& each) { return each.edge.high; };
        return std::ranges::equal_range(std::span(all_).subspan(first, end - first), edge.high, {}, highEnd);
    }
    bool empty() const { return all_.empty(); }

  private:
    double measure(int a, int b) const {
        const float *from = &xyz_[size_t(a - 1) * 3], *to = &xyz_[size_t(b - 1) * 3];
        return (TripletD(to[0], to[1], to[2]) - TripletD(from[0], from[1], from[2])).length();
    }

    // Other faces of the cell have the same edge in pieces, which lead from one end to the other.
    void findInCell(const std::vector<DIEdge>& open, std::vector<HangingVertex>& found) const {
        for (const DIEdge& edge : open) {
            const size_t before = found.size();
            int at = edge.low;
            // With edge 1-2 of length 2 and pieces 1-9 and 9-2 of length 1, the walk goes from 1
            // to 9, notes 9 at way 1, and ends at 2. It can't go in circles, as each step comes
            // nearer to the end.
            while (at != edge.high && at != 0)
                if (at = findNext(at, edge, open); at != edge.high && at != 0)
                    found.push_back({edge, measure(edge.low, at), at});
            if (at == 0)
                found.resize(before);
        }
    }
    // The piece that comes nearest to the end for its length; 0 where none goes on along the edge.
    int findNext(int at, const DIEdge& edge, const std::vector<DIEdge>& open) const {
        constexpr double roundabout = 1.25; // a curved wall is less, and the way round a hole more
        const double rest = measure(at, edge.high);
        double least = roundabout;
        int next = 0;
        for (const DIEdge& piece : open)
            if (!(piece == edge) && (piece.low == at || piece.high == at)) {
                const int end = piece.low == at ? piece.high : piece.low;
                const double length = measure(at, end), nearer = rest - measure(end, edge.high);
                // Multiplying rules out pieces that come no nearer, for which nearer is 0 or less.
                // A piece of length 1.5 that gains 1 is too much of a detour, one of 1.1 is not.
                if (length < least * nearer) {
                    least = length / nearer;
                    next = end;
                }
            }
        return next;
    }

    const std::vector<float>& xyz_;
    std::vector<HangingVertex> all_; // by edges
    std::vector<size_t> firsts_;     // by the edges' lower ends
};

bool isAnyOn(std::span<const int> face, const HangingVertices& hanging) {
    bool isAny = false;
    forEachEdge(face, [&](int a, int b) { isAny |= !hanging.on(makeEdge(a, b)).empty(); });
    return isAny;
}

void appendWithHanging(std::span<const int> face, const HangingVertices& hanging, std::vector<int>& vertices) {
    forEachEdge(face, [&](int a, int b) {
        const std::span<const HangingVertex> onEdge = hanging.on(makeEdge(a, b));
        // on() counts from the lower end, so a face that runs from the higher one takes the
        // vertices backwards. With 9 on edge 1-2, face 1 2 3 becomes 1 9 2 3. A vertex that the
        // face has already is left out, or it would be there twice.
        for (size_t i = 0; i < onEdge.size(); ++i)
            if (const int vertex = onEdge[a < b ? i : onEdge.size() - 1 - i].vertex;
                std::ranges::find(face, vertex) == face.end())
                vertices.push_back(vertex);
        vertices.push_back(b);
    });
}

// False when no face lacks any.
bool addToFaces(const HangingVertices& hanging, trovdi::DIElementSet& set) {
    std::vector<int> added;
    std::mutex mutex;
    // Threads change only the records of their own range, and vertexSlots stays as it is until all
    // are done, so the faces can be read without the lock.
    parallelFor(set.faceRecords.size(), 1 << 13, [&](size_t begin, size_t end) {
        std::vector<int> vertices;
        std::vector<std::pair<size_t, int>> changed; // records, and their sizes now
        for (size_t record = begin; record < end; ++record) {
            const auto [size, first] = set.faceRecords[record];
            const std::span face = std::span(set.vertexSlots).subspan(size_t(first), size_t(size));
            if (!isAnyOn(face, hanging))
                continue;
            const size_t before = vertices.size();
            appendWithHanging(face, hanging, vertices);
            // If all the hanging vertices were in the face before, the copy is dropped. Otherwise
            // the rounds in addHangingVertices() would never end.
            if (const size_t now = vertices.size() - before; now > face.size())
                changed.emplace_back(record, int(now));
            else
                vertices.resize(before);
        }
        const std::lock_guard guard(mutex);
        // The new lists will follow the old slots: with 100 slots and 12 vertices added by other
        // threads, this one's begin at 112. The old slots stay, so that the places in unchanged
        // records hold.
        auto place = int(set.vertexSlots.size() + added.size());
        for (const auto& [record, size] : changed) {
            set.faceRecords[record] = {size, place};
            place += size;
        }
        added.insert(added.end(), vertices.begin(), vertices.end());
    });
    set.vertexSlots.insert(set.vertexSlots.end(), added.begin(), added.end());
    return !added.empty();
}

bool isOfPolyhedra(const trovdi::DIElementSet& set) {
    return set.shapeType == cgnsShape::polyhedron;
}

void addHangingVertices(trovdi::DIDomainGeometry& mesh) {
    for (bool isDone = false; !isDone;) { // between cells of several sizes, pieces of an edge have some in turn
        // Made anew in each round, since the faces have changed.
        const HangingVertices hanging(mesh);
        isDone = true;
        for (trovdi::DIElementSet& set : mesh.elementSets)
            isDone &= hanging.empty() || !addToFaces(hanging, set);
    }
}

} // namespace

void closePolyhedra(trovdi::DIDomainGeometry& mesh) {
    if (std::ranges::all_of(mesh.elementSets, isOfPolyhedra)) // others have no room for more, and share faces with them
        addHangingVertices(mesh);
    for (trovdi::DIElementSet& set : mesh.elementSets)
        if (isOfPolyhedra(set))
            turnOutwards(set, mesh.coordinates);
}

} // namespace yol
