/*
 * Gives a surface vertex values that may differ from those of the mesh nodes, and derives forces
 * from the momentum flow on it. When a variable is made, the base class builds it first; then
 * values from faces, walls, sharp edges or openings may take its place. The names that got such
 * values are kept in own_, which getOwnVariable consults later. With data on the faces own_ isn't
 * used, and the types of the variable decide instead.
 */
#include "Corvane/src/regions/BoundaryGeometry.h"

#include "Corvane/src/sides/BoundaryValues.h"
#include "Corvane/src/sides/SharpEdges.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/TurnedVectors.h"

namespace yol {

void BoundaryGeometry::registerType() {
    GeometryAPI::instance()->registerGeometry("BoundaryGeometry", std::make_unique<BoundaryGeometry>());
}

std::unique_ptr<Geometry> BoundaryGeometry::newGeometry() const {
    return std::make_unique<BoundaryGeometry>();
}

Variable* BoundaryGeometry::makeVariable(const std::string& name, bool isExpression, VarLocation location) {
    Variable* made = Geometry::makeVariable(name, isExpression, location);
    const auto* scalar = dynamic_cast<const ScalarVariable*>(made);
    const bool isPart = scalar && scalar->isComponent(); // its vector has them
    // These stay as the base class made them: a failed variable, a component, values not at
    // vertices and dependent supplementary geometry.
    if (!made || isPart || location != VarLocation::Vertex || isDependentSupplementaryGeom())
        return made;
    if (hasFaceData())
        return takeOwnFaceValues(*this, *made);
    // Wall temperatures mark the variable as own even if no other variable replaces it below; in
    // that case `made` itself is returned.
    const bool isOfWall = takeWallTemperatures(*this, *made);
    const VarType type = made->getGlobalType(); // places, shares of the faces and formulas are right at each vertex
    const bool isOfNodes = type == VarType::Conservative || type == VarType::Hybrid;
    Variable* const own = !isOfNodes                                        ? nullptr
                          : getGeometryInfo()->isGeometryWallBoundary(this) ? takeOwnSideOfEdges(*this, *made)
                                                                            : takeValuesOfOpenings(*this, *made);
    // A variable may be made again under the same name, so a mark from before must be removed when
    // it no longer applies.
    if (isOfWall || own)
        own_.insert(name);
    else
        own_.erase(name);
    return own ? own : made;
}

bool BoundaryGeometry::hasOwnValues() const {
    return hasFaceData() || mayShowWall(*this) || reachesSharpEdge(*this) || mayBeOpening(*this);
}

const Variable* BoundaryGeometry::getOwnVariable(const std::string& name) {
    const Variable* const variable = getVariable(name);
    if (!hasFaceData())
        return own_.contains(name) ? variable : nullptr;
    // With face data a variable counts as own when it has conservative or hybrid values at
    // vertices.
    const std::set<VarType> types = variable ? variable->getAllTypes(VarLocation::Vertex) : std::set<VarType>();
    return types.contains(VarType::Conservative) || types.contains(VarType::Hybrid) ? variable : nullptr;
}

void BoundaryGeometry::addForcesOnBoundary(const std::string& suffix) {
    DataStorage& store = *DataStorage::instance();
    // The empty prefix stands for the whole flow. In a multiphase domain each fluid adds its own,
    // so "Water." leads to "Water.Force".
    std::vector<std::string> prefixes{""};
    if (store.isMultiPhase(getDomain()))
        for (const std::string& fluid : store.getPhases(1, getDomain()))
            prefixes.push_back(fluid + ".");
    std::vector<VarLocation> locations{VarLocation::Vertex};
    if (hasFaceData())
        locations.push_back(VarLocation::Face);
    const std::string flowName = trovdi::getDIFlowName(trovdi::DIFlowType::momentum) + suffix;
    for (const VarLocation location : locations)
        for (const std::string& prefix : prefixes) {
            const auto* flow =
                dynamic_cast<const VectorVariable*>(store.getBoundaryFlow(prefix + flowName, this, location));
            if (!flow)
                continue;
            TripletYOLVector forces = flow->getTripletValues({VarType::Local, location, "All"});
            // Undefined vectors are left alone, so that they can still be recognised as undefined
            // after the sign has changed.
            if (!isSpread(flowName))
                for (Triplet& force : forces) // what flows into the domain pushes back
                    if (!force.isUndefined())
                        force = -force;
            makeSystemVariable(prefix + "Force" + suffix, std::move(forces), location, VarType::Local);
        }
}

} // namespace yol
