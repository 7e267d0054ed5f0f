#pragma once

#include "Corvane/src/exchange/ExportFile.h"
#include "yol/Error/UserMsg.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

class GeometricZAQObject;

// --- One for each "Export Type". `settings` is the object EXPORT

void exportGeneric(ExportFile& file, const ZAQObject& settings);           // variables on locations, as text
void exportBCProfile(ExportFile& file, const ZAQObject& settings);         // what a boundary condition needs of them
void exportGeometry(ExportFile& file, const ZAQObject& settings);          // their points, faces and lines alone
void exportExternalData(ExportFile& file, const ZAQObject& settings);      // thermal data of walls
void exportSTL(ExportFile& file, const ZAQObject& settings);               // one surface as triangles
void exportCaseSummary(ExportFile& file, const ZAQObject& settings);       // domains, boundaries and times, as XML
void exportVorynVariableData(ExportFile& file, const ZAQObject& settings); // loads for the structural solver

// Do the results have what this item of "External Export Data" needs?
bool isExternalExportOptionAvailable(const std::string& option);

// --- What they share

// The objects of a list of names and paths, sorted by name. A name stands for its objects in all cases; names without
// one are skipped with a warning. Throws data::invalid when none is left.
std::vector<GeometricZAQObject*> extractLocationList(const std::string& list);
std::vector<GeometricZAQObject*> findExportLocations(const std::string& nameOrPath); // of one item; may be none
// Has any domain of the location phases of this kind?
enum class PhaseKind { fluid = 1, solid = 2 };
bool hasPhases(const GeometricZAQObject& location, PhaseKind kind);

[[noreturn]] void refuseExport(const UserMsg& reason, const CodePlace& place = CodePlace::current()); // data::invalid
[[noreturn]] void refuseValue(const std::string& parameter, const std::string& value, const Names& known);
template <class Value>
Names getKeys(const std::map<std::string, Value>& map) {
    Names keys;
    for (const auto& [key, value] : map)
        keys.push_back(key);
    return keys;
}
void warnOfExport(const UserMsg& message, int type = errorType::warning, const CodePlace& place = CodePlace::current());
void reportMissingInExport(const UserMsg& message); // what was asked for; ends a batch run

} // namespace yol
