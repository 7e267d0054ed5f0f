#include "Orvo/src/app/InputLock.h"

#include "Orvo/src/base/ConfigStore.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/HighlightManager.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QComboBox>
#include <QKeyEvent>
#include <QMenuBar>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QToolButton>

namespace {

constexpr int dialogMilliseconds = 50;
// Who clicks later than this has seen that the program works, and only tries whether it answers again.
constexpr int longWorkMilliseconds = 5000;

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

// Undo and Redo: each of several in a row is meant.
bool isStep(const QAction* action) {
    return action && QList<QKeySequence>{{"Ctrl+Z"}, {"Ctrl+Y"}}.contains(action->shortcut());
}

bool isStepButton(const QWidget* widget) {
    const auto* button = qobject_cast<const QToolButton*>(widget);
    return button && isStep(button->defaultAction());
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

// The list under a field. Those of choices have a frame around them.
bool isListOfCompletions(const QWidget* widget) {
    return widget && widget->windowType() == Qt::Popup && widget->inherits("QAbstractItemView");
}

// What a button acts on, where that can change: the object in the editor around it, or what is selected beside it.
QStringList findSubject(const QWidget* button) {
    QStringList selected;
    for (const QWidget* outer = button; selected.isEmpty() && outer && !outer->isWindow();
         outer = outer->parentWidget()) {
        if (const auto* editor = qobject_cast<const ZAQObjectEditor*>(outer))
            return {editor->getPath()};
        for (const QAbstractItemView* view : outer->findChildren<QAbstractItemView*>())
            if (view->isVisible() && view->selectionModel())
                for (const QModelIndex& index : view->selectionModel()->selectedIndexes())
                    selected << index.data().toString();
    }
    return selected;
}

// What a click there means; nothing where clicks don't wait, such as on the items of a tree, which may move.
QStringList findAim(const QWidget* widget, const QMouseEvent& press) {
    const QPoint place = press.position().toPoint();
    if (press.button() != Qt::LeftButton)
        return {};
    const auto textOf = [](const QAction* action) { return action ? QStringList(action->text()) : QStringList(); };
    if (const auto* button = qobject_cast<const QAbstractButton*>(widget))
        return QStringList{button->text(), button->toolTip()} + findSubject(button);
    if (const auto* bar = qobject_cast<const QMenuBar*>(widget))
        return textOf(bar->actionAt(place));
    if (const auto* menu = qobject_cast<const QMenu*>(widget))
        return textOf(menu->actionAt(place));
    if (const auto* tabs = qobject_cast<const QTabBar*>(widget); tabs && tabs->tabAt(place) >= 0)
        return {tabs->tabText(tabs->tabAt(place))};
    return widget->inherits("QComboBox") ? findSubject(widget) << "choices" : QStringList();
}

void giveFocusByClick(QWidget* widget) {
    while (widget && !(widget->focusPolicy() & Qt::ClickFocus))
        widget = widget->isWindow() ? nullptr : widget->parentWidget();
    if (widget)
        widget->setFocus(Qt::MouseFocusReason);
}

} // namespace

InputLock::InputLock(std::function<void()> interrupt) : interrupt_(std::move(interrupt)) {
    qApp->installEventFilter(this);
    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] { handOver(); });
    connect(ConfigStore::instance(), &ConfigStore::processingModeChanged, &timer_,
            [this](bool isOn) { isOn ? work_.start() : timer_.start(0); });
}

bool InputLock::eventFilter(QObject* watched, QEvent* event) {
    auto* widget = qobject_cast<QWidget*>(watched);
    if (isLeaving(widget, event) || isRestOfHeldClick(widget, event))
        return true;
    if (event->type() == QEvent::Show && sent_ && widget && (widget->isModal() || widget->windowType() == Qt::Popup))
        giveWay();
    // Input goes to a QWindow first, and from there to the widget that it is meant for.
    if (!isInput(event->type()) || watched->isWindowType() || event == sent_)
        return false;
    if (isKey(event, Qt::Key_F1)) {
        HelpServer::showHelpFor(widget);
        return true;
    }
    if (event->type() == QEvent::Shortcut && holdStep(qobject_cast<QAction*>(watched), event))
        return true;
    const bool isStopped = ConfigStore::instance()->isProcessing()
                               ? isKeptOut(widget, event)
                               : !held_.empty() && !isBehindDialog() && widget && hold(widget, event);
    if (isPress(event->type())) {
        isPressStopped_ = isStopped;
        settleFocus(isStopped);
    }
    if (isStopped)
        return true;
    if (event->type() == QEvent::MouseButtonPress)
        HighlightManager::instance()->buttonPressed(watched);
    if (isPress(event->type()) && isListOfCompletions(widget))
        clickBeside(*widget, *static_cast<QMouseEvent*>(event));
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

// A release without its press could tick what has come to lie there.
bool InputLock::isRestOfHeldClick(const QWidget* widget, const QEvent* event) {
    return widget && event->type() == QEvent::MouseButtonRelease && event != sent_ &&
           std::exchange(isPressStopped_, false);
}

// To a dialog or menu that opens in answer to held input, and has an event loop of its own. What the user has done
// after a click wasn't meant for what that opens.
void InputLock::giveWay() {
    if (isPress(sent_->type()) || sent_->type() == QEvent::MouseButtonRelease)
        held_.clear();
    sent_ = nullptr;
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
    if (isKey(event, Qt::Key_Escape)) {
        forgetClicks();
        interrupt_();
    } else if (isKey(event, Qt::CTRL | Qt::Key_C)) {
        ConfigStore::instance()->exitProcessingMode();
    } else if (widget && isActive(widget)) {
        return false;
    } else if (widget) {
        hold(widget, event);
    }
    return true;
}

bool InputLock::isActive(const QWidget* widget) const {
    return widget->inherits("QOpenGLWidget") || std::ranges::any_of(active_, [widget](const QWidget* active) {
               return active && (active == widget || active->isAncestorOf(widget));
           });
}

// ---- Typing ahead

// False for what isn't kept, such as a click on a free place and what is typed after it.
bool InputLock::hold(QWidget* widget, const QEvent* event) {
    const bool isClick = isPress(event->type());
    QStringList aim;
    if (isClick) {
        if (!takesText(widget) && (!held_.empty() || isStepButton(widget) || work_.elapsed() < longWorkMilliseconds))
            aim = findAim(widget, *static_cast<const QMouseEvent*>(event));
        isElsewhere_ = !takesText(widget) && aim.isEmpty();
    } else if (isTyping(event->type())) {
        widget = typedInto(widget);
        if (held_.empty() && !takesText(widget))
            return false;
    } else {
        return false;
    }
    if (isElsewhere_)
        return false;
    if (!aim.isEmpty() && !held_.empty() && held_.back().widget == widget && held_.back().aim == aim &&
        !isStepButton(widget))
        return true; // the same again, out of impatience
    QWidget* focus = isClick ? QApplication::focusWidget() : widget;
    const bool isSameFocus = !held_.empty() && focus == focus_;
    focus_ = focus;
    held_.push_back({isClick || !isSameFocus ? widget : nullptr, std::unique_ptr<QEvent>(event->clone()), aim, {}});
    if (event->isInputEvent()) // or its commands would count as a part of the step before
        static_cast<QInputEvent*>(held_.back().event.get())->setTimestamp(0);
    return true;
}

bool InputLock::holdStep(QAction* action, const QEvent* event) {
    if (!isStep(action) || isElsewhere_ || (held_.empty() && !ConfigStore::instance()->isProcessing()))
        return false;
    focus_ = nullptr;
    held_.push_back({QApplication::activeWindow(), std::unique_ptr<QEvent>(event->clone()), {action->text()}, action});
    return true;
}

// Who stops the work doesn't want what he has pressed since, either.
void InputLock::forgetClicks() {
    std::erase_if(held_, [](const HeldInput& input) { return !input.aim.isEmpty(); });
}

// The window system keeps the click to itself.
void InputLock::clickBeside(const QWidget& completions, const QMouseEvent& press) {
    const QPointF place = press.globalPosition();
    QWidget* below = QApplication::widgetAt(place.toPoint());
    if (completions.rect().contains(press.position().toPoint()) || !below || !completions.focusProxy() ||
        below->window() != completions.focusProxy()->window())
        return;
    held_.push_back({below,
                     std::make_unique<QMouseEvent>(press.type(), below->mapFromGlobal(place), place, press.button(),
                                                   press.buttons(), press.modifiers()),
                     {},
                     {}});
    timer_.start(0);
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
        if (next.event->type() == QEvent::Shortcut) {
            engine().beginStep();
            if (next.shortcut && next.shortcut->isEnabled())
                send(*next.shortcut, *next.event);
            continue;
        }
        if (target_ && !next.aim.isEmpty() &&
            findAim(target_, *static_cast<QMouseEvent*>(next.event.get())) != next.aim)
            target_ = nullptr; // something else is there now
        if (target_ && target_->isVisible() && target_->isEnabled())
            send(*target_, *next.event);
    }
}

// What the receiver does may bring a wait for the engine or a dialog, and more input with it.
void InputLock::send(QObject& object, QEvent& event) {
    const QPointer<QObject> receiver = &object;
    const QPointer<QWidget> focusBefore = QApplication::focusWidget();
    const auto deliver = [this, &receiver](QEvent& part) {
        const QScopedValueRollback sending(sent_, &std::as_const(part));
        if (receiver)
            QApplication::sendEvent(receiver, &part);
    };
    if (!isPress(event.type())) {
        deliver(event);
    } else {
        const auto& press = static_cast<const QMouseEvent&>(event);
        auto* widget = static_cast<QWidget*>(&object);
        giveFocusByClick(widget);
        deliver(event);
        QMouseEvent release(QEvent::MouseButtonRelease, press.position(), press.globalPosition(), press.button(),
                            Qt::NoButton, press.modifiers());
        deliver(release);
    }
    if (isPress(event.type()) || QApplication::focusWidget() != focusBefore)
        target_ = QApplication::focusWidget();
}
