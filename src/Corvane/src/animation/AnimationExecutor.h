#pragma once

#include "Corvane/src/animation/AnimationFrameInfo.h"
#include "Corvane/src/animation/FrameStates.h"
#include "yol/ZAQCore/ActionExecutor.h"

#include <optional>

namespace yol {

// > animate new=                  a keyframe of the state now; after the one that is named
// > animate modify=KeyframeNo1    also delete=
// > animate goto=12               also NextFrame, PreviousFrame, NextKeyframe, PreviousKeyframe, Begin, End
// > animate play=forward          or backward; with "Save Hardcopy" on it makes a movie
// > animate save, filename=a.can  also load; close forgets the animation
// > animate quickAnimate          also timestepAnimate: those need no keyframes
//
// The ANIMATION object has the settings, and tells "Current Frame" and "Playback Status".
class AnimationExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    static std::string isValidAnimation(); // why the keyframes can't be played; "" when they can

  private:
    struct Command {
        std::string word; // as the tables have it
        std::string value;
        std::string fileName;
    };
    static Command parse(const Names& tokens);
    void runKeyframeCommand(const Command& command);
    std::optional<int64_t> findWantedFrame(const Command& command) const;
    void play(const std::string& direction);
    void showFrame(bool onlyChanges);
    void tellFrame(const std::string& status) const;

    AnimationFrameInfo frames_;
    FrameStates states_;
};

} // namespace yol
