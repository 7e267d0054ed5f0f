#pragma once

#include <utility>

// While one lives, the user only looks around: what is sent meanwhile is no step to undo, and nothing to save. Within
// such a scope, Look(false) stands around what he changes all the same.
class Look {
  public:
    explicit Look(bool isLook = true) : outer_(std::exchange(isOn_, isLook)) {}
    ~Look() { isOn_ = outer_; }
    Look(const Look&) = delete;
    Look& operator=(const Look&) = delete;

    static bool isOn() { return isOn_; }

  private:
    static inline bool isOn_ = false;
    const bool outer_;
};
