/*
 * Points the default legend of a view at a plot that is coloured by a variable, and adds that
 * legend to the visibility list of the view. The action settles the view first, then the plot: the
 * named one, or else the last coloured one in that list. Both changes go into one command text
 * that is processed in a single call. Unknown views and plots throw, while a missing legend object
 * or a plot without a colour variable ends the action silently.
 */
#include "yol/GeometricZAQ/AutoLegendExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

std::string getShownView() {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    const ViewZAQObject* view = manager ? manager->getViewObjectInViewport(1) : nullptr;
    return view ? view->getPath() : std::string();
}

bool hasLegend(const std::string& path) {
    const auto* plot = dynamic_cast<const GeometricZAQObject*>(ZAQCoreAPI::instance()->getObjectByPath(path));
    return plot && plot->isA("has-variable-colour") && !plot->getColourVariableName().empty();
}

// Searches from the back: of two coloured plots A and B, listed in that order, it gives B. The
// result is empty when no entry is coloured.
std::string findLastColouredPlot(const ZAQObject& view) {
    const Names shown = StringUtilities::stringToVector(view.getValue("Object Visibility List"), ',');
    const auto last = std::find_if(shown.rbegin(), shown.rend(), hasLegend);
    return last == shown.rend() ? std::string() : *last;
}

void updateLegend(const std::string& viewName, const std::string& wantedPlot) {
    const ZAQObject* view = ZAQCoreAPI::instance()->getObjectByPath("/VIEW:" + viewName);
    if (!view)
        throw zaq::invalid(describeUnknownObject(viewName, "VIEW", UserMsg("There is no view '%1'.").arg(viewName)));
    const std::string legend = "/DEFAULT LEGEND:Default Legend " + view->getName();
    const GeometricZAQObject* named = GeometricZAQObject::find(wantedPlot, "has-variable-colour");
    const std::string plot = named ? named->getPath() : findLastColouredPlot(*view);
    if (!ZAQCoreAPI::instance()->hasObject(legend) || !hasLegend(plot))
        return;

    std::string shown = view->getValue("Object Visibility List");
    StringUtilities::addToList(shown, legend);
    ZAQBuilder text(legend);
    text.addParam("Legend Plot", plot);
    text.popAll();
    // The block of the legend is closed before this, so that the visibility list is set on the
    // view and not on the legend.
    text.pushRoot(view->getPath());
    text.addParam("Object Visibility List", shown);
    text.popAll();
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
}

} // namespace

void AutoLegendExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"plot", "view"});
    // Refused here because updateLegend takes a plot that it can't find for one that wasn't given,
    // and would quietly explain the last coloured one instead.
    if (options.has("plot") && !GeometricZAQObject::find(options.get("plot"), "has-variable-colour"))
        throw zaq::invalid(UserMsg("There is no object '%1' to make a legend for.").arg(options.get("plot")));
    const std::string view = options.get("view", getShownView()); // "View 1", "VIEW:View 1" or "/VIEW:View 1"
    // Without a colon find gives npos, and npos + 1 wraps round to 0, so "View 1" stays whole;
    // "/VIEW:View 1" has its colon at 5 and is cut from 6.
    if (!view.empty())
        updateLegend(StringUtilities::removeWhitespace(view.substr(view.find(':') + 1)), options.get("plot"));
}

} // namespace yol
