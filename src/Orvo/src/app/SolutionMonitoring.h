#pragma once

#include <QTimer>

class AppWindow;

// Follows a solver that still runs. The engine reads its results; this class waits until the run can be monitored,
// locks the window during automatic updates, and notices the end of the run.
// Provides monitorRun, startAutoUpdate, stopAutoUpdate and updateOnce.
class SolutionMonitoring : public QObject {
  public:
    explicit SolutionMonitoring(AppWindow& window);
    void stopMonitoring();

  private:
    enum State { idle, monitoring, updating };

    void monitorRun(QString directory);
    void setAutoUpdate(bool isOn);
    void checkForEnd();
    void setState(State state);

    AppWindow& window_;
    State state_ = idle;
    QString watchedFile_, pageBeforeUpdates_;
    QTimer timer_;
};
