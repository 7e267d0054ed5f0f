#pragma once

namespace yol {

unsigned countFailures(); // so far: errors, and shortfalls, which only a batch run takes for errors

// While one lives, failures are told as warnings: they are no news to the user, and no reason to stop.
class ExpectedFailures {
  public:
    ExpectedFailures();
    ~ExpectedFailures();
    ExpectedFailures(const ExpectedFailures&) = delete;
    ExpectedFailures& operator=(const ExpectedFailures&) = delete;
};

} // namespace yol
