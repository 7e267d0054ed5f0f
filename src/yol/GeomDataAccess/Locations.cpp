#include "yol/GeomDataAccess/Locations.h"

#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/RepeatedFaces.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

std::vector<GeometricZAQObject*> findLocations(const GeometricZAQObject& object, const std::string& parameter,
                                               std::vector<std::string>& unusable) {
    const std::string kind = getKindOf(object, parameter);
    std::vector<GeometricZAQObject*> locations;
    for (ZAQObject* named : object.getValueAsObjects(parameter, unusable)) {
        auto* location = dynamic_cast<GeometricZAQObject*>(named);
        if (!location || location == &object || !isOfKind(*location, kind))
            unusable.push_back(named->getPath());
        else
            locations.push_back(location);
    }
    return locations;
}

std::vector<GeometricZAQObject*> getLocations(const GeometricZAQObject& object, const std::string& parameter) {
    std::vector<std::string> unusable;
    const std::vector<GeometricZAQObject*> locations = findLocations(object, parameter, unusable);
    if (unusable.empty())
        return locations;
    const UserMsg text = UserMsg("%1 cannot use the location '%2'.")
                             .arg(object.getName())
                             .arg(StringUtilities::vectorToString(unusable, ", "));
    throw data::notFound(describeUnknownLocation(unusable.front(), text));
}

GeometricZAQObject& getLocation(const GeometricZAQObject& object, const std::string& parameter) {
    const std::vector<GeometricZAQObject*> locations = getLocations(object, parameter);
    if (locations.empty())
        throw data::invalid(UserMsg("%1: no '%2' is given.").arg(object.getName()).arg(parameter));
    return *locations.front();
}

namespace {

// Where a part lacks the values of another they are undefined.
void carryOwnVariables(Geometry& whole, const std::vector<const Geometry*>& parts) {
    std::map<std::string, std::vector<float>> values;
    size_t first = 0;
    for (const Geometry* part : parts) {
        for (const Variable* variable : getOwnVariables(*part))
            if (const auto* scalar = dynamic_cast<const ScalarVariable*>(variable)) {
                std::vector<float>& list = values[variable->getName()];
                list.resize(first, UNDEFINED);
                const FloatYOLVector& own = scalar->getFloatValues();
                for (size_t i = 0; i < part->getVertices().size(); ++i)
                    list.push_back(own[i]);
            }
        first += part->getVertices().size();
    }
    for (auto& [name, list] : values) {
        list.resize(first, UNDEFINED);
        auto variable = std::make_unique<ScalarVariable>(std::move(list), VarType::Local);
        variable->setName(name);
        whole.addVariable(std::move(variable), VarLocation::Vertex);
    }
}

} // namespace

std::map<std::string, GeometryAutoPtr>
mergeLocations(const GeometricZAQObject& object, const std::vector<GeometricZAQObject*>& locations, bool eachFaceOnce) {
    std::map<std::string, std::vector<const Geometry*>> parts;
    for (GeometricZAQObject* location : locations) {
        location->getGeometry(); // builds a hidden one
        for (const std::string& domain : location->getDomainList()) {
            if (domain.empty() || object.isAvailable(domain))
                parts[domain].push_back(location->getGeometryInStorage(domain));
        }
    }
    std::map<std::string, GeometryAutoPtr> merged;
    for (auto& [domain, surfaces] : parts) {
        std::vector<GeometryAutoPtr> remainders;
        if (eachFaceOnce && surfaces.size() > 1)
            remainders = leaveOutRepeatedFaces(surfaces);
        auto group = std::make_unique<SurfaceGroupGeometry>();
        for (const Geometry* surface : surfaces)
            group->addPart(*surface);
        group->finish();
        carryOwnVariables(*group, surfaces);
        group->setName(object.getPath());
        group->setDomain(domain);
        merged[domain] = std::move(group);
    }
    return merged;
}

FloatYOLVectorConcrete getVertexValues(Geometry& geometry, const std::string& name, VarType type) {
    const Variable* variable = geometry.getVariable(name);
    if (!variable)
        throw data::notFound(describeUnknownVariable(name, UserMsg("Cannot find variable '%1'.").arg(name)));
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(variable))
        return FloatYOLVectorConcrete(scalar->getFloatValues({type}));
    return getLengths(dynamic_cast<const VectorVariable&>(*variable).getTripletValues({type}));
}

FloatYOLVectorConcrete getDistancesFromCut(const GeometricZAQObject& cut, Geometry& geometry) {
    if (const auto* plane = dynamic_cast<const PlaneZAQObject*>(&cut)) {
        Triplet a, b, c;
        plane->processParameters(a, b, c);
        const Triplet normal = (b - a).cross(c - a);
        FloatYOLVectorConcrete distances(geometry.getVertices().size());
        for (size_t i = 0; i < distances.size(); ++i)
            distances[i] = normal.dot(geometry.getVertices()[i] - a);
        return distances;
    }
    const bool isVortexCore = cut.hasParam("Actual Isosurface Value");
    if (!cut.isA("edge-based") || !(isVortexCore || cut.hasParam("Value")))
        throw data::invalid(
            UserMsg("'%1' doesn't divide its domains; choose a plane or an isosurface.").arg(cut.getName()));
    const float value = cut.getFloatValue(isVortexCore ? "Actual Isosurface Value" : "Value");
    FloatYOLVectorConcrete distances = getVertexValues(geometry, cut.getValue("Variable"),
                                                       Variable::getVarType(cut.getValue("Variable Boundary Values")));
    for (float& distance : distances)
        if (isDefined(distance))
            distance -= value;
    return distances;
}

void setDomainGeometry(GeometricZAQObject& object, std::map<std::string, GeometryAutoPtr> parts) {
    object.deleteAllGeometry();
    for (auto& [domain, part] : parts) {
        if (!part || part->getNumVertices() == 0)
            continue;
        part->setName(object.getPath());
        part->setDomain(domain);
        object.setGeometry(domain, std::move(part));
    }
}

// Null when nothing of it is left.
static GeometryAutoPtr lookUp(GeometryAutoPtr geometry, const std::vector<std::string>& domains, bool onlyInside) {
    geometry->setHasFaceData(false); // its values come from the places of its vertices
    std::unique_ptr<ExternalInterpolant> places =
        DomainGeometryBase::makeExternalInterpolant(geometry->getVertices(), domains, false, true);
    if (onlyInside && !places)
        return nullptr;
    if (places) {
        const ExternalInterpolant& found = *places;
        geometry->addInterpolant(std::move(places));
        if (onlyInside)
            geometry = SurfaceOps::select(
                *geometry,
                [&](size_t, std::span<const int> corners) {
                    return std::ranges::all_of(corners, [&](int v) { return found.getDomainNumber(v) >= 0; });
                },
                nullptr);
    } else if (!domains.empty()) {
        auto nowhere = std::make_unique<HybridInterpolant>(domains.front());
        for (int i = 0; i < geometry->getNumVertices(); ++i)
            nowhere->pushVertex({}, "");
        geometry->addInterpolant(std::move(nowhere));
    }
    return geometry->getNumVertices() > 0 ? std::move(geometry) : nullptr;
}

void setSampledGeometry(GeometricZAQObject& object, GeometryAutoPtr geometry, bool onlyInside) {
    std::map<std::string, std::vector<std::string>> cases; // their domains
    for (const std::string& domain : object.getAvailableDomainNameList())
        cases[ZAQPath(domain).getParentPath()].push_back(domain);
    if (cases.empty())
        cases[""];
    geometry->setName(object.getPath());
    object.deleteAllGeometry();
    const auto place = [&](const std::vector<std::string>& domains, GeometryAutoPtr own) {
        const auto withCopies = SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(domains, false);
        object.setGeometry(cases.size() == 1 ? "" : domains.front(), lookUp(std::move(own), withCopies, onlyInside));
    };
    for (auto further = std::next(cases.begin()); further != cases.end(); ++further)
        place(further->second, std::make_unique<Geometry>(*geometry));
    place(cases.begin()->second, std::move(geometry));
}

} // namespace yol
