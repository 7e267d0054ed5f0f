#pragma once

#include "ogl/core/BigVector.h"
#include "ogl/core/ColourSource.h"
#include "ogl/core/ObjectGeometry.h"

class FaceList;

// The meshes that back ends draw, made from a graphic object's shapes, with the arrays behind them.

struct FaceMeshOptions {
    bool smooth = true;     // colours and normals change gradually across a face
    float creaseAngle = 75; // degrees; faces that meet at a sharper edge keep their own normals there
    bool outlines = false;  // the faces' edges are wanted too
    friend bool operator==(const FaceMeshOptions&, const FaceMeshOptions&) = default;
};

struct OwnedFaceMesh {
    FaceMesh mesh;
    std::shared_ptr<const void> life;
    BigVector<Vec3f> positions; // only when creases or single colours split vertices
    BigVector<Vec3f> normals, faceNormals;
    BigVector<Rgba> colours, faceColours;
    BigVector<float> values, textureCoordinates;
    BigVector<Rgba> colourTable;
    BigVector<uint32_t> triangles, triangleFaces, outlines;
};

struct OwnedLineMesh {
    LineMesh mesh;
    std::shared_ptr<const void> life;
    BigVector<Vec3f> positions, normals; // only where lines got points for their colours
    BigVector<uint32_t> segments;
    BigVector<Rgba> colours, segmentColours;
};

struct OwnedPointMesh {
    PointMesh mesh;
    std::shared_ptr<const void> life;
    BigVector<Rgba> colours;
};

// The shapes must outlive the mesh, unchanged.
std::unique_ptr<OwnedFaceMesh> buildFaceMesh(const Shapes&, const ColourSource&, const FaceMeshOptions&);
// With other faces between the same vertices, which have no values of their own.
std::unique_ptr<OwnedFaceMesh> buildFaceMesh(const Shapes&, int numFaces, std::span<const int32_t> faces,
                                             const ColourSource&, const FaceMeshOptions&);
// byVertex: colours change gradually along a line.
std::unique_ptr<OwnedLineMesh> buildLineMesh(const Shapes&, const ColourSource&, bool byVertex);
std::unique_ptr<OwnedPointMesh> buildPointMesh(std::span<const Vec3f> positions, const std::vector<float>& values,
                                               const ColourSource&, float valueOfAll = unsetValue);

// Where a projected texture meets the points of a mesh: two coordinates each.
BigVector<float> projectTexture(const TextureRecord&, QSize picture, std::span<const Vec3f> positions);

// The normals of smooth faces. Faces that meet at less than the crease angle share one at a vertex; where some meet at
// more, the vertex is split. Vertices may bring their own: `given`, zero for the others.
struct CreaseNormals {
    BigVector<Vec3f> normals;
    std::vector<uint32_t> originals; // of the vertices that were added behind the first ones
    std::vector<int32_t> corners;    // the list of faces with these vertices; empty when it stays as it is
};
CreaseNormals creaseNormals(const FaceList&, std::span<const int32_t> entries, std::span<const Vec3f> faceNormals,
                            size_t numVertices, float creaseAngle, std::span<const Vec3f> given = {});
