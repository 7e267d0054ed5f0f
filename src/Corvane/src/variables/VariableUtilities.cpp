/*
 * Creates and updates the objects that describe the variables of loaded results, and works out
 * which of them have lost their results. Loading goes from a results' info map through
 * createVariableZAQObject, where a DescribedObject finds or makes each object and fills its
 * settings; computed and case variables follow, and the user's own variables are reconciled last.
 * Unloading goes the other way: getVariablesToUnload compares the existing objects with what the
 * open results still offer and returns paths, deleting nothing itself. The functions hold no state
 * of their own, but work on the shared object database, data store and definition store, so the
 * order of calls matters.
 */
#include "Corvane/src/variables/VariableUtilities.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/ComputedVariables.h"
#include "Corvane/src/variables/VariableDefStore.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/variables/VortexCoreVariableGenerator.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/TemperatureKinds.h"

namespace yol {

// --- Finding

VariableZAQObject* VariableUtilities::findVariableObject(const std::string& nameOrPath) {
    // The cast gives null both for an unknown name and for an object of another class, so callers
    // need only one check.
    return dynamic_cast<VariableZAQObject*>(DataStorage::instance()->getVariableObject(nameOrPath));
}

// Always returns three pairs, in component order. The index counts from 0 here, whereas the
// "Component Index" setting written from it counts from 1.
std::vector<std::pair<int, std::string>> VariableUtilities::getVectorComponentNames(const std::string& vector) {
    std::vector<std::pair<int, std::string>> names;
    for (int i = 0; i < 3; ++i)
        names.emplace_back(i, VariableDefStoreBase::instance()->getVarComponentName(vector, i));
    return names;
}

bool VariableUtilities::hasFaceValues(const std::string& name) {
    return isWrittenForFaces(name);
}

// --- Making

namespace {

// How far values are from their mean. That of `.Trnrms` counts from zero.
bool tellsSpread(const std::string& name) {
    // This matters for temperatures: a spread is a difference, so changing its unit must scale it
    // without shifting the zero point. A standard deviation of 5 K is 5 °C, but a root mean square
    // of 300 K is an absolute level. That is why `.Trnrms` is excluded even if the name parser
    // counts it as a spread.
    return name.ends_with(".Trnsdv") || (NameParseUtilities::tellsSpread(name) && !name.ends_with(".Trnrms"));
}

// One object of the results, made when it is missing.
class DescribedObject {
  public:
    // There are three outcomes: an object from results is reused, a user's variable gets a new
    // object beside it, and a missing one is made. The keep flag is settled before anything is
    // made, and isDescribed refuses user variables and objects without dimensions. A new object
    // therefore always gets its settings written, even if the caller asked to keep them.
    DescribedObject(const std::string& name, bool isScalar, bool keepsSettings)
        : object_(VariableUtilities::findVariableObject(name)),
          keeps_(keepsSettings && VariableUtilities::isDescribed(name)) {
        if (object_ && !object_->isA("user-variable"))
            return;
        if (object_)
            object_->setPending(); // the user's own stays beside it, for other results
        // The unique_ptr owns the new object until the cast has been checked, so the throw below
        // destroys it instead of leaking it. Only release() passes it on to the database.
        std::unique_ptr<ZAQObject> made(
            ObjectFactory::instance()->createObject(isScalar ? "SCALAR VARIABLE" : "VECTOR VARIABLE", name));
        object_ = dynamic_cast<VariableZAQObject*>(made.get());
        if (!object_)
            throw internal::bad_cast(SystemMsg("Bad cast of variable '%1' to %2.").arg(name).arg("VariableZAQObject"));
        ObjectDB::instance()->addObject(made.release());
    }

    // May run several times on one object, once per results file. Settings are rewritten unless
    // they are kept, while the steps after that add to what is there.
    void describe(const trovdi::DIVariableInfo& info, const VariableUtilities::Options& options) {
        if (!keeps_)
            writeSettings(info, !options.relatedObject.empty());
        // Only "Yes" is written here; "No" comes from writeSettings alone. With kept settings, one
        // case with hybrid values is thus enough, and a later case without them does not take the
        // mark away.
        if (info.hybrid)
            object_->setValue("Has Hybrid Values", "Yes");
        if (!object_->getBoolValue("Boundary Only"))
            object_->setValue("Boundary Only", info.boundaryOnly ? "True" : "False");
        if (!options.relatedObject.empty()) {
            // A kept object extends its list of owners; one whose settings were just rewritten
            // starts again with this owner only.
            std::string owners = keeps_ ? object_->getValue("Related Object") : "";
            StringUtilities::addToList(owners, options.relatedObject);
            object_->setValue("Related Object", owners);
        }
        object_->setPending();
    }

    VariableZAQObject& operator*() const { return *object_; }
    VariableZAQObject* operator->() const { return object_; }
    bool keepsSettings() const { return keeps_; }

  private:
    // For a vector component, info is still that of the whole vector, so the name, type and
    // dimensions read here are the vector's. The order counts: the base units must be set before
    // the quantity type can be derived from them, and the temperature test then reads that
    // quantity type back.
    void writeSettings(const trovdi::DIVariableInfo& info, bool isOfObject) {
        const UnitDimensions dimensions(info.dimensions);
        // A group that already contains a slash is taken as a full path. A plain one is extended
        // by the path that the definition store gives for the name, and the searches below look at
        // the joined text.
        const bool isPlainGroup = info.group.find('/') == std::string::npos;
        const std::string group = info.group + (isPlainGroup ? VariableDefStoreBase::getGroupPath(info.name) : "");
        object_->setValue("Variable Group", group);
        // Type 1 is a scalar. Components come here with their vector's type, so they are marked
        // "Transformed" like the vector, although their own objects are scalars.
        if (group.find("Fourier Coefficients") != std::string::npos ||
            group.find("Transient Statistics") != std::string::npos)
            object_->setValue("Instancing Recipe", info.type == 1 ? "Shared" : "Transformed");
        object_->setValue("Variable Dimensions", dimensions.commaString());
        object_->setValue("Base Units", UnitsConverter::instance().getBaseUnitName(dimensions));
        object_->setValue("User Level", info.userLevel);
        // A negative index means that the quantity type is unknown to the unit systems; the base
        // units written above then decide.
        if (UnitSystemTypes::quantityIndex(info.quantityType) >= 0)
            object_->setValue("Quantity Type", info.quantityType);
        else
            object_->setQuantityTypeByBaseUnits();
        // Drops the object's part of the name, so that the suffix tests see the variable alone:
        // "Temperature.Trnsdv on Plane 1" becomes "Temperature.Trnsdv", which ends in a spread
        // suffix. Without " on ", rfind gives npos and substr returns the whole name.
        const std::string source = isOfObject ? info.name.substr(0, info.name.rfind(" on ")) : info.name;
        const bool isDifference =
            object_->getValue("Quantity Type") == "Temperature" &&
            (source.ends_with(".Difference") || tellsSpread(source) ||
             (isOfObject && EngineUnitSystemHandler::instance()->isTemperatureDifference(source)));
        object_->setValue("Is Temperature Difference", isDifference ? "True" : "False");
        const bool mayBeDifference = isOfObject && mayBeTemperatureDifference(source);
        if (mayBeDifference != object_->getBoolValue("May Be Temperature Difference")) // else states needn't tell it
            object_->setValue("May Be Temperature Difference", StringUtilities::boolToString(mayBeDifference));
        // Without hybrid values a "Hybrid" choice for the boundary would point at nothing, so it
        // falls back to conservative ones. Any other choice is left alone.
        if (!info.hybrid) {
            object_->setValue("Has Hybrid Values", "No");
            if (object_->getValue("Boundary Values") == "Hybrid")
                object_->setValue("Boundary Values", "Conservative");
        }
    }

    // Not owned: the object belongs to the database, or is about to be given to it.
    VariableZAQObject* object_;
    bool keeps_;
};

// Returns a comma-separated list, which the caller splits into a set. An unlisted kind gives an
// empty string, and the caller then leaves the stored location as it is.
std::string getLocations(const trovdi::DIVariableInfo& info) {
    switch (info.locationKind) {
    case 0:
        return VariableUtilities::hasFaceValues(info.name) ? "Face,Vertex" : "Vertex";
    case 2:
        return "Face";
    case 3:
        return "Element";
    case 5:
        return "Element,Face";
    default:
        return "";
    }
}

} // namespace

// Looks up full paths instead of the bare name, since the bare name may lead to an object from
// results. The scalar path is tried first, so it wins if both exist.
VariableZAQObject* VariableUtilities::findOfUser(const std::string& name) {
    for (const char* type : {"/USER SCALAR VARIABLE:", "/USER VECTOR VARIABLE:"})
        if (ZAQObject* object = ObjectDB::instance()->getObjectByPath(type + name))
            return dynamic_cast<VariableZAQObject*>(object);
    return nullptr;
}

// A case whose results are not open is in neither list, whatever isThere says, because there is
// nothing to ask.
Names VariableUtilities::findCasesWith(const std::string& name, bool isThere) {
    Names cases;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (const TROVDIImp* const results = OpenCases::getDI("", object->getName());
            results && DataStorage::isOfResults(name, *results) == isThere)
            cases.push_back(object->getName());
    return cases;
}

// With no case loaded, every variable would seem to lack results, so nothing is deleted then.
// After true the object is gone, and the caller's reference to it must not be used again.
bool VariableUtilities::makeWayForUsers(const VariableZAQObject& variable) {
    if (CaseObjects::getCases().empty() || !findCasesWith(variable.getName()).empty())
        return false;
    // The path is copied first, so that the argument does not depend on the object being deleted.
    ObjectDB::instance()->deleteObject(std::string(variable.getPath()));
    return true;
}

// Dimensions serve as the sign of a full description, because writeSettings fills them in; an
// object that exists without them still needs its settings.
bool VariableUtilities::isDescribed(const std::string& name) {
    const VariableZAQObject* object = findVariableObject(name);
    return object && !object->isA("user-variable") && !object->getValue("Variable Dimensions").empty();
}

// Handles the variable first, then its components, because they copy the location that was merged
// for the whole. An empty name is reported rather than thrown, so a loop over many variables
// carries on.
void VariableUtilities::createVariableZAQObject(const trovdi::DIVariableInfo& info, const Options& options) {
    if (info.name.empty()) { // the others are of use without it
        ErrorReporter::instance().reportError({SystemMsg("A variable has no user name."), errorType::internal});
        return;
    }
    DescribedObject whole(info.name, info.type == 1, options.keepsSettings);
    whole.describe(info, options);
    if (!whole.keepsSettings())
        whole->setValue("Can Be Overwritten", options.canBeOverwritten ? "Yes" : "No");
    // The lists are united, never replaced: a stored "A0,A1" and a new A1 and B1 give "A0,A1,B1".
    // The set removes duplicates and keeps the text in a fixed order.
    if (info.fourier) {
        std::set<std::string> coefficients =
            StringUtilities::stringToSet(whole->getValue("Fourier Coefficient List"), ',');
        coefficients.insert(info.fourierCoefficients.begin(), info.fourierCoefficients.end());
        whole->setValue("Recipe", "Fourier Coefficients");
        whole->setValue("Fourier Coefficient List", StringUtilities::setToString(coefficients, ','));
    }
    if (const std::string locations = getLocations(info); !locations.empty()) {
        // With kept settings the locations of all cases add up, so "Vertex" from one and "Face"
        // from the next become "Face,Vertex". Otherwise the new list replaces the old one.
        std::set<std::string> inAllCases = StringUtilities::stringToSet(locations, ',');
        if (whole.keepsSettings())
            inAllCases.merge(StringUtilities::stringToSet(whole->getValue("Variable Location"), ','));
        whole->setValue("Variable Location", StringUtilities::setToString(inAllCases, ','));
    }
    // Fills only an empty description, even when the other settings are rewritten. Text from the
    // results goes before the general one of the definition store.
    if (whole->getValue("Variable Description").empty())
        whole->setValue("Variable Description",
                        info.description.empty() ? VariableDefStoreBase::instance()->getVariableDescription(info.name)
                                                 : info.description);
    if (options.isLocal)
        whole->setValue("Is Local Variable", "Yes");
    if (info.type == 1)
        return;

    // Each component is found or made on its own, so it may keep its settings while the vector's
    // are rewritten, or the other way round. getVariablesToUnload later relies on the "Recipe" and
    // "Variable" values written here to trace a component to its vector.
    for (const auto& [index, name] : getVectorComponentNames(info.name)) {
        if (options.leavesUsers && findOfUser(name))
            continue;
        DescribedObject component(name, true, options.keepsSettings);
        component.describe(info, options);
        component->setValue("Recipe", "Vector Component");
        component->setValue("Variable", info.name);
        component->setValue("Component Index", std::to_string(index + 1));
        component->setValue("Variable Location", whole->getValue("Variable Location"));
        if (options.isLocal)
            component->setValue("Is Local Variable", "Yes");
    }
}

// With append, settings that earlier cases or the user left on described objects are kept; without
// it they are rewritten and the backup status is updated too. The user's variables come last,
// because only then is it known which names the results and the computed variables have taken.
void VariableUtilities::createVariableObjects(const std::string& caseName, const TROVDIImp& results, bool append) {
    VariableDefStore::instance()->forgetSuffixes();
    Options options;
    options.keepsSettings = append;
    for (const auto& [name, info] : results.getVariableInfoMap()) {
        createVariableZAQObject(info, options);
        if (VariableZAQObject* object = findVariableObject(name); object && !append)
            object->updateBackupStatus(results);
    }
    ComputedVariables(results, append).createObjects();
    updateCaseVariables(append, caseName, results);
    // A user's variable needs attention only if its name now leads to another object. If no loaded
    // results have that other one, makeWayForUsers deletes it; otherwise both stay and the user's
    // is set pending.
    for (ZAQObject* ofUser : ObjectDB::instance()->getAllObjectsByCategory("user-variable"))
        if (const VariableZAQObject* const meant = findVariableObject(ofUser->getName());
            meant != ofUser && !makeWayForUsers(*meant))
            dynamic_cast<VariableZAQObject&>(*ofUser).setPending(); // it may count for other results now
}

// Only touches objects that exist; a name without one is passed over, and none is made for it.
void VariableUtilities::markResults(const std::map<std::string, trovdi::DIVariableInfo>& infos) {
    for (const auto& [name, info] : infos)
        if (VariableZAQObject* object = findVariableObject(name))
            object->setPending();
}

// Name and domain are set before the move, since the pointer is empty afterwards. The data store
// takes ownership, and the result is a plain pointer that the caller must not delete.
Variable* VariableUtilities::storeGenerated(const std::string& name, const std::string& domain,
                                            std::unique_ptr<Variable> values) {
    values->setName(name);
    values->setDomain(domain);
    return DataStorage::instance()->setVariable(std::move(values));
}

namespace {

// A derived variable goes with all that it is made of. The user's own stay: other results may have what they need.
bool goesWith(const VariableZAQObject& variable, const std::set<const ZAQObject*>& gone) {
    // The check for no sources is essential: all_of is true for an empty set, so a variable that
    // depends on nothing would otherwise be taken at once.
    const std::set<ZAQObject*> sources = variable.getSchedulerParentObjects();
    return !sources.empty() && variable.isA("fundamental-variable") &&
           std::all_of(sources.begin(), sources.end(), [&](const ZAQObject* source) { return gone.contains(source); });
}

} // namespace

// Works in two passes. The first takes solution variables that no open results offer; the second
// adds derived variables whose sources have all been taken. The caller gets paths and decides what
// to do with them.
Names VariableUtilities::getVariablesToUnload() {
    VariableDefStore::instance()->forgetSuffixes();
    const std::set<std::string> flows = TROVDI::instance()->getAllFlowVariableNames();
    std::set<std::string> remaining = flows;
    for (const auto& [name, info] : TROVDI::instance()->getVariableInfoMap(""))
        remaining.insert(name);
    const std::vector<std::string> domains = ObjectDB::instance()->getAllObjectPathsByType("DOMAIN");
    const bool hasStatistics = std::any_of(domains.begin(), domains.end(), [](const std::string& domain) {
        return TROVDI::instance()->isTBRDomain(domain); // other results have only those of their files
    });
    // For "Force.Trnavg" the base is "Force". The name remains if it is offered itself, if
    // "Force.Fourier Coefficient A0" is offered, or if Force is a flow variable and some domain
    // passes the isTBRDomain test. A name without ".Trn" is its own base.
    const auto remains = [&](const std::string& name) { // itself, or what it is a statistic of ("Force.Trnavg")
        const std::string base = name.substr(0, name.rfind(".Trn"));
        return remaining.contains(name) || remaining.contains(base + ".Fourier Coefficient A0") ||
               (hasStatistics && flows.contains(base));
    };

    Names paths;
    // The set answers whether an object is already taken, and the list keeps the order. Together
    // they let the later passes visit the same objects again without listing a path twice.
    std::set<const ZAQObject*> gone;
    const auto take = [&](const ZAQObject* object) {
        if (gone.insert(object).second)
            paths.push_back(object->getPath());
    };
    const std::vector<ZAQObject*> variables = ObjectDB::instance()->getAllObjectsByCategory("variable");
    for (const ZAQObject* object : variables) {
        // A component is judged by the name of its vector, so it stays as long as the vector is
        // offered.
        const bool isComponent = object->getValue("Recipe") == "Vector Component";
        if (object->isA("fundamental-variable") &&
            object->getValue("Related Object").empty() && // else it goes with that
            object->getValue("Variable Group").find("Solution") != std::string::npos &&
            !remains(isComponent ? object->getValue("Variable") : object->getName()))
            take(object);
    }
    // Repeats until a pass adds nothing, because a derived variable may come before its source in
    // the list. If one is taken, a second depends on it and a third on the second but is listed
    // earlier, the count goes 1, 2, 3, 3 and the loop ends. If the first pass took nothing, the
    // loop does not run at all.
    for (size_t before = 0; before != paths.size();) {
        before = paths.size();
        for (const ZAQObject* object : variables)
            if (const auto* variable = dynamic_cast<const VariableZAQObject*>(object);
                variable && !remains(variable->getName()) && goesWith(*variable, gone))
                take(variable);
    }
    return paths;
}

} // namespace yol
