/*
 * Polls a condition on a thread of its own and hands the follow-up to the command thread. Lookout
 * owns a Watch, which holds thread, timer and io_context; the Errand with both callbacks is shared
 * with the posted jobs, so a late job still finds it after the Watch has gone.
 */
#include "Corvane/src/session/Lookout.h"

#include "Corvane/src/commands/RunningEngine.h"
#include "yol/Utilities/YOLCallbackTimer.h"

#include <atomic>
#include <boost/asio/io_context.hpp>
#include <thread>

namespace yol {

namespace {

// Posted jobs keep it alive beyond the lookout.
struct Errand : YOLTimerCallbackIF, std::enable_shared_from_this<Errand> {
    std::function<bool()> notice;
    std::function<void()> work;
    std::atomic<bool> isPosted = false;
    bool isWanted = true; // of the command thread

    bool onTimer() override {
        // The flag is tested first, so notice isn't asked again while a job waits or runs.
        if (!isPosted && notice()) {
            isPosted = true;
            RunningEngine::post([self = shared_from_this()] { self->run(); });
        }
        return true;
    }
    void run() {
        // Clears the flag also when work throws or is skipped; otherwise no later tick would post.
        struct Done {
            std::atomic<bool>& isPosted;
            ~Done() { isPosted = false; }
        } done{isPosted};
        if (isWanted)
            work();
    }
};

} // namespace

class Lookout::Watch {
  public:
    Watch(int milliseconds, std::shared_ptr<Errand> errand) : errand_(std::move(errand)), timer_(service_) {
        timer_.interval = milliseconds;
        timer_.setCallback(errand_);
        timer_.start();
        thread_ = std::thread([this] { service_.run(); });
    }
    ~Watch() {
        // A job that is still queued finds this false and does nothing.
        errand_->isWanted = false;
        service_.stop();
        thread_.join();
    }

  private:
    std::shared_ptr<Errand> errand_;
    // Declared before the timer, which is built on it.
    boost::asio::io_context service_;
    YOLCallbackTimer timer_;
    std::thread thread_;
};

Lookout::Lookout() = default;
Lookout::~Lookout() = default;

void Lookout::start(int milliseconds, std::function<bool()> notice, std::function<void()> work) {
    stop();
    auto errand = std::make_shared<Errand>();
    errand->notice = std::move(notice);
    errand->work = std::move(work);
    watch_ = std::make_unique<Watch>(milliseconds, std::move(errand));
}

void Lookout::stop() {
    watch_.reset();
}

} // namespace yol
