#include "Orvo/journey/EventLoopFiber.h"

namespace {
EventLoopFiber* starting = nullptr;
}

EventLoopFiber::EventLoopFiber() {
    static constexpr std::size_t stackSize = 32 << 20;
    stack_ = std::make_unique_for_overwrite<char[]>(stackSize);
    getcontext(&fiber_);
    fiber_.uc_stack = {.ss_sp = stack_.get(), .ss_flags = 0, .ss_size = stackSize};
    fiber_.uc_link = &caller_;
    makecontext(&fiber_, run, 0);
    starting = this;
    runFor(0);
}

EventLoopFiber::~EventLoopFiber() {
    loop_.quit();
    swapcontext(&caller_, &fiber_);
}

void EventLoopFiber::run() {
    starting->loop_.exec();
}

void EventLoopFiber::runFor(int milliseconds) {
    QTimer::singleShot(milliseconds, Qt::PreciseTimer, &loop_, [this] { swapcontext(&fiber_, &caller_); });
    swapcontext(&caller_, &fiber_);
}
