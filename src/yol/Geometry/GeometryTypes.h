#pragma once

// The kinds of elements, faces, values and places. The numbers are those of results files, states and other libraries.
namespace yol {

enum class ShapeType {
    None = 0,
    Edge = 1,
    Triangle = 2,
    Quadrilateral = 3,
    Tetrahedron = 4,
    Wedge = 5,
    Hexahedron = 6,
    Pyramid = 7,
    Pentagon = 8,
    Hexagon = 9,
    Polygon = 10,   // any number of nodes
    Polyhedron = 11 // brings its own faces
};

// Where the values of a variable lie. Bits: FaceAndElement is both.
enum class VarLocation { Own = 0, Vertex = 1, Face = 4, Element = 8, FaceAndElement = 12 };

constexpr bool includes(VarLocation location, VarLocation part) {
    return (static_cast<int>(location) & static_cast<int>(part)) != 0;
}

// The kinds of values that one variable may hold side by side.
enum class VarType {
    Conservative = 0, // ordinary values
    Hybrid = 1,       // the same with the boundary values of the solver
    Expression = 2,
    Local = 3,  // given by an object: tracks, lines, flows, files, averages
    System = 4, // coordinates, normals, areas
    Current = 5 // none of its own: the global type of the variable
};

} // namespace yol
