#pragma once

#include <functional>
#include <QPointer>

// Sees every event of the program. While the user has to wait for the engine, it keeps clicks, wheel, keys and
// shortcuts from everything but message boxes, the 3-D view and the widgets that are kept active; Escape then
// interrupts, and Ctrl+C lifts the lock. At any time, F1 brings help.
class InputLock : public QObject {
  public:
    explicit InputLock(std::function<void()> interrupt);
    void keepActive(QWidget* widget) { active_.append(widget); }

  private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool isKeptOut(QObject* watched, QEvent* event);
    bool isActive(const QWidget* widget) const;

    std::function<void()> interrupt_;
    QList<QPointer<QWidget>> active_;
};
