/*
 * Chooses which vertices of touching meshes share their values, and holds the conductivities that
 * weight the means there. The constructor starts with the nodes that have common values and
 * changes to those that share heat only for a temperature, with conductivities in the results, and
 * if these are known at all the places concerned.
 */
#include "Corvane/src/store/Conductivities.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

Conductivities::Conductivities(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                               const std::string& variable, const WallFilms& films)
    : nodes_(SharedNodes::find(meshes, results, variable, SharedNodes::Common::values)) {
    const std::string conductivity = "ThermalConductivity"; // as CGNS calls it
    const auto findNodes = [&](SharedNodes::Common common) {
        return SharedNodes::find(meshes, results, variable, common, films.getPairs());
    };
    const auto withFluids = findNodes(SharedNodes::Common::heat);
    // On this way out atNodes_ stays empty, so that areKnown says no for any places and nothing
    // gets weighted.
    if (!SharedNodes::isTemperature(variable, results) || !results.getVariableInfoMap().contains(conductivity) ||
        withFluids == findNodes(SharedNodes::Common::slopes))
        return;
    passed_ = UnlikeFlows::find(meshes, results, variable).passed;
    for (const DomainGeometry* mesh : meshes) {
        const Variable* values = DataStorage::instance()->getVariable(conductivity, mesh->getName());
        // A mesh without values gets an empty entry, since place.mesh is the index into this list.
        atNodes_.push_back(values ? SetValues(*values, VarLocation::Vertex, "All") : SetValues());
    }
    // Needs the filled atNodes_. One unknown place is enough to keep the first choice.
    if (areKnown(*withFluids))
        nodes_ = withFluids;
}

bool Conductivities::areKnown(const SharedNodes& nodes) const {
    for (size_t group = 0; group < nodes.size(); ++group)
        if (!areKnown(nodes[group]))
            return false;
    return std::ranges::all_of(nodes.getHanging(), [&](const HangingNode& node) {
        return areKnown(std::array{node.place, SharedVertices::Place{node.neighbour, node.nodes[0]}});
    });
}

bool Conductivities::areKnownBeside(const SharedNodes& alike) const {
    bool areAllKnown = !atNodes_.empty();
    nodes_->forOthersThan(alike, [&](const auto& places, bool) { areAllKnown = areAllKnown && areKnown(places); });
    return areAllKnown;
}

bool Conductivities::areKnown(std::span<const SharedVertices::Place> places) const {
    return !atNodes_.empty() && std::ranges::all_of(places, [&](const SharedVertices::Place& place) {
        // Zero won't do, as findRatio divides by these numbers.
        return atNodes_[place.mesh].has(place.vertex) && (*this)[place] > 0;
    });
}

} // namespace yol
