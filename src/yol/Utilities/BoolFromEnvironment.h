#pragma once

#include <atomic>

namespace yol {

// A switch that the user sets in the environment: off when unset, empty, "0", "false", "no" or "off", else on.
// Looked up at first use and kept; a global one works during the start of the program and in any thread.
class BoolFromEnvironment {
  public:
    explicit constexpr BoolFromEnvironment(const char* name) : name_(name) {}

    operator bool() const;

  private:
    const char* name_;
    mutable std::atomic<signed char> state_{-1}; // -1 not looked up
};

} // namespace yol
