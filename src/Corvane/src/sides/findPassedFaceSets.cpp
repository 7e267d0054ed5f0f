/*
 * Sorts the outer face sets of a mesh, and single faces in them, into those that the flow passes
 * and those that are closed. What the results say of a boundary comes first, then whether elements
 * lie beyond its faces, and last the velocity in the cells behind them. Sets that are passed as a
 * whole are then searched for faces that are walls all the same. Costly answers are kept with the
 * mesh, under keys that change with the boundary types or the velocities.
 */
#include "Corvane/src/sides/findPassedFaceSets.h"

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/readInElements.h"
#include "yol/DataInterfaceBase/DIUntoldBoundaries.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <numeric>

namespace yol {

// By the squares of the velocities, which also show a small opening in a large wall. `isCounted` chooses faces.
static bool isPassed(const DomainGeometry& mesh, int faceSet, const std::vector<ElementValues>& velocities,
                     auto isCounted) {
    // A flow that leans 5 degrees towards the faces has 0.0076 of its square across them and
    // passes; one of 4 degrees has 0.0049 and doesn't.
    constexpr double remainder = 0.005; // in the cells behind a wall
    // One velocity that passes is enough, so a single phase can open a set. Without any velocity
    // the set counts as closed.
    return std::ranges::any_of(velocities, [&](const ElementValues& velocity) {
        double through = 0, whole = 0;
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            const TripletD area(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
            const double size = area.length();
            if (!(size > 0) || !velocity.has(face.element) || !isCounted(face))
                return;
            const TripletD speed(velocity[face.element]);
            // The area vector holds the size once too often in its square, so dividing by it
            // leaves the squared normal speed times the area, comparable with the whole below.
            through += std::pow(speed.dot(area), 2) / size;
            whole += speed.dot(speed) * size;
        });
        // Where nothing moves or no face counts, both sums are 0 and the strict comparison says
        // no.
        return through > remainder * whole;
    });
}

// As far as the results tell. Nothing flows between a solid and what lies beside it.
static std::optional<bool> isOpen(const std::string& domain, const trovdi::DIBoundaryInfo& boundary,
                                  const TROVDIImp& results) {
    static const std::map<std::string, bool> ofTypes = {{"WALL", false},    {"SYMMETRY", false}, {"INLET", true},
                                                        {"OUTLET", true},   {"OPEN", true},      {"PERIODIC", true},
                                                        {"INTERFACE", true}};
    const auto mayBeSolid = [&](const std::string& one) { return results.mayBeSolid(one); };
    const std::set<std::string>& beyond = boundary.domainsBeyond;
    // This comes before the type, as an interface with a solid is closed though its type would
    // call it open. Beyond a boundary with several domains one that may carry a flow is enough to
    // leave the question to the type.
    if (!beyond.empty() && (mayBeSolid(domain) || std::ranges::all_of(beyond, mayBeSolid)))
        return false;
    const auto type = ofTypes.find(boundary.type);
    // A type that isn't in the list gives no answer, which differs from a closed one: the callers
    // then look at the faces and the velocity.
    return type == ofTypes.end() ? std::nullopt : std::optional(type->second);
}

// Of the mesh's face sets, by the boundaries to which they belong.
using Openness = std::map<int, std::optional<bool>>;

static const Openness& findOpenness(const DomainGeometry& mesh, TROVDIImp& results) {
    const std::string& domain = mesh.getNameInFile();
    const auto& boundaries = results.getDomainInfoMap().at(domain).boundaries;
    std::vector<std::string> types; // a later timestep may show that something flows through a wall
    for (const std::string& boundary : boundaries)
        types.push_back(results.getBoundaryInfoMap().at(boundary).type);
    return mesh.getKept<LastUsed<std::vector<std::string>, Openness>>().get(types, [&] {
        Openness found;
        // A face set may belong to several boundaries. The first that gives an answer, open or
        // closed, settles it; one without an answer leaves the place free for the next.
        for (const std::string& boundary : boundaries)
            for (const auto& [path, faceSets] : results.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
                for (const int faceSet : faceSets)
                    if (path == domain && !found[faceSet])
                        found[faceSet] = isOpen(domain, results.getBoundaryInfoMap().at(boundary), results);
        return found;
    });
}

// That of all that flows, and of each phase that has its own.
static std::vector<const Variable*> findVelocities(const DomainGeometry& mesh, TROVDIImp& results) {
    // The order matters to the callers: the flows of a joint are added up by position in this
    // list. Names without a vector variable for this mesh are passed over, so the list may be
    // empty.
    std::vector<std::string> names = {"Velocity"};
    for (const std::string& phase : findPhasesThatPass(mesh, results))
        names.push_back(phase + ".Velocity");
    std::vector<const Variable*> velocities;
    for (const std::string& name : names)
        if (const Variable* known = DataStorage::instance()->getVariable(name, mesh.getName());
            known && known->isVector())
            velocities.push_back(known);
    return velocities;
}

static std::vector<ElementValues> findValues(const std::vector<const Variable*>& variables,
                                             const DomainGeometry& mesh) {
    std::vector<ElementValues> values;
    for (const Variable* variable : variables)
        values.emplace_back(*variable, mesh);
    return values;
}

// The face sets of some of a mesh's boundaries.
template <class F>
static std::set<int> findSetsOfBoundaries(const DomainGeometry& mesh, TROVDIImp& results, F isWanted) {
    std::set<int> found;
    // A boundary can have face sets in several domains, and each mesh counts its own from 1.
    // Without comparing the domain, set 2 of another mesh would be taken for set 2 of this one.
    const std::string& domain = mesh.getNameInFile();
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        if (isWanted(results.getBoundaryInfoMap().at(boundary)))
            for (const auto& [path, faceSets] : results.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
                if (path == domain)
                    found.insert(faceSets.begin(), faceSets.end());
    return found;
}

std::set<int> findAllFaceSets(const DomainGeometry& mesh) {
    std::set<int> all;
    for (int faceSet = 1; faceSet <= int(mesh.getDIFaceSetVec().size()); ++faceSet)
        all.insert(faceSet);
    return all;
}

std::set<int> findUnnamedFaceSets(const DomainGeometry& mesh, TROVDIImp& results) {
    // A boundary marked as unknown doesn't name its sets. A set that also belongs to a known one
    // is named nevertheless.
    const std::set<int> named =
        findSetsOfBoundaries(mesh, results, [](const trovdi::DIBoundaryInfo& boundary) { return !boundary.isUnknown; });
    std::set<int> unnamed = findAllFaceSets(mesh);
    std::erase_if(unnamed, [&](int faceSet) {
        // Sets are numbered from 1 but stored from 0, so set 3 is at index 2.
        return mesh.getDIFaceSetVec()[size_t(faceSet) - 1].count == 0 || named.contains(faceSet);
    });
    return unnamed;
}

namespace {

// What lies beyond the outer faces of a mesh, whether the results list a joint there or their places alone tell it.
class BeyondFaces {
  public:
    BeyondFaces(const DomainGeometry& mesh, TROVDIImp& results, SharedNodes::Common common) {
        const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
        // The contacts are asked for by the position of the mesh in this list. A mesh that isn't
        // in it gets the length of the list, and no contacts are looked up.
        own_ = size_t(std::ranges::find(meshes, &mesh) - meshes.begin());
        if (own_ < meshes.size())
            contacts_ = JointFaces::find(meshes, SharedNodes::find(meshes, results, "", common), results);
    }
    const std::shared_ptr<const JointFaces>& getContacts() const { return contacts_; } // null for a mesh that is gone
    std::span<const JointFaces::Contact> getAll() const {
        return contacts_ ? contacts_->getContacts(own_) : std::span<const JointFaces::Contact>();
    }
    bool isAny(const OuterFaces::Face& face) const {
        return contacts_ && !contacts_->getContacts(own_, face.element, face.side).empty();
    }

  private:
    size_t own_;
    std::shared_ptr<const JointFaces> contacts_;
};

} // namespace

// Where the results name no boundary, the flow goes on in the elements beyond, as in those of a listed joint.
static bool goesOn(const DomainGeometry& mesh, int faceSet, const BeyondFaces& flow) {
    // Contacts know an element by its number, while the faces of a set come with the element
    // itself. One face with something beyond it is enough for the whole set.
    const NumberedElements numbered(mesh);
    bool isAny = false;
    forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
        isAny = isAny || flow.isAny({numbered.numberOf(face.element), face.side});
    });
    return isAny;
}

std::set<int> findPassedFaceSets(const DomainGeometry& mesh, std::set<int> faceSets, TROVDIImp& results) {
    const Openness& openness = findOpenness(mesh, results);
    // These are filled only when a set needs them. For a set whose boundary tells the answer no
    // velocity is asked for, and findToldOpenings relies on that.
    std::optional<std::vector<ElementValues>> velocities;
    std::optional<std::set<int>> unnamed;
    std::optional<BeyondFaces> flow;
    std::erase_if(faceSets, [&](int faceSet) {
        // The predicate says what to remove, so an open set gives false and stays.
        if (const auto told = openness.find(faceSet); told != openness.end() && told->second)
            return !*told->second;
        if (!unnamed)
            unnamed = findUnnamedFaceSets(mesh, results);
        // A joint that isn't listed can only be suspected where no known boundary names the set,
        // and only where something may flow. Such a set stays without a look at the velocity; if
        // nothing lies beyond it, the velocity decides.
        if (unnamed->contains(faceSet) && !results.mayBeSolid(mesh.getNameInFile())) {
            if (!flow)
                flow.emplace(mesh, results, SharedNodes::Common::flow);
            if (goesOn(mesh, faceSet, *flow))
                return false;
        }
        if (!velocities)
            velocities = findValues(findVelocities(mesh, results), mesh);
        return !isPassed(mesh, faceSet, *velocities, [](const auto&) { return true; });
    });
    return faceSets;
}

// The same, by their types.
template <class F>
static std::set<int> findFaceSets(const DomainGeometry& mesh, TROVDIImp& results, F isWanted) {
    return findSetsOfBoundaries(mesh, results,
                                [&](const trovdi::DIBoundaryInfo& boundary) { return isWanted(boundary.type); });
}

// These types are open in themselves, yet the flow goes on behind them. So findOpenings takes them
// out, and findOuterFaceSets does so if they are passed.
static bool isJoint(const std::string& type) {
    return type == "PERIODIC" || type == "INTERFACE";
}

std::set<int> findJoints(const DomainGeometry& mesh, TROVDIImp& results) {
    return findFaceSets(mesh, results, isJoint);
}

std::set<int> findPeriodicFaceSets(const DomainGeometry& mesh, TROVDIImp& results) {
    return findFaceSets(mesh, results, [](const std::string& type) { return type == "PERIODIC"; });
}

// Some faces where a flow may end.
class EndsOfFlow {
  public:
    EndsOfFlow(const DomainGeometry& mesh, const std::set<int>& faceSets) : mesh_(mesh) {
        const NumberedElements numbered(mesh);
        // All nodes of the elements are marked, beyond those of the faces, since the next element
        // in a row lies at the opposite side.
        ScratchList<char> areBeside = makeScratchList<char>(mesh.getVertices().size(), 0);
        forFaces(mesh, {faceSets.begin(), faceSets.end()}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            faces_.push_back({face.element, numbered.numberOf(face.element), face.side});
            for (const int node : nodesOf(face.element))
                areBeside[size_t(node)] = 1;
        });
        if (!faces_.empty())
            around_ = ElementsAround(mesh, areBeside);
    }
    const std::vector<EndOfRow>& getFaces() const { return faces_; }

    // Beside a wall it runs along that, and the less of it leads there the nearer it comes. What swirls through an
    // opening may lean as far, but doesn't change.
    bool isWall(const EndOfRow& face, const ElementValues& velocity) const {
        constexpr double slight = 0.1, clearly = 0.75; // the former of the squares: 18 degrees
        // Without a value here, or without a next element that has one, there is nothing to
        // compare, and the face isn't called a wall.
        const EndOfRow next = velocity.has(face.element) ? findNextInRow(face, around_) : EndOfRow();
        if (next.side < 0 || !velocity.has(next.element))
            return false;
        const TripletD area(face.element.getAreaVectorForFace(face.side, mesh_.getVertices())),
            own(velocity[face.element]), before(velocity[next.element]);
        // With speed 1 and 0.3 of it towards the face, the first test holds, as 0.09 is below 0.1.
        // If the element before has 0.5, the limit is 0.375 and the face is a wall; if it has
        // 0.35, the limit is 0.2625 and it isn't. An element at rest meets both tests.
        return std::pow(own.dot(area), 2) <= slight * own.dot(own) * area.dot(area) &&
               std::abs(own.dot(area)) <= clearly * std::abs(before.dot(area));
    }

  private:
    const DomainGeometry& mesh_;
    std::vector<EndOfRow> faces_;
    ElementsAround around_;
};

namespace {

// Some faces of a joint, and what flows through them.
struct PartOfJoint {
    std::vector<OuterFaces::Face> faces;
    double area = 0;
    std::vector<double> flows; // of each velocity

    // Within one velocity what goes in and out cancels, but phases in opposite directions don't:
    // flows of 2 and -2 over an area of 4 give 1. The area must not be 0, which the caller checks
    // first.
    double findSpeed() const {
        const auto add = [](double sum, double flow) { return sum + std::abs(flow); };
        return std::accumulate(flows.begin(), flows.end(), 0., add) / area;
    }
};

} // namespace

static void addWallsInJoint(const DomainGeometry& mesh, int joint, const std::vector<ElementValues>& velocities,
                            const BeyondFaces& beyond, std::vector<OuterFaces::Face>& walls) {
    constexpr double little = 0.25; // of what passes the same area beside them: the elements lie a little off the wall
    const NumberedElements numbered(mesh);
    // Both parts start with a zero for each velocity, as the flows are added by index.
    PartOfJoint open{{}, 0, std::vector<double>(velocities.size())}, alone = open;
    forFaces(mesh, {joint}, [&](const DomainGeometry::ElementFace& face, const auto&) {
        const OuterFaces::Face place{numbered.numberOf(face.element), face.side};
        const TripletD area(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
        PartOfJoint& part = beyond.isAny(place) ? open : alone;
        part.faces.push_back(place);
        // The area counts even where an element has no velocity, so such faces lower the mean
        // speed of their part.
        part.area += area.length();
        for (size_t i = 0; i < velocities.size(); ++i)
            if (velocities[i].has(face.element))
                part.flows[i] += TripletD(velocities[i][face.element]).dot(area);
    });
    // Both parts must have an area, or there is nothing to compare. With a speed of 2 through the
    // open part, the faces alone are walls below 0.5. They are judged together: either all of them
    // are added or none.
    if (alone.area > 0 && open.area > 0 && alone.findSpeed() < little * open.findSpeed())
        walls.insert(walls.end(), alone.faces.begin(), alone.faces.end());
}

// Of the faces behind which the flow doesn't go on: all, or those that it runs along.
static void addUnnamedWalls(const DomainGeometry& mesh, int faceSet, const std::vector<ElementValues>& velocities,
                            const BeyondFaces& flow, std::vector<OuterFaces::Face>& walls) {
    const NumberedElements numbered(mesh);
    // Only the faces with nothing beyond them are asked here. Those where the flow goes on would
    // otherwise make the whole set look passed and hide that the rest is closed.
    const bool isAnyPassed = isPassed(mesh, faceSet, velocities, [&](const DomainGeometry::ElementFace& face) {
        return !flow.isAny({numbered.numberOf(face.element), face.side});
    });
    const EndsOfFlow ends(mesh, {faceSet});
    for (const EndOfRow& face : ends.getFaces()) {
        // If the rest is passed, a face is a wall only when every velocity runs along it; one
        // phase that leaves through it keeps it open.
        const auto isWall = [&](const ElementValues& velocity) { return ends.isWall(face, velocity); };
        if (const OuterFaces::Face place{face.number, face.side};
            !flow.isAny(place) && (!isAnyPassed || std::ranges::all_of(velocities, isWall)))
            walls.push_back(place);
    }
}

std::vector<OuterFaces::Face> findWallsAmongPassed(const DomainGeometry& mesh, TROVDIImp& results) {
    // Sets that are closed as a whole are left out here, so they add no faces to the result.
    const std::set<int> joints = findPassedFaceSets(mesh, findJoints(mesh, results), results),
                        unnamed = findPassedFaceSets(mesh, findUnnamedFaceSets(mesh, results), results);
    if (joints.empty() && unnamed.empty())
        return {};
    // The two differ in what counts as lying beyond: for joints the places of the faces, for
    // unnamed sets where the flow goes on.
    const BeyondFaces beyond(mesh, results, SharedNodes::Common::places),
        flow(mesh, results, SharedNodes::Common::flow);
    if (!beyond.getContacts())
        return {};
    const std::vector<const Variable*> velocities = findVelocities(mesh, results);
    // The sets may stay the same while the values change, so the revisions are part of the key and
    // make the walls be found anew.
    std::vector<uint64_t> revisions;
    for (const Variable* velocity : velocities)
        revisions.push_back(velocity->getRevision());
    const auto find = [&] {
        const std::vector<ElementValues> values = findValues(velocities, mesh);
        std::vector<OuterFaces::Face> walls;
        for (const int joint : joints)
            addWallsInJoint(mesh, joint, values, beyond, walls);
        for (const int faceSet : unnamed)
            addUnnamedWalls(mesh, faceSet, values, flow, walls);
        // Joints and unnamed sets are added one after the other, so their faces come mixed. The
        // binary search in findOpeningFaces needs them ascending.
        std::ranges::sort(walls);
        return walls;
    };
    using Key = std::tuple<std::set<int>, std::set<int>, std::shared_ptr<const JointFaces>, std::vector<uint64_t>>;
    return mesh.getKept<LastUsed<Key, std::vector<OuterFaces::Face>>>().get(
        {joints, unnamed, beyond.getContacts(), revisions}, find);
}

// A face that meets several elements beyond has a contact for each. They follow one another, so
// comparing with the last face added is enough to list it once.
std::vector<OuterFaces::Face> findFacesGoingOn(const DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<OuterFaces::Face> faces;
    for (const JointFaces::Contact& contact : BeyondFaces(mesh, results, SharedNodes::Common::flow).getAll())
        if (const OuterFaces::Face face{contact.element, contact.side}; faces.empty() || faces.back() != face)
            faces.push_back(face);
    return faces;
}

std::set<int> findToldOpenings(const DomainGeometry& mesh, TROVDIImp& results) {
    const auto isOpening = [](const std::string& type) {
        return type == "INLET" || type == "OUTLET" || type == "OPEN";
    };
    // The type alone isn't enough: one of these boundaries with only solids beyond is closed, and
    // findOpenings drops it.
    return findOpenings(mesh, findFaceSets(mesh, results, isOpening), results);
}

std::set<int> findOuterFaceSets(const DomainGeometry& mesh, TROVDIImp& results) {
    // Takes the sets of all boundaries, whatever their type. A joint that isn't passed, as one
    // with a solid, stays among them, since the flow ends there.
    std::set<int> outer = findFaceSets(mesh, results, [](const std::string&) { return true; });
    for (const int passed : findPassedFaceSets(mesh, findJoints(mesh, results), results))
        outer.erase(passed);
    return outer;
}

std::set<int> findOpenings(const DomainGeometry& mesh, std::set<int> faceSets, TROVDIImp& results) {
    const std::set<int> joints = findJoints(mesh, results);
    // Joints must go first, as findPassedFaceSets would keep those that are open.
    std::erase_if(faceSets, [&](int faceSet) { return joints.contains(faceSet); });
    return findPassedFaceSets(mesh, std::move(faceSets), results);
}

static std::vector<OuterFaces::Face> listFaces(const DomainGeometry& mesh, const std::set<int>& faceSets) {
    const NumberedElements numbered(mesh);
    std::vector<OuterFaces::Face> faces;
    forFaces(mesh, {faceSets.begin(), faceSets.end()}, [&](const DomainGeometry::ElementFace& face, const auto&) {
        faces.push_back({numbered.numberOf(face.element), face.side});
    });
    std::ranges::sort(faces);
    return faces;
}

std::vector<OuterFaces::Face> findOpeningFaces(const DomainGeometry& mesh, const std::set<int>& faceSets,
                                               TROVDIImp& results) {
    const std::set<int> openings = findOpenings(mesh, faceSets, results);
    std::vector<OuterFaces::Face> faces = listFaces(mesh, openings);
    // Left with the openings that the results don't name. Where there are no openings, the search
    // for unnamed sets is spared.
    std::set<int> unnamed = openings.empty() ? openings : findUnnamedFaceSets(mesh, results);
    std::erase_if(unnamed, [&](int faceSet) { return !openings.contains(faceSet); });
    std::vector<OuterFaces::Face> others = listFaces(mesh, unnamed);
    // Takes the faces found from both lists. The second only shows whether faces of unnamed sets
    // remain; once it is empty, the searches below are skipped. The faces given must be ascending.
    const auto leaveOut = [&](const std::vector<OuterFaces::Face>& found) {
        for (std::vector<OuterFaces::Face>* each : {&faces, &others})
            std::erase_if(*each, [&](const auto& face) { return std::ranges::binary_search(found, face); });
    };
    if (!others.empty())
        leaveOut(findFacesGoingOn(mesh, results));
    if (!others.empty())
        leaveOut(findWallsAmongPassed(mesh, results));
    return faces;
}

std::set<int> findClosedFaceSets(const DomainGeometry& mesh, TROVDIImp& results) {
    return findFaceSets(mesh, results, [](const std::string& type) { return type == "WALL" || type == "SYMMETRY"; });
}

std::set<int> findFaceSetsSeenPassed(const DomainGeometry& mesh, TROVDIImp& results) {
    std::set<int> found;
    // Only results of this kind note which boundaries were seen passed; for others the set is
    // empty.
    if (auto* const untold = dynamic_cast<trovdi::DIUntoldBoundaries*>(&results))
        for (const std::string& boundary : untold->getPassedBoundaries())
            for (const auto& [path, faceSets] : results.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
                if (path == mesh.getNameInFile())
                    found.insert(faceSets.begin(), faceSets.end());
    return found;
}

std::map<std::string, std::map<int, int>> findOtherFaceSets(const std::string& domain, const std::set<int>& faceSets,
                                                            TROVDIImp& results) {
    std::map<std::string, std::map<int, int>> others;
    for (const auto& [path, boundary] : results.getBoundaryGeometryInfoMap(false))
        for (const auto& [ownDomain, ownSets] : boundary.faceSets) {
            // Of several wanted sets in one boundary the first stands for all. If 5 is wanted, and
            // the boundary has 2 and 5 here and 1 and 4 in another domain, both 1 and 4 lead to 5.
            const auto own = std::ranges::find_if(ownSets, [&](int set) { return faceSets.contains(set); });
            if (ownDomain != domain || own == ownSets.end())
                continue;
            // A set of another domain that comes up again in a later boundary keeps its first
            // partner, as emplace doesn't overwrite.
            for (const auto& [otherDomain, otherSets] : boundary.faceSets)
                for (const int other : otherSets)
                    if (otherDomain != domain)
                        others[otherDomain].emplace(other, *own);
        }
    return others;
}

} // namespace yol
