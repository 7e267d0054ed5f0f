#pragma once

#include "yol/DataInterfaceBase/DITypes.h"

#include <set>
#include <string>
#include <utility>
#include <vector>

namespace trovdi {

// Faces of a domain.
struct DIFaceSet {
    static constexpr int vertexNumbered = 1;
    static constexpr int hasInnerFaces = 2; // some lie between two elements, and name the first

    int number = 0; // its position in the domain's list, from 1
    int count = 0;
    // vertexNumbered: four vertices from 0 a face, the fourth negative for a triangle.
    // Otherwise three numbers from 1 a face: element set, element in the set, local face of the element.
    int kind = 0;
    std::vector<int> data;
    bool hasSheets = false; // some lie between two elements, and the domain's face sets name both
};

// Elements of one shape.
struct DIElementSet {
    int number = 0;    // from 1
    int shapeType = 0; // 1 bar, 2 triangle, 3 quadrilateral, 4 tetrahedron, 5 prism, 6 hexahedron, 7 pyramid,
                       // 11 polyhedron
    int count = 0;
    int stride = 0;                // vertices an element
    std::vector<int> connectivity; // vertices from 1, in the solver's order

    // Polyhedra: per element (number of faces, first face slot); face slots hold face records; per face record
    // (number of vertices, first vertex slot); vertex slots hold vertices. Vertices count from 1, all else from 0. A
    // reversed slot turns its face round.
    std::vector<std::pair<int, int>> elementFaces;
    std::vector<int> faceSlots;
    std::vector<std::pair<int, int>> faceRecords;
    std::vector<int> vertexSlots;
    std::vector<char> reversed;
};

// The whole mesh of a domain.
struct DIDomainGeometry {
    std::string name;
    int vertexDimension = 3;
    std::vector<float> coordinates; // x y z of each vertex
    std::vector<DIFaceSet> faceSets;
    std::vector<DIElementSet> elementSets;
    int vertexCount = 0;
    int faceCount = 0;
    int totalElements = 0;
};

// The size of a domain's mesh as the file has it, known without reading it. Both sides of a wall without thickness get
// vertices of their own in the mesh, which follow these.
struct DIMeshSize {
    int vertices = 0;
    int elements = 0;
    std::set<int> elementSets; // from 1
};

// A surface of the results.
struct DISurfaceGeometry {
    std::string name;
    std::vector<float> coordinates;
    int nodesPerFace = -1; // negative: the count stands before each face's vertices
    int faceCount = 0;
    std::vector<int> connectivity; // vertices from 0
};

} // namespace trovdi
