/*
 * Wraps a QTreeWidget so that its items are addressed by path. items_ leads from path to item and
 * pathRole from item to path, so adding and deleting must keep both in step. Clicks, keys and
 * changes of the tree come back as signals or as calls to methods that a derived class overrides.
 * isChangingItem_ tells changes made by the program from those of the user, and only the latter
 * are announced as stateChanged.
 */
#include "yol/GuiTrees/ZAQTreeAdaptor.h"

#include "yol/GuiWidgets/selectOnly.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>
#include <QToolBar>

namespace {

// Starts at Qt::UserRole, below which Qt keeps its own roles. The values are stored in column 0 of
// an item.
enum Role { pathRole = Qt::UserRole, descriptionRole, faintRole, fingerprintRole };

// Draws faint items and descriptions in colours of the current palette.
class ItemDelegate : public QStyledItemDelegate {
  public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QStyledItemDelegate::paint(painter, option, index);
        const QString description = index.data(descriptionRole).toString();
        if (description.isEmpty())
            return;
        QRect room = option.rect;
        // The description begins two spaces behind the item's own content. In a row 200 wide, with
        // content of 80 and spaces of 8, it starts at 88 and is cut with an ellipsis to fit the
        // remaining 112.
        room.setLeft(room.left() + sizeHint(option, index).width() + option.fontMetrics.horizontalAdvance("  "));
        const bool isSelected = option.state & QStyle::State_Selected;
        painter->save();
        painter->setPen(option.palette.color(isSelected ? QPalette::HighlightedText : QPalette::PlaceholderText));
        painter->drawText(room, Qt::AlignVCenter,
                          option.fontMetrics.elidedText(description, Qt::ElideRight, room.width()));
        painter->restore();
    }

  protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        // The base class has just put the item's own colour into the same palette entry, so faint
        // wins over a format's colour. Selected items are drawn with another entry and stay
        // readable.
        if (index.data(faintRole).toBool())
            option->palette.setColor(QPalette::Text, option->palette.color(QPalette::Disabled, QPalette::Text));
    }
};

// Items are opened by a double click or Return, whatever the style would like.
class Tree : public QTreeWidget {
  public:
    Tree(QWidget* parent, std::function<void()> activate) : QTreeWidget(parent), activate_(std::move(activate)) {
        connect(this, &QTreeWidget::itemDoubleClicked, this, activate_);
    }

  protected:
    void keyPressEvent(QKeyEvent* event) override {
        // These keys are not passed on, so they do not reach a dialog around the tree and press
        // its default button.
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            activate_();
        else
            QTreeWidget::keyPressEvent(event);
    }

  private:
    std::function<void()> activate_;
};

} // namespace

ZAQTreeAdaptor::ZAQTreeAdaptor(QWidget* parent, const QString& name)
    : ZAQObjectWidget(parent, name), toolBar_(new QToolBar(this)),
      tree_(new Tree(this, [this] { activateCurrentItem(); })) {
    const int iconSize = style()->pixelMetric(QStyle::PM_SmallIconSize);
    toolBar_->setIconSize({iconSize, iconSize});
    toolBar_->hide();
    tree_->setObjectName(name);
    tree_->setHeaderHidden(true);
    tree_->setUniformRowHeights(true);
    // Otherwise a double click would fold or unfold the item in addition to what
    // activateCurrentItem() does.
    tree_->setExpandsOnDoubleClick(false);
    tree_->setItemDelegate(new ItemDelegate(tree_));
    tree_->setContextMenuPolicy(Qt::CustomContextMenu);
    // With the invisible root under "", top-level objects need no special case: they are children
    // of "" like others of their parent.
    items_[""] = tree_->invisibleRootItem();

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(toolBar_);
    column->addWidget(tree_);
    setFocusProxy(tree_);

    connect(tree_, &QWidget::customContextMenuRequested, this, &ZAQTreeAdaptor::showContextMenu);
    connect(tree_, &QTreeWidget::itemSelectionChanged, this, &ZAQTreeAdaptor::selectionChanged);
    // Qt sends this for a change to any stored value, texts and icons included. Items are not
    // editable, so what remains for the user to change is the check box.
    connect(tree_, &QTreeWidget::itemChanged, this, [this](const QTreeWidgetItem* item) {
        if (!isChangingItem_)
            Q_EMIT stateChanged(pathOf(item), item->checkState(0) == Qt::Checked);
    });
}

QToolBar* ZAQTreeAdaptor::toolBar() {
    toolBar_->show();
    return toolBar_;
}

QString ZAQTreeAdaptor::pathOf(const QTreeWidgetItem* item) {
    // Null gives "", and so does the invisible root, which has no pathRole.
    return item ? item->data(0, pathRole).toString() : QString();
}

void ZAQTreeAdaptor::showContextMenu(const QPoint& position) {
    delete contextMenu_; // not sooner, for the entry chosen may open a dialog
    contextMenu_ = new QMenu(this);
    fillContextMenu(*contextMenu_);
    // popup() returns at once, so the menu has to outlive this call. An empty one is not shown.
    if (!contextMenu_->isEmpty())
        contextMenu_->popup(tree_->viewport()->mapToGlobal(position));
}

// --- Items

bool ZAQTreeAdaptor::addObject(const QString& path, const QString& parentPath) {
    // An object already there is left as it is, even if another parent is given.
    if (exists(path))
        return false;
    // Looks for the nearest ancestor that has an item. For "/A/B/C" with only "/A" present, the
    // text shrinks to "/A/B" and then to "/A". If nothing fits it ends at "", the root; a text
    // without a slash gives -1, which becomes 0 and leads there too.
    QString parent = parentPath.isEmpty() ? path : parentPath;
    while (!exists(parent))
        parent.truncate(std::max<qsizetype>(parent.lastIndexOf('/'), 0));
    auto* item = new QTreeWidgetItem({path.section('/', -1)});
    // Path and flags are set before the item joins the tree, so no itemChanged is sent for them.
    item->setData(0, pathRole, path);
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
    items_[parent]->addChild(item);
    items_[path] = item;
    return true;
}

void ZAQTreeAdaptor::deleteItem(const QString& path) {
    QTreeWidgetItem* item = itemOf(path);
    if (!item || path.isEmpty())
        return;
    // Otherwise the selection would move on to a neighbour, which the next Delete key would then hit.
    for (const QTreeWidgetItem* above = tree_->currentItem(); above; above = above->parent())
        if (above == item)
            tree_->setCurrentItem(nullptr, 0, QItemSelectionModel::NoUpdate);
    // Must come before the delete, which destroys the children as well: items_ would keep pointers
    // to them, and their paths can be read only while they live.
    forget(item);
    delete item;
}

void ZAQTreeAdaptor::forget(const QTreeWidgetItem* item) {
    items_.remove(pathOf(item));
    for (int i = 0; i < item->childCount(); ++i)
        forget(item->child(i));
}

QStringList ZAQTreeAdaptor::getChildren(const QString& path) const {
    QStringList children;
    if (const QTreeWidgetItem* item = itemOf(path))
        for (int i = 0; i < item->childCount(); ++i)
            children << pathOf(item->child(i));
    return children;
}

void ZAQTreeAdaptor::sortObjectsChildren(const QString& path) {
    if (QTreeWidgetItem* item = itemOf(path))
        item->sortChildren(0, Qt::AscendingOrder);
}

// Qt repaints an item only for values that differ.
void ZAQTreeAdaptor::setObjectProperties(const QString& path, const Properties& properties) {
    QTreeWidgetItem* item = itemOf(path);
    if (!item)
        return;
    // The setters below send itemChanged, which would otherwise pass for a click on the check box.
    // The rollback restores the earlier value, so the nested use in setCheckbox() does not end the
    // protection early.
    const QScopedValueRollback changing(isChangingItem_, true);
    // A state without a format gets a default one.
    const Format format = formats_.value(properties.state);
    QFont font;
    font.setBold(format.bold);
    font.setItalic(format.italic);
    item->setText(0, properties.label);
    // QIcon has no comparison by value, so the cache keys are compared to avoid a needless
    // repaint.
    if (item->icon(0).cacheKey() != properties.icon.cacheKey())
        item->setIcon(0, properties.icon);
    // An empty value lets the item follow the tree's font, where a plain QFont would fix one.
    item->setData(0, Qt::FontRole, format.bold || format.italic ? QVariant(font) : QVariant());
    item->setData(0, Qt::ForegroundRole, format.colour.isValid() ? QVariant(QBrush(format.colour)) : QVariant());
    item->setData(0, faintRole, format.faint);
    item->setData(0, descriptionRole, properties.description);
    // Converted so that characters such as < are shown as text and not read as markup.
    item->setToolTip(0, properties.toolTip.isEmpty() ? "" : Qt::convertFromPlainText(properties.toolTip));
    if (properties.checked)
        setCheckbox(path, *properties.checked);
    else
        item->setData(0, Qt::CheckStateRole, {});
    if (item->flags().testFlag(Qt::ItemIsSelectable) != properties.selectable)
        item->setFlags(item->flags() ^ Qt::ItemIsSelectable);
    item->setData(0, fingerprintRole, QVariant::fromValue(properties.fingerprint));
}

std::size_t ZAQTreeAdaptor::fingerprintOf(const QString& path) const {
    const QTreeWidgetItem* item = itemOf(path);
    // 0 stands for no item or no stored fingerprint.
    return item ? item->data(0, fingerprintRole).value<std::size_t>() : 0;
}

void ZAQTreeAdaptor::setObjectOpenState(const QString& path, bool open) {
    if (QTreeWidgetItem* item = itemOf(path))
        item->setExpanded(open);
}

void ZAQTreeAdaptor::setCheckbox(const QString& path, bool checked) {
    const QScopedValueRollback changing(isChangingItem_, true);
    if (QTreeWidgetItem* item = itemOf(path))
        item->setCheckState(0, checked ? Qt::Checked : Qt::Unchecked);
}

// --- Selection

void ZAQTreeAdaptor::setExtendedSelect(bool several) {
    tree_->setSelectionMode(several ? QAbstractItemView::ExtendedSelection : QAbstractItemView::SingleSelection);
}

QString ZAQTreeAdaptor::currentItem() const {
    return pathOf(tree_->currentItem());
}

void ZAQTreeAdaptor::setCurrentItem(const QString& path) {
    if (path.isEmpty() || !exists(path))
        return;
    // Done first, for opening the parent can make a derived class rebuild the items; the item is
    // looked up only afterwards.
    ensureItemVisible(path);
    tree_->setCurrentItem(itemOf(path), 0, QItemSelectionModel::ClearAndSelect);
}

void ZAQTreeAdaptor::ensureItemVisible(const QString& path) {
    if (path.isEmpty() || !exists(path))
        return;
    setObjectOpenState(pathOf(itemOf(path)->parent()), true);
    // Looked up again, as the item found above may have been replaced or deleted when its parent
    // opened.
    if (const QTreeWidgetItem* item = itemOf(path))
        tree_->scrollToItem(item);
}

QStringList ZAQTreeAdaptor::getSelectedInOrder() const {
    QStringList paths;
    for (const QTreeWidgetItem* item : tree_->selectedItems())
        paths << pathOf(item);
    return paths;
}

std::set<QString> ZAQTreeAdaptor::getSelected() const {
    const QStringList paths = getSelectedInOrder();
    return {paths.begin(), paths.end()};
}

void ZAQTreeAdaptor::setSelected(const QStringList& paths) {
    // The order counts: the same paths in another order are selected anew.
    if (paths == getSelectedInOrder())
        return;
    QModelIndexList items;
    for (const QString& path : paths)
        if (const QTreeWidgetItem* item = itemOf(path); item && !path.isEmpty())
            items << tree_->indexFromItem(item);
    // Paths without an item are skipped. With "/A", "/Gone", "/B" the first and last are selected
    // and "/B" becomes current. If none is left, the selection stays as it was.
    if (items.isEmpty())
        return;
    // NoUpdate moves the current item alone; the selection itself is left to selectOnly().
    tree_->selectionModel()->setCurrentIndex(items.last(), QItemSelectionModel::NoUpdate);
    selectOnly(*tree_, items);
}

void ZAQTreeAdaptor::clearSelection() {
    // The current item stays current, only no longer selected.
    tree_->clearSelection();
}
