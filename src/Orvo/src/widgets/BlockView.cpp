/*
 * Shows a list whose items are painted as blocks by a delegate of its own. addItem stores the
 * title as the item's text, the picture as its icon and the description under a role of its own,
 * and BlockPainter reads these back to measure and draw. The view passes on selection and double
 * clicks as signals that carry the title, which therefore identifies an item.
 */
#include "Orvo/src/widgets/BlockView.h"

#include <QStyledItemDelegate>

namespace {

constexpr int descriptionRole = Qt::UserRole, margin = 6, pictureSide = 42;

class BlockPainter : public QStyledItemDelegate {
  public:
    explicit BlockPainter(QListWidget* view) : QStyledItemDelegate(view), view_(view) {}

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        // Three margins lie left of the picture, between it and the text, and at the right edge: a
        // viewport of 300 leaves 240 for the text. paint must arrive at the same width, or the
        // description wraps differently from what was measured.
        const QRect room(0, 0, view_->viewport()->width() - pictureSide - 3 * margin, 0);
        const QRect text =
            option.fontMetrics.boundingRect(room, Qt::TextWordWrap, index.data(descriptionRole).toString());
        // The title takes one line above the description. With lines of 16 pixels and a
        // description 48 high this gives 12 + 64 = 76, and never less than 12 + 42 = 54.
        return {pictureSide, 2 * margin + std::max(pictureSide, option.fontMetrics.lineSpacing() + text.height())};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        const bool isPicked = option.state & QStyle::State_Selected;
        const QRect inner = option.rect.adjusted(margin, margin, -margin, -margin);
        const QRect text = inner.adjusted(pictureSide + margin, 0, 0, 0);
        painter->save();
        painter->fillRect(option.rect, isPicked ? option.palette.highlight() : option.palette.base());
        painter->setPen(option.palette.midlight().color());
        painter->drawLine(option.rect.bottomLeft(), option.rect.bottomRight());
        index.data(Qt::DecorationRole)
            .value<QIcon>()
            .paint(painter, {inner.topLeft(), QSize(pictureSide, pictureSide)}, Qt::AlignCenter,
                   isPicked ? QIcon::Selected : QIcon::Normal);
        painter->setPen((isPicked ? option.palette.highlightedText() : option.palette.text()).color());
        // Drawn before the bold font is set, because the height was measured with the normal one.
        painter->drawText(text.adjusted(0, option.fontMetrics.lineSpacing(), 0, 0), Qt::TextWordWrap,
                          index.data(descriptionRole).toString());
        QFont bold = option.font;
        bold.setBold(true);
        painter->setFont(bold);
        painter->drawText(text, Qt::TextSingleLine, index.data().toString());
        painter->restore();
    }

  private:
    QListWidget* view_;
};

} // namespace

BlockView::BlockView(QWidget* parent) : QListWidget(parent) {
    setItemDelegate(new BlockPainter(this));
    // Lays the items out again when the width changes, as their heights depend on it.
    setResizeMode(Adjust);
    setWordWrap(true);
    setVerticalScrollMode(ScrollPerPixel);
    // Also emitted with an empty name when the selection is cleared.
    connect(this, &QListWidget::itemSelectionChanged, this, [this] { Q_EMIT itemPicked(getSelectedItemName()); });
    connect(this, &QListWidget::itemDoubleClicked, this,
            [this](QListWidgetItem* item) { Q_EMIT itemSelected(item->text()); });
}

void BlockView::addItem(const QString& name, const QString& description, const QIcon& picture) {
    // A name that is already there keeps its first description and picture.
    if (findItems(name, Qt::MatchExactly).isEmpty())
        (new QListWidgetItem(picture, name, this))->setData(descriptionRole, description);
}

QString BlockView::getSelectedItemName() const {
    return selectedItems().isEmpty() ? QString() : selectedItems().first()->text();
}
