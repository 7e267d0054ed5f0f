#pragma once

#include "yol/GuiWidgets/ZAQObjectWidget.h"

class QTabWidget;
class TimestepSelector;
class TimestepSyncWgt;

// The tool "Timestep Selector": a tab for each case, and how the cases keep in step.
class TimestepSelectors : public ZAQObjectWidget {
    Q_OBJECT
  public:
    explicit TimestepSelectors(QWidget* parent = nullptr);

  protected:
    void doUpdateZAQ() override;

  private:
    std::vector<TimestepSelector*> selectors() const;
    void load(const std::vector<TimestepSelector*>& chosen);
    void resetSelection();

    QTabWidget* tabs_;
    TimestepSyncWgt* sync_;
};
