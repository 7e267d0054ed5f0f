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
#include "yol/Geometry/TurnedVectors.h"

#include <climits>

namespace yol {

// One of those that stand one after the other.
template <class F>
static void change(float* xyz, F makeOther) {
    const Triplet vector(xyz[0], xyz[1], xyz[2]);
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
    for (size_t i = 0; i < meshes.size() && !variable.isVector(); ++i)
        if (periodic->hasSides(i))
            if (const Variable* values = DataStorage::instance()->getVariable(variable.getName(), meshes[i]->getName()))
                atNodes[i] = SetValues(*values, VarLocation::Vertex, "All");
    return periodic->areSame(variable, atNodes);
}

// The face sets with which each domain touches another one.
using Sides = std::map<std::pair<std::string, std::string>, std::set<int>>;

static const Sides& findSides(const std::vector<const DomainGeometry*>& meshes, const TROVDIImp& results) {
    auto& known = getKept<LastUsed<std::vector<uint64_t>, Sides>>(meshes);
    return known.get(getRevisions(meshes), [&] {
        Sides sides;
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
    size_t count = 0;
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
    Mixture(const ElementsBesideJoint& joint, const Variable& variable, TROVDIImp& results, const Meshes& meshes,
            size_t mesh)
        : joint_(joint), variable_(variable), results_(results), meshes_(meshes), mesh_(mesh),
          films_(WallFilms::find(meshes, variable.getName(), results)), isBetweenFrames_(joint.size()) {
        findBeyond();
    }

    // With which the domain touches those beyond the joint.
    std::set<int> findFaceSets() const {
        const Sides& sides = findSides(meshes_, results_);
        std::set<int> faceSets;
        for (const auto& [otherMesh, beyond] : ofMeshes_)
            if (const auto side = sides.find({variable_.getDomain(), meshes_[otherMesh]->getName()});
                side != sides.end())
                faceSets.insert(side->second.begin(), side->second.end());
        return faceSets;
    }

    void mix(VarType type, std::vector<float>& values) {
        const DomainGeometry& mesh = *meshes_[mesh_];
        faces_ = joint_.findFaces(mesh, findPassedFaceSets(mesh, joint_.findFaceSets(), results_));
        convertOwn(true, values);
        const std::vector<float> behind = values;
        for (const auto& [otherMesh, beyond] : ofMeshes_)
            if (const std::vector<float> there = readBeyond(otherMesh, beyond, type); !there.empty())
                add(otherMesh, beyond, there, behind, values);
        takeWalls(values);
        if (SurfaceMeans::areAnyBeside(faces_))
            SurfaceMeans(faces_, joint_.findCorners(*meshes_[mesh_])).moveToMiddles(values, components_);
        convertOwn(false, values);
    }

    // For the mixture of a velocity: see there. The density is in common with those that its own mixture has.
    TripletYOLVector compareFlow(const Mixture& density) {
        constexpr VarType type = VarType::Current;
        const ElementInterpolant behind(variable_.getDomain(), joint_.getElements());
        const std::vector<float> densities = readElements(density.variable_, type, behind);
        std::vector<float> velocities = readElements(variable_, type, behind);
        faces_ = joint_.findFaces(*meshes_[mesh_], {});
        convertOwn(true, velocities);
        struct Change { // from the element behind the face to the mean
            double density = 0;
            TripletD velocity, flow;
        };
        std::vector<Change> changes(joint_.size());
        for (const auto& [otherMesh, beyond] : ofMeshes_) {
            if (!density.ofMeshes_.contains(otherMesh))
                continue;
            const std::vector<float> otherDensities = density.readBeyond(otherMesh, beyond, type),
                                     otherVelocities = readBeyond(otherMesh, beyond, type);
            for (size_t i = 0; i < std::min(otherDensities.size(), otherVelocities.size() / 3); ++i) {
                const size_t face = beyond.faces[i];
                const auto velocityIn = [](const std::vector<float>& xyz, size_t at) {
                    return Triplet(xyz[3 * at], xyz[3 * at + 1], xyz[3 * at + 2]);
                };
                const Triplet own = velocityIn(velocities, face), other = velocityIn(otherVelocities, i);
                if (!isDefined(densities[face]) || !isDefined(otherDensities[i]) || own.isUndefined() ||
                    other.isUndefined())
                    continue;
                const double ofDensity = double(otherDensities[i]) - densities[face];
                const TripletD ofVelocity = (TripletD(other) - TripletD(own)) * beyond.shares[i];
                changes[face].density += ofDensity * beyond.shares[i];
                changes[face].velocity += ofVelocity;
                changes[face].flow += ofVelocity * ofDensity;
            }
        }
        TripletYOLVector more(joint_.size());
        std::ranges::transform(changes, more.begin(), [](const Change& change) {
            return Triplet(change.flow - change.velocity * change.density);
        });
        return more;
    }

  private:
    struct Beyond {
        std::vector<int> elements;
        std::vector<size_t> faces;
        std::vector<double> shares; // of the values there
        std::vector<float> moved;
    };

    void findBeyond() {
        const std::string atRest = StationaryFrame::findVelocityAtRest(variable_.getName(), results_);
        const std::string& shared = atRest.empty() ? variable_.getName() : atRest; // what both sides have in common
        const bool isInOneFrame = StationaryFrame::isSeenFromDomain(shared);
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
                if (contact.moved != 0 && !isSame)
                    isSame = isSameInCopies(variable_, meshes_, results_, conductivities.getNodes());
                if ((isOtherFrame && isInOneFrame) || (contact.moved != 0 && !*isSame))
                    continue;
                const double ratio = conductivities.findRatio({uint32_t(mesh_), contact.node},
                                                              {contact.otherMesh, contact.otherNode}),
                             way = ratio * contact.way, ways = way + contact.otherWay;
                if (isOtherFrame)
                    isBetweenFrames_[i] = true;
                Beyond& beyond = ofMeshes_[contact.otherMesh];
                beyond.elements.push_back(int(contact.otherElement));
                beyond.faces.push_back(i);
                beyond.shares.push_back(ways > 0 ? contact.part * way / ways : 0);
                beyond.moved.push_back(contact.moved);
            }
    }

    // Where a film lies between a fluid and metal, both sides show the wall under it.
    void takeWalls(std::vector<float>& values) {
        for (size_t i = 0; i < joint_.size() && !films_.getPairs().empty(); ++i)
            if (const auto [temperature, part] =
                    films_.findOnFace(mesh_, uint32_t(joint_.getElements()[i]), joint_.getPlaces()[i].side);
                part > 0 && isDefined(values[i])) {
                values[i] += (temperature - values[i]) * part;
                faces_[i].offset = faces_[i].lean = {};
                faces_[i].part = INT_MIN; // beside others it jumps
            }
    }

    // Between frames both sides have a velocity at rest in common.
    void convertOwn(bool outwards, std::vector<float>& values) const {
        const FrameMotion motion(results_, variable_.getDomain(), outwards);
        for (size_t i = 0; i < joint_.size(); ++i)
            if (isBetweenFrames_[i])
                convert(motion,
                        outwards ? meshes_[mesh_]->getElementCenters()[size_t(joint_.getElements()[i])]
                                 : Triplet(faces_[i].middle),
                        &values[3 * i]);
    }

    std::vector<float> readBeyond(uint32_t otherMesh, const Beyond& beyond, VarType type) const {
        const std::string& domain = meshes_[otherMesh]->getName();
        const Variable* other = DataStorage::instance()->getVariable(variable_.getName(), domain);
        if (!other || other->isVector() != variable_.isVector())
            return {};
        std::vector<float> there = readElements(*other, type, ElementInterpolant(domain, beyond.elements));
        const FrameMotion motion(results_, domain, true);
        for (size_t i = 0; variable_.isVector() && i < beyond.faces.size(); ++i) {
            if (isBetweenFrames_[beyond.faces[i]])
                convert(motion, meshes_[otherMesh]->getElementCenters()[size_t(beyond.elements[i])], &there[3 * i]);
            if (beyond.moved[i] != 0)
                change(&there[3 * i], [move = contacts_->getPassages().getMove(otherMesh, beyond.moved[i])](
                                          const Triplet& vector) { return move.transformDirection(vector); });
        }
        return there;
    }

    void add(uint32_t otherMesh, const Beyond& beyond, const std::vector<float>& there,
             const std::vector<float>& behind, std::vector<float>& values) {
        for (size_t i = 0; i < there.size(); ++i) {
            const size_t face = beyond.faces[i / components_], at = face * components_ + i % components_;
            if (!isDefined(behind[at]) || !isDefined(there[i]))
                continue;
            const double share = beyond.shares[i / components_];
            values[at] += float(share * (double(there[i]) - behind[at]));
            if (i % components_ != 0)
                continue;
            const int own = joint_.getElements()[face];
            if (faces_[face].part >= 0) { // the first one beyond it
                faces_[face].offset = faces_[face].lean = {};
                addFoot(face, mesh_, own, 1);
            }
            addFoot(face, mesh_, own, -share);
            addFoot(face, otherMesh, beyond.elements[i / components_], share, beyond.moved[i / components_]);
            faces_[face].part = -1 - 2 * int(otherMesh) - isBetweenFrames_[face]; // no face set
        }
    }

    // The mean belongs between the feet of the elements, too.
    void addFoot(size_t face, size_t mesh, int element, double share, float moved = 0) {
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
    const size_t mesh_, components_ = variable_.isVector() ? 3 : 1;
    const WallFilms films_;
    std::shared_ptr<const JointFaces> contacts_;
    std::map<uint32_t, Beyond> ofMeshes_;
    std::vector<bool> isBetweenFrames_; // of the faces
    std::vector<SurfaceMeans::Face> faces_;
};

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
        if (!whole)
            return mixture.mix(type, values);
        std::vector<float> all;
        whole->findSource(variable, type, all);
        std::copy_n(all.begin(), values.size(), values.begin());
    });
}

TripletYOLVector ElementsBesideJoint::compareFlow(const Variable& density, const Variable& velocity) const {
    TripletYOLVector more(size());
    withMeshes(velocity.getDomain(), [&](TROVDIImp& results, const auto& meshes, size_t own) {
        more =
            Mixture(*this, velocity, results, meshes, own).compareFlow(Mixture(*this, density, results, meshes, own));
    });
    return more;
}

} // namespace yol
