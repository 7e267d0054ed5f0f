#pragma once

#include "yol/GuiWidgets/ZAQObjectWidget.h"

class QPushButton;
class QRadioButton;

// The page "Initialization": the axis of rotation, all components at once, and one view or three.
class TurboSetup : public ZAQObjectWidget {
    Q_OBJECT
  public:
    explicit TurboSetup(QWidget* parent);

  Q_SIGNALS:
    void threeViewsSelected(bool isThree);

  protected:
    void doUpdateZAQ() override;

  private:
    QPushButton *axis_, *initialise_, *uninitialise_, *velocities_;
    QWidget* views_;
    QRadioButton *singleView_, *threeViews_;
};
