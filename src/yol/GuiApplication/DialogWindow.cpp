/*
 * Frames one widget in a window that fits the screen, as a dialog with buttons or as a floating
 * tool. A size asked for in characters waits until the window is shown. Then, and at layout
 * requests while it is visible, the window is fitted anew, and the widget moves into a scroll area
 * once it needs more than the room there is. Accepting a dialog and closing a tool first ask the
 * WindowContent side of the widget, if it has one. A tool with a first place also looks for a free
 * spot among its visible siblings.
 */
#include "yol/GuiApplication/DialogWindow.h"

#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/ScreenRoom.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QShowEvent>

FramingWindow::FramingWindow(QWidget* parent, const QString& title, Qt::WindowFlags flags)
    : QDialog(parent, flags), HelpLink(title), layout_(new QVBoxLayout(this)) {
    setWindowTitle(title);
    setObjectName(title);
}

// Meant to be called once for a window, since the item after the widget is taken for the button
// box.
void FramingWindow::setWidget(QWidget* widget) {
    widget_ = widget;
    layout_->insertWidget(0, widget, 1);
    if (layout_->count() > 1) { // added anew, the buttons get the focus after the fields
        QWidget* buttons = layout_->itemAt(1)->widget();
        buttons->setParent(nullptr);
        layout_->addWidget(buttons);
    }
}

void FramingWindow::setCharWidth(int characters, bool isMinimum) {
    // With digits 8 pixels wide, 40 characters make 320 pixels. showEvent() applies the size.
    wanted_.setWidth(characters * fontMetrics().horizontalAdvance('0'));
    if (isMinimum)
        setMinimumWidth(wanted_.width());
}

void FramingWindow::setCharHeight(int lines) {
    wanted_.setHeight(lines * fontMetrics().lineSpacing());
}

bool FramingWindow::event(QEvent* event) {
    const QSize before = size();
    const bool isHandled = QDialog::event(event);
    if (event->type() == QEvent::LayoutRequest && isVisible()) { // a part was shown or has grown
        fitScreen();
        // True when the window has grown in either direction: from 400 by 300 to 400 by 350
        // counts, to 400 by 250 does not. A smaller window needs no move.
        if (size().expandedTo(before) != before)
            ConfigStoreBase::ensureWindowVisible(*this);
    }
    return isHandled;
}

void FramingWindow::showEvent(QShowEvent* event) {
    // The wish is used up here, so a window shown again keeps the size the user gave it.
    resize(size().expandedTo(std::exchange(wanted_, {0, 0})));
    fitScreen();
    QDialog::showEvent(event);
}

void FramingWindow::fitScreen() {
    const QSize room = yol::gui::getRoomFor(*this);
    const QSize needed = minimumSizeHint();
    if (!scroller_ && widget_ && (needed.width() > room.width() || needed.height() > room.height())) {
        scroller_ = new QScrollArea;
        scroller_->setFrameShape(QFrame::NoFrame);
        scroller_->setWidgetResizable(true);
        scroller_->setFocusPolicy(Qt::NoFocus);
        // replaceWidget() hands back the old layout item, which the caller has to delete; the
        // widget itself lives on.
        delete layout_->replaceWidget(widget_, scroller_);
        scroller_->setWidget(widget_);
        widget_->show();
    }
    // A minimum from setCharWidth() may exceed the room, and resize() could not go below it.
    setMinimumSize(minimumSize().boundedTo(room));
    // Texts that wrap need more height than their layout tells of without a width.
    const int height = layout_->hasHeightForWidth() ? layout_->totalMinimumHeightForWidth(width()) : 0;
    resize(size().expandedTo({0, height}).boundedTo(room));
}

DialogWindow::DialogWindow(QWidget* parent, const QString& title, bool modal, Qt::WindowFlags flags)
    : FramingWindow(parent, title, flags),
      buttons_(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help)) {
    setModal(modal);
    layout_->addWidget(buttons_);
    setHelpButtonVisible(false);
    connect(buttons_, &QDialogButtonBox::accepted, this, &DialogWindow::accept);
    connect(buttons_, &QDialogButtonBox::rejected, this, &DialogWindow::reject);
    connect(buttons_, &QDialogButtonBox::helpRequested, this,
            [this] { HelpServer::showHelpFor(getWidget() ? getWidget() : this); });
}

void DialogWindow::setHelpButtonVisible(bool isVisible) {
    buttons_->button(QDialogButtonBox::Help)->setVisible(isVisible);
}

QPushButton* DialogWindow::getAcceptButton() const {
    return buttons_->button(QDialogButtonBox::Ok);
}
void DialogWindow::enableOkButton(bool isEnabled) {
    getAcceptButton()->setEnabled(isEnabled);
}

void DialogWindow::accept() {
    if (content() && !content()->isReadyToApply())
        return;
    // Applied before the dialog closes, so the caller of exec() finds the new state when it
    // returns.
    if (content())
        content()->applyState();
    QDialog::accept();
}

static std::vector<QRect> placesOfOthers(const PanelWindow& tool) {
    std::vector<QRect> places;
    for (const PanelWindow* other : tool.parentWidget()->findChildren<PanelWindow*>(Qt::FindDirectChildrenOnly))
        if (other != &tool && other->isVisible())
            places.push_back(other->frameGeometry());
    return places;
}

// Rectangles that do not meet intersect in an empty one and add nothing. Where two of the others
// overlap, the shared pixels count twice.
static qint64 countCovered(const std::vector<QRect>& others, const QRect& place) {
    qint64 pixels = 0;
    for (const QRect& other : others)
        pixels += qint64((place & other).width()) * (place & other).height();
    return pixels;
}

PanelWindow::PanelWindow(QWidget* parent, const QString& title, Qt::WindowFlags flags)
    : FramingWindow(parent, title, flags) {}

void PanelWindow::showEvent(QShowEvent* event) {
    FramingWindow::showEvent(event);
    if (!firstPlace_ || !parentWidget())
        return;
    const QWidget& owner = *parentWidget()->window();
    const QPoint place = *std::exchange(firstPlace_, {});
    // Below 0 the place counts from the lower edge: with an owner 800 high, a tool 200 high and y
    // at -10, top is 800 - 200 - 10 = 590.
    const int top = place.y() < 0 ? owner.height() - height() + place.y() : place.y();
    const QPoint corner = owner.mapToGlobal(owner.pos() - owner.geometry().topLeft()); // also within a host
    const QPoint wanted = corner + QPoint(place.x(), top);
    const QSize whole = size(), frame = yol::gui::getFrameSize(*this) - whole;
    QRect found = besideOthers({wanted, whole + frame});
    if (countCovered(placesOfOthers(*this), found) > 0) { // smaller, as far as it stays of use
        found = besideOthers({wanted, minimumSizeHint().expandedTo(whole / 2) + frame});
        // The place found includes the frame, while resize() takes the size without it.
        resize(found.size() - frame);
    }
    move(found.topLeft());
}

// On the screen, and over as little of the open tools as there is room for; of equal places the nearest.
QRect PanelWindow::besideOthers(const QRect& wanted) const {
    const std::vector<QRect> others = placesOfOthers(*this);
    std::vector<int> lefts = {wanted.left()}, tops = {wanted.top()};
    for (const QRect& other : others) {
        lefts.insert(lefts.end(), {other.right() + 1, other.left() - wanted.width()});
        tops.insert(tops.end(), {other.bottom() + 1, other.top() - wanted.height()});
    }
    const QRect room = screen()->availableGeometry();
    // Two open tools give 5 lefts and 5 tops, thus 25 places. The wanted one is among them, so the
    // list is never empty. Covering is counted after the shift onto the screen, as that can push a
    // place over a tool.
    std::vector<QRect> places;
    for (const int left : lefts)
        for (const int top : tops)
            places.emplace_back(QPoint(std::max(room.left(), std::min(left, room.right() + 1 - wanted.width())),
                                       std::max(room.top(), std::min(top, room.bottom() + 1 - wanted.height()))),
                                wanted.size());
    return *std::ranges::min_element(places, {}, [&](const QRect& place) {
        return std::pair(countCovered(others, place), (place.topLeft() - wanted.topLeft()).manhattanLength());
    });
}

// Escape and the close button of the title bar both end here. When canClose() says no, the window
// stays visible and Qt ignores the close event.
void PanelWindow::reject() {
    if (!content() || content()->canClose())
        QDialog::reject();
}
