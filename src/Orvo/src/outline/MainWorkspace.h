#pragma once

#include "Orvo/src/outline/ObjectEditController.h"
#include "Orvo/src/outline/OutlineActions.h"
#include "yol/GuiApplication/Workspaces.h"
#include "yol/Utilities/refcnt_ptr.h"

class TreeView;
namespace yol {
class PostMainTreeModel;
}

// The page "Outline": the tree of all objects, above the editor of one.
class MainWorkspace : public SelectorEditorWorkspace {
    Q_OBJECT
  public:
    explicit MainWorkspace(QWidget* parent = nullptr);

    yol::PostMainTreeModel& model() const { return *model_; }
    ObjectEditController& editController() { return controller_; }

    void editExistingObject(const QString& path) { controller_.editExistingObject(path); }
    void editNewObject(const QString& path) { controller_.editNewObject(path); }
    void newObjectWithSettings(const QString& type, const ParamMap& settings); // asks for its name
    void closeEditorOf(const QString& path);                                   // or of an object below it

    // For objects that are being made.
    void editOnNextUpdate(const QString& path) { pendingEdit_ = path; }
    void selectOnNextUpdate(const QString& path) { pendingSelection_ = path; }

    void setCurrentView(const QString& view); // whose objects the check boxes are about
    void updatePanels() override;

  private:
    yol::refcnt_ptr<yol::PostMainTreeModel> model_;
    OutlineActions actions_{*this};
    TreeView* tree_;
    ObjectEditController controller_;
    QString pendingEdit_, pendingSelection_;
};
