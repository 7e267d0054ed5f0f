#pragma once

#include <QStringList>

// The objects and views that the turbo workspace makes, for it and for the menus of the 3-D view.
namespace turbo {

inline const QString initialisationView = "/VIEW:Turbo Initialisation View";
inline const QString regionsView = "/VIEW:Turbo Regions View";
inline const QString bladeToBladeView = "/VIEW:Blade to Blade View";
inline const QString meridionalView = "/VIEW:Meridional View";

inline const QString bladeToBladeSurface = "/INTERNAL TURBO SURFACE:Blade to Blade Surface";
inline const QString bladeToBladeContour = "/INTERNAL CONTOUR:Blade to Blade Contour";
inline const QString bladeToBladeVector = "/INTERNAL VECTOR:Blade to Blade Vector";
inline const QString bladeToBladeStream = "/INTERNAL STREAMLINE:Blade to Blade Stream";
inline const QString bladeToBladeLegend = "/LEGEND:Blade to Blade Legend";

inline const QString meridionalSurface = "/INTERNAL TURBO SURFACE:Meridional Surface";
inline const QString meridionalContour = "/INTERNAL CONTOUR:Meridional Contour";
inline const QString meridionalVector = "/INTERNAL VECTOR:Meridional Vector";
inline const QString meridionalLegend = "/LEGEND:Meridional Legend";
inline const QString meridionalWireframe = "/INTERNAL SURFACE GROUP:Meridional Blade Wireframe";

// The plots by their names in the workspace.
inline const QString bladeToBlade = "Blade-to-Blade", meridional = "Meridional", regions = "3D View";

} // namespace turbo

QString getTurboPlotKind(const QString& path); // the plot that the object belongs to; empty for all others
bool isTurboViewName(const QString& name);
// The text that titles the meridional legend, whose plot has a variable with the long name of an average. Empty for
// other objects than that plot.
QString makeTurboLegendTitle(const QString& plotPath, const QString& title);
