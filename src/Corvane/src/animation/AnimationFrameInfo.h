#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Numbers the frames of the keyframe animation, from 1, and moves through them. While it plays, a speed other than
// "Normal" may put more or fewer frames between the keyframes; those have numbers of their own.
class AnimationFrameInfo {
  public:
    // Reads keyframes and speed. Throws data::invalid when they make no sense, and then has no keyframes.
    void updateAnimationInfo();
    const Names& getKeyframeNames() const { return names_; }
    float getSpeedScaleFactor() const { return movieFactor_; } // what is left for the encoder to do

    struct Position {
        size_t keyframe = 0; // the one at or before it, from 0
        int offset = 0;      // frames after that
        float fraction = 0;  // of the way to the next
    };
    Position getPosition() const;
    int getCurrentFrame() const { return frame_; }
    int getTotalFrames() const { return plain_.empty() ? 1 : plain_.back(); }
    int getFrameOfKeyframe(size_t keyframe) const { return plain_[std::min(keyframe, plain_.size() - 1)]; }
    void gotoFrame(int64_t frame); // the nearest that there is; ends a play

    // Both return the "Playback Status" from now on; after "Stopped" the frame is still to be shown.
    std::string startPlaying(const std::string& direction);
    std::string playAnimationStep(const std::string& direction);

  private:
    void gotoPlayedFrame(int frame);

    Names names_;
    std::vector<int> plain_, scaled_; // the frames of the keyframes
    float movieFactor_ = 1;
    int frame_ = 1;
    int playedFrame_ = 0; // in the scaled numbers; 0 while it doesn't play
    int cyclesLeft_ = 0;  // after this one; negative: no end
};

} // namespace yol
