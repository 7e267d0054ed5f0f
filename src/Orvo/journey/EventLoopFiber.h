#pragma once

#include <ucontext.h>

#include <memory>
#include <QEventLoop>

// Qt's event loop on a stack of its own, within this thread. It runs only within runFor(), and is left wherever it
// stands, also in the middle of a modal dialog: so a test can go on after the click that opened one.
class EventLoopFiber {
  public:
    EventLoopFiber();
    ~EventLoopFiber(); // no dialog may be open any more

    void runFor(int milliseconds);

  private:
    static void run();

    std::unique_ptr<char[]> stack_;
    ucontext_t caller_{}, fiber_{};
    QEventLoop loop_;
};
