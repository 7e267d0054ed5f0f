#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryTypes.h"

#include <memory>
#include <span>
#include <string>

namespace yol {

class Geometry;
class Variable;
class VorynGeometry;

// What the flow does to the nodes of a structural surface. All is in base units, and undefined at nodes that the
// boundary doesn't reach. What the results lack is a data::invalid.
struct WallLoad {
    const char* name;
    const char* quantityType;
    int components;
    std::unique_ptr<Variable> (*calculate)(VorynGeometry& surface);
    // The mean over the part of each element that lies on the boundary, in the order of the faces.
    std::unique_ptr<Variable> (*calculateOnElements)(VorynGeometry& surface);
};

// "Stress", "Normal Stress", "Shear Stress"; "Wall Heat Transfer Coefficient" and "Wall Adjacent Temperature", which
// follow the reference temperature of EXPORT when it has one; "Heat Flux", positive into the fluid.
std::span<const WallLoad> getWallLoads();

// The same for a variable of the boundary. Null when that hasn't got it.
std::unique_ptr<Variable> averageOnElements(VorynGeometry& surface, const std::string& name);

// The stress on each element, in the order of the faces; undefined where it doesn't lie on the boundary.
TripletYOLVector calculateElementStresses(VorynGeometry& surface);

// The heat that flows through each element into the fluid, for its whole area, in the order of the faces. UNDEFINED
// where it doesn't lie on the boundary, or only on metal without a fluid against it.
std::vector<double> calculateElementHeatFluxes(VorynGeometry& surface);

// Coefficients and temperatures of the fluid that bring each element the heat of its part of the boundary, for the area
// of that part. UNDEFINED where it doesn't lie on the boundary. No coefficient above 0 can bring heat from a colder
// fluid: there they are 0 or less.
struct Convection {
    FloatYOLVectorConcrete coefficients, temperatures;
    FloatYOLVectorConcrete heatFluxes{}; // into the fluid, as they are
};
Convection calculateElementConvection(VorynGeometry& surface);

// What acts on the area of each node. name: "Force", or that of one phase.
std::unique_ptr<Variable> calculateForce(VorynGeometry& surface, const std::string& name);

// The values at the vertices of a part of the boundary, or at the nodes of a structural surface. There a formula is
// that of the boundary, with the normals that the boundary has: elements may look either way. Throws data::invalid
// without values.
FloatYOLVectorConcrete takeFromWall(const std::string& name, Geometry& geometry, VarType type);

// The forces at the vertices of a part of the boundary. "Force" is that of all phases.
TripletYOLVector getFlowForces(Geometry& part, const std::string& name);
// The sum of a value for each area over the vertices that have one.
double integrate(const FloatYOLVector& values, const Geometry& surface);

// At the nodes. Where the results have no more than the cells beside a wall, what the solver was told there.
FloatYOLVectorConcrete takeTemperatures(VorynGeometry& surface, VarType type);

// What flows through a part of the surface's boundary into the fluid.
double getHeatFlow(const VorynGeometry& surface, Geometry& part);

// Tells in the variable objects of a surface what their values stand for under the present settings of EXPORT.
void updateVariableDescriptions(const std::string& surfaceName);

} // namespace yol
