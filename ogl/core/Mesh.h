#pragma once

#include "ogl/core/Vector.h"

#include <cstdint>
#include <memory>
#include <span>

class QImage;

// What the scene hands to a back end: flat arrays, ready to be drawn. They belong to the scene and stay as they are for
// the mesh's life, so that a back end may keep buffers of its own for them: under the mesh's id, which is never given
// again, and until `life` has expired.
struct Mesh {
    uint64_t id = 0; // 0: made for this drawing only
    std::weak_ptr<const void> life;
    std::span<const Vec3f> positions;
    Box bounds;
};

// Colours come per vertex or per face; normals likewise. Alpha 255 is opaque.
//
// Between the vertices of a face it is the values that change gradually, so that every colour on it is one of the
// legend's: where all three corners of a triangle have a value (0 or more), a point shows the entry of the colour table
// at its interpolated value (0 first, 1 last entry) with the interpolated alpha; elsewhere the colours are
// interpolated.
struct FaceMesh : Mesh {
    std::span<const Vec3f> normals;            // per vertex, or none: the face's
    std::span<const Rgba> colours;             // per vertex, or none: the face's
    std::span<const float> values;             // per vertex, -1 for single colours; none: colours are interpolated
    std::span<const Rgba> colourTable;         // together with the values
    std::span<const float> textureCoordinates; // two per vertex, or none
    std::span<const uint32_t> triangles;       // three vertices each
    std::span<const uint32_t> triangleFaces;   // the face that a triangle is part of; none: every triangle is a face
    std::span<const Vec3f> faceNormals;        // per face
    std::span<const Rgba> faceColours;         // per face; one for all when it holds one
    std::span<const uint32_t> outlines;        // vertex pairs: the faces' own edges, for drawing them as lines
    float arc = 0;  // the farthest that a face lies from the round surface that it stands for
    float bend = 0; // the farthest that a face leaves its plane: cut into other triangles, it lies that far away

    // Where colours stand for values it is weak: a flat face may shine all over, and must still look like the legend.
    float getShine() const { return colours.empty() && faceColours.size() == 1 ? 0.6f : 0.1f; }

    uint32_t faceOf(size_t triangle) const {
        return triangleFaces.empty() ? static_cast<uint32_t>(triangle) : triangleFaces[triangle];
    }
};

struct LineMesh : Mesh {
    std::span<const uint32_t> segments;   // vertex pairs
    std::span<const Rgba> colours;        // per vertex, or none: the segment's
    std::span<const Rgba> segmentColours; // per segment; one for all when it holds one
    // Per vertex, or none: on a thin part, towards the side from which lines are seen, as long as the way from the face
    // that hides them elsewhere. Zero: they are seen from all.
    std::span<const Vec3f> normals;
};

struct PointMesh : Mesh {
    std::span<const Rgba> colours; // per point; one for all when it holds one
    std::span<const float> sizes;  // pixels per point; none: SurfaceStyle::pointSize
};

// Stands for the axis triad as an object; its parts are the instances 1 to 7: the axes, their opposites, the ball.
constexpr int triadObjectId = -101;

// How a mesh is drawn.
struct SurfaceStyle {
    enum Culling { noCulling = 0, backFaces = 1, frontFaces = 2 };
    enum PolygonMode { fill = 0, line = 1, point = 2 };

    int objectId = -1; // the graphic object, for picking
    int instance = -1; // its copy or symbol, -1 for the only one
    int part = 0;      // of the model that a surface belongs to, such as a flow or a solid; 0 for none
    bool pickable = true;
    bool lit = false;
    bool specular = false;
    // Alpha counts. Whoever can't sort what lies behind one another draws the back faces first.
    bool transparent = false;
    // The faces come from the back to the front, as the slices of a volume do: mixing them in their order is right.
    bool fromBehind = false;
    // For how many times its own thickness a slice stands: the more, the more aslant it is seen.
    float thickness = 1;
    Culling culling = noCulling;
    PolygonMode polygonMode = fill;
    // How far faces step back so that lines on them are seen: 0 not at all, 1 under contours, 2 under everything.
    float polygonOffset = 0;
    float pointSize = 5; // pixels of a picture at scale 1, as the line width
    float lineWidth = 1;
    bool hasFaces = false;           // lines belong to a surface that is drawn too
    bool isSymbol = false;           // a closed body whose faces look outwards
    const QImage* texture = nullptr; // multiplied with or laid over the colours, at the mesh's texture coordinates
    bool textureOverlay = false;     // laid over instead of multiplied
    bool textureReflects = false;    // the coordinates follow from the normals, as in a mirror
    bool textureRepeats = false;

    // Of a slice with this opacity, all that it stands for.
    uint8_t opacityOf(uint8_t alpha) const {
        return thickness == 1
                   ? alpha
                   : static_cast<uint8_t>(255.5f - 255 * std::pow(1 - static_cast<float>(alpha) / 255, thickness));
    }
};
