#include "Orvo/src/app/InputLock.h"

#include "Orvo/src/base/ConfigStore.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/HighlightManager.h"

#include <QAbstractButton>
#include <QKeyEvent>
#include <QScopedValueRollback>

namespace {

constexpr int dialogMilliseconds = 50;

bool isPress(QEvent::Type type) {
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
}

bool isTyping(QEvent::Type type) {
    return type == QEvent::KeyPress || type == QEvent::InputMethod;
}

// Releases pass: a key or button that was down when the work began must not stay down.
bool isInput(QEvent::Type type) {
    return isPress(type) || isTyping(type) || type == QEvent::Wheel || type == QEvent::Shortcut ||
           type == QEvent::ContextMenu || type == QEvent::Drop;
}

bool isKey(const QEvent* event, QKeyCombination key) {
    return event->type() == QEvent::KeyPress && static_cast<const QKeyEvent*>(event)->keyCombination() == key;
}

// What tells of the work, or asks about it.
bool isMessage(const QWidget* window) {
    return window->inherits("QMessageBox") || window->inherits("QProgressDialog") ||
           window->objectName() == "Error Or Warning Message Viewer";
}

// The list of completions types for its field.
QWidget* typedInto(QWidget* widget) {
    while (widget->focusProxy())
        widget = widget->focusProxy();
    return widget;
}

bool takesText(const QWidget* widget) {
    return widget->testAttribute(Qt::WA_InputMethodEnabled) ||
           (widget->parentWidget() && widget->parentWidget()->inherits("QAbstractScrollArea") &&
            widget->parentWidget()->testAttribute(Qt::WA_InputMethodEnabled));
}

} // namespace

InputLock::InputLock(std::function<void()> interrupt) : interrupt_(std::move(interrupt)) {
    qApp->installEventFilter(this);
    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] { handOver(); });
    connect(ConfigStore::instance(), &ConfigStore::processingModeChanged, &timer_, [this](bool isOn) {
        if (!isOn)
            timer_.start(0);
    });
}

bool InputLock::eventFilter(QObject* watched, QEvent* event) {
    auto* widget = qobject_cast<QWidget*>(watched);
    if (isLeaving(widget, event))
        return true;
    // Input goes to a QWindow first, and from there to the widget that it is meant for.
    if (!isInput(event->type()) || watched->isWindowType() || event == sent_)
        return false;
    if (isKey(event, Qt::Key_F1)) {
        HelpServer::showHelpFor(widget);
        return true;
    }
    const bool isStopped = ConfigStore::instance()->isProcessing()
                               ? isKeptOut(widget, event)
                               : !held_.empty() && !isBehindDialog() && widget && hold(widget, event);
    if (isPress(event->type()))
        settleFocus(isStopped);
    if (isStopped)
        return true;
    if (event->type() == QEvent::MouseButtonPress)
        HighlightManager::instance()->buttonPressed(watched);
    return false;
}

// Qt moves the focus before anybody sees the click. A field that ends its editing then would miss the keys that it has
// yet to get.
bool InputLock::isLeaving(QWidget* widget, const QEvent* event) {
    if (!widget || event->type() != QEvent::FocusOut || !ConfigStore::instance()->isProcessing() ||
        static_cast<const QFocusEvent*>(event)->reason() != Qt::MouseFocusReason || event == sent_)
        return false;
    left_ = widget;
    return true;
}

void InputLock::settleFocus(bool stays) {
    const QPointer<QWidget> left = std::exchange(left_, nullptr);
    if (!left)
        return;
    if (stays)
        return left->setFocus(Qt::OtherFocusReason);
    QFocusEvent leaving(QEvent::FocusOut, Qt::MouseFocusReason);
    const QScopedValueRollback sending(sent_, static_cast<const QEvent*>(&leaving));
    QApplication::sendEvent(left, &leaving);
}

bool InputLock::isKeptOut(QWidget* widget, QEvent* event) {
    if (widget && isMessage(widget->window()))
        return false;
    if (isKey(event, Qt::Key_Escape))
        interrupt_();
    else if (isKey(event, Qt::CTRL | Qt::Key_C))
        ConfigStore::instance()->exitProcessingMode();
    else if (widget && isActive(widget))
        return false;
    else if (widget)
        hold(widget, event);
    return true;
}

bool InputLock::isActive(const QWidget* widget) const {
    return widget->inherits("QOpenGLWidget") || std::ranges::any_of(active_, [widget](const QWidget* active) {
               return active && (active == widget || active->isAncestorOf(widget));
           });
}

// ---- Typing ahead

// False for what is no part of the typing, such as a click on a tree.
bool InputLock::hold(QWidget* widget, const QEvent* event) {
    const bool isClick = isPress(event->type());
    if (isClick) {
        isElsewhere_ = !takesText(widget) && (held_.empty() || !qobject_cast<QAbstractButton*>(widget));
    } else if (isTyping(event->type())) {
        widget = typedInto(widget);
        if (held_.empty() && !takesText(widget))
            return false;
    } else {
        return false;
    }
    if (isElsewhere_)
        return false;
    QWidget* focus = isClick ? QApplication::focusWidget() : widget;
    const bool isSameFocus = !held_.empty() && focus == focus_;
    focus_ = focus;
    held_.push_back({isClick || !isSameFocus ? widget : nullptr, std::unique_ptr<QEvent>(event->clone())});
    return true;
}

bool InputLock::isBehindDialog() const {
    const QWidget *dialog = QApplication::activeModalWidget(), *next = held_.empty()          ? nullptr
                                                                       : held_.front().widget ? held_.front().widget
                                                                                              : target_;
    return dialog && next && next->window() != dialog;
}

void InputLock::handOver() {
    isElsewhere_ = false;
    while (!held_.empty() && !sent_ && !ConfigStore::instance()->isProcessing()) {
        if (isBehindDialog())
            return timer_.start(dialogMilliseconds);
        const HeldInput next = std::move(held_.front());
        held_.pop_front();
        if (next.widget)
            target_ = next.widget;
        if (target_ && target_->isVisible() && target_->isEnabled())
            send(*target_, *next.event);
    }
}

// What the widget does may bring a wait for the engine or a dialog, and more input with it.
void InputLock::send(QWidget& widget, QEvent& event) {
    const QPointer<QWidget> receiver = &widget, focusBefore = QApplication::focusWidget();
    const auto deliver = [this, &receiver](QEvent& part) {
        const QScopedValueRollback sending(sent_, &std::as_const(part));
        if (receiver)
            QApplication::sendEvent(receiver, &part);
    };
    if (!isPress(event.type())) {
        deliver(event);
    } else {
        const auto& press = static_cast<const QMouseEvent&>(event);
        QMouseEvent release(QEvent::MouseButtonRelease, press.position(), press.globalPosition(), press.button(),
                            Qt::NoButton, press.modifiers());
        widget.setFocus(Qt::MouseFocusReason);
        deliver(event);
        deliver(release);
    }
    if (isPress(event.type()) || QApplication::focusWidget() != focusBefore)
        target_ = QApplication::focusWidget();
}
