#include "Corvane/src/store/Conductivities.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/SharedNodes.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

Conductivities::Conductivities(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                               const std::string& variable) {
    const std::string conductivity = "ThermalConductivity"; // as CGNS calls it
    using Common = SharedNodes::Common;
    if (!results.getVariableInfoMap().contains(conductivity) ||
        SharedNodes::find(meshes, results, variable, Common::values) ==
            SharedNodes::find(meshes, results, variable, Common::slopes))
        return;
    for (const DomainGeometry* mesh : meshes) {
        const Variable* values = DataStorage::instance()->getVariable(conductivity, mesh->getName());
        atNodes_.push_back(values ? SetValues(*values, VarLocation::Vertex, "All") : SetValues());
    }
}

bool Conductivities::areKnown(std::span<const SharedVertices::Place> places) const {
    return !atNodes_.empty() && std::ranges::all_of(places, [&](const SharedVertices::Place& place) {
        return atNodes_[place.mesh].has(place.vertex) && (*this)[place] > 0;
    });
}

} // namespace yol
