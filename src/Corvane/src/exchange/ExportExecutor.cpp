#include "Corvane/src/exchange/ExportExecutor.h"

#include "Corvane/src/charts/ChartExport.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

const std::map<std::string, std::string> parametersOfOptions = {
    {"filename", "Export File"},    {"chart name", "Export Chart Name"}, {"header", "Include Header"},
    {"null", "Null Token"},         {"precision", "Precision"},          {"vector", "Vector Brackets"},
    {"format", "VORYN File Format"}};

} // namespace

void ExportExecutor::invoke(const Names& tokens) {
    ZAQObject& settings = CaseObjects::getOrCreate("/EXPORT");
    bool overwrites = settings.getBoolValue("Overwrite"), isChart = false;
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
            throw zaq::invalid("ExportExecutor", "analyzeExportOptions",
                               UserMsg("Invalid parameter in %1: '%2'.").arg("export").arg(name));
    }
    if (!isChart)
        throw zaq::invalid("ExportExecutor", "invoke", UserMsg("This program can export only charts yet."));

    const std::string file = settings.getValue("Export File");
    if (!overwrites && YOLFile::exists(file))
        throw file::error("ExportExecutor", "openExportFileStream", UserMsg("Overwrite not allowed: %1").arg(file));
    std::ostringstream text; // a chart that fails leaves the old file
    exportChartData(text, ChartZAQObject::find(settings.getValue("Export Chart Name")),
                    settings.getBoolValue("Split Cut Lines"));
    YOLFile::replaceContents(file, text.view());
}

} // namespace yol
