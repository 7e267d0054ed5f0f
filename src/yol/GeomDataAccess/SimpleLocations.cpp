/*
 * Builds the geometry of points, lines and groups of surfaces from the settings of their objects.
 * A point is given by coordinates, by a node number or by the place of an extreme value; a line is
 * either sampled evenly or cut through the meshes; a group merges the faces of its members. The
 * results are stored in the object by domain, and where nothing comes out the builders throw or
 * explain why. Extremes and MiddleOfCell work together, so that a point chosen for the value of a
 * cell also shows that value.
 */
#include "yol/GeomDataAccess/SimpleLocations.h"

#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeomDataAccess/SidesOfEdges.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/LineNormals.h"
#include "yol/Geometry/PointsOfGeometry.h"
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
    // Compares by distance, not by weight, and only among the nodes that the interpolant names at
    // the point instead of the whole mesh. Of equally near ones the first is taken; index 4 is
    // given as 5.
    const auto distance = [&](int node) { return (mesh->getVertices()[node] - point.getVertices()[0]).length(); };
    return 1 + *std::ranges::min_element(data.nodes, {}, distance);
}

void buildAtNode(GeometricZAQObject& point) {
    const int node = point.getIntValue("Node Number");
    point.deleteAllGeometry();
    // The number is checked in each domain by itself, so one number may give points in several
    // domains.
    buildForEachDomain(point, [&](GeometryAutoPtr& result, const std::string&, const Geometry& mesh) {
        if (node >= 1 && node <= mesh.getNumVertices())
            result = pickVertex(mesh, node - 1);
    });
    // With no domains at hand there was nothing to search, so an empty result is not blamed on the
    // number.
    if (!point.hasGeometry() && !point.getAvailableDomainNameList().empty())
        throw data::invalid(UserMsg("%1: there is no node %2.").arg(point.getName()).arg(node));
}

// A point in the middle of an element or a face, which has the values of that. Between the corners lie the means over
// others around; it takes them where the results have nothing in cells, as of a gradient.
class MiddleOfCell : public HybridInterpolant {
  public:
    using Ways = std::vector<std::unique_ptr<Interpolant>>; // to the cells, of which this one has that number

    // The first argument is the fallback between the corners. The number says which entry of what
    // a way interpolates belongs to this point, so it must fit all of the ways.
    MiddleOfCell(const HybridInterpolant& betweenCorners, Ways toCells, size_t cell)
        : HybridInterpolant(betweenCorners), toCells_(std::move(toCells)), cell_(cell) {}
    // Written out because the ways are held by unique_ptr and have to be cloned one by one;
    // clone() depends on it.
    MiddleOfCell(const MiddleOfCell& other) : HybridInterpolant(other), cell_(other.cell_) {
        for (const auto& way : other.toCells_)
            toCells_.push_back(way->clone());
    }
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<MiddleOfCell>(*this); }
    // The ways refer to meshes by name as well, so they have to be renamed along with the base.
    void changeMeshes(const Rename& rename) override {
        HybridInterpolant::changeMeshes(rename);
        for (const auto& way : toCells_)
            way->changeMeshes(rename);
    }

  private:
    // Tries the ways in their order and stops at the first that has a value here. The means
    // between the corners are used when none has.
    void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const override {
        for (const auto& way : toCells_) {
            if (components == 1 ? takeValue<FloatYOLVectorConcrete>(*way, perDomain, type, out)
                                : takeValue<TripletYOLVector>(*way, perDomain, type, out))
                return;
        }
        HybridInterpolant::fill(perDomain, type, components, out);
    }
    template <class List>
    bool takeValue(const Interpolant& way, const std::vector<const Variable*>& perDomain, VarType type,
                   float* out) const {
        List values;
        // Interpolates all entries of the way and copies the floats of one: a single one for a
        // scalar, three for a triplet. The first component decides whether the entry is defined.
        way.interpolate(perDomain, type, values);
        const auto* const value = reinterpret_cast<const float*>(values.data() + cell_);
        if (!isDefined(*value))
            return false;
        std::copy(value, reinterpret_cast<const float*>(values.data() + cell_ + 1), out);
        return true;
    }

    Ways toCells_;
    size_t cell_;
};

// Where a variable is the highest or lowest: at a vertex, or in the cells for which results have it.
class Extremes {
  public:
    Extremes(const std::string& variable, VarType type)
        : variable_(variable), type_(type), atVertices_(variable, type) {}

    // Also notes whether the values belong to vertices or to cells. pick() relies on that, so it
    // must be called for the same place and before the next call of this.
    FloatYOLVectorConcrete getValues(Geometry& place) {
        FloatYOLVectorConcrete values = atVertices_.at(place);
        location_ = VarLocation::Vertex;
        // Cells are not asked when the variable is made of coordinates, nor when no vertex has a
        // value.
        if (isMadeOfCoordinates(place) || std::ranges::none_of(values, isDefined))
            return values;
        const VarLocation cells = FunctionCalculator::findPlaceOfValues(place, variable_);
        PointsOfGeometry points(place, cells);
        const Variable* const inCells = cells == VarLocation::Vertex ? nullptr : points.find(variable_);
        // Values in cells are used only if there is exactly one for each middle, or their numbers
        // would not lead back to the cells. Vectors are compared by their length.
        if (!inCells || inCells->getSize(type_, cells) != points.size())
            return values;
        location_ = cells;
        const auto* const vector = dynamic_cast<const VectorVariable*>(inCells);
        return vector ? getLengths(vector->getTripletValues({type_, cells}))
                      : FloatYOLVectorConcrete(
                            static_cast<const ScalarVariable*>(inCells)->getFloatValues({type_, cells}));
    }
    // The point that one of these values belongs to.
    GeometryAutoPtr pick(const Geometry& place, size_t number) const {
        return location_ == VarLocation::Vertex ? pickVertex(place, static_cast<int>(number))
                                                : pickMiddle(place, number);
    }
    void requireSome() const { atVertices_.requireSome(); }

  private:
    GeometryAutoPtr pickMiddle(const Geometry& place, size_t cell) const {
        const bool isElement = location_ == VarLocation::Element;
        // Turns a number over all sets into one within its set: with sets of 100 and 50 cells,
        // number 120 is number 20 of the second. The number must be below the total, as the loop
        // doesn't check for the end of the sets.
        size_t inSet = cell;
        const std::vector<const ShapeSet*> sets = isElement ? place.getElementSets() : place.getFaceSets();
        auto set = sets.begin();
        for (; inSet >= (*set)->size(); ++set)
            inSet -= (*set)->size();
        const std::span<const int> corners = (*set)->getVertices(inSet);
        DerivedGeometry point(place);
        // The corners get equal shares, 0.25 each for four of them, which puts the point at their
        // mean.
        point.addMixture({corners.begin(), corners.end()},
                         std::vector<double>(corners.size(), 1 / static_cast<double>(corners.size())));
        GeometryAutoPtr middle = point.finish();
        const auto* const betweenCorners = dynamic_cast<const HybridInterpolant*>(middle->getInterpolant());
        if (!betweenCorners)
            return middle;
        MiddleOfCell::Ways toCells;
        // All interpolants of the faces are kept in their order, as the entry of this face may be
        // defined in one and not in another.
        if (!isElement) {
            for (const Interpolant* toFaces : place.getFaceInterpolants())
                toCells.push_back(toFaces->clone());
        } else if (const Interpolant* toElements = place.getInterpolant(ElementInterpolant::name)) {
            toCells.push_back(toElements->clone());
        } else { // a whole domain
            // The elements of a whole domain are its own, so there is no interpolant to clone. One
            // is made for this single element, and its only entry is number 0.
            toCells.push_back(
                std::make_unique<ElementInterpolant>(place.getName(), std::vector{static_cast<int>(cell)}));
            cell = 0;
        }
        middle->setInterpolant(std::make_unique<MiddleOfCell>(*betweenCorners, std::move(toCells), cell));
        return middle;
    }

    bool isMadeOfCoordinates(const Geometry& place) const { // it reaches to the outermost vertices
        // An empty list of sources also counts as made of coordinates, since all_of holds for it.
        const Names sources = findVariableSources({variable_}, PointsOfGeometry::findHomeDomain(place));
        return std::ranges::all_of(sources,
                                   [](const std::string& name) { return name == "X" || name == "Y" || name == "Z"; });
    }

    std::string variable_;
    VarType type_;
    VertexValues atVertices_;
    VarLocation location_ = VarLocation::Vertex; // of the last values
};

void buildAtExtreme(GeometricZAQObject& point, bool wantsMaximum) {
    const std::string name = point.getValue("Variable");
    const VarType type = Variable::getVarType(point.getValue("Variable Boundary Values"));
    std::vector<Place> places;
    const std::vector<GeometricZAQObject*> locations = getLocations(point, "Location");
    // Without locations all available domains are searched. Of the locations, domains are
    // collected by path and get their meshes below, while others are split into places at once.
    std::vector<std::string> domains = locations.empty() ? point.getAvailableDomainNameList() : Names();
    for (GeometricZAQObject* location : locations)
        if (location->getType() == "DOMAIN")
            domains.push_back(location->getPath());
        else
            std::ranges::move(getPlaces(*location, point), std::back_inserter(places));
    for (const std::string& domain : SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(domains, false))
        places.push_back({domain, DataStorageBase::instance()->getGeometry(domain)});
    const AvailableDomains available(point);
    // A place without geometry or in a domain that this point may not use is dropped; one that
    // names no domain stays.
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
    Extremes variable(name, type);
    for (const auto& [domain, place, region] : places) {
        const FloatYOLVectorConcrete values = variable.getValues(*place);
        // These are references into the entry of the case, so its best value is carried from one
        // place to the next, and a later place has to beat it.
        auto& [extreme, domainOfExtreme, found] = extremes[ZAQPath(domain).getParentPath()];
        int best = -1;
        // The strict comparison keeps the first of equal values: of 3, 7 and 7 the maximum is
        // entry 1. UNDEFINED marks a case that has no value yet.
        for (size_t i = 0; i < values.size(); ++i)
            if (isDefined(values[i]) &&
                (extreme == UNDEFINED || (wantsMaximum ? values[i] > extreme : values[i] < extreme))) {
                extreme = values[i];
                best = static_cast<int>(i);
            }
        // The point is made once per place that improved the value, after its scan, and before the
        // next getValues() may change where the values belong.
        if (best >= 0) {
            found = variable.pick(*place, static_cast<size_t>(best));
            found->setName(point.getPath());
            domainOfExtreme = domain;
        }
    }
    variable.requireSome();
    for (auto& [casePath, extreme] : extremes)
        point.setGeometry(extreme.domain, std::move(extreme.point));
    // Not thrown when there was no place to search; the explanation below deals with that.
    if (!point.hasGeometry() && !places.empty())
        throw data::notFound(UserMsg("%1: '%2' has no values there.").arg(point.getName()).arg(name));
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
        // The solid stays among the candidates, so that a middle that really lies in it is found
        // there and isn't forced into a fluid. The fluids must be of the same case, or values of
        // another one could be taken.
        std::ranges::copy_if(all, std::back_inserter(domains), [&](const std::string& domain) {
            return domain == solid ||
                   (!mayBeSolid(domain) && ZAQPath(domain).getParentPath() == ZAQPath(solid).getParentPath());
        });
        // Just the solid is left, so there is no fluid to take values from.
        if (domains.size() < 2)
            continue;
        const auto lookUp = [&](const TripletYOLVector& points) {
            return DomainGeometryBase::makeExternalInterpolant(points, domains,
                                                               ExternalInterpolant::Outside::AtCurvedSides);
        };
        Geometry& part = *line.getGeometryInStorage(solid);
        // The middles of the lines are tested and not their ends, which lie on sides of cells,
        // where the domain may be unclear.
        const TripletYOLVector middles = getMiddlesOfLines(part);
        const auto places = lookUp(middles);
        const auto isInFluid = [&](size_t middle) {
            const int domain = places->getDomainNumber(middle);
            return domain >= 0 && places->getDomains()[size_t(domain)] != solid;
        };
        // The test for null must come first, as isInFluid uses the places. A single middle in the
        // solid, or outside of all, leaves the whole part as it is. Otherwise its vertices are
        // looked up anew, while the part stays stored under the solid.
        if (places && std::ranges::all_of(std::views::iota(size_t(0), middles.size()), isInFluid))
            part.setInterpolant(lookUp(part.getVertices()));
    }
}

} // namespace

void buildPoint(GeometricZAQObject& point) {
    const std::string option = point.getValue("Option");
    // The number of the nearest node belongs to a point given by coordinates; -1 clears what an
    // earlier build may have left.
    if (option != "XYZ")
        point.setValueWithoutPending("Nearest Node Number", "-1");
    if (option == "Node Number")
        return buildAtNode(point);
    if (option != "XYZ")
        return buildAtExtreme(point, option == "Variable Maximum");
    GeometryAutoPtr geometry = GeometryAPI::instance()->newGeometry();
    geometry->getVertices() = {point.getTriplet("Point")};
    setSampledGeometry(point, std::move(geometry));
    // Must follow the sampling, which stores the point with the interpolant that findNearestNode
    // reads.
    point.setValueWithoutPending("Nearest Node Number",
                                 std::to_string(findNearestNode(*point.getGeometryInStorage().front())));
}

void buildLine(GeometricZAQObject& line) {
    const Triplet from = line.getTriplet("Point 1"), to = line.getTriplet("Point 2");
    // The negated comparison refuses NaN coordinates as well as equal points.
    if (!((to - from).length() > 0))
        throw data::invalid(UserMsg("%1: its two points are the same.").arg(line.getName()));
    if (line.getValue("Line Type") == "Cut") {
        buildForEachDomain(line, [&](GeometryAutoPtr& result, const std::string&, const Geometry& mesh) {
            result = SurfaceOps::intersectLine(mesh, from, to);
        });
        // Has to come before takeSidesOfEdges, which reads the nodes of each point from the
        // interpolant that this may replace.
        takeValuesInRoundJoints(line);
        for (Geometry* part : line.getGeometryInStorage())
            takeSidesOfEdges(*part);
        if (!line.hasGeometry())
            explainMiss(line);
        return;
    }

    const int samples = line.getIntValue("Line Samples");
    GeometryAutoPtr geometry = GeometryAPI::instance()->newGeometry();
    for (int i = 0; i < samples; ++i) {
        // Both ends are among the samples: 5 of them lie at 0, 0.25, 0.5, 0.75 and 1 of the way
        // and are joined by 4 lines.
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
    // Splits the unusable names in place: those of existing objects come first and are reported as
    // no surfaces, and the rest, from here to the end, as missing. A name is thus reported once,
    // with the reason that fits.
    const auto missing = std::ranges::partition(unusable, isThere);
    if (const Names others(unusable.begin(), missing.begin()); !others.empty() && !isOfWindow)
        Shortfalls::report({UserMsg("%1 leaves out '%2', which is no surface.")
                                .arg(group.getName())
                                .arg(StringUtilities::vectorToString(others, ", ")),
                            errorType::warning});
    if (!missing.empty() && !isOfWindow)
        reportMissingLocations(group, "Location List", {missing.begin(), missing.end()});
    // Merged before the old geometry is deleted, so that it has not yet been thrown away if
    // merging fails with an exception.
    std::map<std::string, GeometryAutoPtr> surfaces = mergeLocations(group, members);
    group.deleteAllGeometry();
    // Merged parts without faces, as of lines or points, are not stored. The group may end up
    // empty by this, which is explained below.
    for (auto& [domain, surface] : surfaces)
        if (surface->getNumFaces() > 0)
            group.setGeometry(domain, std::move(surface));
    explainIfEmpty(group, members, UserMsg("its locations have no faces."));
}

} // namespace yol
