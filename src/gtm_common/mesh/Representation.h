#pragma once

#include "gtm_common/mesh/Mesh.h"

namespace gtm {

// A surface as programs that open the database show it, without reading the mesh of its volume.
struct Visual : Object {
    static constexpr int typeId = 19;
    void exchange(Attributes& attributes) override;

    Region* region = nullptr;
    Vertices* vertices = nullptr; // floats, in metres
    int triangles = 0;
    int quadrilaterals = 0;
    Blob* faceVertices = nullptr; // those of the triangles first
};

// The visuals of a topology's surfaces.
struct Representation : Object {
    static constexpr int typeId = 15;

    void addVisual(const FaceMesh& mesh);
    void removeVisual(const Region& surface);
    // Takes over all that another one has, and destroys it.
    void combine(Representation& other);

    void exchange(Attributes& attributes) override;

    Topology* topology = nullptr;
    LinkMap<Region, Visual> visuals;
};

} // namespace gtm
