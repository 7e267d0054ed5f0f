#pragma once

#include "meshimport/SourceMesh.h"

namespace meshimport {

// The faces that the surfaces of a mesh are made of: the outer ones of each volume, and both sides of named inner ones.
struct Sides {
    struct Side {
        Face face;
        int names = 0;    // place in `nameLists`
        int partner = -1; // the side that lies against it
    };

    explicit Sides(const SourceMesh& mesh);

    std::vector<Side> all;
    std::vector<std::vector<int>> nameLists{{}}; // numbers of named faces, ascending; the first list is empty
    std::vector<int> sharedVertices;             // for each vertex the one that stands for it, now that partners share
};

} // namespace meshimport
