/*
 * Works out which part of the loaded machines a turbo surface or line is meant for, and reads and
 * checks its parameters. The constructor of TurboScope first brings the cylindrical coordinates of
 * the loaded domains up to date, then gathers the ranges of the whole machines and the object's
 * own domains; the other methods build on these lists. Wrong values leave by an exception, so
 * callers go on with checked ones only. A scope refers to its object and must not outlive it.
 */
#include "Corvane/src/turbo/TurboBuilders.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

// Null if the variable is not a blade-aligned one; callers then leave the value as it is.
static const BladeAlignedMesh* findBladeAlignedMesh(const std::string& domain, CoordVariable variable) {
    if (variable != CoordVariable::BAStreamwiseLocation && variable != CoordVariable::BAStreamwiseLocationLinear)
        return nullptr;
    return CTransformDB::instance()->getObjectByDomainPath(domain).getBladeAlignedMesh(
        domain, variable == CoordVariable::BAStreamwiseLocation ? BAStreamwiseLocationType::Standard
                                                                : BAStreamwiseLocationType::Linear);
}

// Needs a count of two or more, as it divides by count - 1; readCount() sees to that. From 0 to 1
// with 5 values, index 1 gives 0.25 and index 4 exactly 1.
float Interval::at(size_t index, size_t count) const {
    return static_cast<float>(std::lerp<double>(min, max, static_cast<double>(index) / static_cast<double>(count - 1)));
}

TurboScope::TurboScope(const GeometricZAQObject& object) : object_(object) {
    const Names own = object.getAvailableDomainNameList();
    const std::set<std::string> loaded = DataStorage::instance()->getLoadedDomains();
    // The object waits for the meshes only: waiting for the components would close a circle through their lines.
    for (const std::string& domain : loaded)
        if (const auto* domainObject = SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath(domain))
            domainObject->findScheduler("cylindrical")->update(false);

    std::set<std::string> cases; // other machines may be loaded beside these
    std::ranges::transform(own, std::inserter(cases, cases.end()), getPathOfCase);
    CTransformDB& transforms = *CTransformDB::instance();
    // The ends start swapped, so the first range sets both; UNDEFINED must be greater than any
    // real value for this. If no domain has coordinates they stay swapped, and contains() is false
    // for every value.
    streamwise = theta = {UNDEFINED, -UNDEFINED};
    const auto widen = [](Interval& whole, double min, double max) {
        whole = {std::min(whole.min, static_cast<float>(min)), std::max(whole.max, static_cast<float>(max))};
    };
    for (const std::string& domain : loaded) {
        if (!cases.contains(getPathOfCase(domain)))
            continue;
        const Names paths = transforms.getObjectByDomainPath(domain).getMeshes(domain);
        const auto coordinates = paths.empty() ? std::nullopt : transforms.getCoordinates(domain);
        if (!coordinates)
            continue;
        const ThetaRange range = transforms.getObjectByDomainPath(domain).getThetaRange(paths);
        widen(theta, range.min, range.max);
        // Each component is one unit long from its offset: offsets 0 and 1 make 0 to 2.
        for (const CTransformImp_XYZ2MTS* component : coordinates->components)
            widen(streamwise, component->getOffset(), component->getOffset() + 1);
        // Comes after the widening, so that domains outside the object's list still count for the
        // ranges.
        if (std::ranges::find(own, domain) == own.end())
            continue;
        // turboDomains is thus a part of cylindricalDomains, and both are sorted by path, as the
        // loaded domains come from a set.
        cylindricalDomains.push_back(domain);
        if (!coordinates->components.empty())
            turboDomains.push_back(domain);
    }
}

// The first domain of a component stands for it, and its other blocks are passed over: if A1 and
// A2 are blocks of one row and B is alone, A1 and B are found.
Names TurboScope::findFirstBlocks() const {
    Names found;
    std::set<std::string> known;
    for (const std::string& domain : turboDomains)
        if (!known.contains(domain)) {
            found.push_back(domain);
            for (const std::string& block : CTransformDB::instance()->getObjectByDomainPath(domain).getBlocks(domain))
                known.insert(block);
        }
    return found;
}

float TurboScope::getRealLocation(CoordVariable variable, float value) const {
    CTransformDB& transforms = *CTransformDB::instance();
    // The coordinates are used without a test, as the constructor lets only domains that have them
    // into turboDomains.
    const auto owns = [&](const std::string& domain) { return transforms.getCoordinates(domain)->getOwner(value); };
    const auto owner = std::ranges::find_if(turboDomains, owns);
    if (owner == turboDomains.end()) {
        const auto ends = [&](const std::string& domain) {
            return transforms.getCoordinates(domain)->getComponent(value);
        };
        // With components from 0 to 1 and from 1 to 2, the value 1 belongs to the second. If the
        // object has only the first, none owns it, and the nearest float below 1 is taken. A value
        // that no component reaches stays.
        return std::ranges::any_of(turboDomains, ends) ? std::nextafter(value, 0.f) : value;
    }
    const BladeAlignedMesh* mesh = findBladeAlignedMesh(*owner, variable);
    return mesh ? mesh->getRealBAStreamwiseLocation(value) : value;
}

float TurboScope::getStreamwiseLocation(const std::string& domain, CoordVariable variable, float value, float atSpan) {
    const BladeAlignedMesh* mesh = findBladeAlignedMesh(domain, variable);
    return mesh ? mesh->getStreamwiseLocation(value, atSpan) : value;
}

Interval TurboScope::getStreamwiseInterval(const CTransformImp_XYZ2MTS& component) {
    const MeridionalMesh& mesh = component.getBackgroundMesh();
    // The upper end comes from the mesh through toPlace(), not from offset + 1, so it has the same
    // rounding as other places converted that way.
    return {component.getOffset(), component.toPlace(mesh.placeOf(1, 0)).streamwise};
}

void TurboScope::refuse(const UserMsg& why, const CodePlace& place) const {
    throw data::invalid(why, place);
}

void TurboScope::refuseWithout(const char* variable, const CodePlace& place) const {
    throw data::notFound(
        UserMsg("Cannot find turbo variable '%1'.\nTurbo mode may not be initialized properly.").arg(variable), place);
}

// Both ends are allowed. NaN is refused, as it fails every comparison, and so is any value if the
// interval's ends are swapped.
float TurboScope::require(float value, const Interval& allowed, const char* message) const {
    if (!allowed.contains(value))
        refuse(UserMsg(message).arg(value).arg(allowed.min).arg(allowed.max));
    return value;
}

size_t TurboScope::readCount(const char* parameter, const char* message) const {
    const int count = object_.getIntValue(parameter);
    // Tested while still an int: a negative number would become a huge size_t.
    if (count < 2)
        refuse(UserMsg(message));
    return static_cast<size_t>(count);
}

MeridionalPoint TurboScope::readPoint(const char* parameter, bool isCartesian, const std::string& domain) const {
    const std::vector<float> values = object_.getFloatArray(parameter);
    const size_t needed = isCartesian ? 3 : 2;
    // Values beyond those needed are ignored.
    if (values.size() < needed)
        refuse(UserMsg("Parameter '%1' must be defined by %2 float values.").arg(parameter).arg(needed));
    if (!isCartesian)
        return {values[0], values[1]};
    // The domain matters only here and must have coordinates, as those in cylindricalDomains do.
    // About the z axis, the point 3, 4, 10 has the radius 5.
    return CTransformDB::instance()->getCoordinates(domain)->cylindrical.toMeridional(
        {values[0], values[1], values[2]});
}

} // namespace yol
