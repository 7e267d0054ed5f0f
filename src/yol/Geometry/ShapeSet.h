#pragma once

#include "yol/Geometry/RaggedArray.h"
#include "yol/Geometry/Shape.h"

#include <memory>

namespace yol {

class WritableShape;

// Many elements or faces of one type, as one flat list of vertex numbers: no object exists per element.
//
//     auto set = std::make_unique<ShapeSet>(ShapeType::Triangle, 2);
//     (*set)[0].setVertex(1, 17);
//     for (size_t i = 0; i < set->size(); ++i) { const Shape face = (*set)[i]; ... }
//
// Hot loops read vertices() with a step of getNumVertices().
class ShapeSet {
  public:
    ShapeSet(ShapeType type, size_t count);

    // Nodes of each shape of a type; -1 for Polygon and Polyhedron.
    static int getNumVertices(ShapeType type);

    size_t size() const { return size_; }
    ShapeType getType() const { return type_; }
    int getNumVertices() const { return stride_; }
    Shape operator[](size_t i) const { return {*this, i}; }
    WritableShape operator[](size_t i);
    void resize(size_t count); // vertices of new shapes are -1

    // Takes over the list of a file: `stride` numbers a shape, the first vertex being number `base`. Throws data::error
    // with a message for the user when the list doesn't fit or names a vertex that doesn't exist.
    void adopt(std::vector<int>&& connectivity, int stride, int base, size_t vertexCount, const std::string& owner);
    // Throws data::error unless all vertices exist. Called once, before anything relies on a mesh from outside.
    void check(size_t vertexCount, const std::string& owner) const;

    std::span<const int> getVertices(size_t i) const {
        return stride_ > 0 ? std::span(nodes_.data() + i * static_cast<size_t>(stride_), static_cast<size_t>(stride_))
                           : lists_[i];
    }
    const int* vertices() const { return stride_ > 0 ? nodes_.data() : lists_.values().data(); }
    int* vertices() { return stride_ > 0 ? nodes_.data() : lists_.values().data(); }
    size_t getNumVertexEntries() const { return stride_ > 0 ? nodes_.size() : lists_.values().size(); }

    // The number, from 1, of the element that a shape stands for: on a cut, the element that was cut.
    int getNum(size_t i) const { return numbers_.empty() ? static_cast<int>(i) + 1 : numbers_[i]; }
    void setNum(size_t i, int number);
    void setNums(std::vector<int>&& numbers) { numbers_.adopt(std::move(numbers)); } // one for each shape
    int getSetNumber() const { return setNumber_; }
    void setSetNumber(int number) { setNumber_ = number; }
    // Sets that hold edges, and are not drawn as faces.
    bool isAuxiliary() const { return type_ == ShapeType::Edge; }

    std::unique_ptr<ShapeSet> clone() const { return std::make_unique<ShapeSet>(*this); }

  private:
    friend class Shape;
    friend class WritableShape;
    int* vertexData(size_t i) {
        return stride_ > 0 ? nodes_.data() + i * static_cast<size_t>(stride_) : lists_[i].data();
    }

    ShapeType type_;
    int stride_;
    size_t size_ = 0;
    SharedArray<int> nodes_;       // fixed number of nodes: shape after shape
    RaggedArray<int> lists_;       // polygons and polyhedra
    RaggedArray<LocalNode> faces_; // polyhedra: number of faces, end of each face's nodes, nodes of all faces
    SharedArray<int> numbers_;
    int setNumber_ = 0;
};

// A shape of a set that may be changed.
class WritableShape : public Shape {
  public:
    WritableShape(ShapeSet& set, size_t index) : Shape(set, index), writable_(&set) {}

    void setVertex(int local, int vertex) { writable_->vertexData(getIndex())[local] = vertex; }
    // Before their vertices. Polygons and polyhedra take any number, in ascending order of the shapes.
    void setNumVertices(int count);
    // Polyhedra: the faces, then the nodes of each.
    void setNumFaces(int count);
    void setFace(int face, std::span<const int> localNodes);

  private:
    ShapeSet* writable_;
};

inline WritableShape ShapeSet::operator[](size_t i) {
    return {*this, i};
}

} // namespace yol
