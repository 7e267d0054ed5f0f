/*
 * Keeps a mouse press with what lay under it, and later plays it back as events sent to the same
 * widget. The constructor notes the part at the press by name and corner; release() adds the end
 * of the click or drag. For trees, rememberDrawnItems() has to run beforehand so that
 * aimAtDrawnItem() can correct the target to the item last drawn there. carryOut() looks the part
 * up again, moves the press along with it and sends the events, or refuses when the target or the
 * selection beside a button is no longer the same.
 */
#include "Orvo/src/app/HeldClick.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMenuBar>
#include <QTabBar>
#include <QTableView>

namespace {

// Something that a widget draws by itself, with others of its kind.
struct Part {
    QStringList name;
    QRect area;
};

// Rows are known by their names and those around them; the cells of a table by their numbers.
Part describe(const QAbstractItemView& view, const QModelIndex& index) {
    // A tree row is named by its path, such as {"Flow", "Inlet"}, and a table cell by "3 2" for
    // row 3, column 2. An invalid index gives an empty name.
    const bool isTable = view.inherits("QTableView");
    // A click in whatever column of a row counts for its first cell, so the area covers that cell
    // and not the full width.
    const QModelIndex shown = isTable ? index : index.siblingAtColumn(0);
    Part part{{}, view.visualRect(shown)};
    for (QModelIndex level = shown; level.isValid(); level = level.parent())
        part.name.prepend(isTable ? QString("%1 %2").arg(level.row()).arg(level.column()) : level.data().toString());
    return part;
}

QModelIndex findItem(const QAbstractItemView& view, const QStringList& name) {
    const QAbstractItemModel& model = *view.model();
    if (view.inherits("QTableView") && name.size() == 1)
        return model.index(name[0].section(' ', 0, 0).toInt(), name[0].section(' ', 1).toInt());
    QModelIndex found;
    // Each name is looked for among the children of the one before. Of equal siblings the first is
    // taken, and a missing level ends the search with an invalid index.
    for (const QString& text : name) {
        const QModelIndexList same =
            model.match(model.index(0, 0, found), Qt::DisplayRole, text, 1, Qt::MatchExactly | Qt::MatchCaseSensitive);
        if (same.isEmpty())
            return {};
        found = same.front();
    }
    return found;
}

// Mouse events of an item view arrive at its viewport, so that is the widget a click holds. Null
// for all other widgets, the view itself included.
QAbstractItemView* viewAround(const QWidget* widget) {
    auto* view = qobject_cast<QAbstractItemView*>(widget->parentWidget());
    return view && view->model() && view->viewport() == widget ? view : nullptr;
}

template <class Menu>
Part findAction(const Menu& menu, const auto& isWanted) {
    for (QAction* action : menu.actions())
        if (const QRect area = menu.actionGeometry(action); isWanted(action->text(), area))
            return {{action->text()}, area};
    return {};
}

// The test gets both text and area, so one search serves partAt(), which goes by place, and
// partNamed(), which goes by name.
Part findPart(const QWidget* widget, const auto& isWanted) {
    if (const auto* bar = qobject_cast<const QMenuBar*>(widget))
        return findAction(*bar, isWanted);
    if (const auto* menu = qobject_cast<const QMenu*>(widget))
        return findAction(*menu, isWanted);
    if (const auto* tabs = qobject_cast<const QTabBar*>(widget))
        for (int tab = 0; tab < tabs->count(); ++tab)
            if (isWanted(tabs->tabText(tab), tabs->tabRect(tab)))
                return {{tabs->tabText(tab)}, tabs->tabRect(tab)};
    return {};
}

Part partAt(const QWidget* widget, QPoint place) {
    if (const QAbstractItemView* view = viewAround(widget))
        return describe(*view, view->indexAt(place));
    return findPart(widget, [place](const QString&, const QRect& area) { return area.contains(place); });
}

Part partNamed(const QWidget* widget, const QStringList& name) {
    if (QAbstractItemView* view = viewAround(widget)) {
        // Scrolling comes before describe(), for visualRect() depends on the scroll position and a
        // row out of sight couldn't be clicked.
        const QModelIndex index = findItem(*view, name);
        if (index.isValid())
            view->scrollTo(index);
        return describe(*view, index);
    }
    return findPart(widget, [&name](const QString& text, const QRect&) { return text == name.value(0); });
}

std::map<const QObject*, std::vector<Part>> drawnItems; // by the viewport of their tree

// In the lists around a button. Those of an editor act on its object, whatever is selected elsewhere.
QStringList findSelection(const QWidget* button) {
    QStringList selected;
    // Climbs from the button until some level has a selection. Each level searches all views below
    // it; the window and the object editor end the climb and aren't searched themselves.
    for (const QWidget* outer = button;
         selected.isEmpty() && outer && !outer->isWindow() && !outer->inherits("ZAQObjectEditor");
         outer = outer->parentWidget())
        for (const QAbstractItemView* view : outer->findChildren<QAbstractItemView*>())
            if (view->isVisible() && view->selectionModel())
                for (const QModelIndex& index : view->selectionModel()->selectedIndexes())
                    selected << index.data().toString();
    return selected;
}

// As Qt does it for a real one.
void giveFocusByClick(QWidget* widget) {
    // The nearest widget outwards that takes focus by click gets it. Past the window the pointer
    // is null and the focus stays where it is.
    while (widget && !(widget->focusPolicy() & Qt::ClickFocus))
        widget = widget->isWindow() ? nullptr : widget->parentWidget();
    if (widget)
        widget->setFocus(Qt::MouseFocusReason);
}

} // namespace

// The position is converted from the global one, as the event may have been addressed to another
// widget. Until release() is called, the click ends where it began.
HeldClick::HeldClick(QWidget& widget, const QMouseEvent& press, bool knowsSelection)
    : widget_(&widget), type_(press.type()), press_(widget.mapFromGlobal(press.globalPosition())), release_(press_),
      button_(press.button()), modifiers_(press.modifiers()) {
    const Part part = partAt(&widget, press_.toPoint());
    target_ = part.name;
    corner_ = part.area.topLeft();
    if (knowsSelection && widget.inherits("QAbstractButton"))
        selection_ = findSelection(&widget);
}

void HeldClick::release(QPointF globalPosition) {
    if (widget_)
        release_ = widget_->mapFromGlobal(globalPosition);
}

void HeldClick::rememberDrawnItems(QWidget& widget) {
    const QAbstractItemView* view = viewAround(&widget);
    if (!view || !view->inherits("QTreeView"))
        return;
    // Connected only for a new entry, so each viewport has one connection, which removes the entry
    // before its address can be used again.
    const auto [entry, isNew] = drawnItems.try_emplace(&widget);
    if (isNew)
        QObject::connect(&widget, &QObject::destroyed, [](const QObject* gone) { drawnItems.erase(gone); });
    entry->second.clear();
    // Goes on just below the last item: one that ends at 19 is followed by y = 20. The max() keeps
    // y growing even if an item has an empty area.
    for (int y = 0; y < widget.height(); y = std::max(y, entry->second.back().area.bottom()) + 1) {
        const QModelIndex index = view->indexAt({0, y});
        if (!index.isValid())
            return;
        entry->second.push_back(describe(*view, index));
    }
}

bool HeldClick::aimAtDrawnItem() {
    const auto drawn = drawnItems.find(widget_);
    if (drawn == drawnItems.end())
        return false;
    // Only the height counts, since the areas cover just the first column. Say B was drawn at 20
    // to 39 and a new row has pushed it to 40: a press at 25 now lies on A, but is aimed at B with
    // its old corner at 20. findPlace() then gives 25 + 40 - 20 = 45.
    const auto part = std::ranges::find_if(drawn->second, [y = press_.toPoint().y()](const Part& item) {
        return item.area.top() <= y && y <= item.area.bottom();
    });
    if (part == drawn->second.end() || part->name == target_)
        return false;
    target_ = part->name;
    corner_ = part->area.topLeft();
    return true;
}

bool HeldClick::isInText() const {
    return widget_ && (widget_->testAttribute(Qt::WA_InputMethodEnabled) ||
                       (widget_->parentWidget() && widget_->parentWidget()->inherits("QAbstractScrollArea") &&
                        widget_->parentWidget()->testAttribute(Qt::WA_InputMethodEnabled)));
}

bool HeldClick::isSameAs(const HeldClick& other) const {
    if (!widget_ || widget_ != other.widget_ || button_ != other.button_ || target_ != other.target_)
        return false;
    // Items have a tick beside their name, and a double click on them does more.
    return !viewAround(widget_) ||
           (type_ == other.type_ && (press_ - other.press_).manhattanLength() < QApplication::startDragDistance());
}

bool HeldClick::isToggle() const {
    const auto* button = qobject_cast<const QAbstractButton*>(widget_);
    const QAbstractItemView* view = widget_ ? viewAround(widget_) : nullptr;
    return (button && button->isCheckable()) ||
           (view && view->indexAt(press_.toPoint()).data(Qt::CheckStateRole).isValid());
}

std::optional<QPointF> HeldClick::findPlace() const {
    if (partAt(widget_, press_.toPoint()).name == target_)
        return press_;
    // An empty target means that nothing lay there. If something does now, the empty area leads to
    // no place at all.
    const Part part = target_.isEmpty() ? Part() : partNamed(widget_, target_);
    return part.name == target_ && part.area.isValid() ? std::optional(press_ + part.area.topLeft() - corner_)
                                                       : std::nullopt;
}

bool HeldClick::carryOut() const {
    // Counts as done, so the caller doesn't take it for a click that has lost its target.
    if (isGivenUp_) {
        giveFocusByClick(widget_);
        return true;
    }
    if (!widget_ || !widget_->isVisible() || !widget_->isEnabled())
        return false;
    const std::optional<QPointF> place = findPlace();
    if (!place || (selection_ && *selection_ != findSelection(widget_)))
        return false;
    // The way from press to release stays the same, so a drag moves along with its part.
    const QPointF end = *place + release_ - press_;
    giveFocusByClick(widget_);
    send(type_, *place, button_);
    // An event sent by the program brings no context menu by itself. The press may have deleted
    // the widget, hence the second look at it.
    if (button_ == Qt::RightButton && widget_) {
        QContextMenuEvent menu(QContextMenuEvent::Mouse, place->toPoint(), widget_->mapToGlobal(*place).toPoint(),
                               modifiers_);
        QApplication::sendEvent(widget_, &menu);
    }
    if (end != *place)
        send(QEvent::MouseMove, end, button_);
    send(QEvent::MouseButtonRelease, end, Qt::NoButton);
    return true;
}

void HeldClick::send(QEvent::Type type, QPointF place, Qt::MouseButtons buttons) const {
    if (!widget_)
        return;
    // A move has no button that caused it; what is held down is told by the buttons alone.
    QMouseEvent event(type, place, widget_->mapToGlobal(place), type == QEvent::MouseMove ? Qt::NoButton : button_,
                      buttons, modifiers_);
    QApplication::sendEvent(widget_, &event);
}
