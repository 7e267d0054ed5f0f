/*
 * Answers the outline's questions about object types: which are folders, which can be shown, carry
 * plots, be deleted or be copied, and which options a table of the report belongs to. Fixed lists
 * settle some answers; others come from the engine's categories, which are fetched on demand and
 * remembered. Some tests build on others, so a change to the deletable types, for example, also
 * changes what can be duplicated.
 */
#include "Orvo/src/outline/OutlineTypes.h"

#include "Orvo/src/base/Names.h"
#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiProxy/EngineInterface.h"

// clang-format off
const QStringList userObjectTypes = {
    "CLIP PLANE", "CONTOUR", "VOLUME RENDERING", "COORDINATE FRAME", "DEFAULT INSTANCE TRANSFORM", "DEFAULT LEGEND",
    "INSTANCE TRANSFORM", "ISO CLIP", "ISOSURFACE", "LEGEND", "LINE", "PARTICLE TRACK", "PLANE", "POINT", "POINT CLOUD",
    "POLYLINE", "STREAMLINE", "SURFACE GROUP", "SURFACE OF REVOLUTION", "TEXT", "TURBO LINE", "TURBO SURFACE",
    "USER SURFACE", "VECTOR", "VOLUME", "VORTEX CORE REGION", "WIREFRAME"};
// clang-format on

const QStringList reportOptionTypes = {"FILE INFORMATION OPTIONS", "MESH STATISTICS OPTIONS", "PHYSICS SUMMARY OPTIONS",
                                       "SOLUTION SUMMARY OPTIONS"};

// Has to stand below reportOptionTypes: the lists in one file are initialised in the order of
// their definitions, and this one copies the other.
const QStringList reportItemTypes = QStringList{"COMMENT", "CHART", "TABLE", "VIEW", "TITLE PAGE"} + reportOptionTypes;

// The model converts ranges of nodes, so the single node is wrapped in a vector. front() relies on
// an object coming back for it.
yol::ZAQPath toEnginePath(const yol::ZAQPath& node, yol::TreeAndLeafReadModel& model) {
    const std::vector<yol::ZAQPath> nodes = {node};
    std::vector<yol::ZAQPath> objects;
    model.intToExtObjectPaths(nodes.begin(), nodes.end(), objects);
    return objects.front();
}

bool isFolderType(const QString& type) {
    static const QStringList names = {"Cases",
                                      "Mesh Regions",
                                      "Periodic Regions",
                                      "Inter-Block Regions",
                                      "Colour Maps",
                                      "Case Locations",
                                      "Custom",
                                      "User Locations and Plots",
                                      "System",
                                      "Expressions",
                                      "Display Properties and Defaults"};
    // The folder of a view's local objects is named by the prefix and the view's name, so it can't
    // stand in the fixed list.
    return names.contains(type) || type.startsWith(folders::localObjectsPrefix);
}

// The types don't change while the program runs.
bool isOfCategory(const QString& type, const QString& category) {
    static std::map<QString, QStringSet> known; // references stay valid while others are added
    QStringSet& types = known[category];
    if (types.empty()) // at first the engine may not be there
        types = engine().getTypesByCategory(category);
    return types.contains(type);
}

bool isShowableType(const QString& type) {
    return type == "CHART LINE" || type == "INTERNAL TABLE" || isOfCategory(type, "viewer-viewable");
}

bool isSurfaceType(const QString& type) {
    // These are turned down even if the engine counts them as surfaces.
    static const QStringList others = {"DIFFERENCE OBJECT", "COMPOSITE PERIODIC", "COMPOSITE INTER BLOCK"};
    return isOfCategory(type, "surface") && !others.contains(type);
}

bool isColourMapType(const QString& type) {
    return type == "COLOUR MAP" || type == "SYSTEM COLOUR MAP";
}

bool isDeletableType(const QString& type) {
    // Accepted whatever the engine's category says.
    static const QStringList always = {"VIEW", "COLOUR MAP", "CHART SERIES"};
    return always.contains(type) || isOfCategory(type, "deletable");
}

bool isDuplicableType(const QString& type) {
    return isColourMapType(type) || isDeletableType(type);
}

QIcon iconOfType(const QString& type) {
    return yol::getIcon(ConfigStoreBase::baseInstance()->getIconForType(type));
}

const ReportTable* findReportTable(const QString& name) {
    static constexpr ReportTable tables[] = {
        {"File Information Table", "File Information for %1", "FILE INFORMATION OPTIONS"},
        {"Mesh Information Table", "Mesh Information for %1", "MESH STATISTICS OPTIONS"},
        {"Mesh Statistics Table", "Mesh Statistics for %1", "MESH STATISTICS OPTIONS"},
        {"Domain Physics Table", "Domain Physics for %1", "PHYSICS SUMMARY OPTIONS"},
        {"Boundary Physics Table", "Boundary Physics for %1", "PHYSICS SUMMARY OPTIONS"},
        {"Boundary Flow Table", "Boundary Flow for %1", "SOLUTION SUMMARY OPTIONS"},
        {"Force And Torque Table", "Forces and Torques for %1", "SOLUTION SUMMARY OPTIONS"},
    };
    // The name of the case follows the prefix, so just the beginning is compared: "Boundary Flow
    // Table" with a case behind it finds the entry for SOLUTION SUMMARY OPTIONS. No prefix begins
    // another, so the order of the entries is free. The array is static, which keeps the returned
    // pointer valid; callers must expect null for other names.
    const auto table = std::ranges::find_if(tables, [&](const ReportTable& t) { return name.startsWith(t.prefix); });
    return table == std::end(tables) ? nullptr : table;
}
