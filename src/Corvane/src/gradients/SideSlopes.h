#pragma once

#include "Corvane/src/gradients/BentField.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataHandling/SharedArray.h"

#include <tbb/enumerable_thread_specific.h>

#include <functional>
#include <memory_resource>

namespace yol {

// The slopes at the sides of a mesh. What the elements on one side of a node tell is the slope half an element within,
// and nothing where all of their nodes lie on sides. The next nodes inside see the field all around them: how it bends
// there tells how it goes on to the side.
class SideSlopes {
  public:
    enum class Values { atVertices, inElements };
    // Gives the values at some vertices or in some elements, by their numbers; they may be undefined.
    using Reader = std::function<void(std::span<const uint32_t> numbers, std::span<float> values)>;

    struct FaceValue { // in the middle of a face
        uint32_t element;
        TripletD place;
        float value;
        int side; // of the element
    };

    // `joints`: nodes where the mesh goes on in another.
    SideSlopes(const DomainGeometry& mesh, const std::vector<int>& joints, Values values);

    // Takes slopes that hold inside. `onFaces`: values that elements have on sides, by their elements. `isWanted`: the
    // nodes on sides that are asked for, of values at vertices; empty for all.
    void extend(TripletYOLVector& slopes, const DomainGeometry& mesh, const Reader& read,
                const std::vector<FaceValue>& onFaces = {}, std::span<const char> isWanted = {}) const;

  private:
    class Builder; // SideSlopesBuilder.cpp: all that the values don't change
    using Memory = tbb::enumerable_thread_specific<std::pmr::monotonic_buffer_resource>;
    struct List {
        const uint32_t* numbers;
        size_t count;
        const uint32_t* begin() const { return numbers; }
        const uint32_t* end() const { return numbers + count; }
        bool empty() const { return count == 0; }
    };
    struct Next { // a node inside, beside a side
        int node;
        int anchor;    // the nearest one whose slope no side spoils; -1 when there is none
        uint32_t like; // in edges and corners another one, whose anchor it has; else itself
        LayerBend layers;
        float trust;       // less in thin layers that stay bent
        bool isBentWithin; // each element
        bool isCut;        // by a side where its layer ends: how a field goes on along that may be trusted
        List places;       // vertices or elements around it
        List inner;        // vertices around the anchor that don't lie on sides
        List beyond;       // elements behind the anchor
    };
    struct Side {
        int node;
        List nexts;  // the nearest
        List beside; // for a node whose elements have all their nodes on sides: others on the side
    };
    struct Field {
        BentField aroundNext;
        double trust = 0;      // in how it goes on
        double trustAlong = 0; // within a layer
        double bendInside = 1; // as a part of that here, a layer farther inside
    };

    Field findField(const Next& next, BentField field, const TripletYOLVector& slopes, const TripletYOLVector& vertices,
                    std::span<const ValueAt> beyond) const;
    std::vector<char> markNexts(std::span<const char> isWanted) const; // that the slopes at these nodes come from
    SharedArray<Field> findFields(const TripletYOLVector& slopes, const DomainGeometry& mesh, const Reader& read,
                                  const std::vector<FaceValue>& onFaces, std::span<const char> isWanted) const;
    double trustIn(const SharedArray<Field>& fields, size_t next, const TripletD& way) const;
    Triplet findSlope(const Side& side, const SharedArray<Field>& fields, const TripletYOLVector& slopes,
                      const TripletYOLVector& vertices) const;

    Values values_;
    SharedArray<Next> nexts_; // both by their nodes
    SharedArray<Side> sides_;
    Memory memory_; // of the lists
};

} // namespace yol
