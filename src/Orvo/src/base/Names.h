#pragma once

#include <map>
#include <QStringList>

// The words that several areas of the GUI share. Those that one area alone reads stand in that area.

// Folders of the outline. The names are keys; they are translated when they are shown.
namespace folders {
inline const QString userLocations = "User Locations and Plots";
inline const QString meshRegions = "Mesh Regions";
inline const QString periodicRegions = "Periodic Regions";
inline const QString interBlockRegions = "Inter-Block Regions";
inline const QString caseLocations = "Case Locations";
inline const QString report = "Report";
inline const QString displayProperties = "Display Properties and Defaults";
inline const QString colourMaps = "Colour Maps";
inline const QString custom = "Custom";
inline const QString system = "System";
inline const QString cases = "Cases";
inline const QString expressions = "Expressions";
inline const QString localObjectsPrefix = "Local Objects for "; // the name of a case follows
} // namespace folders

namespace paths {
inline const QString dataReader = "/DATA READER";
inline const QString casePrefix = dataReader + "/CASE:";
inline const QString viewportManager = "/VIEWPORT MANAGER";
inline const QString expressions = "/LIBRARY/WYL/EXPRESSIONS";
inline const QString report = "/REPORT";
inline const QString reportProperties = report + "/REPORT PROPERTIES";
inline const QString reportPublish = report + "/PUBLISH";
} // namespace paths

inline const QString caseNamePrefix = "Case ";

// What the Insert menus offer, in their order.
namespace insertEntries {
inline const QStringList locations = {"Point",
                                      "Point Cloud",
                                      "Line",
                                      "Plane",
                                      "Volume",
                                      "Isosurface",
                                      "Iso Clip",
                                      "Vortex Core Region",
                                      "Surface of Revolution",
                                      "Polyline",
                                      "User Surface",
                                      "Surface Group"};
inline const QStringList plots = {"Vector", "Contour", "Streamline", "Particle Track", "Volume Rendering"};
inline const QStringList others = {"Text", "Coordinate Frame", "Legend", "Instance Transform", "Clip Plane"};
inline const QStringList colourMaps = {"Color Map"};
inline const QStringList reportItems = {"Table", "Chart", "Comment", "Figure"};
} // namespace insertEntries

// The types of the report's option objects, each with how the names of its tables begin.
inline const std::map<QString, QStringList> reportTablesByOptions = {
    {"FILE INFORMATION OPTIONS", {"File Information Table"}},
    {"MESH STATISTICS OPTIONS", {"Mesh Information Table", "Mesh Statistics Table"}},
    {"PHYSICS SUMMARY OPTIONS", {"Domain Physics Table", "Boundary Physics Table"}},
    {"SOLUTION SUMMARY OPTIONS", {"Boundary Flow Table", "Force And Torque Table"}}};

// No expression or object may be called so.
inline const QStringList reservedNames = {"Time", "Accumulated Time Step", "atstep", "Sequence Step", "t", "sstep",
                                          "p"};

// Kinds of results files, imports and exports.
namespace fileKinds {
inline const QString trov = "TROV5";
inline const QString drelin = "DRELIN";
inline const QString cgns = "CGNS";
inline const QString voryn = "VORYN";
inline const QString drelinParticleTracks = "DrelinPT";
inline const QString vorynSurface = "VorynSurface";
} // namespace fileKinds

// How a file of several configurations is loaded; the name is that of a parameter of the reader and of a preference.
namespace multiConfiguration {
inline const QString option = "Multi Configuration File Load Option";
inline const QString lastCase = "Last Case";
inline const QString singleCase = "Single Case";
inline const QString separateCases = "Separate Cases";
} // namespace multiConfiguration
