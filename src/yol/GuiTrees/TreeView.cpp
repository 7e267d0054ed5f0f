/*
 * Keeps the items of a tree widget in step with a tree model and runs actions on the selected
 * ones. An update has two passes: read() gathers a tree of Node from the model, then
 * showChildren() and putInOrder() bring the items in line with it. Unfolding an item starts the
 * same two passes for its branch. During the second pass isShowing_ keeps the tree's own signals
 * from starting further work. Menu entries, buttons, keys and check boxes all end in run().
 */
#include "yol/GuiTrees/TreeView.h"

#include "yol/GuiTrees/TreePresentation.h"
#include "yol/Utilities/StringUtilities.h"

#include <QScopedValueRollback>
#include <QShortcut>
#include <QToolBar>

using namespace yol;

namespace {

ZAQPath toPath(const QString& text) {
    return text.toStdString();
}

QString toText(const ZAQPath& path) {
    return QString::fromStdString(path.getFullPath());
}

} // namespace

// What the model has said. It is gathered before any item is touched, for a read may run the event loop.
struct TreeView::Node {
    QString path;
    // Stays empty for a node that is the same, and for the top node of a read, whose own look is
    // not renewed.
    Properties properties = {};
    bool isUnfolded = false;
    // Known for a folded node too, so that it can show its arrow without having items below it.
    bool hasChildren = false;
    bool isSame = false;             // as it is shown, with all below it
    std::vector<Node> children = {}; // of an unfolded one
};

// Fills a QMenu completely while being constructed, so a temporary object is enough. The entries
// hold copies of action and selection and do not refer back to the builder.
class TreeView::Menu : public MenuBuilder {
  public:
    Menu(TreeView& view, QMenu& menu, const std::string& name) : view_(view), menu_(menu) {
        view.menuSource_->buildMenu(*this, name, selection_);
    }

    void addAction(const QString& text, const QIcon& icon, const PathContextAction& action) override {
        // Qt takes a single & as the mark of a shortcut letter, so "A & B" goes in as "A && B" to
        // be shown as written.
        QAction* entry = menu_.addAction(icon, QString(text).replace('&', "&&"));
        entry->setEnabled(action.isApplicable(selection_));
        connect(entry, &QAction::triggered, &view_,
                [&view = view_, action, selection = selection_] { view.run(action, selection); });
    }
    void addSubMenu(const std::string& name, const QString& text, const QIcon& icon) override {
        Menu(view_, *menu_.addMenu(icon, text), name);
    }
    void addSeparator() override { menu_.addSeparator(); } // Qt hides those that separate nothing

  private:
    TreeView& view_;
    QMenu& menu_;
    // Set before the constructor's body calls buildMenu(). It reads view_, which must therefore
    // stay declared above it.
    Selection selection_ = view_.selection();
};

// Entries with an icon become buttons.
class TreeView::ToolBar : public MenuBuilder {
  public:
    explicit ToolBar(TreeView& view) : view_(view) {}

    void addAction(const QString& text, const QIcon& icon, const PathContextAction& action) override {
        if (icon.isNull())
            return;
        // toolBar() also makes the bar visible, so the bar stays hidden while no entry has an
        // icon. Unlike a menu entry, a button lives through many selections and asks for the
        // current one at the click.
        QAction* button = view_.toolBar()->addAction(icon, text);
        connect(button, &QAction::triggered, &view_, [&view = view_, action] { view.run(action, view.selection()); });
        view_.buttons_.emplace_back(button, action);
    }
    void addSubMenu(const std::string&, const QString&, const QIcon&) override {}
    void addSeparator() override {}

  private:
    TreeView& view_;
};

TreeView::TreeView(refcnt_ptr<TreeAndLeafReadModel> model, const TreePresentation& presentation, QWidget* parent,
                   const QString& name)
    : ZAQTreeAdaptor(parent, name), model_(std::move(model)), presentation_(presentation) {
    connect(treeWidget(), &QTreeWidget::itemExpanded, this, [this](const QTreeWidgetItem* item) {
        if (!isShowing_)
            refresh(pathOf(item));
    });
    connect(this, &ZAQTreeAdaptor::selectionChanged, this, [this] {
        if (!isShowing_)
            updateButtons();
    });
    // Queued, for the click is still at work on its item.
    const auto showOrHide = [this](const QString& path, bool checked) { run(checked ? show_ : hide_, {toPath(path)}); };
    connect(this, &ZAQTreeAdaptor::stateChanged, this, showOrHide, Qt::QueuedConnection);
}

TreeView::~TreeView() {
    // The tree widget is a child that is destroyed later, by the base classes, when model_ and
    // buttons_ are already gone. Signals sent while it goes down must not reach the handlers here.
    treeWidget()->disconnect(this);
}

// --- Actions

void TreeView::setDeleteAction(const PathContextAction& action) {
    addKey(Qt::Key_Delete, action);
}

void TreeView::setMoveUpAction(const PathContextAction& action) {
    addKey(Qt::CTRL | Qt::Key_Up, action);
}

void TreeView::setMoveDownAction(const PathContextAction& action) {
    addKey(Qt::CTRL | Qt::Key_Down, action);
}

void TreeView::addKey(const QKeySequence& key, const PathContextAction& action) {
    // Works only while the tree itself has the focus, and reads the selection when the key is
    // pressed. Set each key once: Qt regards two enabled shortcuts with the same key as ambiguous
    // and activates neither.
    new QShortcut(
        key, treeWidget(), this, [this, action] { run(action, selection()); }, Qt::WidgetShortcut);
}

void TreeView::setShowHideActions(const PathContextAction& show, const PathContextAction& hide) {
    show_ = show;
    hide_ = hide;
}

void TreeView::setTreeMenuSource(std::unique_ptr<MenuSource> source) {
    menuSource_ = std::move(source);
    ToolBar builder(*this);
    // The bar is filled with an empty selection, and updateButtons() then sets the grey state by
    // the real one. Buttons are only added, so a second source would join the first one's.
    menuSource_->buildMenu(builder, "Toolbar", {});
    updateButtons();
}

void TreeView::run(const PathContextAction& action, const Selection& selection) {
    // An entry may have been enabled a while ago, so the action is asked again before anything is
    // announced.
    if (!action.isApplicable(selection))
        return;
    Q_EMIT aboutToRun();
    action.execute(selection);
}

void TreeView::updateButtons() {
    const Selection selected = selection();
    for (const auto& [button, action] : buttons_)
        button->setEnabled(action.isApplicable(selected));
}

void TreeView::activateCurrentItem() {
    // Where the default action does not apply, as it may for a folder, the item is folded or
    // unfolded instead.
    if (const Selection selected = selection(); default_.isApplicable(selected))
        run(default_, selected);
    else if (QTreeWidgetItem* folder = treeWidget()->currentItem())
        folder->setExpanded(!folder->isExpanded());
}

void TreeView::fillContextMenu(QMenu& menu) {
    if (menuSource_)
        Menu(*this, menu, "");
}

// --- Selection

Selection TreeView::selection() const {
    Selection paths;
    for (const QString& path : getSelectedInOrder())
        paths.push_back(toPath(path));
    return paths;
}

void TreeView::selectObject(const ZAQPath& enginePath) {
    const Selection wanted = {enginePath};
    Selection nodes;
    model_->extToIntObjectPaths(wanted.begin(), wanted.end(), nodes);
    // Climbs to the nearest node that has an item. If "/A/B" is wanted and only "/A" is shown,
    // above becomes "/A"; unfolding it runs refresh(), which adds "/A/B" if the model lists it,
    // and that is then selected. The model must give at least one node, for front() needs one.
    ZAQPath above = nodes.front();
    while (!exists(toText(above)))
        above.pop_back();
    if (above.isRoot())
        return;
    if (above != nodes.front())
        setObjectOpenState(toText(above), true); // which makes its items
    setCurrentItem(toText(nodes.front()));
}

// --- Following the model

void TreeView::doUpdateZAQ() {
    refresh("");
    // Needed even if the selection is the same, for the model's new state can change what applies.
    // Selection signals during the refresh were ignored as well.
    updateButtons();
}

void TreeView::refresh(const QString& path) {
    const Node node = read(toPath(path), true);
    // Set only after the read, so that what the user unfolds or selects while the event loop runs
    // is still followed. The item may also have been deleted meanwhile, hence the test for it
    // afterwards.
    const QScopedValueRollback showing(isShowing_, true);
    if (exists(path))
        showChildren(node);
}

TreeView::Node TreeView::read(const ZAQPath& path, bool isUnfolded) {
    Selection children;
    model_->getChildObjectPaths(path, children);
    Node node{.path = toText(path), .isUnfolded = isUnfolded, .hasChildren = !children.empty()};
    if (!isUnfolded)
        return node;
    std::set<ZAQPath> seen;
    for (const ZAQPath& child : children) {
        // A path can have one item only. With A, A, B there would be three nodes for two items,
        // and putInOrder() would compare the wrong rows.
        if (!seen.insert(child).second)
            continue;
        const QString text = toText(child);
        // Taken before the child is read. If the model changes during the read, the older
        // fingerprint is stored, and the next update finds a difference and reads again. 0 never
        // counts as equal.
        const std::size_t fingerprint = model_->fingerprint(child);
        if (fingerprint != 0 && fingerprint == fingerprintOf(text)) {
            node.children.push_back({.path = text, .isSame = true});
            continue;
        }
        // An item already shown keeps its fold state; a new one starts unfolded only if it is a
        // primary branch.
        const QTreeWidgetItem* item = itemOf(text);
        node.children.push_back(read(child, item ? item->isExpanded() : presentation_.isPrimaryBranch(child)));
        node.children.back().properties = describe(child);
        node.children.back().properties.fingerprint = fingerprint;
    }
    return node;
}

ZAQTreeAdaptor::Properties TreeView::describe(const ZAQPath& path) {
    Properties properties{.label = presentation_.displayText(path, model_.get()),
                          .icon = presentation_.icon(path, model_.get()),
                          .state = presentation_.itemStyle(path, *model_),
                          .description = presentation_.descriptiveText(path, *model_),
                          .toolTip = presentation_.resultsFileText(path, *model_)};
    if (properties.toolTip.isEmpty())
        properties.toolTip = properties.description;
    // Without this parameter checked stays unset, and the adaptor shows no check box.
    if (model_->hasParameter(path, "Visibility"))
        properties.checked = StringUtilities::isTrue(model_->getParameterValue(path, "Visibility"));
    return properties;
}

void TreeView::showChildren(const Node& node) {
    QSet<QString> wanted;
    for (const Node& child : node.children)
        wanted << child.path;
    // Items no longer listed go first and missing ones are added next, because putInOrder() takes
    // the row of an item as the index of its node. getChildren() gives a list of its own, so
    // deleting during the loop is fine.
    for (const QString& path : getChildren(node.path))
        if (!wanted.contains(path))
            deleteItem(path);
    for (const Node& child : node.children) {
        if (child.isSame)
            continue;
        addObject(child.path, node.path);
        setObjectProperties(child.path, child.properties);
        itemOf(child.path)
            ->setChildIndicatorPolicy(child.hasChildren ? QTreeWidgetItem::ShowIndicator
                                                        : QTreeWidgetItem::DontShowIndicator);
    }
    putInOrder(node);
    for (const Node& child : node.children)
        if (child.isUnfolded) {
            showChildren(child);
            // Comes after putInOrder(), since moving an item folds it. The signal this sends does
            // not start another refresh(), as isShowing_ is set.
            setObjectOpenState(child.path, true);
        }
}

// An item that is taken out and put in again loses its selection, and unfolds anew.
void TreeView::putInOrder(const Node& node) {
    QTreeWidgetItem* parent = itemOf(node.path);
    std::optional<QStringList> selected;
    // Each row pulls up the item that belongs there. With A, B, C shown and C, A, B wanted, row 0
    // takes C from row 2, and rows 1 and 2 then match without a move. The selection is noted only
    // before the first move.
    for (int row = 0; row < parent->childCount(); ++row) {
        QTreeWidgetItem* item = itemOf(node.children[row].path);
        if (parent->child(row) == item)
            continue;
        if (!selected)
            selected = getSelectedInOrder();
        parent->insertChild(row, parent->takeChild(parent->indexOfChild(item)));
    }
    // An empty list needs its own branch, for setSelected() leaves the selection alone when it is
    // given no items.
    if (selected && selected->isEmpty())
        clearSelection();
    else if (selected)
        setSelected(*selected);
}
