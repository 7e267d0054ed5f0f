#pragma once

#include "Orvo/src/animation/Animator.h"
#include "Orvo/src/animation/TimestepTable.h"

class QLineEdit;
class TimestepSyncWgt;

// Steps through the timesteps of one case, and plays them.
class TimeAnimator : public Animator {
  public:
    explicit TimeAnimator(QWidget* parent);
    void showPlayedTimestep(int step);

  protected:
    bool prepareToPlay() override;
    void doUpdateZAQ() override;

  private:
    void addNavigation();
    void addRange();
    void addFrameSelection();
    Choices offered(Choices choices) const; // without those for a measure that the case lacks
    void readTable();
    void fillRange();
    void showTimestep(int index);
    void takeTypedValue();
    void load(int index);
    double Timestep::*getMeasure() const; // null while the steps themselves are in control

    TimestepTable table_;
    std::map<QString, std::array<QString, 2>> wholeRun_; // by measure, when the range was filled last
    QWidget* navigation_;
    QSlider* slider_;
    QLabel* label_;
    QLineEdit* current_;
    TimestepSyncWgt* sync_;
};
