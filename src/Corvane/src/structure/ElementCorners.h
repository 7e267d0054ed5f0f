#pragma once

#include "Corvane/src/structure/ElementAreas.h"
#include "yol/DataHandling/TripletYOLVector.h"

#include <functional>
#include <memory>

namespace yol {

class Geometry;

// What a flow boundary gives to the corners of the elements of a structural surface. Where the boundary has an edge, or
// several parts touch, a node has several values: each element takes those of the faces on its own side, and nothing
// when it lies beside the boundary.
class ElementCorners {
  public:
    // Elements on `metal` rather than on the boundary lie beside that.
    ElementCorners(const Geometry& surface, const std::vector<Geometry*>& boundary,
                   const std::vector<Geometry*>& metal = {});

    // The boundary may have moved: each corner keeps its place on it. False: it has other faces now.
    bool follow(const std::vector<Geometry*>& boundary);
    // Whether the boundary that was followed no longer lies on the surface. It does while it slides along it, as a wall
    // that turns about its own axis.
    bool hasLeft(const Geometry& surface) const;

    // Vectors at the corners of all elements, in the order of the faces, then at the nodes without an element. They
    // stand to an element as they do to the face: pressure is upright on it, though the boundary may be a bit rounder,
    // or have turned since.
    // `getValues` is asked for those at the vertices of each part. There every face has vertices of its own, if the
    // part is a boundary.
    TripletYOLVector map(const std::function<TripletYOLVector(Geometry& part)>& getValues) const;
    const std::vector<int>& getLooseNodes() const { return looseNodes_; }

    // What such vectors add up to over the part of each element that lies on the boundary, for each of its corners.
    // Undefined for elements beside the boundary.
    TripletYOLVector addUp(const std::function<TripletYOLVector(Geometry& part)>& getValues) const;
    // The same for values without a direction, over each element. UNDEFINED where there is none.
    std::vector<double> addUp(const std::function<FloatYOLVectorConcrete(Geometry& part)>& getValues) const;
    // Their means at the nodes, to which each element adds what it has there: of each list that the parts have.
    // UNDEFINED where there is none.
    using Lists = std::vector<FloatYOLVectorConcrete>;
    Lists averageAtNodes(const std::function<Lists(Geometry& part)>& getValues) const;
    const ElementAreas& getAreas() const { return areas_; }

  private:
    void takeParts(const std::vector<Geometry*>& boundary);
    void push(const SurfaceMapping::Search::Match& match, const Triplet& normal);
    TripletD findPlace(size_t corner, const TripletYOLVector& vertices) const;
    template <class List>
    std::vector<List> getFromParts(const std::function<List(Geometry&)>& getValues) const;
    std::vector<char> findMoved() const;
    TripletD moveBack(const TripletD& vector, int part, const std::array<int, 3>& face) const;
    TripletYOLVector map(const std::vector<TripletYOLVector>& ofParts, const std::vector<char>& hasMoved) const;
    FloatYOLVectorConcrete averageAtNodes(const std::vector<Lists>& ofParts, size_t list) const;

    std::vector<uint64_t> revisions_;
    std::vector<Geometry*> parts_;
    std::vector<std::unique_ptr<Geometry>> own_; // those of them that were made here
    struct Places {
        std::string name, domain;
        TripletYOLVector vertices, normals;
    };
    std::vector<Places> places_; // of the parts, when the corners were found
    std::vector<int> looseNodes_;
    std::vector<char> isOnBoundary_;   // of each element
    std::vector<size_t> firstCorners_; // of each element, and the end
    struct Corner {
        int part;                // -1: none
        std::array<int, 3> face; // its first vertices
        Triplet faceNormal, elementNormal;
        size_t end; // of its vertices and their weights
    };
    std::vector<Corner> corners_;
    std::vector<double> cornerAreas_; // of the elements
    std::vector<int> nodes_;          // at these corners
    size_t countOfNodes_;
    std::vector<int> vertices_;
    std::vector<float> weights_;
    ElementAreas areas_;
};

} // namespace yol
