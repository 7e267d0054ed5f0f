/*
 * Brings the object database, the units converter and the expressions into line with results that
 * were loaded, made active, moved to another timestep or removed. What TROVDI and the open results
 * tell is written to the object of the case; the reader object holds joined lists and a copy of
 * the active case's values. A case object has to exist before its expressions are taken, and the
 * domain groups have to be up to date before the wireframe is, which looks up one of them. Base
 * units given from outside are shared through one pointer.
 */
#include "Corvane/src/loading/CaseUpdates.h"

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/variables/CaseExpressions.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/VisibilityExecutor.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/MiniZAQParser.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol::CaseUpdates {

using CaseObjects::set;

namespace {

constexpr const char* wireframePath = "/WIREFRAME:Wireframe";
constexpr const char* immersedSolids = "All Immersed Solids";

// Makes the object from ZAQ text when its path isn't known yet. The dereference at the end relies
// on processZAQ() having entered the object under "/type:name" by then, although its update is
// left for later.
ZAQObject& getOrCreateNamed(const std::string& type, const std::string& name) {
    const std::string path = "/" + type + ":" + name;
    if (!ObjectDB::instance()->hasObject(path))
        ZAQCoreAPI::instance()->processZAQ(type + ":" + name + "\nEND\n", zaqUpdateLater);
    return *ObjectDB::instance()->getObjectByPath(path);
}

// A definition that the language doesn't take is no reason to refuse the results. Returns what define() does there.
std::string define(const std::string& name, const std::string& definition) {
    try {
        return ResultsExpressions::instance().define(name, definition);
    } catch (const Error& error) {
        warn(UserMsg("Expression '%1' of the results file is left out:\n%2").arg(name).arg(error.getText()));
        // To defineForCase() an empty result means that no definition of the user was replaced, so
        // a rejected expression gives this one warning and no second one.
        return "";
    }
}

// Borrowed from the caller while a GivenBaseUnits lives; null means that the units of the results
// themselves become base units.
const std::map<int, std::string>* givenBaseUnits = nullptr;

} // namespace

void updateObjects() {
    // Needs a name: a temporary would be gone at the semicolon, before updateNow() runs.
    const Scheduler::Catching catching;
    ZAQCoreAPI::instance()->updateNow();
}

void writeCaseList() {
    Names names;
    for (const ZAQObject* object : CaseObjects::getCases())
        names.push_back(object->getName());
    set(CaseObjects::getReader(), "Current Case List", StringUtilities::vectorToString(names, ','));
}

// --- Units

std::map<int, std::string> getBaseUnits() {
    // Asks the converter once for each quantity, with an exponent of 1 for that quantity alone.
    // The keys are the quantity numbers by which takeSolutionUnits() looks up given units, so the
    // result can be handed to GivenBaseUnits.
    std::map<int, std::string> units;
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity) {
        UnitDimensions dimensions;
        dimensions.setValue(quantity, 1);
        units[quantity] = UnitsConverter::instance().getBaseUnitName(dimensions);
    }
    return units;
}

// The same name serves on two objects: on the reader it holds the base unit in use, on a case the
// unit of its file.
std::string unitsParameter(int quantity) {
    return "File " + UnitDimensions::getQuantityFor(quantity) + " Units";
}

// Keeps only the address, so the map must outlive this object; a temporary map would leave a
// dangling pointer.
GivenBaseUnits::GivenBaseUnits(const std::map<int, std::string>& units) {
    givenBaseUnits = &units;
}

// Goes back to null and not to an earlier map, so these objects must not be nested: the end of an
// inner one would end the outer one's effect too.
GivenBaseUnits::~GivenBaseUnits() {
    givenBaseUnits = nullptr;
}

// Celsius and Fahrenheit don't start at absolute zero, so a factor alone can't convert them: 20 C
// is 293.15 K, but 40 C is 313.15 K and not twice as much.
bool canBeBaseUnits(int quantity, const std::string& units) {
    return !units.empty() && !(quantity == UnitDimensions::TEMPERATURE && (units == "C" || units == "F"));
}

// Returns whether the unit was accepted, also when it was the base unit already. A refused one
// leaves reader, converter and cameras as they were.
static bool setBaseUnit(int quantity, const std::string& units) {
    if (!canBeBaseUnits(quantity, units))
        return false;
    UnitsConverter& converter = UnitsConverter::instance();
    // Must be read before the converter changes, as the cameras need the ratio of the old unit to
    // the new one.
    const std::string before = converter.getBaseUnitsFromQuant("Length");
    set(CaseObjects::getReader(), unitsParameter(quantity), units);
    converter.setBaseUnitFor(quantity, units);
    // Coordinates are numbers in base units, so the cameras have to grow with them: from m to mm,
    // 1 m converts to 1000 and they are scaled by 1000. Other quantities leave the length unit
    // alone and the cameras too.
    if (const std::string length = converter.getBaseUnitsFromQuant("Length"); length != before)
        scaleCameras(Quantity(1, before).convertTo(length).getVal());
    return true;
}

// Finds one unit for each quantity and writes it to the case; with setBaseUnits it, or a given one
// in its place, becomes the base unit as well. Without a case object nothing happens.
void takeSolutionUnits(const std::string& caseName, bool setBaseUnits) {
    ZAQObject* caseObject = CaseObjects::findCase(caseName);
    if (!caseObject)
        return;
    TROVDI& data = *TROVDI::instance();
    const std::map<int, std::string> fileUnits = data.getFileUnits(caseName);
    std::vector<std::string> names;
    bool areBaseUnitsChanged = false;
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity) {
        const std::string parameter = unitsParameter(quantity);
        const auto known = fileUnits.find(quantity);
        // The file's own word comes first, then what the case object already has, then the
        // standard unit of the quantity.
        std::string units = known == fileUnits.end() ? caseObject->getValue(parameter) : known->second;
        if (units.empty())
            units = FileUnits::standard[quantity];
        // Given units replace only the base unit. With a file in mm and m given, the converter
        // gets m while the case still records mm, without which its numbers would be misread.
        const bool areGiven = givenBaseUnits && givenBaseUnits->contains(quantity);
        if (setBaseUnits && setBaseUnit(quantity, areGiven ? givenBaseUnits->at(quantity) : units))
            areBaseUnitsChanged = true;
        set(*caseObject, parameter, units);
        // The position in this list is the quantity number, so each pass has to add exactly one
        // entry.
        names.push_back(units);
    }
    // Told once after the loop, when all quantities have their new units, and not in between with
    // a mixture of old and new.
    if (areBaseUnitsChanged)
        data.systemBaseUnitsChanged();
    data.setBaseUnitNames(caseName, names);
}

// --- Expressions

void reportReplacedExpression(const std::string& caseName, const std::string& name, const std::string& ofUser) {
    warn(UserMsg("The results of '%1' define '%2' too. Their definition takes the place of yours:\n\n  %2 = %3")
             .arg(caseName)
             .arg(name)
             .arg(ofUser));
}

namespace {

struct Definition {
    std::string name, text;
};

// What a case brings. `clashes`: names of results, which its file has given to expressions.
std::vector<Definition> findDefinitions(const TROVDIImp& results, std::set<std::string>& clashes) {
    // Only gathers and defines nothing, so removeExpressions() and defineExpressions() can also
    // use it to ask what an open case would bring.
    std::set<std::string> names;
    std::vector<Definition> definitions;
    const auto add = [&](Definition found) {
        if (TROVDI::instance()->isResObject(found.name, "")) {
            clashes.insert(found.name);
            // Appends to found.name and keeps a copy as the stem for numbering. If "Load" is the
            // name of a result, the expression becomes "Load RENAMED"; if that is taken within
            // this case, "Load RENAMED 1", then "Load RENAMED 2".
            const std::string renamed = found.name += " RENAMED";
            for (int number = 1; names.contains(found.name); ++number)
                found.name = renamed + " " + std::to_string(number);
        }
        names.insert(found.name);
        definitions.push_back(std::move(found));
    };
    for (const std::string& line : results.getExpressions())
        if (Definition found{};
            MiniZAQParser::determineLineType(line, found.name, found.text) == MiniZAQParser::PARAMETER)
            add(std::move(found));
    // Expressions made from the loaded domains come second and give way to those of the same name
    // from the file.
    const std::set<std::string> domains = DataStorage::instance()->getLoadedDomainsForCase(results.getCaseName());
    for (const auto& [name, text] : RegionUtilities::getDomainExpressions(results, domains))
        if (!names.contains(name))
            add({name, text});
    return definitions;
}

// An expression that comes with the results, and goes with them.
void defineForCase(ZAQObject& caseObject, const std::string& name, const std::string& definition) {
    if (const std::string ofUser = define(name, definition); !ofUser.empty())
        reportReplacedExpression(caseObject.getName(), name, ofUser);
    // The list on the case object records which names belong to it; joinExpressionLists() has to
    // follow, once the caller is through with its definitions.
    std::string list = caseObject.getValue("Expression List");
    StringUtilities::addToList(list, name);
    set(caseObject, "Expression List", list);
}

// The reader's list is that of its cases, one after the other.
void joinExpressionLists() {
    // takeFileExpressions() removes by this joined list when results take the place of others, so
    // a name missing here would outlive its case.
    std::string all;
    for (const ZAQObject* object : CaseObjects::getCases())
        for (const std::string& name : StringUtilities::stringToVector(object->getValue("Expression List"), ','))
            if (!name.empty())
                StringUtilities::addToList(all, name);
    set(CaseObjects::getReader(), "Expression List", all);
}

} // namespace

void takeFileExpressions(const std::string& caseName, const TROVDIImp& results, bool append) {
    // Has to come before the new definitions: a name that both old and new results use would
    // otherwise be removed again just after it was defined.
    if (!append)
        removeExpressions(StringUtilities::stringToVector(CaseObjects::getReader().getValue("Expression List"), ','));
    // The case object must exist by now. Its list is emptied because defineForCase() only adds,
    // and names that the file no longer has would stay in it.
    ZAQObject& caseObject = *CaseObjects::findCase(caseName);
    set(caseObject, "Expression List", std::string());
    std::set<std::string> clashes;
    for (const Definition& definition : findDefinitions(results, clashes))
        defineForCase(caseObject, definition.name, definition.text);
    joinExpressionLists();
    if (!clashes.empty())
        warn(UserMsg("The following expressions have been renamed due to\nobject name conflict. Note that this will "
                     "invalidate any\nexpression that depends on them.\n\n %1")
                 .arg(StringUtilities::vectorToString(StringUtilities::stringSetToStringVector(clashes), "\n")));
    for (const ConstantInfo& constant : ExpressionEvaluator::constants())
        if (results.getVariableInfoMap().contains(constant.name))
            warn(UserMsg("The results have a variable '%1'. In expressions '%1' means that, not the constant %2.")
                     .arg(constant.name)
                     .arg(constant.value));
}

void removeVariables() {
    // Takes only variables without a related object. Their paths are collected first, so that no
    // object pointer is used after deletion has begun.
    Names ofCases;
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable"))
        if (variable->getValue("Related Object").empty())
            ofCases.push_back(variable->getPath());
    CaseObjects::deleteObjects(ofCases);
}

// Withdraws the names, then defines again those that a case still open brings too, so that closing
// one case doesn't take an expression from another.
void removeExpressions(const Names& names) {
    ParamMap edited;
    for (const std::string& name : names)
        if (!name.empty()) {
            // Read before the empty definition goes in, so that the user's edit can be put back
            // below.
            edited[name] = ResultsExpressions::instance().getEdited(name);
            define(name, "");
        }

    // Holds one case for each name. Where several have it, the later one in getCases() overwrites
    // the earlier: if A and B both define "Scale", B's text is used.
    std::map<std::string, std::pair<ZAQObject*, std::string>> others;
    for (ZAQObject* object : CaseObjects::getCases())
        if (const TROVDIImp* results = OpenCases::getDI("", object->getName())) {
            std::set<std::string> clashes;
            for (const auto& [name, text] : findDefinitions(*results, clashes))
                others[name] = {object, text};
        }
    for (const std::string& name : names)
        if (const auto other = others.find(name); other != others.end()) {
            defineForCase(*other->second.first, name, other->second.second);
            // The edit goes on top of the case's definition and so must be set after it.
            if (!edited[name].empty())
                ExpressionsZAQObject::find()->setValue(name, edited[name]);
        }
    joinExpressionLists();
}

// That of the active case, or else of the first one that has a phase: its timestep may have changed too.
static void definePhase(ZAQObject& activeCase) {
    // The active case stands first and so wins. It may come a second time through the copy, which
    // does no harm, as the loop ends at the first case with a phase.
    std::vector<ZAQObject*> cases = {&activeCase};
    // "Phase" is in the list when the file defines it or when an earlier call here did. Either way
    // the other cases aren't asked, and their phase can't displace that of the active one.
    if (!StringUtilities::isInList(activeCase.getValue("Expression List"), "Phase")) // its file may define the name
        std::ranges::copy(CaseObjects::getCases(), std::back_inserter(cases));
    for (ZAQObject* object : cases)
        if (const TROVDIImp* results = OpenCases::getDI("", object->getName()); results && results->hasPhaseValue()) {
            defineForCase(*object, "Phase", StringUtilities::toString(results->getCurrentPhase()));
            return joinExpressionLists();
        }
}

// Where several cases have an expression, its name alone means that of the active one.
static void defineExpressions(ZAQObject& activeCase, const TROVDIImp& results) {
    std::set<std::string> clashes;
    // With a single case the names already mean its own. With several, the active case's texts are
    // put in again, except where the user has edited the expression. define() is used directly, so
    // the lists of the cases don't change.
    if (CaseObjects::getCases().size() > 1)
        for (const auto& [name, text] : findDefinitions(results, clashes))
            if (ResultsExpressions::instance().getEdited(name).empty())
                define(name, text);
    // These values change with the timestep and so are defined for a single case as well. Phase is
    // left to definePhase(), which may have to get it from another case.
    for (const auto& [name, text] : CaseExpressions::getOfTimestep(results))
        if (name != "Phase")
            define(name, text);
    definePhase(activeCase);
}

void activateCase(const std::string& caseName) {
    ZAQObject* caseObject = CaseObjects::findCase(caseName);
    // The case object alone isn't enough: its results must be open too, since the data interface
    // is dereferenced at the end.
    if (!caseObject || !TROVDI::instance()->isInitialized(caseName))
        return;
    ZAQObject& reader = CaseObjects::getReader();
    for (const char* parameter : {"Current Results File", "Current Case Name", "Current File Type",
                                  "Current Results File Version", "Current Timevalue", "Timestep List"})
        set(reader, parameter, caseObject->getValue(parameter));
    set(reader, "Active Case Name", caseName);
    defineExpressions(*caseObject, *DataReader::getDI("", caseName));
}

// --- Domain groups

std::set<std::string> updateDomainGroups() {
    // "All Domains" is entered beforehand, so this group exists even without a single domain. That
    // of the immersed solids comes into being only with the first such domain.
    std::map<std::string, Names> groups{{"All Domains", {}}};
    std::set<std::string> all;
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN")) {
        const std::string& path = domain->getPath();
        all.insert(path);
        // A domain is in one of these two groups, never both, and may also be in the group of its
        // case. Of three domains of a case, one immersed, two go to "All Domains", one to the
        // immersed solids and three to the case's group.
        groups[domain->getBoolValue("Is Immersed Object") ? immersedSolids : "All Domains"].push_back(path);
        if (const std::string caseName = domain->getValue("Case Name"); caseName.starts_with(TROVDI::s_caseNamePrefix))
            groups[CaseObjects::getDomainGroupName(caseName)].push_back(path);
    }
    // Must be found out before the loop below creates the group. The wireframe gets it only at
    // that moment, so a user who takes it out of the list doesn't get it back with the next call.
    const bool areImmersedNew = groups.contains(immersedSolids) &&
                                !ObjectDB::instance()->hasObject(CaseObjects::getDomainGroupPath(immersedSolids));
    if (ZAQObject* const wireframe = ObjectDB::instance()->getObjectByPath(wireframePath);
        wireframe && areImmersedNew) {
        std::string domains = wireframe->getValue("Domain List");
        StringUtilities::addToList(domains, immersedSolids);
        set(*wireframe, "Domain List", domains);
    }
    for (const auto& [name, members] : groups) {
        ZAQObject& group = getOrCreateNamed("DOMAIN GROUP", name);
        const std::string list = StringUtilities::vectorToString(members, ',');
        set(group, "Member List", list);
        set(group, "Turbo Member List", list);
    }
    // Groups that no domain asked for this time go, such as that of a case that was closed.
    for (const std::string& path : ZAQCoreAPI::instance()->getTopObjectPathsByType("DOMAIN GROUP"))
        if (!groups.contains(ObjectDB::instance()->getObjectByPath(path)->getName()))
            ObjectDB::instance()->deleteObject(path);
    return all;
}

// Takes the group out of the objects that name it and deletes those left with no domains. The
// group itself isn't deleted here; updateDomainGroups() does that once its domains are gone.
void removeDomainGroup(const std::string& groupName) {
    const std::string path = CaseObjects::getDomainGroupPath(groupName);
    Names toDelete;
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("deletable")) {
        if (object->isA("instance-transformation"))
            continue;
        // Just one list is looked at for each object; the turbo one goes first where the object
        // has it.
        const char* parameter = object->hasParam("Turbo Domain List") ? "Turbo Domain List" : "Domain List";
        Names domains = StringUtilities::stringToVector(object->getValue(parameter), ',');
        // An entry may be the group's name or its path. Objects that didn't name the group are
        // passed over here, so one whose list was empty all along isn't deleted.
        if (std::erase_if(domains, [&](const std::string& name) { return name == groupName || name == path; }) == 0)
            continue;
        if (domains.empty())
            toDelete.push_back(object->getPath());
        else
            set(*object, parameter, StringUtilities::vectorToString(domains, ','));
    }
    CaseObjects::deleteObjects(toDelete);
}

// --- Wireframe and deformation

void updateWireframe(bool isNewCase) {
    // Has to be asked before the next line creates the object. Only a new wireframe is shown in
    // the views, so one that the user has hidden stays hidden at later loads.
    const bool isNew = !ObjectDB::instance()->hasObject(wireframePath);
    ZAQObject& wireframe = getOrCreateNamed("WIREFRAME", "Wireframe");
    const bool hasImmersed = ObjectDB::instance()->hasObject(CaseObjects::getDomainGroupPath(immersedSolids));
    const bool showsAll = isNewCase || isNew;
    std::string domains = showsAll ? "All Domains" : wireframe.getValue("Domain List");
    if (!hasImmersed)
        StringUtilities::removeFromList(domains, immersedSolids);
    else if (showsAll)
        StringUtilities::addToList(domains, immersedSolids);
    set(wireframe, "Domain List", domains);
    // The list may read "All Domains" as before while the group has other members, so the
    // wireframe is marked for computing even when its text is the same.
    if (auto* computed = dynamic_cast<GenericZAQObject*>(&wireframe))
        computed->setPending();
    if (isNew)
        for (const std::string& view : ZAQCoreAPI::instance()->getTopObjectPathsByType("VIEW"))
            VisibilityExecutor().invoke({"show", wireframePath, "view=" + view});
}

void removeWireframe() {
    if (!ObjectDB::instance()->hasObject(wireframePath))
        return;
    // The views let go of it first, while its path still names an object.
    for (const std::string& view : ZAQCoreAPI::instance()->getTopObjectPathsByType("VIEW"))
        VisibilityExecutor().invoke({"hide", wireframePath, "view=" + view});
    CaseObjects::deleteObjects({wireframePath});
}

void writeTurboComponents(const std::string& caseName, const TROVDIImp& results) {
    std::set<std::string> turboDomains;
    for (const auto& [name, component] : results.getTurboComponentInfoMap())
        if (!component.componentName.empty())
            turboDomains.insert(component.locationName);
    // Writes false as well as true, which clears the mark on domains that have lost their
    // component. Domains without an object are passed over.
    for (const auto& [path, info] : results.getDomainInfoMap())
        if (ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path))
            set(*domain, "Is Turbo Config Domain", turboDomains.contains(path));
    ZAQObject* caseObject = CaseObjects::findCase(caseName);
    if (!caseObject || turboDomains.empty())
        return;
    // The map can't be empty here, since turboDomains was filled from it. Its first entry speaks
    // for the whole case.
    const trovdi::DITurboComponentInfo& first = results.getTurboComponentInfoMap().begin()->second;
    set(*caseObject, "Machine Type", first.machineType);
    set(*caseObject, "Flow Type", first.flowType);
}

// Shifts a new case along the axes switched on at the reader. The switches work once: each is
// turned off here, so the next case stays in place unless they are set again.
void moveBesideOthers(const std::string& caseName, const std::set<std::string>& domains) {
    static constexpr std::array switches = {"Apply X Offset", "Apply Y Offset", "Apply Z Offset"};
    ZAQObject& reader = CaseObjects::getReader();
    if (std::ranges::none_of(switches, [&](const char* name) { return reader.getBoolValue(name); }))
        return;
    DataStorage& store = *DataStorage::instance();
    const Extents own = store.getExtents(domains), all = store.getExtents(store.getLoadedDomains());
    const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    Names offsets;
    bool isMoved = false;
    for (size_t axis = 0; axis < 3; ++axis) {
        const bool isOn = reader.getBoolValue(switches[axis]) && !own.min.isUndefined();
        const auto others = static_cast<float>(TROVDI::instance()->getFileCount() - 1);
        // The case's lower end goes past the upper end of everything, with a gap of a tenth. With
        // two files, all.max 10 and own.min 2, the offset is 1 * 1.1 * 8 = 8.8 and the case starts
        // at 10.8; with three files it is 17.6. An axis that is off, or has no extent, gives 0.
        const float offset = isOn ? others * 1.1f * (all.max[axis] - own.min[axis]) : 0;
        offsets.push_back(StringUtilities::toString(offset) + " [" + units + "]");
        isMoved |= isOn;
        set(reader, switches[axis], false);
    }
    if (!isMoved)
        return;
    ZAQBuilder text(DataReader::getCasePath(caseName) + "/OBJECT VIEW TRANSFORM");
    text.addParam("Apply Translation", "On");
    text.addParam("Translation Vector", StringUtilities::vectorToString(offsets, ", "));
    try {
        ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
    } catch (const Error& error) {
        // A failed shift is only reported, and the case remains loaded.
        warn(UserMsg("Case '%1' stays where it is:\n%2").arg(caseName).arg(error.getText()));
    }
}

namespace {

std::string defaultDeformationVariable() {
    // A variable that is set but empty counts as not set.
    const char* chosen = std::getenv("TROVPOST_DEFORMATION_VAR_NAME");
    return chosen && *chosen ? chosen : "Total Mesh Displacement";
}

} // namespace

// Keeps the chosen variable if the results have it, else takes the standard one, else none.
// results may be null, which counts as having no variables.
void updateDeformation(const TROVDIImp* results) {
    ZAQObject& deformation = CaseObjects::getOrCreate("/DEFORMATION INFO");
    const std::string standard = defaultDeformationVariable();
    const auto has = [&](const std::string& name) { return results && results->getVariableInfoMap().contains(name); };
    if (deformation.getValue("Deformation Variable").empty() && has(standard))
        set(deformation, "Deformation Variable", standard);
    else if (!has(deformation.getValue("Deformation Variable")))
        set(deformation, "Deformation Variable", has(standard) ? standard : "");

    const std::string variable = deformation.getValue("Deformation Variable");
    // A scale from the environment goes before the computed one and is written even when there is
    // no deformation variable.
    if (const char* fixed = std::getenv("TROVPOST_DEFORMATION_AUTO_SCALE"); fixed && *fixed) {
        set(deformation, "Deformation Auto Scale", std::string(fixed));
        return;
    }
    // Guards the access below: a name is left here only if has() found it, so results isn't null
    // and at() finds the entry.
    if (variable.empty())
        return;
    // The catalogue knows the largest value of the whole run without reading any.
    const trovdi::DIVarRanges& ranges = results->getVariableInfoMap().at(variable).ranges;
    // Without a valid range this is 0, which counts as no movement and gives a scale of 1.
    const double largest = ranges.isValid && ranges.max != UNDEFINED ? ranges.max : 0;
    DataStorage& store = *DataStorage::instance();
    const double diagonal = store.getExtents(store.getLoadedDomains()).diagonal();
    // The scale makes the largest displacement look like 6 % of the diagonal. With a diagonal of 2
    // and a largest value of 0.01, the limit is 0.000002 and the scale 2 * 0.06 / 0.01 = 12. The
    // comparison also keeps a largest value of 0 out of the division.
    const bool isMoving = largest > 1e-6 * diagonal; // else they are rounding errors
    set(deformation, "Deformation Auto Scale",
        StringUtilities::toString(isMoving && diagonal > 0 ? diagonal * 0.06 / largest : 1, "%12g"));
}

// --- Timesteps

void tellTimestep(const std::string& caseName, const TROVDIImp& results) {
    // The "/" after the case path matters: without it, a case whose name merely begins with this
    // one's would match too.
    for (ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (auto* part = dynamic_cast<ResGeometricZAQObject*>(object);
            part && object->getPath().starts_with(OpenCases::getCasePath(caseName) + "/"))
            part->setCurrentTimestep(results.getCurrentTimestep());
}

// The results must already stand at the new timestep, as tellTimestep() reads it from them.
// Variables are cleared only for the given domains, while all geometric parts of the case are
// told.
void followTimestep(const std::string& caseName, const TROVDIImp& results, const std::set<std::string>& domains) {
    Reads::changed(Reads::named("timestep", caseName));
    DataStorage& store = *DataStorage::instance();
    for (const std::string& domain : domains)
        store.clearVariables(DataStorage::ClearResultsVariables | DataStorage::ClearSystemVariables, domain);
    tellTimestep(caseName, results);
}

void moveMeshes(const std::string& caseName, const std::set<std::string>& domains) {
    std::set<std::string> moved, reread;
    DataStorage::instance()->updateDomainVertices(caseName, domains, moved, reread);
    // Both kinds need computing again, and as a set each path is handled once. The paths must
    // belong to existing generic objects: the cast to a reference throws for another type.
    moved.merge(reread);
    for (const std::string& path : moved)
        dynamic_cast<GenericZAQObject&>(*ObjectDB::instance()->getObjectByPath(path)).setPending();
}

void writeTimesteps(ZAQObject& caseObject, const TROVDIImp& results) {
    Names numbers, addedFiles;
    for (const auto& [timestep, info] : results.getTransientInfoMap()) {
        numbers.push_back(std::to_string(timestep));
        if (info.isAdded)
            addedFiles.push_back(info.fileName);
    }
    const std::string list = StringUtilities::vectorToString(numbers, ", ");
    set(caseObject, "Timestep List", list);
    set(caseObject, "Additional Timestep Files", StringUtilities::vectorToString(addedFiles, ','));
    set(caseObject, "Case Is Transient", results.isTransientCase());
    // The reader has a copy of the active case's list, which has to change along with it. For
    // other cases activateCase() copies it when their turn comes.
    if (ZAQObject& reader = CaseObjects::getReader(); reader.getValue("Active Case Name") == caseObject.getName())
        set(reader, "Timestep List", list);
}

} // namespace yol::CaseUpdates
