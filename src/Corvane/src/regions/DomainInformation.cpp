// What a results file says about its domains.

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/regions/TurboRegionMatching.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/DIAxes.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <sstream>
#include <string_view>
#include <unordered_map>

namespace yol {

using CaseObjects::set;

namespace {

using Component = trovdi::DITurboComponentInfo;

// An undefined quantity gives an empty text, which callers such as describe take as a missing
// value.
std::string toText(const trovdi::DIQuantity& quantity) {
    std::ostringstream text;
    if (quantity.isQuantityDefined())
        text << quantity;
    return text.str();
}

// Copies the blade row data of the file into parameters of the domain. They are written without a
// look at the values there before, unlike those that go through MachineDomain::fill.
void writeBladeRow(ZAQObject& domain, const trovdi::DITBRInfo& info) {
    domain.setValue("TBR Number of Modes", std::to_string(info.modes));
    domain.setValue("TBR Theta Correction", StringUtilities::toString(info.thetaCorrection));
    domain.setValue("TBR Period", StringUtilities::vectorToString(info.periods, ','));
    domain.setValue("TBR Phase Factor", StringUtilities::numbersToString(info.phaseFactors, ","));
    domain.setValue("TBR Instancing Factor", StringUtilities::toString(info.instancingFactor));
    domain.setValue("TBR Pitch Instancing", StringUtilities::toString(info.pitchInstancing));
    domain.setValue("TBR Time Lag", StringUtilities::vectorToString(info.timeLags, ','));
    domain.setValue("TBR Variable List", StringUtilities::setToString(info.variables, ','));
    set(domain, "Is TBR Flutter Domain", info.variables.contains("Total Mesh Displacement"));
}

// How many equal parts make up the machine.
struct Instances {
    // A text because the number need not be whole: parts of 48 degrees give 7.5.
    std::string components; // in 360 degrees
    int passagesPerComponent = 1;
    int passages = 1; // in 360 degrees
};

// Parts of `pitch` degrees. As many of them form a component as it takes to divide the circle.
Instances divideCircle(double pitch) {
    // Tries 1, 2, 3 and so on until that many times 360 / pitch is nearly whole. For 20 degrees
    // the first try gives 18. For 48 degrees 360 / 48 is 7.5, which isn't whole, but twice that is
    // 15, so the result is 7.5 components, 2 passages in each and 15 in all.
    const double components = 360 / pitch;
    int perComponent = 1;
    for (;; ++perComponent) {
        // A remainder close to 0 or to 1 counts as whole, because a measured pitch is seldom
        // exact.
        const double passages = perComponent * components, rest = passages - std::floor(passages);
        // Past 360 passages no fitting number is expected any more, and the count falls back to 1.
        // With 100.37 parts the tries give 100.37, 200.74, 301.11 and 401.48, so the result has 1
        // passage per component and 100 in all. The product grows with each step, so the loop
        // ends.
        if (passages > 360)
            perComponent = 1;
        if (passages > 360 || rest < 0.01 || rest > 0.99)
            break;
    }
    // The cast cuts off decimals. Adding 0.25 lifts a product just below a whole number, such as
    // 14.995, to 15.
    return {StringUtilities::toString(components, "%.2f"), perComponent,
            static_cast<int>(perComponent * components + 0.25)};
}

// Pairs each parameter of a domain with the list in the file's record that fills it. The order
// matters: regions given to an earlier kind are handed to the name matching of the later ones as
// already assigned.
constexpr std::pair<const char*, Names Component::*> kinds[] = {{"Inlet Region", &Component::inlet},
                                                                {"Outlet Region", &Component::outlet},
                                                                {"Hub Region", &Component::hub},
                                                                {"Shroud Region", &Component::shroud},
                                                                {"Periodic 1 Region", &Component::periodic1},
                                                                {"Periodic 2 Region", &Component::periodic2},
                                                                {"Blade Region", &Component::blade}};

// A domain that is a component of a machine, or is split into several.
class MachineDomain {
  public:
    MachineDomain(ZAQObject& domain, TROVDIImp& results, const Component& component, const RegionsOfDomain& regions,
                  bool isMetal)
        : domain_(domain), results_(results), component_(component), regions_(regions), isMetal_(isMetal) {}
    void write();

  private:
    std::vector<const Component*> getComponents() const;
    void writeComponents();
    void writeRegions();
    bool mayBeNamed(const std::string& parameter) const;
    void writeInstances();
    void writeAxis(const trovdi::DIRotationAxis& axis);
    double findPitch() const;
    void fill(const char* parameter, const std::string& value) {
        if (!value.empty() && domain_.getValue(parameter).empty()) // the user may have chosen another one
            domain_.setValue(parameter, value);
    }

    // These are references, so what was passed in must outlive the object.
    // updateDomainsInformation builds one and writes it within a single statement.
    ZAQObject& domain_;
    TROVDIImp& results_;
    const Component& component_;
    const RegionsOfDomain& regions_;
    bool isMetal_;
};

// Regions must be written before instances, because writeInstances finds the periodic sides by
// reading the region parameters back from the domain.
void MachineDomain::write() {
    fill("Domain Type", "Normal");
    writeComponents();
    writeRegions();
    const bool isMachine = results_.isFileTurbo();
    if (isMachine)
        writeInstances();
    set(domain_, "Do Cylindrical Initialization", isMachine);
    if (isMachine)
        set(domain_, "Ignore Theta Offset", true);
    set(domain_, "Is Rotating", component_.isRotating);
    // Writing an empty text for a domain that doesn't rotate clears a speed left from earlier
    // results. The reference pressure below is different: it keeps its value when the file has
    // none.
    domain_.setValue("Angular Velocity", component_.isRotating ? toText(component_.angularVelocity) : "");
    domain_.setValue("Solid Motion Angular Velocity", toText(component_.solidMotionAngularVelocity));
    if (component_.referencePressure.isQuantityDefined())
        domain_.setValue("Reference Pressure", toText(component_.referencePressure));
    if (isMachine) {
        domain_.setValue("UpStream Domain", component_.upstreamDomain);
        domain_.setValue("DownStream Domain", component_.downstreamDomain);
    }
    // The axis in the component's own record goes first; otherwise one is looked up in the results
    // for this location.
    const trovdi::DIRotationAxis* const axis =
        component_.axis.hasAxis ? &component_.axis : trovdi::findAxis(results_, component_.locationName);
    if (axis)
        writeAxis(*axis);
    else if (!isMachine && !trovdi::hasAxes(results_)) // of several, the nearest one counts once it is needed
        domain_.setValue("Axis From File", "Custom");
}

// Collects the records of the parts in this domain and leaves out the one that describes a split
// domain as a whole. A domain that isn't split gives its own record. The pointers lead into the
// map of the results and are valid as long as that is unchanged.
std::vector<const Component*> MachineDomain::getComponents() const {
    std::vector<const Component*> components;
    for (const auto& [name, part] : results_.getTurboComponentInfoMap())
        if (!part.isSplitDomain && part.locationName == component_.locationName)
            components.push_back(&part);
    return components;
}

void MachineDomain::writeComponents() {
    Names names;
    for (const Component* part : getComponents())
        if (!part->componentName.empty())
            names.push_back(part->componentName);
    // Without any named component the list in the domain stays as it was.
    if (!names.empty())
        domain_.setValue("Component List", StringUtilities::vectorToString(names, ','));
}

// Where the file names none, the regions' own names tell.
void MachineDomain::writeRegions() {
    const std::vector<const Component*> components = getComponents();
    const bool isSplit = components.size() > 1;
    // A full circle without periodic regions in the file has no sides to look for. Both periodic
    // kinds are then skipped below, so that none is guessed from the names of regions.
    const bool hasNoSides = component_.isFull360 && component_.periodic1.empty() && component_.periodic2.empty();
    if (hasNoSides)
        set(domain_, "Turbo 360 Case without Periodics", true);
    std::set<std::string> assigned;
    for (const auto& [parameter, regions] : kinds) {
        if (hasNoSides && (regions == &Component::periodic1 || regions == &Component::periodic2))
            continue;
        Names items;
        std::set<std::string> unnamed;
        for (const Component* part : components) {
            // In a split domain a region carries the name of its component in front, as in
            // "R1:/CASE/Side 1". findPeriodicSides has to remove that part again.
            for (const std::string& region : part->*regions)
                items.push_back(isSplit ? part->componentName + ":" + region : region);
            if ((part->*regions).empty())
                unnamed.insert(part->componentName);
        }
        // Names are matched for the components without regions of this kind. A domain that isn't
        // split passes an empty set, as there is no component to tell apart.
        if (!unnamed.empty() && mayBeNamed(parameter))
            std::ranges::copy(
                matchTurboRegions(parameter, regions_, isSplit ? unnamed : std::set<std::string>(), assigned),
                std::back_inserter(items));
        // Remembered before the next kind is handled, so that matching by name knows what has been
        // given out.
        assigned.insert(items.begin(), items.end());
        fill(parameter, StringUtilities::vectorToString(items, ','));
    }
}

// Of metal beside the flow, the file may tell no more than how it turns.
bool MachineDomain::mayBeNamed(const std::string& parameter) const {
    // Metal whose record names no component gets just its periodic sides by name. Hub, shroud,
    // blade and the others stay empty unless the file lists them.
    return !isMetal_ || !component_.componentName.empty() || parameter.starts_with("Periodic");
}

// The angle between the periodic sides, in degrees; 0 when it can't be told.
double MachineDomain::findPitch() const {
    // A rotation angle already stored on either side is used first, which avoids measuring the
    // geometry. An angle of practically zero counts as not known.
    const auto sides = RegionUtilities::findPeriodicSides(domain_);
    for (const RegionGeometricZAQObject* side : sides)
        if (side && side->hasParam("Rotation Angle"))
            if (const double angle = std::abs(side->getFloatValue("Rotation Angle", "degree")); angle > FLT_EPSILON)
                return angle;
    // Measuring needs the geometry of both sides and the component's own axis. If one is missing,
    // or no rotation is found between the sides, the result is 0.
    const Geometry* const from = sides[0] ? sides[0]->getGeometry(domain_.getPath()) : nullptr;
    const Geometry* const to = sides[1] ? sides[1]->getGeometry(domain_.getPath()) : nullptr;
    const trovdi::DIRotationAxis& axis = component_.axis;
    double angle = 0;
    if (!from || !to || !axis.hasAxis ||
        !RegionUtilities::findRotationAngle(*from, *to, Triplet(axis.from[0], axis.from[1], axis.from[2]),
                                            Triplet(axis.to[0], axis.to[1], axis.to[2]), angle))
        return 0;
    // Both sides exist here, because their geometries were found above. They store the angle with
    // its sign and in radians, so the next call can take it from there.
    for (RegionGeometricZAQObject* side : sides)
        side->setValue("Rotation Angle", StringUtilities::floatAndUnitsToString(static_cast<float>(angle), "radian"));
    // Returned without sign and in degrees, as divideCircle expects: 0.349 radian is about 20
    // degrees.
    return std::abs(angle) * 180 / std::numbers::pi;
}

void MachineDomain::writeInstances() {
    // Used in degrees when there are periodic sides but the angle between them can't be told. It
    // leads to 18 components of one passage.
    constexpr double standardPitch = 20;
    Instances instances;
    // Counts in the file go before anything measured, but both must be positive. The number of
    // components may be a fraction: 7.5 components of 2 passages make 15, and the 0.25 protects
    // the cast from rounding errors just below a whole number.
    if (component_.componentsIn360 > 0 && component_.passagesPerComponent > 0) {
        const float components = component_.componentsIn360;
        instances = {StringUtilities::toString(components), component_.passagesPerComponent,
                     static_cast<int>(static_cast<float>(component_.passagesPerComponent) * components + 0.25f)};
    } else if (const auto [first, second] = RegionUtilities::findPeriodicSides(domain_); first || second) {
        const double pitch = findPitch();
        instances = divideCircle(pitch < FLT_EPSILON ? standardPitch : pitch);
    } else {
        // With neither counts nor periodic sides the parameters keep the values they have.
        return;
    }
    // The same values go to two sets of parameters, the plain ones and those whose names end in "
    // From File".
    for (const std::string suffix : {"", " From File"}) {
        domain_.setValue("Number of Components in 360" + suffix, instances.components);
        domain_.setValue("Number of Passages in Component" + suffix, std::to_string(instances.passagesPerComponent));
        domain_.setValue("Number of Passages in 360" + suffix, std::to_string(instances.passages));
    }
}

void MachineDomain::writeAxis(const trovdi::DIRotationAxis& axis) {
    // Any other setting means that the axis isn't to come from the results, so the one in the
    // domain must not be overwritten.
    if (domain_.getValue("Axis From File") != "From File")
        return;
    // The coordinates are written with the base unit of length, so the texts are complete
    // quantities.
    const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    domain_.setValue("Rotation Axis Type", "Rotation Axis");
    domain_.setValue("Rotation Axis From", StringUtilities::numbersToString(axis.from, ", ", units));
    domain_.setValue("Rotation Axis To", StringUtilities::numbersToString(axis.to, ", ", units));
}

// The record of each domain as a whole, where it has one beside those of its components.
std::unordered_map<std::string_view, const Component*> findComponents(const TROVDIImp& results) {
    // The keys are views of names inside the records and the values point to those records, so the
    // map must not outlive the results. A new entry starts as null and is filled at once. If a
    // domain has several records, the one for the split domain as a whole replaces another found
    // before it.
    std::unordered_map<std::string_view, const Component*> found;
    for (const auto& [name, component] : results.getTurboComponentInfoMap())
        if (component.locationType == "DOMAIN")
            if (const Component*& ofDomain = found[component.locationName]; !ofDomain || component.isSplitDomain)
                ofDomain = &component;
    return found;
}

// Contains just what the file defines, without empty entries. A rotating component without an
// angular velocity of its own uses that of the solid motion. findDomainsAlike compares domains by
// this map, so a new entry here also separates domains there.
ParamMap describe(const Component& component) {
    ParamMap definitions{{"Reference Pressure", toText(component.referencePressure)}};
    const std::string speed = toText(component.angularVelocity);
    if (component.isRotating)
        definitions["Angular Velocity"] = speed.empty() ? toText(component.solidMotionAngularVelocity) : speed;
    std::erase_if(definitions, [](const auto& definition) { return definition.second.empty(); });
    return definitions;
}

} // namespace

bool RegionUtilities::isWall(const ZAQObject& boundary) {
    const std::string type = boundary.getValue("Boundary Type");
    // Results are looked up for interfaces alone. Any other boundary, and an interface without
    // open results, is judged by its type.
    TROVDIImp* const results = type == "INTERFACE" ? OpenCases::getDI(boundary.getPath(), "") : nullptr;
    if (!results)
        return type == "WALL";
    const auto& infos = results->getBoundaryInfoMap();
    const auto& geometries = results->getBoundaryGeometryInfoMap(false);
    const auto info = infos.find(boundary.getPath());
    const auto geometry = geometries.find(boundary.getPath());
    const auto isMetal = [&](const std::string& domain) { return results->mayBeSolid(domain); };
    // An interface is a wall when there is solid on the far side and none on its own side. The
    // test for an empty list is needed because all_of is true for no domains at all, which would
    // turn an interface with nothing beyond it into a wall.
    return info != infos.end() && geometry != geometries.end() && !info->second.domainsBeyond.empty() &&
           std::ranges::all_of(info->second.domainsBeyond, isMetal) &&
           std::ranges::none_of(geometry->second.domains, isMetal);
}

// takeSolids moves the solid domains out of the list it gets, so what remains is fluid. If nothing
// remains there is no flow beside the metal, and the answer is empty although solids were found.
std::set<std::string> RegionUtilities::findMetal(const std::set<std::string>& domains) {
    Names fluids(domains.begin(), domains.end());
    const Names solids = takeSolids(fluids);
    return fluids.empty() ? std::set<std::string>() : std::set<std::string>(solids.begin(), solids.end());
}

void RegionUtilities::updateDomainsInformation(const std::set<std::string>& domains) {
    // The results of the first domain serve for the whole set, so the domains passed in must
    // belong to one case.
    TROVDIImp* const results = domains.empty() ? nullptr : OpenCases::getDI(*domains.begin(), "");
    if (!results)
        return;
    const std::set<std::string> metal = findMetal(domains);
    const auto components = findComponents(*results);
    std::map<std::string, RegionsOfDomain> regions;
    for (const std::string& path : domains) {
        ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path);
        if (!domain)
            continue;
        // Done before the search for a component, because a domain may have blade row data without
        // such a record.
        if (results->isTBRDomain(path))
            writeBladeRow(*domain, results->getTBRInfoMap().at(path));
        const auto component = components.find(path);
        if (component == components.end())
            continue;
        // Searching the regions is put off until a domain needs them and then done once. The
        // parent of that domain stands for all, which again relies on a single case.
        if (regions.empty())
            regions = findRegionsOfDomains(domain->getParentPath());
        // Both lookups with at() throw for a path they don't know, so findRegionsOfDomains must
        // have an entry for each domain that gets here.
        MachineDomain(*domain, *results, *component->second, regions.at(path), metal.contains(path)).write();
    }
}

// Whether names are to tell them: the user has chosen none, or those of the results before are no more.
static bool lacksRegions(ZAQObject& domain) {
    // Besides answering, this function empties parameters whose regions are all gone, so that
    // nameTurboRegions finds them free to fill.
    const auto exists = [](const std::string& region) { return GeometricZAQObject::find(region) != nullptr; };
    bool hasChosen = false, hasLost = false;
    for (const auto& [parameter, regions] : kinds) {
        const Names chosen = StringUtilities::stringToVector(domain.getValue(parameter), ',');
        if (chosen.empty())
            continue;
        // One region that still exists is enough to keep the whole choice.
        const bool isThere = std::ranges::any_of(chosen, exists);
        (isThere ? hasChosen : hasLost) = true;
        if (!isThere)
            domain.setValueWithoutPending(parameter, "");
    }
    // A lost choice counts even when others remain: with the hub still there and the blade gone
    // the answer is true, and just the emptied parameters get filled afterwards.
    return !hasChosen || hasLost;
}

// Fills in regions by name for domains that have no record in the file; those with one are handled
// by updateDomainsInformation. The results of the first domain serve for all of them.
void RegionUtilities::nameTurboRegions(const std::vector<ZAQObject*>& domains, const std::set<std::string>& metal) {
    const TROVDIImp* results = domains.empty() ? nullptr : OpenCases::getDI(domains.front()->getPath(), "");
    if (!results)
        return;
    const auto components = findComponents(*results);
    std::map<std::string, RegionsOfDomain> candidates;
    for (ZAQObject* domain : domains) {
        const std::string& path = domain->getPath();
        // The record is tested first, because lacksRegions may empty parameters and must not touch
        // a domain that has a record.
        if (components.contains(path) || !lacksRegions(*domain))
            continue;
        if (candidates.empty())
            candidates = findRegionsOfDomains(domain->getParentPath());
        std::set<std::string> assigned;
        for (const auto& [parameter, regions] : kinds) {
            // A parameter that still has a value keeps it. Metal gets just its periodic sides, as
            // in MachineDomain::mayBeNamed.
            if (!domain->getValue(parameter).empty() ||
                (metal.contains(path) && !std::string_view(parameter).starts_with("Periodic")))
                continue;
            const std::set<std::string> found = matchTurboRegions(parameter, candidates.at(path), {}, assigned);
            assigned.insert(found.begin(), found.end());
            // Goes through setFromResults and not setValue, because forgetNamedRegions compares
            // the value with the results' settings to tell a found region from a chosen one. The
            // cast to a reference throws if the object is of another type.
            dynamic_cast<DomainGeometricZAQObject&>(*domain).setFromResults(parameter,
                                                                            StringUtilities::setToString(found, ','));
        }
    }
}

// Undoes what nameTurboRegions filled in and leaves domains with a record in the file alone. A
// parameter whose value differs from the one the results gave was changed since, and is kept.
void RegionUtilities::forgetNamedRegions(const std::vector<ZAQObject*>& domains) {
    const TROVDIImp* results = domains.empty() ? nullptr : OpenCases::getDI(domains.front()->getPath(), "");
    if (!results)
        return;
    const auto components = findComponents(*results);
    for (ZAQObject* object : domains) {
        if (components.contains(object->getPath()))
            continue;
        auto& domain = dynamic_cast<DomainGeometricZAQObject&>(*object);
        // A copy, so the calls to setFromResults in the loop can't change what the values are
        // compared with.
        const ParamMap told = domain.getResultsSettings();
        for (const auto& [parameter, regions] : kinds)
            if (const std::string now = domain.getValue(parameter); // an undo has emptied it already
                now.empty() || (told.contains(parameter) && now == told.at(parameter)))
                domain.setFromResults(parameter, "");
    }
}

// Reads the periodic parameters of the domain, so they must have been written before. Of several
// regions the first one counts. A side is null when its parameter is empty or no region of that
// name is found.
std::array<RegionGeometricZAQObject*, 2> RegionUtilities::findPeriodicSides(const ZAQObject& domain) {
    const auto find = [&](const char* parameter) -> RegionGeometricZAQObject* {
        const Names regions = StringUtilities::stringToVector(domain.getValue(parameter), ',');
        if (regions.empty())
            return nullptr;
        // The path starts at the first slash: "R1:/CASE/Side 1" becomes "/CASE/Side 1". A name
        // without a slash is used whole.
        const size_t path = regions.front().find('/'); // it may follow the name of a component
        return dynamic_cast<RegionGeometricZAQObject*>(findNamedObject(
            regions.front().substr(path == std::string::npos ? 0 : path), {"region", domain.getParentPath()}));
    };
    // The order is kept, as findPitch measures the rotation from the first to the second.
    return {find("Periodic 1 Region"), find("Periodic 2 Region")};
}

ParamMap RegionUtilities::getDomainExpressions(const TROVDIImp& results, const std::set<std::string>& domains) {
    const auto components = findComponents(results);
    ParamMap definitions; // of the first domain that has one
    const auto hasAll = [&] {
        return definitions.contains("Reference Pressure") && definitions.contains("Angular Velocity");
    };
    // merge doesn't replace entries that exist, so the first domain in the order of the set wins
    // for each definition. The loop ends early once both are found.
    for (auto path = domains.begin(); path != domains.end() && !hasAll(); ++path)
        if (const auto component = components.find(*path); component != components.end())
            definitions.merge(describe(*component->second));
    // emplace leaves an existing entry alone, so zero is used just when no domain gave a reference
    // pressure.
    if (isCgns(results) || hasWholePressures(results)) // which then count from zero
        definitions.emplace("Reference Pressure", "0 [Pa]");
    return definitions;
}

// For each domain this gives the index of the first one with the same definitions. If the first
// and third turn at the same speed and the second stands still, with equal pressures, the result
// is 0, 1, 0.
std::vector<size_t> RegionUtilities::findDomainsAlike(const TROVDIImp& results, const Names& domains) {
    const auto components = findComponents(results);
    std::map<ParamMap, size_t> kinds;
    std::vector<size_t> alike;
    for (size_t i = 0; i < domains.size(); ++i) {
        const auto own = components.find(domains[i]);
        // try_emplace stores the index for definitions not seen before and otherwise returns the
        // earlier one. Domains without a record share the empty map, and so count as alike.
        alike.push_back(
            kinds.try_emplace(own == components.end() ? ParamMap() : describe(*own->second), i).first->second);
    }
    return alike;
}

} // namespace yol
