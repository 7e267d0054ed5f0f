/*
 * Helpers that the kinds of export share. They turn a list of names into sorted locations without
 * duplicates, and give each degree of trouble its own way out: a refusal throws, a warning is only
 * shown, and a reported shortfall can later keep exportAs() from replacing an existing file.
 */
#include "Corvane/src/exchange/ExportKinds.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

// One name can give a location in each case. An unknown plain name returns an empty list for the
// caller to judge, while an object of another type or an unknown path is refused here.
std::vector<GeometricZAQObject*> findExportLocations(const std::string& item) {
    std::vector<GeometricZAQObject*> locations;
    for (ZAQObject* object : findNamedInEachCase(item, "geometry"))
        if (auto* location = dynamic_cast<GeometricZAQObject*>(object))
            locations.push_back(location);
    if (locations.empty() && findNamedObject(item))
        refuseExport(UserMsg("Object is wrong type for Export Locator: '%1'.").arg(item));
    if (locations.empty() && item.starts_with('/'))
        refuseExport(UserMsg("Object '%1' does not exist.").arg(item));
    return locations;
}

std::vector<GeometricZAQObject*> extractLocationList(const std::string& list) {
    std::vector<GeometricZAQObject*> locations;
    Names unknown;
    for (const std::string& item : StringUtilities::stringToSet(list, ',')) {
        const std::vector<GeometricZAQObject*> found = findExportLocations(item);
        locations.insert(locations.end(), found.begin(), found.end());
        if (found.empty())
            unknown.push_back(item);
    }
    // Only a list without a single hit is refused, with a hint for its first unknown name. If some
    // are found, the export goes on and the others are reported.
    if (locations.empty())
        refuseExport(unknown.empty() ? UserMsg("No location is given for the export.")
                                     : describeUnknownLocation(
                                           unknown.front(), UserMsg("There is no location '%1' to export.").arg(list)));
    if (!unknown.empty())
        reportMissingInExport(UserMsg("Locations that don't exist are not exported: %1")
                                  .arg(StringUtilities::vectorToString(unknown, ", ")));
    // Equal pointers must be neighbours for std::unique to drop them; an object may come twice
    // when the list has both its name and its path. Sorting by name first keeps the same location
    // of several cases together.
    std::ranges::sort(locations, {},
                      [](const ZAQObject* object) { return std::tie(object->getName(), object->getPath()); });
    locations.erase(std::unique(locations.begin(), locations.end()), locations.end());
    return locations;
}

// One domain with a phase of this kind is enough; a location without domains gives false.
bool hasPhases(const GeometricZAQObject& location, PhaseKind kind) {
    return std::ranges::any_of(location.getDomainNameList(), [kind](const std::string& domain) {
        return !DataStorage::instance()->getPhases(static_cast<int>(kind), domain).empty();
    });
}

void refuseExport(const UserMsg& reason, const CodePlace& place) {
    throw data::invalid(reason, place);
}

void refuseValue(const std::string& parameter, const std::string& value, const Names& known) {
    const UserMsg text = UserMsg("Parameter \"%1\" has invalid value: '%2'.").arg(parameter).arg(value);
    refuseExport(withNameHint(text, value, known));
}

void warnOfExport(const UserMsg& message, int type, const CodePlace& place) {
    ErrorReporter::instance().reportError({message, type, place});
}

void reportMissingInExport(const UserMsg& message) {
    Shortfalls::report({message, errorType::warning});
}

} // namespace yol
