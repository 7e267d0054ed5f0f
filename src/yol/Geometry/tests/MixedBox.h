/*
 * Builds a unit cube in which elements of different types meet at matching faces, as a mesh with
 * known volume and surface. The constructor places the grid nodes first, then turns each cell into
 * elements according to kindOf(), and at last hands the collected node lists to the geometry.
 * Cells never look at each other's elements: neighbours agree on a common face because both derive
 * its split from the same positions and node numbers. Random numbers start from a fixed seed, so
 * equal arguments give the same mesh.
 */
#pragma once

#include "yol/Geometry/tests/StepCells.h"

#include <random>

namespace yol {

// The unit cube as n³ cells of all element types, which meet without gaps: hexahedra, columns of wedges, cells of
// pyramids and tetrahedra around their centre, and polyhedra. Inner nodes are displaced, so that faces are warped.
class MixedBox {
  public:
    // The displacement is the farthest a node moves along an axis, in cell lengths. With n = 1
    // there is just one hexahedron, so a mesh of all types needs a larger n.
    explicit MixedBox(int n = 5, double displacement = 0.2) : n_(n) {
        geometry.setName("/DOMAIN:Box");
        geometry.setDomain("/DOMAIN:Box");
        placeNodes(displacement);
        for (int k = 0; k < n; ++k)
            for (int j = 0; j < n; ++j)
                for (int i = 0; i < n; ++i)
                    addCell({i, j, k});
        addSets();
    }

    Geometry geometry;

  private:
    enum class Kind { Hexahedron, Wedges, Centred, Polyhedron };
    using Cell = std::array<int, 3>;
    using Face = std::vector<int>; // runs outward

    // The height c[2] is left out of the first choice, so wedges fill whole columns: {1, 0, k} is
    // one for each k. Elsewhere the height counts too, and a cell that would then become a wedge
    // turns into a hexahedron, as {0, 0, 2} does with 6 % 5 = 1.
    Kind kindOf(const Cell& c) const {
        constexpr Kind kinds[] = {Kind::Hexahedron, Kind::Wedges, Kind::Centred, Kind::Polyhedron, Kind::Centred};
        const Kind kind = kinds[(c[0] + 2 * c[1]) % 5];
        return kind == Kind::Wedges                                      ? kind
               : kinds[(c[0] + 2 * c[1] + 3 * c[2]) % 5] == Kind::Wedges ? Kind::Hexahedron
                                                                         : kinds[(c[0] + 2 * c[1] + 3 * c[2]) % 5];
    }
    // Counts x first, then y, then z, which must match the order in which placeNodes() appends.
    // For n = 5, node(1, 2, 3) is (3 * 6 + 2) * 6 + 1 = 121.
    int node(int i, int j, int k) const { return (k * (n_ + 1) + j) * (n_ + 1) + i; }

    void placeNodes(double displacement) {
        std::mt19937 random(7);
        // Outer nodes don't leave their side of the cube but may slide within it, and its corners
        // stay put. The generator's 32 bits are scaled to -0.5 up to 0.5 before the displacement
        // is applied.
        const auto shift = [&](int at) {
            const double r = double(random()) / 4294967296.0 - 0.5;
            return at == 0 || at == n_ ? 0.0 : r * 2 * displacement;
        };
        for (int k = 0; k <= n_; ++k)
            for (int j = 0; j <= n_; ++j)
                for (int i = 0; i <= n_; ++i) {
                    const double x = i + shift(i), y = j + shift(j), z = k + shift(k);
                    geometry.getVertices().push_back(Triplet(TripletD(x, y, z) / double(n_)));
                }
    }

    // A face is split into triangles where a wedge ends, or where both neighbours can do with it.
    bool isSplit(const Cell& cell, int axis, int side) const {
        Cell other = cell;
        other[axis] += side ? 1 : -1;
        // Beyond the box counts as a centred cell, so outer faces can be split too.
        const Kind a = kindOf(cell), b = other[axis] < 0 || other[axis] >= n_ ? Kind::Centred : kindOf(other);
        if (axis == 2 && (a == Kind::Wedges || b == Kind::Wedges))
            return true;
        const auto bends = [](Kind k) { return k == Kind::Centred || k == Kind::Polyhedron; };
        // Both neighbours must get the same answer, so it rests on the lower of their two
        // positions and on a coordinate they share. Between {2, 0, 0} and {3, 0, 0} either side
        // finds 2 + 0, which is even, and splits.
        return bends(a) && bends(b) && (std::min(cell[axis], other[axis]) + cell[(axis + 1) % 3]) % 2 == 0;
    }

    void addCell(const Cell& c) {
        int p[8];
        // Bits 0, 1 and 2 of a corner's number are its steps in x, y and z.
        for (int b = 0; b < 8; ++b)
            p[b] = node(c[0] + (b & 1), c[1] + (b >> 1 & 1), c[2] + (b >> 2));
        const Kind kind = kindOf(c);
        if (kind == Kind::Hexahedron) {
            add(2, {p[0], p[1], p[2], p[3], p[4], p[5], p[6], p[7]});
            return;
        }
        if (kind == Kind::Wedges) {
            // Both wedges share the quad over the diagonal from p[0] to p[3]. The cut is alike at
            // each height, so wedges stacked in a column meet triangle to triangle.
            add(1, {p[0], p[1], p[3], p[4], p[5], p[7]});
            add(1, {p[0], p[3], p[2], p[4], p[7], p[6]});
            return;
        }
        // Face f lies across axis f / 2, on the lower side if f is even, and its corners run
        // outward. isSplit() below relies on this order.
        constexpr int corners[6][4] = {{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4},
                                       {3, 2, 6, 7}, {0, 2, 3, 1}, {4, 5, 7, 6}};
        std::vector<Face> faces;
        for (int f = 0; f < 6; ++f) {
            Face q;
            for (const int corner : corners[f])
                q.push_back(p[corner]);
            // Starting at the smallest node makes both cells cut along the same diagonal, though
            // they list the face in opposite directions. Rotating keeps the direction, so the face
            // still runs outward.
            std::rotate(q.begin(), std::min_element(q.begin(), q.end()), q.end()); // both sides split alike
            if (isSplit(c, f / 2, f % 2)) {
                faces.push_back({q[0], q[1], q[2]});
                faces.push_back({q[0], q[2], q[3]});
            } else {
                faces.push_back(q);
            }
        }
        if (kind == Kind::Polyhedron) {
            polyhedra_.push_back(faces);
            return;
        }
        TripletD centre;
        for (const int corner : p)
            centre += TripletD(geometry.getVertices()[corner]) * 0.125;
        // Read before the centre is appended, so that it is the centre's own number. Centres
        // follow the grid nodes and leave the numbers from node() valid.
        const int apex = geometry.getNumVertices();
        geometry.getVertices().push_back(Triplet(centre));
        // The faces run outward, but the base of a tetrahedron or pyramid must run towards its
        // apex for a positive volume, so the order is reversed.
        for (const Face& f : faces)
            if (f.size() == 3)
                add(0, {f[0], f[2], f[1], apex});
            else
                add(3, {f[0], f[3], f[2], f[1], apex});
    }

    void add(int set, std::vector<int> nodes) { lists_[set].insert(lists_[set].end(), nodes.begin(), nodes.end()); }

    void addSets() {
        constexpr ShapeType types[] = {ShapeType::Tetrahedron, ShapeType::Wedge, ShapeType::Hexahedron,
                                       ShapeType::Pyramid};
        // The index s ties a list to its type, and add() is called with the same numbers. The
        // lists are moved out, so this can run only once, after the last cell.
        for (int s = 0; s < 4; ++s)
            geometry.addElementSet(s, types[s], 0)
                ->adopt(std::move(lists_[s]), ShapeSet::getNumVertices(types[s]), 0, geometry.getVertices().size(),
                        "box");
        ShapeSet& set = *geometry.addElementSet(4, ShapeType::Polyhedron, polyhedra_.size());
        for (size_t i = 0; i < polyhedra_.size(); ++i)
            makePolyhedron(set[i], polyhedra_[i]);
    }

    int n_;
    // Nodes of tetrahedra, wedges, hexahedra and pyramids, in this order, one element after the
    // other.
    std::vector<int> lists_[4];
    std::vector<std::vector<Face>> polyhedra_;
};

} // namespace yol
