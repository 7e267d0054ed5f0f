#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/ValueOwners.h"

namespace yol {

// The faces and lines of several surfaces in one domain, as one. Vertices follow part by part; where parts meet, their
// seams stay apart (streamlines over the surface join them by their coordinates).
class SurfaceGroupGeometry : public Geometry {
  public:
    std::unique_ptr<Geometry> newGeometry() const override { return std::make_unique<SurfaceGroupGeometry>(); }

    void addPart(const Geometry& part);
    // Puts the parts' ways to their domains together. To be called after the last part.
    void finish();
    // The values that only the parts have. Where one lacks those of another they are undefined.
    void carryOwnVariables(const std::vector<const Geometry*>& parts);

    const std::vector<std::string>& getPartNames() const { return partNames_; }
    size_t getPartOf(int vertex) const; // position in getPartNames()

    // Faces of a part that follow each other in the group too.
    struct FaceRun {
        size_t part; // position in getPartNames()
        size_t begin, count;
    };
    // All faces of the group in their order: sorted by face set, then by part.
    std::vector<FaceRun> getFaceRuns() const;

  private:
    using WaysOfParts = std::vector<std::unique_ptr<Interpolant>>; // null for a part that has none
    void addFaceValues(const Geometry& part);
    std::unique_ptr<Interpolant> join(const WaysOfParts& ways) const;

    std::vector<std::string> partNames_;
    std::vector<size_t> ends_;      // of the vertices of each part
    std::vector<WaysOfParts> ways_; // the best of all parts, then their second best
    TripletYOLVector lineNormals_;
    std::unique_ptr<ValueOwners> owners_;
    std::vector<std::unique_ptr<Interpolant>> faceValues_; // of those parts that have values on faces
    int numFacesWithValues_ = 0;
    std::vector<int> firstFaces_; // of each part, counted through faceValues_; -1: it has no values
    std::map<std::string, std::vector<FaceRun>> facesOfSets_;
};

} // namespace yol
