#include "Corvane/src/compare/CommonPlace.h"

#include "Corvane/src/compare/OtherNames.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/compare/WithinOthers.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"

#include <array>
#include <optional>
#include <set>

namespace yol {

namespace {

using Parts = std::vector<const Geometry*>;

std::set<std::string> findDomains(const std::vector<Geometry*>& parts) {
    std::set<std::string> domains;
    for (const Geometry* part : parts)
        for (const std::string& domain :
             part->getDomain().empty() ? part->getParentDomains() : std::vector{part->getDomain()})
            domains.insert(domain);
    return domains;
}

// Of the first domain that turns, else none.
FrameMotion findMotion(const std::set<std::string>& domains) {
    std::optional<FrameMotion> motion;
    for (const std::string& domain : domains) {
        const std::string moving =
            SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
        motion.emplace(*OpenCases::getDI(domain, ""), moving, true);
        if (motion->getSpin() != Triplet())
            break;
    }
    return *motion;
}

Parts getMeshes(const std::set<std::string>& domains) {
    Parts meshes;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = DataStorage::instance()->getGeometry(domain))
            meshes.push_back(mesh);
    return meshes;
}

Extents measureReach(const Parts& parts, const FrameMotion& motion) {
    Extents all;
    for (const Geometry* part : parts)
        all.add(measureReach(*part, motion));
    return all;
}

// The same meshes, each node as far from one of the axes and along it as before: a passage of a rotor whose results
// know no speed.
bool haveTurned(const Parts& meshes, const Parts& others) {
    constexpr float rounding = 1e-5f; // of the size
    const auto hasTurnedAbout = [&](size_t axis, const Geometry* mesh, const Geometry* other) {
        const float most = rounding * mesh->getExtents().diagonal();
        const auto isAsFar = [&](Triplet a, Triplet b) {
            return std::abs(std::exchange(a[axis], 0) - std::exchange(b[axis], 0)) <= most &&
                   std::abs(a.length() - b.length()) <= most;
        };
        return std::ranges::equal(mesh->getVertices(), other->getVertices(), isAsFar);
    };
    return std::ranges::any_of(std::array<size_t, 3>{0, 1, 2}, [&](size_t axis) {
        return std::ranges::equal(meshes, others, std::bind_front(hasTurnedAbout, axis));
    });
}

// The middle of its volume, or of its area.
TripletD findMiddle(const Parts& parts) {
    TripletD sum;
    double size = 0;
    const auto add = [&](const TripletYOLVector& places, const FloatYOLVector& shares) {
        for (size_t i = 0; i < places.size(); ++i) {
            sum += TripletD(places[i]) * double(shares[i]);
            size += shares[i];
        }
    };
    for (const Geometry* part : parts)
        add(part->getVertices(), part->getNumElements() > 0 ? part->getVertexVolumes() : part->getVertexAreas());
    return sum * (1 / size);
}

// `ofSize`: by how much of the length along an axis it may reach out.
bool holds(const Extents& outer, const Extents& inner, float ofSize) {
    constexpr float rounding = 1e-4f; // of the whole
    for (size_t axis = 0; axis < 3; ++axis) {
        const float slack = ofSize * std::max(outer.max[axis] - outer.min[axis], inner.max[axis] - inner.min[axis]) +
                            rounding * outer.diagonal();
        if (!(inner.min[axis] >= outer.min[axis] - slack && inner.max[axis] <= outer.max[axis] + slack))
            return false;
    }
    return true;
}

// The faces of what is round are flat, and cut off another part of it in each mesh. Of cuts that differ by as much, the
// part that both share tells more than the whole.
constexpr float atFlatFaces = 0.01f, ofCuts = 0.001f;

enum class Relation { alike, oneInOther, apart };

// In boxes of the same size, a bend to the left and one to the right still lie apart.
Relation compare(const Parts& one, const Parts& other, const FrameMotion& motion, float ofSize = atFlatFaces) {
    constexpr double near = 0.1; // of the size: an obstacle in the flow may have moved
    const Extents a = measureReach(one, motion), b = measureReach(other, motion);
    const bool isIn = holds(a, b, ofSize), isAround = holds(b, a, ofSize);
    if (!isIn || !isAround)
        return isIn || isAround ? Relation::oneInOther : Relation::apart;
    const bool isTurning = motion.getSpin() != Triplet();
    return isTurning || (findMiddle(one) - findMiddle(other)).length() <= near * a.diagonal() ? Relation::alike
                                                                                              : Relation::apart;
}

enum Kind : size_t { arePoints, areLines, areSurfaces, areVolumes };

// What the other case only touches has no more than a line or a point there.
Kind findKind(const std::vector<Geometry*>& parts) {
    Kind kind = arePoints;
    for (const Geometry* part : parts)
        kind = std::max(kind, part->getNumElements() > 0  ? areVolumes
                              : part->getNumFaces() > 0   ? areSurfaces
                              : !part->getLines().empty() ? areLines
                                                          : arePoints);
    return kind;
}

// Also of a group of such.
bool isOfBoundaries(const Geometry* part) {
    const std::vector<Geometry*> parts = findPartsOfGroup(*part);
    return parts.empty() ? !comparedCaseAliasOfPath(part->getName()).empty()
                         : std::ranges::all_of(parts, isOfBoundaries);
}

bool areBoundaries(const std::vector<Geometry*>& parts) {
    return findKind(parts) != areVolumes && std::ranges::all_of(parts, isOfBoundaries);
}

// What flows, or what doesn't. A boundary may belong to both.
std::vector<Geometry*> selectKind(const std::vector<Geometry*>& parts, bool isSolid) {
    std::vector<Geometry*> selected;
    const bool areOfBoth = areBoundaries(parts);
    std::ranges::copy_if(parts, std::back_inserter(selected), [&](const Geometry* part) {
        return (!areOfBoth && findComparedKind(part->getDomain()) != ComparedKind::flows) == isSolid;
    });
    return selected;
}

// In parts of the size in the first case. With metal in the place of air there is more of the one and less of the
// other.
double measureGrowth(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) {
    constexpr std::array measures = {"count", "length", "area", "volume"};
    const auto getSize = [measure = measures[findKind(inFirst)]](const std::vector<Geometry*>& parts) {
        return parts.empty() ? 0 : FunctionCalculator::evaluateOn(parts, {measure, "", "", "", ""}).getVal();
    };
    double size = 0, change = 0;
    for (const bool isSolid : {false, true}) {
        const double first = getSize(selectKind(inFirst, isSolid));
        size += first;
        change = std::max(change, std::abs(first - getSize(selectKind(inSecond, isSolid))));
    }
    return change / size;
}

bool isOneSize(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) {
    constexpr double rounding = 1e-4, ofFlatFaces = 0.005; // a round domain has another volume in each mesh
    return measureGrowth(inFirst, inSecond) <= (findKind(inFirst) == areVolumes ? ofFlatFaces : rounding);
}

// More than flat faces in the place of round ones make.
bool hasGrown(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) {
    constexpr double ofFlatFaces = 0.02;
    return measureGrowth(inFirst, inSecond) > ofFlatFaces && !isCalledOtherwise(inFirst, inSecond);
}

// Also of groups. Walls may have another shape there.
bool areWholeBoundaries(const std::vector<Geometry*>& parts) {
    return std::ranges::all_of(parts, [](const Geometry* part) {
        const std::vector<Geometry*> ofGroup = findPartsOfGroup(*part);
        return ofGroup.empty() ? isWholeInOtherCase(*part) : areWholeBoundaries(ofGroup);
    });
}

// A joint of a rotor and a stator may have moved: what lies between turns with the rotor in one case alone.
bool haveSameFrames(const std::set<std::string>& domains, const std::set<std::string>& others) {
    std::set<std::string> turning, othersTurning;
    std::ranges::copy_if(domains, std::inserter(turning, turning.end()), isTurning);
    std::ranges::copy_if(others, std::inserter(othersTurning, othersTurning.end()), isTurning);
    if (turning.empty() || othersTurning.empty())
        return turning.empty() && othersTurning.empty();
    return (turning == domains && othersTurning == others) ||
           compare(getMeshes(turning), getMeshes(othersTurning), findMotion(turning)) == Relation::alike;
}

bool isSamePlace(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond,
                 const std::set<std::string>& domains, const std::set<std::string>& others) {
    if (areComparedCasesOfOneFile() || domains.empty() || others.empty())
        return true;
    const FrameMotion motion = findMotion(domains);
    const bool areOfBoundaries = areBoundaries(inFirst);
    if (compare({inFirst.begin(), inFirst.end()}, {inSecond.begin(), inSecond.end()}, motion,
                areOfBoundaries || findKind(inFirst) == areVolumes ? atFlatFaces : ofCuts) == Relation::alike)
        return true;
    const Parts meshes = getMeshes(domains), otherMeshes = getMeshes(others);
    return haveTurned(meshes, otherMeshes) ||
           (areOfBoundaries && compare(meshes, otherMeshes, motion) != Relation::apart);
}

// Also where coordinates alone tell the place: volumes have whole cells, and isosurfaces bend with these.
bool isElsewhereInEachMesh(const GeometricZAQObject& place) {
    return isMovedByValues(place) || isOrHasSource(place, [](const GeometricZAQObject& one) {
               return one.getType() == "ISOSURFACE" || one.getType() == "VOLUME";
           });
}

// Whether both cases have the whole of a cut or of domains, though its ends differ as the flat faces of two meshes do.
bool haveSameEnds(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond,
                  const std::set<std::string>& domains, const std::set<std::string>& others) {
    constexpr float ofFlatFaces = 0.1f; // more where a round wall is cut lengthwise
    return measureGrowth(inFirst, inSecond) <= ofFlatFaces &&
           compare({inFirst.begin(), inFirst.end()}, {inSecond.begin(), inSecond.end()}, findMotion(domains),
                   ofFlatFaces) == Relation::alike &&
           std::ranges::all_of(inFirst, [&](const Geometry* part) { return isWithinOthers(*part, others); }) &&
           std::ranges::all_of(inSecond, [&](const Geometry* part) { return isWithinOthers(*part, domains); });
}

// The same. Several functions may ask for one place, and a vector's components do.
bool areKnownToHaveSameEnds(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond,
                            const std::set<std::string>& domains, const std::set<std::string>& others) {
    const DomainGeometry* const mesh =
        domains.empty() ? nullptr : DataStorage::instance()->getDomainGeometry(*domains.begin());
    std::vector<uint64_t> revisions = getRevisions(inFirst);
    std::ranges::copy(getRevisions(inSecond), std::back_inserter(revisions));
    return mesh && mesh->getKept<LastUsed<std::vector<uint64_t>, bool>>().get(
                       revisions, [&] { return haveSameEnds(inFirst, inSecond, domains, others); });
}

// A plane may lie on the other side of a wall that has moved across it.
bool lieInSameFlows(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) {
    const std::shared_ptr<const SeparateFlows> flows = SeparateFlows::find();
    const auto findFlows = [&](const std::vector<Geometry*>& parts) {
        std::set<int> found;
        for (const Geometry* part : parts)
            if (part->getInterpolant())
                for (const int flow : flows->listFlows(*part->getInterpolant()))
                    found.insert(flow);
        return found;
    };
    return !flows->isAny() || findKind(inFirst) == areVolumes || areBoundaries(inFirst) ||
           findFlows(inFirst) == findFlows(inSecond);
}

} // namespace

FunctionCalculator::Common findCommonPlace(const std::string& variable, bool isIntegral,
                                           const std::vector<Geometry*>& inFirst,
                                           const std::vector<Geometry*>& inSecond) {
    using enum FunctionCalculator::Common;
    if (inFirst.empty() || inSecond.empty() || findKind(inFirst) != findKind(inSecond))
        return points;
    const GeometricZAQObject* const place = GeometricZAQObject::find(inFirst.front()->getName());
    const std::set<std::string> domains = findDomains(inFirst), others = findDomains(inSecond);
    if ((place && isElsewhereInEachMesh(*place)) || !lieInSameFlows(inFirst, inSecond) ||
        (StationaryFrame::isSeenFromDomain(variable) && !haveSameFrames(domains, others)))
        return points;
    if (isIntegral && hasGrown(inFirst, inSecond))
        return integrals;
    const bool isOnePlace = isSamePlace(inFirst, inSecond, domains, others);
    if ((isOnePlace && isOneSize(inFirst, inSecond)) ||
        (!areBoundaries(inFirst) && areKnownToHaveSameEnds(inFirst, inSecond, domains, others)))
        return whole;
    if (!isOnePlace)
        return part;
    return findKind(inFirst) == areSurfaces && areWholeBoundaries(inFirst) && areWholeBoundaries(inSecond) ? reshaped
                                                                                                           : part;
}

} // namespace yol
