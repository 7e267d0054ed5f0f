#pragma once

#include "Orvo/src/animation/Animator.h"

class ListParamWgt;

// Plays objects that have a motion of their own: a plane through the domain, symbols along streamlines.
class QuickAnimator : public Animator {
  public:
    explicit QuickAnimator(QWidget* parent);
    void setAnimatedObject(const QString& path);

  protected:
    void doUpdateZAQ() override;

  private:
    ListParamWgt* list_;
    QStringList offered_;
};
