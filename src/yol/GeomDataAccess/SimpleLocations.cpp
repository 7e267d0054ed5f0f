#include "yol/GeomDataAccess/SimpleLocations.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/LineNormals.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <ranges>

namespace yol {

namespace {

GeometryAutoPtr pickVertex(const Geometry& source, int vertex) {
    DerivedGeometry point(source);
    point.addVertex(vertex);
    return point.finish();
}

// The number, from 1, of the node with the greatest share in a point; -1 for a point outside of all domains.
int findNearestNode(const Geometry& point) {
    HybridInterpolantData data;
    std::string domain;
    if (const Interpolant* interpolant = point.getInterpolant())
        interpolant->getInternalData(0, data, domain);
    const Geometry* mesh = data.nodes.empty() ? nullptr : DataStorageBase::instance()->getGeometry(domain);
    if (!mesh)
        return -1;
    const auto distance = [&](int node) { return (mesh->getVertices()[node] - point.getVertices()[0]).length(); };
    return 1 + *std::ranges::min_element(data.nodes, {}, distance);
}

void buildAtNode(GeometricZAQObject& point) {
    const int node = point.getIntValue("Node Number");
    point.deleteAllGeometry();
    buildForEachDomain(point, [&](GeometryAutoPtr& result, const std::string&, const Geometry& mesh) {
        if (node >= 1 && node <= mesh.getNumVertices())
            result = pickVertex(mesh, node - 1);
    });
    if (!point.hasGeometry() && !point.getAvailableDomainNameList().empty())
        throw data::invalid(UserMsg("%1: there is no node %2.").arg(point.getName()).arg(node));
}

void buildAtExtreme(GeometricZAQObject& point, bool wantsMaximum) {
    const std::string name = point.getValue("Variable");
    const VarType type = Variable::getVarType(point.getValue("Variable Boundary Values"));
    std::vector<Place> places;
    const std::vector<GeometricZAQObject*> locations = getLocations(point, "Location");
    if (locations.empty())
        for (const std::string& domain : SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(
                 point.getAvailableDomainNameList(), false))
            places.push_back({domain, DataStorageBase::instance()->getGeometry(domain)});
    for (GeometricZAQObject* location : locations)
        std::ranges::move(getPlaces(*location, point), std::back_inserter(places));
    const AvailableDomains available(point);
    std::erase_if(places, [&](const Place& place) {
        return !place.geometry || !(place.domain.empty() || available.contains(place.domain));
    });
    std::ranges::sort(places, {}, &Place::domain); // of equal values the first counts

    struct Extreme {
        float value = UNDEFINED;
        std::string domain;
        GeometryAutoPtr point;
    };
    std::map<std::string, Extreme> extremes; // by case
    point.deleteAllGeometry();
    VertexValues variable(name, type);
    for (const auto& [domain, place, region] : places) {
        const FloatYOLVectorConcrete values = variable.at(*place);
        auto& [extreme, domainOfExtreme, found] = extremes[ZAQPath(domain).getParentPath()];
        int best = -1;
        for (size_t i = 0; i < values.size(); ++i)
            if (isDefined(values[i]) &&
                (extreme == UNDEFINED || (wantsMaximum ? values[i] > extreme : values[i] < extreme))) {
                extreme = values[i];
                best = static_cast<int>(i);
            }
        if (best >= 0) {
            found = pickVertex(*place, best);
            found->setName(point.getPath());
            domainOfExtreme = domain;
        }
    }
    variable.requireSome();
    for (auto& [casePath, extreme] : extremes)
        point.setGeometry(extreme.domain, std::move(extreme.point));
    if (!point.hasGeometry() && !places.empty())
        throw data::invalid(UserMsg("%1: '%2' has no values there.").arg(point.getName()).arg(name));
    explainIfEmpty(point, locations, UserMsg(""));
}

// Between two of its mesh lines, a solid reaches over its round joint with a fluid. What runs along there has the
// values of the fluid, as samples do.
void takeValuesInRoundJoints(GeometricZAQObject& line) {
    const std::vector<std::string> all =
        SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(line.getAvailableDomainNameList(), false);
    for (const std::string& solid : line.getDomainList()) {
        if (!mayBeSolid(solid))
            continue;
        std::vector<std::string> domains;
        std::ranges::copy_if(all, std::back_inserter(domains), [&](const std::string& domain) {
            return domain == solid ||
                   (!mayBeSolid(domain) && ZAQPath(domain).getParentPath() == ZAQPath(solid).getParentPath());
        });
        if (domains.size() < 2)
            continue;
        const auto lookUp = [&](const TripletYOLVector& points) {
            return DomainGeometryBase::makeExternalInterpolant(points, domains,
                                                               ExternalInterpolant::Outside::AtCurvedSides);
        };
        Geometry& part = *line.getGeometryInStorage(solid);
        const TripletYOLVector middles = getMiddlesOfLines(part);
        const auto places = lookUp(middles);
        const auto isInFluid = [&](size_t middle) {
            const int domain = places->getDomainNumber(middle);
            return domain >= 0 && places->getDomains()[size_t(domain)] != solid;
        };
        if (places && std::ranges::all_of(std::views::iota(size_t(0), middles.size()), isInFluid))
            part.setInterpolant(lookUp(part.getVertices()));
    }
}

} // namespace

void buildPoint(GeometricZAQObject& point) {
    const std::string option = point.getValue("Option");
    if (option != "XYZ")
        point.setValueWithoutPending("Nearest Node Number", "-1");
    if (option == "Node Number")
        return buildAtNode(point);
    if (option != "XYZ")
        return buildAtExtreme(point, option == "Variable Maximum");
    GeometryAutoPtr geometry = GeometryAPI::instance()->newGeometry();
    geometry->getVertices() = {point.getTriplet("Point")};
    setSampledGeometry(point, std::move(geometry));
    point.setValueWithoutPending("Nearest Node Number",
                                 std::to_string(findNearestNode(*point.getGeometryInStorage().front())));
}

void buildLine(GeometricZAQObject& line) {
    const Triplet from = line.getTriplet("Point 1"), to = line.getTriplet("Point 2");
    if (!((to - from).length() > 0))
        throw data::invalid(UserMsg("%1: its two points are the same.").arg(line.getName()));
    if (line.getValue("Line Type") == "Cut") {
        buildForEachDomain(line, [&](GeometryAutoPtr& result, const std::string&, const Geometry& mesh) {
            result = SurfaceOps::intersectLine(mesh, from, to);
        });
        takeValuesInRoundJoints(line);
        if (!line.hasGeometry())
            explainMiss(line);
        return;
    }

    const int samples = line.getIntValue("Line Samples");
    GeometryAutoPtr geometry = GeometryAPI::instance()->newGeometry();
    for (int i = 0; i < samples; ++i) {
        geometry->getVertices().push_back(from + (to - from) * (double(i) / (samples - 1)));
        if (i > 0)
            geometry->getLines().insert(geometry->getLines().end(), {i - 1, i});
    }
    setSampledGeometry(line, std::move(geometry));
}

void buildSurfaceGroup(GeometricZAQObject& group) {
    std::vector<std::string> unusable;
    const std::vector<GeometricZAQObject*> members = findLocations(group, "Location List", unusable);
    const bool isOfWindow = group.getType().starts_with("INTERNAL "); // which chooses other members by itself
    if (members.empty() && unusable.empty() && !isOfWindow)
        reportNoLocations(group);
    const auto isThere = [](const std::string& name) { return ObjectDB::instance()->hasObject(name); };
    const auto missing = std::ranges::partition(unusable, isThere);
    const auto leaveOut = [&](const Names& names, const char* text) { // the others are worth showing
        if (!names.empty() && !isOfWindow)
            Shortfalls::report({UserMsg(text).arg(group.getName()).arg(StringUtilities::vectorToString(names, ", ")),
                                errorType::warning});
    };
    leaveOut({unusable.begin(), missing.begin()}, "%1 leaves out '%2', which is no surface.");
    leaveOut({missing.begin(), missing.end()}, "%1 leaves out '%2', which is not there.");
    std::map<std::string, GeometryAutoPtr> surfaces = mergeLocations(group, members);
    group.deleteAllGeometry();
    for (auto& [domain, surface] : surfaces)
        if (surface->getNumFaces() > 0)
            group.setGeometry(domain, std::move(surface));
    explainIfEmpty(group, members, UserMsg("its locations have no faces."));
}

} // namespace yol
