#pragma once

#include "yol/GuiApplication/DialogWindow.h"

// A panel that shows something of the engine. Its workspace updates it whenever the engine has worked.
class ZAQObjectWidget : public QWidget, public HelpLink, public WindowContent {
    Q_OBJECT
  public:
    explicit ZAQObjectWidget(QWidget* parent = nullptr, const QString& name = {});

    void updateZAQ(); // reads the engine, now
    static void sendZAQ(const QString& text);
    // Asks about what was typed and not applied, before it goes. False: it stays, and so must the panel.
    virtual bool settleEdits() { return true; }

  protected:
    virtual void doUpdateZAQ() {}
};
