#pragma once

#include "yol/GuiApplication/HighlightManager.h"

#include <QTimer>

class TreeView;

namespace yol {

// Outlines in the 3-D view what is selected in a tree, from a click in the tree on. It belongs to the tree.
class PostTreeHighlightLink : public QObject, public HighlightWgt {
  public:
    explicit PostTreeHighlightLink(TreeView& tree);
    QStringSet getSelection() override;

  private:
    TreeView& tree_;
    QTimer settled_; // of a selection that is being dragged or updated only the last state counts
};

} // namespace yol
