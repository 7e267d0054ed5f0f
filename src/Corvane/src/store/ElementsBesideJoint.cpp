#include "Corvane/src/store/ElementsBesideJoint.h"

#include "Corvane/src/store/Conductivities.h"
#include "Corvane/src/store/DataStorage.h"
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
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/TurnedVectors.h"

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
    const std::string& name = variable.getName();
    if (variable.isVector() || isAlongAxes(name))
        return variable.isVector() && !isSpread(name);
    const auto periodic = PeriodicNodes::find(meshes, results, shared);
    std::vector<SetValues> atNodes(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (periodic->hasSides(i))
            if (const Variable* values = DataStorage::instance()->getVariable(name, meshes[i]->getName()))
                atNodes[i] = SetValues(*values, VarLocation::Vertex, "All");
    return periodic->areSame(atNodes);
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

void ElementsBesideJoint::bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const {
    TROVDIImp* results = OpenCases::getDI(variable.getDomain(), "");
    if (!results || !isCgns(*results))
        return;
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(*results);
    const auto own = std::ranges::find(meshes, variable.getDomain(), &DomainGeometry::getName);
    if (own == meshes.end())
        return;
    const auto mesh = size_t(own - meshes.begin());
    const std::string& name = variable.getName();
    const std::string atRest = StationaryFrame::findVelocityAtRest(name, *results);
    const std::string& shared = atRest.empty() ? name : atRest; // what both sides have in common
    const bool isInOneFrame = StationaryFrame::isSeenFromDomain(shared);
    const std::vector<size_t> frames = atRest.empty() && !isInOneFrame ? std::vector<size_t>(meshes.size())
                                                                       : StationaryFrame::findFrames(meshes, *results);
    const Conductivities conductivities(meshes, *results, shared);
    const auto joints = JointFaces::find(meshes, conductivities.getNodes(), *results);

    struct Beyond {
        std::vector<int> elements;
        std::vector<size_t> faces;
        std::vector<double> shares; // of the values there
        std::vector<float> moved;
    };
    std::map<uint32_t, Beyond> ofMeshes;
    std::vector<bool> isBetweenFrames(size());
    std::optional<bool> isSame; // in copies of a flow, once one lies beyond a face
    for (size_t i = 0; i < size(); ++i)
        for (const JointFaces::Contact& contact :
             joints->getContacts(mesh, uint32_t(getElements()[i]), getPlaces()[i].side)) {
            const bool isOtherFrame = frames[mesh] != frames[contact.otherMesh];
            if (contact.moved != 0 && !isSame)
                isSame = isSameInCopies(variable, meshes, *results, conductivities.getNodes());
            if ((isOtherFrame && isInOneFrame) || (contact.moved != 0 && !*isSame))
                continue;
            const double ratio = conductivities.findRatio({uint32_t(mesh), contact.node},
                                                          {contact.otherMesh, contact.otherNode}),
                         way = ratio * contact.way, ways = way + contact.otherWay;
            if (isOtherFrame)
                isBetweenFrames[i] = true;
            Beyond& beyond = ofMeshes[contact.otherMesh];
            beyond.elements.push_back(int(contact.otherElement));
            beyond.faces.push_back(i);
            beyond.shares.push_back(ways > 0 ? contact.part * way / ways : 0);
            beyond.moved.push_back(contact.moved);
        }
    // One side may tell of the joint in several parts, and the other one in others.
    const Sides& sides = findSides(meshes, *results);
    std::set<int> faceSets;
    for (const auto& [otherMesh, beyond] : ofMeshes)
        if (const auto side = sides.find({variable.getDomain(), meshes[otherMesh]->getName()}); side != sides.end())
            faceSets.insert(side->second.begin(), side->second.end());
    if (const auto whole = addFaces(*meshes[mesh], faceSets)) {
        std::vector<float> all;
        whole->findSource(variable, type, all);
        std::copy_n(all.begin(), values.size(), values.begin());
        return;
    }
    const auto convertOwn = [&](bool outwards, auto findPlace) {
        const FrameMotion motion(*results, variable.getDomain(), outwards);
        for (size_t i = 0; i < size(); ++i)
            if (isBetweenFrames[i])
                convert(motion, findPlace(i), &values[3 * i]);
    };
    convertOwn(true, [&](size_t i) { return meshes[mesh]->getElementCenters()[size_t(getElements()[i])]; });
    const std::vector<float> behind = values;
    std::vector<SurfaceMeans::Face> faces = findFaces(*meshes[mesh]);
    // The mean belongs between the feet of the elements, too.
    const auto addFoot = [&](size_t face, size_t otherMesh, int element, double share, float moved = 0) {
        const Triplet centre = meshes[otherMesh]->getElementCenters()[size_t(element)];
        if (!centre.isUndefined())
            faces[face].offset +=
                faces[face].findFoot(
                    TripletD(moved == 0 ? centre : joints->getMove(otherMesh, moved).transformVertex(centre))) *
                share;
    };
    for (auto& [otherMesh, beyond] : ofMeshes) {
        const std::string& domain = meshes[otherMesh]->getName();
        const Variable* other = DataStorage::instance()->getVariable(name, domain);
        if (!other || other->isVector() != variable.isVector())
            continue;
        std::vector<float> there = readElements(*other, type, ElementInterpolant(domain, beyond.elements));
        const FrameMotion motion(*results, domain, true);
        for (size_t i = 0; i < beyond.faces.size(); ++i)
            if (isBetweenFrames[beyond.faces[i]])
                convert(motion, meshes[otherMesh]->getElementCenters()[size_t(beyond.elements[i])], &there[3 * i]);
        const size_t components = variable.isVector() ? 3 : 1;
        for (size_t i = 0; variable.isVector() && i < beyond.moved.size(); ++i)
            if (beyond.moved[i] != 0)
                change(&there[3 * i], [move = joints->getMove(otherMesh, beyond.moved[i])](const Triplet& v) {
                    return move.transformDirection(v);
                });
        for (size_t i = 0; i < there.size(); ++i) {
            const size_t face = beyond.faces[i / components], at = face * components + i % components;
            if (!isDefined(behind[at]) || !isDefined(there[i]))
                continue;
            const double share = beyond.shares[i / components];
            values[at] += float(share * (double(there[i]) - behind[at]));
            if (i % components == 0) {
                if (faces[face].part >= 0) { // the first one beyond it
                    faces[face].offset = faces[face].lean = {};
                    addFoot(face, mesh, getElements()[face], 1);
                }
                addFoot(face, mesh, getElements()[face], -share);
                addFoot(face, otherMesh, beyond.elements[i / components], share, beyond.moved[i / components]);
                faces[face].part = -1 - 2 * int(otherMesh) - isBetweenFrames[face]; // no face set
            }
        }
    }
    if (SurfaceMeans::areAnyBeside(faces))
        SurfaceMeans(faces, findCorners(*meshes[mesh])).moveToMiddles(values, variable.isVector() ? 3 : 1);
    convertOwn(false, [&](size_t i) { return Triplet(faces[i].middle); });
}

} // namespace yol
