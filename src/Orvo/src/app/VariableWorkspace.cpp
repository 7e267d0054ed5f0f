// The page "Variables": their tree above the editor of one of them.

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "Orvo/src/outline/ObjectEditController.h"
#include "Orvo/src/widgets/VariableSelector.h"
#include "yol/GuiApplication/Workspaces.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace {

// The tree and the editor know nothing of each other: the tree's signals drive the controller, and
// updatePanels() brings the controller's object back into the tree.
class VariableWorkspace : public SelectorEditorWorkspace {
  public:
    VariableWorkspace()
        : SelectorEditorWorkspace(nullptr, "Variable"),
          selector_(new VariableSelector(this, "Variable Selector", true)) {
        addPanel(selector_);
        auto* editors = new QWidget;
        addToLayout(editors);
        setCharHeights(30, 25);
        controller.init(editors);
        connect(selector_, &VariableSelector::objectSelected, &controller, &ObjectEditController::editExistingObject);
        connect(selector_, &VariableSelector::newObjectRequested, &controller, &ObjectEditController::editNewObject);
        // Without this the editor would go on showing a variable that has been deleted.
        connect(selector_, &VariableSelector::variableDeleted, &controller, &ObjectEditController::clearObjectEditor);
        connect(selector_, &VariableSelector::objectSelectedForZAQ, this, &ObjectWorkspace::objectSelectedForZAQ);
    }

    void updatePanels() override {
        SelectorEditorWorkspace::updatePanels();
        controller.updatePanel();
        // The object is asked for after the controller has been updated, so the tree follows what
        // the editor shows now. With no active object the selection is left as it is.
        if (!controller.getActiveObject().isEmpty())
            selector_->selectVariable(controller.getActiveObject());
    }

    ObjectEditController controller;

  private:
    VariableSelector* selector_;
};

} // namespace

// The commands keep a plain pointer to the page, which therefore has to live as long as they can
// be called.
void plugInVariables(AppWindow& window) {
    auto* page = new VariableWorkspace;
    window.addPage(AppWindow::panels, "Variables", page);
    // This one takes a bare name and makes a path of it, while "editVariable" expects a whole
    // path.
    window.provide("newVariable", [page](const QString& name) {
        page->controller.editNewObject(QStringUtils::typeNameToPath("USER SCALAR VARIABLE", name));
    });
    window.provide("editVariable", [page](const QString& path) { page->controller.editExistingObject(path); });
    QObject::connect(&window, &MainWindowIF::aboutToCloseCases, page, [page] { page->controller.clearObjectEditor(); });
}
