/*
 * Runs a repeating timer on an asio service. Each wait carries the number of its run; when it
 * expires, call compares that number with the current one, invokes the callback without holding
 * the mutex and, if the callback wants to go on, waits again. Starting or stopping raises the
 * number, which turns older handlers into no-ops. The timer object just forwards to a shared State
 * that pending handlers keep alive.
 */
#include "yol/Utilities/YOLCallbackTimer.h"

#include "yol/Error/describeException.h"
#include "yol/Error/ErrorReporter.h"

#include <boost/asio/bind_executor.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/strand.hpp>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace yol {

// Shared with the waiting handlers, which may outlive the timer. A run is the time from a start to the next start or
// stop; what belongs to an earlier run does nothing any more.
class YOLCallbackTimer::State : public std::enable_shared_from_this<State> {
  public:
    explicit State(boost::asio::io_context& service) : timer_(service), strand_(service.get_executor()) {}

    void setCallback(std::shared_ptr<YOLTimerCallbackIF> callback) {
        const std::lock_guard lock(mutex_);
        callback_ = std::move(callback);
    }

    void start(int milliseconds) {
        const std::lock_guard lock(mutex_);
        // An interval of zero or less becomes one millisecond, so the timer cannot spin without a
        // pause.
        interval_ = std::chrono::milliseconds(std::max(1, milliseconds));
        wait(++run_);
    }

    void stop() {
        const std::lock_guard lock(mutex_);
        // Cancelling doesn't reach a handler that has expired and is already queued; the new run
        // number makes it return without a call.
        ++run_;
        timer_.cancel();
    }

    void waitForCallback() {
        std::unique_lock lock(mutex_);
        // A callback that destroys its own timer gets here on the calling thread. Waiting there
        // would never end, as caller_ is cleared after the callback returns.
        ended_.wait(lock, [&] { return caller_ == std::thread::id() || caller_ == std::this_thread::get_id(); });
    }

  private:
    // Call with mutex_ held. Setting the expiry also cancels a wait that is still pending, whose
    // handler then gets an error and does nothing.
    void wait(unsigned run) {
        timer_.expires_after(interval_);
        // The strand keeps calls apart when several threads run the service.
        timer_.async_wait(boost::asio::bind_executor(strand_, [self = shared_from_this(), run](const auto& failure) {
            if (!failure)
                self->call(run);
        }));
    }

    void call(unsigned run) {
        std::shared_ptr<YOLTimerCallbackIF> callback;
        {
            const std::lock_guard lock(mutex_);
            if (run != run_ || !callback_)
                return;
            // The copy keeps the callback alive if setCallback replaces it during the call.
            callback = callback_;
            caller_ = std::this_thread::get_id();
        }
        // The mutex is free here, so the callback may start or stop the timer or set another
        // callback.
        const bool goOn = callSafely(*callback);
        const std::lock_guard lock(mutex_);
        caller_ = {};
        ended_.notify_all();
        // If the callback stopped or restarted the timer, the numbers differ. A restart has
        // already set up its own wait, which a second one would cancel.
        if (goOn && run == run_)
            wait(run);
    }

    static bool callSafely(YOLTimerCallbackIF& callback) {
        ErrorReporter& reporter = ErrorReporter::instance();
        try {
            return callback.onTimer();
        } catch (const Error& error) {
            reporter.reportError(error);
        } catch (const Interrupt& interrupt) {
            reporter.reportError(interrupt);
        } catch (const std::exception& error) {
            reporter.reportError(ErrorMsg(describeException(error), errorType::severe));
        }
        return false;
    }

    // Guards the timer as well as the fields from callback_ on, because a steady_timer must not be
    // used by several threads at once.
    std::mutex mutex_;
    std::condition_variable ended_;
    boost::asio::steady_timer timer_;
    boost::asio::strand<boost::asio::io_context::executor_type> strand_;
    std::shared_ptr<YOLTimerCallbackIF> callback_;
    std::chrono::milliseconds interval_{};
    unsigned run_ = 0;
    // The thread that is inside the callback, or the default id. One value is enough because the
    // strand runs one handler at a time.
    std::thread::id caller_;
};

YOLCallbackTimer::YOLCallbackTimer(boost::asio::io_context& service) : state_(std::make_shared<State>(service)) {}

YOLCallbackTimer::~YOLCallbackTimer() {
    // The order matters: once stopped, no new call can begin, so the wait has just the running one
    // to cover.
    state_->stop();
    state_->waitForCallback();
}

void YOLCallbackTimer::setCallback(std::shared_ptr<YOLTimerCallbackIF> callback) {
    state_->setCallback(std::move(callback));
}

void YOLCallbackTimer::start() {
    state_->start(interval);
}
void YOLCallbackTimer::stop() {
    state_->stop();
}

} // namespace yol
