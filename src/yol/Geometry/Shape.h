#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryTypes.h"

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace yol {

class Edge;
class ShapeSet;

using LocalNode = uint16_t; // counts the nodes of one shape from 0

// One element, face or line piece of a ShapeSet: a small value that stays valid as long as the set does. A default one
// is "none" and tests false. Coordinates are always passed in, since the same shapes serve moved copies of a mesh.
//
// Local nodes, faces and edges follow the solver's numbering, so results files are used as they are. A hexahedron
// counts like binary digits, x fastest: nodes 000 100 010 110 001 101 011 111. Faces run around, outward by the
// right-hand rule. A face has one face, itself; its side k joins nodes k and k + 1.
class Shape {
  public:
    Shape() = default;
    Shape(const ShapeSet& set, size_t index) : set_(&set), index_(index) {}

    explicit operator bool() const { return set_ != nullptr; }
    bool operator==(const Shape&) const = default;
    bool operator<(const Shape& o) const { return set_ != o.set_ ? set_ < o.set_ : index_ < o.index_; }
    const ShapeSet* getSet() const { return set_; }
    size_t getIndex() const { return index_; }

    ShapeType getType() const;
    int getNumVertices() const;
    int getVertex(int local) const { return getVertices()[local]; } // its number in the mesh
    const int* getVertices() const;
    int getNumFaces() const;
    std::span<const LocalNode> getFace(int face) const; // local nodes

    // The mean of the vertices; undefined when one of them is.
    Triplet calcCentroid(const TripletYOLVector& vertices) const;
    // Where the value of an element belongs. The above lies elsewhere when sides are tapered, in pyramids, and in
    // polyhedra that have most of their vertices on one side, where they touch smaller ones.
    Triplet calcCentreOfVolume(const TripletYOLVector& vertices) const;
    TripletD findWayToCentreOfVolume(const TripletYOLVector& vertices, const TripletD& from) const; // all are defined
    void calcExtents(const TripletYOLVector& vertices, Triplet& min, Triplet& max) const;
    // Of a face, to unit length. False when it has no area or a vertex is undefined.
    bool getNormal(const TripletYOLVector& vertices, Triplet& normal) const;
    // Points out of the element; its length is the area.
    Triplet getAreaVectorForFace(int face, const TripletYOLVector& vertices) const;
    double volume(const TripletYOLVector& vertices) const; // negative for an inverted element
    // The size of the shape as a length: volume^(1/3), area^(1/2) or length.
    double lengthScale(const TripletYOLVector& vertices) const;

    // The shares of the volume that belong to each local node; they sum to the volume, which is returned.
    double getSectorVolumes(const TripletYOLVector& vertices, std::vector<double>& perVertex) const;

    // The weights with which the vertices make up the point; they sum to 1. A point slightly outside counts as on the
    // border. False when the shape has no size.
    bool constructWeights(const Triplet& point, const TripletYOLVector& vertices, std::vector<float>& weights) const;
    // Whether the point lies in the element, or on the face.
    bool containsPoint(const Triplet& point, const TripletYOLVector& vertices) const;

    // For lines that run over faces. Removes the part of a vector that leaves the face's plane; false without a plane.
    bool projectIntoPlane(Triplet& vector, const TripletYOLVector& vertices) const;
    // Where a point that moves over the face leaves it: side, point and time, the excluded side left out. False when
    // it doesn't.
    bool findExit(const Triplet& entry, const Triplet& velocity, const TripletYOLVector& vertices, const Edge& exclude,
                  Edge& exitEdge, Triplet& exitPoint, double& time) const;

  private:
    const ShapeSet* set_ = nullptr;
    size_t index_ = 0;
};

} // namespace yol
