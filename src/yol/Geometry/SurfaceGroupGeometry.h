#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// The faces and lines of several surfaces in one domain, as one. Vertices follow part by part; where parts meet, their
// seams stay apart (streamlines over the surface join them by their coordinates).
class SurfaceGroupGeometry : public Geometry {
  public:
    std::unique_ptr<Geometry> newGeometry() const override { return std::make_unique<SurfaceGroupGeometry>(); }

    void addPart(const Geometry& part);
    // Puts the parts' ways to their domains together. To be called after the last part.
    void finish();

  private:
    std::vector<std::pair<std::unique_ptr<Interpolant>, size_t>> parts_; // and the number of their vertices
    // Where the values of faces come from: by face set, numbers through the faces of all sources.
    std::vector<std::unique_ptr<Interpolant>> faceSources_;
    std::map<std::string, std::vector<int>> sourcesOfFaces_;
};

} // namespace yol
