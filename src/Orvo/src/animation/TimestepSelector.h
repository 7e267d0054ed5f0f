#pragma once

#include "Orvo/src/animation/TimestepTable.h"
#include "yol/GuiWidgets/ZAQObjectWidget.h"

class BladeRowOptions;
class QBoxLayout;
class QLabel;
class QTreeView;
class TimestepModel;

// The timesteps of one case as a list, with the loaded one selected. Loading another is left to its owner.
class TimestepSelector : public ZAQObjectWidget {
    Q_OBJECT
  public:
    enum Style { compact, full }; // full: all columns, buttons for added timesteps, the phases of blade rows
    TimestepSelector(QWidget* parent, Style style);

    void setCase(const QString& caseName); // and reads it
    const QString& getCase() const { return table_.caseName; }
    int getTimestepCount() const { return int(table_.rows.size()); }

    std::optional<int> selectedTimestep() const;
    void selectTimestep(int step);
    void resetSelection(); // to what the engine has

    bool isReadyToApply() override;
    bool hasOtherSelection() const; // than what is loaded
    QString takeOptionsZAQ();       // of a blade-row case, when the user has changed them
    void loadSelectedTimestep();    // of this case alone

  Q_SIGNALS:
    void timestepChosen(); // by a double click, Return or the menu

  protected:
    void doUpdateZAQ() override;

  private:
    QBoxLayout* createActions();
    void showRows(const TimestepTable& table);
    void showCurrentStep();
    void selectionChange();
    std::vector<Timestep> selectedRows() const;
    void executeTimestepAddition();
    void removeSelected();

    Style style_;
    TimestepTable table_; // the engine's; the model may show a preview instead
    TimestepModel* model_;
    QTreeView* list_;
    QLabel* currentStep_;
    BladeRowOptions* bladeRows_ = nullptr;
    QAction *switch_ = nullptr, *remove_ = nullptr, *animate_ = nullptr;
};

// The dialog "Case Timestep Selector"; nothing when the user cancels.
std::optional<int> chooseTimestep(QWidget* parent, const QString& caseName, int step);
