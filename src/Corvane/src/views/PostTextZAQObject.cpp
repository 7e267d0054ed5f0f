/*
 * Writes the lines of an annotation, with live values put in for the markers. As the same text can
 * read differently from view to view, it exists in versions, each known by a number: findVersion
 * gives the number for a view, getVersions collects those that are needed, and
 * determineOverlayString writes one of them. The number is turned back into a case, within which
 * an expression or a question about the results is then evaluated. Numbers of single cases are
 * positions in the list of loaded cases, so they hold just as long as that list stays the same.
 */
#include "Corvane/src/views/PostTextZAQObject.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/views/TextQueryEvaluator.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ParamDefinition.h"

namespace yol {

namespace {

constexpr const char* floatFormat = "Auto Annotation Float Format";
constexpr const char* automaticNumbers = "Auto Annotation Use Automatic Number Formatting";

// What an automatic value is written with. The type is also the question about the results.
const std::map<std::string, const char*> formatParameters = {
    {"Crank Angle", floatFormat},
    {"Time Value", floatFormat},
    {"Timestep", ""},
    {"File Time", "Auto Annotation File Time Format"},
    {"File Date", "Auto Annotation File Date Format"},
    {"Filename", "Auto Annotation Filename Format"},
};

// Empty: the standard form.
std::string getFormat(ZAQObject& item, const std::string& parameter) {
    // Numbers get the standard form when automatic formatting is on, and also when the item has no
    // such switch.
    if (parameter.empty() ||
        (parameter == floatFormat && (!item.hasParam(automaticNumbers) || item.getBoolValue(automaticNumbers))))
        return "";
    const std::string format = item.getValue(parameter);
    // An empty number format falls back to the default of the parameter; for the other formats
    // empty is a valid answer.
    return format.empty() && parameter == floatFormat ? item.getParam(parameter)->getDefaultValue() : format;
}

std::string evaluateExpression(ZAQObject& item) {
    const Quantity result = ExpressionEvaluator::evalSingleValue(item.getValue("Auto Annotation Expression"), "");
    if (!result.isValid())
        return "undefined";
    double value = result.getVal();
    std::string units = result.getUnits();
    const EngineUnitSystemHandler& handler = *EngineUnitSystemHandler::instance();
    // A temperature may be a difference: it keeps a scale that begins at absolute zero.
    if (handler.getQuantityTypeFromUnits(units) != "Temperature")
        handler.convertToUserUnits(value, units);
    else if (const std::string preferred = handler.getPreferredUnitFor("Temperature");
             preferred == "F" || preferred == "R") {
        // A difference of 10 K becomes 18 R here. Converted to C like an absolute temperature, it
        // would read -263.15. With other preferences the value keeps the unit in which it was
        // evaluated.
        value = UnitsConverter::instance().convertUnits(units, "R", value);
        units = "R";
    }
    const std::string format = getFormat(item, floatFormat);
    // The standard form fills up to 12 characters: 1.5 gets 9 spaces in front, which
    // determineOverlayString takes off again.
    return StringUtilities::toString(value, format.empty() ? "%12g" : format) +
           (units.empty() ? "" : " [ " + units + " ]");
}

// Versions: of all cases, of the difference between two, and from here on those of single cases.
enum { ofAll, ofDifference, ofFirstCase };

// Version 2 is the first loaded case, 3 the second. The numbers below stand for no single case and
// give "". A number past the end of the list makes at() throw.
std::string getCaseOfVersion(int version) {
    return version < ofFirstCase ? "" : CaseObjects::getCases().at(version - ofFirstCase)->getName();
}

// False: a type that nobody knows.
bool evaluateAnnotation(ZAQObject& item, int version, std::string& value) {
    const std::string caseName = getCaseOfVersion(version);
    const std::string type = item.getValue("Auto Annotation Type");
    if (type == "Expression") {
        // Both objects act through their lifetime, so they need names and have to stand before the
        // evaluation: a temporary would be gone by then.
        const ExpressionScope ofCase(caseName.empty() ? "" : OpenCases::getCasePath(caseName) + "/");
        const ExpressionCases chosen(version == ofDifference ? "Difference" : ExpressionCases::getNames());
        value = evaluateExpression(item);
        return true;
    }
    const auto known = formatParameters.find(type);
    if (known == formatParameters.end())
        return false;
    value = TextQueryEvaluator().evaluate(type, getFormat(item, known->second), caseName, false);
    return true;
}

} // namespace

// No case and several cases both give ofAll. For a single one the position counts: the second of
// the loaded cases has version 2 + 1 = 3.
int PostTextZAQObject::findVersion(const ZAQObject& view) {
    const Names names = getCasesOfView(view.getValue("Valid Case"));
    if (names.size() != 1)
        return ofAll;
    if (isDifferenceCaseName(names.front()))
        return isComparisonModeActive() ? ofDifference : -1;
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    const auto found = std::ranges::find(cases, CaseObjects::findCase(resolveComparisonCaseName(names.front(), false)));
    return found == cases.end() ? -1 : ofFirstCase + static_cast<int>(found - cases.begin());
}

// Views with the same version share one entry, so two views of one case need the text just once.
std::set<int> PostTextZAQObject::getVersions() const {
    std::set<int> versions;
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (StringUtilities::isInList(view->getValue("Object Visibility List"), getPath()))
            versions.insert(findVersion(*view));
    // Views without a version put in -1, which is no text to write.
    versions.erase(-1);
    return versions;
}

std::string PostTextZAQObject::determineOverlayString(int version, int& lineCount) {
    std::string lines;
    lineCount = 0;
    for (ZAQObject* item : getChildObjects()) {
        if (!item->getBoolValue("Text Item Active"))
            continue;
        std::string text = StringUtilities::getStringFromSafeZAQ(item->getValue("Text String"));
        if (item->getBoolValue("Embed Auto Annotation")) {
            // Stays when the evaluation throws, so the line appears with this word in place of the
            // value.
            std::string value = "undefined";
            try {
                if (!evaluateAnnotation(*item, version, value))
                    continue;
            } catch (const Error& error) { // the rest of the text is worth showing
                // The names that there are change with each new object.
                if (!WarningsOnce::isKnownTrouble(withoutNameHint(error.getEnglishMessage())))
                    Shortfalls::report({UserMsg("%1: %2").arg(getName()).arg(error.getText()), errorType::warning});
            }
            // Numbers come right-aligned for tables; in a sentence that is a gap.
            text = StringUtilities::replaceSubstring(text, "<aa>", StringUtilities::removeWhitespace(value));
        }
        lines += text + "\n";
        ++lineCount;
    }
    return lines;
}

} // namespace yol
