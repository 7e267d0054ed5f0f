#pragma once

#include "yol/GuiApplication/Workspaces.h"

class QStackedWidget;
class ZAQObjectWidget;
class ZAQTreeWgt;

// The page "Calculators": a list of the three, above the one that is chosen. Each is made when it is first shown.
class ToolsWorkspace : public SelectorEditorWorkspace {
    Q_OBJECT
  public:
    explicit ToolsWorkspace(QWidget* parent = nullptr);

    void showCalculator(const QString& name); // "Macro Calculator", "Mesh Calculator" or "Function Calculator"
    void reset();                             // clears the results

  private:
    ZAQTreeWgt* selector_;
    QStackedWidget* stack_;
    std::map<QString, ZAQObjectWidget*> pages_;
};
