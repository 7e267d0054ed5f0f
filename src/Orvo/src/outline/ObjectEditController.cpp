/*
 * Decides how an object chosen for editing is opened: in the editor below the tree, on a page of
 * the viewer, or both. editObject sorts by the type in the path and passes what remains to the
 * base class, while getObjectForEdit names the object whose editor stands in for a part. Results
 * go out as signals, which MainWorkspace stores until its next update.
 */
#include "Orvo/src/outline/ObjectEditController.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/editors/Editors.h"
#include "Orvo/src/outline/OutlineTypes.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

using namespace QStringUtils;

namespace {

bool isDrawn(const std::string& type) {
    return isOfCategory(yol::MakeQString(type), "viewer-viewable");
}

} // namespace

void ObjectEditController::editObject(const QString& path, bool isNew) {
    const QString type = getTypeFromPath(path);
    if (type == "VIEW") {
        // A view is made current even if it is a default one, for which the work ends here without
        // an editor.
        mainWindow().showPage("3D Viewer");
        ViewUtilities::setView(path);
        if (ViewUtilities::isADefaultView(getNameFromPath(path)))
            return;
    }
    if (type == "COMMENT" || type == "TABLE" || type == "INTERNAL TABLE") {
        // Unsettled edits in the open editor can stop the switch. An existing table skips this
        // step.
        if ((isNew || type == "COMMENT") && !settleEdits())
            return;
        mainWindow().run(isNew ? "newInViewerWorkspace" : "editInViewerWorkspace", path);
        if (isNew) { // that page makes the object
            // The object can't be edited before it exists, so the request waits for the update
            // that follows.
            Q_EMIT editOnNextUpdate(path);
            return;
        }
    }
    // An existing comment is edited on its own page, so the editor here is emptied. The selection
    // is still announced, to let the tree follow.
    if (type == "COMMENT") {
        clearObjectEditor();
        Q_EMIT objectSelectionChanged(path);
        return;
    }
    ObjectEditControllerBase::editObject(path, isNew);
    if (getEditor() && path == getActiveObject()) // after a part of it, such as a series, the whole again
        getEditor()->setSubObjSelected(path);
    // Asks about the active object and not path, since the two differ when a part is opened
    // through its owner.
    if (isDrawn(getTypeFromPath(getActiveObject()).toStdString()))
        mainWindow().showPage("3D Viewer");
}

QString ObjectEditController::getObjectForEdit(const QString& path) {
    const QString type = getTypeFromPath(path);
    // Parts have no editor of their own. The call repeats with what lies before the last component
    // until it reaches an object that is no such part.
    if (type == "CHART SERIES" || type == "CHART LINE" || type == "ISO CLIP LIMITER")
        return getObjectForEdit(splitRelativePathName(path).first);
    // A known report table is edited through the report's object for its options; an unknown one
    // keeps its own path.
    const ReportTable* table = type == "INTERNAL TABLE" ? findReportTable(getNameFromPath(path)) : nullptr;
    return table ? paths::report + "/" + table->optionsType : path;
}

ZAQObjectEditor* ObjectEditController::createEditor(const QString& type, const QString& name) {
    ZAQObjectEditor* editor = createObjectEditor(getContainer(), type, name);
    // A new object that can be drawn is made visible when first applied. Its selection waits for
    // the next update, when the tree can contain it.
    connect(editor, &ZAQObjectEditor::newObjectApplied, this, [this](const QString& path) {
        if (isDrawn(yol::ZAQPath(path.toStdString()).getType(0)))
            ViewUtilities::setObjectVisibility(path, true);
        Q_EMIT selectOnNextUpdate(path);
    });
    return editor;
}

void ObjectEditController::addAutoLegend(const QString& path) {
    // Types that aren't drawn get no legend, and nothing is sent for them.
    if (isDrawn(getTypeFromPath(path).toStdString()))
        engine().sendZAQWithoutUpdate(yol::QStringActionBuilder("autolegend")
                                          .addParam("plot", path)
                                          .addParam("view", ViewUtilities::getViewForCurrentViewport())
                                          .getZAQ());
}

void ObjectEditController::setInitialGuiStateForNewObject() {
    // Writes the stored settings into the editor's registered values, so an editor must be open
    // unless there are no settings, in which case nothing happens.
    for (const auto& [name, value] : settings_)
        getEditor()->setRegisteredValue(name, value);
}
