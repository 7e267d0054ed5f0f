/*
 * Makes a new view out of the one that a viewport shows. The request is checked first, then the
 * source view is copied under the new name, and with copy=true FigureObjects gathers copies of
 * what was shown and of what the view itself uses. References are redirected after the last copy
 * has been added, since an earlier pass could not know the later names. The closing text gives the
 * new view its lists and marks it as a figure.
 */
#include "Corvane/src/views/ViewportViewExecutor.h"

#include "Corvane/src/views/FigureObjects.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

const ViewZAQObject& findSource(const std::string& viewport) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    int number = 0;
    // The text must be a number from 1 to 4 before the manager is asked, so "abc", "0" and "5" end
    // in the same error as a viewport without a view.
    const ViewZAQObject* view = manager && StringUtilities::toNumber(viewport, number) && number >= 1 && number <= 4
                                    ? manager->getViewObjectInViewport(number)
                                    : nullptr;
    if (!view)
        throw zaq::invalid(UserMsg("Viewport '%1' shows no view.").arg(viewport));
    return *view;
}

} // namespace

void ViewportViewExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"view", "viewport", "copy"});
    const std::string figure = StringUtilities::pathBaseName(options.get("view"));
    const ViewZAQObject& source = findSource(options.get("viewport", "1"));
    if (figure.empty() || figure == source.getName())
        throw zaq::invalid(UserMsg("'%1' is no name for a new view.").arg(options.get("view")));
    const SeenCameras cameras; // the figure begins with them
    const std::string shown = source.getValue("Object Visibility List");
    const std::string legend = "/DEFAULT LEGEND:Default Legend " + source.getName();
    copyWithoutCalculation(source, "/VIEW:" + figure);

    FigureObjects objects(figure);
    if (options.getBool("copy")) {
        for (const std::string& path : StringUtilities::stringToVector(shown, ','))
            if (const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path))
                objects.addShown(*object);
        objects.addSourcesOf(source);
    }
    // Taken before the legend is copied, so the legend's copy does not appear in Local Object
    // List.
    const Names own = objects.getPaths();
    if (const ZAQObject* original = ObjectDB::instance()->getObjectByPath(legend)) {
        objects.addCopy(*original, "Default Legend " + figure);
        ZAQCoreAPI::instance()->processZAQ(
            "DEFAULT LEGEND:Default Legend " + figure + "\n  Related Object = " + figure + "\nEND\n", zaqUpdateLater);
    }
    objects.redirectCopies();
    objects.redirect("/VIEW:" + figure);

    ZAQBuilder text("/VIEW:" + figure);
    // With copies, "/CONTOUR:Contour 1, /DEFAULT LEGEND:Default Legend View 1" becomes
    // "/CONTOUR:Contour 1 Figure 1, /DEFAULT LEGEND:Default Legend Figure 1".
    text.addParam("Object Visibility List", objects.redirectShown(shown));
    text.addParam("Local Object List", StringUtilities::vectorToString(own, ", "));
    text.addParam("Is A Figure", "true");
    text.addParam("Waiting For Case", ""); // it keeps what is seen now
    text.popAll();
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
}

} // namespace yol
