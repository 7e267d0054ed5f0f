/*
 * Puts a chart into a report. convert numbers the chart and has printChart draw its picture into
 * the report's resource folder. Then it hands the text that names this picture to the conversion
 * info and enters the chart in the table of contents. The file name, title and anchor are all
 * built from the one number, so they agree. Preview and HTML share the table of getHtml, XML gets
 * an image element, and plain text gets a single line without an anchor.
 */
#include "Corvane/src/charts/ChartConverter.h"

#include "Corvane/src/charts/ChartViewer.h"
#include "Corvane/src/charts/ChartZAQObject.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/ZAQCore/DataConversionInfo.h"

namespace yol {

namespace {

void printChart(const DataConversionInfo& info, const std::string& name) {
    ChartMessage parameters(ChartMessage::printParameters);
    parameters.set("Filename", info.fullResourcePath() + "/" + name);
    parameters.set("X Size", std::to_string(info.chartSize().width));
    parameters.set("Y Size", std::to_string(info.chartSize().height));
    parameters.set("Format", info.chartFileType());
    // The cast to a reference throws std::bad_cast when the object of this conversion is not a
    // chart.
    auto& chart = dynamic_cast<ChartZAQObject&>(*info.referenceObject());
    std::vector<ErrorMsg> warnings;
    // Printing and the search for empty series both run inside the callback, so the warnings
    // belong to the picture just printed. They are reported only after showOwnCases has returned.
    chart.getChartUpdater().showOwnCases([&] {
        ChartViewer::instance().print(chart, parameters);
        warnings = chart.getChartUpdater().findEmptySeries();
    });
    for (const ErrorMsg& warning : warnings)
        if (info.getFormat() == DataConversionInfo::htmlPreview)
            Shortfalls::reportUnlessShown(warning, false);
        else
            ErrorReporter::instance().reportError(warning); // the rest of the report is worth having
}

std::string getHtml(const std::string& title, const std::string& anchor, const std::string& caption,
                    const std::string& address, const std::string& file) {
    return "<a id=" + anchor + "></a><TABLE class='FigureTable'>\n<TR><TD class='FigureTitle'><b>" +
           escapedHtml(title) + ".</b>" + (caption.empty() ? "" : "&nbsp;&nbsp;" + escapedHtml(caption)) +
           "</TD></TR>\n<TR>\n<TD class='FigurePicture'><img src='" + address + "' alt='" +
           escapedHtml(title + ". " + file) + "'></TD>\n</TR>\n</TABLE>\n";
}

} // namespace

void ChartConverter::convert(DataConversionInfo& info) {
    using enum DataConversionInfo::ConversionFormat;
    const int format = info.getFormat();
    // Other formats leave before the counter moves, so they use up no chart number.
    if (format != htmlPreview && format != text && format != html && format != xml)
        return;
    const int number = info.incrementItemCounter(DataConversionInfo::chart);
    const std::string name = "Chart" + formatItemCounter(number) + "." + info.chartFileType();
    printChart(info, name);

    // For the second chart as png this is "files/Chart2.png" with the relative path "files", and
    // plain "Chart2.png" without one.
    const std::string file = info.relativeResourcePath().empty() ? name : info.relativeResourcePath() + "/" + name;
    const std::string title = UserMsg("Chart %1").arg(number), caption = info.reportCaption();
    std::string anchor = "CHART" + std::to_string(number);
    if (format == text) {
        info.setResults(UserMsg("Chart %1 - %2\n").arg(number).arg(file));
        return info.setTOCItem(-1, title, "", "");
    }
    if (format == xml) {
        // Only XML adds the case, as in "CHART2_Duct". This has to come before setTOCItem, so that
        // the entry leads to the anchor that was written.
        anchor += "_" + info.activeCaseName();
        info.setResults("<image name=\"" + escapedHtml(caption) + "\" src=\"" + escapedHtml(file) + "\" anchorId=\"" +
                        escapedHtml(anchor) + "\"/>\n");
    } else {
        info.setResults(getHtml(title, anchor, caption, info.resourceAddress(name), file));
    }
    info.setTOCItem(-1, title, anchor, caption);
}

} // namespace yol
