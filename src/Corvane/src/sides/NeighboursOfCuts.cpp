/*
 * Answers what a cut asks about the sides of elements: which values lie there, which element is
 * beyond, and which of two domains is to be shown first. findOuter() and findBeyond() both work on
 * a list of sides and keep its order, by numbering elements through the whole mesh. isShownFirst()
 * compares the fields of two domains where their flows are unlike. They are handed over as
 * callbacks, so registerNeighboursOfCuts() has to run before a cut can use them.
 */
#include "Corvane/src/sides/NeighboursOfCuts.h"

#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/ElementsBesideJoint.h"
#include "Corvane/src/sides/FaceValuesInCut.h"
#include "Corvane/src/sides/findFlowThroughSides.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/SidesOfJoints.h"
#include "Corvane/src/sides/UnlikeFlows.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/ElementsInCut.h"
#include "yol/Utilities/parallelFor.h"

#include <map>
#include <numeric>

namespace yol {

namespace {

using Sides = std::vector<ElementFace>;

// Null for moved copies, which lie in no joint.
const DomainGeometry* findMesh(const std::string& domain) {
    // A domain that is its own master is no copy.
    const bool isCopy =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain) != domain;
    return isCopy ? nullptr : DataStorage::instance()->getDomainGeometry(domain);
}

// Null without results or for a copy. Values on faces are taken where the results have them;
// otherwise each side gets its element and the number of the face set it lies in.
std::shared_ptr<const Interpolant> findOuter(const std::string& domain, const Sides& sides) {
    TROVDIImp* const results = OpenCases::getDI(domain, "");
    const DomainGeometry* const mesh = results ? findMesh(domain) : nullptr;
    if (mesh && hasValuesOnFaces(*results))
        return std::make_shared<const FaceValuesInCut>(*mesh, sides, *results);
    if (!mesh)
        return nullptr;
    const NumberedElements numbered(*mesh);
    const std::vector<const ShapeSet*> sets = mesh->getElementSets();
    std::vector<int> elements;
    std::vector<ElementsBesideBoundary::Place> places;
    // Leads from the number of an element and its side to the place, as the face sets below are
    // gone through in their own order.
    std::map<std::pair<int, int>, size_t> positions;
    for (const auto& [set, element, side] : sides) {
        elements.push_back(int(numbered.numberOf((*sets[set])[element])));
        positions.emplace(std::pair(elements.back(), side), places.size());
        // 0 stands for no face set, as their numbers start at 1.
        places.push_back({side, 0});
    }
    std::vector<int> faceSets(mesh->getDIFaceSetVec().size());
    // Descending, and the partition keeps that order in both groups: of three sets with 2 passed,
    // 3, 2, 1 becomes 3, 1, 2. Each writes over those before it, so a passed set wins over the
    // others, and within a group the lower number does.
    std::iota(faceSets.rbegin(), faceSets.rend(), 1);
    const std::set<int> open = findPassedFaceSets(*mesh, {faceSets.begin(), faceSets.end()}, *results);
    // The last one counts: the flow passes what a wall and a joint both list.
    std::ranges::stable_partition(faceSets, [&](int number) { return !open.contains(number); });
    for (const int number : faceSets)
        forFaces(*mesh, {number}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            const auto known = positions.find({int(numbered.numberOf(face.element)), face.side});
            if (known != positions.end())
                places[known->second].faceSet = number;
        });
    // Has to follow the loop, as it takes back numbers that were given there.
    for (const auto& [element, side] : findWallsAmongPassed(*mesh, *results))
        if (const auto known = positions.find({int(element), side}); known != positions.end())
            places[known->second].faceSet = 0;
    return std::make_shared<const ElementsBesideJoint>(domain, std::move(elements), std::move(places),
                                                       ElementsBesideJoint::Faces::inCut);
}

std::vector<int> findBeyond(const Geometry& mesh, const Sides& sides) {
    const NumberedElements numbered(mesh);
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    std::vector<char> isWanted(mesh.getVertices().size());
    for (const auto& [set, element, side] : sides)
        for (const int node : nodesOf((*sets[set])[element]))
            isWanted[size_t(node)] = 1;
    const ElementsAround around(mesh, isWanted);
    std::vector<int> beyond(sides.size());
    parallelFor(sides.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = (*sets[sides[i].set])[sides[i].element];
            // Qualified, as the function around it has the same name. Each turn writes an entry of
            // its own, so the order in which they run doesn't matter.
            const EndOfRow other = yol::findBeyond({element, numbered.numberOf(element), sides[i].face}, around);
            beyond[i] = other.element ? int(other.number) : -1;
        }
    });
    return beyond;
}

// Of a gas over a liquid or beside a bed, the gas; and the flow outside a bed where that inside is told between the
// grains. Another timestep may tell more, as the first one is often at rest.
bool isShownFirst(const std::string& domain, const std::string& other) {
    if (!findMesh(domain))
        return false;
    TROVDIImp& results = *OpenCases::getShownResults(domain);
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    const auto numberOf = [&](const std::string& path) {
        // A path that isn't found gets the number of meshes, which none of them has.
        return uint32_t(std::ranges::find(meshes, path, &DomainGeometry::getName) - meshes.begin());
    };
    const std::pair both(numberOf(domain), numberOf(other));
    const UnlikeFlows unlike = UnlikeFlows::find(meshes, results, "Velocity");
    // The search needs both lists sorted, and looks for the pair in this order alone.
    if (!std::ranges::binary_search(unlike.withJump, both) && !std::ranges::binary_search(unlike.touching, both))
        return false;
    std::vector<std::string> telling = ConductivityOfDomain::findNames(results);
    // They go in front, as the first variable that jumps decides: density counts where velocity
    // doesn't jump, and a conductivity where neither does.
    telling.insert(telling.begin(), {"Velocity", "Density"});
    SidesOfJoints sides(meshes, results);
    const auto jumps = [&](const std::string& variable) { return sides.jumps(variable, both.first, both.second); };
    const auto variable = std::ranges::find_if(telling, jumps);
    return variable != telling.end() && sides.hasLess(*variable, both.first, both.second);
}

} // namespace

void registerNeighboursOfCuts() {
    // The first two are in the unnamed namespace, so other code reaches them through these
    // pointers alone.
    ElementsInCut::setNeighbours({findOuter, findBeyond, findFlowThroughSides});
    setFirstFlowFinder(isShownFirst);
}

} // namespace yol
