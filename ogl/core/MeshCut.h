#pragma once

#include "ogl/core/Mesh.h"

#include <functional>
#include <vector>

// The part of a mesh that lies on the positive side of a plane, for outputs that can't hide the rest. The distances may
// be told in any unit. Vertices that are left keep their order; those on the cut come behind them. Everything else is
// that of the mesh, which must outlive this.
struct MeshCut {
    using Distance = std::function<double(Vec3f)>;

    std::vector<Vec3f> positions, normals;
    std::vector<Rgba> colours, segmentColours;
    std::vector<float> textureCoordinates;
    std::vector<uint32_t> triangles, triangleFaces, segments;

    FaceMesh faces(const FaceMesh&, const Distance&);
    LineMesh lines(const LineMesh&, const Distance&);

  private:
    void dropUnusedVertices(std::vector<uint32_t>& corners);
};
