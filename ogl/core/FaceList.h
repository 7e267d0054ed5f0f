#pragma once

#include "ogl/core/BigVector.h"
#include "ogl/core/Vector.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Finds the polygons in a list that holds for each its vertex count, then its vertices. The list is only referred to.
class FaceList {
  public:
    FaceList(int numFaces, std::span<const int32_t> entries);

    // Whether the counts add up to the list and every vertex exists.
    bool isValid(size_t numVertices) const;

    size_t size() const { return numFaces_; }
    std::span<const int32_t> operator[](size_t face) const {
        const size_t at = start(face);
        return entries_.subspan(at + 1, static_cast<size_t>(entries_[at]));
    }
    // Where the face's count stands in the list.
    size_t start(size_t face) const { return stride_ > 0 ? face * stride_ : starts_[face]; }
    // The vertex count that all faces share, 0 when they differ.
    size_t uniformSize() const { return stride_ > 0 ? stride_ - 1 : 0; }

  private:
    std::span<const int32_t> entries_;
    size_t numFaces_ = 0;
    size_t stride_ = 0;          // of lists whose faces all have the same size
    std::vector<size_t> starts_; // of the others
    bool consistent_ = false;
};

// For every vertex the faces that use it, in ascending order.
class VertexFaces {
  public:
    VertexFaces(const FaceList&, size_t numVertices);
    std::span<const uint32_t> operator[](size_t vertex) const {
        return std::span(faces_).subspan(starts_[vertex], starts_[vertex + 1] - starts_[vertex]);
    }

  private:
    BigVector<uint32_t> starts_, faces_;
};

// The unit normal of every face; zero for one without area.
BigVector<Vec3f> faceNormals(const FaceList&, std::span<const Vec3f> positions);
