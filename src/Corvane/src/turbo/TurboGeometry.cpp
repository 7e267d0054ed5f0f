/*
 * Supplies the values of variables on the part of a turbo surface or line that lies in one domain.
 * makeVariable tries in turn a component of a turbo vector or average, a circumferential average
 * and a turbo coordinate, and leaves anything else to the base class. Averages are computed along
 * circles, from stations, or copied from another object. Places and circles are found once and
 * kept; deleteAverages drops the circles and the local variables, so that a later request makes
 * them again.
 */
#include "Corvane/src/turbo/TurboGeometry.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/TurboGeometricZAQObject.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

// Null for other variables.
static const ZAQObject* findComponentObject(const std::string& name) {
    // Only a variable with the recipe "Vector Component" counts, so callers can read its vector
    // and index without another test.
    const ZAQObject* const object = VariableUtilities::findVariableObject(name);
    return object && object->getValue("Recipe") == "Vector Component" ? object : nullptr;
}

Variable* TurboGeometry::makeVariable(const std::string& name, bool isExpression, VarLocation location) {
    if (isExpression || includes(location, VarLocation::FaceAndElement))
        return Geometry::makeVariable(name, isExpression, location);
    if (const ZAQObject* object = findComponentObject(name)) {
        // The component is cut out of the vector made for this geometry, so it agrees with it.
        // "Component Index" counts from 1 and the argument from 0: index 3 becomes 2.
        const std::string vector = object->getValue("Variable");
        if (TurboVariables::findEntry(vector) || AverageName::parse(vector))
            return makeComponentVariable(vector, name, object->getIntValue("Component Index") - 1, VarLocation::Vertex);
    }
    // An average that cannot be made here yields null, and the search goes on below.
    if (const std::optional<AverageName> average = AverageName::parse(name))
        if (Variable* values = makeAverage(*average))
            return values;

    const TurboVariables::Entry* entry = TurboVariables::findEntry(name, getDomain());
    const auto coordinates = entry ? CTransformDB::instance()->getCoordinates(getDomain()) : std::nullopt;
    // Cylindrical entries need only the axis. The others also need an initialised component,
    // without which the base class has to find the values.
    if (!coordinates || (!entry->isCylindrical && coordinates->components.empty()))
        return Geometry::makeVariable(name, isExpression, location);
    // An empty span marks places that are not yet known, so those set by a builder are not
    // overwritten. On a slice the found span is replaced by the exact one, the same for each
    // vertex.
    if (!entry->isCylindrical && places.span.empty()) {
        places = coordinates->find(*this);
        if (exactSpan)
            places.span = FloatYOLVectorConcrete(places.span.size(), *exactSpan);
    }
    return keep(name, TurboVariables::makeValues(*entry, getDomain(), *this, places.streamwise, places.span));
}

std::unique_ptr<CutPart> TurboGeometry::makeShared(Geometry&& rest) const {
    // Only the exact span is handed on. Places and circles belong to particular vertices, so the
    // part finds its own; without stations it has no averages by area or mass.
    auto part = std::make_unique<TurboGeometry>(std::move(rest), true);
    part->exactSpan = exactSpan;
    return part;
}

const Variable* TurboGeometry::getOwnVariable(const std::string& name) {
    return AverageName::parse(name) ? getVariable(name) : nullptr;
}

std::string TurboGeometry::findBorrowedAlone(const Names& variables) const {
    const GeometricZAQObject* const object = GeometricZAQObject::find(getName());
    std::string borrowed;
    // One average of this object is enough to return an empty text. On Inlet, "Pressure ACA on
    // Inlet - Pressure ACA on Outlet" gives nothing, while "Pressure ACA on Outlet" alone gives
    // that name. A component counts as the average it is taken from.
    for (const std::string& name : findVariableSources(variables, getDomain())) {
        const ZAQObject* const component = findComponentObject(name);
        const auto average = AverageName::parse(component ? component->getValue("Variable") : name);
        if (average && object && average->object == object->getName())
            return "";
        if (average)
            borrowed = name;
    }
    return borrowed;
}

Variable* TurboGeometry::keep(const std::string& name, std::unique_ptr<Variable> values) {
    if (values)
        values->setName(name);
    return addVariable(std::move(values), VarLocation::Vertex);
}

Variable* TurboGeometry::makeAverage(const AverageName& name) {
    auto* object = dynamic_cast<TurboGeometricZAQObject*>(GeometricZAQObject::find(getName()));
    if (!object || !CTransformDB::instance()->getCoordinates(getDomain()))
        return nullptr;
    // An average that bears another object's name is borrowed, and by lines only, since it is
    // matched point by point.
    if (name.object != object->getName())
        return object->isA("line") ? keep(name.toString(), borrowAverage(name, *object)) : nullptr;
    if (!object->createCircAverageVarZAQObject(name))
        return nullptr;
    if (name.mode == "Length")
        return keep(name.toString(),
                    averageByLength(name.variable, object->getIntValue("Maximum Number of Sampling Points")));
    // Without stations this is an error and not null, so the user learns why instead of seeing a
    // search that fails. addColourAverage avoids it by looking at the stations first.
    if (stations.empty())
        throw data::invalid(object->isA("line") ? UserMsg("Invalid line option for circumferential averaging")
                                                : UserMsg("%1: only a sampled surface of constant theta in turbo "
                                                          "components is averaged by area or mass. Others are averaged "
                                                          "by length.")
                                                      .arg(object->getName()));
    return keep(name.toString(), averageByStations(name, stations, *this));
}

std::unique_ptr<Variable> TurboGeometry::averageByLength(const std::string& variable, int count) {
    if (count < 2)
        throw data::invalid(UserMsg("Parameter '%1' must have a value greater than or equal to %2.")
                                .arg("Maximum Number of Sampling Points")
                                .arg(2));
    // The circles serve all variables averaged by length. The count matters only when they are
    // built, so after a change of it deleteAverages has to be called first. The set drops meshes
    // that several parent domains share.
    if (!circles_) {
        std::set<std::string> meshes;
        for (const std::string& domain : getParentDomains())
            for (const std::string& mesh : CTransformDB::instance()->getObjectByDomainPath(domain).getMeshes(domain))
                meshes.insert(mesh);
        circles_ = std::make_unique<CircumferentialLines>(*this, Names(meshes.begin(), meshes.end()), count);
    }
    return circles_->average(variable, *this);
}

// Lines with equally many points are compared point by point: "Pressure ACA on Inlet - Pressure ACA on Outlet". Of
// several machines each is compared with itself: places of a case that has its own part of this line belong to that.
std::unique_ptr<Variable> TurboGeometry::borrowAverage(const AverageName& name, TurboGeometricZAQObject& line) const {
    auto* other = dynamic_cast<TurboGeometricZAQObject*>(GeometricZAQObject::find(name.object, "turbo-object"));
    if (!other)
        return nullptr;
    const auto caseOf = [](const Geometry* part) { return getPathOfCase(part->getDomain()); };
    const auto isOwn = [&](const Geometry* part) { return caseOf(part) == caseOf(this); };
    std::set<std::string> casesOfLine;
    for (const Geometry* part : line.getGeometryInStorage())
        casesOfLine.insert(caseOf(part));
    std::vector<Geometry*> candidates = other->getGeometry();
    // If this line lies in cases A and B and the other in A, B and C, the part in A may borrow
    // from A and C but not from B.
    std::erase_if(candidates, [&](const Geometry* part) { return !isOwn(part) && casesOfLine.contains(caseOf(part)); });
    std::ranges::stable_partition(candidates, isOwn);
    // The same domain is tried first, then the same case, then the rest. The first entry may be
    // null, which the loop passes over.
    candidates.insert(candidates.begin(), other->getGeometry(getDomain()));
    for (Geometry* candidate : candidates)
        if (candidate && candidate->getNumVertices() == getNumVertices())
            if (const Variable* values = candidate->getVariable(name.toString()))
                return values->clone();
    return nullptr;
}

void TurboGeometry::deleteAverages() {
    circles_.reset();
    // The names are collected first, since deleting changes what is being listed. All stored local
    // variables go, not only averages.
    Names names;
    for (const Variable* variable : getStoredVariables(VarType::Local))
        names.push_back(variable->getName());
    for (const std::string& name : names)
        deleteVariable(name);
}

void lookUpInDomains(Geometry& geometry, const Names& domains) {
    // The walls are flat faces, so points on the round shroud lie a little outside them.
    const float percent = std::max(0.1f, Preferences::instance()->getFloatValue("Interpolation Tolerance"));
    std::vector<const Geometry*> meshes;
    for (const std::string& domain : domains)
        meshes.push_back(DataStorage::instance()->getGeometry(domain));
    if (auto places =
            ExternalInterpolant::make(geometry.getVertices(), meshes, ExternalInterpolant::Outside::Undefined, percent))
        return geometry.setInterpolant(std::move(places));
    // When no interpolant can be made, each vertex still gets an entry, an empty one, so that the
    // counts match. This needs at least one domain.
    auto nowhere = std::make_unique<HybridInterpolant>(domains.front());
    for (int i = 0; i < geometry.getNumVertices(); ++i)
        nowhere->pushVertex({}, "");
    geometry.setInterpolant(std::move(nowhere));
}

} // namespace yol
