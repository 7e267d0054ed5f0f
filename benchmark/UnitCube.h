/*
 * Builds a cube of side 1 from equal cells, as a mesh for benchmarks. The constructor derives the
 * cells per edge from the wanted total, places the nodes, hands the mesh a list of the nodes of
 * each cell and computes a pressure per node. One numbering, x fastest, then y, then z, ties the
 * placing of nodes to the listing of cells, so both have to change together. One cube is kept
 * between calls, until the other kind of cell is asked for.
 */
#pragma once

// Ten million hexahedra, or tetrahedra in random order. LUMORA_BENCHMARK_CELLS sets another number of cells.

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/IntFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"

#include <random>

namespace yol {

// The unit cube with a pressure that is the distance from a point outside of its middle.
class UnitCube {
  public:
    explicit UnitCube(bool tetrahedra) {
        const int cells = IntFromEnvironment("LUMORA_BENCHMARK_CELLS", 10'000'000);
        // Six tetrahedra fill one cube: 10,000,000 / 6 has the cube root 118.6, so n = 119 and
        // 10,110,954 tetrahedra. Hexahedra get n = 215 and 9,938,375 cells.
        const int n = static_cast<int>(std::lround(std::cbrt(cells / (tetrahedra ? 6.0 : 1.0))));
        mesh.setName("/DOMAIN:Box");
        placeNodes(n);
        std::vector<int> connectivity = tetrahedra ? makeTetrahedra(n) : makeHexahedra(n);
        const ShapeType type = tetrahedra ? ShapeType::Tetrahedron : ShapeType::Hexahedron;
        mesh.addElementSet(0, type, 0)
            ->adopt(std::move(connectivity), ShapeSet::getNumVertices(type), 0, mesh.getVertices().size(), "box");
        FloatYOLVectorConcrete values(mesh.getVertices().size());
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = (mesh.getVertices()[i] - Triplet(0.4f, 0.5f, 0.6f)).length();
        pressure = std::make_unique<ScalarVariable>(std::move(values), VarType::Conservative);
    }

    static const UnitCube& get(bool tetrahedra) {
        static std::unique_ptr<UnitCube> current;
        static bool isTetrahedra = false;
        if (!current || isTetrahedra != tetrahedra) {
            // Frees the old cube before the new one is built, so that the two don't fill the
            // memory together. References from earlier calls end here.
            current.reset();
            current = std::make_unique<UnitCube>(tetrahedra);
            isTetrahedra = tetrahedra;
        }
        return *current;
    }

    Geometry mesh;
    std::unique_ptr<ScalarVariable> pressure;

  private:
    void placeNodes(int n) {
        // With n = 2 there are 3 nodes per edge; node 14 has 14 % 3 = 2, 14 / 3 % 3 = 1 and 14 / 9
        // = 1, so it lies at (1, 0.5, 0.5).
        const size_t side = static_cast<size_t>(n) + 1;
        TripletYOLVector& vertices = mesh.getVertices();
        vertices.resize(side * side * side);
        parallelFor(vertices.size(), 1 << 16, [&](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                vertices[v] = Triplet(TripletD(double(v % side), double(v / side % side), double(v / side / side)) / n);
        });
    }
    template <class F>
    static void forCells(int n, F fn) {
        const int side = n + 1;
        for (int k = 0; k < n; ++k)
            for (int j = 0; j < n; ++j)
                for (int i = 0; i < n; ++i) {
                    // In the order of the corners, bit 0 of the index is a step in x, bit 1 in y
                    // and bit 2 in z.
                    const int a = (k * side + j) * side + i, b = a + side * side;
                    fn(std::array{a, a + 1, a + side, a + side + 1, b, b + 1, b + side, b + side + 1});
                }
    }
    static std::vector<int> makeHexahedra(int n) {
        std::vector<int> nodes;
        nodes.reserve(size_t(n) * n * n * 8);
        forCells(n, [&](const std::array<int, 8>& c) { nodes.insert(nodes.end(), c.begin(), c.end()); });
        return nodes;
    }
    static std::vector<int> makeTetrahedra(int n) {
        // All six share the diagonal from corner 0 to corner 7 and have the same orientation.
        // Opposite faces are cut along parallel diagonals, such as 0-6 and 1-7, so neighbouring
        // cells fit together.
        constexpr int split[6][4] = {{0, 1, 3, 7}, {0, 3, 2, 7}, {0, 2, 6, 7},
                                     {0, 6, 4, 7}, {0, 4, 5, 7}, {0, 5, 1, 7}};
        std::vector<std::array<int, 4>> elements;
        elements.reserve(size_t(n) * n * n * 6);
        forCells(n, [&](const std::array<int, 8>& c) {
            for (const auto& t : split)
                elements.push_back({c[t[0]], c[t[1]], c[t[2]], c[t[3]]});
        });
        // The fixed seed repeats the same order in each run of a program.
        std::shuffle(elements.begin(), elements.end(), std::mt19937(1));
        const int* const first = elements.front().data();
        return {first, first + elements.size() * 4};
    }
};

} // namespace yol
