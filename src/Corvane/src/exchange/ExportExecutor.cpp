/*
 * Runs the export action. The options of the command go into the EXPORT settings, a writer is
 * chosen, and it fills a file that replaces the old one only at the commit. Unknown options,
 * unknown types and forbidden overwriting are refused before that file is set up. When anything
 * throws, invoke() puts back the options it saved and passes the error on.
 */
#include "Corvane/src/exchange/ExportExecutor.h"

#include "Corvane/src/charts/ChartExport.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/Error/Shortfalls.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

using Writer = void (*)(ExportFile& file, const ZAQObject& settings);

// The keys are in lower case because exportAs() lowers the names before it looks them up. The
// prefix "Export " of a parameter matters, too: invoke() does not restore those after a failure.
const std::map<std::string, std::string> parametersOfOptions = {
    {"filename", "Export File"},    {"chart name", "Export Chart Name"}, {"header", "Include Header"},
    {"null", "Null Token"},         {"precision", "Precision"},          {"vector", "Vector Brackets"},
    {"format", "VORYN File Format"}};

const std::map<std::string, Writer> writersOfTypes = {
    {"Generic", exportGeneric},           {"BC Profile", exportBCProfile},
    {"Geometry Only", exportGeometry},    {"STL", exportSTL},
    {"VORYN", exportVorynVariableData},   {"Case Summary", exportCaseSummary},
    {"External Data", exportExternalData}};

void exportChart(ExportFile& file, const ZAQObject& settings) {
    // The chart is built in memory because exportChartData() writes to a stream; view() then hands
    // the text on without a copy.
    std::ostringstream text;
    exportChartData(text, ChartZAQObject::find(settings.getValue("Export Chart Name")),
                    settings.getBoolValue("Split Cut Lines"));
    file.write(text.view());
}

Writer findWriter(const std::string& type) {
    const auto writer = writersOfTypes.find(type);
    if (writer == writersOfTypes.end())
        refuseValue("Export Type", type, getKeys(writersOfTypes));
    return writer->second;
}

[[noreturn]] void refuseOption(const std::string& name, const CodePlace& place = CodePlace::current()) {
    // These two are handled by exportAs() itself and are not in the table, so they must be added
    // for the hint.
    Names known = {"chart", "overwrite"};
    for (const auto& [option, parameter] : parametersOfOptions)
        known.push_back(option);
    throw zaq::invalid(withNameHint(UserMsg("Invalid parameter in %1: '%2'.").arg("export").arg(name), name, known),
                       place);
}

// A new file needs only a name; one that exists needs both the permission to overwrite and write
// access.
void checkMayWrite(const std::string& file, bool overwrites) {
    const auto refuse = [](const UserMsg& why) { throw file::error(why); };
    if (file.empty())
        refuse(UserMsg("No 'Export File' is given."));
    if (YOLFile::exists(file) && !overwrites)
        refuse(UserMsg("Overwrite not allowed: %1").arg(file));
    if (YOLFile::exists(file) && !YOLFile::isWriteable(file))
        refuse(UserMsg("Cannot write the file '%1': it is protected.").arg(file));
}

void exportAs(const Names& tokens, ZAQObject& settings) {
    bool overwrites = settings.getBoolValue("Overwrite"), isChart = false;
    // The first token is skipped, so there must be at least one. When an option is repeated, the
    // last value wins.
    for (const std::string& token : std::span(tokens).subspan(1)) {
        const auto [written, value] = StringUtilities::splitNameValue(token);
        const std::string name = StringUtilities::toLowerCase(written);
        if (name == "chart")
            isChart = true;
        else if (name == "overwrite")
            overwrites = StringUtilities::isTrue(value);
        else if (parametersOfOptions.contains(name))
            settings.setValue(parametersOfOptions.at(name), value);
        else
            refuseOption(name);
    }
    if (const std::string domains = settings.getValue("Domain List"); !domains.empty() && domains != "All Domains")
        reportMissingInExport(UserMsg("An export takes all domains of its locations, not only '%1'.").arg(domains));
    // For a chart the "Export Type" is not looked at, so an unknown type there does not stop it.
    const Writer write = isChart ? exportChart : findWriter(settings.getValue("Export Type"));
    checkMayWrite(settings.getValue("Export File"), overwrites);
    ExportFile file(settings.getValue("Export File"));
    write(file, settings);
    // Asked before the commit, since afterwards the old file could not be kept. A file that is new
    // has nothing to lose and is committed in spite of shortfalls.
    if (YOLFile::exists(settings.getValue("Export File")))
        Shortfalls::requireNone(); // else a batch run fails all the same, but the old file is gone
    file.commit();
}

} // namespace

// The options stay for the exports after it. Of one that fails only the names stay: those after it would fail, too, and
// nobody would know why.
void ExportExecutor::invoke(const Names& tokens) {
    ZAQObject& settings = CaseObjects::getOrCreate("/EXPORT");
    // Taken before any option is applied: if the third one is refused, the first two have already
    // changed the settings.
    ParamMap before;
    for (const auto& [option, parameter] : parametersOfOptions)
        if (!parameter.starts_with("Export "))
            before[parameter] = settings.getValue(parameter);
    try {
        exportAs(tokens, settings);
    } catch (...) {
        for (const auto& [parameter, value] : before)
            settings.setValue(parameter, value);
        throw;
    }
}

} // namespace yol
