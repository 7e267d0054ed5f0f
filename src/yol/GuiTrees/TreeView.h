#pragma once

#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"
#include "yol/GuiTrees/MenuSource.h"
#include "yol/GuiTrees/ZAQTreeAdaptor.h"
#include "yol/Utilities/refcnt_ptr.h"

namespace yol {
class TreePresentation;
}

// Shows a tree model. Nodes with the parameter "Visibility" have a check box.
//
// It follows the model at updateZAQ(). Only what differs is touched, so selection,
// scroll position and unfolded nodes stay. What a folded node holds is listed, but looked at only when it is unfolded.
class TreeView : public ZAQTreeAdaptor {
    Q_OBJECT
  public:
    TreeView(yol::refcnt_ptr<yol::TreeAndLeafReadModel> model, const yol::TreePresentation& presentation,
             QWidget* parent, const QString& name);
    ~TreeView() override;

    yol::TreeAndLeafReadModel& model() const { return *model_; }

    void setDefaultAction(const yol::PathContextAction& action) { default_ = action; } // double click or Return
    void setDeleteAction(const yol::PathContextAction&);                               // the Delete key
    void setMoveUpAction(const yol::PathContextAction&);                               // Ctrl+Up
    void setMoveDownAction(const yol::PathContextAction&);                             // Ctrl+Down
    void setShowHideActions(const yol::PathContextAction& show, const yol::PathContextAction& hide); // the check boxes
    void setTreeMenuSource(std::unique_ptr<yol::MenuSource>);

    yol::Selection selection() const;
    // Selects the node that stands for an object of the engine and scrolls to it, if the model has listed one.
    void selectObject(const yol::ZAQPath& enginePath);

  Q_SIGNALS:
    void aboutToRun(); // one of its actions

  protected:
    void doUpdateZAQ() override;
    void activateCurrentItem() override;
    void fillContextMenu(QMenu&) override;

  private:
    struct Node;
    class Menu;
    class ToolBar;

    void refresh(const QString& path);
    Node read(const yol::ZAQPath&, bool isUnfolded);
    Properties describe(const yol::ZAQPath&);
    void showChildren(const Node&);
    void putInOrder(const Node&);
    void addKey(const QKeySequence&, const yol::PathContextAction&);
    void run(const yol::PathContextAction&, const yol::Selection&);
    void updateButtons();

    yol::refcnt_ptr<yol::TreeAndLeafReadModel> model_;
    const yol::TreePresentation& presentation_;
    std::unique_ptr<yol::MenuSource> menuSource_;
    yol::PathContextAction default_, show_, hide_;
    std::vector<std::pair<QAction*, yol::PathContextAction>> buttons_;
    bool isShowing_ = false;
};
