#pragma once

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

class QBoxLayout;
class QSlider;

// What tells one kind of animation from the others: its commands and the names of its parameters.
struct AnimationKind {
    QString helpId, playAction;
    yol::InterruptCode stopCode;
    QString looping, cycles, savesMovie, movieFile; // without the first it cannot bounce
    ParamMap initial = {};
    bool changesTimestep = true;
};

// A form for /ANIMATION that plays one kind of animation. Its values go to the engine before it plays, and when the
// mouse leaves it. While it plays, nothing may ask the engine: the answer would come after the last frame.
class Animator : public ZAQObjectEditor {
  public:
    void play();
    virtual void stop();
    bool isPlaying() const { return isPlaying_; }
    void showMoreOptions(bool isShown) { more_->setShown(isShown); }

  protected:
    Animator(QWidget* parent, const AnimationKind& kind);

    const Rows& rows() const { return rows_; }
    QBoxLayout* addLine();
    static QToolButton* addTool(QBoxLayout* line, const QString& icon, const QString& text, std::function<void()> run);
    static QSlider* addSlider(QBoxLayout* line, std::function<void(int)> go); // `go` when the user lets go of it
    QBoxLayout* addPlayLine();
    Rows addMoreOptions();
    void setPlayable(bool isPlayable);
    bool sendSettings(); // false: the user has been told what is wrong with them

    virtual bool prepareToPlay() { return true; }
    virtual std::optional<int> getKeyframeLength() const { return {}; } // in frames; only for keyframes
    void doUpdateZAQ() override;
    void leaveEvent(QEvent* event) override;

  private:
    void completeMovieName();
    bool checkMovieSettings();
    void updateButtons();

    AnimationKind kind_;
    Rows rows_;
    ParamWgt* more_ = nullptr;
    QToolButton *play_ = nullptr, *stop_ = nullptr;
    bool isPlaying_ = false, isPlayable_ = false, isEdited_ = false;
};
