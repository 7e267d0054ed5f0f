/*
 * Describes small CGNS files as trees of nodes, writes and loads them, and asks the program for
 * integrals that can be worked out by hand. The free functions build the parts: sections,
 * conditions and units go into a zone through with(), zones into a base, and open() writes the
 * bases and loads the file. Afterwards calculate() and variable() query the program's singletons,
 * and allWarnings() what the fixture has gathered. Sizes are chosen for round answers: the cube
 * has volume 1, a block 12.
 */
#pragma once

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

namespace yol {

using namespace cgnsNodes;

// Element type numbers as CGNS files store them, both as the type of a section and, in mixed
// sections, before the nodes of each element.
inline constexpr int bar2 = 3, tri3 = 5, quad4 = 7, hexa8 = 17, mixed = 20, ngon = 22, nface = 23, hexa64 = 39;

class CgnsWriters : public EngineFixture {
  protected:
    // The counter rises before use, so the first file is file1.cgns and its case "Case file1", a
    // name that some tests rely on. Warnings are emptied just before the load; errors are not, so
    // a test that provokes one has to clear it before it opens again.
    std::string open(const Nodes& bases, int container = CGIO_FILE_HDF5, double version = 4.4) {
        const std::string path = folder + "file" + std::to_string(++files_) + ".cgns";
        writeFile(path, bases, container, version);
        warnings.clear();
        run("> load filename=" + path + "\n");
        EXPECT_TRUE(errors.empty()) << errors.front();
        return path;
    }
    static double calculate(const char* function, const char* place, const char* variable = "X") {
        return FunctionCalculator::instance()->evaluate(function, place, variable, "", "").getVal();
    }
    static const trovdi::DIVariableInfo& variable(const char* name) {
        return TROVDI::instance()->getVariableInfoMap("").at(name);
    }
    static size_t countEdgesOfWireframe() {
        run("WIREFRAME:Edges\n  Visibility = On\nEND\n");
        // Each edge has two entries, so half their count is the number of edges.
        return GeometricZAQObject::find("/WIREFRAME:Edges")->getGeometry().at(0)->getLines().size() / 2;
    }
    std::string allWarnings() const {
        std::string all;
        for (const std::string& warning : warnings)
            all += warning;
        return all;
    }

  private:
    int files_ = 0;
};

inline Node connectivity(Longs numbers) {
    return array("ElementConnectivity", std::move(numbers));
}
inline Node condition(const std::string& name, const char* where, Ints range, const std::string& family = "") {
    return {name,
            "BC_t",
            "BCWall",
            {location(where), {"PointRange", "IndexRange_t", range}, {"FamilyName", "FamilyName_t", family}}};
}
// The temperature that a file has for a wall.
inline Node keepAt(double temperature) {
    return {"Kept",
            "BCDataSet_t",
            "BCWall",
            {{"DirichletData", "BCData_t", {}, {array("Temperature", Reals{temperature})}}}};
}
inline Node conditions(Nodes all) {
    return {"ZoneBC", "ZoneBC_t", {}, std::move(all)};
}
inline Node units(const std::vector<std::string>& five) {
    std::string all;
    for (const std::string& unit : five)
        all += unit + std::string(32 - unit.size(), ' ');
    return {"Units", "DimensionalUnits_t", all};
}
inline Node cube(const Nodes& parts) {
    return with(zone("Cube", {8, 1, 0}, lattice(2, 2, 2)), parts);
}
inline Node hexahedron() {
    return section("Cells", hexa8, {1, 1}, {connectivity({1, 2, 4, 3, 5, 6, 8, 7})});
}
// Those between the vertices of a lattice.
inline Node hexahedra(int ni, int nj, int nk) {
    // v passes the vertices below the top layer and skips the last one in each row and the last
    // row. With 3 x 3 x 2 vertices that leaves 1, 2, 4 and 5; the first gives the cell 1 2 5 4, 10
    // 11 14 13.
    Longs corners;
    for (int v = 1; v < ni * nj * (nk - 1); ++v)
        if (v % ni > 0 && (v - 1) / ni % nj < nj - 1)
            for (const int from : {v, v + ni * nj})
                corners.insert(corners.end(), {from, from + 1, from + 1 + ni, from + ni});
    return section("Cells", hexa8, {1, (ni - 1) * (nj - 1) * (nk - 1)}, {connectivity(corners)});
}

// Polyhedra with the shapes of tetrahedra and hexahedra, whose corners are given.
inline Nodes sectionsByFaces(const std::vector<Longs>& cells) {
    Longs faceEnds = {0}, faceCorners, cellFaces, cellEnds = {0};
    std::map<std::set<int64_t>, int64_t> faces;
    for (const Longs& cell : cells) {
        for (const char* face : cell.size() == 4 ? std::vector{"021", "013", "123", "203"}
                                                 : std::vector{"0321", "4567", "0154", "1265", "2376", "3047"}) {
            Longs corners;
            for (const char* corner = face; *corner; ++corner)
                corners.push_back(cell[size_t(*corner - '0')]);
            // A face is known by the set of its corners, so a neighbour finds it however it lists
            // them. The size is taken before the insertion, hence numbers from 1.
            const auto [known, isNew] =
                faces.emplace(std::set(corners.begin(), corners.end()), int64_t(faces.size()) + 1);
            if (isNew) {
                faceCorners.insert(faceCorners.end(), corners.begin(), corners.end());
                faceEnds.push_back(int64_t(faceCorners.size()));
            }
            // The corners turn outwards for the first cell, so the second one refers to the face
            // with a minus.
            cellFaces.push_back(isNew ? known->second : -known->second);
        }
        cellEnds.push_back(int64_t(cellFaces.size()));
    }
    const auto count = int64_t(faces.size());
    return {section("Faces", ngon, {1, count}, {connectivity(faceCorners), array("ElementStartOffset", faceEnds)}),
            section("Cells", nface, {count + 1, count + std::ssize(cells)},
                    {connectivity(cellFaces), array("ElementStartOffset", cellEnds)})};
}

inline Node verticesOf(const std::string& name, Ints vertices) {
    return {name, "BC_t", "BCWall", {{"PointList", "IndexArray_t", std::move(vertices)}}};
}
inline Node block(const std::string& name, int firstX = 0) {
    return zone(name, {4, 3, 3, 3, 2, 2, 0, 0, 0}, lattice(4, 3, 3, firstX));
}

} // namespace yol
