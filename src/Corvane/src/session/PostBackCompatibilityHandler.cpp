/*
 * Rewrites command text so that its variable names and locations match the results that are
 * loaded. The lines become a tree of statements; variables are renamed in it first, then
 * Relocation moves location blocks below the case that has them and mends the references to them,
 * and the tree is written back as lines. Both passes look into ObjectDB or the loaded variables,
 * so the outcome depends on what is loaded at the time of the call.
 */
#include "Corvane/src/session/PostBackCompatibilityHandler.h"

#include "Corvane/src/session/EditableText.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/NamesInText.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

using namespace EditableText;

namespace {

// Blocks of these types are moved at the top level of the text, and paths that end in them are
// looked up again.
const std::set<std::string> locationTypeNames = {
    "BOUNDARY",    "COMPOSITE",   "COMPOSITE INTER BLOCK", "COMPOSITE PERIODIC", "DOMAIN",
    "PRIMITIVE2D", "PRIMITIVE3D", "RES PARTICLE TRACK",    "SUBDOMAIN"};

// Their values are read as comma-separated lists of locations.
const std::set<std::string> locationParameterNames = {"Blade Region",      "Export Geometry Location",
                                                      "Hub Region",        "Inlet Region",
                                                      "Legend Plot",       "Location",
                                                      "Location List",     "Object Visibility List",
                                                      "Outlet Region",     "Periodic 1 Region",
                                                      "Periodic 2 Region", "Seed Location List",
                                                      "Shroud Region",     "VORYN Export Locator"};

// Here a relocated path isn't shortened to its last name, even where that would be unique.
bool keepsFullPaths(const std::string& type, const std::string& parameter) {
    return type == "EXPORT" || (type == "VIEW" && parameter == "Object Visibility List") ||
           (type == "DEFAULT LEGEND" && parameter == "Legend Plot");
}

bool exists(const std::string& path) {
    return ObjectDB::instance()->hasObject(path);
}

// Level 0 is the reader: "/DATA READER/CASE:A/DOMAIN:B" gives "A". Empty for a path without a
// case.
std::string getCaseName(const ZAQPath& path) {
    return path.getType(1) == "CASE" ? path.getName(1) : "";
}

// One pass over one text. The maps and sets are filled along the way, so an instance is meant for
// a single run.
class Relocation {
  public:
    explicit Relocation(Statements& text) : text_(text) {}

    void run() {
        // Must come first: the lookups below need the cases of the text and the default locations.
        survey();
        // Blocks go before references, because findRelocatedName knows only the locations that are
        // already in relocated_.
        rewrite(text_, [this](Statement& each, Statements& result) {
            if (relocateBlock(each))
                result.push_back(std::move(each));
        });
        forEach(text_, [this](Statement& each) {
            if (each.isAction("show") || each.isAction("hide"))
                updateVisibilityAction(each);
            for (Statement& parameter : each.inside)
                if (parameter.isParameter() && locationParameterNames.contains(parameter.name))
                    updateLocationValue(each.name, parameter);
        });
        if (!missing_.empty())
            warn(UserMsg("Locations that the loaded results don't have are left out: %1")
                     .arg(StringUtilities::vectorToString(StringUtilities::stringSetToStringVector(missing_), ", ")));
    }

  private:
    void survey();
    void mapDefaultLocations(const Statement& caseObject);
    std::string findRelocatedPath(const ZAQPath& path);
    std::string findRelocatedName(const std::string& name) const;
    bool relocateBlock(Statement& object);
    std::string relocate(const std::string& item);
    void updateVisibilityAction(Statement& action);
    void updateLocationValue(const std::string& type, Statement& parameter);
    bool isAmbiguous(const std::string& name) const;
    bool mayComeYet(const std::string& caseName) const;

    Statements& text_;
    std::set<std::string> ownCases_;               // that the text has settings for
    std::set<std::string> ownObjects_;             // names of its other top-level objects
    std::map<std::string, std::string> relocated_; // by old path; empty: there is no such location
    // A set, so that the closing warning names each location once.
    std::set<std::string> missing_;
};

// Names of objects are collected from the top level alone, but cases wherever they stand.
void Relocation::survey() {
    for (const Statement& each : text_)
        if (each.isObject() && !locationTypeNames.contains(each.name))
            ownObjects_.insert(each.value);
    forEachObject(text_, "CASE", [this](const Statement& caseObject) {
        ownCases_.insert(caseObject.value);
        mapDefaultLocations(caseObject);
    });
}

// The one domain and boundary of structural results were named after their case.
void Relocation::mapDefaultLocations(const Statement& caseObject) {
    static const std::set<std::string> structural = {"rst", "rth", "rmg", "rfl", "inn"};
    static const std::pair<std::string, std::string> kinds[] = {{"DOMAIN", "Domain"}, {"BOUNDARY", "Boundary"}};
    const std::string prefix = "Case ";
    const std::string extension = YOLFile::getExtension(caseObject.get("Current Results File"));
    if (!caseObject.value.starts_with(prefix) || !structural.contains(StringUtilities::toLowerCase(extension)))
        return;
    // For "Case rotor" with a results file of type rst, "/DOMAIN:Domain rotor" is mapped to "/DATA
    // READER/CASE:Case rotor/DOMAIN:Default Domain", provided that this exists.
    for (const auto& [type, word] : kinds)
        if (const std::string path = "/DATA READER/CASE:" + caseObject.value + "/" + type + ":Default " + word;
            exists(path))
            relocated_["/" + type + ":" + word + " " + caseObject.value.substr(prefix.size())] = path;
}

// The first location of that type and name. That of one case never stands in for that of another which is loaded too,
// or which the text tells apart from it.
std::string Relocation::findRelocatedPath(const ZAQPath& path) {
    // The entry starts empty and stays so when nothing is found, so a failed search is remembered
    // too. It is a reference: the assignment in the loop fills the map.
    const auto [entry, isNew] = relocated_.try_emplace(path.getFullPath());
    const std::string wantedCase = getCaseName(path);
    // A path that names a loaded case isn't searched for elsewhere: that case simply lacks the
    // location.
    if (!isNew || CaseObjects::findCase(wantedCase))
        return entry->second;
    // Without a wanted case the first match will do. With one, matches in cases that the text has
    // settings for are passed over.
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByName(path.getLastName()))
        if (object->getType() == path.getLastType() &&
            (wantedCase.empty() || !ownCases_.contains(getCaseName(object->getPath()))))
            return entry->second = object->getPath();
    return "";
}

// Of the locations that have another name now; else empty.
std::string Relocation::findRelocatedName(const std::string& name) const {
    // With the entry above, "Domain rotor" gives the path of "Default Domain". A location that has
    // kept its name gives nothing, so its bare name stays as written.
    for (const std::string& type : locationTypeNames)
        if (const auto found = relocated_.find("/" + type + ":" + name);
            found != relocated_.end() && StringUtilities::pathBaseName(found->second) != name)
            return found->second;
    return "";
}

// False when there is nothing for it to set.
bool Relocation::relocateBlock(Statement& object) {
    // Other statements are kept as they are, and so is an object without its END, whose extent is
    // uncertain.
    if (!object.isObject() || !locationTypeNames.contains(object.name) || object.lacksEnd)
        return true;
    const ZAQPath path = findRelocatedPath("/" + object.name + ":" + object.value);
    if (path.empty()) {
        missing_.insert(object.value);
        return false;
    }
    // The name may differ from the written one, as with the default locations.
    object.setValue(path.getLastName());
    // Wraps from the inside out. For "/DATA READER/CASE:A/DOMAIN:B" the block gets CASE:A around
    // it at level 1, then DATA READER at level 0. The braces copy the object before it is
    // overwritten.
    for (int level = path.size() - 2; level >= 0; --level)
        object = Statement::object(path.getType(level), path.getName(level), {object});
    return true;
}

// Empty for a location that is not there.
std::string Relocation::relocate(const std::string& item) {
    // A bare name changes only if its location was renamed; otherwise it is returned without a
    // check that it exists.
    if (!item.starts_with('/')) {
        const std::string renamed = findRelocatedName(item);
        return renamed.empty() ? item : renamed;
    }
    ZAQPath path(item);
    if (path.isSingleton() || exists(path.getFullPath()))
        return item;
    // Only the name of the type has changed here, so the path is mended without a search.
    if (path.getLastType() == "COORD FRAME") {
        path.setType("COORDINATE FRAME");
        return path.getFullPath();
    }
    // With no case loaded, nothing can be said about a location, and the path stays as written
    // instead of being reported missing.
    const bool canTell = locationTypeNames.contains(path.getLastType()) && !CaseObjects::getCases().empty() &&
                         !mayComeYet(getCaseName(path));
    return canTell ? findRelocatedPath(path) : item;
}

// Of the cases that the text is about some are loaded. Then no other results stand for this one.
bool Relocation::mayComeYet(const std::string& caseName) const {
    // If the text has settings for A and B and only A is loaded, a path into B stays. If neither
    // is loaded, it may be led to another case.
    return !caseName.empty() && !CaseObjects::findCase(caseName) &&
           std::ranges::any_of(ownCases_, [](const std::string& own) { return CaseObjects::findCase(own); });
}

// The action itself warns of what it cannot find.
void Relocation::updateVisibilityAction(Statement& action) {
    Names items = StringUtilities::stringToVector(action.value, ',');
    bool isChanged = false;
    // An item without a new place keeps its old text, so the list never gets shorter here.
    for (std::string& item : items)
        if (const std::string now = relocate(item); !now.empty() && now != item) {
            item = now;
            isChanged = true;
        }
    // Setting the value marks the statement as changed, so one without new items is left to be
    // written back as it stood.
    if (isChanged)
        action.setValue(StringUtilities::vectorToString(items, ','));
}

bool Relocation::isAmbiguous(const std::string& name) const {
    // Counts the loaded objects of that name plus one if the text has such an object itself. One
    // of each makes 2, and then the full path is needed.
    return ObjectDB::instance()->getAllObjectsByName(name).size() + ownObjects_.count(name) > 1;
}

// A path from before there were cases becomes a name, where that is enough. What domains and regions say of their own
// case goes with that case.
void Relocation::updateLocationValue(const std::string& type, Statement& parameter) {
    Names items;
    bool isChanged = false;
    for (const std::string& written : StringUtilities::stringToVector(parameter.value, ',')) {
        // For "Component 1:/DOMAIN:B" the prefix is "Component 1:". Without a colon, npos + 1
        // wraps to 0, and there is no prefix.
        const size_t prefix = written.starts_with("Component ") ? written.find(':') + 1 : 0; // of a turbomachine
        const std::string old = written.substr(prefix);
        const bool namesCase = !getCaseName(old).empty();
        std::string now = namesCase && locationTypeNames.contains(type) ? old : relocate(old);
        isChanged |= now != old;
        // A location that was not found is dropped from the list and reported; an empty item is
        // dropped silently.
        if (now.empty()) {
            if (!old.empty())
                missing_.insert(StringUtilities::pathBaseName(old));
            continue;
        }
        // "/DOMAIN:B" that was led to "/DATA READER/CASE:A/DOMAIN:B" becomes "B". A path that
        // named its case keeps the full form, or it would no longer say which case it means.
        if (const std::string name = StringUtilities::pathBaseName(now);
            now != old && !namesCase && !keepsFullPaths(type, parameter.name) && !isAmbiguous(name))
            now = name;
        // Two old paths can lead to the same location, which is then listed once. Duplicates alone
        // don't count as a change.
        if (const std::string item = written.substr(0, prefix) + now; std::ranges::find(items, item) == items.end())
            items.push_back(item);
    }
    if (isChanged)
        parameter.setValue(StringUtilities::vectorToString(items, ','));
}

// Parts of tensors and spreads were components of vectors once: "ReynoldsStressXY" was "ReynoldsStressX Y", and
// "VelocityRMSX" was "VelocityRMS u". Plane cases lack the third. The user may have variables of his own by such names.
std::map<std::string, std::string> findFormerComponents(const std::set<std::string>& ofUser) {
    constexpr std::string_view axes = "XYZxyz";
    const auto& variables = TROVDI::instance()->getVariableInfoMap("");
    std::map<std::string, std::string> formerNames;
    for (const auto& [name, info] : variables) {
        // The position holds two things: axis / 3 * 3 is where the upper or lower case letters
        // begin, and axis % 3 is the component. For a name that ends in "y" it is 4, so "x" at 3
        // and "y" at 4 must exist, and the component is 1.
        const size_t axis = axes.find(name.back());
        // Separators before the letter don't belong to the vector: "Flux_x" has the stem "Flux_"
        // and the vector "Flux". The stem keeps them to find the sister variables.
        const std::string stem = name.substr(0, name.size() - 1),
                          vector = stem.substr(0, stem.find_last_not_of("_-. ") + 1);
        const auto has = [&](size_t other) { return variables.contains(stem + axes[other]); };
        // The test for npos must stay in front, as the others calculate with the position. A name
        // that is itself a variable, loaded or of the user, is no former vector.
        if (axis == axes.npos || !has(axis / 3 * 3) || !has(axis / 3 * 3 + 1) || vector.empty() ||
            variables.contains(vector) || ofUser.contains(vector))
            continue;
        const std::string component = VariableDefStoreBase::instance()->getVarComponentName(vector, int(axis % 3));
        if (!ofUser.contains(component))
            formerNames[component] = name;
    }
    return formerNames;
}

// Numbers that lay beside a vector of their name: "HeatFlux 2" was what is "HeatFlux" in its file, and "HeatFlux" the
// vector that is "HeatFlux XYZ" now.
std::vector<std::string> findNumbersBesideVectors(const std::set<std::string>& ofUser) {
    const std::string_view end = NameParseUtilities::besideNumber;
    const auto& variables = TROVDI::instance()->getVariableInfoMap("");
    std::vector<std::string> numbers;
    // The entry that is looked for is the vector with the suffix; what is collected is the name
    // without it. If a variable with " 2" is loaded or is the user's, that name has a meaning
    // already and is left alone.
    for (const auto& [name, info] : variables)
        if (const std::string number = name.substr(0, name.size() - std::min(name.size(), end.size()));
            info.type == 3 && name.ends_with(end) && variables.contains(number) && !variables.contains(number + " 2") &&
            !ofUser.contains(number + " 2"))
            numbers.push_back(number);
    return numbers;
}

// Arrows and streamlines follow vectors alone.
bool wantsVector(const Statement& object, const Statement& parameter) {
    return parameter.name == "Variable" && (object.name == "VECTOR" || object.name == "STREAMLINE");
}

// With other names for the variables that it means. Captions mean none.
std::string replaceVariables(const TypeDefinition& type, const Statement& parameter, const NewName& getNewName) {
    // Negative when the type doesn't define the parameter, as with names that the user chose.
    // Those values are searched only in EXPRESSIONS, or when they begin with a quote and an equals
    // sign like a formula in a table.
    const int index = type.indexOf(parameter.name);
    const bool isFormulaInTable = parameter.value.starts_with("\"=");
    if (index >= 0 && !parameter.name.ends_with("Variable List"))
        return replaceNames(*type.parameters[size_t(index)], parameter.value, getNewName);
    return index >= 0 || type.name == "EXPRESSIONS" || isFormulaInTable
               ? replaceNamesInExpression(parameter.value, getNewName)
               : parameter.value;
}

void renameFormerComponents(Statements& text) {
    // Collected from the loaded objects and from the text before any name is mapped, since a
    // variable that the text is yet to create must keep its name too.
    std::set<std::string> ofUser;
    for (const char* const type : {"USER SCALAR VARIABLE", "USER VECTOR VARIABLE"}) {
        for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByType(type))
            ofUser.insert(variable->getName());
        forEachObject(text, type, [&](const Statement& variable) { ofUser.insert(variable.value); });
    }
    std::map<std::string, std::string> formerNames = findFormerComponents(ofUser), vectors;
    for (const std::string& number : findNumbersBesideVectors(ofUser)) {
        // "HeatFlux 2" now means "HeatFlux", while "HeatFlux" means the vector where one is
        // wanted. The second rule depends on the object, so it has a map of its own.
        formerNames[number + " 2"] = number;
        vectors[number] = number + std::string(NameParseUtilities::besideNumber);
    }
    // vectors is filled only together with formerNames, so this covers both.
    if (formerNames.empty())
        return;
    const auto getNewName = [&](const std::string& name, const std::string& kind) {
        const auto found = formerNames.find(name);
        return kind != "variable" || found == formerNames.end() ? name : found->second;
    };
    forEach(text, [&](Statement& object) {
        const auto type = object.isObject() ? TypeDefinitions::instance().find(object.name) : nullptr;
        for (Statement& parameter : object.inside)
            if (const auto vector = vectors.find(parameter.value);
                vector != vectors.end() && wantsVector(object, parameter))
                parameter.setValue(vector->second);
            else if (type && parameter.isParameter())
                if (const std::string changed = replaceVariables(*type, parameter, getNewName);
                    changed != parameter.value)
                    parameter.setValue(changed);
    });
}

} // namespace

// The statements refer to the lines instead of copying them, so lines must stay alive and
// unchanged until write has returned.
Names PostBackCompatibilityHandler::updateContents(Names lines) {
    Statements text = read(lines);
    renameFormerComponents(text);
    Relocation(text).run();
    return write(text);
}

} // namespace yol
