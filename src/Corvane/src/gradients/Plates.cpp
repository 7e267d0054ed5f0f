#include "Corvane/src/gradients/Plates.h"

#include "yol/DataInterfaceBase/DIJoints.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <set>

namespace yol {

namespace {

// Marks the nodes of these faces, but for those faces that lie on a joint with all of their nodes. The mesh may lack
// some of the face sets that the results name.
void markNodesOn(const DomainGeometry& mesh, const std::set<int>& faceSets, const std::vector<char>& isOnJoint,
                 std::vector<char>& isOnSide) {
    for (const int number : faceSets) {
        if (size_t(number) > mesh.getDIFaceSetVec().size())
            continue;
        const trovdi::DIFaceSet& faces = mesh.getDIFaceSetVec()[size_t(number) - 1];
        for (size_t i = 0; i < size_t(faces.count); ++i)
            if (const auto [element, side] = mesh.getFace(faces, i); element) {
                const auto nodeOf = [&element](LocalNode node) { return size_t(element.getVertex(node)); };
                const auto nodes = element.getFace(side);
                if (!std::ranges::all_of(nodes, [&](LocalNode node) { return isOnJoint[nodeOf(node)] != 0; }))
                    for (const LocalNode node : nodes)
                        isOnSide[nodeOf(node)] = 1;
            }
    }
}

std::vector<char> findNodesOn(const DomainGeometry& mesh, const std::set<int>& faceSets) {
    std::vector<char> isOnSide(mesh.getVertices().size());
    markNodesOn(mesh, faceSets, std::vector<char>(isOnSide.size()), isOnSide);
    return isOnSide;
}

// The part of the elements that have all their nodes on these face sets or among others. What lies on a joint doesn't
// count, as that tells the slope beyond, but for its rim: blocks of one plate may lie side by side.
double findSingleLayers(const DomainGeometry& mesh, const std::set<int>& faceSets, const std::vector<int>& others,
                        const std::vector<int>& joints) {
    constexpr size_t samples = 4096;
    std::vector<char> isOnSide(mesh.getVertices().size()), isOnJoint = isOnSide;
    for (const int node : others)
        isOnSide[size_t(node)] = 1;
    for (const int node : joints) {
        isOnSide[size_t(node)] = 0;
        isOnJoint[size_t(node)] = 1;
    }
    markNodesOn(mesh, faceSets, isOnJoint, isOnSide);
    size_t count = 0, between = 0;
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); i += set->size() / samples + 1, ++count)
            between += std::ranges::all_of(set->getVertices(i), [&](int node) { return isOnSide[size_t(node)] != 0; });
    return count > 0 ? double(between) / double(count) : 0;
}

constexpr double most = 0.5; // of them make a plate

// By mesh, of the elements of all meshes in its body: a part of that may end in edges alone.
template <class F>
std::vector<double> findSingleLayersOfBodies(const std::vector<DomainGeometry*>& meshes, F mayBePlate,
                                             const std::vector<JointSums>& joints,
                                             const std::vector<uint32_t>& bodies) {
    std::vector<double> single(meshes.size()), all = single; // elements, by body
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (!mayBePlate(i))
            continue;
        std::set<int> faceSets;
        for (size_t number = 1; number <= meshes[i]->getDIFaceSetVec().size(); ++number)
            faceSets.insert(int(number));
        const auto count = double(meshes[i]->getNumElements());
        single[bodies[i]] += count * findSingleLayers(*meshes[i], faceSets, {}, joints[i].nodes);
        all[bodies[i]] += count;
    }
    std::vector<double> ofMeshes(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (all[bodies[i]] > 0)
            ofMeshes[i] = single[bodies[i]] / all[bodies[i]];
    return ofMeshes;
}

// Whether nearly all elements have one of these nodes: a slice has them at its rim alone.
bool liesOn(const DomainGeometry& mesh, const std::vector<int>& nodes) {
    std::vector<char> isOn(mesh.getVertices().size());
    for (const int node : nodes)
        isOn[size_t(node)] = 1;
    size_t count = 0, found = 0;
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); ++i, ++count)
            found += std::ranges::any_of(set->getVertices(i), [&](int node) { return isOn[size_t(node)] != 0; });
    return 10 * found > 9 * count;
}

// Whether some of these nodes lie on none of the face sets. All nodes of a slice lie on its ends.
bool lieBeside(const DomainGeometry& mesh, const std::vector<int>& nodes, const std::set<int>& faceSets) {
    constexpr double few = 0.1; // where a slice is thicker
    const std::vector<char> isOnSide = findNodesOn(mesh, faceSets);
    const auto isBeside = [&](int node) { return isOnSide[size_t(node)] == 0; };
    return double(std::ranges::count_if(nodes, isBeside)) > few * double(nodes.size());
}

// Fluids, and what lies behind a wall, have a temperature of their own where they touch a plate.
void dropWhatIsApart(std::map<std::string, Plate>& plates, const std::vector<DomainGeometry*>& meshes,
                     const trovdi::DIJoints& known) {
    std::map<size_t, std::vector<char>> onWalls;
    const auto isOnWall = [&](size_t mesh, int node) {
        std::vector<char>& nodes = onWalls[mesh];
        if (nodes.empty()) {
            std::set<int> walls;
            for (const auto& [domain, number] : known.walls)
                if (domain == meshes[mesh]->getName())
                    walls.insert(number);
            nodes = findNodesOn(*meshes[mesh], walls);
        }
        return nodes[size_t(node)] != 0;
    };
    const auto isBeyondWall = [&](const TouchedElement& touched) {
        for (size_t i = 0; i < touched.weights.size(); ++i)
            if (touched.weights[i] > 0.01f && !isOnWall(touched.domain, touched.element.getVertex(int(i))))
                return false;
        return true;
    };
    for (auto& [domain, plate] : plates)
        std::erase_if(plate.touched, [&, mesh = plate.mesh](const TouchedElement& touched) {
            return isOnWall(mesh, touched.node) || isBeyondWall(touched) ||
                   !known.solids.contains(meshes[touched.domain]->getName());
        });
}

} // namespace

bool isSingleLayer(const DomainGeometry& mesh, const std::vector<int>& nodes) {
    return findSingleLayers(mesh, {}, nodes, {}) > most;
}

Plates findPlates(const std::vector<DomainGeometry*>& meshes, const std::vector<char>& mayBePlates,
                  const std::vector<JointSums>& joints, const std::vector<uint32_t>& bodies,
                  const SharedNodes& touching, TROVDIImp& results) {
    constexpr double considerable = 0.1; // of the elements
    const auto isTetrahedral = [](const ShapeSet* set) { return set->getType() == ShapeType::Tetrahedron; };
    const trovdi::DIJoints known = results.getJoints(); // may read the file
    Plates found;
    std::map<std::string, Plate>& plates = found.byName;
    const auto mayBePlate = [&](size_t i) { return mayBePlates[i] && known.solids.contains(meshes[i]->getName()); };
    const std::vector<double> single = findSingleLayersOfBodies(meshes, mayBePlate, joints, bodies);
    for (size_t i = 0; i < meshes.size(); ++i)
        if (!mayBePlate(i))
            continue;
        else if (single[i] > most)
            plates.emplace(meshes[i]->getName(), Plate{i, {}});
        else if (single[i] > considerable && std::ranges::none_of(meshes[i]->getElementSets(), isTetrahedral))
            found.thinInParts.push_back(meshes[i]->getName()); // tetrahedra in corners are no thin part
    if (plates.empty())
        return found;
    // A slice of a flow or a plate is a single layer, too, but between planes of symmetry, or faces without a
    // condition or of an unknown kind: there the slope is 0.
    std::map<std::string, std::set<int>> sides, free, untold;
    for (const auto& [domain, number] : known.faceSets)
        free[domain].insert(number);
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    for (const auto& [path, info] : results.getBoundaryInfoMap())
        if (const auto found = boundaries.find(path); info.type.empty() && !info.isUnknown && found != boundaries.end())
            for (const auto& [domain, numbers] : found->second.faceSets)
                untold[domain].insert(numbers.begin(), numbers.end());
    for (const auto& [domain, number] : known.walls)
        sides[domain].insert(number);
    for (const trovdi::DIJoints::Side& side : known.sides)
        sides[side.domain].insert(side.faceSet);
    for (auto& [domain, plate] : plates)
        plate.touched = findTouchedElements(*meshes[plate.mesh], meshes, touching.getVertices(plate.mesh));
    std::erase_if(plates, [&](const auto& named) {
        const std::string& domain = named.first;
        const Plate& plate = named.second;
        const DomainGeometry& mesh = *meshes[plate.mesh];
        const auto isSingleBetween = [&](const std::set<int>& faceSets, const std::vector<int>& others) {
            return findSingleLayers(mesh, faceSets, others, joints[plate.mesh].nodes) > most;
        };
        std::vector<int> others = touching.getVertices(plate.mesh);
        std::ranges::transform(plate.touched, std::back_inserter(others), &TouchedElement::node);
        if (isSingleBetween(sides[domain], others))
            return false;
        const bool isSlice =
            (!liesOn(mesh, others) && !lieBeside(mesh, others, free[domain]) && isSingleBetween(free[domain], {})) ||
            isSingleBetween(untold[domain], {});
        std::vector<int> ends;
        for (int number = 1; number <= int(mesh.getDIFaceSetVec().size()); ++number)
            if (!sides[domain].contains(number))
                ends.push_back(number);
        sides[domain].merge(free[domain]);
        sides[domain].merge(untold[domain]);
        if (!isSlice && isSingleBetween(sides[domain], others))
            return false;
        found.slices[domain] = std::move(ends);
        return true;
    });
    dropWhatIsApart(plates, meshes, known);
    return found;
}

} // namespace yol
