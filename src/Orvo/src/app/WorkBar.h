#pragma once

#include <QProgressBar>
#include <QTimer>

// Shows how far the engine is. While that isn't known (the range 0 to 0) a mark moves in steps: any change in a window
// with a 3-D view composes all of it anew, and without a graphics card a smooth motion takes a core from the engine.
class WorkBar : public QProgressBar {
    Q_OBJECT
  public:
    explicit WorkBar(QWidget* parent = nullptr);

  protected:
    void paintEvent(QPaintEvent*) override;
    void showEvent(QShowEvent*) override { steps_.start(); }
    void hideEvent(QHideEvent*) override { steps_.stop(); }

  private:
    bool isKnown() const { return minimum() != maximum(); }

    QTimer steps_;
    int place_ = 0;
};
