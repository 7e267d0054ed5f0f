/*
 * Moves nodes in openings by the change from the elements behind them to the faces of the opening.
 * For each mesh, the faces and the part of a change that each of their corners takes are kept with
 * the mesh; the changes of a variable, times these parts, add up at the nodes. They are then
 * averaged with those of periodic copies and of nodes shared between domains, and are added to the
 * values only after all meshes have theirs.
 */
#include "Corvane/src/sides/goOnToOpenings.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/ElementsBesideBoundary.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/PeriodicNodes.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/valueAt.h"
#include "yol/Geometry/goOnInRow.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <unordered_map>

namespace yol {

namespace {

using Changes = std::unordered_map<int, TripletD>; // of nodes

struct Corner { // of a face
    int node;
    uint32_t face;
    double part; // of the change from the element to the face that the node takes
};

struct Openings { // of a mesh
    // Null where the mesh has no opening face with an area. `Corner::face` is a position in the
    // lists that this is made from.
    std::shared_ptr<const ElementsBesideBoundary> faces;
    std::vector<Corner> corners;
};

// How deep the middles of elements lie on average, each with its weight.
struct Depth {
    double sum = 0, weight = 0;

    // `outwards` needn't have a length of 1: only the ratio of two means at the same node is used,
    // where its length cancels.
    void add(const TripletD& way, const TripletD& outwards, double share) {
        sum += way.dot(outwards) * share;
        weight += share;
    }
    double mean() const { return weight > 0 ? sum / weight : 0; }
};

// Around a node of tetrahedra, others than those behind the faces count, too. Their middles lie deeper. `corners` have
// the areas of their faces, and get their parts.
void findParts(const DomainGeometry& mesh, const std::vector<int>& elements, const std::vector<TripletD>& areas,
               std::vector<Corner>& corners) {
    constexpr double deepest = 4; // beside those behind the faces
    const auto findWay = [&](int node, size_t element) {
        return TripletD(mesh.getVertices()[size_t(node)]) - TripletD(mesh.getElementCenters()[element]);
    };
    std::vector<char> isWanted(mesh.getVertices().size());
    std::unordered_map<int, TripletD> outwards;
    // A node's direction is the sum over all its faces, so it must be complete before depths are
    // measured along it in the next loop.
    for (const Corner& corner : corners) {
        isWanted[size_t(corner.node)] = 1;
        outwards[corner.node] += areas[corner.face];
    }
    std::unordered_map<int, Depth> behindFaces;
    for (const auto& [node, face, area] : corners)
        behindFaces[node].add(findWay(node, size_t(elements[face])), outwards[node], area);
    const ElementsAround around(mesh, isWanted);
    std::unordered_map<int, double> factors;
    for (const auto& [node, behind] : behindFaces) {
        Depth ofAll;
        for (const uint32_t element : around.at(node))
            if (const auto volume = double(mesh.getElementVolumes()[element]); volume > 0)
                ofAll.add(findWay(node, element), outwards[node], 1 / volume);
        // Tells how many times as deep all elements around lie as those behind the faces. The
        // limits keep a change from being turned round or blown up; where those behind the faces
        // don't lie inwards, the ratio means nothing and 1 is taken.
        const double deeper = behind.mean() > 0 ? std::clamp(ofAll.mean() / behind.mean(), 0., deepest) : 1;
        factors[node] = deeper / behind.weight;
    }
    // The parts at a node add up to its ratio: faces with areas of 1 and 3 and a ratio of 1.5 get
    // 0.375 and 1.125.
    for (Corner& corner : corners)
        corner.part *= factors[corner.node];
}

const Openings& findOpenings(const DomainGeometry& mesh, TROVDIImp& results) {
    const std::set<int> faceSets = findToldOpenings(mesh, results);
    // All of this depends on the mesh and its face sets but not on the variable, so the face sets
    // alone are the key.
    return mesh.getKept<LastUsed<std::set<int>, Openings>>().get(faceSets, [&] {
        const NumberedElements numbered(mesh);
        std::vector<int> elements;
        std::vector<TripletD> areas;
        std::vector<ElementsBesideBoundary::Place> places;
        Openings found;
        for (const int faceSet : faceSets)
            forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
                const TripletD area(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
                // Put this way round, it leaves out NaN as well as zero. The areas at each node
                // thus have a positive sum, by which findParts divides.
                if (!(area.length() > 0))
                    return;
                // The size before this face is added is its position, so the corners must come
                // before the element.
                for (const int node : nodes)
                    found.corners.push_back({node, uint32_t(elements.size()), area.length()});
                elements.push_back(int(numbered.numberOf(face.element)));
                areas.push_back(area);
                places.push_back({face.side, faceSet});
            });
        if (elements.empty())
            return found;
        // Reads `elements`, which is moved away right after.
        findParts(mesh, elements, areas, found.corners);
        found.faces =
            std::make_shared<const ElementsBesideBoundary>(mesh.getName(), std::move(elements), std::move(places));
        return found;
    });
}

Changes findChanges(const MeshWithOpenings& domain, TROVDIImp& results) {
    const Variable& variable = *domain.variable;
    const auto& [faces, corners] = findOpenings(*domain.mesh, results);
    const std::shared_ptr<const OpeningNodes> nodes = faces ? faces->findOpeningNodes(variable) : nullptr;
    // Stays empty without opening nodes. The loop below then doesn't run, so `keepsOwn` isn't
    // called with null `nodes`.
    const std::vector<float> toFaces =
        nodes ? faces->findChangesToOpenings(variable, VarType::Conservative) : std::vector<float>();
    const size_t components = variable.isVector() ? 3 : 1;
    Changes changes;
    const auto keepsOwn = [&](int node) {
        const std::optional<size_t> position = nodes->find(node);
        return !position || nodes->tellsOfOthers(*position) || domain.given->contains(node);
    };
    // Changes of 2 and 4 with parts of 0.375 and 1.125 give 0.75 + 4.5 = 5.25, which is 1.5 times
    // their mean by area, 3.5. A face with an undefined change adds nothing.
    for (size_t i = 0; i < corners.size() && !toFaces.empty(); ++i)
        if (const auto& [node, face, part] = corners[i]; !keepsOwn(node))
            if (const TripletD change = valueAt(toFaces, face, components); !std::isnan(change.length()))
                changes[node] += change * part;
    return changes;
}

TripletD* findAt(const SharedNodes::Place& place, std::vector<Changes>& ofMeshes) {
    const auto change = ofMeshes[place.mesh].find(int(place.vertex));
    return change == ofMeshes[place.mesh].end() ? nullptr : &change->second;
}

// Nodes on periodic sides stay like their copies.
void shareWithCopies(const PeriodicNodes& nodes, bool isVector, std::vector<Changes>& ofMeshes) {
    // With changes of 2 and 4 at two copies, both get 3. Without this copy the second would meet
    // the new 3 and get 3.5.
    std::vector<Changes> ofOwnSides = ofMeshes; // before these change
    for (size_t i = 0; i < nodes.size(); ++i) {
        TripletD* const own = findAt(nodes[i], ofMeshes);
        double count = 1;
        for (const auto& [node, turn] : nodes.getCopies(i))
            if (const TripletD* other = own ? findAt(node, ofOwnSides) : nullptr) {
                *own += isVector ? TripletD(nodes.getTurns()[turn].value(Triplet(*other))) : *other;
                ++count;
            }
        if (own)
            *own = *own / count;
    }
}

// Nodes that the domains share stay alike.
void shareChanges(const SharedNodes& shared, std::vector<Changes>& ofMeshes) {
    // A plain mean of the places that have a change; the others don't count and get none.
    for (size_t group = 0; group < shared.size(); ++group) {
        std::vector<TripletD*> ofGroup;
        for (const SharedNodes::Place& place : shared[group])
            if (TripletD* const change = findAt(place, ofMeshes))
                ofGroup.push_back(change);
        TripletD sum;
        for (const TripletD* change : ofGroup)
            sum += *change;
        for (TripletD* change : ofGroup)
            *change = sum / double(ofGroup.size());
    }
}

// Adds to what is there, so the same changes given twice would move the nodes twice. Undefined
// values stay so. For a scalar, keepPossible has its say on the change, given the value and the
// kind of quantity; a vector takes it whole.
void add(const Changes& changes, Variable& variable) {
    const Variable::Description atNodes{VarType::Conservative, VarLocation::Vertex};
    const QuantityKind kind = findQuantityKind(variable.getName(), variable.isVector());
    if (auto* vector = dynamic_cast<VectorVariable*>(&variable)) {
        TripletYOLVector& values = vector->editTripletValues(atNodes);
        for (const auto& [node, change] : changes)
            if (Triplet& value = values[size_t(node)]; !value.hasInvalidComponent())
                value += Triplet(change);
    } else {
        auto& values = static_cast<ScalarVariable&>(variable).editFloatValues(atNodes);
        for (const auto& [node, change] : changes)
            if (float& value = values[size_t(node)]; isDefined(value))
                value += float(keepPossible(double(value), change[0], kind));
    }
}

} // namespace

void goOnToOpenings(const std::vector<MeshWithOpenings>& domains, TROVDIImp& results) {
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    std::vector<Changes> changes(meshes.size());
    // Compares pointers, not names. A mesh that isn't found gives the size of the list, and both
    // loops pass over it.
    const auto numberOf = [&](const MeshWithOpenings& domain) {
        return size_t(std::ranges::find(meshes, domain.mesh) - meshes.begin());
    };
    for (const MeshWithOpenings& domain : domains)
        if (const size_t mesh = numberOf(domain); mesh < meshes.size())
            changes[mesh] = findChanges(domain, results);
    // Without domains this holds too, so there is a first one below.
    if (std::ranges::all_of(changes, &Changes::empty))
        return;
    const Variable& variable = *domains[0].variable;
    const std::shared_ptr<const SharedNodes> shared =
        SharedNodes::find(meshes, results, variable.getName(), SharedNodes::Common::values);
    shareWithCopies(*PeriodicNodes::find(meshes, results, shared), variable.isVector(), changes);
    shareChanges(*shared, changes);
    for (const MeshWithOpenings& domain : domains)
        if (const size_t mesh = numberOf(domain); mesh < meshes.size())
            add(changes[mesh], *domain.variable);
}

} // namespace yol
