/*
 * Drives the window from a test as a person would, finding things by the text they show. Most
 * steps look for a widget and then hand an action to perform(), which posts it to the event loop
 * on the stack of EventLoopFiber and gives that loop turns until isAtRest() holds. An action that
 * opens a modal dialog does not return before the dialog closes; runningActions_ still counts it,
 * and the next step can work in the dialog. What cannot be found ends in fail(), which throws.
 */
#include "Orvo/journey/User.h"

#include "ogl/window/GLWindow.h"
#include "Orvo/journey/EventLoopFiber.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/System/SignalHandler.h"

#include <clocale>
#include <iostream>
#include <QAbstractSpinBox>
#include <QDeadlineTimer>
#include <QFileDialog>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QProcess>
#include <QScopedValueRollback>
#include <QScreen>
#include <QTest>

namespace {

constexpr int patienceMilliseconds = 90'000;

void makeApplication() {
    // Static, as QApplication keeps references to the count and the arguments for as long as it
    // lives.
    static int count = 1;
    static char name[] = "journey";
    static char* arguments[] = {name, nullptr};
    if (qApp)
        return;
    new QApplication(count, arguments); // lives as long as the process
    // Must follow the construction of QApplication, which on Unix takes the locale from the
    // environment; a decimal comma would then upset the C functions that read and write numbers.
    std::setlocale(LC_NUMERIC, "C");
    // Windows are closed and made anew by restart(), and the application has to outlive them.
    QApplication::setQuitOnLastWindowClosed(false);
    yol::SignalHandler::addDefaultSignalHandler();
}

// As the user reads it: without the marks of mnemonics, and without dots or a colon at the end.
QString plain(QString text) {
    // "&Save As..." becomes "Save As", and "&&" becomes a single "&".
    static const QRegularExpression mnemonic("&(.)"), ending(R"((\.\.\.|:)?\s*$)");
    return text.replace(mnemonic, "\\1").remove(ending).trimmed();
}

QRect placeOf(const QWidget* widget) {
    return {widget->mapToGlobal(QPoint()), widget->size()};
}

bool isTextField(const QWidget* widget) {
    return widget->inherits("QLineEdit") || widget->inherits("QPlainTextEdit") || widget->inherits("QTextEdit");
}

// The first property that the widget has decides, even if it is empty. A combo box thus answers
// with its current entry, and a group box with its title.
QString textOf(const QWidget* widget) {
    for (const char* property : {"plainText", "currentText", "text", "title"})
        if (const QVariant text = widget->property(property); text.isValid())
            return text.toString();
    return {};
}

// Searches depth first in column 0 and returns the first item whose text is equal, or an invalid
// index. List models are not descended into: one that ignores the parent in rowCount() would lead
// the search down without end.
QModelIndex findIndex(QAbstractItemModel& model, const QString& text, const QModelIndex& parent = {}) {
    for (int row = 0; row < model.rowCount(parent); ++row) {
        const QModelIndex index = model.index(row, 0, parent);
        if (index.data().toString() == text)
            return index;
        if (const QModelIndex below =
                model.inherits("QAbstractListModel") ? QModelIndex() : findIndex(model, text, index);
            below.isValid())
            return below;
    }
    return {};
}

// Popups count too, since menus and open lists hold the input as modal dialogs do.
int countDialogs() {
    return static_cast<int>(std::ranges::count_if(QApplication::topLevelWidgets(), [](const QWidget* window) {
        return window->isVisible() && (window->isModal() || window->windowType() == Qt::Popup);
    }));
}

// Without a window manager nobody else does it.
void giveFocus(QWidget* widget) {
    QApplication::setActiveWindow(widget->window());
    widget->setFocus();
}

} // namespace

// ---- Start and end

User::User(const QString& results) : directoryBefore_(QDir::currentPath()) {
    makeApplication();
    // From here on relative names lead into the user's own folder; the destructor restores the
    // former directory.
    QDir::setCurrent(folder_.path());
    // The environment must be set before restart(), which reloads the preferences and builds the
    // window.
    qputenv("YOL_PREFERENCES_DIR", file("preferences").toUtf8());
    qputenv("XDG_STATE_HOME", file("state").toUtf8());
    qputenv("YOL_ENGINE_PROGRAM", LUMORA_BIN "/engine");
    // Needed before restart(), as all its waiting runs through this loop.
    loop_ = std::make_unique<EventLoopFiber>();
    restart(results.isEmpty() ? QStringList() : QStringList{"-f", makeResults(results)});
    // He accepts the questions and notices of the load as they are; these can be turned off, unlike errors.
    while (QApplication::activeModalWidget() && !visible<QCheckBox>().isEmpty())
        press("OK");
    if (box().startsWith("Report Template"))
        press("No");
}

User::~User() noexcept(false) {
    // Must be read before stop(), which hides the dialogs.
    const QString unexpected = box();
    stop();
    // The fiber may end only when no dialog is open any more, so stop() comes first.
    loop_.reset();
    QDir::setCurrent(directoryBefore_);
    // Throwing while another exception is unwinding would terminate the process, so the box is
    // then passed over in favour of the first failure.
    if (!unexpected.isEmpty() && std::uncaught_exceptions() == 0)
        throw std::runtime_error("The journey ends with a box: " + unexpected.toStdString());
}

// A name that is already absolute comes back as it is, so the path from makeResults() can be given
// to chooseFile() as well as a bare name.
QString User::file(const QString& name) const {
    return QDir(folder_.path()).absoluteFilePath(name);
}

// Without a name the file is called after its kind: "stage" gives stage.res in the user's folder.
QString User::makeResults(const QString& kind, const QString& name) const {
    const QString path = file(name.isEmpty() ? kind + ".res" : name);
    QProcess maker;
    maker.start(LUMORA_BIN "/makeresults", {kind, path});
    if (!maker.waitForFinished(patienceMilliseconds) || maker.exitCode() != 0)
        throw std::runtime_error("makeresults failed: " + maker.readAllStandardError().toStdString());
    return path;
}

// Ends the running window, if there is one, and starts another in the same process and folder. The
// preferences are read again because their instance outlives the window. The files are opened
// within perform(), so a question during the load leaves its dialog open for the next step.
User& User::restart(const QStringList& arguments) {
    stop();
    yol::Preferences::instance()->reload();
    CommandLine line;
    line.parse(arguments, std::cerr);
    // Stands for a window that has not finished yet.
    exitCode_ = -1;
    store_ = std::make_unique<ConfigStore>(line);
    window_ = std::make_unique<AppWindow>();
    QObject::connect(window_.get(), &AppWindow::finished, [this](int code) { exitCode_ = code; });
    window_->initialize();
    if (!QTest::qWaitForWindowExposed(window_.get(), patienceMilliseconds))
        fail("the main window");
    QApplication::setActiveWindow(window_.get());
    return perform([this] { window_->openStartFiles(); });
}

void User::stop() {
    if (!window_)
        return;
    window_->quitApplication(0);
    // Hiding a dialog ends its own event loop, so that the action that opened it can return.
    // Nested dialogs can only end from the innermost outwards, hence the front one goes first.
    // After ten seconds the rest is given up.
    for (const QDeadlineTimer patience(10'000);
         (runningActions_ > 0 || countDialogs() > 0) && !patience.hasExpired();) {
        if (countDialogs() > 0)
            frontWindows().first()->hide();
        loop_->runFor(1);
    }
    loop_->runFor(1);
    // The window goes before the store, the reverse of the order in which restart() made them.
    window_.reset();
    store_.reset();
}

// ---- Steps

User& User::perform(std::function<void()> action) {
    // After a slow question of the test, input stays locked until the next turn of the event loop.
    if (waitsForEngine_ && runningActions_ == 0 && store_ && store_->isProcessing() && engine().isIdle())
        waitUntil([this] { return !store_->isProcessing(); }, "the end of the input lock");
    // Counted before the action is posted; otherwise isAtRest() could find the program calm before
    // the action has even begun.
    ++runningActions_;
    // The action runs in a turn of the event loop and thus on the fiber's stack. If it opens a
    // modal dialog, only the fiber is held up, and the count goes down when the dialog has closed.
    QMetaObject::invokeMethod(
        qApp,
        [this, action = std::move(action)] {
            if (EngineInterface::instance())
                engine().beginStep(); // not all that a test does comes from mouse or keyboard
            action();
            --runningActions_;
        },
        Qt::QueuedConnection);
    // Twice in a row, for what one slot has left to the next turn of the event loop.
    int calmTurns = 0;
    // Ends at the third calm check in a row; a single check without calm sets the count back to 0.
    return waitUntil([&] { return (calmTurns = isAtRest() ? calmTurns + 1 : 0) > 2; }, "the program to come to rest");
}

// Within the steps the engine may still be at work when a step returns. The former setting comes
// back even if a step throws.
void User::withoutWaiting(const std::function<void()>& steps) {
    const QScopedValueRollback hurry(waitsForEngine_, false);
    steps();
}

// Rest means that nothing more will happen without the user. Each open dialog may hold up one
// action: after a click that opened a dialog, one action and one dialog are at rest, while a
// second action in that dialog makes two against one and must end first. With no dialog open, all
// actions must be done and the engine settled with no errors left to show, unless the program has
// ended.
bool User::isAtRest() const {
    const int dialogs = countDialogs();
    if (waitsForEngine_ && window_ && window_->hasHeldInput())
        return false;
    if (dialogs > 0 || !waitsForEngine_)
        return runningActions_ <= dialogs && (engine().isIdle() || !waitsForEngine_);
    return runningActions_ == 0 && (hasEnded() || (engine().isSettled() && !window_->hasPendingErrors()));
}

// The loop gets at least one turn before the condition is first checked, so that posted actions
// have a chance to start.
User& User::waitUntil(const std::function<bool()>& condition, const QString& what) {
    const QDeadlineTimer patience(patienceMilliseconds);
    do {
        if (patience.hasExpired())
            fail("an end of the wait for " + what);
        loop_->runFor(2);
    } while (!condition());
    return *this;
}

// What the user can reach now: an open popup alone, else the modal dialog alone, else all visible
// windows.
QWidgetList User::frontWindows() {
    if (QWidget* popup = QApplication::activePopupWidget())
        return {popup};
    if (QWidget* modal = QApplication::activeModalWidget())
        return {modal};
    QWidgetList windows = QApplication::topLevelWidgets();
    windows.removeIf([](const QWidget* window) { return !window->isVisible(); });
    // The main window goes last, so that a search meets the windows lying above it first; the
    // others keep their order.
    std::ranges::stable_partition(windows, [](const QWidget* window) { return window != MainWindowIF::instance(); });
    return windows;
}

// Always throws. The message tells what stood in front, either the message box or the texts of the
// visible widgets and the entries of menus, so that a failed journey can be understood from its
// log.
void User::fail(const QString& what) {
    QStringList texts;
    for (const QWidget* widget : visible<QWidget>())
        texts << plain(textOf(widget)).left(60);
    for (const QWidget* window : frontWindows())
        for (const QAction* entry : window->actions())
            texts << plain(entry->text());
    texts.removeAll("");
    const QString front = box().isEmpty() ? texts.join(" | ") : "the box " + box();
    throw std::runtime_error(("The user does not find " + what + ". In front: " + front).toStdString());
}

// ---- Menus

QAction* User::findEntry(const QStringList& menuPath) {
    // A modal dialog blocks the menu bar, but a menu opened from within the dialog can be used.
    if (QApplication::activeModalWidget() && !QApplication::activePopupWidget())
        fail("the menus");
    // The path begins in the open popup, if there is one, and otherwise in the menu bar.
    QWidget* menu = QApplication::activePopupWidget() ? QApplication::activePopupWidget() : window_->menuBar();
    QAction* found = nullptr;
    for (const QString& text : menuPath) {
        // An entry in the middle of the path without a submenu leads nowhere.
        if (found && !(menu = found->menu()))
            return nullptr;
        // Menus may fill or enable their entries only when they are about to show, so the signal
        // must come before the entries are read.
        if (found)
            Q_EMIT found->menu()->aboutToShow();
        const QList<QAction*> entries = menu->actions();
        // Hidden and disabled entries do not count. A "&" in the wanted text is doubled first,
        // because plain() would take a single one for the mark of a mnemonic and drop it.
        const auto entry = std::ranges::find_if(entries, [&text](const QAction* action) {
            return action->isVisible() && action->isEnabled() &&
                   plain(action->text()) == plain(QString(text).replace("&", "&&"));
        });
        if (entry == entries.end())
            return nullptr;
        found = *entry;
    }
    return found;
}

bool User::offers(const QStringList& menuPath) {
    return findEntry(menuPath) != nullptr;
}

User& User::menuPath(const QStringList& texts) {
    QAction* entry = findEntry(texts);
    if (!entry)
        fail("the menu entry " + texts.join(" > "));
    // With no menu open the entry is triggered directly, without showing any menu.
    QMenu* open = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    if (!open)
        return perform([entry] { entry->trigger(); });
    // By the keyboard, so that whoever has opened the menu learns what was chosen.
    return perform([open, texts]() mutable {
        for (const QString& text : texts) {
            const QList<QAction*> entries = open->actions();
            QAction* next = *std::ranges::find(entries, plain(text), [](const QAction* a) { return plain(a->text()); });
            // Return is pressed in the menu that holds the last entry; on the way there each
            // entry's submenu takes the place of the open menu.
            open->setActiveAction(next);
            if (!next->menu())
                return QTest::keyPress(open, Qt::Key_Return);
            open = next->menu();
        }
    });
}

// ---- Buttons and fields

User& User::press(const QString& text) {
    QList<QAbstractButton*> buttons = visible<QAbstractButton>(); // those of tool bars show no text: they come last
    // A button in a dialog thus wins over a tool button of the same name, and each group keeps its
    // order.
    std::ranges::stable_partition(buttons,
                                  [](const QAbstractButton* button) { return !button->inherits("QToolButton"); });
    for (QAbstractButton* button : buttons)
        if (button->isEnabled() && (plain(button->text()) == text || plain(button->toolTip()) == text))
            return perform([button] {
                // click() alone moves no focus, and a field that was being edited would not learn
                // that the user has left it.
                if (button->focusPolicy() & Qt::ClickFocus)
                    giveFocus(button);
                button->click();
            });
    fail("the button " + text);
}

// Finds whatever can be checked by its text or title, group boxes included. If it is already in
// the wanted state nothing is pressed, as Space would turn it over.
User& User::check(const QString& text, bool isOn) {
    for (QWidget* widget : visible<QWidget>())
        if (widget->isEnabled() && widget->property("checkable").toBool() && plain(textOf(widget)) == text)
            return widget->property("checked").toBool() == isOn ? *this : perform([widget] {
                giveFocus(widget);
                QTest::keyClick(widget, Qt::Key_Space);
            });
    fail("the check box " + text);
}

User& User::tab(const QString& title) {
    for (QTabBar* bar : visible<QTabBar>())
        for (int i = 0; i < bar->count(); ++i)
            if (plain(bar->tabText(i)) == title && bar->isTabVisible(i) && bar->isTabEnabled(i))
                return perform([bar, i] { bar->setCurrentIndex(i); });
    fail("the tab " + title);
}

// Finds a field by where it lies on the screen relative to its label, since the two need not be
// linked in code. With an empty label the number counts through all visible fields of the kind;
// otherwise it counts those near the label from left to right. Null if there is none.
QWidget* User::findField(const QString& label, int field, bool isChoice) {
    QWidgetList fields = visible<QWidget>();
    fields.removeIf([isChoice](const QWidget* w) { return isChoice ? !w->inherits("QComboBox") : !isTextField(w); });
    if (label.isEmpty())
        return fields.value(field);
    for (const QLabel* each : visible<QLabel>()) {
        if (plain(each->text()) != label)
            continue;
        const QRect named = placeOf(each);
        // For a label from y = 100 to 119, a field beside it starts at 111 or higher up and ends
        // at 100 or lower down. One below it starts between 101 and 138, less than the label's
        // height under its lower edge.
        const auto isBeside = [&named](const QRect& r) {
            return r.left() > named.left() && r.top() <= named.center().y() + 2 && r.bottom() >= named.top();
        };
        const auto isBelow = [&named](const QRect& r) {
            return r.top() > named.top() && r.top() - named.bottom() < named.height();
        };
        // Fields below are considered only if those beside the label are too few for the wanted
        // number.
        for (const bool looksBeside : {true, false}) {
            QWidgetList near = fields;
            near.removeIf([&](const QWidget* w) {
                return w->window() != each->window() || !(looksBeside ? isBeside(placeOf(w)) : isBelow(placeOf(w)));
            });
            std::ranges::sort(near, {}, [](const QWidget* w) { return placeOf(w).left(); });
            if (field < near.size())
                return near[field];
        }
    }
    return nullptr;
}

// Replaces what the field holds, key by key, so that the program sees the same events as from a
// keyboard.
User& User::type(const QString& label, const QString& text, int field) {
    QWidget* input = findField(label, field, false);
    if (!input || !input->isEnabled())
        fail("the field " + label);
    return perform([input, text] {
        giveFocus(input);
        QTest::keyClick(input, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(input, Qt::Key_Delete);
        // The character travels as the text of the event, so the key code may stay unknown; only a
        // line break needs a real Return.
        for (const QChar c : text)
            QTest::sendKeyEvent(QTest::Click, input, c == '\n' ? Qt::Key_Return : Qt::Key_unknown, QString(c), {});
        // An open list of completions would count as a popup, and the next step would look for its
        // widgets there.
        if (QWidget* completions = QApplication::activePopupWidget())
            completions->hide();
    });
}

User& User::choose(const QString& label, const QString& entry) {
    auto* choice = static_cast<QComboBox*>(findField(label, 0, true));
    if (choice) // long lists are filled when they open
        perform([choice] {
            choice->showPopup();
            choice->hidePopup();
        });
    // Looked up only after the list has been opened once, as its entries may not exist before.
    const int index = choice && choice->isEnabled() ? choice->findText(entry) : -1;
    if (index < 0)
        fail(entry + " among the choices of " + label);
    return perform([choice, index, entry] {
        giveFocus(choice);
        // Setting the index does not emit activated(), which Qt keeps for choices made by the
        // user, so both signals are sent by hand.
        choice->setCurrentIndex(index);
        Q_EMIT choice->activated(index);
        Q_EMIT choice->textActivated(entry);
    });
}

QString User::read(const QString& label, int field) {
    // A label whose buddy is another label names a value that is only shown, so that text is the
    // answer.
    for (const QLabel* each : visible<QLabel>())
        if (plain(each->text()) == label && qobject_cast<QLabel*>(each->buddy()))
            return textOf(each->buddy());
    const QWidget* text = findField(label, field, false);
    const QWidget* choice = findField(label, field, true);
    if (!text && !choice)
        fail("the field " + label);
    // If a text field and a choice in the same window both fit, the one further left is read. On a
    // tie the choice wins, as with an editable combo box, whose text field lies inside it.
    const bool isOneRow = text && choice && text->window() == choice->window();
    return textOf(!text || (isOneRow && placeOf(choice).left() <= placeOf(text).left()) ? choice : text);
}

User& User::key(const QKeySequence& keys) {
    const QWidgetList windows = frontWindows();
    QWidget* front = *std::ranges::find_if(
        windows, [](const QWidget* window) { return window->windowType() != Qt::ToolTip; }); // which takes no keys
    return perform([front, keys] {
        QApplication::setActiveWindow(front);
        // Keys go to the widget that has the focus, or to the window itself if none has it.
        QTest::keySequence(front->focusWidget() ? front->focusWidget() : front, keys);
    });
}

bool User::sees(const QString& text) {
    return std::ranges::any_of(visible<QWidget>(), [&text](const QWidget* w) { return textOf(w).contains(text); });
}

// ---- Dialogs

User& User::name(const QString& name) {
    return type("Name", name).press("OK");
}

User& User::chooseFile(const QString& name) {
    auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    if (!dialog)
        fail("a file dialog");
    return perform([dialog, path = file(name)] {
        // This child belongs to Qt's own file dialog; a native one would not have it.
        dialog->findChild<QLineEdit*>("fileNameEdit")->setText(path);
        // accept() is protected in QFileDialog but public in QDialog, hence the cast.
        static_cast<QDialog*>(dialog)->accept();
    });
}

// Title and text of the message box in front, as "title: text"; empty if there is none or another
// kind of dialog is in front.
QString User::box() {
    const auto* front = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
    return front ? front->windowTitle() + ": " + front->text() : QString();
}

// ---- Trees and lists

std::pair<QAbstractItemView*, QModelIndex> User::findItem(const QString& text) const {
    // Headers are item views on the same model, and a match there would give the wrong place to
    // click.
    for (QAbstractItemView* view : visible<QAbstractItemView>())
        if (view->model() && !view->inherits("QHeaderView"))
            if (const QModelIndex index = findIndex(*view->model(), text, view->rootIndex()); index.isValid())
                return {view, index};
    return {};
}

// Opens the visible trees further, round by round, until the item turns up or five rounds have
// passed. File dialogs are left out, as expanding theirs would walk through the folders of the
// disk.
bool User::hasItem(const QString& item) {
    static constexpr int deepest = 5; // trees fill a branch when it is opened
    for (int depth = 0; depth < deepest && !findItem(item).first; ++depth)
        perform([this] {
            for (QTreeView* tree : visible<QTreeView>())
                if (!tree->window()->inherits("QFileDialog"))
                    tree->expandAll();
        });
    return findItem(item).first != nullptr;
}

std::pair<QAbstractItemView*, QModelIndex> User::revealItem(const QString& text) {
    if (!hasItem(text))
        fail("the item " + text);
    perform([found = findItem(text)] { found.first->scrollTo(found.second); });
    // Searched again, since an index may no longer be valid after turns of the event loop.
    return findItem(text);
}

User& User::select(const QString& item, Qt::KeyboardModifiers modifiers) {
    const auto [view, index] = revealItem(item);
    return perform([view = view, place = view->visualRect(index), modifiers] {
        giveFocus(view);
        // Clicks 60 pixels into the item, past a check box or icon, but stays inside a short one:
        // from 100 to 130 the click lands at 128.
        const QPoint onText(std::min(place.left() + 60, place.right() - 2), place.center().y());
        QTest::mouseClick(view->viewport(), Qt::LeftButton, modifiers, onText);
    });
}

User& User::doubleClick(const QString& item) {
    // The item is selected first and then looked up anew, as the selection may have changed the
    // tree or scrolled it.
    const auto [view, index] = select(item).findItem(item);
    return perform([view = view, place = view->visualRect(index)] {
        QTest::mouseDClick(view->viewport(), Qt::LeftButton, {},
                           {std::min(place.left() + 60, place.right() - 2), place.center().y()});
    });
}

User& User::rightClick(const QString& item) {
    // An item that is already selected is not clicked again, as that would reduce a selection of
    // several items to this one.
    if (const auto [view, index] = revealItem(item); !view->selectionModel()->isSelected(index))
        select(item);
    const auto [view, index] = findItem(item);
    return perform([port = view->viewport(), place = view->visualRect(index).center()] {
        QContextMenuEvent event(QContextMenuEvent::Mouse, place, port->mapToGlobal(place));
        QApplication::sendEvent(port, &event);
    });
}

// An item that is ticked in part, or has no check box at all, counts as not ticked.
bool User::isTicked(const QString& item) {
    return revealItem(item).second.data(Qt::CheckStateRole).toInt() == Qt::Checked;
}

User& User::tick(const QString& item, bool isOn) {
    if (isTicked(item) == isOn)
        return *this;
    const auto [view, index] = findItem(item);
    return perform([view = view, place = view->visualRect(index)] {
        // Nine pixels from the left edge of the item lies its check box; a click on the text would
        // only select.
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, {place.left() + 9, place.center().y()});
    });
}

// ---- The 3-D view

QWidget* User::view3D() {
    // An open dialog or menu would keep the mouse from the view.
    if (countDialogs() > 0)
        fail("the 3-D view");
    return &ViewerWindow::instance()->getWindow3D();
}

QImage User::picture() {
    // An empty action still waits for rest, so that the picture shows the result of the steps
    // before it.
    perform([] {});
    return static_cast<GLWindow*>(view3D())->grabFramebuffer().convertToFormat(QImage::Format_RGB32);
}

// Places are shares of the view's width and height, from 0 to 1, so that a drag does not depend on
// the window's size.
User& User::drag(QPointF from, QPointF to, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    return perform([view = view3D(), from, to, button, keys] {
        // As Qt expects it, a move names no button as its cause but lists the one held, and a
        // release no longer lists it.
        const auto send = [view, button, keys](QEvent::Type type, QPointF place) {
            const QPointF at(place.x() * view->width(), place.y() * view->height());
            QMouseEvent event(type, at, view->mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : button,
                              type == QEvent::MouseButtonRelease ? Qt::NoButton : button, keys);
            QApplication::sendEvent(view, &event);
        };
        send(QEvent::MouseButtonPress, from);
        // Four even moves: from 0.5 to 0.54 they pass 0.51, 0.52 and 0.53. With equal ends there
        // are none, which makes it a plain click for clickInView().
        for (int step = 1; step <= 4 && from != to; ++step)
            send(QEvent::MouseMove, from + (to - from) * step / 4);
        send(QEvent::MouseButtonRelease, to);
    });
}

User& User::clickInView(QPointF place, Qt::MouseButton button) {
    return drag(place, place, button);
}

void User::screenshot(const QString& path) {
    loop_->runFor(200);
    const QRect area = window_->geometry();
    // Taken from the screen rather than from the window, so that dialogs and menus lying over it
    // are in the picture.
    QApplication::primaryScreen()->grabWindow(0, area.x(), area.y(), area.width(), area.height()).save(path);
}

// ---- Past the window

User& User::send(const QString& zaq) {
    perform([zaq] { engine().sendZAQ(zaq); });
    // A message box after the command means that the engine has refused it.
    if (!box().isEmpty())
        fail("that the engine takes\n" + zaq + "\n");
    return *this;
}

double User::evaluate(const QString& expression) {
    const QString answer = engine().evaluateExpression(expression);
    bool isNumber = false;
    // The unit is cut off: of "434.2 [kg s^-1]" only 434.2 is converted. An answer that does not
    // begin with a number fails with its full text.
    const double number = answer.section('[', 0, 0).toDouble(&isNumber);
    if (!isNumber)
        fail("a value of " + expression + ", but '" + answer + "'");
    return number;
}

QString User::value(const QString& path, const QString& parameter) {
    return engine().getObjectParamValueByPath(path, parameter);
}

// The share of pixels in which red, green or blue differs by more than 24 of 255, so slight shifts
// in shade do not count. In pictures of 640 by 480, 3072 such pixels give 0.01. Pictures that are
// empty or differ in size count as wholly different, with 1.
double difference(const QImage& one, const QImage& other) {
    static constexpr int noticeable = 24;
    if (one.size() != other.size() || one.isNull())
        return 1;
    int count = 0;
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x) {
            const QRgb a = one.pixel(x, y), b = other.pixel(x, y);
            count += std::max({std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)),
                               std::abs(qBlue(a) - qBlue(b))}) > noticeable;
        }
    return static_cast<double>(count) / (one.width() * one.height());
}
