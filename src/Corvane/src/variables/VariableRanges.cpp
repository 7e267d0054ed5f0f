// The range of a variable over all that is loaded: worked out when somebody asks, and kept until the variable changes.

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/RunRanges.h"
#include "Corvane/src/variables/FormulaInFile.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/RangeAboveZero.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ResultParameters.h"
#include "yol/ZAQCore/SchedulerObject.h"

#include <cmath>

namespace yol {

using Range = VariableZAQObject::Range;

namespace {

// Set by getRange before it calls findRange and read by isWanted, so that the functions between
// needn't hand the cases on.
Names wantedCases; // whose range is being found; none: of all

bool isWanted(const std::string& caseName) {
    return wantedCases.empty() || std::ranges::count(wantedCases, caseName) > 0;
}

// Takes both limits or neither: one that is undefined or infinite would spoil the range for good.
// [2, 5] widened by -1 and 3 becomes [-1, 5].
void widen(Range& range, float min, float max) {
    if (!isDefined(min) || !isDefined(max) || !std::isfinite(min) || !std::isfinite(max))
        return;
    range.min = range.isKnown() ? std::min(range.min, min) : min;
    range.max = range.isKnown() ? std::max(range.max, max) : max;
}

void widen(Range& range, const Range& other) {
    widen(range, other.min, other.max);
    // One part that holds for the current timestep alone makes the whole range such a one.
    range.isOfTimestep |= other.isOfTimestep;
}

// Whoever asks follows all meshes: those that are there may move or get copies, and others may come.
std::vector<DomainGeometricZAQObject*> getDomains() {
    // The value itself isn't needed; reading it makes the caller depend on the list, and so on
    // meshes that come later.
    if (const ZAQObject* all = ObjectDB::instance()->getObjectByPath("/DOMAIN GROUP:All Domains"))
        (void)all->getValue("Member List");
    std::vector<DomainGeometricZAQObject*> domains;
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("DOMAIN")) {
        // Meshes of cases that aren't wanted are left out before their geometry is noted or
        // updated.
        if (!isWanted(object->getValue("Case Name")))
            continue;
        domains.push_back(&dynamic_cast<DomainGeometricZAQObject&>(*object));
        SchedulerObject* const event = domains.back()->findScheduler("geometry");
        Reads::noteResult(*event);
        if (event->isPending())
            event->update(false); // its turn comes later, yet its copies count now
    }
    return domains;
}

std::vector<std::string> getAllPlaces() {
    Names paths;
    for (const DomainGeometricZAQObject* domain : getDomains())
        paths.push_back(domain->getPath());
    return SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(paths, false);
}

// Asks for the master geometry, since that is what decides whether the places made from it can be
// had.
bool isReady(const std::string& path) {
    return ResGeometricZAQObject::findReady(
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path));
}

// A mesh that is still in its file counts when it is there.
Range findExtent(size_t axis) {
    Range range;
    for (const std::string& path : getAllPlaces())
        if (const Geometry* mesh = isReady(path) ? DataStorage::instance()->getGeometry(path) : nullptr)
            widen(range, mesh->getExtents().min[axis], mesh->getExtents().max[axis]);
    return range;
}

// What the files hold of a variable: the field, and which component of it when it is one.
struct InFiles {
    // The parameter counts components from 1, the arrays of the files from 0. Without a component,
    // field is the variable itself.
    explicit InFiles(const VariableZAQObject& variable) {
        if (variable.getValue("Recipe") == "Vector Component") {
            field = variable.getValue("Variable");
            component = variable.getIntValue("Component Index") - 1;
        } else
            field = variable.getName();
    }
    // Stays unknown if the file doesn't tell the limits asked for; for a component both arrays are
    // needed. Callers take this as the sign to search further.
    Range getRange(const trovdi::DIVarRanges& told) const {
        Range range;
        if (!component && told.isValid)
            widen(range, told.min, told.max);
        if (component && told.hasComponentMin && told.hasComponentMax)
            widen(range, told.componentMin[*component], told.componentMax[*component]);
        return range;
    }
    // Passes over cases without open results, those not wanted and those that lack the field, so
    // callers may use at(field) on the info map.
    std::vector<TROVDIImp*> getResults() const { // that have it
        std::vector<TROVDIImp*> all;
        for (const ZAQObject* object : CaseObjects::getCases())
            if (TROVDIImp* results = OpenCases::getDI("", object->getName());
                results && isWanted(object->getName()) && results->getVariableInfoMap().contains(field))
                all.push_back(results);
        return all;
    }

    std::string field;
    std::optional<int> component;
};

bool hasCopies() {
    return std::ranges::any_of(getDomains(), [](const auto* domain) { return !domain->getCopies().empty(); });
}

} // namespace

// Over the whole run. Nothing for what is in no file.
Range VariableZAQObject::findRangeInFiles(bool isHybrid) const {
    // Tries three sources for each case, the cheapest first: the limits told with the variable,
    // those over all timesteps, and the values on the meshes. A single case without told limits
    // thus doesn't spoil those of the others.
    const InFiles inFiles(*this);
    if (inFiles.component && hasCopies())
        return {}; // the turned ones reach further
    Range range;
    for (TROVDIImp* results : inFiles.getResults()) {
        const trovdi::DIVariableInfo& info = results->getVariableInfoMap().at(inFiles.field);
        trovdi::DIVarRanges told = info.ranges;
        Range own = inFiles.getRange(told);
        if (!own.isKnown() && !info.fourier && results->getTransientInfoMap().size() > 1) {
            // Replaces told too, not just own, because the hybrid limits below are read from it.
            told = RunRanges::instance().find(RunRanges::getInFile(inFiles.field, *results), *results);
            own = inFiles.getRange(told);
        }
        if (!own.isKnown())
            own = findRangeOfValues(isHybrid, CaseObjects::findCase(results->getCaseName())->getPath() + "/");
        widen(range, own);
        // Only boundaries have values of their own of this kind; elsewhere they are the ordinary ones.
        if (isHybrid && info.hybrid && told.hasHybrid)
            widen(range, inFiles.component ? told.hybridComponentMin[*inFiles.component] : told.hybridMin,
                  inFiles.component ? told.hybridComponentMax[*inFiles.component] : told.hybridMax);
    }
    return range;
}

// What belongs to objects, as tracks and averages along a line do, or is made of that, has values on those alone.
static std::vector<Geometry*> findPlacesWithValues(const VariableZAQObject& variable, const std::string& inCase) {
    // Looks for owners of the variable and of what its expressions use. One owner is enough to
    // leave out the general places, even if its geometry is empty. Only the general places are
    // filtered by inCase.
    std::vector<Geometry*> places;
    bool isOfObjects = false;
    const auto addOwnersOf = [&](const VariableZAQObject& source) {
        for (const std::string& path : StringUtilities::stringToVector(source.getValue("Related Object"), ','))
            if (GeometricZAQObject* owner = GeometricZAQObject::find(path)) {
                std::ranges::copy(owner->getGeometry(), std::back_inserter(places));
                isOfObjects = true;
            }
    };
    addOwnersOf(variable);
    const Names expressions = Geometry::getGeometryInfo()->getVariableExpressions(variable.getName(), inCase);
    for (const std::string& name : ExpressionEvaluator::getVariablesUsed(expressions, false, ""))
        if (const VariableZAQObject* source = VariableUtilities::findVariableObject(name))
            addOwnersOf(*source);
    if (!isOfObjects)
        for (const std::string& path : getAllPlaces())
            if (path.starts_with(inCase) && isReady(path))
                places.push_back(DataStorage::instance()->getGeometry(path));
    return places;
}

static VarType getTypeOfValues(const VariableZAQObject& variable, bool isHybrid) {
    return isHybrid ? VarType::Hybrid : variable.isA("user-variable") ? VarType::Current : VarType::Conservative;
}

Range VariableZAQObject::findRangeOfValues(bool isHybrid, const std::string& inCase) const {
    // What users define is read as current values, everything else as conservative ones, unless
    // hybrid values are asked for.
    const VarType type = getTypeOfValues(*this, isHybrid);
    const auto hasOtherTimesteps = [&](const ZAQObject* object) {
        return (inCase.empty() || inCase == object->getPath() + "/") &&
               OpenCases::hasSeveralTimesteps(object->getName());
    };
    const bool mayChange = getValue("Variable Group") != "Geometric" && getValue("Recipe") != "Frozen Copy";
    // Values on meshes are those of the current timestep. The mark says so where a case in
    // question has others and the variable could differ there; measures of the mesh and frozen
    // copies can't.
    Range range{.isOfTimestep = mayChange && std::ranges::any_of(CaseObjects::getCases(), hasOtherTimesteps)};
    for (Geometry* place : findPlacesWithValues(*this, inCase)) {
        // Between the values of cells lie means alone.
        const VarLocation location =
            place && !isHybrid ? PointsOfGeometry::findLocation(*place, {getName()}) : VarLocation::Vertex;
        // Cells are preferred where the variable has values in them: two cells with 0 and 10 may
        // meet in a vertex with 5, which would make the range too narrow.
        if (const Variable* variable = place ? place->getVariable(getName(), false, location) : nullptr) {
            // The difference of two meshes is known at nodes alone, also where both cases have theirs in cells.
            const VarLocation known = variable->getSize(type, location) > 0 ? location : VarLocation::Vertex;
            widen(range, variable->getMin(type, known), variable->getMax(type, known));
        }
    }
    return range;
}

// As a field of these results, where it has other values at other timesteps and can be worked out for them.
static std::optional<RunRanges::Field> findFormulaOverRun(const InFiles& formula, const std::string& caseName) {
    // Copies of a mesh rule this out, as does a single timestep, for which the loaded values tell
    // enough.
    return OpenCases::hasSeveralTimesteps(caseName) && !hasCopies()
               ? findFormulaInFile(formula.field, *OpenCases::getDI("", caseName))
               : std::nullopt;
}

// Not where results bring a variable of that name.
static bool makesValuesIn(const VariableZAQObject& ofUser, const ZAQObject& caseObject) {
    return DataStorage::instance()->getVariableObjectIn(caseObject.getPath(), ofUser.getName()) == &ofUser;
}

// Where the formula allows it over the whole run, so that it has the same colours at all timesteps.
Range VariableZAQObject::findRangeOfFormula(bool isHybrid) const {
    // First tries each case over its whole run, and keeps an unknown range for those where this
    // fails, so that the last loop can fill in their current values.
    const InFiles inFiles(*this);
    std::map<std::string, Range> overRuns; // by the paths of their cases
    for (const ZAQObject* object : CaseObjects::getCases())
        if (const std::string name = object->getName(); isWanted(name) && makesValuesIn(*this, *object)) {
            const std::optional<RunRanges::Field> formula = findFormulaOverRun(inFiles, name);
            overRuns[object->getPath() + "/"] =
                formula ? inFiles.getRange(RunRanges::instance().find(*formula, *OpenCases::getDI("", name))) : Range();
        }
    // If no case has a range over its run, one search over all places does. A hidden formula goes
    // on case by case instead, which keeps out those where results bring a variable of that name.
    if (!isHidden() && std::ranges::none_of(overRuns, [](const auto& entry) { return entry.second.isKnown(); }))
        return findRangeOfValues(isHybrid);
    Range range;
    for (const auto& [inCase, overRun] : overRuns)
        widen(range, overRun.isKnown() ? overRun : findRangeOfValues(isHybrid, inCase));
    return range;
}

// The solver may have written values for a surface alone, and wants them to count.
void VariableZAQObject::widenBySurfaces(Range& range) const {
    // Widens only, so it can't narrow what the volumes gave.
    const InFiles inFiles(*this);
    for (TROVDIImp* results : inFiles.getResults()) {
        const Range own = inFiles.getRange(RunRanges::instance().findOnSurfaces(inFiles.field, *results));
        widen(range, own.min, own.max);
    }
}

static std::map<std::string, Range (*)(const Names&)>& rangeFinders() {
    // A local static exists from the first call on, even if a finder is registered while other
    // statics are still being set up.
    static std::map<std::string, Range (*)(const Names&)> finders;
    return finders;
}

void VariableZAQObject::setRangeFinder(const std::string& variable, Range (*find)(const Names& domains)) {
    // A second finder for the same name takes the place of the first.
    rangeFinders()[variable] = find;
}

static const VariableZAQObject* findFormulaForOthers(const std::string& name) {
    return dynamic_cast<const VariableZAQObject*>(DataStorage::instance()->getFormulaForOthers(name));
}

Range VariableZAQObject::findRange(bool isHybrid) const {
    // The choices below go from special to general, and the first that fits returns. A formula for
    // others serves cases without this variable and widens the result at the end; a user's own
    // variable asks for none, or it might find itself.
    const VariableZAQObject* const forOthers = isA("user-variable") ? nullptr : findFormulaForOthers(getName());
    // A user's variable goes by its formula even if its name has a finder.
    if (const auto finder = rangeFinders().find(getName()); finder != rangeFinders().end() && !isA("user-variable")) {
        Names domains;
        for (const DomainGeometricZAQObject* domain : getDomains())
            domains.push_back(domain->getPath());
        Range range = finder->second(domains);
        if (forOthers)
            widen(range, forOthers->findRangeOfFormula(isHybrid));
        return range;
    }
    if (getBoolValue("Is Local Variable")) { // an average lies between the values that it is made of
        VariableZAQObject* source = VariableUtilities::findVariableObject(getValue("Variable"));
        // A variable that names itself as its source would call itself without end. The wanted
        // cases go along as text, because they are part of the key under which the source keeps
        // its range.
        return source && source != this ? source->getRange(isHybrid, StringUtilities::vectorToString(wantedCases, ", "))
                                        : findRangeOfValues(isHybrid);
    }
    const std::vector<std::string>& system = TROVDIImp::getSystemVarNameList();
    // The first three system names are the coordinates. Their position is the axis, so the second
    // gives 1; a name that isn't among them gives 3 and goes on.
    const auto axis = static_cast<size_t>(std::find(system.begin(), system.begin() + 3, getName()) - system.begin());
    if (axis < 3)
        return findExtent(axis);
    // The range of a vector is that of its length, and a normal has length 1; each of its
    // components lies between -1 and 1.
    if (getName() == "Normal") // surfaces alone have it
        return {1, 1};
    if (getValue("Variable") == "Normal" && getValue("Recipe") == "Vector Component")
        return {-1, 1};
    if (isA("user-variable"))
        return findRangeOfFormula(isHybrid);
    if (isDifferenceVariable(getName()))
        return findRangeOfValues(isHybrid);
    Range range = findRangeInFiles(isHybrid);
    // Must come before the surfaces: they would make the range known, and the values in the
    // volumes would never be looked at.
    if (!range.isKnown())
        range = findRangeOfValues(isHybrid);
    widenBySurfaces(range);
    if (forOthers)
        widen(range, forOthers->findRangeOfFormula(isHybrid));
    return range;
}

// Keeps one range for each pair of kind and cases. An empty list of cases means all.
Range VariableZAQObject::getRange(bool isHybrid, const std::string& cases) {
    SchedulerObject* const event = findScheduler("top");
    // Comes before the early return, so that callers who get a kept range depend on this variable
    // as well.
    Reads::noteResult(*event);
    if (const auto known = ranges_.find({isHybrid, cases}); known != ranges_.end() && !event->isPending())
        return known->second;
    const Reads::Calculation reading(event, Reads::Calculation::Kind::more);
    const Meanwhile ofCases(wantedCases, StringUtilities::stringToVector(cases, ','));
    // The right side is worked out first, so a search that throws leaves no empty entry behind to
    // be taken for a result.
    return ranges_[{isHybrid, cases}] = findRange(isHybrid);
}

float VariableZAQObject::findAboveZeroInValues(bool isHybrid, const std::string& inCase) const {
    // Relies on UNDEFINED being greater than real values: the first one found replaces it, and
    // std::min needs no special case.
    float smallest = UNDEFINED;
    for (Geometry* place : findPlacesWithValues(*this, inCase))
        if (Variable* values = place ? place->getVariable(getName()) : nullptr)
            smallest = std::min(smallest, findSmallestAboveZero({values}, getTypeOfValues(*this, isHybrid)));
    return smallest;
}

float VariableZAQObject::findAboveZero(bool isHybrid) const {
    const InFiles inFiles(*this);
    float smallest = UNDEFINED;
    const auto add = [&](const RunRanges::Field& field, TROVDIImp& results) {
        smallest = std::min(smallest, RunRanges::instance().findAboveZero(field, inFiles.component, results));
    };
    if (isA("user-variable")) {
        // Each case counts once, by its formula over the run if that can be had, else by its
        // current values. Cases where another variable has this name are left out.
        for (const ZAQObject* object : CaseObjects::getCases())
            if (!makesValuesIn(*this, *object))
                continue;
            else if (const auto formula = findFormulaOverRun(inFiles, object->getName()))
                add(*formula, *OpenCases::getDI("", object->getName()));
            else
                smallest = std::min(smallest, findAboveZeroInValues(isHybrid, object->getPath() + "/"));
    } else {
        for (TROVDIImp* results : inFiles.getResults())
            if (!results->getVariableInfoMap().at(inFiles.field).fourier)
                add(RunRanges::getInFile(inFiles.field, *results), *results);
        // The formula is a user's variable, so this goes one level deep and then takes the other
        // branch.
        if (const VariableZAQObject* const forOthers = findFormulaForOthers(getName()))
            smallest = std::min(smallest, forOthers->findAboveZero(isHybrid));
    }
    // The search over the runs knows no hybrid values, so for those the meshes are looked at in
    // addition. They are also the last resort where the runs gave nothing.
    return isDefined(smallest) && !isHybrid ? smallest : std::min(smallest, findAboveZeroInValues(isHybrid));
}

float VariableZAQObject::getSmallestAboveZero(bool isHybrid) {
    // Without a known range there are no values to search. The call also makes the caller depend
    // on this variable, as the return of a kept value below needs.
    if (!getRange(isHybrid).isKnown())
        return UNDEFINED;
    SchedulerObject* const event = findScheduler("top");
    if (const auto known = aboveZero_.find(isHybrid); known != aboveZero_.end() && !event->isPending())
        return known->second;
    const Reads::Calculation reading(event, Reads::Calculation::Kind::more);
    return aboveZero_[isHybrid] = findAboveZero(isHybrid);
}

Range VariableZAQObject::getGlobalRange(bool isHybrid) {
    // A search over everything for an expression is made only on request. All other variables get
    // their range without asking.
    const bool isWanted =
        !isA("user-variable") || getValue("Recipe") != "Expression" || getBoolValue("Calculate Global Range");
    return isWanted ? getRange(isHybrid) : Range();
}

// --- As parameters

namespace {

// Ties a parameter's name to the kind of values and to the limit to read, so that one function
// serves all four.
struct RangeParameter {
    const char* name;
    bool isHybrid;
    float Range::*limit;
};
constexpr RangeParameter rangeParameters[] = {{"VarMin", false, &Range::min},
                                              {"VarMax", false, &Range::max},
                                              {"HybridMin", true, &Range::min},
                                              {"HybridMax", true, &Range::max}};

std::string findRangeLimit(const ZAQObject& object, const std::string& name) {
    // The result of the search is used unchecked: the function is registered for the names of this
    // table alone, and a new name must be entered there.
    const RangeParameter& parameter = *std::ranges::find(rangeParameters, name, &RangeParameter::name);
    // Finding a range fills the variable's kept ranges, hence the cast. Objects of another class
    // give an unknown range and so an empty text.
    auto* variable = const_cast<VariableZAQObject*>(dynamic_cast<const VariableZAQObject*>(&object));
    const Range range = variable ? variable->getGlobalRange(parameter.isHybrid) : Range();
    const std::string units = object.getValue("Base Units");
    // 101325 in Pa reads "1.0132500000e+05 [Pa]". An empty text says that no range is known, which
    // a zero couldn't.
    return !range.isKnown()
               ? ""
               : StringUtilities::toString(range.*parameter.limit, "%.10e") + (units.empty() ? "" : " [" + units + "]");
}

} // namespace

void VariableZAQObject::registerBaseType() {
    ZAQObjectClass::registerBaseType();
    // Looks the variable up by name at each call, so nothing is kept that could point to a deleted
    // object; unknown names give UNDEFINED.
    setAboveZeroFinder([](const std::string& name, bool isHybrid) {
        VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
        return variable ? variable->getSmallestAboveZero(isHybrid) : UNDEFINED;
    });
    for (const RangeParameter& parameter : rangeParameters)
        ResultParameters::define(parameter.name, findRangeLimit);
}

static std::string getBaseUnitsOf(const std::string& dimensions, const std::string& quantityType) {
    const UnitsConverter& converter = UnitsConverter::instance();
    // Torque and energy have the same dimensions, so the exponents alone can't tell them apart.
    if (quantityType == "Torque") // else it would read as an energy
        return converter.getBaseUnitsFromQuant(quantityType);
    UnitDimensions exponents;
    int quantity = 0;
    // Exponents are filled in the order of the list. A text that isn't a number takes no place, so
    // those after it move up, and what goes beyond the last dimension is ignored.
    for (const std::string& text : StringUtilities::stringToVector(dimensions, ','))
        if (float exponent = 0; quantity < UnitDimensions::count && StringUtilities::toNumber(text, exponent))
            exponents.setValue(quantity++, exponent);
    return converter.getBaseUnitName(exponents);
}

std::string VariableZAQObject::setValue(const std::string& name, const std::string& value) {
    // An empty key means that the value wasn't read as stored copies, and it is then set as it
    // stands.
    if (name == "Copied Values")
        if (const std::string key = FrozenCopies::read(value); !key.empty()) // from a state
            return GenericZAQObject::setValue(name, key);
    std::string result = GenericZAQObject::setValue(name, value);
    // Either of the two may be written first. Both are read anew each time, so the later one gives
    // the final units; while the dimensions are empty the units stay.
    if (name == "Variable Dimensions" || name == "Quantity Type") { // states and undo bring no units
        // Who writes has read nothing of it: a vector would follow its components, which follow it.
        const Reads::Calculation ofNobody(nullptr);
        if (const std::string dimensions = getValue("Variable Dimensions"); !dimensions.empty())
            GenericZAQObject::setValue("Base Units", getBaseUnitsOf(dimensions, getValue("Quantity Type")));
    }
    // Answers for the value that was asked to be set, not for the units that followed from it.
    return result;
}

} // namespace yol
