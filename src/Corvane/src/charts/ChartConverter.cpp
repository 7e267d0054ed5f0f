#include "Corvane/src/charts/ChartConverter.h"

#include "Corvane/src/charts/ChartViewer.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/DataConversionInfo.h"

namespace yol {

namespace {

// Returns the picture's name as the report knows it.
std::string printChart(ChartZAQObject& chart, const DataConversionInfo& info, int number) {
    const std::string name = "Chart" + StringUtilities::toString(number, "%03.0f") + "." + info.figureFileType();
    ChartMessage parameters(ChartMessage::printParameters);
    parameters.set("Filename", info.fullResourcePath() + "/" + name);
    parameters.set("X Size", std::to_string(info.figureSize().width));
    parameters.set("Y Size", std::to_string(info.figureSize().height));
    parameters.set("Format", info.figureFileType());
    ChartViewer::instance().print(chart, parameters);
    return info.relativeResourcePath().empty() ? name : info.relativeResourcePath() + "/" + name;
}

// Fit for HTML and for attributes.
std::string getCaption(const ChartZAQObject& chart) {
    const std::vector<ZAQObject*> options = chart.getChildObjectsByType("OBJECT REPORT OPTIONS");
    return options.empty() ? "" : StringUtilities::getStringFromSafeZAQ(options.front()->getValue("Report Caption"), htmlEscaped);
}

std::string getHtml(const std::string& title, const std::string& anchor, const std::string& caption,
                    const std::string& source, const std::string& file) {
    return "<a id=" + anchor + "></a><TABLE class='FigureTable'>\n<TR><TD class='FigureTitle'><b>" + title + ".</b>" +
           (caption.empty() ? "" : "&nbsp;&nbsp;" + caption) + "</TD></TR>\n<TR>\n<TD class='FigurePicture'><img src='" +
           escapedHtml(source) + "' alt='" + title + ". " + escapedHtml(file) + "'></TD>\n</TR>\n</TABLE>\n";
}

} // namespace

void ChartConverter::convert(DataConversionInfo& info) {
    using enum DataConversionInfo::ConversionFormat;
    const int format = info.getFormat();
    if (format != htmlPreview && format != text && format != html && format != xml)
        return;
    auto& chart = dynamic_cast<ChartZAQObject&>(*info.referenceObject());
    const int number = info.incrementItemCounter(DataConversionInfo::chart);
    const std::string file = printChart(chart, info, number);
    const std::string title = UserMsg("Chart %1").arg(number), caption = getCaption(chart);
    std::string anchor = "CHART" + std::to_string(number);
    if (format == text) {
        info.setTOCItem(-1, title, "", "");
        info.setResults(UserMsg("Chart %1 - %2\n").arg(number).arg(file));
        return;
    }
    if (format == xml) {
        anchor += "_" + CaseObjects::getReader().getValue("Active Case Name");
        info.setResults("<image name=\"" + caption + "\" src=\"" + escapedHtml(file) + "\" anchorId=\"" + escapedHtml(anchor) + "\"/>\n");
    } else {
        const std::string address = "file:///" + DirectoryUtils::cleanDirPath(info.reportDirectory() + "/" + file);
        info.setResults(getHtml(title, anchor, caption, format == html ? file : address, file));
    }
    info.setTOCItem(-1, title, anchor, caption);
}

} // namespace yol
