/*
 * Turns a block of cells into a zone with vertices, element sets and named surfaces. Builder
 * places the grid vertices first, then cuts each cell into hexahedra, prisms, or tetrahedra and
 * pyramids, collecting elements by volume and shape. Numbers of elements in the whole zone are
 * known only once these sets are complete, so outer faces wait with a number inside their set
 * until finish shifts it. Vertices, elements and sets are numbered from 1.
 */
#include "io/samples/BlockMesh.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace resultswriter {

namespace {

// Corners of the six sides of a hexahedron, seen from outside; corner number = i + 2 j + 4 k.
constexpr int sideCorners[6][4] = {{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {3, 2, 6, 7}, {0, 2, 3, 1}, {4, 5, 7, 6}};
// Cells to go to the neighbour at each side. Sides come in pairs, low then high, for i, j and k;
// addFace relies on this when it halves the side's number.
constexpr int steps[6][3] = {{-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}};

using Corners = std::array<int32_t, 8>;

// Fills a zone cell by cell. Faces remember shape and position of their element until the sets are complete.
class Builder {
  public:
    Builder(const BlockMesh& mesh, Zone& zone) : mesh_(mesh), zone_(zone) {}

    // Vertices come first, because addTetrahedra reads the corners and appends its centres behind
    // them. finish moves the sets away, so it runs once and last.
    void run() {
        placeVertices();
        const auto [ni, nj, nk] = mesh_.cells;
        for (int k = 0; k < nk; ++k)
            for (int j = 0; j < nj; ++j)
                for (int i = 0; i < ni; ++i)
                    addCell({i, j, k});
        finish();
    }

  private:
    using Cell = std::array<int, 3>;
    using SetKey = std::pair<int, ElementShape>; // volume and shape
    struct Set {
        std::vector<int32_t> vertices;
        // Also the number, from 1, of the element added last, which addFace uses.
        int32_t elements = 0;
    };
    struct PendingFace {
        SetKey set;
        Surface::Face face;
    };

    void placeVertices() {
        const auto [ni, nj, nk] = mesh_.cells;
        const size_t row = ni + 1;
        const size_t layer = row * (nj + 1);
        zone_.vertices.resize(layer * (nk + 1));
        // Several threads may call position at once, so it must not change shared state; each
        // writes only its own vertices.
        yol::parallelFor(zone_.vertices.size(), 10000, [&, ni = ni, nj = nj, nk = nk](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                zone_.vertices[v] =
                    mesh_.position(double(v % row) / ni, double(v % layer / row) / nj, double(v / layer) / nk);
        });
    }

    // Must match the order in placeVertices, one higher. With 2 cells along i and 1 along j,
    // vertex (1, 1, 1) is number 11 and lies at index 10.
    int32_t vertex(int i, int j, int k) const {
        const auto [ni, nj, nk] = mesh_.cells;
        return 1 + i + (ni + 1) * (j + (nj + 1) * k);
    }

    void addCell(const Cell& cell) {
        Corners corners;
        // The bits of c are the steps along i, j and k: corner 5 is one further in i and k.
        for (int c = 0; c < 8; ++c)
            corners[c] = vertex(cell[0] + (c & 1), cell[1] + (c >> 1 & 1), cell[2] + (c >> 2));
        // addElement and addFace file their work under this volume, so it is set before either
        // runs.
        volume_ = mesh_.volume(cell[0]);
        switch (mesh_.cut(cell[0])) {
        case BlockMesh::Cut::hexahedra:
            addElement(ElementShape::hexahedron, corners);
            for (int side = 0; side < 6; ++side)
                addFace(cell, side, ElementShape::hexahedron, side + 1);
            break;
        case BlockMesh::Cut::prisms:
            addPrisms(cell, corners);
            break;
        case BlockMesh::Cut::tetrahedra:
            addTetrahedra(cell, corners);
            break;
        }
    }

    void addPrisms(const Cell& cell, const Corners& c) {
        // The cut runs through corners 0, 3, 4 and 7, so only the k sides are split, into
        // triangles, and the i and j sides stay whole. The cut itself lies inside the cell and
        // gets no face.
        addElement(ElementShape::prism, std::array{c[0], c[1], c[3], c[4], c[5], c[7]});
        addFace(cell, BlockMesh::jLow, ElementShape::prism, 2);
        addFace(cell, BlockMesh::iHigh, ElementShape::prism, 3);
        addFace(cell, BlockMesh::kLow, ElementShape::prism, 4);
        addFace(cell, BlockMesh::kHigh, ElementShape::prism, 5);
        addElement(ElementShape::prism, std::array{c[0], c[3], c[2], c[4], c[7], c[6]});
        addFace(cell, BlockMesh::jHigh, ElementShape::prism, 3);
        addFace(cell, BlockMesh::iLow, ElementShape::prism, 1);
        addFace(cell, BlockMesh::kLow, ElementShape::prism, 4);
        addFace(cell, BlockMesh::kHigh, ElementShape::prism, 5);
    }

    // Joins each side of the cell to a new vertex in its middle, as one pyramid or two tetrahedra.
    void addTetrahedra(const Cell& cell, const Corners& corners) {
        Position centre{};
        for (const int32_t corner : corners)
            for (int c = 0; c < 3; ++c)
                centre[c] += zone_.vertices[corner - 1][c] / 8;
        // Appended behind the grid vertices, so the numbers given by vertex stay right.
        zone_.vertices.push_back(centre);
        const auto apex = static_cast<int32_t>(zone_.vertices.size());
        for (int side = 0; side < 6; ++side) {
            std::array<int32_t, 4> quad;
            for (int i = 0; i < 4; ++i)
                quad[i] = corners[sideCorners[side][i]];
            // A pyramid keeps the side whole for the neighbour's quadrilateral. Such a side is
            // never an outer one, so it needs no addFace.
            if (meetsQuadrilateral(cell, side)) {
                addElement(ElementShape::pyramid, std::array{quad[0], quad[3], quad[2], quad[1], apex});
                continue;
            }
            // Both cells at this side cut it from its lowest vertex.
            std::rotate(quad.begin(), std::min_element(quad.begin(), quad.end()), quad.end());
            // Corners 3, 9, 5, 7 give the triangles 3, 5, 9 and 3, 7, 5, which share the diagonal
            // from the lowest vertex.
            for (const int second : {1, 2}) {
                addElement(ElementShape::tetrahedron, std::array{quad[0], quad[second + 1], quad[second], apex});
                addFace(cell, side, ElementShape::tetrahedron, 1);
            }
        }
    }

    bool meetsQuadrilateral(const Cell& cell, int side) const {
        // The cut depends on i alone, so neighbours along j and k are cut like this cell and only
        // i needs a look.
        const int neighbour = cell[0] + steps[side][0];
        return steps[side][0] != 0 && neighbour >= 0 && neighbour < mesh_.cells[0] &&
               mesh_.cut(neighbour) != BlockMesh::Cut::tetrahedra;
    }

    template <class Vertices>
    void addElement(ElementShape shape, const Vertices& vertices) {
        Set& set = sets_[{volume_, shape}];
        set.vertices.insert(set.vertices.end(), vertices.begin(), vertices.end());
        ++set.elements;
    }

    // Notes a local face of the element just added, if the cell's side is an outer one.
    void addFace(const Cell& cell, int side, ElementShape shape, int localFace) {
        const int direction = side / 2;
        // Side 3, for example, is the high one along j and is an outer side only in the last cell
        // of that direction.
        if (cell[direction] != (side % 2 ? mesh_.cells[direction] - 1 : 0))
            return;
        const std::string name = mesh_.surface(static_cast<BlockMesh::Side>(side), cell[0], cell[1], cell[2]);
        const SetKey set{volume_, shape};
        // Counts on addElement having just added the face's element to this set.
        faces_[name].push_back({set, {sets_[set].elements, localFace}});
    }

    void finish() {
        std::map<SetKey, int32_t> elementsBefore;
        int32_t elements = 0;
        for (auto& [key, set] : sets_) {
            elementsBefore[key] = elements;
            // With 10 elements in the sets before, element 3 of this set becomes 13. The map's
            // order, by volume and then shape, fixes the numbering.
            elements += set.elements;
            zone_.elementSets.push_back({key.second, std::move(set.vertices)});
            zone_.volumes[key.first].elementSets.push_back(static_cast<int32_t>(zone_.elementSets.size()));
        }
        for (auto& [name, pending] : faces_) {
            Surface& surface = zone_.surfaces.emplace_back();
            surface.name = name;
            for (const auto& [set, face] : pending)
                surface.faces.push_back({elementsBefore[set] + face.element, face.localFace});
            // Faces were noted cell by cell, which mixes the sets; sorting puts them in order of
            // the final element numbers.
            std::sort(surface.faces.begin(), surface.faces.end(), [](const Surface::Face& a, const Surface::Face& b) {
                return std::pair(a.element, a.localFace) < std::pair(b.element, b.localFace);
            });
        }
    }

    const BlockMesh& mesh_;
    Zone& zone_;
    int volume_ = 0; // of the current cell
    std::map<SetKey, Set> sets_;
    std::map<std::string, std::vector<PendingFace>> faces_;
};

} // namespace

// What volume returns for a cell is an index into these volumes, counted from 0, and must lie
// within them.
Zone BlockMesh::makeZone(const std::string& name, const std::vector<std::string>& volumes) const {
    Zone zone;
    zone.name = name;
    for (const std::string& volume : volumes)
        zone.volumes.push_back({volume, {}});
    Builder(*this, zone).run();
    return zone;
}

std::array<int, 3> cellsAlong(const std::array<double, 3>& lengths, int64_t cells) {
    // Edge of a cube with the volume of one cell. Lengths 4, 2 and 1 with 64 cells give 0.5, and
    // so 8, 4 and 2 cells. Rounding and the minimum of 1 mean that the product only comes near the
    // number asked for.
    const double size =
        std::cbrt(lengths[0] * lengths[1] * lengths[2] / static_cast<double>(std::max<int64_t>(cells, 1)));
    std::array<int, 3> counts;
    std::transform(lengths.begin(), lengths.end(), counts.begin(),
                   [&](double length) { return std::max(1, static_cast<int>(std::lround(length / size))); });
    return counts;
}

} // namespace resultswriter
