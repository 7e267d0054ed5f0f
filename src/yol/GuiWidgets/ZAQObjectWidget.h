#pragma once

#include "yol/GuiApplication/DialogWindow.h"

// A panel that shows something of the engine. Its workspace updates it whenever the engine has worked.
class ZAQObjectWidget : public QWidget, public HelpLink, public WindowContent {
    Q_OBJECT
  public:
    explicit ZAQObjectWidget(QWidget* parent = nullptr, const QString& name = {});

    void updateZAQ(); // reads the engine, now
    static void sendZAQ(const QString& text);

  protected:
    virtual void doUpdateZAQ() {}
};
