#pragma once

#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/ElementValues.h"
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

} // namespace yol
