#pragma once

#include "yol/Geometry/BorderOnSurface.h"
#include "yol/Geometry/CutLoops.h"
#include "yol/Geometry/NodeSides.h"
#include "yol/Geometry/ShapeSet.h"

namespace yol {

// The faces in which a surface cuts elements, in the order of the elements. Their corners are numbered cut edges: one
// vertex for each edge, numbered by its first use.
class CutFaces {
  public:
    struct Face {
        uint8_t size; // 3 to 6 corners
        int set;
        int element; // in its set
        size_t firstCorner;
    };

    // What is cut at the border of the mesh, found from the elements that have a node near the surface.
    // Those that have all of them there only count when they are asked for: in an even field that may be all elements.
    struct Border {
        bool hasThinElements;
        std::function<std::vector<BorderOnSurface::Part>(const std::vector<BorderOnSurface::Element>& near)> find;
    };
    // Each set comes with its index.
    void find(const std::vector<std::pair<int, const ShapeSet*>>& sets, const TripletYOLVector& vertices,
              const NodeSides& sides, const PlaceOfEdge& placeOf, const Border& border);

    const std::vector<Face>& getFaces() const { return faces_; }
    const std::vector<CutEdge>& getEdges() const { return edges_; } // = vertices
    int getVertex(size_t corner) const { return vertexOfCorner_[corner]; }
    size_t getMemory() const { return slots_.capacity() * sizeof(Slot) + faces_.capacity() * sizeof(Face); }

  private:
    // What one run of elements gives.
    struct Block {
        std::vector<CutEdge> corners;
        std::vector<Face> faces; // corners counted within the block
        std::vector<BorderOnSurface::Element> near;
    };
    // An entry of the table of cut edges. Bytes of 0xff stand for an empty one.
    struct Slot {
        uint64_t edge;
        uint32_t firstCorner;
        int vertex;
    };

    // A run of elements of one set.
    struct Run {
        const ShapeSet* set;
        int index;
        size_t begin, end;
        bool hasThinElements;
    };

    static void addLoop(const BorderOnSurface::Element& element, std::span<const CutEdge> loop, Block& block);
    static void cutElement(const Shape& element, const CutLoops& loops, int set, Block& block);
    template <ShapeType type>
    static void cutFixed(const Run& run, const NodeSides& sides, Block& block);
    static void cutPolyhedra(const Run& run, const TripletYOLVector& vertices, const NodeSides& sides,
                             const PlaceOfEdge& placeOf, Block& block);
    size_t cutBorder(const std::vector<Run>& runs, const Border& border);
    void numberCorners();

    std::vector<Block> blocks_;
    std::vector<Face> faces_;
    std::vector<CutEdge> corners_;
    std::vector<CutEdge> edges_;
    std::vector<int> vertexOfCorner_;
    std::vector<uint32_t> slotOfCorner_;
    std::vector<Slot> slots_;
};

} // namespace yol
