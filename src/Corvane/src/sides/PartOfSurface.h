#pragma once

#include "Corvane/src/sides/CellsBehindFaces.h"
#include "Corvane/src/sides/MeshField.h"
#include "Corvane/src/sides/RowsBehindFaces.h"

namespace yol {

// A face on the outside of a mesh, as it lies at one timestep.
struct PlacedFace {
    size_t boundary; // its number among those that are looked at
    uint32_t element;
    int side;              // of the element
    TripletD middle, area; // outwards

    // False for one without a place.
    bool place(const Shape& ofElement, const TripletYOLVector& vertices);
};

// What one mesh has of the boundaries that UntoldBoundaries looks at: their faces, or enough of them, and how the flow
// in the cells behind comes to these.
class PartOfSurface {
  public:
    struct Place { // of a face, among those of several parts
        size_t part, face;
    };
    // `timestep`: at which the mesh lies so. `ends`: of the rows behind the faces.
    PartOfSurface(const DomainGeometry& mesh, size_t number, int timestep, std::vector<PlacedFace> faces,
                  const std::vector<RowsBehindFaces::Face>& ends);

    const DomainGeometry& getMesh() const { return *mesh_; }
    size_t getNumber() const { return number_; } // of the mesh
    const std::vector<PlacedFace>& getFaces() const { return faces_; }
    // As they are while the vertices lie elsewhere.
    std::vector<PlacedFace> placeFaces(const TripletYOLVector& vertices) const;

    MeshField readVelocity(TROVDIImp& results, int timestep, const std::string& phase = "") const;
    struct Values { // of each face: in the cell behind it, and as they go on from the cells to the face
        std::vector<TripletD> inCells, onFaces;
    };
    Values find(const MeshField& field, const std::string& name) const;
    // What passes each face, as the cells behind them balance it; not a number where they don't tell.
    std::vector<double> findFlows(const MeshField& field) const;

  private:
    const DomainGeometry* mesh_;
    size_t number_;
    int timestep_;
    std::vector<PlacedFace> faces_;
    RowsBehindFaces rows_;
    CellsBehindFaces cells_;
    std::vector<uint32_t> elements_; // behind the faces, and then those that tell how their values go on
};

} // namespace yol
