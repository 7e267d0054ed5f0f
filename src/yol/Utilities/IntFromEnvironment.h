#pragma once

namespace yol {

// A number that the user sets in the environment, read when the object is made. A text that is no number gives the
// default and a line on standard error.
class IntFromEnvironment {
  public:
    IntFromEnvironment(const char* name, int defaultValue);
    operator int() const { return value_; }

  private:
    int value_;
};

} // namespace yol
