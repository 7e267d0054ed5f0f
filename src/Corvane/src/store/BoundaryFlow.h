#pragma once

#include "yol/DataInterfaceBase/DIMotionInfo.h"
#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/Geometry/Geometry.h"

#include <array>

namespace trovdi {
struct DIFaceSet;
}

namespace yol {

class DomainGeometry;
class TROVDIImp;

// What the solver integrated over the faces of a boundary, brought to its vertices or, for results that lie on faces,
// to its faces.
class BoundaryFlow {
  public:
    BoundaryFlow(Geometry& boundary, DomainGeometry& mesh, TROVDIImp& results);

    // Null when the file has no such flow of this phase. coefficient: -1, or the number of a Fourier part.
    std::unique_ptr<Variable> read(trovdi::DIFlowType type, const std::string& phase, int coefficient = -1);

  private:
    // The points of the boundary that belong to the corners of a face; -1 for none.
    using Places = std::array<int, 4>;
    struct FaceSet {
        const trovdi::DIFaceSet* faces;
        std::vector<Places> places;
    };

    std::vector<int> findFaceSets() const;
    void findPlaces();
    void findVertices(const VertexInterpolant& nodes);
    void findFaces(const FaceToFaceInterpolant& faces);
    std::vector<float> readShares(const std::string& phase) const;
    void add(const FaceSet& set, const trovdi::DIFlowData& flow, const std::vector<float>& shares);

    Geometry& boundary_;
    DomainGeometry& mesh_;
    TROVDIImp& results_;
    const VarLocation location_;
    const size_t size_;
    std::vector<FaceSet> faceSets_;
    bool arePlacesKnown_ = false;
    std::vector<double> sums_; // one or three for each point
};

} // namespace yol
