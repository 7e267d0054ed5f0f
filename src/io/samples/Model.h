#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// What a results file describes apart from its fields: meshes with named regions, and the physics on them. Vertices,
// elements and local faces count from 1, in the solver's order.
namespace resultswriter {

using Position = std::array<double, 3>;
using Settings = std::vector<std::pair<std::string, std::string>>; // name, value

enum class ElementShape : int32_t { tetrahedron = 4, prism = 5, hexahedron = 6, pyramid = 7 };
constexpr int vertexCount(ElementShape shape) {
    constexpr int counts[] = {4, 6, 8, 5};
    return counts[static_cast<int>(shape) - static_cast<int>(ElementShape::tetrahedron)];
}

struct ElementSet {
    ElementShape shape = ElementShape::hexahedron;
    std::vector<int32_t> vertices; // element after element

    int32_t size() const { return static_cast<int32_t>(vertices.size() / vertexCount(shape)); }
};

// A named region of the mesh's surface.
struct Surface {
    struct Face {
        int32_t element; // through all sets of the zone
        int32_t localFace;
    };
    std::string name;
    std::vector<Face> faces;
};

// A named region of the mesh's volume.
struct Volume {
    std::string name;
    std::vector<int32_t> elementSets;
};

// A domain and its mesh.
struct Zone {
    std::string name;
    std::string type = "Fluid"; // Porous, Solid, Immersed Solid
    std::vector<Position> vertices;
    std::vector<ElementSet> elementSets;
    std::vector<Volume> volumes;
    std::vector<Surface> surfaces;
    Settings settings;           // such as "Reference Pressure" = "101325 [Pa]"
    std::vector<int32_t> phases; // empty: all
};

struct Boundary {
    std::string name;
    std::string zone;
    std::string type; // INLET, OUTLET, OPEN, WALL, SYMMETRY, INTERFACE, PERIODIC
    std::vector<std::string> surfaces;
};

struct Subdomain {
    std::string name;
    std::string zone;
    std::vector<std::string> volumes;
};

struct Interface {
    std::string name;
    std::string side1, side2; // boundaries
    enum class Kind : int32_t { general, translational, rotational } kind = Kind::general;
    std::array<Position, 2> axis{};
    bool isMatched = false; // the faces of both sides lie on each other
};

// A named collection of regions.
struct Assembly {
    std::string name;
    std::vector<std::string> volumes;
    std::vector<std::string> surfaces;
};

struct Phase {
    std::string name;
    enum class Kind : int32_t { fluid = 1, solid = 2, particles = 4 } kind = Kind::fluid;
};

struct Model {
    std::string lengthUnits = "m";
    std::vector<Zone> zones;
    std::vector<Boundary> boundaries;
    std::vector<Subdomain> subdomains;
    std::vector<Interface> interfaces;
    std::vector<Assembly> assemblies;
    std::vector<Phase> phases;
    Settings expressions; // name, definition
};

} // namespace resultswriter
