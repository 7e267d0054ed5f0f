#pragma once

#include "yol/Geometry/Shape.h"

#include <map>
#include <memory>
#include <string>

namespace yol {

class BoxTree;
class Geometry;

// An element or face that was found: the number of its set, its own number there, and itself.
struct shapeIndex {
    int first = -1;
    int second = -1;
    Shape shape;

    bool isValid() const { return first >= 0; }
};

// How to look for points. Tolerances are in percent and unset at first. A search object that is used again remembers
// the last element found, where the next point of a line most likely lies too; give each thread its own.
class GeometrySearchInfo {
  public:
    // How thick the layer is in which points beside a surface still belong to it: percent of the surface's extent, or
    // of its mean face size when negative.
    void setOctreeLayerTolerance(float percent) { layerTolerance_ = percent; }
    float getOctreeLayerTolerance() const { return layerTolerance_; }
    bool isOctreeLayerToleranceValid() const { return isDefined(layerTolerance_); }
    // How far outside a domain a point may lie: percent of the domain's extent.
    void setInterpolationTolerance(float percent) { interpolationTolerance_ = percent; }
    float getInterpolationTolerance() const { return interpolationTolerance_; }
    bool isInterpolationToleranceValid() const { return isDefined(interpolationTolerance_); }

    const shapeIndex& getHint() const { return hint_; }
    void setHint(const shapeIndex& hint) const { hint_ = hint; }

  private:
    float layerTolerance_ = UNDEFINED;
    float interpolationTolerance_ = UNDEFINED;
    mutable shapeIndex hint_;
};

// A thin mesh over a surface, in which points slightly off that surface are found. Its elements carry the face that
// they were made from as interpolation proxy. Made by the geometry's search when it is needed, on the command thread.
class VirtualLayerBase {
  public:
    VirtualLayerBase();
    virtual ~VirtualLayerBase();
    VirtualLayerBase(const VirtualLayerBase&) = delete;
    VirtualLayerBase& operator=(const VirtualLayerBase&) = delete;

    // Whether the search needs a layer other than the present one.
    virtual bool needsVirtualLayerUpdate(const GeometrySearchInfo& info) const = 0;
    // Builds the layer; false when there can't be one for this search.
    virtual bool createVirtualLayer(Geometry& geometry, const GeometrySearchInfo& info) = 0;

    bool hasVirtualLayer() const { return !elementSets_.empty(); }
    void removeVirtualLayer();

    // The element of the layer that holds the point, and its weights there.
    shapeIndex findElement(const Triplet& point, std::vector<float>& weights) const;

  protected:
    TripletYOLVector& getVertices() { return vertices_; }
    std::map<std::string, std::unique_ptr<ShapeSet>>& getElementSetMap() { return elementSets_; }
    float getVLThickness() const { return thickness_; } // the tolerance of the present layer
    void setVLThickness(float tolerance) { thickness_ = tolerance; }

  private:
    TripletYOLVector vertices_;
    std::map<std::string, std::unique_ptr<ShapeSet>> elementSets_;
    float thickness_ = UNDEFINED;
    mutable std::unique_ptr<BoxTree> tree_;
};

} // namespace yol
