/*
 * Waits until a tree's selection has settled before it announces the change, and translates the
 * selected nodes into the regions to outline.
 */
#include "Orvo/src/outline/PostTreeHighlightLink.h"

#include "Orvo/src/outline/OutlineTypes.h"
#include "Orvo/src/widgets/PostHighlightWgt.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiTrees/TreeView.h"

namespace yol {

PostTreeHighlightLink::PostTreeHighlightLink(TreeView& tree) : QObject(&tree), tree_(tree) {
    HighlightManager::instance()->addContainer(&tree);
    // Without an interval the timer fires once pending events are done, and each start() begins
    // anew, so a burst of changes gives one notification.
    settled_.setSingleShot(true);
    connect(&tree, &TreeView::selectionChanged, &settled_, qOverload<>(&QTimer::start));
    connect(&settled_, &QTimer::timeout, this, [this] { notifyOfSelectionChange(); });
}

QStringSet PostTreeHighlightLink::getSelection() {
    QStringSet objects;
    for (const ZAQPath& node : tree_.selection())
        objects.insert(pathText(toEnginePath(node, tree_.model())));
    // Both switches must be on; otherwise the set is empty.
    const bool isWanted =
        HighlightManager::instance()->getHighlight() && preferences().getBoolValue("Object Highlighting");
    return isWanted ? PostHighlightWgt::getHighlightRegions(objects) : QStringSet();
}

} // namespace yol
