/*
 * Gives the faces of a joint between domains values that both sides agree on, instead of what the
 * elements of one side tell. `bringToFaces`, `compareFlow` and `findMeetings` go through
 * `withMeshes`, which looks up the open results and their meshes, and make a `Mixture` for one
 * variable of one domain. That collects the contacts with other meshes when it is made, reads both
 * sides in a common frame, carries them out to the joint along rows of elements and mixes them
 * there. Its lists by contact run in parallel, and `faces_` must be filled by its `mix` before
 * walls, films and frames are treated. The ways of the values depend on geometry, so the mesh
 * keeps them for other variables with the same contacts.
 */
#include "Corvane/src/sides/ElementsBesideJoint.h"

#include "Corvane/src/sides/Conductivities.h"
#include "Corvane/src/sides/EndsAtJoint.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/PeriodicNodes.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/SurfaceFaces.h"
#include "Corvane/src/sides/WallFilms.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/listValues.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQCore/GenericZAQObject.h"

#include <bit>
#include <climits>
#include <cmath>
#include <numeric>
#include <ranges>

namespace yol {

// One of those that stand one after the other.
template <class F>
static void change(float* xyz, F makeOther) {
    const Triplet vector(xyz[0], xyz[1], xyz[2]);
    // An undefined vector stays as it is, so callers may pass places without a value unchecked.
    if (vector.isUndefined())
        return;
    const Triplet other = makeOther(vector);
    for (size_t c = 0; c < 3; ++c)
        xyz[c] = other[c];
}

static void convert(const FrameMotion& motion, const Triplet& place, float* xyz) {
    change(xyz, [&](const Triplet& velocity) { return motion.convert(velocity, place); });
}

static bool isSameInCopies(const Variable& variable, const std::vector<const DomainGeometry*>& meshes,
                           TROVDIImp& results, const std::shared_ptr<const SharedNodes>& shared) {
    // Vectors are compared without values at nodes: the loop below ends at once for them, and
    // `atNodes` keeps an empty entry for each mesh. Scalars get an entry only where the mesh has
    // periodic sides and the variable; the others stay empty so that the index remains the number
    // of the mesh.
    const auto periodic = PeriodicNodes::find(meshes, results, shared);
    std::vector<SetValues> atNodes(meshes.size());
    for (size_t i = 0; i < meshes.size() && !variable.isVector(); ++i)
        if (periodic->hasSides(i))
            if (const Variable* values = DataStorage::instance()->getVariable(variable.getName(), meshes[i]->getName()))
                atNodes[i] = SetValues(*values, VarLocation::Vertex, "All");
    return periodic->areSame(variable, atNodes);
}

// The face sets with which each domain touches another one.
using TouchingFaceSets = std::map<std::pair<std::string, std::string>, std::set<int>>;

static const TouchingFaceSets& findTouching(const std::vector<const DomainGeometry*>& meshes,
                                            const TROVDIImp& results) {
    // Kept for this group of meshes and made again when one of their revisions changes. The key is
    // ordered: {A, B} has the face sets of A that touch B, and those of B are under {B, A}.
    // Periodic pairs are left out, since they join a domain to a copy and not to a neighbour.
    auto& known = getKept<LastUsed<std::vector<uint64_t>, TouchingFaceSets>>(meshes);
    return known.get(getRevisions(meshes), [&] {
        TouchingFaceSets sides;
        const trovdi::DIJoints joints = results.getJoints();
        for (const trovdi::DIJoints::Pairs& pairs : joints.pairs)
            if (!pairs.isPeriodic)
                sides[{pairs.domain, pairs.otherDomain}].insert(pairs.faceSet);
        for (const trovdi::DIJoints::Side& side : joints.sides)
            sides[{side.domain, side.otherDomain}].insert(side.faceSet);
        return sides;
    });
}

std::optional<ElementsBesideJoint> ElementsBesideJoint::addFaces(const DomainGeometry& mesh,
                                                                 const std::set<int>& faceSets) const {
    // Face sets count from 1, so set 3 is entry 2 of the vector; numbers outside it add nothing to
    // the count.
    size_t count = 0;
    for (const int faceSet : faceSets)
        if (faceSet > 0 && size_t(faceSet) <= mesh.getDIFaceSetVec().size())
            count += size_t(mesh.getDIFaceSetVec()[size_t(faceSet) - 1].count);
    // A cheap test before the faces are visited: if the sets together have no more faces than the
    // joint, it is taken as whole. With 100 faces here and sets of 100 and 50 the count is 150,
    // and the search goes on.
    if (count <= size())
        return std::nullopt;
    // The own faces stay first and in their order, and new ones follow. `bringToFaces` relies on
    // this when it takes the first values of the larger joint as its own.
    std::vector<int> elements = getElements();
    std::vector<Place> places = getPlaces();
    // A face is known by its element and side, so one that the joint has already, or that comes
    // twice, isn't added again.
    std::set<std::pair<int, int>> faces;
    for (size_t i = 0; i < size(); ++i)
        faces.emplace(elements[i], places[i].side);
    const NumberedElements numbered(mesh);
    for (const int faceSet : faceSets)
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            const int element = int(numbered.numberOf(face.element));
            if (faces.emplace(element, face.side).second) {
                elements.push_back(element);
                places.push_back({face.side, faceSet});
            }
        });
    // Null also when the sets had more faces by count but none that is new. That ends the search:
    // a joint which has been completed with these sets finds nothing more in them.
    if (elements.size() == size())
        return std::nullopt;
    return ElementsBesideJoint(mesh.getName(), std::move(elements), std::move(places), faces_);
}

// Of all that flows, of a phase or a mean over time, and how it differs between two cases, but not what users make of
// one, such as its gradient.
static bool isVelocityOfResults(const std::string& variable) {
    // The mark of a difference goes first, so that the lookup finds the object of the variable
    // itself. Of a name such as "Water.Velocity" the part behind the last dot counts; without a
    // dot `rfind` gives npos, npos + 1 is 0, and the whole name is compared.
    const std::string name = StringUtilities::removeFromEnd(variable, differenceMark);
    const GenericZAQObject* const object = DataStorage::instance()->getVariableObject(name);
    return name.substr(name.rfind('.') + 1).starts_with("Velocity") && !(object && object->isA("user-variable"));
}

// The values of one domain's elements behind a joint, with those beyond it.
class ElementsBesideJoint::Mixture {
  public:
    using Meshes = std::vector<const DomainGeometry*>;
    // Keeps references to the joint, the variable, the results and the list of meshes, so these
    // must outlive the mixture. The contacts are found right here, since the other methods build
    // on `ofMeshes_`.
    Mixture(const ElementsBesideJoint& joint, const Variable& variable, TROVDIImp& results, const Meshes& meshes,
            size_t mesh)
        : joint_(joint), variable_(variable), results_(results), meshes_(meshes), mesh_(mesh),
          films_(WallFilms::find(meshes, variable.getName(), results)), isBetweenFrames_(joint.size()) {
        findBeyond();
    }

    // With which the domain touches those beyond the joint.
    std::set<int> findFaceSets() const {
        // Asks just for the meshes with which this variable has something in common; a neighbour
        // whose contacts were all passed over in `findBeyond` adds no face sets.
        const TouchingFaceSets& sides = findTouching(meshes_, results_);
        std::set<int> faceSets;
        for (const auto& [otherMesh, beyond] : ofMeshes_)
            if (const auto side = sides.find({variable_.getDomain(), meshes_[otherMesh]->getName()});
                side != sides.end())
                faceSets.insert(side->second.begin(), side->second.end());
        return faceSets;
    }

    bool isShared() const { return !ofMeshes_.empty(); } // else the joint is a wall, as beside metal

    // The order matters. The surface comes first, as the mixing shifts its faces and films mark
    // them. Then the values move to the middles of the faces, while they are still in the common
    // frame and neighbours can be compared. Walls within faces are taken off after that, so that
    // their reduction isn't spread to neighbours, and the way back into the frame of the domain is
    // the last step.
    void mix(VarType type, std::vector<float>& values) {
        const DomainGeometry& mesh = *meshes_[mesh_];
        faces_ = joint_.findFaces(mesh, findPassedFaceSets(mesh, joint_.findFaceSets(), results_));
        const AllWays& ways = getWays();
        // The callback keeps the surface in step with the values: `share` is the part of the face
        // that the contact covers times the weight of the far side in its value.
        values = mix(read(type), components_, [&](size_t face, uint32_t otherMesh, size_t i, double share) {
            const auto& [here, beyond] = ways.at(otherMesh);
            SurfaceMeans::Face& own = faces_[face];
            // A contact that isn't moved has its foot in the right place already. Otherwise the
            // far side lies in another passage, and its foot, being a vector, is turned by the
            // same move as its values.
            const float moved = ofMeshes_.at(otherMesh).contacts[i].moved;
            const Triplet foot =
                moved == 0 ? beyond.feet[i]
                           : contacts_->getPassages().getMove(otherMesh, moved).transformDirection(beyond.feet[i]);
            // The mixed value belongs to a place between the feet of both sides. If one contact
            // covers the whole face and the far side counts 0.25, the offset moves by a quarter of
            // the way from the near foot to the far one.
            own.offset += (foot - here.feet[i]) * float(share);
            own.lean = {};
            // Gives faces a part of their own by the mesh beyond and by whether frames meet: mesh
            // 0 gives -1 or -2, mesh 1 gives -3 or -4, mesh 2 gives -5 or -6. If a face touches
            // several meshes, the last one visited decides, which is the one with the highest
            // number.
            own.part = -1 - 2 * int(otherMesh) - isBetweenFrames_[face]; // no face set
        });
        takeWalls(values);
        if (SurfaceMeans::areAnyBeside(faces_))
            SurfaceMeans(faces_, joint_.findCorners(mesh)).moveToMiddles(values, components_);
        leaveOutWalls(values);
        convertBack(values);
    }

    std::vector<char> findShared() const { // of the faces
        // A face counts as shared with a single contact, however small the part it covers.
        std::vector<char> areShared(joint_.size());
        for (const auto& [otherMesh, touching] : ofMeshes_)
            for (const size_t face : touching.places.here.faces)
                areShared[face] = 1;
        return areShared;
    }

    // Where a cut has nothing in common with others, it takes what walls have, and its own elements tell the rest. In
    // still water a joint may look like the bed: there it stays as it was `mixed`.
    void keepForCut(const std::vector<float>& mixed, std::vector<float>& values) const {
        // Needs `faces_` from an earlier `mix`, as the walls of a turning domain are looked up by
        // the middles of their faces. Three cases follow. Faces without contact that the flow
        // passes become undefined, to be filled from openings later. Others without contact keep
        // what `goOnToWalls` has made of them and are listed as walls. Shared ones get back their
        // mixed values.
        const std::vector<char> areShared = findShared();
        const std::set<int> passed = findPassedFaceSets(*meshes_[mesh_], joint_.findFaceSets(), results_);
        std::vector<size_t> walls;
        for (size_t i = 0; i < areShared.size(); ++i)
            if (!areShared[i] && passed.contains(joint_.getPlaces()[i].faceSet))
                std::fill_n(&values[i * components_], components_, UNDEFINED);
            else if (!areShared[i])
                walls.push_back(i);
            else
                std::copy_n(&mixed[i * components_], components_, &values[i * components_]);
        if (variable_.isVector() && isVelocityOfResults(variable_.getName()))
            stopAtWalls(walls, values);
    }

    std::vector<Meeting> findMeetings() const {
        std::vector<Meeting> meetings;
        // Contacts with moved copies are passed over, so a meeting is listed just where both
        // elements lie at the joint as the meshes have them.
        for (const auto& [otherMesh, sides] : read(VarType::Conservative).ofMeshes) {
            const Touching& touching = ofMeshes_.at(otherMesh);
            const EndsAtJoint here = bringOut(sides.here, components_), beyond = bringOut(sides.beyond, components_);
            const std::vector<WayThroughJoint> ways = findWaysThrough(otherMesh, sides, here, beyond);
            for (size_t i = 0; i < touching.contacts.size(); ++i) {
                if (touching.contacts[i].moved != 0)
                    continue;
                const TripletD own = valueAt(here.behind, i, components_),
                               other = valueAt(beyond.behind, i, components_);
                // For one side: its value at the joint, how far that is from the value in the
                // element, and the error of going on. The error is undefined where no further
                // elements tell of it.
                const auto findSide = [&](const EndsAtJoint& ends, const TripletD& behind) {
                    const TripletD end = valueAt(ends.values, i, components_);
                    return Meeting::Side{end, (end - behind).length(), valueAt(ends.errors, i, 1).x()};
                };
                const TripletD change = other - own,
                               value = mixEnds(i, here, beyond, ways[i], components_, kind_).value;
                // Puts the mixed value on the straight line between both elements, as a share from
                // 0 to 1. With 10 here, 20 beyond and 17 mixed it is 7 * 10 / 100 = 0.7; with 23
                // mixed it is cut to 1, which gives 20. Where both elements have the same, the
                // share is 0 and the own value stays.
                const double square = change.dot(change),
                             share = square > 0 ? std::clamp((value - own).dot(change) / square, 0., 1.) : 0;
                meetings.push_back({touching.contacts[i], findSide(here, own), findSide(beyond, other),
                                    own + change * touching.shares[i], own + change * share});
            }
        }
        return meetings;
    }

    // For the mixture of a velocity: see there. The factors are the density and perhaps the volume fraction. They are
    // in common with those that all the mixtures have.
    TripletYOLVector compareFlow(std::vector<Mixture>& factors) {
        // All the quantities must be mixed over the same meshes, or the difference would also show
        // where one of them has no partner. So the velocity first gives up the meshes that a
        // factor lacks, and each factor then gives up those that the velocity lacks.
        for (const Mixture& factor : factors)
            std::erase_if(ofMeshes_, [&](const auto& beyond) { return !factor.ofMeshes_.contains(beyond.first); });
        const Sides velocities = read(VarType::Current);
        // Two results are built side by side: `product` multiplies quantities after each was
        // mixed, `flows` multiplies them in the elements, to be mixed as one. If both sides
        // counted half and nothing changed on the way, velocities 4 and 2 with densities 1 and 3
        // would give a product of 3 * 2 = 6 and a flow of (4 + 6) / 2 = 5, thus -1.
        Sides flows = velocities;
        std::vector<float> product = mix(velocities, 3);
        for (Mixture& factor : factors) {
            std::erase_if(factor.ofMeshes_, [&](const auto& beyond) { return !ofMeshes_.contains(beyond.first); });
            const Sides values = factor.read(VarType::Current);
            multiply(product, factor.mix(values, 1));
            multiply(flows.own, values.own);
            // Reading leaves out a mesh in which the factor has no values. It must go from the
            // flows too, as `at` below throws for a missing key.
            std::erase_if(flows.ofMeshes, [&](const auto& sides) { return !values.ofMeshes.contains(sides.first); });
            for (auto& [otherMesh, sides] : flows.ofMeshes) {
                multiply(sides.here, values.ofMeshes.at(otherMesh).here);
                multiply(sides.beyond, values.ofMeshes.at(otherMesh).beyond);
            }
        }
        const std::vector<float> flow = mix(flows, 3);
        TripletYOLVector more(joint_.size());
        for (size_t i = 0; i < more.size(); ++i)
            for (size_t c = 0; c < 3 && isDefined(flow[3 * i + c]); ++c)
                more[i][c] = flow[3 * i + c] - product[3 * i + c];
        return more;
    }

  private:
    template <class T>
    struct Both { // sides of the joint with another mesh
        T here, beyond;
    };
    // The three lists run in parallel. Elements may come more than once, as a face can have
    // several contacts.
    struct Places { // in one mesh
        std::vector<int> elements;
        std::vector<size_t> faces; // of the joint, for each of them
        std::vector<float> moved;  // from there to the joint: see JointFaces
        void add(uint32_t element, size_t face, float by) {
            elements.push_back(int(element));
            faces.push_back(face);
            moved.push_back(by);
        }
    };
    // Entry i of each list here, and of the places on both sides, is for the same contact. `add`
    // fills all but `besideWalls`, to which the caller must add one entry right after.
    struct Touching {
        std::vector<JointFaces::Contact> contacts;
        Both<Places> places;                           // of the elements
        std::vector<double> shares;                    // of the values beyond, by the ways to the elements
        std::vector<std::optional<float>> besideWalls; // see JointFaces

        // `ratio`: of the conductivities.
        void add(const JointFaces::Contact& contact, size_t face, double ratio) {
            // The nearer side counts more. With ways 1 here and 3 beyond and a ratio of 1, the far
            // value counts 1 / 4; with a ratio of 3 the own way becomes 3, and it counts 3 / 6. If
            // both ways are 0 it counts 0, and the division is avoided.
            const double way = ratio * contact.way, ways = way + contact.otherWay;
            contacts.push_back(contact);
            places.here.add(contact.element, face, 0);
            places.beyond.add(contact.otherElement, face, contact.moved);
            shares.push_back(ways > 0 ? way / ways : 0);
        }
    };
    struct Ways { // by which the values of one mesh come to the contacts
        RowsBehindFaces rows;
        std::vector<Triplet> feet;         // beside the contacts, where they come to it
        std::optional<SurfaceMeans> along; // from whole faces to their parts; none where the faces match
    };
    using AllWays = std::map<uint32_t, Both<Ways>>;
    struct Side { // the values in one mesh
        // Points into what `getWays` keeps on the mesh and isn't owned here, so a side must not be
        // used for longer than that entry is kept.
        const Ways* ways = nullptr;
        QuantityKind kind;
        std::vector<float> behind;                                      // the contacts
        std::array<std::vector<float>, RowsBehindFaces::steps> tellers; // of how they go on
    };
    // `own` has one value for each face of the joint, while the lists of a `Side` have one for
    // each contact. `places.here.faces` leads from a contact to its face.
    struct Sides {
        std::vector<float> own; // behind the faces
        std::map<uint32_t, Both<Side>> ofMeshes;
    };

    std::span<const JointFaces::Contact> getContacts(size_t face) const {
        return contacts_->getContacts(mesh_, uint32_t(joint_.getElements()[face]), joint_.getPlaces()[face].side);
    }

    void findBeyond() {
        // Velocities seen from a moving domain differ across the joint even where the flow goes on
        // evenly, so their counterpart at rest is compared, if there is one. Other variables stand
        // for themselves.
        const std::string atRest = StationaryFrame::findVelocityAtRest(variable_.getName());
        const std::string& shared = atRest.empty() ? variable_.getName() : atRest; // what both sides have in common
        const bool isInOneFrame = StationaryFrame::isSeenFromDomain(shared, meshes_[mesh_]->getName());
        // For a variable without such a counterpart that isn't tied to the frame of its domain,
        // frames make no difference: all meshes get frame 0, and no contact seems to lie between
        // two.
        const std::vector<size_t> frames = atRest.empty() && !isInOneFrame
                                               ? std::vector<size_t>(meshes_.size())
                                               : StationaryFrame::findFrames(meshes_, results_);
        const Conductivities conductivities(meshes_, results_, shared, films_);
        contacts_ = JointFaces::find(meshes_, conductivities.getNodes(), results_);
        const bool isVelocity = variable_.isVector() && isVelocityOfResults(variable_.getName());
        // Beside the passage of another row no wall begins.
        const std::set<int> passed =
            isVelocity ? findPassedFaceSets(*meshes_[mesh_], joint_.findFaceSets(), results_) : std::set<int>();
        // Tells whether the flow passes some face of this joint that has no contact. Then the edge
        // of the other side isn't taken for the beginning of a wall below.
        const bool goesOnAlone = std::ranges::any_of(std::views::iota(size_t{0}, joint_.size()), [&](size_t i) {
            return passed.contains(joint_.getPlaces()[i].faceSet) && getContacts(i).empty();
        });
        std::optional<bool> isSame; // in copies of a flow, once one lies beyond a face
        for (size_t i = 0; i < joint_.size(); ++i) {
            const std::span<const JointFaces::Contact> all = getContacts(i);
            for (const JointFaces::Contact& contact : all) {
                const bool isOtherFrame = frames[mesh_] != frames[contact.otherMesh];
                // Comparing copies costs a search through the periodic nodes, so it waits for the
                // first moved contact and is done once for the whole joint.
                if (contact.moved != 0 && !isSame)
                    isSame = isSameInCopies(variable_, meshes_, results_, conductivities.getNodes());
                // Two kinds of contact have nothing in common: between frames, if the variable is
                // tied to one of them, and with a copy in which the variable differs. They make no
                // entry in `ofMeshes_`, and `isShared` and `findShared` then see the face as a
                // wall.
                if ((isOtherFrame && isInOneFrame) || (contact.moved != 0 && !*isSame))
                    continue;
                // Reached just for velocities that have a counterpart at rest: for others the
                // frames are alike, or the contact was passed over above. So `read` and
                // `convertBack` may count on three components where this is set.
                if (isOtherFrame)
                    isBetweenFrames_[i] = true;
                Touching& touching = ofMeshes_[contact.otherMesh];
                touching.add(
                    contact, i,
                    conductivities.findRatio({uint32_t(mesh_), contact.node}, {contact.otherMesh, contact.otherNode}));
                touching.besideWalls.push_back(isVelocity ? contacts_->findPartBesideWall(contact) : std::nullopt);
                // 1 says that the own side tells the value and that no part of the face is wall;
                // see `mix` and `leaveOutWalls`.
                if (touching.besideWalls.back() && goesOnAlone)
                    touching.besideWalls.back() = 1;
                // Scales the contacts so that together they count for the whole face. Two that
                // cover 0.3 each become 0.5 each. The wall isn't forgotten by this:
                // `leaveOutWalls` takes it off later. Just the copy in `touching` changes, so the
                // sum over `all` stays the same for the next contact.
                if (touching.besideWalls.back().value_or(1) < 1) // these tell all that passes the face
                    touching.contacts.back().part /= std::accumulate(
                        all.begin(), all.end(), 0.f, [](float sum, const auto& each) { return sum + each.part; });
            }
        }
    }

    // Nothing flows through the wall around a door, though the elements behind it tell of what turns aside there. So it
    // is in a domain that turns, as that sees it. The walls of a mesh that moves may push the flow: they have the speed
    // of the elements.
    void stopAtWalls(const std::vector<size_t>& walls, std::vector<float>& velocities) const {
        const DomainGeometry& mesh = *meshes_[mesh_];
        if (results_.hasMovingVertices(mesh.getName()))
            return;
        // A velocity at rest sees the wall of a turning domain move with the speed at the middle
        // of its face. In the frame of the domain itself the wall stands still, which is the zero
        // vector.
        const bool isAtRest = StationaryFrame::isVelocityAtRest(variable_.getName());
        const FrameMotion motion(results_, mesh.getName(), true);
        const std::set<int> passed = findFaceSetsSeenPassed(mesh, results_);
        for (const size_t i : walls) {
            if (passed.contains(joint_.getPlaces()[i].faceSet))
                continue;
            const Triplet ofWall = isAtRest ? motion.at(Triplet(faces_[i].middle)) : Triplet(),
                          area = elements_[uint32_t(joint_.getElements()[i])].getAreaVectorForFace(
                              joint_.getPlaces()[i].side, mesh.getVertices());
            // What remains is the speed of the wall and the flow along it. For an area along x, a
            // wall with (1, 0, 0) and a flow of (3, 4, 0), the difference (2, 4, 0) becomes (0, 4,
            // 0), and the result is (1, 4, 0).
            change(&velocities[3 * i],
                   [&](const Triplet& velocity) { return ofWall + intoPlane(velocity - ofWall, area); });
        }
    }

    // The flow passes a part of those faces within which a wall begins.
    void leaveOutWalls(std::vector<float>& velocities) const {
        // Adds up the wall over the contacts of a face before the velocity changes, so that each
        // face is treated once. For a single contact of part 1 with 0.6 beside the wall, the wall
        // is 0.4, and 0.6 of the flow through the face remains; the flow along it stays as it was.
        // Contacts without an entry, or with 1, add nothing.
        std::map<size_t, float> walls; // parts of the faces
        for (const auto& [otherMesh, touching] : ofMeshes_)
            for (size_t i = 0; i < touching.contacts.size(); ++i)
                if (const float part = touching.besideWalls[i].value_or(1); part < 1)
                    walls[touching.places.here.faces[i]] += (1 - part) * touching.contacts[i].part;
        for (const auto& [face, wall] : walls) {
            const Triplet area = elements_[uint32_t(joint_.getElements()[face])].getAreaVectorForFace(
                joint_.getPlaces()[face].side, meshes_[mesh_]->getVertices());
            change(&velocities[3 * face],
                   [&](const Triplet& velocity) { return velocity + (intoPlane(velocity, area) - velocity) * wall; });
        }
    }

    // Where a film lies between a fluid and metal, both sides show the wall under it.
    void takeWalls(std::vector<float>& values) {
        // The film covers `part` of the face: with 300 mixed, 340 under the film and a part of 0.5
        // the face gets 320. Undefined values stay undefined.
        for (size_t i = 0; i < joint_.size(); ++i)
            if (const auto [temperature, part] =
                    films_.findOnFace(mesh_, uint32_t(joint_.getElements()[i]), joint_.getPlaces()[i].side);
                part > 0 && isDefined(values[i])) {
                values[i] += (temperature - values[i]) * part;
                // The value now belongs to the face as it is, so it has no way left to its middle.
                // This must come before the values are moved along the surface, which reads these
                // entries.
                faces_[i].offset = faces_[i].lean = {};
                faces_[i].part = INT_MIN; // beside others it jumps
            }
    }

    // Between frames both sides have a velocity at rest in common.
    void convertBack(std::vector<float>& values) const {
        // Undoes what `read` did with the opposite flag, but at the middle of the face, since the
        // value has moved there from the centre of the element.
        const FrameMotion motion(results_, variable_.getDomain(), false);
        for (size_t i = 0; i < joint_.size(); ++i)
            if (isBetweenFrames_[i])
                convert(motion, Triplet(faces_[i].middle), &values[3 * i]);
    }

    // As all see them at the joint. Empty when the mesh has none.
    std::vector<float> read(size_t mesh, const Places& places, VarType type) const {
        const std::string& domain = meshes_[mesh]->getName();
        // For the own mesh the given variable itself is read; for others the one with the same
        // name. Where that is missing, or is a scalar here and a vector there, the empty list
        // makes the caller leave out the mesh.
        const Variable* there =
            mesh == mesh_ ? &variable_ : DataStorage::instance()->getVariable(variable_.getName(), domain);
        if (!there || there->isVector() != variable_.isVector())
            return {};
        std::vector<float> values = listValues(ElementInterpolant(domain, places.elements), *there, type);
        const FrameMotion motion(results_, domain, true);
        for (size_t i = 0; variable_.isVector() && i < places.faces.size(); ++i) {
            // The conversion comes before the turn, because the centre is where the element lies
            // in its own mesh. Turned first, the vector would no longer fit that place.
            if (isBetweenFrames_[places.faces[i]])
                convert(motion, meshes_[mesh]->getElementCenters()[size_t(places.elements[i])], &values[3 * i]);
            if (places.moved[i] != 0)
                change(&values[3 * i], [move = contacts_->getPassages().getMove(mesh, places.moved[i])](
                                           const Triplet& vector) { return move.transformDirection(vector); });
        }
        return values;
    }

    Side read(size_t mesh, const Places& places, const Ways& ways, VarType type) const {
        const auto readThose = [&](const ElementWeights& telling) {
            // The elements that tell of contact i are those from `firsts[i]` up to `firsts[i +
            // 1]`. Each takes the face and the move of its contact, so that its vectors are
            // converted and turned in the same way. With firsts {0, 2, 3} and faces {7, 9},
            // resizing gives {7, 7, 9}.
            Places all{telling.elements, {}, {}};
            for (size_t i = 0; i < places.faces.size(); ++i) {
                all.faces.resize(telling.firsts[i + 1], places.faces[i]);
                all.moved.resize(telling.firsts[i + 1], places.moved[i]);
            }
            return read(mesh, all, type);
        };
        Side side{&ways, kind_, read(mesh, places, type), {}};
        std::ranges::transform(ways.rows.getTellers(), side.tellers.begin(), readThose);
        return side;
    }

    Sides read(VarType type) const {
        Places own;
        for (size_t i = 0; i < joint_.size(); ++i)
            own.add(uint32_t(joint_.getElements()[i]), i, 0);
        Sides sides{read(mesh_, own, type), {}};
        for (const auto& [otherMesh, touching] : ofMeshes_) {
            const Both<Ways>& ways = getWays().at(otherMesh);
            // The far side is read first: if it has no such variable the mesh is dropped, and its
            // contacts leave the faces with their own values.
            if (Side beyond = read(otherMesh, touching.places.beyond, ways.beyond, type); !beyond.behind.empty())
                sides.ofMeshes[otherMesh] = {read(mesh_, touching.places.here, ways.here, type), std::move(beyond)};
        }
        return sides;
    }

    // Flows have three numbers for each place and factors one, hence i / 3. An undefined factor
    // makes the flow undefined, and an undefined flow stays so.
    static void multiply(std::vector<float>& flows, const std::vector<float>& factors) {
        for (size_t i = 0; i < flows.size(); ++i)
            if (const float factor = factors[i / 3]; isDefined(flows[i]))
                flows[i] = isDefined(factor) ? flows[i] * factor : UNDEFINED;
    }
    static void multiply(Side& flows, const Side& factors) {
        multiply(flows.behind, factors.behind);
        for (size_t step = 0; step < flows.tellers.size(); ++step)
            multiply(flows.tellers[step], factors.tellers[step]);
    }

    const AllWays& getWays() const {
        // Which contacts count depends on the variable, while `contacts_` is the same object for
        // several. The numbers of contacts by mesh are therefore part of the key.
        std::map<uint32_t, size_t> sizes; // some variables have less in common
        for (const auto& [otherMesh, touching] : ofMeshes_)
            sizes[otherMesh] = touching.contacts.size();
        const DomainGeometry& mesh = *meshes_[mesh_];
        const std::set<int> passed = findPassedFaceSets(mesh, joint_.findFaceSets(), results_);
        constexpr size_t jointsInTurns = 32;
        using Key =
            std::tuple<decltype(joint_.places_), std::shared_ptr<const JointFaces>, decltype(sizes), std::set<int>>;
        // The key holds shared pointers, which compare by address. As it owns them too, an address
        // can't be given to another object while the entry is kept.
        auto& known = mesh.getKept<LastUsed<Key, AllWays, jointsInTurns>>();
        // Faces that were needed for the values of a single timestep have gone.
        known.forget([](const Key& key) { return std::get<0>(key).use_count() == 1; });
        return known.get({joint_.places_, contacts_, sizes, passed}, [&] { return findWays(passed); });
    }

    AllWays findWays(const std::set<int>& passed) const {
        AllWays ways;
        for (const auto& [otherMesh, touching] : ofMeshes_) {
            // Both lists have one arrival for each contact, in the same order, so that the index
            // of a contact holds for the rows and feet too. For a moved contact the place is
            // brought back to where the far element lies in its mesh. The bits of the move serve
            // as the number of the part, which keeps differently moved places from being evened
            // out with each other.
            std::vector<Arrival> here, beyond;
            for (size_t i = 0; i < touching.contacts.size(); ++i) {
                const JointFaces::Contact& contact = touching.contacts[i];
                const bool isPassed = passed.contains(joint_.getPlaces()[touching.places.here.faces[i]].faceSet);
                here.push_back({contact.element, contact.side, contact.place, 0, isPassed});
                beyond.push_back(
                    {contact.otherElement, contact.otherSide,
                     contact.moved == 0
                         ? contact.place
                         : contacts_->getPassages().getMove(otherMesh, contact.moved).reverseVertex(contact.place),
                     std::bit_cast<int>(contact.moved), isPassed});
            }
            ways.emplace(otherMesh, Both<Ways>{findWays(*meshes_[mesh_], here), findWays(*meshes_[otherMesh], beyond)});
        }
        return ways;
    }

    struct Arrival { // of the value behind a face, in a place on it
        uint32_t element;
        int side;
        Triplet place;
        int part; // of the joint: between them vectors are turned
        bool isPassed;
    };
    static Ways findWays(const DomainGeometry& mesh, const std::vector<Arrival>& arrivals) {
        const NumberedElements elements(mesh);
        // Asked for once before the threads start, so that they don't all try to make the centres
        // at the same time.
        mesh.getElementCenters(); // made when first asked for
        std::vector<RowsBehindFaces::Face> ends(arrivals.size());
        std::vector<Triplet> feet(arrivals.size());
        std::vector<SurfaceMeans::Face> faces(arrivals.size());
        parallelFor(arrivals.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const auto& [number, side, place, part, isPassed] = arrivals[i];
                SurfaceMeans::Face& face = faces[i] =
                    makeSurfaceFace(mesh, {elements[number], number, side}, part, isPassed);
                // The rows and the foot need the face as a whole, so they are taken before it is
                // narrowed to the piece around the contact. From then on its middle is the place
                // of the contact, and its offset leads there from the foot.
                ends[i] = findEndAtFace(mesh, number, side, face, isPassed);
                feet[i] = face.offset;
                face.offset = -face.findFoot(TripletD(place));
                face.lean = {};
                face.middle = TripletD(place);
                face.isPiece = true;
            }
        });
        std::optional<SurfaceMeans> along;
        // Without neighbours there is nothing to even out, and `along` stays empty, which
        // `bringAlong` takes as a sign to pass the values on. The corners are those of whole
        // faces, so pieces of one face have the same ones. `faces` is moved from here and must not
        // be used afterwards.
        if (SurfaceMeans::areAnyBeside(faces)) {
            std::vector<SurfaceMeans::Corner> corners;
            for (size_t i = 0; i < arrivals.size(); ++i) {
                const Shape element = elements[arrivals[i].element];
                for (const LocalNode node : element.getFace(arrivals[i].side))
                    corners.push_back({element.getVertex(node), uint32_t(i)});
            }
            along.emplace(std::move(faces), std::move(corners));
        }
        return {RowsBehindFaces(mesh, ends), std::move(feet), std::move(along)};
    }

    static std::vector<float> bringAlong(const std::optional<SurfaceMeans>& along, std::vector<float> values,
                                         size_t components) {
        if (along)
            along->moveToMiddles(values, components);
        return values;
    }

    static EndsAtJoint bringOut(const Side& side, size_t components) {
        const auto& [rows, feet, along] = *side.ways;
        // `behind` has the values brought along the faces to the contacts, and `values` starts as
        // a copy to which the change on the way out is added. Where both are equal, the rows told
        // of no change.
        EndsAtJoint ends{bringAlong(along, side.behind, components), {}, {}, {}};
        ends.values = ends.behind;
        const ElementWeights& next = rows.getTellers()[0];
        ends.errors.resize(next.firsts.size() - 1);
        ends.changes.resize(ends.errors.size());
        parallelFor(ends.errors.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                // The change is found from the values in the elements themselves, not from those
                // brought along, because the rows start at the elements.
                const RowsBehindFaces::Change change =
                    rows.findChange(i, valueAt(side.behind, i, components), side.kind,
                                    [&](size_t step, size_t k) { return valueAt(side.tellers[step], k, components); });
                for (size_t c = 0; c < components; ++c)
                    if (float& value = ends.values[i * components + c]; isDefined(value))
                        value += float(change.further[c]);
                // Without a next element in the row the error can't be known. Undefined keeps that
                // apart from an error of 0.
                const bool isKnown = next.firsts[i] < next.firsts[i + 1] && !std::isnan(change.error);
                ends.errors[i] = isKnown ? float(change.error) : UNDEFINED;
                ends.changes[i] = change.inRow;
            }
        });
        // The errors take the same way along the faces as the values, so that both are for the
        // same place. This waits for the loop, as it needs the errors of neighbours.
        ends.errors = bringAlong(along, std::move(ends.errors), 1);
        return ends;
    }

    // Of the flow that carries the variable, perhaps that of its phase. 0 without one.
    std::vector<float> readVelocities(size_t mesh, const Places& places) const {
        const std::string &domain = meshes_[mesh]->getName(), &name = variable_.getName();
        // For "Water.Temperature" it looks for "Water.Velocity" and then for "Velocity". For a
        // name without a dot both are the same. If neither is a vector in this mesh, the zeros
        // make the passing 0, and the ways alone decide.
        for (const std::string& phase : {name.substr(0, name.rfind('.') + 1), std::string()})
            if (const Variable* velocity = DataStorage::instance()->getVariable(phase + "Velocity", domain);
                velocity && velocity->isVector())
                return listValues(ElementInterpolant(domain, places.elements), *velocity, VarType::Current);
        return std::vector<float>(3 * places.elements.size());
    }

    // Through each contact with a mesh. The flow counts less where both sides don't jump the same way all over the
    // joint: wakes in rows that pass each other meet anyhow.
    std::vector<WayThroughJoint> findWaysThrough(uint32_t otherMesh, const Both<Side>& sides, const EndsAtJoint& here,
                                                 const EndsAtJoint& beyond) const {
        const Touching& touching = ofMeshes_.at(otherMesh);
        std::vector<WayThroughJoint> ways;
        // Starts with no passing flow and the share by the ways, which is also the full answer for
        // vectors and pressures.
        for (const double share : touching.shares)
            ways.push_back({0, share});
        if (variable_.isVector() || variable_.getName().ends_with("Pressure")) // which it doesn't carry
            return ways;
        const std::vector<float> velocities = readVelocities(mesh_, touching.places.here),
                                 velocitiesBeyond = readVelocities(otherMesh, touching.places.beyond);
        double jump = 0, all = 0;
        for (size_t i = 0; i < ways.size(); ++i) {
            const JointFaces::Contact& contact = touching.contacts[i];
            const TripletD area(
                elements_[contact.element].getAreaVectorForFace(contact.side, meshes_[mesh_]->getVertices()));
            TripletD other = valueAt(velocitiesBeyond, i, 3);
            if (contact.moved != 0)
                other = TripletD(
                    contacts_->getPassages().getMove(otherMesh, contact.moved).transformDirection(Triplet(other)));
            const TripletD sum = valueAt(velocities, i, 3) + other;
            // The cosine between the flow of both sides together and the area, from -1 to 1. For a
            // sum of (3, 4, 0) and an area of (2, 0, 0) it is 6 / 10 = 0.6. Where nothing flows it
            // stays 0 and there is no division by zero.
            if (const double most = sum.length() * area.length(); most > 0)
                ways[i].passing = sum.dot(area) / most;
            if (isDefined(here.values[i]) && isDefined(beyond.values[i])) {
                // Weighted by the area of the contact, so that a joint cut into many small pieces
                // tells the same as one with few. Contacts without a value on one of the sides
                // don't count.
                const double change = double(beyond.values[i] - here.values[i]) * area.length() * contact.part;
                jump += change;
                all += std::abs(change);
            }
        }
        // 1 if all contacts jump the same way, up or down, as the even power drops the sign.
        // Changes of 3 and -1 give (2 / 4)^4 = 0.0625, so jumps in both directions soon let the
        // flow count for little. It needs the sums over the whole joint, hence the second loop.
        const double isOneWay = all > 0 ? std::pow(jump / all, 4) : 0;
        for (size_t i = 0; i < ways.size(); ++i) {
            // The side from which the flow comes is the first. The sign is read here before the
            // passing is scaled in the next statement.
            ways[i].front = ways[i].passing > 0 ? findShareOfFront(i, sides.here, sides.beyond)
                                                : findShareOfFront(i, sides.beyond, sides.here);
            ways[i].passing *= isOneWay * ways[i].front;
        }
        return ways;
    }

    static double findShareOfFront(size_t contact, const Side& first, const Side& next) {
        const TripletD own = valueAt(first.behind, contact, 1), other = valueAt(next.behind, contact, 1);
        return first.ways->rows.findShareOfFront(
            contact, own, other - own, [&](size_t step, size_t i) { return valueAt(first.tellers[step], i, 1); });
    }

    // Both sides of a joint have the same in each contact: so what leaves the one enters the other. Where a wall begins
    // within a face, its element has the mean of the flow and of what turns aside: there the narrower side tells it.
    // Calls tell(face, other mesh, contact, how much the far side counts).
    std::vector<float> mix(const Sides& sides, size_t components, auto tell) const {
        // Starts from the elements and adds for each contact its difference, weighted by the part
        // it covers. What no contact covers thus keeps the own value: with 10 here, 14 on half of
        // the face and 6 on a quarter, it becomes 10 + 2 - 1 = 11.
        std::vector<float> values = sides.own;
        for (const auto& [otherMesh, both] : sides.ofMeshes) {
            const Touching& touching = ofMeshes_.at(otherMesh);
            const EndsAtJoint here = bringOut(both.here, components), beyond = bringOut(both.beyond, components);
            const std::vector<WayThroughJoint> ways = findWaysThrough(otherMesh, both, here, beyond);
            for (size_t i = 0; i < touching.contacts.size(); ++i) {
                const size_t face = touching.places.here.faces[i];
                const TripletD own = valueAt(sides.own, face, components);
                const std::optional<float> besideWall = touching.besideWalls[i];
                // Without a wall both sides are mixed. With less than 1 the wall begins within
                // this face, and the value of the far side is taken alone. Otherwise the own side
                // tells it: the value of its element and the change on its way to the joint.
                const auto [value, share] =
                    !besideWall ? mixEnds(i, here, beyond, ways[i], components, kind_)
                    : *besideWall < 1
                        ? MixedEnds{valueAt(beyond.values, i, components), 1}
                        : MixedEnds{own + valueAt(here.values, i, components) - valueAt(here.behind, i, components), 0};
                // A contact without a value is passed over with its callback, so neither the value
                // nor the place of the face shifts for it.
                if (std::isnan(value.length()))
                    continue;
                const auto part = double(touching.contacts[i].part);
                const TripletD change = (value - own) * part;
                for (size_t c = 0; c < components; ++c)
                    values[face * components + c] += float(change[c]);
                tell(face, otherMesh, i, part * share);
            }
        }
        return values;
    }
    // For products and flows, where `faces_` must stay as it is.
    std::vector<float> mix(const Sides& sides, size_t components) const {
        return mix(sides, components, [](size_t, uint32_t, size_t, double) {});
    }

    const ElementsBesideJoint& joint_;
    const Variable& variable_;
    TROVDIImp& results_;
    const Meshes& meshes_;
    // The order of these members matters: they are made in the order of their declaration, and
    // `components_`, `kind_` and `elements_` read `variable_`, `meshes_` and `mesh_`.
    const size_t mesh_, components_ = variable_.isVector() ? 3 : 1;
    const QuantityKind kind_ = findQuantityKind(variable_.getName(), variable_.isVector());
    const WallFilms films_;
    const NumberedElements elements_{*meshes_[mesh_]};
    std::shared_ptr<const JointFaces> contacts_;
    std::map<uint32_t, Touching> ofMeshes_;
    std::vector<bool> isBetweenFrames_; // of the faces
    std::vector<SurfaceMeans::Face> faces_;
};

template <class F>
void ElementsBesideJoint::withMeshes(const std::string& domain, F use) {
    // `use` isn't called without open results, when these have values on faces themselves, or when
    // the domain isn't among their meshes. The callers must therefore have a result that holds
    // without it: `bringToFaces` leaves the values of the elements, and `findMeetings` returns
    // none.
    TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!results || hasValuesOnFaces(*results))
        return;
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(*results);
    if (const auto own = std::ranges::find(meshes, domain, &DomainGeometry::getName); own != meshes.end())
        use(*results, meshes, size_t(own - meshes.begin()));
}

void ElementsBesideJoint::takeFromOpenings(const DomainGeometry& mesh, const Variable& variable, VarType type,
                                           TROVDIImp& results, std::vector<float> behind,
                                           std::vector<float>& values) const {
    const std::set<int> openings = findOpenings(mesh, findFaceSets(), results);
    if (openings.empty())
        return;
    // `behind` must still be the values of the elements, which is why it comes as a copy made
    // before the mixing. It is brought to the faces as for a boundary without a joint, and just
    // the faces of openings are taken from it.
    ElementsBesideBoundary::bringToFaces(variable, type, behind);
    const size_t components = variable.isVector() ? 3 : 1;
    for (size_t i = 0; i < values.size(); ++i)
        if (openings.contains(getPlaces()[i / components].faceSet))
            values[i] = behind[i];
}

void ElementsBesideJoint::bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const {
    withMeshes(variable.getDomain(), [&](TROVDIImp& results, const auto& meshes, size_t own) {
        Mixture mixture(*this, variable, results, meshes, own);
        // Copied before `mix` overwrites the values, and just for cuts, as nothing else asks for
        // openings here.
        const std::vector<float> behind = faces_ == Faces::inCut ? values : std::vector<float>();
        // One side may tell of the joint in several parts, and the other one in others.
        const auto whole = addFaces(*meshes[own], mixture.findFaceSets());
        if (!whole) {
            mixture.mix(type, values);
            const bool isInCut = faces_ == Faces::inCut;
            const std::vector<float> mixed = isInCut ? values : std::vector<float>();
            // A joint that shares nothing is a wall, so its values go on to it as to others. In a
            // cut this is done for all faces at once, and `keepForCut` then puts back the mixed
            // values of those that are shared.
            if (isInCut || !mixture.isShared())
                goOnToWalls(variable, values);
            if (isInCut) {
                // Comes before the openings, since it makes the passed faces without contact
                // undefined, and these are then filled where they belong to an opening.
                mixture.keepForCut(mixed, values);
                takeFromOpenings(*meshes[own], variable, type, results, behind, values);
            }
            return;
        }
        std::vector<float> all;
        // The whole joint is worked out instead, so that means along the faces don't depend on how
        // it was divided. Its first faces are the own ones, so the first values are those asked
        // for.
        whole->findSource(variable, type, all);
        std::copy_n(all.begin(), values.size(), values.begin());
    });
}

std::vector<ElementsBesideJoint::Meeting> ElementsBesideJoint::findMeetings(const Variable& variable) const {
    std::vector<Meeting> meetings;
    withMeshes(variable.getDomain(), [&](TROVDIImp& results, const auto& meshes, size_t own) {
        meetings = Mixture(*this, variable, results, meshes, own).findMeetings();
    });
    return meetings;
}

TripletYOLVector ElementsBesideJoint::compareFlow(const Variable& density, const Variable& velocity,
                                                  const Variable* volumeFraction) const {
    TripletYOLVector more(size());
    withMeshes(velocity.getDomain(), [&](TROVDIImp& results, const auto& meshes, size_t own) {
        // Each quantity gets a mixture of its own, as it may have fewer meshes in common than the
        // velocity. A null volume fraction is left out and thus counts as 1.
        std::vector<Mixture> factors;
        for (const Variable* factor : {&density, volumeFraction})
            if (factor)
                factors.emplace_back(*this, *factor, results, meshes, own);
        Mixture mixture(*this, velocity, results, meshes, own);
        more = mixture.compareFlow(factors);
        if (faces_ != Faces::inCut)
            return;
        const std::vector<char> areShared = mixture.findShared();
        const std::set<int> openings = findOpenings(*meshes[own], findFaceSets(), results);
        const TripletYOLVector ofOpenings =
            openings.empty() ? TripletYOLVector()
                             : ElementsBesideBoundary::compareFlow(density, velocity, volumeFraction);
        // In a cut, faces without contact have no second side to compare with. Those of openings
        // take the difference that the boundary finds for them, and the rest become undefined
        // instead of 0, which would say that both ways to the flow agree.
        for (size_t i = 0; i < more.size(); ++i)
            if (!areShared[i])
                more[i] = !ofOpenings.empty() && openings.contains(getPlaces()[i].faceSet) ? ofOpenings[i]
                                                                                           : Triplet::undefined();
    });
    return more;
}

} // namespace yol
