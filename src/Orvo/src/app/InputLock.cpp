#include "Orvo/src/app/InputLock.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/HighlightManager.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QStatusBar>
#include <QWindow>

// Of Qt, where keys become shortcuts: the widget is asked whether it needs the key, and otherwise the shortcut runs.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong time, int key, Qt::KeyboardModifiers modifiers,
                                               const QString& text, bool isRepeated, ushort count);
QT_END_NAMESPACE

namespace {

constexpr int pollMilliseconds = 10;
constexpr int typingPauseMilliseconds = 700;
constexpr int statusMilliseconds = 6000;
constexpr int activationMilliseconds = 500;

bool isPress(const QEvent& event) {
    return event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
}

bool isMouse(const QEvent& event) {
    return isPress(event) || event.type() == QEvent::MouseMove || event.type() == QEvent::MouseButtonRelease;
}

bool isKey(const QEvent& event) {
    return event.type() == QEvent::KeyPress || event.type() == QEvent::ShortcutOverride;
}

// What can't wait.
bool isOtherInput(const QEvent& event) {
    return event.type() == QEvent::Wheel || event.type() == QEvent::ContextMenu || event.type() == QEvent::Drop;
}

bool isModifier(int key) {
    return key == Qt::Key_Shift || key == Qt::Key_Control || key == Qt::Key_Alt || key == Qt::Key_AltGr ||
           key == Qt::Key_Meta || key == Qt::Key_CapsLock || key == Qt::Key_NumLock;
}

bool isReturn(int key) {
    return key == Qt::Key_Return || key == Qt::Key_Enter;
}

bool isArrow(int key) {
    return key == Qt::Key_Left || key == Qt::Key_Up || key == Qt::Key_Right || key == Qt::Key_Down;
}

bool isText(const QString& text) {
    return !text.isEmpty() && text[0].isPrint();
}

// Text and steps through a list only follow the cursor.
bool isCommandKey(const QKeyEvent& key) {
    return (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) ||
           (!key.text().isEmpty() && !isText(key.text()));
}

// What tells of the work, or asks about it.
bool isMessage(const QWidget* window) {
    return window->inherits("QMessageBox") || window->inherits("QProgressDialog") ||
           window->objectName() == "Error Or Warning Message Viewer";
}

// Unlike one that can only be read.
bool isQuestion(const QWidget* window) {
    const auto* box = qobject_cast<const QMessageBox*>(window);
    if (!box)
        return false;
    const qsizetype answers = box->buttons().size() - !box->detailedText().isEmpty(); // that one shows the details
    return answers > 1 && (!box->defaultButton() || box->defaultButton() != box->escapeButton());
}

// The list under a field. Those of choices have a frame around them.
bool isListOfCompletions(const QWidget& widget) {
    return widget.windowType() == Qt::Popup && widget.inherits("QAbstractItemView");
}

// Where Qt will send the click, which moves the focus before any widget sees it.
QWidget* widgetAt(const QWindow& window, const QMouseEvent& event) {
    QWidget* top = QApplication::activePopupWidget() ? nullptr : QWidget::find(window.winId());
    QWidget* child = top ? top->childAt(event.position().toPoint()) : nullptr;
    return child ? child : top;
}

// Undo and Redo belong to a field as long as it holds typing that its object lacks.
bool isForWindow(const QKeyEvent& key) {
    const bool isRedo = key.keyCombination() == (Qt::CTRL | Qt::Key_Y);
    if (!isRedo && key.keyCombination() != (Qt::CTRL | Qt::Key_Z))
        return false;
    const QWidget *field = QApplication::focusWidget(), *editor = field;
    while (editor && !editor->inherits("ZAQObjectEditor"))
        editor = editor->parentWidget();
    const auto* line = qobject_cast<const QLineEdit*>(field);
    return editor && !static_cast<const ZAQObjectEditor*>(editor)->hasUnappliedEdits() &&
           !(isRedo && line && line->isRedoAvailable());
}

constexpr auto isClick = [](const auto& input) { return std::holds_alternative<HeldClick>(input); };
constexpr auto isGivenUp = [](const auto& input) {
    const auto* click = std::get_if<HeldClick>(&input);
    return click && click->isGivenUp();
};

} // namespace

InputLock::InputLock(std::function<void()> interrupt) : interrupt_(std::move(interrupt)) {
    qApp->installEventFilter(this);
    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] { carryOut(); });
    connect(ConfigStore::instance(), &ConfigStore::processingModeChanged, &timer_,
            [this](bool isOn) { isLifted_ = !isOn && engine().isProcessing(); });
}

// Only what comes from the user is spontaneous.
bool InputLock::eventFilter(QObject* watched, QEvent* event) {
    auto* widget = qobject_cast<QWidget*>(watched);
    if (event->type() == QEvent::ShortcutOverride && isForWindow(*static_cast<QKeyEvent*>(event)))
        return true;
    if (event->type() == QEvent::InputMethod && widget) {
        const QString text = static_cast<QInputMethodEvent*>(event)->commitString();
        return takeKey(*widget, QKeyEvent(QEvent::KeyPress, Qt::Key_unknown, {}, text));
    }
    if (event->type() == QEvent::Paint && widget)
        HeldClick::rememberDrawnItems(*widget);
    if (event->type() == QEvent::Show && isQuestion(widget))
        dropKeys();
    if (event->spontaneous()) {
        if (isMouse(*event) && watched->isWindowType())
            widget = widgetAt(*static_cast<QWindow*>(watched), *static_cast<QMouseEvent*>(event));
        if (widget && isMouse(*event) &&
            takeMouse(*widget, *static_cast<QMouseEvent*>(event), !watched->isWidgetType()))
            return true;
        if (widget && isKey(*event) && takeKey(*widget, *static_cast<QKeyEvent*>(event))) {
            event->accept(); // so that no shortcut takes the key
            return true;
        }
        if (widget && isOtherInput(*event) && ConfigStore::instance()->isProcessing() && !isActive(*widget) &&
            !isMessage(widget->window()))
            return true;
    }
    if (event->type() == QEvent::MouseButtonPress && watched->isWidgetType())
        HighlightManager::instance()->buttonPressed(watched);
    return false;
}

void InputLock::takeInput() {
    const QScopedValueRollback taking(isTaking_, true);
    QCoreApplication::processEvents();
    opening_.start();
}

// ---- What comes from the user. True: it waits, or was for this class.

bool InputLock::takeMouse(QWidget& widget, const QMouseEvent& event, bool isAtWindow) {
    const auto before = std::ranges::find_if(held_.rbegin(), held_.rend(), isClick);
    if (!isPress(event)) {
        if (isPressHeld_ && before != held_.rend())
            std::get<HeldClick>(*before).release(event.globalPosition());
        return std::exchange(isPressHeld_, isPressHeld_ && event.buttons());
    }
    HeldClick click(widget, event, before == held_.rend());
    isPressHeld_ = (isAtWindow && click.aimAtDrawnItem()) || (!isActive(widget) && isHeldBack(widget, true));
    if (isPressHeld_)
        holdClick(click);
    else if (isListOfCompletions(widget))
        clickBeside(widget, event);
    else {
        last_ = click;
        if (hasInput()) { // the widget has its click, but the keys after it wait with all others
            click.giveUp();
            hold(click);
        }
    }
    lastKey_ = {};
    return isPressHeld_;
}

// Qt asks the widget first whether a key may be a shortcut, and sends the key itself when it is none.
bool InputLock::takeKey(QWidget& widget, const QKeyEvent& key) {
    const bool isPressed = key.type() == QEvent::KeyPress;
    if (isPressed && key.keyCombination() == QKeyCombination(Qt::Key_F1)) {
        HelpServer::showHelpFor(&widget);
        return true;
    }
    if (isModifier(key.key()))
        return false;
    if (widget.window()->windowType() == Qt::Popup) {
        if (isPressed && !widget.isVisible())
            return takeKeyOfClosedList(*widget.window(), key);
        if (!isPressed && widget.isVisible())
            offeredToList_ = key.timestamp();
    }
    if (command_ == Command::announced) {
        const bool isStillAsked =
            !isPressed && key.timestamp() == announced_; // the parents of the widget, about this key
        if (!isStillAsked)
            command_ = Command::running;
        if (isPressed || isStillAsked)
            return false;
    }
    QWidget* window = widget.window();
    const Fate fate = fateOf(key, *window);
    if (!isReturn(key.key()) || !isReturn(lastKey_.key) || !followsLastKey(key)) // of several the first one counts
        lastKey_ = {key.key(), key.timestamp(), fate};
    if (fate == Fate::usual && !isHeldBack(widget, isCommandKey(key))) {
        if (!isPressed && isCommandKey(key)) {
            command_ = Command::announced;
            announced_ = key.timestamp();
            timer_.start(0);
        }
        return false;
    }
    if (!isPressed || fate == Fate::dropped || (fate == Fate::usual && isCommandToLock(key)))
        return true;
    while (isMessage(window) && window->parentWidget())
        window = window->parentWidget()->window();
    hold(HeldKey{key.key(), key.modifiers(), key.text(), window, key.timestamp(), fate == Fate::behindMessage});
    return true;
}

// Who types fast has pressed it while the list was still open, or closing: it is for what lies behind.
bool InputLock::takeKeyOfClosedList(const QWidget& list, const QKeyEvent& key) {
    if (key.timestamp() == offeredToList_)
        return true; // the list has taken it when Qt asked, and closed; the editor around would take it too
    const QWidget* behind = list.focusProxy() ? list.focusProxy() : list.parentWidget();
    hold(HeldKey{key.key(), key.modifiers(), key.text(), behind ? behind->window() : &mainWindow(), key.timestamp(),
                 false});
    return true;
}

bool InputLock::isCommandToLock(const QKeyEvent& key) {
    if (!ConfigStore::instance()->isProcessing())
        return false;
    if (key.keyCombination() == QKeyCombination(Qt::Key_Escape)) {
        forgetCommands();
        interrupt_();
        return true;
    }
    const bool isLift = key.keyCombination() == (Qt::CTRL | Qt::Key_C);
    if (isLift)
        ConfigStore::instance()->exitProcessingMode();
    return isLift;
}

// The window system keeps the click to itself.
void InputLock::clickBeside(const QWidget& completions, const QMouseEvent& press) {
    QWidget* below = QApplication::widgetAt(press.globalPosition().toPoint());
    if (completions.rect().contains(completions.mapFromGlobal(press.globalPosition()).toPoint()) || !below ||
        !completions.focusProxy() || below->window() != completions.focusProxy()->window())
        return;
    hold(HeldClick(*below, press, false));
    isPressHeld_ = true;
}

// ---- What waits, and for what

// Also in the moment before the lock, when the window doesn't show yet what the last click or key has done.
bool InputLock::isEngineAwaited() const {
    return isTaking_ || ConfigStore::instance()->isProcessing() ||
           (!engine().isSettled() && !isLifted_ && !QApplication::activeModalWidget());
}

bool InputLock::isActive(const QWidget& widget) const {
    return widget.inherits("QOpenGLWidget") || std::ranges::any_of(active_, [&widget](const QWidget* active) {
               return active && (active == &widget || active->isAncestorOf(&widget));
           });
}

// The 3-D view takes text at once only while nothing waits: else it may be for the field that was clicked before it.
bool InputLock::isHeldBack(const QWidget& widget, bool isCommand) const {
    const bool waitsForEngine =
        isCommand ? isEngineAwaited() : ConfigStore::instance()->isProcessing() && !isActive(widget);
    return !isMessage(widget.window()) && (waitsForEngine || isTaking_ || command_ != Command::none || hasInput());
}

// Whoever types text into a message hasn't seen it yet. Nor does he answer a question with a Return that ends such
// text, however late it comes, or that is one too many.
InputLock::Fate InputLock::fateOf(const QKeyEvent& key, const QWidget& window) const {
    if (key.key() == Qt::Key_Escape || (key.modifiers() & Qt::AltModifier))
        return Fate::usual;
    const bool isDropped = lastKey_.fate == Fate::dropped, goesOn = followsLastKey(key);
    if (goesOn && isDropped)
        return Fate::dropped;
    if (!isMessage(&window))
        return Fate::usual;
    const bool isTyped = isText(key.text()) && key.key() != Qt::Key_Space && !(key.modifiers() & Qt::ControlModifier) &&
                         window.inherits("QMessageBox");
    if (isQuestion(&window)) {
        const bool isOneTooMany = key.isAutoRepeat() || (isReturn(lastKey_.key) ? goesOn : isDropped);
        return isTyped || (isReturn(key.key()) && isOneTooMany) ? Fate::dropped : Fate::usual;
    }
    const auto* box = qobject_cast<const QMessageBox*>(&window);
    const bool isStep = isArrow(key.key()) && box && box->buttons().size() == 1; // from cell to cell
    return isTyped || isStep || (goesOn && lastKey_.fate == Fate::behindMessage) ? Fate::behindMessage : Fate::usual;
}

bool InputLock::followsLastKey(const QKeyEvent& key) const {
    return key.timestamp() > 0 && key.timestamp() < lastKey_.time + typingPauseMilliseconds;
}

// Keys go on in a dialog that the input before them has opened, but they never answer a message.
bool InputLock::isBehindDialog() const {
    const QWidget* dialog = QApplication::activeModalWidget();
    if (!dialog || held_.empty())
        return false;
    const auto* click = std::get_if<HeldClick>(&held_.front());
    return click ? !click->isGivenUp() && click->widget() && click->widget()->window() != dialog : isMessage(dialog);
}

void InputLock::hold(HeldInput input) {
    held_.push_back(std::move(input));
    if (!timer_.isActive())
        timer_.start(pollMilliseconds);
}

// Who sees no answer clicks again. That must not take back what the first click does.
void InputLock::holdClick(HeldClick click) {
    const auto last = std::ranges::find_if_not(held_.rbegin(), held_.rend(), isGivenUp);
    const auto* before = last == held_.rend() ? nullptr : std::get_if<HeldClick>(&*last);
    if (before && click.isToggle() && click.isSameAs(*before))
        click.giveUp();
    hold(std::move(click));
}

// Who stops the work wants nothing else of what he has asked for since. What he has typed before that stays.
void InputLock::forgetCommands() {
    const auto isCommand = [](const HeldInput& input) {
        const auto* click = std::get_if<HeldClick>(&input);
        return click ? !click->isInText() : !isText(std::get<HeldKey>(input).text);
    };
    held_.erase(std::ranges::find_if(held_, isCommand), held_.end());
}

// Up to the next click. What they were meant for doesn't come.
void InputLock::dropKeys() {
    const auto click =
        std::ranges::find_if(held_, [](const HeldInput& input) { return isClick(input) && !isGivenUp(input); });
    const auto* last = held_.empty() ? nullptr : std::get_if<HeldKey>(&held_.back());
    if (click == held_.end() && last)
        lastKey_ = {last->key, last->time, Fate::dropped};
    held_.erase(held_.begin(), click);
}

// ---- Afterwards

// One that has just opened selects its text once more when the window system activates it.
bool InputLock::isDialogComing() const {
    const QWidget* dialog = QApplication::activeModalWidget();
    return dialog && QApplication::activeWindow() != dialog && opening_.isValid() &&
           opening_.elapsed() < activationMilliseconds;
}

// One in each turn of the event loop, to which a widget may leave a part of its answer.
void InputLock::carryOut() {
    const bool isCommandOver = std::exchange(command_, Command::none) == Command::none;
    if (held_.empty())
        return;
    if (!isCommandOver) // what it has left to this turn comes first
        return timer_.start(0);
    timer_.start(pollMilliseconds); // a dialog that this one opens has an event loop of its own
    if (isEngineAwaited() || (isPressHeld_ && QGuiApplication::mouseButtons()))
        return;
    const auto* click = std::get_if<HeldClick>(&held_.front());
    const bool isInFront = QApplication::activeModalWidget() || QApplication::activePopupWidget();
    if (click && isInFront && (click->isGivenUp() || (last_ && click->isSameAs(*last_))))
        held_.pop_front(); // what it was to open is there, or has come before it
    else if (isBehindDialog() || isDialogComing())
        return;
    else
        carryOutNext();
    timer_.start(0);
}

void InputLock::carryOutNext() {
    const HeldInput next = std::move(held_.front());
    held_.pop_front();
    if (!QApplication::activeModalWidget())
        opening_.start();
    if (const auto* click = std::get_if<HeldClick>(&next)) {
        for (QWidget* popup = QApplication::activePopupWidget();
             popup && click->widget() && popup != click->widget()->window() && popup->close();)
            popup = QApplication::activePopupWidget();
        last_ = *click;
        if (click->carryOut())
            return;
        dropKeys();
        mainWindow().statusBar()->showMessage(
            QUserMsg("What you clicked while the engine worked is no longer there; the click was ignored."),
            statusMilliseconds);
    } else {
        std::get<HeldKey>(next).carryOut();
    }
}

void InputLock::HeldKey::carryOut() const {
    QWidget* window = QApplication::activePopupWidget();
    if (!window)
        window = QApplication::activeModalWidget();
    if (!window)
        window = typedInto && typedInto->isVisible() ? typedInto : &mainWindow();
    QPointer<QWidget> receiver = window->focusWidget() ? window->focusWidget() : window;
    while (receiver != window && !receiver->isVisible()) // its editor has closed
        receiver = receiver->parentWidget();
    if (isFromMessage && (receiver->inherits("QOpenGLWidget") || receiver->inherits("QAbstractButton")))
        return; // it was typed as text, not as a command
    if (isFromMessage && isArrow(key) && !receiver->inherits("QTableView"))
        return; // it would change a value that nobody looks at
    if (qt_sendShortcutOverrideEvent(receiver, 0, key, modifiers, text, false, 1))
        return;
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, modifiers, text);
        if (receiver)
            QApplication::sendEvent(receiver, &event);
    }
}
