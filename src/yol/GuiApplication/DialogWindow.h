#pragma once

#include "yol/GuiApplication/HelpLink.h"

#include <optional>
#include <QDialog>

class QDialogButtonBox;
class QScrollArea;
class QVBoxLayout;

// What a DialogWindow or a PanelWindow asks the widget in it, when that derives from this too.
struct WindowContent {
    virtual ~WindowContent() = default;
    virtual bool isReadyToApply() { return true; } // false: the user has been told why, and the dialog stays
    virtual void applyState() {}
    virtual bool canClose() { return true; }
};

// A window around one widget, with a size in characters. It never outgrows the screen: the widget scrolls instead.
class FramingWindow : public QDialog, public HelpLink {
    Q_OBJECT
  public:
    void setWidget(QWidget* widget); // takes ownership
    QWidget* getWidget() const { return widget_; }
    void setCharWidth(int characters, bool isMinimum = false);
    void setCharHeight(int lines);

  protected:
    FramingWindow(QWidget* parent, const QString& title, Qt::WindowFlags flags);
    WindowContent* content() const { return dynamic_cast<WindowContent*>(widget_); }
    bool event(QEvent*) override;
    void showEvent(QShowEvent*) override;

    QVBoxLayout* layout_;

  private:
    void fitScreen();

    QWidget* widget_ = nullptr;
    QScrollArea* scroller_ = nullptr; // around the widget, where that is higher or wider than the screen
    QSize wanted_{0, 0};
};

// With OK and Cancel. OK applies the widget, when it is ready for that; exec() then gives 1.
class DialogWindow : public FramingWindow {
    Q_OBJECT
  public:
    DialogWindow(QWidget* parent, const QString& title, bool modal = true, Qt::WindowFlags flags = {});

    void setHelpButtonVisible(bool isVisible);
    QPushButton* getAcceptButton() const;
    QDialogButtonBox* getButtons() const { return buttons_; }
    void enableOkButton(bool isEnabled);
    void accept() override;

  private:
    QDialogButtonBox* buttons_;
};

// A floating tool. Closing asks the widget, and only hides the window.
class PanelWindow : public FramingWindow {
    Q_OBJECT
  public:
    PanelWindow(QWidget* parent, const QString& title, Qt::WindowFlags flags = {});
    // Where it opens first, from the upper left corner of the parent's window; below 0: from its lower edge. It gives
    // way to the tools that are open already, and after that stays where the user leaves it.
    void setFirstPlace(QPoint place) { firstPlace_ = place; }
    void reject() override;

  protected:
    void showEvent(QShowEvent*) override;

  private:
    QRect besideOthers(const QRect& wanted) const;

    std::optional<QPoint> firstPlace_;
};
