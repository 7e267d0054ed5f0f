#pragma once

#include <QMouseEvent>
#include <QPointer>
#include <QStringList>
#include <QWidget>

// A click, or a drag, that the user has made while the window waited for the engine. It knows what he has aimed at:
// an item, a tab or a menu is found again where it has moved to.
class HeldClick {
  public:
    HeldClick(QWidget& widget, const QMouseEvent& press, bool knowsSelection);
    void release(QPointF globalPosition);

    // The items of a tree may have moved since they were drawn: the user means what he sees. True when it is elsewhere.
    bool aimAtDrawnItem();
    static void rememberDrawnItems(QWidget& widget);

    const QWidget* widget() const { return widget_; }
    bool isInText() const; // places a cursor, and does nothing else
    bool isSameAs(const HeldClick& other) const;
    bool isToggle() const; // a second one takes it back

    void giveUp() { isGivenUp_ = true; } // it only takes its moves and its release, and gives the focus
    bool isGivenUp() const { return isGivenUp_; }
    bool carryOut() const; // false: what it was meant for is gone

  private:
    std::optional<QPointF> findPlace() const;
    void send(QEvent::Type type, QPointF place, Qt::MouseButtons buttons) const;

    QPointer<QWidget> widget_;
    QEvent::Type type_;
    QPointF press_, release_; // in the widget
    Qt::MouseButton button_;
    Qt::KeyboardModifiers modifiers_;
    QStringList target_;                   // the part of the widget that lies there
    QPoint corner_;                        // of that part
    std::optional<QStringList> selection_; // beside a button, which acts on it
    bool isGivenUp_ = false;
};
