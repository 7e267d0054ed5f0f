/*
 * Keeps track of which cases an object means, in a parameter that holds their names. While it is
 * empty, the object follows the active case, or the first one if it is a structural model that
 * bears loads. Before that case changes or goes, keepOwnCases writes the present meaning into the
 * objects that would otherwise change theirs, so it has to run while the reader still has the old
 * state. The find functions read the names back and allow for cases that aren't loaded.
 */
#include "Corvane/src/store/OwnCases.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <algorithm>
#include <cctype>

namespace yol {

namespace {

// Having this parameter is what makes an object a keeper. Its value is a list separated by commas,
// and numbers go by the first name.
constexpr const char* ownCases = "Default Case Name";

// "2 * Width", but neither "1e-3 [m]" nor "0, 1, 0".
bool isFormula(std::string_view text) {
    bool isInUnits = false;
    char before = 0;
    for (const char c : text) {
        // An e right after a digit or a point belongs to a number, so "1e-3" and "2.e5" pass.
        // "2exp(1)" is still found, by its x.
        const bool isExponent =
            (c == 'e' || c == 'E') && (std::isdigit(static_cast<unsigned char>(before)) || before == '.');
        // The cast matters, as std::isalpha is undefined for negative values, which a plain char
        // may have.
        if (!isInUnits && !isExponent && std::isalpha(static_cast<unsigned char>(c)))
            return true;
        // Set after the test, for the next character. Units don't nest: the first closing bracket
        // ends them.
        isInUnits = c == '[' || (isInUnits && c != ']');
        before = c;
    }
    return false;
}

bool isFormulaOf(const std::string& type, const ParameterFacets& facets, const std::string& value) {
    return (type == "TABLE CELLS" && value.find('=') != std::string::npos) ||
           (type == "TEXT ITEM" && facets.refersTo == "expression" && !value.empty()) ||
           (facets.isNumeric() && isFormula(value));
}

// Lines of charts have a case each.
bool hasFormulas(const ZAQObject& object) {
    bool isFound = false;
    // The visit goes through all parameters; once a formula is found, the remaining ones are no
    // longer examined.
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        isFound = isFound || isFormulaOf(object.getType(), facets, value);
    });
    return isFound ||
           std::ranges::any_of(object.getChildObjects(), [](const ZAQObject* part) { return hasFormulas(*part); });
}

bool hasFormulas(const ObjectBlock& object) {
    const auto type = TypeDefinitions::instance().find(object.type);
    // Default facets, for parameters that the type doesn't list or when the type itself is
    // unknown. Cells of a table are still recognised then, since they go by the type name and the
    // "=".
    const ParameterFacets ofCells;
    const auto isOne = [&](const ObjectBlock::Parameter& parameter) {
        const int index = type ? type->indexOf(parameter.name) : -1;
        return isFormulaOf(object.type, index < 0 ? ofCells : *type->parameters[static_cast<size_t>(index)],
                           parameter.value);
    };
    return std::ranges::any_of(object.parameters, isOne) ||
           std::ranges::any_of(object.children, [](const ObjectBlock& part) { return hasFormulas(part); });
}

// A structural model, unless the path of its boundary says whose loads it bears.
bool bearsLoads(const ZAQObject& object) {
    return object.getType() == "USER SURFACE" && object.getValue("Option") == "VORYN" &&
           !(object.getBoolValue("Associated Boundary Specified") &&
             !getPathOfCase(object.getValue("Associated Boundary")).empty());
}

bool meansOneCase(const ZAQObject& object) {
    return bearsLoads(object) || hasFormulas(object);
}

// Keeps the order of the list, so the front is the first name that is still loaded.
Names getLoaded(const std::string& list) {
    Names names = StringUtilities::stringToVector(list, ',');
    std::erase_if(names, [](const std::string& name) { return !CaseObjects::findCase(name); });
    return names;
}

std::vector<ZAQObject*> getKeepers() {
    std::vector<ZAQObject*> objects = ObjectDB::instance()->getChildren("");
    std::erase_if(objects, [](const ZAQObject* object) { return !object->hasParam(ownCases); });
    return objects;
}

// A view or a chart shows those of its cases that are left.
bool isPicture(const ZAQObject& object) {
    return object.hasParam("Is A Figure") && object.getBoolValue("Is A Figure");
}

// The case that numbers mean. While it isn't loaded, they mean the active one, whichever others there were.
std::string getCaseOfNumbers(const ZAQObject& object) {
    const Names own = StringUtilities::stringToVector(object.getValue(ownCases), ',');
    return own.empty() ? "" : own.front();
}

// Those that there are; in front the one that the object means while it has none of its own. That is the active one,
// but a structural model bears the loads of the first, so that they stay when others are loaded.
Names getCasesNow(const ZAQObject& object) {
    const ZAQObject& reader = CaseObjects::getReader();
    Names now = getLoaded(reader.getValue("Current Case List"));
    // With "A, B, C" loaded and B active, this gives B, A, C, but A, B, C for a model that bears
    // loads. Erasing before inserting avoids a duplicate. The result has at least one entry,
    // possibly an empty name, so callers may use front().
    const std::string meant = bearsLoads(object) && !now.empty() ? now.front() : reader.getValue("Active Case Name");
    std::erase(now, meant);
    now.insert(now.begin(), meant);
    return now;
}

// Before another case takes the place of this one, as the active one or as the first, or it goes: then pictures that
// show it write it down, too.
void keepOwnCases(const std::string& caseName, bool isGoing) {
    const std::string active = CaseObjects::getReader().getValue("Active Case Name");
    for (ZAQObject* object : getKeepers()) {
        const std::string own = object->getValue(ownCases);
        // An object that means one case is written only if that is the case in question. When a
        // case goes, pictures are written whichever it is: with B active and C going, a chart gets
        // "B, A, C", while a formula goes on following B.
        if (own.empty() && (isPicture(*object) || meansOneCase(*object))) {
            if (const Names now = getCasesNow(*object); now.front() == caseName || (isGoing && isPicture(*object)))
                object->setValue(ownCases, StringUtilities::vectorToString(now, ", "));
        } else if (caseName == active && isPicture(*object) && getLoaded(own).empty()) { // its own may come back
            // The names already there stay in front and count again once they are loaded: "X"
            // becomes "X, A" while A is active. They can't be empty here, since a picture without
            // names takes the first branch.
            object->setValue(ownCases, own + ", " + active);
        }
    }
}

} // namespace

// Climbs to the nearest object that has the parameter, so a part of a chart goes by the whole.
// With A and B loaded and "X, A" written down, a picture gives "A", but other objects give
// nothing, as their numbers go by X. With fewer than two cases the result is empty, too.
std::string findOwnCases(const ZAQObject& object) {
    const ZAQObject* whole = &object;
    while (whole && !whole->hasParam(ownCases))
        whole = ObjectDB::instance()->getObjectByPath(whole->getParentPath());
    const std::string own = whole ? whole->getValue(ownCases) : "";
    return !own.empty() && CaseObjects::getCases().size() > 1 &&
                   (isPicture(*whole) || CaseObjects::findCase(getCaseOfNumbers(*whole)))
               ? StringUtilities::vectorToString(getLoaded(own), ", ")
               : "";
}

// With no case loaded at all nothing is reported as missing, and an object without names gives an
// empty text either way.
std::string findMissingOwnCase(const ZAQObject& object) {
    const std::string own = getCaseOfNumbers(object);
    return CaseObjects::findCase(own) || CaseObjects::getCases().empty() ? "" : own;
}

CasesOfTable::CasesOfTable(const ZAQObject& table)
    : chosen_(OpenCases::getCurrentCaseList().size() > 1 ? table.getValue("Table Default Case Name") : ""),
      own_(findOwnCases(table)) {}

std::string findCaseOfLoads(const ZAQObject& surface) {
    if (CaseObjects::getCases().empty())
        return "";
    const std::string own = getCaseOfNumbers(surface);
    // A surface without names takes the front of getCasesNow. One whose case isn't loaded takes
    // the active case, even where another would be first.
    if (own.empty())
        return getCasesNow(surface).front();
    return CaseObjects::findCase(own) ? own : CaseObjects::getReader().getValue("Active Case Name");
}

// Broader than the test for objects in the database: a user surface counts whatever its option and
// boundary are.
bool meansOneCase(const ObjectBlock& object) {
    return object.type == "USER SURFACE" || hasFormulas(object);
}

// For an object without names this is the same text that keepOwnCases would write into it now.
std::string describeOwnCases(const ZAQObject& object) {
    const std::string own = object.getValue(ownCases);
    const bool areMeant = own.empty() && CaseObjects::getCases().size() > 1 && meansOneCase(object);
    return areMeant ? StringUtilities::vectorToString(getCasesNow(object), ", ") : own;
}

// To be called while the case is still loaded. A sole case isn't written down, so objects then
// follow whichever is loaded next.
void keepOwnCasesBeforeUnload(const std::string& caseName) {
    if (CaseObjects::getCases().size() > 1)
        keepOwnCases(caseName, true);
}

// With one case left, an object naming exactly that one goes back to following. "A, B" stays while
// just A is loaded, so B counts again when it returns.
void releaseOwnCases(bool areReplaced) {
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    for (ZAQObject* object : getKeepers())
        if (const std::string own = object->getValue(ownCases);
            !own.empty() && (areReplaced || (cases.size() == 1 && own == cases.front()->getName())))
            object->setValue(ownCases, "");
}

// Remembers values by path, not by pointer, so they also reach objects that were made anew in
// between. Keepers whose path wasn't there before are left alone. The returned function owns the
// map.
std::function<void()> rememberOwnCases() {
    ParamMap before; // by path
    for (const ZAQObject* object : getKeepers())
        before[object->getPath()] = object->getValue(ownCases);
    return [before = std::move(before)] {
        for (ZAQObject* object : getKeepers())
            if (const auto known = before.find(object->getPath()); known != before.end())
                object->setValue(ownCases, known->second);
    };
}

std::string ReaderZAQObject::setValue(const std::string& name, const std::string& value) {
    // Must come before the base class stores the value, because getCasesNow reads the active case
    // from this object. Setting the same name again writes nothing down, nor does leaving a case
    // that is no longer loaded.
    if (name == "Active Case Name")
        if (const std::string active = getValue(name); active != value && CaseObjects::findCase(active))
            keepOwnCases(active, false);
    return ZAQObjectClass::setValue(name, value);
}

} // namespace yol
