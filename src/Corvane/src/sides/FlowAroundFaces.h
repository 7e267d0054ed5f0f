#pragma once

#include "Corvane/src/sides/PartOfSurface.h"

#include <map>

namespace yol {

class RigidMotion;
struct WayOut;

// The flow at one timestep around faces on the surfaces of meshes. It tells what lies behind these, seen from the flow:
// UntoldBoundaries asks where it seems to pass a boundary without a type.
class FlowAroundFaces {
  public:
    // `meshes` and `parts` may still grow.
    FlowAroundFaces(const std::vector<const DomainGeometry*>& meshes, const std::vector<PartOfSurface>& parts,
                    TROVDIImp& results, int timestep)
        : meshes_(meshes), parts_(parts), results_(results), timestep_(timestep) {}

    const MeshField* getField(const std::string& name, size_t mesh); // null where it has none
    const std::optional<PartOfSurface::Values>& getValues(const std::string& name, size_t part);

    using Place = PartOfSurface::Place;
    enum class Behind {
        other, // nothing that is known, as at an inlet or outlet
        body,  // one that moves
        fan,
        nextZone, // of the flow, across a gap
        sameFaces // of another domain, in the same place
    };
    Behind lookBehind(const std::vector<Place>& places);

  private:
    struct Pressures { // at both ends of a body, by the dynamic pressure; not a number where the results lack some
        double before, behind;
    };

    // Not a number where there is none.
    TripletD findValue(const std::string& name, size_t mesh, uint32_t element);
    double findSpeed(size_t mesh, uint32_t element, const TripletD& direction);
    TripletD findValueFarFrom(const TripletD& place, const std::string& name);
    std::vector<WayOut> findWaysOut(const std::vector<Place>& places) const;
    Behind lookForWholeBody(const std::vector<Place>& places);
    bool isFan(const std::vector<Place>& places, const RigidMotion& motion);
    bool leadThroughMovingBody(const std::vector<WayOut>& ways);
    bool isFlowFarFrom(const std::vector<WayOut>& ways);
    bool dragsAlong(const std::vector<WayOut>& ways);
    Pressures findPressures(const std::vector<WayOut>& ways);

    const std::vector<const DomainGeometry*>& meshes_;
    const std::vector<PartOfSurface>& parts_;
    TROVDIImp& results_;
    const int timestep_;
    std::map<std::pair<std::string, size_t>, MeshField> fields_;                            // by mesh
    std::map<std::pair<std::string, size_t>, std::optional<PartOfSurface::Values>> values_; // by part
};

} // namespace yol
