#include "yol/GuiApplication/DialogWindow.h"

#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/HelpServer.h"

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
    wanted_.setWidth(characters * fontMetrics().horizontalAdvance('0'));
    if (isMinimum)
        setMinimumWidth(wanted_.width());
}

void FramingWindow::setCharHeight(int lines) {
    wanted_.setHeight(lines * fontMetrics().lineSpacing());
}

bool FramingWindow::event(QEvent* event) {
    const bool isHandled = QDialog::event(event);
    if (event->type() == QEvent::LayoutRequest && isVisible()) // a part was shown or has grown
        fitScreen();
    return isHandled;
}

void FramingWindow::showEvent(QShowEvent* event) {
    resize(size().expandedTo(std::exchange(wanted_, {0, 0})));
    fitScreen();
    QDialog::showEvent(event);
}

void FramingWindow::fitScreen() {
    const QSize titleBar(0, fontMetrics().height() * 2), room = screen()->availableSize() - titleBar;
    const QSize needed = minimumSizeHint();
    if (!scroller_ && widget_ && (needed.width() > room.width() || needed.height() > room.height())) {
        scroller_ = new QScrollArea;
        scroller_->setFrameShape(QFrame::NoFrame);
        scroller_->setWidgetResizable(true);
        scroller_->setFocusPolicy(Qt::NoFocus);
        delete layout_->replaceWidget(widget_, scroller_);
        scroller_->setWidget(widget_);
        widget_->show();
    }
    setMinimumSize(minimumSize().boundedTo(room));
    resize(size().boundedTo(room));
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
    if (content())
        content()->applyState();
    QDialog::accept();
}

PanelWindow::PanelWindow(QWidget* parent, const QString& title, Qt::WindowFlags flags)
    : FramingWindow(parent, title, flags) {}

void PanelWindow::showEvent(QShowEvent* event) {
    FramingWindow::showEvent(event);
    if (!firstPlace_ || !parentWidget())
        return;
    const QWidget& owner = *parentWidget()->window();
    const QPoint place = *std::exchange(firstPlace_, {});
    move(owner.pos() + QPoint(place.x(), place.y() < 0 ? owner.height() - height() + place.y() : place.y()));
    ConfigStoreBase::ensureWindowVisible(*this);
}

void PanelWindow::reject() {
    if (!content() || content()->canClose())
        QDialog::reject();
}
