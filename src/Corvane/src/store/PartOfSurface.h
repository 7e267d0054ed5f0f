#pragma once

#include "Corvane/src/store/CellsBehindFaces.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/RowsBehindFaces.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <optional>

namespace yol {

// One variable in the elements of a mesh at a timestep.
class MeshField {
  public:
    // As each zone sees it: before a wall that turns with the zone the flow turns aside there. Where zones touch that
    // move differently, it goes on as somebody at rest sees it.
    static inline const std::string velocity = "Velocity", velocityAtRest = "Velocity in Stn Frame";

    // With a phase, its velocity in place of that of all that flows.
    MeshField(const std::string& name, const DomainGeometry& mesh, TROVDIImp& results, int timestep,
              const std::string& phase = "");

    bool isKnown() const { return variable_ != nullptr; }
    // The mesh lies elsewhere at the timestep of the values.
    void follow(TROVDIImp& results, int timestep);
    const TripletYOLVector& getVertices() const { return moved_.empty() ? mesh_.getVertices() : moved_; }
    // Scalars along x. Not a number where there is none. `name`: that of the field, or of the other velocity.
    std::vector<TripletD> at(const std::vector<uint32_t>& elements, const std::string& name) const;
    // The velocity that the zone sees, x y z. Empty when the file has it in the elements, or the other one.
    std::span<const float> getAtVertices() const;

  private:
    Triplet findMiddle(const Shape& element) const;

    const DomainGeometry& mesh_;
    TripletYOLVector moved_; // vertices; none where they lie as in the mesh
    std::string told_;       // which of the two velocities the results have, or the variable itself
    trovdi::DIFieldData atVertices_;
    std::unique_ptr<Variable> variable_;
    std::optional<ElementValues> values_;
    NumberedElements elements_;
};

struct PlacedFace {
    size_t boundary;
    uint32_t element;
    int side;              // of the element
    TripletD middle, area; // outwards

    // False for one without a place.
    bool place(const Shape& ofElement, const TripletYOLVector& vertices);
};

// Some boundaries of one mesh.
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
