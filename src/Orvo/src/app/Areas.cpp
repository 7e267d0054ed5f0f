#include "Orvo/src/app/Areas.h"

#include "Orvo/src/animation/AnimationArea.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/charts/ChartsArea.h"
#include "Orvo/src/files/FilesArea.h"
#include "Orvo/src/options/OptionsArea.h"
#include "Orvo/src/outline/OutlineArea.h"
#include "Orvo/src/reports/ReportsArea.h"
#include "Orvo/src/turbo/TurboArea.h"
#include "Orvo/src/viewer/ViewerArea.h"

// A later one may replace a command of an earlier one.
void plugInAreas(AppWindow& window) {
    plugInNewObjects(window);
    plugInCommandEditor(window);
    plugInPictures(window);
    plugInOptions(window);
    plugInVariables(window);
    plugInReportTemplates(window);
    plugInAnimationFiles(window);
    plugInHelp(window);

    plugInAnimation(window);
    plugInCharts(window);
    plugInFiles(window);
    plugInViewer(window);
    plugInOutline(window);
    plugInReports(window); // after the outline, which makes the insertion menus
    plugInTurbo(window);
    plugInOptionPages(window);
}
