/*
 * Gives the faces of a joint between domains one value made from both sides. A Mixture first looks
 * up what lies beyond each face, then reads the values behind the joint in each mesh, brings them
 * out to it along rows of elements, and mixes them by distance and likely error. Velocities
 * between frames are mixed at rest and turned back at the end. The result is moved to the middles
 * of the faces, as on other boundaries. Where the results or the mesh don't qualify, the values of
 * the elements stay.
 */
#include "Corvane/src/store/ElementsBesideJoint.h"

#include "Corvane/src/store/Conductivities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findPassedFaceSets.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/JointFaces.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/PeriodicNodes.h"
#include "Corvane/src/store/SharedNodes.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/store/WallFilms.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/TurnedVectors.h"

#include <climits>
#include <cmath>
#include <numeric>

namespace yol {

// One of those that stand one after the other.
template <class F>
static void change(float* xyz, F makeOther) {
    const Triplet vector(xyz[0], xyz[1], xyz[2]);
    // An undefined vector stays as it is; turning or shifting it would make it look like a value.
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
    const auto periodic = PeriodicNodes::find(meshes, results, shared);
    std::vector<SetValues> atNodes(meshes.size());
    // Only scalars are read at the nodes; for a vector the loop ends at once and areSame() gets
    // empty values.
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
    auto& known = getKept<LastUsed<std::vector<uint64_t>, TouchingFaceSets>>(meshes);
    // Known by the revisions of the meshes, so a changed mesh has the sets listed anew. The key of
    // each entry has a direction: the sets of A towards B are apart from those of B towards A.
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

// Returns a joint with the faces of these sets added, or none when there is nothing to add. The
// present faces stay first and in their order, on which bringToFaces() relies when it copies their
// values back.
std::optional<ElementsBesideJoint> ElementsBesideJoint::addFaces(const DomainGeometry& mesh,
                                                                 const std::set<int>& faceSets) const {
    size_t count = 0;
    // A cheap test before all faces are listed. Face sets count from 1, so set 1 is at index 0,
    // and numbers outside the list are passed over.
    for (const int faceSet : faceSets)
        if (faceSet > 0 && size_t(faceSet) <= mesh.getDIFaceSetVec().size())
            count += size_t(mesh.getDIFaceSetVec()[size_t(faceSet) - 1].count);
    if (count <= size())
        return std::nullopt;
    std::vector<int> elements = getElements();
    std::vector<Place> places = getPlaces();
    std::set<std::pair<int, int>> faces;
    for (size_t i = 0; i < size(); ++i)
        faces.emplace(elements[i], places[i].side);
    const NumberedElements numbered(mesh);
    for (const int faceSet : faceSets)
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            const int element = int(numbered.numberOf(face.element));
            // Takes a face only once, even if it is in several sets: to 100 faces, a set of 150
            // that has them all adds 50.
            if (faces.emplace(element, face.side).second) {
                elements.push_back(element);
                places.push_back({face.side, faceSet});
            }
        });
    if (elements.size() == size())
        return std::nullopt;
    return ElementsBesideJoint(mesh.getName(), std::move(elements), std::move(places));
}

// The values of one domain's elements behind a joint, with those beyond it.
class ElementsBesideJoint::Mixture {
  public:
    using Meshes = std::vector<const DomainGeometry*>;
    // Keeps references to all it is given, the list of meshes included, so these have to outlive
    // it. findBeyond() needs the films and the flags for the faces, which are set up before the
    // body runs.
    Mixture(const ElementsBesideJoint& joint, const Variable& variable, TROVDIImp& results, const Meshes& meshes,
            size_t mesh)
        : joint_(joint), variable_(variable), results_(results), meshes_(meshes), mesh_(mesh),
          films_(WallFilms::find(meshes, variable.getName(), results)), isBetweenFrames_(joint.size()) {
        findBeyond();
    }

    // With which the domain touches those beyond the joint.
    std::set<int> findFaceSets() const {
        const TouchingFaceSets& sides = findTouching(meshes_, results_);
        std::set<int> faceSets;
        for (const auto& [otherMesh, beyond] : ofMeshes_)
            if (const auto side = sides.find({variable_.getDomain(), meshes_[otherMesh]->getName()});
                side != sides.end())
                faceSets.insert(side->second.begin(), side->second.end());
        return faceSets;
    }

    // Replaces the values altogether, those of the own elements included, as they are read again
    // here. The order matters: feet and parts have to be final before the means are taken, and
    // velocities are turned back last, as until then those between frames are at rest.
    void mix(VarType type, std::vector<float>& values) {
        const DomainGeometry& mesh = *meshes_[mesh_];
        faces_ = joint_.findFaces(mesh, findPassedFaceSets(mesh, joint_.findFaceSets(), results_));
        values = mix(read(type), components_, [&](size_t face, uint32_t otherMesh, size_t i, double share) {
            const int own = joint_.getElements()[face];
            // A face set's number is still there at the first contact only, as the last line makes
            // it negative. The foot then starts from the own element with weight 1, and each
            // contact shifts its share to the other one: shares of 0.3 and 0.2 leave 0.5 for the
            // own foot.
            if (faces_[face].part >= 0) { // the first one beyond it
                faces_[face].offset = faces_[face].lean = {};
                addFoot(face, mesh_, own, 1);
            }
            const Places& beyond = ofMeshes_[otherMesh].places;
            addFoot(face, mesh_, own, -share);
            addFoot(face, otherMesh, beyond.elements[i], share, beyond.moved[i]);
            // Faces with different partners get different numbers, so that no mean is taken across
            // them: mesh 3 gives -7, or -8 between frames.
            faces_[face].part = -1 - 2 * int(otherMesh) - isBetweenFrames_[face]; // no face set
        });
        takeWalls(values);
        // The faces are copied here, not moved, because convertBack() still needs their middles.
        if (SurfaceMeans::areAnyBeside(faces_))
            SurfaceMeans(faces_, joint_.findCorners(*meshes_[mesh_])).moveToMiddles(values, components_);
        convertBack(values);
    }

    // For the mixture of a velocity: see there. The density is in common with those that its own mixture has.
    TripletYOLVector compareFlow(Mixture& density) {
        // Drops the domains that only one of the two mixtures has, in both of them, since a flow
        // needs density and velocity from the same place.
        std::erase_if(ofMeshes_, [&](const auto& beyond) { return !density.ofMeshes_.contains(beyond.first); });
        std::erase_if(density.ofMeshes_, [&](const auto& beyond) { return !ofMeshes_.contains(beyond.first); });
        const Sides velocities = read(VarType::Current), densities = density.read(VarType::Current);
        Sides flows{multiply(densities.own, velocities.own), {}};
        for (const auto& [otherMesh, side] : velocities.beyond)
            if (const auto found = densities.beyond.find(otherMesh); found != densities.beyond.end())
                flows.beyond[otherMesh] = multiply(found->second, side);
        const std::vector<float> flow = mix(flows, 3), ofDensity = mix(densities, 1), ofVelocity = mix(velocities, 3);
        TripletYOLVector more(joint_.size());
        // Stops at the first undefined component, so such a face keeps the vector it was made
        // with.
        for (size_t i = 0; i < more.size(); ++i)
            for (size_t c = 0; c < 3 && isDefined(flow[3 * i + c]); ++c)
                more[i][c] = flow[3 * i + c] - ofDensity[i] * ofVelocity[3 * i + c];
        return more;
    }

  private:
    // Three lists in step: entry i of each belongs to the same element. In Beyond, the contacts
    // and shares go along with them.
    struct Places { // in one mesh
        std::vector<int> elements;
        std::vector<size_t> faces; // of the joint, for each of them
        std::vector<float> moved;  // from there to the joint: see JointFaces
    };
    struct Beyond {
        Places places;
        std::vector<JointFaces::Contact> contacts;
        std::vector<double> shares; // of the values there, by the ways to the elements
    };
    struct Rows { // that end at the joint
        RowsBehindFaces own;
        std::map<uint32_t, RowsBehindFaces> beyond;
    };
    // The rows belong to what getRows() keeps and are only pointed to, so they have to stay there
    // until the mixing is done.
    struct Side { // the values in one mesh
        const RowsBehindFaces* rows = nullptr;
        QuantityKind kind;
        std::vector<float> behind;                                      // the faces
        std::array<std::vector<float>, RowsBehindFaces::steps> tellers; // of how they go on
    };
    struct Sides {
        Side own;
        std::map<uint32_t, Side> beyond;
    };

    // Lists, for each other mesh, the contacts that may be used with this variable. A variable
    // without a velocity at rest can't be compared between frames if it is seen from its domain,
    // so such contacts are left out; so are those with moved copies in which the variable isn't
    // the same.
    void findBeyond() {
        const std::string atRest = StationaryFrame::findVelocityAtRest(variable_.getName(), results_);
        const std::string& shared = atRest.empty() ? variable_.getName() : atRest; // what both sides have in common
        const bool isInOneFrame = StationaryFrame::isSeenFromDomain(shared);
        // When the frames don't matter for the variable, all meshes get frame 0 and no contact
        // counts as being between frames.
        const std::vector<size_t> frames = atRest.empty() && !isInOneFrame
                                               ? std::vector<size_t>(meshes_.size())
                                               : StationaryFrame::findFrames(meshes_, results_);
        const Conductivities conductivities(meshes_, results_, shared, films_);
        contacts_ = JointFaces::find(meshes_, conductivities.getNodes(), results_);
        std::optional<bool> isSame; // in copies of a flow, once one lies beyond a face
        for (size_t i = 0; i < joint_.size(); ++i)
            for (const JointFaces::Contact& contact :
                 contacts_->getContacts(mesh_, uint32_t(joint_.getElements()[i]), joint_.getPlaces()[i].side)) {
                const bool isOtherFrame = frames[mesh_] != frames[contact.otherMesh];
                // Asked only when the first moved copy turns up, and only once, as it may have to
                // read values at the nodes. The test below reads the answer for moved contacts
                // only, so it is always set by then.
                if (contact.moved != 0 && !isSame)
                    isSame = isSameInCopies(variable_, meshes_, results_, conductivities.getNodes());
                if ((isOtherFrame && isInOneFrame) || (contact.moved != 0 && !*isSame))
                    continue;
                // The share of the other side grows with the own distance, scaled by the ratio:
                // ways of 1 here and 3 there give 1 / 4 at a ratio of 1, but 3 / 6 at a ratio of
                // 3. If both are 0, the share is 0 and the own side counts alone.
                const double ratio = conductivities.findRatio({uint32_t(mesh_), contact.node},
                                                              {contact.otherMesh, contact.otherNode}),
                             way = ratio * contact.way, ways = way + contact.otherWay;
                // Gets here only when a velocity at rest was found: otherwise all frames are the
                // same or the contact was left out above. So the flag is set for velocities only,
                // and the code that reads it can count in steps of 3.
                if (isOtherFrame)
                    isBetweenFrames_[i] = true;
                Beyond& beyond = ofMeshes_[contact.otherMesh];
                beyond.places.elements.push_back(int(contact.otherElement));
                beyond.places.faces.push_back(i);
                beyond.places.moved.push_back(contact.moved);
                beyond.contacts.push_back(contact);
                beyond.shares.push_back(ways > 0 ? way / ways : 0);
            }
    }

    // Where a film lies between a fluid and metal, both sides show the wall under it.
    void takeWalls(std::vector<float>& values) {
        for (size_t i = 0; i < joint_.size() && !films_.getPairs().empty(); ++i)
            if (const auto [temperature, part] =
                    films_.findOnFace(mesh_, uint32_t(joint_.getElements()[i]), joint_.getPlaces()[i].side);
                part > 0 && isDefined(values[i])) {
                // Moves the value towards the wall by the part that the film covers: 300 with a
                // wall at 340 and a part of 0.25 becomes 310. It belongs to the middle of the face
                // then, hence no offset. Only scalars fit here, as values has one entry for each
                // face.
                values[i] += (temperature - values[i]) * part;
                faces_[i].offset = faces_[i].lean = {};
                faces_[i].part = INT_MIN; // beside others it jumps
            }
    }

    // Between frames both sides have a velocity at rest in common.
    void convertBack(std::vector<float>& values) const {
        // The opposite of the conversion in read(), which took place at the centres of the
        // elements; this one is at the middle of the face, where the mixed value belongs.
        const FrameMotion motion(results_, variable_.getDomain(), false);
        for (size_t i = 0; i < joint_.size(); ++i)
            if (isBetweenFrames_[i])
                convert(motion, Triplet(faces_[i].middle), &values[3 * i]);
    }

    // As all see them at the joint. Empty when the mesh has none.
    std::vector<float> read(size_t mesh, const Places& places, VarType type) const {
        const std::string& domain = meshes_[mesh]->getName();
        const Variable* there =
            mesh == mesh_ ? &variable_ : DataStorage::instance()->getVariable(variable_.getName(), domain);
        if (!there || there->isVector() != variable_.isVector())
            return {};
        std::vector<float> values = readElements(*there, type, ElementInterpolant(domain, places.elements));
        const FrameMotion motion(results_, domain, true);
        for (size_t i = 0; variable_.isVector() && i < places.faces.size(); ++i) {
            // Goes by the face, not by the contact: once one contact of a face is between frames,
            // all its values, the own one too, have to be at rest to be mixed. It comes before the
            // turning, because the centre used is that of the element where it really lies, not of
            // its moved copy.
            if (isBetweenFrames_[places.faces[i]])
                convert(motion, meshes_[mesh]->getElementCenters()[size_t(places.elements[i])], &values[3 * i]);
            if (places.moved[i] != 0)
                change(&values[3 * i], [move = contacts_->getPassages().getMove(mesh, places.moved[i])](
                                           const Triplet& vector) { return move.transformDirection(vector); });
        }
        return values;
    }

    Side read(size_t mesh, const Places& places, const RowsBehindFaces& rows, VarType type) const {
        const auto readThose = [&](const ElementWeights& telling) {
            Places all{telling.elements, {}, {}};
            // Each telling element takes over the face and the move of the place it tells about,
            // as resize() fills only the new entries: firsts {0, 2, 2, 5} with faces 7, 8 and 9
            // give 7, 7, 9, 9, 9.
            for (size_t i = 0; i < places.faces.size(); ++i) {
                all.faces.resize(telling.firsts[i + 1], places.faces[i]);
                all.moved.resize(telling.firsts[i + 1], places.moved[i]);
            }
            return read(mesh, all, type);
        };
        Side side{&rows, kind_, read(mesh, places, type), {}};
        std::ranges::transform(rows.getTellers(), side.tellers.begin(), readThose);
        return side;
    }

    Sides read(VarType type) const {
        const Rows& rows = getRows();
        // The own elements are one for each face, in the order of the joint, and none of them is
        // moved.
        Places own{joint_.getElements(), std::vector<size_t>(joint_.size()), std::vector<float>(joint_.size())};
        std::iota(own.faces.begin(), own.faces.end(), size_t(0));
        Sides sides{read(mesh_, own, rows.own, type), {}};
        // A domain that doesn't have the variable is left out here, so mix() passes over its
        // contacts and the faces keep their own values.
        for (const auto& [otherMesh, beyond] : ofMeshes_)
            if (Side side = read(otherMesh, beyond.places, rows.beyond.at(otherMesh), type); !side.behind.empty())
                sides.beyond[otherMesh] = std::move(side);
        return sides;
    }

    static Side multiply(const Side& densities, const Side& velocities) {
        Side flows = velocities;
        // Three numbers of a flow share one density: entry 7 is the y of element 2. An undefined
        // density makes the flow undefined, and an undefined velocity stays so.
        const auto multiplyList = [](std::vector<float>& ofFlows, const std::vector<float>& ofDensities) {
            for (size_t i = 0; i < ofFlows.size(); ++i)
                if (const float density = ofDensities[i / 3]; isDefined(ofFlows[i]))
                    ofFlows[i] = isDefined(density) ? ofFlows[i] * density : UNDEFINED;
        };
        multiplyList(flows.behind, densities.behind);
        for (size_t step = 0; step < flows.tellers.size(); ++step)
            multiplyList(flows.tellers[step], densities.tellers[step]);
        return flows;
    }

    // The key holds what the rows depend on: the faces, the contacts, how many of them this
    // variable uses in each mesh, and the face sets that are passed. So variables with the same
    // contacts share the rows.
    const Rows& getRows() const {
        std::map<uint32_t, size_t> sizes; // some variables have less in common
        for (const auto& [otherMesh, beyond] : ofMeshes_)
            sizes[otherMesh] = beyond.contacts.size();
        const DomainGeometry& mesh = *meshes_[mesh_];
        const std::set<int> passed = findPassedFaceSets(mesh, joint_.findFaceSets(), results_);
        constexpr size_t jointsInTurns = 32;
        auto& known = mesh.getKept<LastUsed<
            std::tuple<decltype(joint_.places_), std::shared_ptr<const JointFaces>, decltype(sizes), std::set<int>>,
            Rows, jointsInTurns>>();
        return known.get({joint_.places_, contacts_, sizes, passed}, [&] { return findRows(passed); });
    }

    // The rows beyond are in the order of the contacts, so that bringOut() can use one index for
    // the values and the rows. A face set that isn't passed gets side -1 on both sides, and with
    // it no way to the face.
    Rows findRows(const std::set<int>& passed) const {
        std::vector<RowsBehindFaces::Face> ends;
        const NumberedElements elements(*meshes_[mesh_]);
        for (size_t i = 0; i < joint_.size(); ++i) {
            const auto [side, faceSet] = joint_.getPlaces()[i];
            ends.push_back(findEnd(*meshes_[mesh_], elements, uint32_t(joint_.getElements()[i]),
                                   passed.contains(faceSet) ? side : -1));
        }
        Rows rows{RowsBehindFaces(*meshes_[mesh_], ends), {}};
        for (const auto& [otherMesh, beyond] : ofMeshes_) {
            ends.clear();
            const NumberedElements others(*meshes_[otherMesh]);
            for (size_t i = 0; i < beyond.contacts.size(); ++i) {
                const bool isPassed = passed.contains(joint_.getPlaces()[beyond.places.faces[i]].faceSet);
                ends.push_back(findEnd(*meshes_[otherMesh], others, beyond.contacts[i].otherElement,
                                       isPassed ? findSideBeyond(beyond.contacts[i]) : -1));
            }
            rows.beyond.emplace(otherMesh, RowsBehindFaces(*meshes_[otherMesh], ends));
        }
        return rows;
    }

    // -1 where only this side tells of the joint.
    int findSideBeyond(const JointFaces::Contact& contact) const {
        // Needs the contacts of a mesh sorted by element. Looks for the one that leads back to the
        // same element of this mesh, whose side is then the face seen from there.
        const auto faces = std::ranges::equal_range(contacts_->getContacts(contact.otherMesh), contact.otherElement, {},
                                                    &JointFaces::Contact::element);
        const auto back = std::ranges::find_if(faces, [&](const JointFaces::Contact& face) {
            return face.otherMesh == mesh_ && face.otherElement == contact.element;
        });
        return back == faces.end() ? -1 : back->side;
    }

    // The way straight to the face.
    static RowsBehindFaces::Face findEnd(const DomainGeometry& mesh, const NumberedElements& elements, uint32_t element,
                                         int side) {
        const TripletYOLVector& vertices = mesh.getVertices();
        const Triplet& centre = mesh.getElementCenters()[element];
        if (side < 0 || centre.isUndefined())
            return {element, -1, {}};
        const Shape shape = elements[element];
        const FacePolygon face(shape.getFace(side), shape.getVertices(), vertices.data());
        const TripletD normal = face.normal().value_or(TripletD());
        // The part of the way to the face's centre along its normal. With the face's centre at (2,
        // 1, 0) from the element's and a normal (1, 0, 0) that is (2, 0, 0); the normal (-1, 0, 0)
        // gives the same, as it comes in twice.
        return {element, side, Triplet(normal * (face.centreOfArea() - TripletD(centre)).dot(normal))};
    }

    struct End { // of a row, at the joint
        TripletD value;
        double error; // that it may have; not a number where nothing tells
    };
    // Adds to the value behind the face what it changes on the way to the joint, as the row tells.
    // Without an element in the first step the error isn't a number, which makes mix() go back to
    // the cells.
    static End bringOut(const Side& side, size_t i, size_t components) {
        const ElementWeights& next = side.rows->getTellers()[0];
        const TripletD behind = valueAt(side.behind, i, components);
        const RowsBehindFaces::Change change = side.rows->findChange(
            i, behind, side.kind, [&](size_t step, size_t k) { return valueAt(side.tellers[step], k, components); });
        const bool isKnown = next.firsts[i] < next.firsts[i + 1];
        return {behind + change.further, isKnown ? change.error : std::numeric_limits<double>::quiet_NaN()};
    }

    // Calls tell(face, other mesh, place there, how much that counts).
    std::vector<float> mix(const Sides& sides, size_t components, auto tell) const {
        std::vector<float> values = sides.own.behind;
        for (const auto& [otherMesh, side] : sides.beyond) {
            const Beyond& beyond = ofMeshes_.at(otherMesh);
            for (size_t i = 0; i < beyond.contacts.size(); ++i) {
                const JointFaces::Contact& contact = beyond.contacts[i];
                const size_t face = beyond.places.faces[i];
                End own = bringOut(sides.own, face, components), other = bringOut(side, i, components);
                // Without a number on either side the contact is left out, and as tell() isn't
                // called, the face keeps its own foot, too.
                if (std::isnan(own.value.length() + other.value.length()))
                    continue;
                const TripletD behind = valueAt(sides.own.behind, face, components);
                double share = beyond.shares[i];
                // If the row on one side tells nothing, neither is used: one value brought out to
                // the joint and one left in its cell wouldn't go together. The share by the ways
                // stays.
                if (std::isnan(own.error + other.error)) { // only the cells beside it are known
                    own.value = behind;
                    other.value = valueAt(side.behind, i, components);
                } else {
                    // Gives both errors a least size that grows with the jump, so that a row that
                    // seems exact doesn't decide alone. hypot() joins the two: 3 and 4 make 5.
                    const double least = leastErrorAtJump * (own.value - other.value).length();
                    share = findShareBeyond(std::hypot(own.error, least), std::hypot(other.error, least), share);
                }
                const auto part = double(contact.part);
                // Reckoned from the value behind, not from the sum so far, so the order of the
                // contacts doesn't matter. With 10 behind, 12 and 16 at the joint, a share of 0.5
                // and a part of 0.5, the change is (2 + 4 * 0.5) * 0.5 = 2.
                const TripletD change = (own.value - behind + (other.value - own.value) * share) * part;
                for (size_t c = 0; c < components; ++c)
                    values[face * components + c] += float(change[c]);
                tell(face, otherMesh, i, part * share);
            }
        }
        return values;
    }
    // For compareFlow(), which wants only the values and leaves the faces alone.
    std::vector<float> mix(const Sides& sides, size_t components) const {
        return mix(sides, components, [](size_t, uint32_t, size_t, double) {});
    }

    // The mean belongs between the feet of the elements, too.
    void addFoot(size_t face, size_t mesh, int element, double share, float moved = 0) {
        // A moved copy has its centre moved along before the foot is looked for, as the face lies
        // where the copy is. An element without a centre adds nothing.
        const Triplet centre = meshes_[mesh]->getElementCenters()[size_t(element)];
        if (!centre.isUndefined())
            faces_[face].offset +=
                faces_[face].findFoot(TripletD(
                    moved == 0 ? centre : contacts_->getPassages().getMove(mesh, moved).transformVertex(centre))) *
                share;
    }

    const ElementsBesideJoint& joint_;
    const Variable& variable_;
    TROVDIImp& results_;
    const Meshes& meshes_;
    // These two and the kind are made from variable_, so they have to be declared after it.
    const size_t mesh_, components_ = variable_.isVector() ? 3 : 1;
    const QuantityKind kind_ = findQuantityKind(variable_.getName(), variable_.isVector());
    const WallFilms films_;
    std::shared_ptr<const JointFaces> contacts_;
    std::map<uint32_t, Beyond> ofMeshes_;
    std::vector<bool> isBetweenFrames_; // of the faces
    std::vector<SurfaceMeans::Face> faces_;
};

// Calls use() with the results, all their meshes and the place of the domain among them. If no
// results are open, they aren't CGNS or the domain isn't found, it isn't called, and the callers
// keep what they had set before.
template <class F>
void ElementsBesideJoint::withMeshes(const std::string& domain, F use) {
    TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!results || !isCgns(*results))
        return;
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(*results);
    if (const auto own = std::ranges::find(meshes, domain, &DomainGeometry::getName); own != meshes.end())
        use(*results, meshes, size_t(own - meshes.begin()));
}

void ElementsBesideJoint::bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const {
    withMeshes(variable.getDomain(), [&](TROVDIImp& results, const auto& meshes, size_t own) {
        Mixture mixture(*this, variable, results, meshes, own);
        // One side may tell of the joint in several parts, and the other one in others.
        const auto whole = addFaces(*meshes[own], mixture.findFaceSets());
        // When faces were added, the larger joint goes through findSource() and so comes back
        // here. This ends because each round adds at least one face and the mesh has only so many.
        if (!whole)
            return mixture.mix(type, values);
        std::vector<float> all;
        whole->findSource(variable, type, all);
        // The own faces come first in the larger joint, so its first values are theirs; those of
        // the added faces are dropped.
        std::copy_n(all.begin(), values.size(), values.begin());
    });
}

TripletYOLVector ElementsBesideJoint::compareFlow(const Variable& density, const Variable& velocity) const {
    TripletYOLVector more(size());
    withMeshes(velocity.getDomain(), [&](TROVDIImp& results, const auto& meshes, size_t own) {
        // Has a name because the comparison changes it: it drops the domains that the velocity
        // doesn't have.
        Mixture ofDensity(*this, density, results, meshes, own);
        more = Mixture(*this, velocity, results, meshes, own).compareFlow(ofDensity);
    });
    return more;
}

} // namespace yol
