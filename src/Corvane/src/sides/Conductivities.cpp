/*
 * Settles at which nodes the meshes share a variable and how the means there are weighted. The
 * constructor starts from the nodes with common values. For a temperature across different
 * materials it then reads conductivities at the nodes, or compares solids by their slopes where
 * the results name none. The wider choice of nodes, which includes fluids, replaces the first only
 * if conductivities are known at all of them.
 */
#include "Corvane/src/sides/Conductivities.h"

#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/RelativeConductivities.h"
#include "Corvane/src/sides/SidesOfJoints.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

// As long as the area around each node that lies in a joint; 0 at others.
static std::vector<Triplet> findNormalsInJoints(const DomainGeometry& mesh, uint32_t number,
                                                const SharedNodes& joints) {
    std::vector<char> isInJoint(mesh.getVertices().size());
    const auto mark = [&](const SharedVertices::Place& place) {
        if (place.mesh == number)
            isInJoint[place.vertex] = 1;
    };
    for (size_t group = 0; group < joints.size(); ++group)
        std::ranges::for_each(joints[group], mark);
    // The neighbour's nodes that go with a hanging one count as well, else the faces there would
    // fail the test below that all of their nodes are marked.
    for (const HangingNode& node : joints.getHanging()) {
        mark(node.place);
        for (const uint32_t beyond : node.nodes)
            mark({node.neighbour, beyond});
    }
    std::vector<Triplet> normals(isInJoint.size());
    const NumberedElements elements(mesh);
    const OuterFaces& faces = OuterFaces::of(mesh);
    for (size_t i = 0; i < faces.size(); ++i) {
        const Shape element = elements[faces[i].element];
        const auto face = element.getFace(faces[i].side);
        // A face that meets the joint with just an edge or a corner would tilt the normal, so all
        // of its nodes must lie in it. Larger faces count for more, as their area vectors are
        // added unscaled.
        if (std::ranges::all_of(face, [&](LocalNode node) { return isInJoint[size_t(element.getVertex(node))] != 0; }))
            for (const LocalNode node : face)
                normals[size_t(element.getVertex(node))] +=
                    element.getAreaVectorForFace(faces[i].side, mesh.getVertices());
    }
    return normals;
}

Conductivities::AtNodes::AtNodes(const DomainGeometry& mesh, uint32_t number, const SharedNodes& joints) {
    const std::array<const Variable*, 3> variables = ConductivityOfDomain::findVariables(mesh.getName());
    if (!variables[0])
        return;
    const auto read = [](const Variable* values) { return SetValues(*values, VarLocation::Vertex, "All"); };
    // The same variable three times means one for all directions, and then no normals are needed.
    if (variables[0] == variables[1] && variables[1] == variables[2]) {
        alike_ = read(variables[0]);
        return;
    }
    const std::array<SetValues, 3> alongAxes{read(variables[0]), read(variables[1]), read(variables[2])};
    for (const Triplet& normal : findNormalsInJoints(mesh, number, joints)) {
        // The entry about to be added has the number of its node, so unknown ones must be added
        // too, as 0.
        const size_t node = acrossJoints_.size();
        const bool isKnown = normal.length() > 0 &&
                             std::ranges::all_of(alongAxes, [&](const SetValues& values) { return values.has(node); });
        acrossJoints_.push_back(
            isKnown ? ConductivityOfDomain::findAcross(
                          Triplet(alongAxes[0][node].x(), alongAxes[1][node].x(), alongAxes[2][node].x()), normal)
                    : 0);
    }
}

// Their conductivities beside each other, as the slopes on both sides of their joints tell them; 0 for fluids, and
// empty where nothing tells them.
static std::vector<double> compareSolids(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                                         const std::string& variable) {
    const auto isSolid = [&](uint32_t mesh) { return results.mayBeSolid(meshes[mesh]->getName()); };
    SidesOfJoints sides(meshes, results);
    RelativeConductivities relative(meshes.size());
    for (const auto& [mesh, other] : sides.listTouching()) {
        if (!isSolid(mesh) || !isSolid(other))
            continue;
        relative.compare(mesh, other); // else one that no row of cells tells would count as told
        // The same heat passes both sides of a joint, so the better conductor has the smaller
        // slope: 2 against 10 speaks for five times the conductivity.
        for (const SidesOfJoints::Slopes& slopes : sides.findSlopes(variable, mesh, other))
            relative.compare(mesh, other, slopes.own * slopes.area, slopes.other * slopes.area);
    }
    std::vector<double> found = relative.find();
    // Multiplies by 0 or 1, which sets all but the solids to 0.
    for (uint32_t mesh = 0; mesh < found.size(); ++mesh)
        found[mesh] *= isSolid(mesh);
    return found;
}

Conductivities::Conductivities(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                               const std::string& variable, const WallFilms& films)
    : nodes_(SharedNodes::find(meshes, results, variable, SharedNodes::Common::values, films.getPairs())) {
    const auto findNodes = [&](SharedNodes::Common common) {
        return SharedNodes::find(meshes, results, variable, common, films.getPairs());
    };
    const auto withFluids = findNodes(SharedNodes::Common::heat);
    // This compares pointers, not contents, and so relies on `find` returning the same object for
    // the same choice. If both are one, there is nothing to weight.
    if (!SharedNodes::isTemperature(variable, results) || withFluids == findNodes(SharedNodes::Common::slopes))
        return;
    // Relative values cover solids only, so the nodes stay those with common values.
    if (ConductivityOfDomain::findNames(results).empty()) {
        relative_ = compareSolids(meshes, results, variable);
        return;
    }
    // findRatio searches these pairs by bisection, so they must be sorted.
    passed_ = UnlikeFlows::find(meshes, results, variable).passed;
    // Each mesh gets an entry, even one without conductivities, because places look theirs up by
    // the number of the mesh.
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        atNodes_.emplace_back(*meshes[mesh], mesh, *withFluids);
    if (areKnown(*withFluids))
        nodes_ = withFluids;
}

bool Conductivities::areKnown(const SharedNodes& nodes) const {
    for (size_t group = 0; group < nodes.size(); ++group)
        if (!areKnown(nodes[group]))
            return false;
    // For a hanging node, the first of the neighbour's nodes speaks for the others.
    return std::ranges::all_of(nodes.getHanging(), [&](const HangingNode& node) {
        return areKnown(std::array{node.place, SharedVertices::Place{node.neighbour, node.nodes[0]}});
    });
}

bool Conductivities::areKnownBeside(const SharedNodes& alike) const {
    // Starting from this instead of true gives false where nothing is known, even if there is no
    // place to visit.
    bool areAllKnown = isAnyKnown();
    nodes_->forOthersThan(alike, [&](const auto& places, bool) { areAllKnown = areAllKnown && areKnown(places); });
    return areAllKnown;
}

bool Conductivities::areKnown(std::span<const SharedVertices::Place> places) const {
    // The order matters: without any values the lookup would read from an empty list.
    return isAnyKnown() &&
           std::ranges::all_of(places, [&](const SharedVertices::Place& place) { return (*this)[place] > 0; });
}

} // namespace yol
