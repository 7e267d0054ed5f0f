#pragma once

#include "yol/GuiWidgets/ZAQObjectWidget.h"

class Animator;
class ParamWgt;
class QStackedWidget;
class QuickAnimator;
class TimeAnimator;

// The tool "Animation": one of the three animators at a time.
class AnimationEditor : public ZAQObjectWidget {
    Q_OBJECT
  public:
    explicit AnimationEditor(QWidget* parent = nullptr);

    void animateObject(const QString& path, bool plays); // or "Timesteps"
    bool stopRunningAnimation();                         // false when none runs
    void showAnimationProgress(const QString& text);
    bool canClose() override;

  protected:
    void doUpdateZAQ() override;

  private:
    Animator& current() const;
    void fitCurrentPage();

    ParamWgt* type_;
    QStackedWidget* pages_;
    QuickAnimator* quick_;
    TimeAnimator* timesteps_;
};
