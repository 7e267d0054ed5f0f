/*
 * Tells which turbo plot or view a path or name belongs to, and builds the command text for the
 * title of the meridional legend.
 */
#include "Orvo/src/base/TurboPlots.h"

#include "yol/GuiProxy/EngineInterface.h"

using namespace turbo;

QString getTurboPlotKind(const QString& path) {
    // Whole paths are compared. The meridional wireframe is in neither list and so gives an empty
    // kind.
    if (QStringList{bladeToBladeSurface, bladeToBladeContour, bladeToBladeVector, bladeToBladeStream,
                    bladeToBladeLegend}
            .contains(path))
        return bladeToBlade;
    if (QStringList{meridionalSurface, meridionalContour, meridionalVector, meridionalLegend}.contains(path))
        return meridional;
    return {};
}

bool isTurboViewName(const QString& name) {
    return QStringList{initialisationView, regionsView, bladeToBladeView, meridionalView}.contains("/VIEW:" + name);
}

QString makeTurboLegendTitle(const QString& plotPath, const QString& title) {
    // The legend names its plot without the type, so the path is cut to its name before the two
    // are compared.
    if (title.isEmpty() ||
        engine().getObjectParamValueByPath(meridionalLegend, "Legend Plot") != QStringUtils::getNameFromPath(plotPath))
        return {};
    return EngineInterface::makeZAQ(
        {{meridionalLegend, {{"Legend Title Mode", "User Specified"}, {"Legend Title", title}}}});
}
