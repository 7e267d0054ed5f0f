#pragma once

#include "meshimport/SourceMesh.h"

namespace meshimport {

// The regions of a mesh as the converter wants them: each face lies in one surface, each surface bounds one volume, and
// no two things have the same name.
struct Topology {
    struct Surface {
        std::string name;
        std::vector<Face> faces; // ascending
        int neighbour = -1;      // the surface that lies against it, face by face
        int priority = 0;
    };
    struct Composite {
        std::string name;
        Names members;
    };

    Names volumeNames;
    std::vector<Surface> surfaces; // volume after volume
    std::vector<Composite> composites;
    std::vector<int> contacts;       // pairs of glued surfaces
    std::vector<int> sharedVertices; // for each vertex the one that elements use in its place
};

// Outer faces without a name form one surface for each volume. Where volumes touch face to face they share vertices and
// get a pair of surfaces. A name whose faces fall into several surfaces becomes their composite.
Topology makeTopology(const SourceMesh& mesh);

} // namespace meshimport
