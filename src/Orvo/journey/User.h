#pragma once

#include <functional>
#include <memory>
#include <ostream>
#include <QImage>
#include <QKeySequence>
#include <QTemporaryDir>
#include <QWidget>

class AppWindow;
class ConfigStore;
class EventLoopFiber;
class QAbstractItemView;
class QModelIndex;

// Somebody who works with the real window on the real engine, in a folder and with preferences of his own:
//
//     User user("duct");
//     user.menu("Insert", "Location", "Plane").name("Cut");
//     user.choose("Method", "YZ Plane").type("X", "1").press("Apply");
//     EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Cut"), 110, 1e-3);
//
// He finds things by the texts that he reads, in the dialog or menu that is in front. Each step returns when the
// program has come to rest or shows a dialog, so a journey goes straight through modal dialogs. What he cannot find
// ends the test with an exception that tells what is in front instead; so does a box that nobody expected.
class User {
  public:
    // With sample results of that kind ("duct", "stage" ...: see makeresults) loaded, or with none.
    explicit User(const QString& results = {});
    ~User() noexcept(false);

    QString file(const QString& name) const; // its path in his folder, which is the working directory
    QString makeResults(const QString& kind, const QString& name = {}) const;
    User& restart(const QStringList& arguments = {}); // the program ends without a word, and is started anew

    // Menus: of the menu bar, or the one that is open.
    template <class... Texts>
    User& menu(const Texts&... texts) {
        return menuPath({QString(texts)...});
    }
    User& menuPath(const QStringList& texts);
    bool offers(const QStringList& menuPath); // is the entry there and enabled?

    // Buttons, also of tool bars and boxes; radio buttons; tabs. Fields are those beside or below their label.
    User& press(const QString& text);
    User& check(const QString& text, bool isOn = true); // check boxes, and groups that have one
    User& tab(const QString& title);
    User& type(const QString& label, const QString& text, int field = 0); // replaces; an empty label: the first field
    User& choose(const QString& label, const QString& entry);
    QString read(const QString& label, int field = 0);
    User& key(const QKeySequence& keys);
    bool sees(const QString& text); // a part of any label, button or field

    // Dialogs
    User& name(const QString& name); // types it and presses OK
    User& chooseFile(const QString& name);
    QString box(); // "Title: text" of the message box in front; empty without one

    // Items of trees and lists; closed branches are opened on the way.
    User& select(const QString& item, Qt::KeyboardModifiers modifiers = {});
    User& doubleClick(const QString& item);
    User& rightClick(const QString& item); // opens its menu
    User& tick(const QString& item, bool isOn = true);
    bool hasItem(const QString& item);
    bool isTicked(const QString& item);

    // The 3-D view. Places are fractions of its width and height, from the upper left corner.
    QImage picture();
    User& drag(QPointF from, QPointF to, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {});
    User& clickInView(QPointF place, Qt::MouseButton button = Qt::LeftButton);
    void screenshot(const QString& path); // of the whole screen, to be looked at

    // Past the window, for preparing and checking. For more, engine() may be asked between two steps.
    User& send(const QString& zaq);
    double evaluate(const QString& expression);
    QString value(const QString& path, const QString& parameter);

    // Anything else: what may open a dialog goes through perform().
    User& perform(std::function<void()> action);
    void withoutWaiting(const std::function<void()>& steps); // steps that are taken while the engine works
    User& waitUntil(const std::function<bool()>& condition, const QString& what = "the condition");
    template <class Widget>
    QList<Widget*> visible() const { // in front
        QList<Widget*> found;
        for (QWidget* window : frontWindows())
            for (Widget* widget : window->findChildren<Widget*>())
                if (widget->isVisible() && widget->window() == window)
                    found << widget;
        return found;
    }
    AppWindow& window() { return *window_; }
    bool hasEnded() const { return exitCode_ >= 0; }
    int exitCode() const { return exitCode_; }

  private:
    void stop();
    bool isAtRest() const;
    static QWidgetList frontWindows();
    [[noreturn]] void fail(const QString& what);
    QAction* findEntry(const QStringList& menuPath);
    QWidget* findField(const QString& label, int field, bool isChoice);
    std::pair<QAbstractItemView*, QModelIndex> findItem(const QString& text) const;
    std::pair<QAbstractItemView*, QModelIndex> revealItem(const QString& text);
    QWidget* view3D();

    QTemporaryDir folder_;
    QString directoryBefore_;
    std::unique_ptr<EventLoopFiber> loop_;
    std::unique_ptr<ConfigStore> store_;
    std::unique_ptr<AppWindow> window_;
    int runningActions_ = 0, exitCode_ = -1;
    bool waitsForEngine_ = true;
};

// For the messages of failed checks.
inline void PrintTo(const QString& text, std::ostream* out) {
    *out << '"' << text.toStdString() << '"';
}

// The share of pixels, 0 to 1, in which two pictures differ noticeably.
double difference(const QImage& one, const QImage& other);
