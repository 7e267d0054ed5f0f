#include "Corvane/src/store/OwnCases.h"

#include "Corvane/src/store/CaseObjects.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <algorithm>
#include <cctype>

namespace yol {

namespace {

constexpr const char* ownCases = "Default Case Name";

// "2 * Width", but neither "1e-3 [m]" nor "0, 1, 0".
bool isFormula(std::string_view text) {
    bool isInUnits = false;
    char before = 0;
    for (const char c : text) {
        const bool isExponent =
            (c == 'e' || c == 'E') && (std::isdigit(static_cast<unsigned char>(before)) || before == '.');
        if (!isInUnits && !isExponent && std::isalpha(static_cast<unsigned char>(c)))
            return true;
        isInUnits = c == '[' || (isInUnits && c != ']');
        before = c;
    }
    return false;
}

// Lines of charts have a case each.
bool hasFormulas(const ZAQObject& object) {
    const bool areCells = object.getType() == "TABLE CELLS", isText = object.getType() == "TEXT ITEM";
    bool isFound = false;
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        isFound = isFound || (areCells && value.find('=') != std::string::npos) ||
                  (isText && facets.refersTo == "expression" && !value.empty()) ||
                  (facets.isNumeric() && isFormula(value));
    });
    return isFound ||
           std::ranges::any_of(object.getChildObjects(), [](const ZAQObject* part) { return hasFormulas(*part); });
}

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

void keepOwnCases(const std::string& active, const Names& loaded) {
    Names now = {active};
    std::ranges::copy_if(loaded, std::back_inserter(now), [&](const std::string& name) { return name != active; });
    for (ZAQObject* object : getKeepers()) {
        const std::string own = object->getValue(ownCases);
        if (own.empty() && (isPicture(*object) || hasFormulas(*object)))
            object->setValue(ownCases, StringUtilities::vectorToString(now, ", "));
        else if (isPicture(*object) && getLoaded(own).empty()) // its own may come back
            object->setValue(ownCases, own + ", " + active);
    }
}

} // namespace

std::string findOwnCases(const ZAQObject& object) {
    if (CaseObjects::getCases().size() < 2)
        return "";
    const ZAQObject* whole = &object;
    while (whole && !whole->hasParam(ownCases))
        whole = ObjectDB::instance()->getObjectByPath(whole->getParentPath());
    return whole && (isPicture(*whole) || CaseObjects::findCase(getCaseOfNumbers(*whole)))
               ? StringUtilities::vectorToString(getLoaded(whole->getValue(ownCases)), ", ")
               : "";
}

std::string findMissingOwnCase(const ZAQObject& object) {
    const std::string own = getCaseOfNumbers(object);
    return CaseObjects::findCase(own) || CaseObjects::getCases().empty() ? "" : own;
}

void keepOwnCasesBeforeUnload(const std::string& caseName) {
    const ZAQObject& reader = CaseObjects::getReader();
    if (reader.getValue("Active Case Name") == caseName && CaseObjects::getCases().size() > 1)
        keepOwnCases(caseName, getLoaded(reader.getValue("Current Case List")));
}

void releaseOwnCases(bool areReplaced) {
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    for (ZAQObject* object : getKeepers())
        if (const std::string own = object->getValue(ownCases);
            !own.empty() && (areReplaced || (cases.size() == 1 && own == cases.front()->getName())))
            object->setValue(ownCases, "");
}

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
    if (name == "Active Case Name")
        if (const std::string active = getValue(name); active != value && CaseObjects::findCase(active))
            keepOwnCases(active, getLoaded(getValue("Current Case List")));
    return ZAQObjectClass::setValue(name, value);
}

} // namespace yol
