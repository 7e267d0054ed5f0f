#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <QAction>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QPointer>
#include <QTimer>

// Sees every event of the program. While the user has to wait for the engine, it keeps clicks, wheel, keys and
// shortcuts from everything but message boxes, the 3-D view and the widgets that are kept active; Escape then
// interrupts, and Ctrl+C lifts the lock. At any time, F1 brings help.
//
// What is typed into a field meanwhile isn't lost: the field gets it afterwards, key by key, with the clicks that came
// in between. Clicks on buttons and menus wait as well, and are carried out if they still mean what the user
// saw. Each Undo and Redo counts, by click or by key.
//
// A click beside a list of completions, which opens by itself, closes it and does what it was meant for.
class InputLock : public QObject {
  public:
    explicit InputLock(std::function<void()> interrupt);
    void keepActive(QWidget* widget) { active_.append(widget); }

  private:
    struct HeldInput {
        QPointer<QWidget> widget; // none for a key that goes where the last input has led
        std::unique_ptr<QEvent> event;
        QStringList aim; // of a click on a button and its like
        QPointer<QAction> shortcut;
    };

    bool eventFilter(QObject* watched, QEvent* event) override;
    bool isLeaving(QWidget* widget, const QEvent* event);
    bool isRestOfHeldClick(const QWidget* widget, const QEvent* event);
    void giveWay();
    void settleFocus(bool stays);
    bool isKeptOut(QWidget* widget, QEvent* event);
    bool isActive(const QWidget* widget) const;
    bool hold(QWidget* widget, const QEvent* event);
    bool holdStep(QAction* action, const QEvent* event);
    bool isBehindDialog() const;
    void forgetClicks();
    void clickBeside(const QWidget& completions, const QMouseEvent& press);
    void handOver();
    void send(QObject& object, QEvent& event);

    std::function<void()> interrupt_;
    QList<QPointer<QWidget>> active_;
    QPointer<QWidget> left_; // has lost the focus to a click that comes next

    std::deque<HeldInput> held_;
    QPointer<QWidget> focus_, target_; // when the last input was held; of the next key
    const QEvent* sent_ = nullptr;     // just now, by this class
    bool isPressStopped_ = false;
    bool isElsewhere_ = false; // the last click met something that takes no part in the typing
    QTimer timer_;
    QElapsedTimer work_;
};
