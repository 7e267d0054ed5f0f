#pragma once

#include "yol/GuiWidgets/Form.h"

// How the other cases follow when one changes its timestep. It shows nothing while there is only one.
class TimestepSyncWgt : public QWidget {
  public:
    explicit TimestepSyncWgt(QWidget* parent);

    void updateFromEngine(); // what the user has chosen stays until the engine's settings change
    void reset();
    ParamMap getOptions() const;   // of the DATA READER
    QString getChangesZAQ() const; // empty when the engine has them
    bool isSyncOn() const;

  private:
    Form form_;
    ParamWgtContainer* rows_;
    ParamMap held_;
};
