#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"
#include "yol/Geometry/GeometryTypes.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// What engineers of turbomachines read of a velocity: "Velocity Axial", "Velocity in Stn Frame Flow Angle" ...
struct VelocityComponent {
    enum class Operation {
        projection, // on the first direction
        sum,        // of the parts along both directions
        angle       // from the first direction towards the second
    };

    const char* suffix;
    Operation operation;
    const char* firstDirection;
    const char* secondDirection;
    bool isCylindrical;
    bool isOfStationaryFrame; // also made there, where most components are those of the turning frame
    std::string velocity = {};

    static std::vector<VelocityComponent> getAll(); // of all velocities that have an object
    // Nothing also where that is the name of somebody else's variable.
    static std::optional<VelocityComponent> find(const std::string& name, const std::string& domain);

    std::string getName() const { return velocity + suffix; }
    std::unique_ptr<Variable> makeValues(const std::string& domain) const; // null where the domain lacks the velocity
    // Null where the velocity has no values there. Also on boundary faces.
    std::unique_ptr<Variable> makeInElements(const std::string& domain) const;
    // Nothing for a vector.
    std::optional<OfVelocity> findOfVelocity(const std::string& domain) const;
    // The same on the faces of a geometry on boundaries, which gets it. False for other names and places.
    static bool makeOnFaces(const std::string& name, Geometry& geometry, VarLocation location);
};

} // namespace yol
