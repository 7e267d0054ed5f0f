#pragma once

#include "Corvane/src/animation/MPEGGenerator.h"
#include "yol/ZAQCore/Scheduler.h"

#include <chrono>
#include <functional>
#include <optional>

namespace yol {

class ZAQObject;

ZAQObject& getAnimationObject();      // "/ANIMATION", made when it is missing
int getCycles(const char* parameter); // of that object: from 1, or -1 for no end. Throws data::invalid for others

// What all three kinds of animation do while they play: each frame goes to the screen, and into the movie if there is
// one. An object that fails is reported, and the others move on.
class Playback {
  public:
    struct Kind {
        const char *savesMovie, *movieFile, *cycles; // parameters of the ANIMATION object
        const char* stop;                            // what its user sends to end it after a frame
    };
    explicit Playback(const Kind& kind, int firstFrame = 1);
    ~Playback();
    Playback(const Playback&) = delete;
    Playback& operator=(const Playback&) = delete;

    bool isStopped(); // by the user, who is asked once for each frame
    void showFrame();
    // Encodes the movie. One that was stopped before its end doesn't take the place of another.
    void finish(float speedFactor = 1, bool dropsLastFrame = false);
    // Shows the frames, puts back what they have moved, also when one of them fails, and finishes.
    void run(const std::function<void()>& showFrames, const std::function<void()>& putBack);

  private:
    Kind kind_;
    bool isStopped_ = false;
    std::optional<MPEGGenerator> movie_;
    std::size_t changesBefore_;
    Scheduler::Catching catching_;
    std::chrono::steady_clock::time_point lastFrame_;
};

} // namespace yol
