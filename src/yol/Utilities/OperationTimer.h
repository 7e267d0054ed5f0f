#pragma once

#include <chrono>

namespace yol {

// Stands in the scope of a long step and, when YOL_TIMING is set, writes how long it took to standard error.
class OperationTimer {
  public:
    explicit OperationTimer(const char* name) : name_(name), begin_(std::chrono::steady_clock::now()) {}
    ~OperationTimer();
    OperationTimer(const OperationTimer&) = delete;
    OperationTimer& operator=(const OperationTimer&) = delete;

  private:
    const char* name_;
    std::chrono::steady_clock::time_point begin_;
};

} // namespace yol
