/*
 * Builds the actions that the outline offers for its selected nodes. An action holds a function to
 * run on the selection and, in many cases, a test that decides whether it applies; allAre and
 * oneIs make such tests from tests of a type. Running an action usually turns tree nodes into
 * engine paths through objectsOf, then hands them to the workspace or the main window, or sends
 * parameters, deletions and action text to the engine. Actions that capture `this` look up the
 * workspace when they run, so the OutlineActions object has to outlive them.
 */
#include "Orvo/src/outline/OutlineActions.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/PostNameValidator.h"
#include "Orvo/src/expressions/ExpressionLibrary.h"
#include "Orvo/src/files/DomainListEditor.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "Orvo/src/outline/MainWorkspace.h"
#include "Orvo/src/outline/OutlineTypes.h"
#include "Orvo/src/outline/PostMainTreeModel.h"
#include "Orvo/src/widgets/ColourMaps.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NameTypeDialog.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/Utilities/NameParseUtilities.h"

using namespace QStringUtils;
using yol::QStringActionBuilder;
using yol::Selection;
using yol::ZAQPath;
using Action = OutlineActions::Action;

namespace {

using Test = std::function<bool(const Selection&)>;
using TypeTest = std::function<bool(const QString& type)>;

// An empty selection has to fail here: all_of alone would be true for it, and the action would
// apply with nothing to work on.
Test allAre(TypeTest test) {
    return [test](const Selection& nodes) { return !nodes.empty() && std::ranges::all_of(nodes, test, lastType); };
}

// Actions that take nodes.front() rely on this test, since it passes only for a selection of
// exactly one node.
Test oneIs(TypeTest test) {
    return [test](const Selection& nodes) { return nodes.size() == 1 && test(lastType(nodes.front())); };
}

TypeTest oneOf(const QStringList& types) {
    return [types](const QString& type) { return types.contains(type); };
}

// The node "Report" counts as an object: it is not among the folder types and stands for /REPORT.
bool isObject(const QString& type) {
    return !isFolderType(type);
}

// --- Duplicating

// As for a new object. Parts of one may be called like those of another.
struct FreeNames : yol::PostNameValidator {
    // A path of one part must satisfy the rules for new objects and must not be a name reserved by
    // the expressions. A longer path, such as a series in a chart, just has to be unused.
    bool isValidName(const ZAQPath& path) const override {
        return path.size() > 1 ? !engine().doesObjectExist(pathText(path))
                               : PostNameValidator::isValidName(path) && !ExpressionLibrary::isReserved(lastName(path));
    }
};

// What follows the original's path is kept: when /CHART:A is copied to /CHART:B, /CHART:A/CHART
// SERIES:S becomes /CHART:B/CHART SERIES:S, and /CHART:A itself becomes /CHART:B.
ParamCollection copyOf(const QString& original, const QString& copy) {
    ParamCollection objects;
    for (const auto& [path, parameters] : engine().getParameters(original, EngineInterface::storedUnits, true))
        objects[copy + path.mid(original.size())] = parameters;
    if (getTypeFromPath(copy) == "CHART SERIES")
        objects[copy]["Series Name"] = getNameFromPath(copy);
    // The value "System", taken over from a system map, would keep the copy out of the folder
    // "Custom". With "State", isLastingColourMap is false for the copy, so deleting it needs no
    // confirmation.
    if (getTypeFromPath(copy) == "COLOUR MAP")
        objects[copy]["Colour Map Storage Type"] = "State";
    return objects;
}

// The path of the copy; empty when there is none.
QString duplicateObject(const QString& original) {
    const QString name = getNameFromPath(original);
    ZAQPath copy(original.toStdString());
    // The type changes before a free name is sought, so that the name is compared with the maps
    // among which the copy will stand.
    if (isColourMapType(lastType(copy)))
        copy.setType("COLOUR MAP");
    const FreeNames freeNames;
    copy = yol::NameParseUtilities::createRelatedObjectName(copy, freeNames);
    const auto chosen = NameTypeDialog::getNameType(
        nullptr, {.title = QUserMsg("Duplicate %1").arg(name), .name = lastName(copy), .types = {lastType(copy)}});
    if (!chosen)
        return {};
    copy.setName(chosen->name.toStdString());
    // The user may have replaced the suggested name by one that is taken, so the final path is
    // checked again.
    if (!freeNames.isValidName(copy)) {
        const std::string parent = copy.size() > 1 ? copy.getParentPath() : "/";
        MessageHandler::displayMessage(
            QUserMsg("Object with name \"%1\" already exists in %2").arg(chosen->name).arg(parent),
            QMessageBox::Warning, QUserMsg("Already exists"));
        return {};
    }
    const bool isDrawn = isOfCategory(lastType(copy), "viewer-viewable");
    engine().setParameters(copyOf(original, pathText(copy)), {},
                           isDrawn ? ViewUtilities::getSetObjectVisibilityZAQ(pathText(copy), true) : "");
    return pathText(copy);
}

// --- Deleting

bool isLastingColourMap(const QString& path) {
    return getTypeFromPath(path) == "COLOUR MAP" &&
           engine().getObjectParamValueByPath(path, "Colour Map Storage Type") != "State";
}

// --- Cases

void replaceResultsOf(const QString& caseName) {
    const QString file = FileSelectionDialog(&mainWindow())
                             .getFileName("Replace Results", QFileInfo(caseResultsFile(caseName)).absolutePath());
    if (file.isEmpty())
        return;
    const std::optional<QString> domains = DomainListEditor::ask(&mainWindow(), file, engine().getResFileType(file));
    if (!domains)
        return;
    QStringActionBuilder load("load");
    load.addParam("filename", file).addParam("case", caseName);
    // With several cases loaded the file is appended to them; otherwise a forced reload is asked
    // for.
    hasMultipleCases() ? load.addParam("multifile", "append") : load.addParam("force_reload", "true");
    if (const QString action = load.getZAQ(); !action.isEmpty())
        engine().sendZAQ(*domains + action);
}

} // namespace

QStringList OutlineActions::objectsOf(const Selection& nodes) const {
    QStringList objects;
    for (const ZAQPath& node : nodes)
        objects << pathText(workspace_.model().intToExtObjectPath(node));
    objects.removeAll(yol::PostMainTreeModel::noObject);
    objects.removeDuplicates(); // a boundary stands under each of its domains
    return objects;
}

Action OutlineActions::command(const QString& name) {
    return {[name](const Selection&) { mainWindow().run(name); }};
}

// --- Objects

Action OutlineActions::edit() const {
    return {[this](const Selection& nodes) {
                for (const QString& object : objectsOf(nodes))
                    workspace_.editExistingObject(object);
            },
            oneIs(isObject)};
}

Action OutlineActions::editAsText() const {
    return {[this](const Selection& nodes) { mainWindow().editObjectZAQ(objectsOf(nodes).join(',')); },
            allAre(isObject)};
}

Action OutlineActions::duplicate() const {
    return {[this](const Selection& nodes) {
                for (const QString& object : objectsOf(nodes))
                    if (getTypeFromPath(object) == "VIEW")
                        mainWindow().run("duplicateView", getNameFromPath(object));
                    else
                        workspace_.selectOnNextUpdate(duplicateObject(object));
            },
            oneIs(isDuplicableType)};
}

Action OutlineActions::remove() const {
    return {[this](const Selection& nodes) { remove(objectsOf(nodes)); }, allAre(isDeletableType)};
}

// Asks first, then closes the editors, and only then deletes their objects. A refusal cancels the
// whole deletion, including that of selected objects which are no colour maps.
void OutlineActions::remove(const QStringList& objects) const {
    QStringList lastingMaps;
    for (const QString& object : objects)
        if (isLastingColourMap(object))
            lastingMaps << getNameFromPath(object);
    if (!lastingMaps.isEmpty() && !confirmColourMapDeletion(lastingMaps.first()))
        return;
    const bool losesDefaultMap = objects.contains(typeNameToPath("COLOUR MAP", engine().getDefaultColourMapName()));
    QStringList deleted;
    for (const QString& object : objects) {
        const QString type = getTypeFromPath(object);
        // An object below another selected one is not listed itself: of /CHART:A and
        // /CHART:A/CHART SERIES:S only /CHART:A is. The slash keeps /CHART:AB from passing for a
        // part of /CHART:A.
        const auto contains = [&](const QString& other) { return object.startsWith(other + "/"); };
        if (type == "VIEW") // which asks about the figure's own objects
            mainWindow().run("deleteView", getNameFromPath(object));
        else if (std::ranges::none_of(objects, contains))
            deleted << object;
        if (type == "COMMENT" || type == "CHART" || type == "TABLE")
            mainWindow().offer("closeInViewerWorkspace", object);
    }
    for (const QString& object : deleted)
        workspace_.closeEditorOf(object);
    engine().setParameters({}, deleted);
    if (losesDefaultMap)
        makeDefaultColourMap(preferences().getPrefValue("Default Colour Map", true));
    if (!lastingMaps.isEmpty())
        saveUserColourMaps(lastingMaps);
}

// --- Cases

Action OutlineActions::replaceResults() const {
    return {[](const Selection& nodes) { replaceResultsOf(lastName(nodes.front())); }, oneIs(oneOf({"CASE"}))};
}

Action OutlineActions::unloadCase() const {
    return {[](const Selection& nodes) {
                engine().sendZAQ(QStringActionBuilder("unload").addParam("case", lastName(nodes.front())).getZAQ());
            },
            oneIs(oneOf({"CASE"}))};
}

// --- Visibility

Action OutlineActions::setVisibility(bool isVisible, bool onlyChanges) const {
    // Compares the present visibility with the wanted one. If one of three selected nodes is
    // hidden, "show" would change it and the action applies; if all three are shown, it does not.
    const auto wouldChange = [this, isVisible](const ZAQPath& node) {
        yol::PostMainTreeModel& model = workspace_.model();
        return model.hasParameter(node, "Visibility") &&
               isTrue(yol::MakeQString(model.getParameterValue(node, "Visibility"))) != isVisible;
    };
    return {[this, isVisible](const Selection& nodes) { show(nodes, isVisible); },
            [=](const Selection& nodes) { return !onlyChanges || std::ranges::any_of(nodes, wouldChange); }};
}

// Sorts the nodes by where their visibility is kept: in a parameter of the object, in the report,
// or in the view. Nodes that fit none of these are passed over. Parameters and report actions go
// out together in the last call.
void OutlineActions::show(const Selection& nodes, bool isVisible) const {
    yol::PostMainTreeModel& model = workspace_.model();
    ParamCollection switched;
    QStringList drawn, reported;
    for (const ZAQPath& node : nodes) {
        // The order of the tests matters: an INTERNAL TABLE below the report's options is showable
        // by its type as well, but has to be switched as a report item.
        const QString object = pathText(model.intToExtObjectPath(node)), type = getTypeFromPath(object);
        if (type == "CHART LINE")
            switched[object]["Chart Line Visibility"] = stringFromBool(isVisible);
        else if (type == "CASE COMPARISON")
            switched[object]["Mode Is Active"] = stringFromBool(isVisible);
        else if (model.isReportEntry(node))
            reported << object;
        else if (isShowableType(type))
            drawn << object;
    }
    if (!drawn.isEmpty())
        ViewUtilities::setObjectsVisible(drawn, isVisible);
    QString actions;
    for (const QString& item : reported)
        actions += QStringActionBuilder("report").addParam(isVisible ? "showItem" : "hideItem", item).getZAQ();
    engine().setParameters(switched, {}, actions);
}

Action OutlineActions::hideAll() const {
    return {[](const Selection&) {
        // Concerns the view of the current viewport, whatever is selected. The legend and the
        // wireframe leave the list first, so their visibility stays as it is.
        QStringList shown = qStringToQStringList(engine().getObjectParamValueByPath(
            ViewUtilities::getViewPathForCurrentViewport(), "Object Visibility List"));
        shown.removeAll(defaultLegendPath(ViewUtilities::getViewNameForCurrentViewport()));
        shown.removeAll("/WIREFRAME:Wireframe");
        if (!shown.isEmpty())
            ViewUtilities::setObjectsVisible(shown, false);
    }};
}

// --- The report

Action OutlineActions::addAllToReport() const {
    // Items are left out of the report in two ways, and both are undone: the list of excluded
    // items is emptied, and the options objects, which have a flag of their own, get it set.
    return {[](const Selection&) {
        ParamCollection report = {{paths::report, {{"Excluded Report Items", ""}}}};
        for (const QString& options : reportOptionTypes)
            report[paths::report + "/" + options]["Include In Report"] = "true";
        engine().setParameters(report);
    }};
}

QStringList moveItems(QStringList items, const QStringList& selected, bool up) {
    if (!up)
        std::ranges::reverse(items);
    // With A,B,C,D and B,C selected, i = 0 gives B,A,C,D and i = 1 gives B,C,A,D, so A sinks below
    // the whole run. A run at the top has no unselected item above it and stays. Moving down does
    // the same on the reversed list and ends with A,D,B,C.
    for (qsizetype i = 0; i + 1 < items.size(); ++i)
        if (!selected.contains(items[i]) && selected.contains(items[i + 1]))
            items.swapItemsAt(i, i + 1);
    if (!up)
        std::ranges::reverse(items);
    return items;
}

Action OutlineActions::moveReportItems(bool up) const {
    return {[this, up](const Selection& nodes) {
                // The report's order is this parameter, a comma-separated list of paths; the tree
                // lists the items in the same order.
                const QStringList items =
                    qStringToQStringList(engine().getObjectParamValueByPath(paths::report, "Report Items"));
                engine().setParameters(
                    {{paths::report, {{"Report Items", moveItems(items, objectsOf(nodes), up).join(',')}}}});
            },
            allAre(oneOf(reportItemTypes))};
}

Action OutlineActions::showChartInWindow() const {
    return {[this](const Selection& nodes) {
        for (const QString& object : objectsOf(nodes))
            if (getTypeFromPath(object).contains("CHART"))
                mainWindow().run("showChartInViewer", object);
    }};
}

Action OutlineActions::setDefaultColourMap() const {
    return {[](const Selection& nodes) { makeDefaultColourMap(lastName(nodes.front())); }, oneIs(isColourMapType)};
}

// --- New objects

Action OutlineActions::newObject(const QString& type) const {
    return {[type](const Selection&) { mainWindow().newObject(type); }};
}

Action OutlineActions::newObjectOnLocations(const QString& type, bool needsSurfaces) const {
    return {[this, type](const Selection& nodes) {
                workspace_.newObjectWithSettings(type, {{"Location List", objectsOf(nodes).join(',')}});
            },
            needsSurfaces ? allAre(isSurfaceType) : allAre(isObject)};
}

Action OutlineActions::newLegend() const {
    // value(0) gives an empty path, instead of reading past the end, when the node stands for no
    // engine object.
    return {[this](const Selection& nodes) {
                workspace_.newObjectWithSettings("LEGEND", {{"Legend Plot", objectsOf(nodes).value(0)}});
            },
            oneIs(isObject)};
}
