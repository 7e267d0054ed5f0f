/*
 * Gathers what streamline tracers read, for lines through domains and for lines over surfaces, and
 * takes the velocity of both from findVelocity, whose empty result means that the variable is not
 * there. setUpDomains goes over the domains twice: the first pass fills in velocity and boundaries
 * and notes the domains without velocity as solids, and the second needs that full set to close
 * the joints with them before it collects the walls. setUpSurfaces merges the parts of each domain
 * into one surface. reportBrokenPeriodics belongs after the tracing, since it reads flags that
 * start out false.
 */
#include "Corvane/src/streamlines/StreamDomains.h"

#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/streamlines/StreamSeeds.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// Empty where the geometry has none. The values are shared, and stay when the variable goes.
TripletYOLVector findVelocity(const GeometricZAQObject& object, Geometry& geometry) {
    const std::string name = object.getValue("Variable");
    const VarType type = Variable::getVarType(object.getValue("Variable Boundary Values"));
    const Variable* variable = geometry.getVariable(name);
    if (variable && !variable->isVector())
        throw data::error(UserMsg("'%1' is not a Vector Variable.").arg(name));
    TripletYOLVector same;
    // A variable that exists but is undefined counts as absent, whereas one that is no vector or
    // has a wrong number of values is an error, so callers need to test only for empty.
    if (!variable || variable->isUndef(variable->resolve(type)))
        return same;
    const TripletYOLVector& values = static_cast<const VectorVariable*>(variable)->getTripletValues({type});
    if (values.size() != geometry.getVertices().size())
        throw data::error(UserMsg("Variable '%1' does not match number of vertices in geometry '%2' on domain '%3'.")
                              .arg(name)
                              .arg(geometry.getName())
                              .arg(geometry.getDomain()));
    same.share(values, 0, values.size());
    return same;
}

[[noreturn]] void refuseVariable(const GeometricZAQObject& object, const std::string& domain,
                                 const CodePlace& place = CodePlace::current()) {
    const std::string name = object.getValue("Variable");
    throw data::error(
        describeUnknownVariable(name, UserMsg("Variable '%1' is not valid in domain '%2'.").arg(name).arg(domain)),
        place);
}

// None when the boundary's parameters don't tell.
std::optional<GeomTransformer> getBoundaryTransform(const GeometricZAQObject& boundary) {
    GeomTransformer transform;
    if (boundary.getValue("Periodicity Type") == "Translation") {
        if (boundary.getValue("Translation Vector").empty())
            return {};
        transform.setTranslationVector(boundary.getTriplet("Translation Vector"));
    } else {
        if (boundary.getValue("Rotation Angle").empty())
            return {};
        const Triplet from = boundary.getTriplet("Rotation Axis From");
        transform.setReferencePoint(from);
        transform.setRotationMatrixAndInverse(boundary.getTriplet("Rotation Axis To") - from,
                                              boundary.getFloatValue("Rotation Angle", "radian"));
    }
    // Parameters that are given but amount to no movement, such as a shift by zero, count as not
    // told, since they lead to no opposite side.
    return transform.hasRotation() || transform.hasTranslation() ? std::optional(transform) : std::nullopt;
}

// The passages of a blade row that changes in time differ, so lines go on in the copy beside them.
void describe(const GeometricZAQObject& boundary, bool isBladeRow, StreamBoundary& meaning) {
    const std::string type = boundary.getValue("Boundary Type");
    // The kind stays open for a type that no branch names. The periodic branch has to come before
    // the one for interfaces, as a periodic interface has the type INTERFACE too and would
    // otherwise lose its transform.
    if (RegionUtilities::isWall(boundary) || type == "SYMMETRY") {
        meaning.kind = StreamBoundary::Kind::closed;
    } else if (type == "PERIODIC" || (type == "INTERFACE" && boundary.getValue("Interface Type") == "Periodic")) {
        meaning.kind = isBladeRow ? StreamBoundary::Kind::domainInterface : StreamBoundary::Kind::periodic;
        meaning.toOpposite = getBoundaryTransform(boundary);
    } else if (type == "INTERFACE") {
        meaning.kind = StreamBoundary::Kind::domainInterface;
    }
}

// Results may not tell what a boundary is. Where zones slide along each other, the flow goes through it.
bool isPassed(const GeometricZAQObject& object, Geometry& boundary) {
    constexpr double leastShare = 0.1; // of the flow; along walls some is left by rounding and interpolation
    const TripletYOLVector velocity = findVelocity(object, boundary);
    const TripletYOLVector& areas = boundary.getVertexAreaVectors();
    double through = 0, whole = 0;
    for (size_t i = 0; i < velocity.size(); ++i)
        if (!velocity[i].isUndefined()) {
            // Magnitudes are added so that inflow and outflow over one boundary don't cancel. Flow
            // at 30 degrees to the surface gives a share of 0.5 and passes through; at 3 degrees
            // the share is 0.05, and the flow counts as running along the boundary.
            through += std::abs(velocity[i].dot(areas[i]));
            whole += double(velocity[i].length()) * areas[i].length();
        }
    return through > leastShare * whole;
}

// A boundary tells the mesh of its faces when it is built.
void addBoundaries(const GeometricZAQObject& object, StreamDomainInfo& domain) {
    // The path may name a copy, but the results, the boundaries and the case are looked up by the
    // domain that it was copied from.
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain.path);
    TROVDIImp* const results = OpenCases::getDI(master, "");
    domain.casePath = StringUtilities::splitPathName(master).first;
    const std::vector<Geometry*> boundaries = DataStorage::instance()->getDomainBoundaryGeometries(master);
    if (!boundaries.empty())
        domain.boundaryFaces = DataStorage::instance()->getDomainGeometry(master);
    for (Geometry* faces : boundaries) {
        const std::string path = faces->getName();
        if (const GeometricZAQObject* boundary = GeometricZAQObject::find(path)) {
            RegionUtilities::calculatePeriodicTransforms(path);
            // The entry is built inside the map because its atomic flag can be neither copied nor
            // moved.
            StreamBoundary& meaning = domain.boundaries[path];
            meaning.faces = faces;
            describe(*boundary, results && results->isTBRDomain(master), meaning);
            if (!results)
                continue;
            const auto& all = results->getBoundaryInfoMap();
            // What the results say goes over what describe has found. isPassed stands last because
            // it goes over all vertices, and it matters only where the type is empty.
            if (const auto info = all.find(path); info != all.end() && info->second.isUnknown)
                meaning.kind = StreamBoundary::Kind::unknown;
            else if (info != all.end() && info->second.type.empty() && isPassed(object, *faces))
                meaning.kind = StreamBoundary::Kind::likelyInterface;
        }
    }
}

// Behind a joint with a solid there may be another fluid, but no way to it.
void closeJointsWith(const std::set<std::string>& solids, StreamDomainInfo& domain) {
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain.path);
    TROVDIImp* const results = OpenCases::getDI(master, "");
    if (solids.empty() || !results)
        return;
    const auto& geometries = results->getBoundaryGeometryInfoMap(false);
    const auto liesInSolids = [&](const std::string& boundary) {
        const auto geometry = geometries.find(boundary);
        // includes needs both ranges in the same sorted order, which the set gives for the solids.
        // A boundary shared by a solid and a fluid doesn't count, since all of its domains must be
        // solids; one without domains does.
        return geometry != geometries.end() && std::ranges::includes(solids, geometry->second.domains);
    };
    for (auto& [path, boundary] : domain.boundaries)
        if (boundary.kind == StreamBoundary::Kind::domainInterface) {
            const Names opposite =
                StringUtilities::splitValue(GeometricZAQObject::find(path)->getValue("Opposite Boundary List"));
            // all_of is true for an empty list, so without the first test a joint with no known
            // opposite would be closed. With one opposite in a solid and another in a fluid the
            // joint stays passable.
            if (!opposite.empty() && std::ranges::all_of(opposite, liesInSolids))
                boundary.kind = StreamBoundary::Kind::closed;
        }
}

// Sectors of different pitch may meet, or have turned against each other. The passages of a blade row that changes in
// time differ, so none stands for another.
void findRepeats(const GeometricZAQObject& object, std::vector<StreamDomainInfo>& domains) {
    if (domains.size() < 2 || !object.getBoolValue("Cross Periodics") ||
        object.getIntValue("Streamline Maximum Periods") == 0)
        return;
    Extents all;
    for (const StreamDomainInfo& domain : domains)
        all.add(domain.mesh->getExtents());
    // Grouping lets all copies share ways that are computed once: three copies of one domain and
    // one of another make at most two sectors, and the ways of the first go to three entries. The
    // pointers hold only while the vector is not resized.
    std::map<std::string, std::vector<StreamDomainInfo*>> copies; // by domain
    for (StreamDomainInfo& domain : domains)
        copies[SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain.path)]
            .push_back(&domain);
    std::vector<const ZAQObject*> sectors;
    for (const auto& [path, meshes] : copies) {
        TROVDIImp* const results = OpenCases::getDI(path, "");
        if (const ZAQObject* sector = ObjectDB::instance()->getObjectByPath(path);
            sector && results && !results->isTBRDomain(path))
            sectors.push_back(sector);
    }
    const std::vector<std::optional<Periods::Period>> periods = Periods::find(sectors);
    for (size_t i = 0; i < sectors.size(); ++i)
        if (periods[i])
            for (const auto ways = DomainInstances::findRepeats(*sectors[i], *periods[i], all.diagonal());
                 StreamDomainInfo * domain : copies[sectors[i]->getPath()])
                domain->repeats = ways;
}

// Nothing changes across the sheet of a two-dimensional case. What flows there, such as the swirl around the axis,
// would take the lines out of its sides at once.
void flattenInSheet(StreamDomainInfo& domain) {
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain.path);
    const TROVDIImp* const results = OpenCases::getDI(master, "");
    const TripletYOLVector& vertices = domain.mesh->getVertices();
    if (!results || !results->isTwoDimensional() || vertices.size() < 2)
        return;
    // The vertices hold the plane twice in the same order, so with 200 of them number 100 lies
    // across from number 0. If these are at (0, 0, 0.1) and at the origin, the sheet is 0.1 thick
    // and a velocity of (3, 4, 2) becomes (3, 4, 0).
    const auto ofPlane = size_t(results->getDomainMeshInfo(master).vertices / 2);
    Triplet across = vertices[ofPlane] - vertices[0]; // from one copy of the plane to the other
    domain.sheetThickness = across.length();
    across.normalize();
    // A new array, since the present values are shared with the variable and writing into them
    // would change it as well. Undefined entries are passed on as they are, so that they can still
    // be recognized.
    TripletYOLVector inPlane(domain.velocity.size());
    for (size_t i = 0; i < inPlane.size(); ++i) {
        const Triplet& velocity = domain.velocity[i];
        inPlane[i] = velocity.isUndefined() ? velocity : velocity - across * velocity.dot(across);
    }
    domain.velocity = std::move(inPlane);
}

} // namespace

std::vector<StreamDomainInfo> setUpDomains(const GeometricZAQObject& object) {
    const Names paths =
        SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(object.getDomainNameList(), false);
    if (paths.empty() && !object.getMissingDomains().empty())
        return {}; // the user is told of them
    if (paths.empty())
        throw data::invalid(UserMsg("Empty domain list found in Domain List parameter."));
    std::vector<StreamDomainInfo> domains;
    std::set<std::string> solids;
    domains.reserve(paths.size());
    for (const std::string& path : paths) {
        Geometry* mesh = DataStorage::instance()->getGeometry(path);
        TripletYOLVector velocity = mesh ? findVelocity(object, *mesh) : TripletYOLVector();
        // Having no velocity is what makes a domain a solid here, also when its mesh was not
        // found. This is an error only if no domain has any.
        if (velocity.empty()) {
            solids.insert(path);
            continue;
        }
        StreamDomainInfo& domain = domains.emplace_back();
        domain.path = path;
        domain.mesh = mesh;
        domain.velocity = std::move(velocity);
        flattenInSheet(domain);
        addBoundaries(object, domain);
    }
    if (domains.empty())
        refuseVariable(object, paths.front());
    findRepeats(object, domains);
    for (StreamDomainInfo& domain : domains) {
        // Closing comes before the walls are gathered, as closed joints belong to them. Periodic
        // boundaries, interfaces and those of unknown type are left out, since a line may go on
        // there.
        closeJointsWith(solids, domain);
        std::vector<const Geometry*> walls;
        for (const auto& [path, boundary] : domain.boundaries)
            if (boundary.kind == StreamBoundary::Kind::closed || boundary.kind == StreamBoundary::Kind::open)
                walls.push_back(boundary.faces);
        if (!walls.empty())
            domain.walls = std::make_shared<StreamWalls>(std::move(walls));
    }
    return domains;
}

// To be called when the tracing is done. The kind is not looked at, so wasReached may be set only
// where a line arrives at a periodic boundary; set elsewhere, it would raise this warning for a
// boundary that is not periodic.
void reportBrokenPeriodics(const std::vector<StreamDomainInfo>& domains) {
    for (const StreamDomainInfo& domain : domains)
        for (const auto& [path, boundary] : domain.boundaries)
            if (boundary.wasReached && !boundary.toOpposite)
                warn(UserMsg("Streamlines cannot travel through periodic boundary '%1'.")
                         .arg(StringUtilities::pathBaseName(path)));
}

namespace {

// Below which speed a surface has no more than the rounding of the flow beside it. On a wall, where solvers add up
// numbers like those of the whole flow, that may be much: there most of the surface stands still, other than where the
// flow slips along it. Friction has no such flow beside it.
double findRounding(const GeometricZAQObject& object, Geometry& surface, const TripletYOLVector& velocity) {
    constexpr double ofNumbers = 1e-12, atWalls = 1e-7;
    const std::string name = object.getValue("Variable");
    // Stays 0 when no parent domain has the variable with a defined maximum; the limit is then 0
    // too.
    double fastest = 0;
    for (const std::string& domain : surface.getParentDomains())
        if (Geometry* mesh = DataStorage::instance()->getGeometry(domain))
            if (const Variable* variable = mesh->getVariable(name); variable && isDefined(variable->getMax()))
                fastest = std::max(fastest, double{variable->getMax()});
    const auto isSlow = [&](const Triplet& value) { return value.length() <= atWalls * fastest; };
    // More than half of the vertices must be slow, so at least 501 of 1000. With a fastest speed
    // of 100 the limit is then 1e-5, otherwise 1e-10. The check of the unit keeps friction, which
    // is not a speed, at the smaller limit.
    const bool standsStill =
        2 * std::ranges::count_if(velocity, isSlow) > static_cast<ptrdiff_t>(velocity.size()) &&
        ExpressionEvaluator::getDimensions(name, "") == UnitsConverter::instance().dimsFromUnits("m s^-1") &&
        PostGeometryVariableProvider::isWallSurface(surface);
    return fastest * (standsStill ? atWalls : ofNumbers);
}

void stopWhatIsRounding(TripletYOLVector& velocity, double rounding) {
    // Exact zeros are left out so that a surface with nothing to stop keeps sharing the variable's
    // values instead of getting a copy. A zero ends a line, where the leftover of rounding would
    // still give it a direction.
    const auto isRounding = [&](const Triplet& value) { return value.length() <= rounding && !(value == Triplet()); };
    if (std::ranges::none_of(velocity, isRounding))
        return;
    TripletYOLVector own; // the values belong to the variable
    for (const Triplet& value : velocity)
        own.push_back(isRounding(value) ? Triplet() : value);
    velocity = std::move(own);
}

} // namespace

StreamSurfaces setUpSurfaces(const GeometricZAQObject& object) {
    const std::vector<GeometricZAQObject*> locators = getLocatorObjects(object, "Location List", "surface, geometry");
    std::map<std::string, std::vector<std::pair<Geometry*, TripletYOLVector>>> partsInDomains;
    std::optional<std::string> lacking;
    bool hasGeometry = false;
    for (GeometricZAQObject* locator : locators)
        for (Geometry* part : locator->getGeometry()) {
            hasGeometry = true;
            if (part->getNumFaces() == 0)
                continue;
            if (TripletYOLVector velocity = findVelocity(object, *part); !velocity.empty()) {
                stopWhatIsRounding(velocity, findRounding(object, *part, velocity));
                partsInDomains[part->getDomain()].emplace_back(part, std::move(velocity));
            } else
                lacking = part->getDomain();
        }
    if (partsInDomains.empty() && lacking)
        refuseVariable(object, *lacking);
    if (partsInDomains.empty() && hasGeometry)
        throw data::error(UserMsg("Surface streamline location does not contain faces."));

    StreamSurfaces result;
    std::vector<std::pair<const Geometry*, TripletYOLVector>> found;
    for (auto& [domain, parts] : partsInDomains) {
        if (parts.size() == 1) {
            found.emplace_back(parts[0].first, std::move(parts[0].second));
            continue;
        }
        auto group = std::make_unique<SurfaceGroupGeometry>();
        TripletYOLVector velocity;
        for (const auto& [part, values] : parts) {
            // The values are appended in the order in which the parts are added, so that they
            // match the vertices of the group. finish has to follow the last part.
            group->addPart(*part);
            std::ranges::for_each(values, [&](const Triplet& value) { velocity.push_back(value); });
        }
        group->finish();
        group->setDomain(domain);
        // This plain pointer stays valid when the unique_ptr is moved, as the group itself stays
        // in place. The result owns the groups, which have to live as long as the surfaces that
        // refer to them.
        found.emplace_back(group.get(), std::move(velocity));
        result.groups.push_back(std::move(group));
    }
    // Each task fills only its own slot, so no lock is needed, and the surfaces keep the order of
    // found however the tasks finish. The optional gives empty slots without a default constructor
    // of StreamSurface.
    std::vector<std::optional<StreamSurface>> surfaces(found.size());
    parallelFor(found.size(), 1,
                [&](size_t s, size_t) { surfaces[s].emplace(*found[s].first, std::move(found[s].second)); });
    for (std::optional<StreamSurface>& surface : surfaces)
        result.surfaces.push_back(std::move(*surface));
    return result;
}

} // namespace yol
