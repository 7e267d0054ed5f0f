/*
 * Judges by signed volumes whether the faces of cells point outwards, and mends corner lists or
 * face flags in place where they don't. Polyhedra are handled one by one through their flags; the
 * four fixed shapes go through Solids, which measures an element and mirrors it by swapping
 * corners. For whole sets of these a sample of cells votes, and then all are changed or none,
 * while turnSingleElements looks at each element by itself. Face numbers that refer to an element
 * as it was before it was turned need turnedFace afterwards. Vertex numbers count from 1.
 */
#include "yol/DataInterfaceCGNS/CgnsOrientation.h"

#include "yol/DataHandling/ElementTables.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/DataInterfaceCGNS/CgnsSection.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>
#include <utility>

namespace yol {

namespace {

TripletD pointOf(const std::vector<float>& xyz, int vertex) {
    const float* point = &xyz[size_t(vertex - 1) * 3];
    return {point[0], point[1], point[2]};
}

// Six times the volume between a face and a point behind it.
double coneVolume(std::span<const int> face, const TripletD& tip, const std::vector<float>& xyz) {
    // The face is cut into a fan of triangles from its first corner. The result is positive when
    // the corners run counterclockwise as seen from outside, with the tip inside: (1,0,0),
    // (0,1,0), (0,0,1) and a tip at the origin give 1.
    const TripletD first = pointOf(xyz, face[0]) - tip;
    double volume = 0;
    for (size_t i = 2; i < face.size(); ++i)
        volume += first.dot((pointOf(xyz, face[i - 1]) - tip).cross(pointOf(xyz, face[i]) - tip));
    return volume;
}

// The sums of all faces of a cell cancel out when each edge is run along once in each direction.
uint64_t sumEdges(std::span<const int> face) {
    const auto code = [](uint64_t from, uint64_t to) {
        const uint64_t x = (from << 32 | to) * 0x9e3779b97f4a7c15u;
        // The shift keeps the code from being linear in the two numbers. Without it the
        // differences below would cancel out around any closed face alone, and faces that disagree
        // would go unnoticed.
        return x ^ x >> 29;
    };
    // An edge run the other way gives the exact negative, modulo 2^64, so the sum of a reversed
    // face is the negated sum of its corners as listed.
    uint64_t sum = 0;
    for (size_t i = 0, last = face.size() - 1; i < face.size(); last = i++)
        sum += code(uint64_t(face[last]), uint64_t(face[i])) - code(uint64_t(face[i]), uint64_t(face[last]));
    return sum;
}

// Faces that agree with each other are turned together, which is right for cells of any shape; else each is turned
// away from the middle.
void turnPolyhedron(trovdi::DIElementSet& set, size_t cell, const std::vector<float>& xyz) {
    const auto [count, first] = set.elementFaces[cell];
    const auto faceAt = [&](size_t slot) {
        const auto [size, begin] = set.faceRecords[size_t(set.faceSlots[slot])];
        return std::span<const int>(set.vertexSlots).subspan(size_t(begin), size_t(size));
    };
    const size_t begin = size_t(first), end = begin + size_t(count);
    TripletD middle;
    // A vertex counts once for each face that it is in, so the middle is a weighted mean of the
    // corners.
    double corners = 0;
    uint64_t edges = 0;
    for (size_t slot = begin; slot < end; ++slot) {
        for (const int vertex : faceAt(slot))
            middle += pointOf(xyz, vertex);
        corners += double(faceAt(slot).size());
        edges += set.reversed[slot] ? -sumEdges(faceAt(slot)) : sumEdges(faceAt(slot));
    }
    middle = middle / corners;
    double volume = 0;
    for (size_t slot = begin; slot < end; ++slot) {
        const double cone = coneVolume(faceAt(slot), middle, xyz);
        // Flags that contradict each other are set anew, each by its own cone; no term of the
        // volume is negative then and the last loop does nothing. Flags that agree are kept, and
        // only the sign of the total counts. That doesn't depend on where the middle lies, so it
        // holds for cells that aren't convex too.
        if (edges != 0)
            set.reversed[slot] = cone < 0;
        volume += set.reversed[slot] ? -cone : cone;
    }
    for (size_t slot = begin; slot < end && volume < 0; ++slot)
        set.reversed[slot] = !set.reversed[slot];
}

// The mirror image of a shape: the node that takes each place, and the new number of each face.
struct Mirror {
    std::array<int, 8> nodes;
    std::array<int, 6> faces;
};
// The rows follow the shape numbers from cgnsShape::tetrahedron on, as those of elementTables
// must. Each permutation undoes itself, which turn() relies on. Places that a smaller shape
// doesn't have are 0.
constexpr Mirror mirrors[] = {{{0, 2, 1, 3}, {1, 4, 3, 2}},                   // tetrahedron
                              {{0, 2, 1, 3, 5, 4}, {2, 1, 3, 4, 5}},          // wedge
                              {{1, 0, 3, 2, 5, 4, 7, 6}, {2, 1, 3, 4, 5, 6}}, // hexahedron
                              {{0, 3, 2, 1, 4}, {3, 4, 1, 2, 5}}};            // pyramid

// The elements of a set that has one of these shapes.
class Solids {
  public:
    // Keeps a pointer into the connectivity, which must not be resized while this is in use.
    explicit Solids(trovdi::DIElementSet& set)
        : nodes_(set.connectivity.data()), table_(elementTables[set.shapeType - cgnsShape::tetrahedron]),
          mirror_(mirrors[set.shapeType - cgnsShape::tetrahedron]) {}

    // A multiple of the volume, negative for an element that is inside out.
    template <class Real>
    double measure(size_t element, const Real* xyz) const {
        const int* const nodes = nodesOf(element);
        // Corners relative to the first one, in double, so that small cells far from the origin
        // keep their digits.
        double p[8][3];
        for (int node = 0; node < table_.nodes; ++node)
            for (int c = 0; c < 3; ++c)
                p[node][c] = double(xyz[3 * size_t(nodes[node] - 1) + c]) - xyz[3 * size_t(nodes[0] - 1) + c];
        double sum = 0;
        for (int f = 0; f < table_.faces; ++f) {
            const auto& face = table_.faceNodes[f];
            // The sum of the corners is 4 times the centre of the face and the product of the
            // diagonals twice its area vector; with the 3 of a cone, the total is 24 times the
            // volume. A triangle takes its last corner as both c and d, which gives the same
            // factor.
            const double *a = p[face[0]], *b = p[face[1]], *c = p[face[2]], *d = p[face[table_.faceSizes[f] - 1]];
            const double u[3] = {c[0] - a[0], c[1] - a[1], c[2] - a[2]};
            const double v[3] = {d[0] - b[0], d[1] - b[1], d[2] - b[2]};
            sum += (a[0] + b[0] + c[0] + d[0]) * (u[1] * v[2] - u[2] * v[1]) +
                   (a[1] + b[1] + c[1] + d[1]) * (u[2] * v[0] - u[0] * v[2]) +
                   (a[2] + b[2] + c[2] + d[2]) * (u[0] * v[1] - u[1] * v[0]);
        }
        return sum;
    }

    void turn(size_t element) const {
        int* const nodes = nodesOf(element);
        // Each pair is swapped from its lower place only; a second swap from the higher one would
        // undo the first.
        for (int node = 0; node < table_.nodes; ++node)
            if (mirror_.nodes[node] > node)
                std::swap(nodes[node], nodes[mirror_.nodes[node]]);
    }

  private:
    int* nodesOf(size_t element) const { return nodes_ + element * size_t(table_.nodes); }

    int* nodes_;
    const ElementTable& table_;
    const Mirror& mirror_;
};

// Some cells decide for all: single ones that are wrong are faults of the mesh, which users want to find. `vote` gives
// 1, 0 or -1 for a cell.
template <class F>
bool isSoForMost(size_t count, F vote) {
    constexpr size_t samples = 32;
    int votes = 0;
    // At most 32 cells vote, spread evenly: 100 cells give a step of 4 and 25 votes. A tie or an
    // empty set means no.
    for (size_t cell = 0; cell < count; cell += count / samples + 1)
        votes += vote(cell);
    return votes > 0;
}

bool isInsideOut(const Solids& solids, size_t count, const std::vector<float>& xyz) {
    return isSoForMost(count, [&](size_t cell) {
        const double volume = solids.measure(cell, xyz.data());
        // Flat cells abstain.
        return (volume < 0) - (volume > 0);
    });
}

void swapLastOfSquares(int* nodes) {
    std::swap(nodes[2], nodes[3]);
    std::swap(nodes[6], nodes[7]);
}

} // namespace

void turnOutwards(trovdi::DIElementSet& set, const std::vector<float>& xyz) {
    const auto count = size_t(set.count);
    if (set.shapeType == cgnsShape::polyhedron)
        return parallelFor(count, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t cell = begin; cell < end; ++cell)
                turnPolyhedron(set, cell, xyz);
        });
    if (const Solids solids(set); isInsideOut(solids, count, xyz))
        parallelFor(count, 1 << 14, [&](size_t begin, size_t end) {
            for (size_t cell = begin; cell < end; ++cell)
                solids.turn(cell);
        });
}

void untwist(trovdi::DIElementSet& hexahedra, const std::vector<float>& xyz) {
    const auto count = size_t(hexahedra.count);
    const Solids solids(hexahedra);
    const auto nodesOf = [&](size_t cell) { return hexahedra.connectivity.data() + 8 * cell; };
    const bool areTwisted = isSoForMost(count, [&](size_t cell) {
        constexpr double clearly = 4;
        // Only the sizes are compared, so it doesn't matter here whether the set is inside out as
        // well. The corners are swapped in place for the second measure and swapped back, which
        // leaves the set as it was if the vote fails.
        const double own = std::abs(solids.measure(cell, xyz.data()));
        swapLastOfSquares(nodesOf(cell));
        const double other = std::abs(solids.measure(cell, xyz.data()));
        swapLastOfSquares(nodesOf(cell));
        return other > clearly * own ? 1 : -1;
    });
    if (areTwisted)
        parallelFor(count, 1 << 14, [&](size_t begin, size_t end) {
            for (size_t cell = begin; cell < end; ++cell)
                swapLastOfSquares(nodesOf(cell));
        });
}

std::vector<char> turnSingleElements(trovdi::DIElementSet& set, const double* xyz) {
    const Solids solids(set);
    // Not a vector of bool, whose neighbours share bytes that parallel tasks would overwrite for
    // each other.
    std::vector<char> isTurned(size_t(set.count), false);
    parallelFor(isTurned.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t element = begin; element < end; ++element)
            if (solids.measure(element, xyz) < 0) {
                solids.turn(element);
                isTurned[element] = true;
            }
    });
    return isTurned;
}

// Face 2 of a tetrahedron becomes 4, and 4 becomes 2, so a second call gives the old number back.
int turnedFace(int shapeType, int face) {
    return mirrors[shapeType - cgnsShape::tetrahedron].faces[size_t(face - 1)];
}

} // namespace yol
