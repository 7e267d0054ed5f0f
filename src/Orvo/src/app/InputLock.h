#pragma once

#include "Orvo/src/app/HeldClick.h"

#include <deque>
#include <functional>
#include <QElapsedTimer>
#include <QTimer>
#include <variant>

// Sees every event of the program. While the window waits for the engine, clicks and keys wait too. They are carried
// out in their order, each when all before it has come to its end: as if the engine had answered at once. So a key goes
// where the focus is by then, and may be a shortcut; a click goes to what the user has aimed at (see HeldClick).
//
// Message boxes, the 3-D view and the widgets that are kept active take part at any time. Escape interrupts the engine,
// and what was asked for since is forgotten; Ctrl+C lifts the lock; F1 brings help.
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
        void carryOut() const;
    };
    using HeldInput = std::variant<HeldKey, HeldClick>;

    bool eventFilter(QObject* watched, QEvent* event) override;
    bool takeMouse(QWidget& widget, const QMouseEvent& event, bool isAtWindow);
    bool takeKey(QWidget& widget, const QKeyEvent& key);
    bool isCommandToLock(const QKeyEvent& key);
    void clickBeside(const QWidget& completions, const QMouseEvent& press);

    bool isEngineAwaited() const;
    bool isActive(const QWidget& widget) const;
    bool isHeldBack(const QWidget& widget, bool isCommand) const;
    bool isTypedPast(const QWidget& message, const QKeyEvent& key) const;
    bool isBehindDialog() const;
    bool isDialogComing() const;

    void hold(HeldInput input);
    void holdClick(const HeldClick& click);
    void forgetCommands();
    void carryOut();
    void carryOutNext();

    std::function<void()> interrupt_;
    QList<QPointer<QWidget>> active_;

    std::deque<HeldInput> held_;
    std::optional<HeldClick> last_; // that was carried out
    bool isPressHeld_ = false;      // then the moves and the release belong to it
    bool isTaking_ = false;
    bool isLifted_ = false;       // by the user, though the engine still works
    bool isAstray_ = false;       // the last click had lost its aim, and so have the keys after it
    std::uint64_t typedPast_ = 0; // a message, when last
    QElapsedTimer opening_;       // since the last input that may have opened a dialog
    QTimer timer_;
};
