#pragma once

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

    // Each set comes with its index.
    void find(const std::vector<std::pair<int, const ShapeSet*>>& sets, const NodeSides& sides,
              const PlaceOfEdge& placeOf);

    const std::vector<Face>& getFaces() const { return faces_; }
    const std::vector<CutEdge>& getEdges() const { return edges_; } // = vertices
    int getVertex(size_t corner) const { return vertexOfCorner_[corner]; }
    size_t getMemory() const { return slots_.capacity() * sizeof(Slot) + faces_.capacity() * sizeof(Face); }

  private:
    // What one run of elements gives.
    struct Block {
        std::vector<CutEdge> corners;
        std::vector<Face> faces; // corners counted within the block
    };
    // An entry of the table of cut edges. Bytes of 0xff stand for an empty one.
    struct Slot {
        uint64_t edge;
        uint32_t firstCorner;
        int vertex;
    };

    static void cutElement(const Shape& element, const CutLoops& loops, int set, Block& block);
    template <ShapeType type>
    static void cutFixed(const ShapeSet& set, int index, size_t begin, size_t end, const NodeSides& sides,
                         Block& block);
    static void cutPolyhedra(const ShapeSet& set, int index, size_t begin, size_t end, const NodeSides& sides,
                             const PlaceOfEdge& placeOf, Block& block);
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
