#pragma once

#include <functional>
#include <memory>

namespace yol {

// Looks out for something on a thread of its own, and has the command thread deal with it.
class Lookout {
  public:
    Lookout();
    ~Lookout();

    // `notice` is asked at each interval on the lookout's thread, so it may use files, atomics and its own copies only.
    // When it says yes, `work` is posted, unless that is still waiting for its turn. Replaces an earlier start.
    void start(int milliseconds, std::function<bool()> notice, std::function<void()> work);
    void stop(); // the thread ends, and work that was posted is dropped
    bool isRunning() const { return watch_ != nullptr; }

  private:
    class Watch;
    std::unique_ptr<Watch> watch_;
};

} // namespace yol
