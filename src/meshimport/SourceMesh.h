#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

#include <array>
#include <compare>
#include <string>
#include <vector>

// The import programs of the converter. A filter reads a file into a SourceMesh, makeTopology() closes its volumes with
// surfaces, and writeIntermediateFile() hands both to the converter.
namespace meshimport {

using Names = std::vector<std::string>;
using Point = std::array<double, 3>;

// A face of an element. `local` is the solver's number of it, from 1; all else counts from 0.
struct Face {
    int volume, set, element, local;
    auto operator<=>(const Face&) const = default;
};

// The vertices around a face, anticlockwise from outside; the fourth of a triangle is -1.
struct Corners {
    std::array<int, 4> vertices{-1, -1, -1, -1};
    int size() const { return vertices[3] < 0 ? 3 : 4; }
    std::array<int, 4> sorted() const;
};

// The place of a set's shape in yol::elementTables.
inline size_t tableOf(const trovdi::DIElementSet& set) {
    constexpr int tetrahedron = 4;
    return size_t(set.shapeType - tetrahedron);
}

// A mesh as its file has it: names may overlap, reach over several volumes, and leave faces out.
struct SourceMesh {
    struct Volume {
        std::string name;
        // The vertices of its zone, which its elements count from 1. The volumes of one zone share them.
        int firstVertex = 0, vertexCount = 0;
        std::vector<trovdi::DIElementSet> sets = {}; // numbered from 1
        int priority = 0;
    };
    struct NamedFaces {
        std::string name;
        std::vector<Face> faces = {};
        int priority = 0;
        int joint = -1;  // faces with the same number here are meant to meet one to one
        int volume = -1; // that they bound, if the file tells; some files then list the faces opposite
    };
    // A further name for some of the above.
    struct Group {
        std::string name;
        std::vector<int> volumes = {}, namedFaces = {};
    };

    // Appends the vertices of a zone and returns the number of the first. `source` names them when they are no good.
    int addVertices(std::vector<double> xyz, const std::string& source);

    Point position(int vertex) const;
    Corners cornersOf(const Face&) const;

    std::vector<double> coordinates;
    std::string units; // empty when the file has none
    std::vector<Volume> volumes;
    std::vector<NamedFaces> namedFaces;
    std::vector<Group> groups;
    // The zones are blocks of one mesh: they are joined wherever they touch, and where one meets itself at a joint no
    // surface remains. Otherwise only joints are joined, and each zone keeps its own vertices.
    bool zonesAreBlocks = false;

    // Of the solver's files.
    std::vector<std::array<int, 2>> contacts; // named faces that are glued
    Names regionMap;
    std::string projectionFile; // that has the association with a CAD model
};

} // namespace meshimport
