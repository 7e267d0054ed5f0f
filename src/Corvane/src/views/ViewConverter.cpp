/*
 * Turns a view into a numbered figure of a report. The figure is described first, which uses up a
 * number; then the view is put into a single viewport and printed to files, and warnings tell if
 * it lacks its cases or plots. Last comes the text that refers to the image, in the format asked
 * for, and the entry in the table of contents. The same description serves all these steps, so
 * file names, labels and anchors agree.
 */
#include "Corvane/src/views/ViewConverter.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/FittedView.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

struct ViewFigureInfo {
    int number = 0;
    std::string label, caption, anchor;
    std::string relativePath; // of the resources, with a slash; or empty
    std::string stem;         // "Figure003"
    std::string imageType;
    DataConversionInfo::FigureSize size;

    std::string fileName() const { return stem + "." + imageType; }
    std::string imageFile() const { return relativePath + fileName(); }
};

// Each call advances the counter, so it must be called once for a figure and its result passed on.
ViewFigureInfo describeNextFigure(DataConversionInfo& info) {
    ViewFigureInfo figure;
    figure.number = info.incrementItemCounter(DataConversionInfo::figure);
    figure.label = UserMsg("Figure %1").arg(figure.number);
    figure.caption = info.reportCaption();
    figure.anchor = "FIGURE" + std::to_string(figure.number);
    figure.relativePath = info.relativeResourcePath().empty() ? "" : info.relativeResourcePath() + "/";
    figure.stem = "Figure" + formatItemCounter(figure.number);
    figure.imageType = info.figureFileType();
    figure.size = info.figureSize();
    return figure;
}

// Other results may hold nothing of all that it was made of.
void warnOfMissingContents(const ViewZAQObject& view) {
    Names missing;
    for (const std::string& path : StringUtilities::stringToVector(view.getValue("Object Visibility List"), ',')) {
        const auto* object = dynamic_cast<const GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        // Paths that lead to no object, to no geometry or to something hidden say nothing about
        // the results and don't count.
        if (!object || !object->isA("geometry") || !object->isVisible(false))
            continue;
        // One plot that can be seen is enough to end without a warning, even if others were found
        // missing before it.
        if (object->hasGeometry() && view.mayShow(*object))
            return;
        missing.push_back(getNameOfOriginal(*object));
    }
    if (!missing.empty())
        warn(UserMsg("%1 shows none of its plots: these results hold nothing of '%2'.")
                 .arg(view.getName())
                 .arg(StringUtilities::vectorToString(missing, "', '")));
}

void warnIfEmpty(const ViewZAQObject& view) {
    const std::string validCase = view.getValue("Valid Case");
    const Names cases = getCasesOfView(validCase);
    Names gone;
    // The names of compared cases are never counted as gone here, as they don't stand for a loaded
    // case of that name.
    std::ranges::copy_if(cases, std::back_inserter(gone), [&](const std::string& name) {
        return !isComparisonCaseName(validCase) && !CaseObjects::findCase(name);
    });
    if (isDifferenceCaseName(validCase) && !isComparisonModeActive())
        Shortfalls::report(
            {UserMsg("%1 is empty: it shows a difference, and no cases are compared.").arg(view.getName()),
             errorType::warning});
    else if (!gone.empty() && gone.size() == cases.size())
        Shortfalls::report(
            {UserMsg("%1 is empty: '%2' is not loaded.").arg(view.getName()).arg(validCase), errorType::warning});
    else {
        if (!gone.empty())
            warn(UserMsg("%1 lacks '%2', which is not loaded.")
                     .arg(view.getName())
                     .arg(StringUtilities::vectorToString(gone, "', '")));
        warnOfMissingContents(view);
    }
}

void printFigure(const DataConversionInfo& info, const ViewFigureInfo& figure) {
    const ZAQObject& view = *info.referenceObject();
    // The view is maximized in a layout without splits, so the picture holds it alone whatever the
    // viewports showed before.
    ZAQBuilder text("/VIEWPORT MANAGER");
    text.addParam("Viewport 1 View", view.getName());
    text.addParam("Maximized Viewport", "-1");
    text.addParam("Viewport Layout", "No Split");
    {
        const Scheduler::Catching catching; // what can't be drawn is missing in the figure, and told of
        ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateNormal);
    }
    // Declared outside of the condition so that the fitted view lasts through both prints below,
    // the image and the viewer file.
    std::optional<FittedView> fitted;
    if (info.fitView())
        fitted.emplace(1);
    const auto print = [&](const std::string& format) {
        ViewerInterface::instance()->print({.name = info.fullResourcePath() + "/" + figure.stem,
                                            .format = format,
                                            .width = figure.size.width,
                                            .height = figure.size.height});
    };
    print(StringUtilities::toUpperCase(figure.imageType));
    if (info.exportViewerFiles())
        print(info.getViewerFileFormat());
}

// A string of a script that stands in an address within an attribute: nothing in it means anything to any of them.
std::string scriptString(const std::string& text) {
    std::string result = "'";
    // Bytes beyond ASCII may be negative; they pass unchanged, so what reaches the division is
    // never negative and can index the digits. An apostrophe is 39, which is 2 * 16 + 7, and
    // becomes \x27.
    for (const char c : text)
        if (std::string_view("'\"\\%&<>#").find(c) != std::string_view::npos || (c >= 0 && c < ' '))
            result += {'\\', 'x', "0123456789abcdef"[c / 16], "0123456789abcdef"[c % 16]};
        else
            result += c;
    return result + "'";
}

std::string title(const ViewFigureInfo& figure) {
    return "<b>" + escapedHtml(figure.label) + ".</b>" +
           (figure.caption.empty() ? "" : "&nbsp;&nbsp;" + escapedHtml(figure.caption));
}

// The tag is left open on purpose: callers add further attributes or close it themselves.
std::string openImageTag(const DataConversionInfo& info, const ViewFigureInfo& figure) {
    return "<img src='" + info.resourceAddress(figure.fileName()) + "' alt='" +
           escapedHtml(figure.label + " - " + figure.imageFile()) + "'";
}

std::string pictureCell(const DataConversionInfo& info, const ViewFigureInfo& figure) {
    if (!info.exportViewerFiles())
        return "<TD class='FigurePicture'>" + openImageTag(info, figure) + "></TD>";
    const std::string baseName = figure.relativePath + figure.stem;
    // The order is that of the parameters of showViewer in the page's script, so neither can
    // change without the other.
    const Names arguments{scriptString(baseName),
                          std::to_string(figure.size.width),
                          std::to_string(figure.size.height),
                          scriptString(figure.imageType),
                          scriptString(figure.label + " - " + figure.imageFile()),
                          scriptString(figure.relativePath)};
    return "<TD class='FigurePicture' colspan='2'><div class='3DPic' id=\"" + escapedHtml(baseName) + "\">\n" +
           "  <a style=\"color:black;\" href=\"javascript:showViewer(" +
           StringUtilities::vectorToString(arguments, ", ") + " )\">\n" + openImageTag(info, figure) +
           " border=1 title=\"Click to view in 3D\">\n  </a>\n</div>\n</TD>";
}

std::string exportHTML(const DataConversionInfo& info, const ViewFigureInfo& figure) {
    return "<a id=" + figure.anchor + "></a>\n<TABLE class='FigureTable'>\n<TR><TD class='FigureTitle'>" +
           title(figure) + "</TD></TR>\n<TR>" + pictureCell(info, figure) + "</TR>\n</TABLE>\n";
}

// The preview has neither style classes nor a link to the viewer, even if viewer files are
// exported.
std::string exportPreview(const DataConversionInfo& info, const ViewFigureInfo& figure) {
    return "<a id=" + figure.anchor + "></a>\n<TABLE>\n<TR><TD align='left'>" + title(figure) +
           "</TD></TR>\n<TR><TD align='left'>" + openImageTag(info, figure) + "></TD></TR>\n</TABLE><br>\n";
}

std::string exportXML(const ViewFigureInfo& figure) {
    return "<image name=\"" + escapedHtml(figure.caption) + "\" src=\"" + escapedHtml(figure.imageFile()) +
           "\" anchorId=\"" + escapedHtml(figure.anchor) + "\"/>\n";
}

} // namespace

void ViewConverter::convert(DataConversionInfo& info) {
    info.setHasFigure();
    // A copy that can be changed, since XML extends the anchor below.
    ViewFigureInfo figure = describeNextFigure(info);
    printFigure(info, figure);
    warnIfEmpty(dynamic_cast<const ViewZAQObject&>(*info.referenceObject()));
    switch (info.getFormat()) {
    case DataConversionInfo::text:
        info.setResults(UserMsg("Figure %1 - %2\n").arg(figure.number).arg(figure.imageFile()));
        // Plain text has nothing to jump to, so its entry gets no anchor, and no caption either.
        return info.setTOCItem(-1, figure.label, "", "");
    case DataConversionInfo::xml:
        // The anchor is extended before it is written, so that the image and the entry in the
        // table of contents, which is set after the switch, carry the same one.
        figure.anchor += "_" + info.activeCaseName();
        info.setResults(exportXML(figure));
        break;
    case DataConversionInfo::htmlPreview:
        info.setResults(exportPreview(info, figure));
        break;
    default:
        info.setResults(exportHTML(info, figure));
    }
    info.setTOCItem(-1, figure.label, figure.anchor, figure.caption);
}

} // namespace yol
