/*
 * Keeps the list of turbo variables in step with the coordinates that the cases have, and computes
 * their values at the vertices of a geometry. updateObjects compares what the transforms allow
 * with the objects that exist, creates what is missing and deletes what is no longer wanted.
 * Catalogue rows and velocity components meet in a common description, from which the objects are
 * made. Values take another path: findEntry turns a name into a catalogue row, and makeValues
 * computes it from the domain's axis or from streamwise and span places, while
 * createLocalTurboVariable needs the axes alone.
 */
#include "Corvane/src/turbo/TurboVariables.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/VelocityComponents.h"
#include "Corvane/src/variables/VariableDimensions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol::TurboVariables {

namespace {

using ConversionType = CTransform::ConversionType;

// The flag is true where the axis alone is enough and false where a streamwise and span place is
// needed. Fields that are left out take the defaults of Entry, so "Span Normalized" is not
// cylindrical and has no quantity type. Names have to be unique, as findEntry takes the first
// match.
const Entry catalogue[] = {
    {"Axial Distance", CoordVariable::Axial, true, "Length"},
    {"Radius", CoordVariable::Radial, true, "Length"},
    {"Theta", CoordVariable::Theta, true, "Angle"},
    {"M Prime Local", CoordVariable::MPrimeLocal},
    {"M Prime Normalized", CoordVariable::MPrimeNormalized},
    {"M Length Local", CoordVariable::MLengthLocal, false, "Length"},
    {"M Length Normalized", CoordVariable::MLengthNormalized},
    {"Streamwise Location", CoordVariable::StreamwiseLocation},
    {"Span", CoordVariable::Span, false, "Length"},
    {"Span Normalized", CoordVariable::SpanNormalized},
    {"M Prime", CoordVariable::MPrime},
    {"M Length", CoordVariable::MLength},
    {"BA Streamwise Location", CoordVariable::BAStreamwiseLocation},
    {"Linear BA Streamwise Location", CoordVariable::BAStreamwiseLocationLinear},
    {"Axial Direction", UnitVecVariable::AxialDirection, true},
    {"Radial Direction", UnitVecVariable::RadialDirection, true},
    {"Theta Direction", UnitVecVariable::ThetaDirection, true},
    {"Streamwise Direction", UnitVecVariable::StreamwiseDirection},
    {"Span Direction", UnitVecVariable::SpanDirection},
};

// Compares the variant as a whole, so both the alternative and the value must match: a direction
// is unequal to a coordinate even if their enumerators have the same number.
bool is(const Entry& entry, CoordVariable kind) {
    return entry.kind == decltype(entry.kind)(kind);
}

bool isBladeAligned(const Entry& entry) {
    return is(entry, CoordVariable::BAStreamwiseLocation) || is(entry, CoordVariable::BAStreamwiseLocationLinear);
}

// The test with isOfMachine matters because updateObjects deletes whatever it does not want from
// this list. Another variable that slipped in would be lost.
std::vector<VariableZAQObject*> getTurboObjects() {
    std::vector<VariableZAQObject*> objects;
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable"))
        if (auto* variable = dynamic_cast<VariableZAQObject*>(object); variable && DataStorage::isOfMachine(*variable))
            objects.push_back(variable);
    return objects;
}

// --- Objects

struct Description {
    // For a vector this describes the whole; listNames derives the component names from it.
    trovdi::DIVariableInfo info;
    bool isCylindrical;
    std::string instancing; // "Shared", "Transformed" or "Independent"
    std::string source;     // the variable that it follows
};

// Type 3 is a vector and 1 a scalar, which listNames and the velocity description rely on. The
// comparison with "Angle" turns into an exponent of 1 or 0.
trovdi::DIVariableInfo makeInfo(const std::string& name, bool isVector, const std::string& quantityType) {
    trovdi::DIVariableInfo info;
    info.name = name;
    info.group = "Turbo";
    info.userLevel = "2";
    info.type = isVector ? 3 : 1;
    info.quantityType = quantityType;
    info.dimensions[UnitDimensions::ANGLE] = quantityType == "Angle";
    if (quantityType == "Length")
        setDimensions(info, getLengthDimensions());
    info.ranges.isValid = false;
    return info;
}

// The pointer from get_if doubles as the vector flag, being null for a coordinate. "Radius" thus
// becomes a shared scalar with length dimensions, and "Radial Direction" a transformed vector
// without a quantity type.
Description describe(const Entry& entry) {
    const auto* direction = std::get_if<UnitVecVariable>(&entry.kind);
    Description description{makeInfo(entry.name, direction, entry.quantityType), entry.isCylindrical, "Shared", ""};
    // A turn about the axis changes theta but neither the radius nor the axial distance.
    if (is(entry, CoordVariable::Theta))
        description.instancing = "Independent";
    // The same turn leaves the axial direction as it is, so that one can stay "Shared" while the
    // other directions turn along.
    if (direction && *direction != UnitVecVariable::AxialDirection)
        description.instancing = "Transformed";
    if (isBladeAligned(entry))
        description.info.description = "Streamwise Location aligned with blade leading and traing edges";
    return description;
}

// The object of the velocity has to exist, since it is dereferenced at once. A sum becomes a
// vector and the other operations a scalar.
Description describe(const VelocityComponent& component) {
    DataStorage& store = *DataStorage::instance();
    const ZAQObject& velocity = *store.getVariableObject(component.velocity);
    const bool isAngle = component.operation == VelocityComponent::Operation::angle;
    trovdi::DIVariableInfo info =
        makeInfo(component.getName(), component.operation == VelocityComponent::Operation::sum,
                 isAngle ? "Angle" : velocity.getValue("Quantity Type"));
    info.hybrid = velocity.getBoolValue("Has Hybrid Values");
    if (isAngle) {
        info.description = "The angle between Velocity Blade To Blade and Theta Direction. It is negative where flow "
                           "is going opposite to Streamwise Direction.";
    } else {
        // An angle already has its dimension from makeInfo. Other components take theirs from the
        // base units of the velocity: metres per second give 0 for mass, 1 for length and -1 for
        // time.
        const UnitDimensions dimensions = UnitsConverter::instance().dimsFromUnits(velocity.getValue("Base Units"));
        for (const auto dimension : {UnitDimensions::MASS, UnitDimensions::LENGTH, UnitDimensions::TIME})
            info.dimensions[dimension] = static_cast<float>(dimensions.getValue(dimension));
    }
    // The order of the tests counts: a velocity that is its own in the copies makes even a vector
    // "Independent". Only after that does the type decide.
    const char* instancing = store.isOwnInCopies(component.velocity, "") ? "Independent"
                             : info.type == 3                            ? "Transformed"
                                                                         : "Shared";
    return {info, component.isCylindrical, instancing, component.velocity};
}

// Catalogue rows are tested without a domain, whereas a velocity component needs at least one
// domain that both asks for additional variables and has the coordinates.
std::vector<Description> describeWanted() {
    const CTransformDB& transforms = *CTransformDB::instance();
    const auto isThere = [&](bool isCylindrical, const std::string& domain) {
        return transforms.isInitialized(domain, isCylindrical ? ConversionType::Cylindrical : ConversionType::Turbo);
    };
    std::vector<Description> wanted;
    for (const Entry& entry : catalogue)
        if (isThere(entry.isCylindrical, ""))
            wanted.push_back(describe(entry));
    std::vector<ZAQObject*> domains = ObjectDB::instance()->getAllObjectsByType("DOMAIN");
    // If no domain is left here, any_of is false for each velocity component, and updateObjects
    // deletes the objects that were made for them.
    std::erase_if(domains,
                  [](ZAQObject* domain) { return !domain->getBoolValue("Create Additional Turbo Variables"); });
    for (const VelocityComponent& component : VelocityComponent::getAll())
        if (std::ranges::any_of(domains,
                                [&](ZAQObject* in) { return isThere(component.isCylindrical, in->getPath()); }))
            wanted.push_back(describe(component));
    return wanted;
}

// As after "> variables Boundary Values = Hybrid", which holds for what is made of the velocity later, too.
bool isHybridThroughout(const std::string& velocity) {
    // Without an object the answer is no. One component with another setting is also enough for a
    // no.
    VariableZAQObject* whole = VariableUtilities::findVariableObject(velocity);
    return whole && std::ranges::all_of(whole->withComponents(), [](const VariableZAQObject* object) {
               return object->getValue("Boundary Values") == "Hybrid";
           });
}

// Itself, and the components of a vector.
Names listNames(const trovdi::DIVariableInfo& info) {
    // The whole comes first; updateObjects relies on that when it passes over the components of a
    // vector that is the user's.
    Names names{info.name};
    if (info.type == 3)
        for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(info.name))
            names.push_back(component);
    return names;
}

void createObject(const Description& description, bool leavesUsers) {
    // These questions have to be settled before the creation, since afterwards an object is there
    // in any case and a new one could not be told from an old one.
    const VariableZAQObject* const known = VariableUtilities::findVariableObject(description.info.name);
    const bool isNamed = known && !known->isA("user-variable"); // by a state, with its settings
    // Only a variable that starts now takes over the hybrid setting, so a choice made earlier for
    // an existing one is not overwritten.
    const bool startsHybrid = !isNamed && isHybridThroughout(description.source);
    VariableUtilities::Options options;
    options.keepsSettings = true; // it may lack a component only
    options.canBeOverwritten = false;
    options.leavesUsers = leavesUsers;
    VariableUtilities::createVariableZAQObject(description.info, options);
    // Fetched again, because the pointer from before the creation is null for a new variable.
    VariableZAQObject* whole = VariableUtilities::findVariableObject(description.info.name);
    whole->setValue("Variable", description.source);
    for (VariableZAQObject* object : whole->withComponents()) {
        // A component that belongs to the user keeps its settings, although the vector around it
        // is a turbo variable.
        if (object->isA("user-variable"))
            continue;
        object->setValue("Turbo Variable Type", description.isCylindrical ? "Cylindrical" : "Turbo");
        object->setValue("Instancing Recipe", description.instancing);
        if (startsHybrid)
            object->setValue("Boundary Values", "Hybrid");
    }
}

// --- Values

template <class List, class F>
List tabulate(size_t count, F valueAt) {
    // The list has its full size before the parallel part, so the blocks write to separate
    // elements without resizing it. valueAt may run on several threads at once and must not change
    // shared state.
    List values(count);
    parallelFor(count, 1 << 13, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            values[i] = valueAt(i);
    });
    return values;
}

// A vertex on the axis has no angle of its own: it takes the mean of those that share its elements, faces and lines.
void fillThetaOnAxis(const Geometry& geometry, FloatYOLVectorConcrete& theta,
                     const std::function<bool(size_t)>& isOnAxis) {
    // Bytes and not std::vector<bool>, whose packed bits would let threads that write to
    // neighbouring vertices collide.
    std::vector<uint8_t> isFilled(theta.size());
    std::atomic<bool> isAny = false;
    parallelFor(theta.size(), 1 << 13, [&](size_t begin, size_t end) {
        // The comparison with 0 comes first and spares the other vertices the axis test. A vertex
        // with a different theta keeps it.
        for (size_t i = begin; i < end; ++i)
            if (theta[i] == 0 && isOnAxis(i)) {
                isFilled[i] = 1;
                isAny = true;
            }
    });
    // Without such a vertex the walk through all the shapes below is spared.
    if (!isAny)
        return;
    struct Sum {
        double theta = 0;
        int count = 0;
    };
    std::map<int, Sum> sums;
    std::mutex mutex;
    const auto add = [&](std::span<const int> vertices) {
        // Vertices to be filled and undefined ones do not count. In a triangle with 0.2, 0.4 and a
        // vertex on the axis, that vertex is offered 0.3.
        Sum sum;
        for (const int vertex : vertices)
            if (!isFilled[vertex] && isDefined(theta[vertex]))
                sum = {sum.theta + theta[vertex], sum.count + 1};
        // With a count of 0 there is no angle to give, and with a full count there is no vertex to
        // receive one.
        if (sum.count == 0 || sum.count == std::ssize(vertices))
            return;
        // The mean's sum is ready by now, so the lock covers only the shared map.
        const std::lock_guard lock(mutex);
        // Each shape weighs the same, whatever its number of vertices: means of 0.3 and 0.5 make a
        // sum of 0.8 with a count of 2, and so 0.4 in the end.
        for (const int vertex : vertices)
            if (isFilled[vertex])
                sums[vertex] = {sums[vertex].theta + sum.theta / sum.count, sums[vertex].count + 1};
    };
    for (const auto& sets : {geometry.getElementSets(), geometry.getFaceSets()})
        for (const ShapeSet* set : sets)
            parallelFor(set->size(), 1 << 13, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    add(set->getVertices(i));
            });
    // Entries go in pairs, 0 with 1, 2 with 3; a single one left over at the end is ignored.
    const IntYOLVector& lines = geometry.getLines();
    for (size_t i = 0; i + 1 < lines.size(); i += 2)
        add(std::array{lines[i], lines[i + 1]});
    // Theta is written only after the gathering, while the threads above just read it. A vertex
    // that was offered nothing is not in the map and keeps its 0, so the count here is at least 1.
    for (const auto& [vertex, sum] : sums)
        theta[vertex] = static_cast<float>(sum.theta / sum.count);
}

// Empty when the domain has no coordinates. Theta is measured with an axis that the transform
// supplies separately, the other kinds with the cylindrical one of the coordinates.
std::optional<CTransformImp_XYZ2ART> findAxis(CoordVariable kind, const std::string& domain) {
    const std::optional<DomainCoordinates> coordinates = CTransformDB::instance()->getCoordinates(domain);
    if (!coordinates)
        return std::nullopt;
    return kind == CoordVariable::Theta ? CTransformDB::instance()->getObjectByDomainPath(domain).getThetaAxis(domain)
                                        : coordinates->cylindrical;
}

// Expects Axial, Radial or Theta, for whatever is neither of the other two comes back as the
// radius. A point with an invalid component gives UNDEFINED.
float getCylindricalValue(CoordVariable kind, const CTransformImp_XYZ2ART& converter, const Triplet& point) {
    if (point.hasInvalidComponent())
        return UNDEFINED;
    if (kind == CoordVariable::Theta)
        return static_cast<float>(converter.getTheta(point));
    const MeridionalPoint both = converter.toMeridional(point);
    return static_cast<float>(kind == CoordVariable::Axial ? both.axial : both.radial);
}

// The cycle is one full turn from the negative offset on: an offset of 0.5 gives -0.5 to fullTurn
// - 0.5. The lambda holds its own copy of the axis, because the variable lives longer than the
// caller's.
std::unique_ptr<Variable> makeTheta(FloatYOLVectorConcrete values, const CTransformImp_XYZ2ART& axis) {
    const auto seam = static_cast<float>(-axis.getThetaOffset());
    return std::make_unique<CyclicVariable>(std::move(values), ValueCycle{seam, seam + static_cast<float>(fullTurn)},
                                            [axis](double theta) { return axis.getHalfPlane(theta); });
}

// One turbo file is enough. Cases for which getDI returns null do not count.
bool isAnyFileOfMachine() {
    return std::ranges::any_of(CaseObjects::getCases(), [](const ZAQObject* object) {
        const TROVDIImp* const results = OpenCases::getDI("", object->getName());
        return results && results->isFileTurbo();
    });
}

// Once, as long as they are in the way.
void tellOfUsersVariables(const std::set<std::string>& names) {
    static std::set<std::string> told;
    for (const std::string& name : names)
        if (!told.contains(name))
            warn(UserMsg("Your own variable '%1' stays as it is. The turbo variable of that name is made when you "
                         "delete yours or give it another name.")
                     .arg(name));
    // Replaced and not added to, so a name that is absent from one call is forgotten. "Radius" in
    // two calls running is told once; with an empty set between them, twice.
    told = names;
}

} // namespace

// A known name is not enough: the lookup for the domain must find an object, and isOfMachine must
// accept it. The result points into the constant catalogue, so nobody has to free it.
const Entry* findEntry(const std::string& name, const std::string& domain) {
    const auto entry = std::ranges::find_if(catalogue, [&](const Entry& known) { return name == known.name; });
    const ZAQObject* object =
        entry == std::end(catalogue) ? nullptr : DataStorage::instance()->getVariableObjectIn(domain, name);
    return object && DataStorage::isOfMachine(*object) ? entry : nullptr;
}

// The kind must have a row in the catalogue, as the row found is read at once.
const char* getTurboVariableName(CoordVariable kind) {
    return std::ranges::find_if(catalogue, [&](const Entry& entry) { return is(entry, kind); })->name;
}

// The domain must have coordinates, or value() throws. Unless the entry is cylindrical, streamwise
// and span are read at the index of each vertex and must be as long as the vertex list.
std::unique_ptr<Variable> makeValues(const Entry& entry, const std::string& domain, const Geometry& geometry,
                                     const FloatYOLVector& streamwise, const FloatYOLVector& span) {
    const TripletYOLVector& points = geometry.getVertices();
    const DomainCoordinates coordinates = CTransformDB::instance()->getCoordinates(domain).value();
    const auto placeAt = [&](size_t i) {
        return entry.isCylindrical ? TurboPlace() : TurboPlace{streamwise[i], span[i]};
    };
    const auto scalar = [&](auto valueAt) {
        return std::make_unique<ScalarVariable>(tabulate<FloatYOLVectorConcrete>(points.size(), valueAt),
                                                VarType::System);
    };
    if (const auto* direction = std::get_if<UnitVecVariable>(&entry.kind)) {
        const auto directionAt = [&](size_t i) { return coordinates.getDirection(*direction, points[i], placeAt(i)); };
        return std::make_unique<VectorVariable>(tabulate<TripletYOLVector>(points.size(), directionAt),
                                                VarType::System);
    }
    // Directions have returned above, so the variant holds a coordinate here and std::get does not
    // throw.
    const CoordVariable kind = std::get<CoordVariable>(entry.kind);
    if (entry.isCylindrical) {
        const CTransformImp_XYZ2ART axis = findAxis(kind, domain).value();
        auto values = tabulate<FloatYOLVectorConcrete>(
            points.size(), [&](size_t i) { return getCylindricalValue(kind, axis, points[i]); });
        if (kind != CoordVariable::Theta)
            return std::make_unique<ScalarVariable>(std::move(values), VarType::System);
        // This has to happen while the values are still a plain list, before makeTheta moves them
        // into the cyclic variable.
        fillThetaOnAxis(geometry, values, [&](size_t i) { return axis.isOnAxis(points[i]); });
        return makeTheta(std::move(values), axis);
    }
    if (!isBladeAligned(entry))
        return scalar([&](size_t i) { return coordinates.getValue(kind, placeAt(i)); });
    // Fetched once, ahead of the parallel loop. Where the pointer is null, the plain streamwise
    // location is used instead.
    const BladeAlignedMesh* mesh = CTransformDB::instance()->getObjectByDomainPath(domain).getBladeAlignedMesh(
        domain, kind == CoordVariable::BAStreamwiseLocation ? BAStreamwiseLocationType::Standard
                                                            : BAStreamwiseLocationType::Linear);
    return scalar([&](size_t i) { return mesh ? mesh->getBAStreamwiseLocation(placeAt(i)) : streamwise[i]; });
}

bool createLocalTurboVariable(const std::string& name, Geometry& geometry, VarLocation) {
    if ((name != "Radius" && name != "Theta") || !findEntry(name))
        return false;
    const CoordVariable kind = name == "Theta" ? CoordVariable::Theta : CoordVariable::Radial;
    std::vector<std::optional<CTransformImp_XYZ2ART>> axes; // of the domains
    // A geometry without a domain can have points from several, which its interpolant lists.
    // Otherwise there is one axis, looked up with the geometry's own domain name.
    const Interpolant* source = geometry.getDomain().empty() ? geometry.getInterpolant() : nullptr;
    // The axes keep the order of getDomains, since getDomainNumber serves as the index. A domain
    // without this variable still takes a place, an empty one, so that later numbers fit.
    for (const std::string& domain : source ? source->getDomains() : Names{geometry.getDomain()})
        axes.push_back(findEntry(name, domain) ? findAxis(kind, domain) : std::nullopt);
    if (std::ranges::none_of(axes, [](const auto& axis) { return axis.has_value(); }))
        return false;
    const TripletYOLVector& points = geometry.getVertices();
    const auto axisAt = [&](size_t i) -> const CTransformImp_XYZ2ART* {
        // A negative number or an empty place gives null, and the point then gets UNDEFINED.
        const int number = source ? source->getDomainNumber(i) : 0;
        return number < 0 || !axes[number] ? nullptr : &*axes[number];
    };
    auto values = tabulate<FloatYOLVectorConcrete>(points.size(), [&](size_t i) {
        const CTransformImp_XYZ2ART* axis = axisAt(i);
        return axis ? getCylindricalValue(kind, *axis, points[i]) : UNDEFINED;
    });
    if (kind != CoordVariable::Theta) {
        geometry.makeSystemVariable(name, std::move(values), VarLocation::Vertex);
        return true;
    }
    // Each vertex is tested against the axis of its own domain; those without one are left alone.
    fillThetaOnAxis(geometry, values, [&](size_t i) {
        const CTransformImp_XYZ2ART* axis = axisAt(i);
        return axis && axis->isOnAxis(points[i]);
    });
    // There is one, for the function has already returned if no domain had an axis.
    const auto first = std::ranges::find_if(axes, [](const auto& axis) { return axis.has_value(); });
    std::unique_ptr<Variable> theta = makeTheta(std::move(values), **first);
    theta->setName(name);
    geometry.addVariable(std::move(theta), VarLocation::Vertex);
    return true;
}

void updateObjects() {
    const bool leavesUsers = !isAnyFileOfMachine(); // else his formulas count beside that, and he is told, too
    std::set<std::string> wanted, ofUser;
    for (const Description& description : describeWanted()) {
        bool isComplete = true;
        for (const std::string& name : listNames(description.info)) {
            // A variable that is left to the user counts as complete, so it does not cause a
            // creation by itself.
            const bool isLeft = leavesUsers && VariableUtilities::findOfUser(name);
            (isLeft ? ofUser : wanted).insert(name);
            // One name without a description makes createObject run for the whole vector again,
            // which is why that function keeps existing settings.
            isComplete &= isLeft || VariableUtilities::isDescribed(name);
            if (isLeft && name == description.info.name)
                break; // a vector goes with its components
        }
        // If the whole is the user's, its name is not in wanted and nothing is made. If only a
        // component is his, the missing rest still is.
        if (!isComplete && wanted.contains(description.info.name))
            createObject(description, leavesUsers);
    }
    tellOfUsersVariables(ofUser);
    // Paths are collected first and deleted together, so no object is read after it has gone.
    // Turbo components of a vector that is now the user's are among them, as the break kept them
    // out of wanted.
    Names obsolete;
    for (const VariableZAQObject* object : getTurboObjects())
        if (!wanted.contains(object->getName()))
            obsolete.push_back(object->getPath());
    CaseObjects::deleteObjects(obsolete);
}

void resetTurboVariables() {
    for (VariableZAQObject* object : getTurboObjects()) {
        object->calculate("top"); // its values go now, before anybody reads them
        object->setPending();
    }
}

// It sizes the symbols of turbo views, so it is known without values; but no mesh is read for it.
VariableZAQObject::Range findThetaRange(const Names& domains) {
    VariableZAQObject::Range whole;
    const std::set<std::string> loaded = DataStorage::instance()->getLoadedDomains();
    for (const std::string& domain : domains) {
        if (!loaded.contains(domain))
            continue;
        CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(domain);
        const Names paths = transform.getMeshes(domain);
        if (paths.empty() || !transform.isInitialized(domain, ConversionType::Cylindrical))
            continue;
        // One such domain makes the answer unknown, for a range from the others alone would be too
        // narrow.
        if (!DataStorage::instance()->getGeometryInStorage(domain))
            return {};
        const ThetaRange range = transform.getThetaRange(paths);
        const auto min = static_cast<float>(range.min), max = static_cast<float>(range.max);
        // The first range is taken as it is and later ones widen it: 0 to 1, then 0.5 to 2, give 0
        // to 2.
        whole = whole.isKnown() ? VariableZAQObject::Range{std::min(whole.min, min), std::max(whole.max, max)}
                                : VariableZAQObject::Range{min, max};
    }
    return whole;
}

} // namespace yol::TurboVariables
