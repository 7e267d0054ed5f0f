#pragma once

namespace yol {

// While one lives, failures are told as warnings: they are no news to the user, and no reason to stop.
class ExpectedFailures {
  public:
    ExpectedFailures();
    ~ExpectedFailures();
    ExpectedFailures(const ExpectedFailures&) = delete;
    ExpectedFailures& operator=(const ExpectedFailures&) = delete;
};

namespace Shortfalls {
unsigned getCount(); // so far: each would have ended a batch run, whether this is one or not
} // namespace Shortfalls

} // namespace yol
