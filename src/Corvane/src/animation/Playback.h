#pragma once

#include "Corvane/src/animation/MPEGGenerator.h"
#include "yol/ZAQCore/Scheduler.h"

#include <chrono>
#include <optional>

namespace yol {

class ZAQObject;

ZAQObject& getAnimationObject();      // "/ANIMATION", made when it is missing
int getCycles(const char* parameter); // of that object: from 1, or -1 for no end. Throws data::invalid for others

// What all three kinds of animation do while they play: each frame goes to the screen, and into the movie if there is
// one. An object that fails is reported, and the others move on.
class Playback {
  public:
    // The parameters of the ANIMATION object that say whether there is a movie, and its name.
    Playback(const char* movieSwitch, const char* movieName, int firstFrame = 1);
    ~Playback();
    Playback(const Playback&) = delete;
    Playback& operator=(const Playback&) = delete;

    void showFrame();
    void finish(float speedFactor = 1, bool dropsLastFrame = false); // encodes the movie

  private:
    std::optional<MPEGGenerator> movie_;
    std::size_t changesBefore_;
    Scheduler::Catching catching_;
    std::chrono::steady_clock::time_point lastFrame_;
};

} // namespace yol
