#pragma once

#include <array>
#include <optional>
#include <vector>

namespace gtm {

// An element type: its edges and faces by local vertex numbers as databases store them (from 0, the order of CGNS), and
// how the solver's files number the same things.
struct ElementTopology {
    static constexpr int typeCount = 8;
    static constexpr int noVertex = -1; // in the fourth place of a triangle

    static const ElementTopology& of(int type);
    static std::optional<int> typeOfSolverCode(int code);

    int vertexCount() const { return static_cast<int>(solverVertex.size()); }
    int faceCount() const { return static_cast<int>(faces.size()); }

    const char* name;
    int solverCode;
    std::vector<std::array<int, 2>> edges;
    std::vector<std::array<int, 4>> faces; // anticlockwise, seen from outside
    std::vector<int> solverVertex;         // from 0
    std::vector<int> solverFace;           // from 1
    std::vector<int> mirroredVertex;       // what takes each place when the element is turned inside out
    std::vector<int> mirroredFace;
};

} // namespace gtm
