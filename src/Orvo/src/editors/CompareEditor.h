#pragma once

#include "yol/GuiWidgets/ZAQObjectEditor.h"

class Rows;
class TimestepSelector;

// Switches the comparison of two cases on and off. The two are never the same: for two times of one transient case it
// loads the file once more.
class CompareEditor : public ZAQObjectEditor {
  public:
    CompareEditor(QWidget* parent, const QString& name);

  protected:
    void applyState(ParamCollection& state, QStringList& deletedPaths) override;

  private:
    void addTimestepSelectors(const Rows& rows);
    void checkBladeRows();
    void keepCasesApart(int changed); // 0 or 1
    bool handleSameCase(const QString& caseName);

    std::array<QString, 2> lastCases_;
    TimestepSelector* timesteps_[2] = {};
};
