/*
 * Switches between the test's stack and a second one on which Qt's event loop runs. The
 * constructor enters the fiber for the first time, and run() starts the loop there. From then on
 * runFor() enters it and a timer within the loop switches back, leaving the loop suspended in the
 * timer's callback until the next call.
 */
#include "Orvo/journey/EventLoopFiber.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

namespace {

EventLoopFiber* starting = nullptr;

struct Stack {
    const void* bottom = nullptr;
    std::size_t size = 0;
} otherStack; // the caller's within the fiber, and the fiber's outside it

// The address sanitizer must know the stack in use, or it takes what exceptions have unwound there for faults.
#ifdef __SANITIZE_ADDRESS__
void leaveStack(void** frames) {
    __sanitizer_start_switch_fiber(frames, otherStack.bottom, otherStack.size);
}

void enterStack(void* frames) {
    __sanitizer_finish_switch_fiber(frames, &otherStack.bottom, &otherStack.size);
}
#else
void leaveStack(void**) {}
void enterStack(void*) {}
#endif

void switchContext(ucontext_t& from, const ucontext_t& to) {
    void* frames = nullptr;
    leaveStack(&frames);
    swapcontext(&from, &to);
    enterStack(frames);
}

} // namespace

EventLoopFiber::EventLoopFiber() {
    static constexpr std::size_t stackSize = 32 << 20;
    stack_ = std::make_unique_for_overwrite<char[]>(stackSize);
    getcontext(&fiber_);
    fiber_.uc_stack = {.ss_sp = stack_.get(), .ss_flags = 0, .ss_size = stackSize};
    // When run() returns, control passes to caller_, the context that the destructor saved last.
    fiber_.uc_link = &caller_;
    makecontext(&fiber_, run, 0);
    starting = this;
    otherStack = {stack_.get(), stackSize};
    runFor(0);
}

EventLoopFiber::~EventLoopFiber() {
    // The loop is still suspended, so it must be entered once more to see the quit and let run()
    // return before its stack is freed.
    loop_.quit();
    switchContext(caller_, fiber_);
}

void EventLoopFiber::run() {
    enterStack(nullptr);
    starting->loop_.exec();
    leaveStack(nullptr);
}

void EventLoopFiber::runFor(int milliseconds) {
    QTimer::singleShot(milliseconds, Qt::PreciseTimer, &loop_, [this] { switchContext(fiber_, caller_); });
    switchContext(caller_, fiber_);
}
