#pragma once

#include "ogl/core/Mesh.h"

#include <algorithm>

// What is seen of faces that are drawn as lines or points. Faces with colours of their own share that of the first.

inline LineMesh outlinesOf(const FaceMesh& mesh) {
    LineMesh lines;
    static_cast<Mesh&>(lines) = mesh;
    lines.segments = mesh.outlines;
    lines.colours = mesh.colours;
    lines.segmentColours = mesh.faceColours.first(std::min<size_t>(1, mesh.faceColours.size()));
    return lines;
}

inline PointMesh cornersOf(const FaceMesh& mesh) {
    PointMesh points;
    static_cast<Mesh&>(points) = mesh;
    points.colours =
        mesh.colours.empty() ? mesh.faceColours.first(std::min<size_t>(1, mesh.faceColours.size())) : mesh.colours;
    return points;
}
