#pragma once

#include "Orvo/src/animation/TimestepTable.h"
#include "yol/GuiWidgets/Form.h"

// A blade-row case stores one period of its flow. These rows say at which phases of it the case has timesteps.
class BladeRowOptions : public ParamWgtContainer {
    Q_OBJECT
  public:
    explicit BladeRowOptions(QWidget* parent);

    void read(const QString& caseName); // what the user has changed is gone
    bool isEdited() const { return isEdited_; }
    QString describeProblem() const; // empty when the options give timesteps
    // The table as the engine will have it with these options: numbered from the first timestep of the period.
    TimestepTable preview(TimestepTable table) const;
    QString takeZAQ(); // the options; they take effect with the next load of a timestep

  Q_SIGNALS:
    void edited();

  private:
    std::pair<double, double> phaseRange() const;
    std::vector<double> phases() const;

    Form form_;
    Values values_{form_, {}};
    QString path_;
    double period_ = 0, timeOffset_ = 0;
    int firstStep_ = 0, stepsPerPeriod_ = 0, lastPhase_ = 1;
    bool isEdited_ = false;
};
