#pragma once

#include "Orvo/src/animation/Animator.h"

class ListParamWgt;
class QSpinBox;

// The keyframes of the engine, and the frames between them. Frames and keyframes count from 1.
class KeyframeAnimator : public Animator {
  public:
    explicit KeyframeAnimator(QWidget* parent);
    void stop() override;

  protected:
    bool prepareToPlay() override;
    std::optional<int> getKeyframeLength() const override { return positions_.size() > 1 ? positions_.back() : 0; }
    void doUpdateZAQ() override;

  private:
    void addList();
    void addNavigation();
    void addFields();
    void readKeyframes();
    void showSelection();
    void takeFrameCount();
    void animate(const QString& word, const QString& value);
    void moveKeyframe(int direction);
    int keyframeAt(int frame) const;
    void showFrame(int frame);
    void goToFrame(int frame);
    void goToKeyframe(int keyframe);

    QStringList names_;
    QList<int> positions_, counts_;
    ListParamWgt* list_;
    QWidget *hint_, *navigation_, *save_;
    QSlider* slider_;
    QSpinBox *count_, *frame_, *keyframe_;
    QTimer gotoTimer_; // a burst of steps is one command
};
