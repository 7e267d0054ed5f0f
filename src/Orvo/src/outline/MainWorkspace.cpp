/*
 * Sets up the outline page and keeps its tree and its object editor in step. A change of the
 * edited object is passed to the main window and selected in the tree. Requests for objects that
 * don't exist yet are stored as paths and carried out by updatePanels, once the tree has been
 * brought up to date.
 */
#include "Orvo/src/outline/MainWorkspace.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/outline/PostMainTreeModel.h"
#include "Orvo/src/outline/PostMenuSource.h"
#include "Orvo/src/outline/PostTreeHighlightLink.h"
#include "Orvo/src/outline/PostTreePresentation.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiTrees/EITreeAndLeafModel.h"
#include "yol/GuiTrees/TreeView.h"

MainWorkspace::MainWorkspace(QWidget* parent)
    : SelectorEditorWorkspace(parent, "Outline"), model_(new yol::PostMainTreeModel(new yol::EITreeAndLeafModel)),
      tree_(new TreeView(model_, yol::PostTreePresentation::instance(), this, "Outline Selector")) {
    yol::PostTreePresentation::addStateFormats(*tree_);
    tree_->setHelpId("Outline Selector");
    tree_->setExtendedSelect(true);
    tree_->setDefaultAction(actions_.edit());
    tree_->setDeleteAction(actions_.remove());
    tree_->setShowHideActions(actions_.setVisibility(true, false), actions_.setVisibility(false, false));
    tree_->setMoveUpAction(actions_.moveReportItems(true));
    tree_->setMoveDownAction(actions_.moveReportItems(false));
    tree_->setTreeMenuSource(std::make_unique<yol::PostMenuSource>(actions_));
    connect(tree_, &TreeView::aboutToRun, this, [] { mainWindow().offer("sendPendingComment"); });
    new yol::PostTreeHighlightLink(*tree_);
    addPanel(tree_);

    auto* editors = new QWidget;
    addToLayout(editors);
    setCharHeights(24, 30);
    controller_.init(editors);
    connect(&controller_, &ObjectEditController::editOnNextUpdate, this, &MainWorkspace::editOnNextUpdate);
    connect(&controller_, &ObjectEditController::selectOnNextUpdate, this, &MainWorkspace::selectOnNextUpdate);
    connect(&controller_, &ObjectEditController::objectSelectionChanged, this, [this](const QString& path) {
        mainWindow().offer("editedObjectChanged", path);
        mainWindow().offer("setCurrentlyEditedObject", path);
        if (!pendingSelection_.isEmpty()) // that of one which was applied before it gave way
            pendingSelection_ = path;
        tree_->selectObject(path.toStdString());
    });
}

// The settings are cleared as soon as newObject returns, so they reach only an object whose editor
// is set up during that call.
void MainWorkspace::newObjectWithSettings(const QString& type, const ParamMap& settings) {
    controller_.setSettingsForNewObjects(settings);
    mainWindow().newObject(type);
    controller_.setSettingsForNewObjects({});
}

void MainWorkspace::closeEditorOf(const QString& path) {
    // The added slashes make whole components match: closing "/PLANE:A" covers that object and
    // "/PLANE:A/x", but not "/PLANE:AB".
    if ((controller_.getActiveObject() + "/").startsWith(path + "/"))
        controller_.clearObjectEditor();
}

void MainWorkspace::setCurrentView(const QString& view) {
    // The tree is refreshed only if the model reports a change.
    if (model_->setCurrentView(view))
        tree_->updateZAQ();
}

void MainWorkspace::updatePanels() {
    // Comes before the base class's update, so that the tree is refreshed for the view of the
    // current viewport.
    model_->setCurrentView(ViewUtilities::getViewNameForCurrentViewport());
    SelectorEditorWorkspace::updatePanels();
    controller_.updatePanel();
    // The path is taken out before it is used, so a request made while the editor opens is kept
    // for the next update instead of being wiped.
    if (const QString path = std::exchange(pendingEdit_, {}); !path.isEmpty())
        editExistingObject(path);
    // Read after the edit, because opening an object can announce a new selection, which replaces
    // a pending one.
    if (const QString path = std::exchange(pendingSelection_, {}); !path.isEmpty())
        tree_->selectObject(path.toStdString());
}
