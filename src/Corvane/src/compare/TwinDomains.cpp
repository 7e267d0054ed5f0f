/*
 * Finds which domain of the other compared case stands for a domain of this one, and which meshes
 * there may lend it values. getSourceDomains proposes a twin by path or because it is the only
 * one, findTwinDomain replaces it where the boxes show that another has taken its place, and
 * findThoseThatGoOn drops neighbours beyond a joint that both cases share. seeFromTwins then
 * converts what was taken from meshes whose frames move otherwise than the twin's. The frames are
 * compared in findOtherFrames, which needs the twin's case to be open, and the kinds of domains in
 * findComparedKind.
 */
#include "Corvane/src/compare/TwinDomains.h"

#include "Corvane/src/compare/SolidsInPlace.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"

#include <optional>

namespace yol {

namespace {

// Points that a thread takes at a time; large, since each needs but a few operations.
constexpr size_t pointsInBlock = 1 << 16;

// From 0 for boxes that lie apart to 1 for equal ones.
float findLikeness(const Extents& one, const Extents& other) {
    // The product over the axes of the common length by the whole one. Boxes from 0 to 2 and from
    // 1 to 3 along x that agree along y and z have 1 of 3 in common there, which gives 1/3.
    float likeness = 1;
    for (size_t axis = 0; axis < 3; ++axis) {
        const float common = std::min(one.max[axis], other.max[axis]) - std::max(one.min[axis], other.min[axis]),
                    whole = std::max(one.max[axis], other.max[axis]) - std::min(one.min[axis], other.min[axis]);
        // An axis along which both are flat and in the same plane says nothing and would divide by
        // zero. A gap along one axis makes common negative, which counts as 0 and so makes the
        // whole product 0.
        if (whole > 0)
            likeness *= std::max(0.f, common) / whole;
    }
    return likeness;
}

// The mesh that tells how a domain or a copy of it moves: the results say so of domains only, and copies go along.
const DomainGeometry* getMovingMesh(const std::string& path) {
    return DataStorage::instance()->getDomainGeometry(
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path));
}

// How far a mesh reaches from the axis of a motion, and along it: the same however far it has turned.
Extents measureReach(const Geometry& mesh, const FrameMotion& motion) {
    // The speed of the motion at a point by the rate of its spin is the distance from the axis,
    // and the part of the point along the spin is its height. With a spin of (0, 0, 100) about the
    // origin, the point (3, 4, 7) moves at 500 and becomes (5, 7, 0). The spin must not be zero,
    // which findReach sees to. The third number stays 0, so that axis agrees between any two
    // meshes.
    const TripletYOLVector& points = mesh.getVertices();
    TripletYOLVector places(points.size());
    Triplet* const out = places.data();
    const Triplet spin = motion.getSpin();
    const float speed = spin.length();
    parallelFor(points.size(), pointsInBlock, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            out[i] = Triplet(motion.at(points[i]).length() / speed, points[i].dot(spin) / speed, 0);
    });
    Extents reach = getExtents(places);
    reach.min[0] = 0; // where the axis runs through, it is that of any node beside it
    return reach;
}

// The same, or the box without an axis. Known until the mesh changes.
const Extents& findReach(const DomainGeometry& mesh, const FrameMotion& motion) {
    if (motion.getSpin() == Triplet())
        return mesh.getExtents();
    // The spin and the velocity at the origin describe a rigid motion completely, so these six
    // numbers serve as the key.
    const Triplet spin = motion.getSpin(), atOrigin = motion.at({});
    using ByMotion = std::map<std::array<float, 6>, Extents>;
    // A new entry is empty until it is measured below. The reference that is returned stays valid
    // when others are added, since a map does not move its entries.
    const auto [known, isNew] =
        mesh.getKept<ByMotion>().try_emplace({spin[0], spin[1], spin[2], atOrigin[0], atOrigin[1], atOrigin[2]});
    if (isNew)
        known->second = measureReach(mesh, motion);
    return known->second;
}

// Whether two meshes fill the same room around the axis of a motion. Each bound may differ by a
// thousandth of the first one's size, or by a millionth of its greatest coordinate where that is
// more, as for a small mesh far from the origin. A rotor that reaches from 0 to 0.5 from the axis
// may thus differ by 0.0005 there. A mesh that is not there reaches as far as none.
bool reachAsFar(const DomainGeometry* one, const DomainGeometry* other, const FrameMotion& motion) {
    constexpr float ofSize = 1e-3f, rounding = 1e-6f;
    if (!one || !other)
        return false;
    const Extents &a = findReach(*one, motion), &b = findReach(*other, motion);
    for (size_t axis = 0; axis < 3; ++axis) {
        const float most = std::max(ofSize * (a.max[axis] - a.min[axis]),
                                    rounding * std::max(std::abs(a.min[axis]), std::abs(a.max[axis])));
        // Put as a negation so that a bound that is not a number counts as different.
        if (!(std::abs(a.min[axis] - b.min[axis]) <= most && std::abs(a.max[axis] - b.max[axis]) <= most))
            return false;
    }
    return true;
}

// Those whose frames move otherwise than the twin's.
std::set<std::string> findOtherFrames(const std::string& twin, const Names& domains) {
    // The twin goes first, so its frame is number 0 and that of domains[i] stands at i + 1. Copies
    // are asked about by their masters, but are returned under their own paths.
    std::vector<const DomainGeometry*> meshes{getMovingMesh(twin)};
    std::ranges::transform(domains, std::back_inserter(meshes), getMovingMesh);
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, *OpenCases::getDI(twin, ""));
    std::set<std::string> found;
    for (size_t i = 0; i < domains.size(); ++i)
        if (frames[i + 1] != 0)
            found.insert(domains[i]);
    return found;
}

// What a variable is made of in the results that each domain's own frame sees. `seen`: the names that have been looked
// at, since a formula may name itself.
void findSources(const std::string& variable, std::set<std::string>& seen, std::set<std::string>& found) {
    // The name is entered before its formula is followed, which ends the recursion for formulas
    // that name each other. What does not depend on the frame is left out along with all that it
    // is made of.
    if (!seen.insert(variable).second || !dependsOnFrame(variable))
        return;
    // A component leads to its vector, because only a whole vector can be converted to another
    // frame. A formula leads to the variables it uses, and anything else is a source itself.
    const ZAQObject* const object = DataStorage::instance()->getVariableObject(variable);
    if (object && object->getValue("Recipe") == "Vector Component")
        findSources(object->getValue("Variable"), seen, found);
    else if (!isFormula(variable))
        found.insert(variable);
    else
        for (const std::string& used : ExpressionEvaluator::getVariablesUsed(getFormulas(variable), false, variable))
            findSources(used, seen, found);
}

} // namespace

// A case that is not found has no domains, and paths without an object are dropped like those that
// are not available.
Names getAvailableDomains(const std::string& alias) {
    const ZAQObject* object = CaseObjects::findCase(resolveComparisonCaseName(alias, false));
    Names domains = object ? StringUtilities::stringToVector(object->getValue("Available Domains"), ',') : Names();
    std::erase_if(domains, [](const std::string& path) {
        const GeometricZAQObject* domain = GeometricZAQObject::find(path);
        return !domain || !domain->isAvailable();
    });
    return domains;
}

// The twin is sought among the masters first and exchanged for a copy at the end. What is left in
// others are all meshes of the other case but the twin; when that is a copy, its master stays
// among them. A path that belongs to neither case gets no sources at all.
Sources getSourceDomains(const std::string& path) {
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    const std::string alias = comparedCaseAliasOfPath(domain);
    if (alias.empty())
        return {};
    const Names theirs = getAvailableDomains(alias == "Case:1" ? "Case:2" : "Case:1");
    Sources sources{"", SupplementaryGeometryUtilities::getAllDomainGeometryPaths(theirs, false)};
    // Without a namesake the only domain there will do, if this case has just one as well or the
    // domain is no solid. A solid among several has to lie in its place.
    if (const std::string same = mapPathToOtherComparedCase(domain); std::ranges::count(theirs, same) > 0)
        sources.twin = same;
    else if (theirs.size() == 1 &&
             (getAvailableDomains(alias).size() == 1 || !PostGeometryVariableProvider::isSolid(domain) ||
              isInPlaceOf(path, theirs.front())))
        sources.twin = theirs.front();
    // Comes before the search for a copy, so that no copy of a domain of another kind is taken.
    if (!sources.twin.empty() && !areOfOneKind(domain, sources.twin))
        sources.twin.clear();
    // Copy 2 is compared with copy 2 of the twin. If the other case does not have that one, the
    // master remains the twin.
    if (const int copy = SupplementaryGeometryUtilities::getInstance(path); copy > 0 && !sources.twin.empty())
        if (const std::string same = SupplementaryGeometryUtilities::makeSupplementaryGeometryPath(sources.twin, copy);
            std::ranges::count(sources.others, same) > 0)
            sources.twin = same;
    std::erase(sources.others, sources.twin);
    // A solid without a twin may take values only from what lies in its place, while a fluid keeps
    // all the others.
    if (sources.twin.empty() && PostGeometryVariableProvider::isSolid(domain))
        std::erase_if(sources.others, [&](const std::string& other) { return !isInPlaceOf(path, other); });
    return sources;
}

bool isTurning(const std::string& domain) {
    // The results of the domain's case must be open and its mesh there, since both are used
    // unchecked.
    return FrameMotion(*OpenCases::getDI(domain, ""), getMovingMesh(domain)->getName(), true).getSpin() != Triplet();
}

// Certain solids are settled first, then what cannot be a solid, for which an empty path counts
// too. Only what is left in doubt needs the namesake.
ComparedKind findComparedKind(const std::string& domain) {
    if (PostGeometryVariableProvider::isSolid(domain))
        return ComparedKind::solid;
    if (domain.empty() || !mayBeSolid(domain))
        return ComparedKind::flows;
    const std::string twin = mapPathToOtherComparedCase(
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
    // Where both namesakes are in doubt, each finds the other so and both rest, which lets
    // areOfOneKind pair them.
    return twin.empty() || isSolid(twin) ? ComparedKind::solid
           : mayBeSolid(twin)            ? ComparedKind::rests
                                         : ComparedKind::flows;
}

bool areOfOneKind(const std::string& domain, const std::string& other) {
    return findComparedKind(domain) == findComparedKind(other);
}

bool areBothFluids(const std::string& domain, const std::string& other) {
    return findComparedKind(domain) != ComparedKind::solid && findComparedKind(other) != ComparedKind::solid;
}

std::string findTwinDomain(const std::string& domain, const Geometry& mesh, const std::string& ofSameName,
                           const Names& others) {
    // Another domain must be at least 0.25 alike and twice as alike as the namesake. For a
    // namesake at 0.3 that turns while the domain does not, another one needs 0.6; for one at
    // 0.05, the least of 0.25 holds.
    constexpr float touching = 0.01f, least = 0.25f, clearly = 2;
    const auto likenessOf = [&](const std::string& path) {
        const Geometry* const other = path.empty() ? nullptr : DataStorage::instance()->getGeometry(path);
        return other ? findLikeness(mesh.getExtents(), other->getExtents()) : 0;
    };
    const float ofName = likenessOf(ofSameName);
    float greatest = std::max(least, clearly * ofName);
    // From a likeness of 0.5 on, no other can be more than twice as alike, so the namesake stays.
    // It also stays if the boxes overlap a little and both turn or neither does. The likeness is
    // tested first because isTurning needs a mesh, and a namesake that is missing has a likeness
    // of 0.
    if (greatest >= 1 || (ofName > touching && isTurning(domain) == isTurning(ofSameName))) // it may have shrunk
        return ofSameName;
    std::string found = ofSameName;
    for (const std::string& path : others) {
        const float likeness = likenessOf(path);
        // An equal likeness passes on purpose: after one at 0.8, a second at 0.8 brings back the
        // namesake, and a third at 0.9 is taken again. A copy can only be replaced by one of the
        // same number.
        if (likeness < greatest || !areOfOneKind(domain, path) ||
            SupplementaryGeometryUtilities::getInstance(domain) != SupplementaryGeometryUtilities::getInstance(path))
            continue;
        found = likeness > greatest ? path : ofSameName; // several can be meant
        greatest = likeness;
    }
    return found;
}

Names findThoseThatGoOn(const std::string& domain, const std::string& twin, const Names& others, const Names& own) {
    const std::set<std::string> elsewhere = findOtherFrames(twin, others);
    const TROVDIImp& results = *OpenCases::getDI(twin, "");
    const DomainGeometry* const there = getMovingMesh(twin);
    const FrameMotion ofTwin(results, there->getName(), true);
    // A joint is an old one if the twin reaches as far as the domain here, and the mesh beside it
    // as far as some mesh of this case. If either has changed, the mesh stays, since it may cover
    // what belongs to the domain here.
    const auto hasOldJoint = [&](const std::string& path) {
        const DomainGeometry* const other = getMovingMesh(path);
        const FrameMotion ofOther(results, other->getName(), true);
        // Both sides are measured about one axis, so that the angle to which a rotor has turned
        // does not matter. Beside a twin at rest it is the neighbour's axis; where neither spins,
        // the plain boxes are compared.
        const FrameMotion& motion = ofTwin.getSpin() == Triplet() ? ofOther : ofTwin;
        // The namesake is tried first as the likeliest one; a path without a mesh just does not
        // match.
        const auto isHere = [&](const std::string& here) { return reachAsFar(getMovingMesh(here), other, motion); };
        return reachAsFar(getMovingMesh(domain), there, motion) &&
               (isHere(mapPathToOtherComparedCase(other->getName())) || std::ranges::any_of(own, isHere));
    };
    Names found = others;
    std::erase_if(found, [&](const std::string& path) { return elsewhere.contains(path) && hasOldJoint(path); });
    return found;
}

// Keeps the order of what is there and appends the rest in its own order; a name that comes twice
// in more is added once.
void addMissing(const Names& more, Names& domains) {
    for (const std::string& domain : more)
        if (std::ranges::find(domains, domain) == domains.end())
            domains.push_back(domain);
}

Names findThoseInOneFrame(const Names& domains) {
    // A single domain needs no comparison, and an empty list has no front to ask for.
    const std::set<std::string> elsewhere =
        domains.size() > 1 ? findOtherFrames(domains.front(), domains) : std::set<std::string>();
    Names found = domains;
    std::erase_if(found, [&](const std::string& domain) { return elsewhere.contains(domain); });
    return found;
}

void seeFromTwins(const Twins& twins, const Interpolant& way, const TripletYOLVector& points, Variable& values) {
    struct Change {
        FrameMotion outwards, inwards;
    };
    const Names& sources = way.getDomains();
    // One entry for each pair of twin and source, empty where both have the same frame. With three
    // sources, twin 1 and source 2 stand at 1 * 3 + 2 = 5.
    std::vector<std::optional<Change>> changes(twins.domains.size() * sources.size());
    for (size_t t = 0; t < twins.domains.size(); ++t) {
        const std::string& twin = twins.domains[t];
        const std::set<std::string> elsewhere = twin.empty() ? std::set<std::string>() : findOtherFrames(twin, sources);
        for (size_t s = 0; s < sources.size(); ++s)
            if (elsewhere.contains(sources[s])) {
                const TROVDIImp& results = *OpenCases::getDI(twin, "");
                // Outwards leads from the frame of the source to the one at rest, inwards from
                // there to that of the twin.
                changes[t * sources.size() + s] = {{results, getMovingMesh(sources[s])->getName(), true},
                                                   {results, getMovingMesh(twin)->getName(), false}};
            }
    }
    // Leaves the values untouched where nothing changes. It also ensures that the table has an
    // entry 0, which findChange reads for points without a domain.
    if (std::ranges::none_of(changes, &std::optional<Change>::has_value))
        return;
    // Null for a point that found no twin or no source, or whose two frames agree; such a point
    // keeps its value.
    const auto findChange = [&](size_t point) -> const Change* {
        const int twin = twins.toThem ? twins.toThem->getDomainNumber(point) : 0, source = way.getDomainNumber(point);
        const auto& change = changes[twin < 0 || source < 0 ? 0 : size_t(twin) * sources.size() + size_t(source)];
        return twin < 0 || source < 0 || !change ? nullptr : &*change;
    };
    // Works on a copy and returns it. Each thread writes only the points of its own block.
    const auto changeAll = [&](auto all, const auto& see) {
        auto* const out = all.data();
        parallelFor(all.size(), pointsInBlock, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const Change* const change = findChange(i))
                    out[i] = see(*change, i, out[i]);
        });
        return all;
    };
    // A variable counts as a velocity if there is one of the same name for the stationary frame.
    // Other vectors cannot be converted and become undefined.
    const bool isVelocity = DataStorage::instance()->hasVariableObject(values.getName() + " in Stn Frame");
    const auto seeVector = [&](const Change& change, size_t i, const Triplet& value) {
        // Both steps are taken at the same point, since the speed of a frame depends on the place.
        // Beside a rotor whose rim passes at 30 m/s, a flow at rest in its frame of 10 m/s the
        // same way becomes one of -20 m/s.
        return value.isUndefined() || !isVelocity
                   ? Triplet::undefined()
                   : change.inwards.convert(change.outwards.convert(value, points[i]), points[i]);
    };
    // Any scalar is lost where the frame changes, so only those that depend on it may be passed
    // in; findSources picks them for the other overload.
    const auto seeScalar = [](const Change&, size_t, float) { return UNDEFINED; };
    for (const VarType type : values.getAllTypes(VarLocation::Vertex))
        if (auto* const vector = dynamic_cast<VectorVariable*>(&values)) {
            vector->setTripletValues(changeAll(vector->getTripletValues({type}), seeVector), {type});
        } else {
            auto& scalar = dynamic_cast<ScalarVariable&>(values);
            scalar.setFloatValues(changeAll(FloatYOLVectorConcrete(scalar.getFloatValues({type})), seeScalar), {type});
        }
}

void seeFromTwins(const Twins& twins, Geometry& place, const std::string& variable) {
    std::set<std::string> seen, sources;
    findSources(variable, seen, sources);
    // The sources are converted rather than the variable itself, since a formula of velocities can
    // be worked out again from them while its result cannot be converted. Sources that the place
    // lacks are passed over.
    for (const std::string& source : sources)
        if (const Variable* const values = place.getVariable(source)) {
            std::unique_ptr<Variable> seen = values->clone();
            seeFromTwins(twins, *place.getInterpolant(), place.getVertices(), *seen);
            place.addVariable(std::move(seen), VarLocation::Vertex);
        }
}

} // namespace yol
