/*
 * Joins the elements around some chosen ones into a single mesh that goes on over joints, and
 * reads variables on it. find() spreads marks over nodes, row by row within each mesh and then
 * across shared nodes into others, copies the elements that touch a marked node, and gives nodes
 * in common a single number. While copying, it notes the mesh and number each element came from.
 * listValues() goes back by these notes and reads the values in the source meshes, so the joined
 * mesh holds only shape and no values.
 */
#include "Corvane/src/sides/ElementsOverJoints.h"

#include "Corvane/src/sides/copyElement.h"
#include "Corvane/src/sides/markNodesOf.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/listValues.h"

#include <map>

namespace yol {

namespace {

using Meshes = std::vector<const DomainGeometry*>;
using Marks = std::map<uint32_t, std::vector<char>>; // of the nodes of some meshes

// Where a mesh touches itself, as at an axis, its own nodes stay apart: no element loses a side.
bool isBetweenMeshes(std::span<const SharedVertices::Place> group) {
    // A group {0, 4}, {0, 9}, {1, 2}, as mesh and node, fails since mesh 0 is there twice; all its
    // nodes then stay unjoined, also that of mesh 1.
    for (size_t i = 0; i < group.size(); ++i)
        for (size_t k = 0; k < i; ++k)
            if (group[i].mesh == group[k].mesh)
                return false;
    return true;
}

// Marks the nodes that others have in common with marked ones.
void goOverJoints(const Meshes& meshes, const std::vector<size_t>& frames, const SharedNodes& shared, uint32_t own,
                  Marks& marks) {
    // Gathered first and marked afterwards: marks set during the loop could be carried on again in
    // the same pass.
    std::vector<SharedVertices::Place> beyond;
    for (const auto& [mesh, ofMesh] : marks)
        for (const int node : shared.getVertices(mesh))
            if (ofMesh[size_t(node)])
                if (const auto group = shared[size_t(shared.findGroup({mesh, uint32_t(node)}))]; isBetweenMeshes(group))
                    std::ranges::copy_if(group, std::back_inserter(beyond), [&](const SharedVertices::Place& place) {
                        return frames[place.mesh] == frames[own];
                    });
    for (const auto& [mesh, node] : beyond) {
        std::vector<char>& ofMesh = marks[mesh];
        // Sizes a mesh reached for the first time, with no node marked; marks that are there
        // already stay.
        ofMesh.resize(meshes[mesh]->getVertices().size());
        ofMesh[node] = 1;
    }
}

} // namespace

std::shared_ptr<const ElementsOverJoints> ElementsOverJoints::find(const Meshes& meshes, uint32_t own,
                                                                   const std::vector<size_t>& frames,
                                                                   const SharedNodes& shared,
                                                                   const std::vector<int>& elements, size_t rows) {
    Marks marks{{own, markNodesOf(elements, *meshes[own])}};
    // Each mesh grows by itself before marks cross the joints, so a mesh just reached starts to
    // grow in the next row. Crossing after the last row still matters, as elements beyond are
    // taken by the nodes marked there.
    for (size_t row = 0; row < rows; ++row) {
        for (auto& [mesh, ofMesh] : marks) {
            const ScratchList<char> more = addNeighbours(*meshes[mesh], ofMesh);
            ofMesh.assign(more.begin(), more.end());
        }
        goOverJoints(meshes, frames, shared, own, marks);
    }
    // Only goOverJoints() adds meshes, so a single entry means that none was reached. With zero
    // rows this is so from the start.
    if (marks.size() == 1)
        return nullptr;

    auto found = std::make_shared<ElementsOverJoints>();
    std::map<ShapeType, std::vector<std::pair<uint32_t, Shape>>> ofTypes; // with their meshes
    // Names of all meshes, also of those not reached, so that the mesh index in a place fits here
    // too.
    for (const DomainGeometry* mesh : meshes)
        found->names_.push_back(mesh->getName());
    for (const auto& [mesh, ofMesh] : marks)
        for (const ShapeSet* set : meshes[mesh]->getElementSets())
            for (size_t i = 0; i < set->size(); ++i)
                if (std::ranges::any_of(set->getVertices(i), [&](int node) { return ofMesh[size_t(node)] != 0; }))
                    ofTypes[set->getType()].emplace_back(mesh, (*set)[i]);
    std::map<uint32_t, NumberedElements> numbered;
    for (const auto& [mesh, ofMesh] : marks)
        numbered.emplace(mesh, *meshes[mesh]);
    std::map<SharedVertices::Place, int> nodes; // by the first place where others share them
    std::vector<float> coordinates;
    int setNumber = 0;
    for (const auto& [type, shapes] : ofTypes) {
        ShapeSet& set = *found->mesh_.addElementSet(setNumber++, type, shapes.size());
        for (size_t i = 0; i < shapes.size(); ++i) {
            const auto& [mesh, element] = shapes[i];
            copyElement(element, set[i], [&](int node) {
                SharedVertices::Place place{mesh, uint32_t(node)};
                const int64_t group = shared.findGroup(place);
                // With a group {0, 4}, {1, 9}, both nodes are looked up as {0, 4} and get one
                // number, which connects the elements on both sides. Nodes without a group keep
                // their own place.
                if (group >= 0 && isBetweenMeshes(shared[size_t(group)]))
                    place = shared[size_t(group)][0];
                // The size before insertion is the new number. Coordinates are added only then, so
                // those of node n start at 3 * n.
                const auto [known, isNew] = nodes.emplace(place, int(nodes.size()));
                for (size_t c = 0; c < 3 && isNew; ++c)
                    coordinates.push_back(meshes[mesh]->getVertices()[size_t(node)][c]);
                return known->second;
            });
            const uint32_t number = numbered.at(mesh).numberOf(element);
            if (mesh == own)
                found->numbers_.emplace(number, uint32_t(found->places_.size()));
            // Has to follow the order in which elements are copied into the sets: an element's
            // number is its index here.
            found->places_.push_back({mesh, int(number)});
        }
    }
    found->mesh_.getVertices().redefine(std::move(coordinates));
    return found;
}

std::vector<float> ElementsOverJoints::listValues(const Variable& variable, VarType type,
                                                  const std::vector<int>& elements) const {
    // For elements from meshes 0, 1, 0, mesh 0 is read once, with positions 0 and 2; a vector at
    // position 2 goes to values 6 to 8.
    std::map<uint32_t, std::pair<std::vector<int>, std::vector<size_t>>> ofMeshes; // elements, and their positions
    for (size_t i = 0; i < elements.size(); ++i) {
        const auto& [mesh, element] = places_[size_t(elements[i])];
        ofMeshes[mesh].first.push_back(element);
        ofMeshes[mesh].second.push_back(i);
    }
    const size_t components = variable.isVector() ? 3 : 1;
    std::vector<float> values(elements.size() * components, UNDEFINED);
    for (const auto& [mesh, there] : ofMeshes) {
        const auto& [numbers, positions] = there;
        const std::string& domain = names_[mesh];
        const Variable* const own = domain == variable.getDomain()
                                        ? &variable
                                        : DataStorage::instance()->getVariable(variable.getName(), domain);
        // Values left out here stay undefined. A scalar of the same name as a vector can't be
        // used, as the copy below counts on equal components.
        if (!own || own->isVector() != variable.isVector())
            continue;
        const std::vector<float> ofMesh = yol::listValues(ElementInterpolant(domain, numbers), *own, type);
        for (size_t i = 0; i < positions.size() && !ofMesh.empty(); ++i)
            std::copy_n(&ofMesh[i * components], components, &values[positions[i] * components]);
    }
    return values;
}

} // namespace yol
