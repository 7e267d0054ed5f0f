#pragma once

#include <cstdint>
#include <numeric>
#include <span>
#include <vector>

namespace yol {

// The numbers of the faces at each vertex, ascending.
class FacesOfVertices {
  public:
    FacesOfVertices() = default;
    // `forCorners(face, visit)` calls visit(vertex) for the corners of a face.
    template <class ForCorners>
    FacesOfVertices(size_t numVertices, size_t numFaces, ForCorners forCorners) : firsts_(numVertices + 2) {
        for (size_t face = 0; face < numFaces; ++face)
            forCorners(face, [&](size_t vertex) { ++firsts_[vertex + 2]; });
        std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
        faces_.resize(firsts_.back());
        for (size_t face = 0; face < numFaces; ++face)
            forCorners(face, [&](size_t vertex) { faces_[firsts_[vertex + 1]++] = uint32_t(face); });
    }
    std::span<const uint32_t> operator[](size_t vertex) const {
        return std::span(faces_).subspan(firsts_[vertex], firsts_[vertex + 1] - firsts_[vertex]);
    }

  private:
    std::vector<uint32_t> firsts_, faces_; // those of vertex i begin at firsts_[i]
};

} // namespace yol
