#pragma once

#include "yol/Utilities/NonCopyable.h"

#include <memory>

namespace boost::asio {
class io_context;
}

namespace yol {

struct YOLTimerCallbackIF {
    virtual ~YOLTimerCallbackIF() = default;
    virtual bool onTimer() = 0; // false ends the timer
};

// Calls its callback again and again, on a thread that runs the service; never two calls at once.
// A callback that throws is reported and ends the timer. All operations may be called from any thread, also from
// callbacks.
class YOLCallbackTimer : public NonCopyable {
  public:
    explicit YOLCallbackTimer(boost::asio::io_context& service);
    ~YOLCallbackTimer(); // waits for a running callback, unless it runs inside it

    int interval = 1000; // milliseconds; read by start()
    void setCallback(std::shared_ptr<YOLTimerCallbackIF>);

    void start(); // the first call comes after one interval
    void stop();  // doesn't wait for a running callback

  private:
    class State;
    std::shared_ptr<State> state_;
};

} // namespace yol
