#pragma once

#include "yol/GuiApplication/HelpLink.h"

#include <QDialog>

class QDialogButtonBox;
class QVBoxLayout;

// What a DialogWindow or a PanelWindow asks the widget in it, when that derives from this too.
struct WindowContent {
    virtual ~WindowContent() = default;
    virtual bool isReadyToApply() { return true; } // false: the user has been told why, and the dialog stays
    virtual void applyState() {}
    virtual bool canClose() { return true; }
};

// A window around one widget, with a size in characters.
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
    void showEvent(QShowEvent*) override;

    QVBoxLayout* layout_;

  private:
    QWidget* widget_ = nullptr;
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
    void reject() override;
};
