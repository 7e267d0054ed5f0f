#pragma once

#include "Orvo/src/app/HeldClick.h"

#include <deque>
#include <functional>
#include <QElapsedTimer>
#include <QTimer>
#include <variant>

// Sees every event of the program. While the window waits for the engine, clicks and keys wait too. They are carried
// out in their order, each when all before it has come to its end: as if the engine had answered at once. So a key goes
// where the focus is by then, and may be a shortcut; a click goes to what the user has aimed at (see HeldClick). Keys
// wait as well until the command before them has come to its end in the window itself, which may have been busy.
//
// Keys that are typed without a pause share one fate. When a question comes up in place of what they were meant for, or
// the click before them has lost its aim, all of them are dropped. What is typed into a message with a single answer is
// for the window behind it, but not for the 3-D view: there, letters are commands.
//
// Message boxes, the 3-D view and the widgets that are kept active take part at any time: the scene turns while clicks
// wait. What is typed into them waits for those clicks all the same, as it may be meant for what they open or enter.
// Escape interrupts the engine, and what was asked for since is forgotten; Ctrl+C lifts the lock; F1 brings help.
//
// A click beside a list of completions, which opens by itself, closes it and does what it was meant for.
class InputLock : public QObject {
  public:
    explicit InputLock(std::function<void()> interrupt);
    void keepActive(QWidget* widget) { active_.append(widget); }
    // For a dialog that is about to open. Qt would drop the keys that were pressed before, and have not arrived yet.
    void takeInput();
    bool hasInput() const { return !held_.empty() && !isBehindDialog(); } // that waits for the engine alone

  private:
    struct HeldKey {
        int key;
        Qt::KeyboardModifiers modifiers;
        QString text;
        QPointer<QWidget> typedInto; // the window
        std::uint64_t time;
        bool isFromMessage;
        void carryOut() const;
    };
    using HeldInput = std::variant<HeldKey, HeldClick>;
    enum class Fate { usual, behindMessage, dropped };
    struct LastKey {
        int key = 0;
        std::uint64_t time = 0;
        Fate fate = Fate::usual;
    };

    bool eventFilter(QObject* watched, QEvent* event) override;
    bool takeMouse(QWidget& widget, const QMouseEvent& event, bool isAtWindow);
    bool takeKey(QWidget& widget, const QKeyEvent& key);
    bool takeKeyOfClosedList(const QWidget& list, const QKeyEvent& key);
    bool isCommandToLock(const QKeyEvent& key);
    void clickBeside(const QWidget& completions, const QMouseEvent& press);

    bool isEngineAwaited() const;
    bool isActive(const QWidget& widget) const;
    bool isHeldBack(const QWidget& widget, bool isCommand) const;
    Fate fateOf(const QKeyEvent& key, const QWidget& window) const;
    bool followsLastKey(const QKeyEvent& key) const;
    bool isBehindDialog() const;
    bool isDialogComing() const;

    void hold(HeldInput input);
    void holdClick(HeldClick click);
    void forgetCommands();
    void dropKeys();
    void carryOut();
    void carryOutNext();

    std::function<void()> interrupt_;
    QList<QPointer<QWidget>> active_;

    std::deque<HeldInput> held_;
    std::optional<HeldClick> last_; // that was carried out
    bool isPressHeld_ = false;      // then the moves and the release belong to it
    bool isTaking_ = false;
    bool isLifted_ = false;           // by the user, though the engine still works
    LastKey lastKey_;                 // since the last click
    std::uint64_t offeredToList_ = 0; // when the key was pressed that an open list was asked about last
    enum class Command { none, announced, running } command_ = Command::none; // that was typed in this turn
    std::uint64_t announced_ = 0;                                             // when
    QElapsedTimer opening_; // since the last input that may have opened a dialog
    QTimer timer_;
};
