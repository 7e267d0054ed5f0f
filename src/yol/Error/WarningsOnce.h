#pragma once

#include <string>

namespace yol {

// While one lives, a warning that has been reported is not reported again: a command that meets the same trouble in a
// dozen domains tells it once. They may be nested; the outermost counts.
class WarningsOnce {
  public:
    WarningsOnce();
    ~WarningsOnce();
    WarningsOnce(const WarningsOnce&) = delete;
    WarningsOnce& operator=(const WarningsOnce&) = delete;

    // For a warning whose numbers change, as with each timestep of an animation: false when one lives and the subject
    // has come up before.
    static bool isNew(const std::string& subject);
};

} // namespace yol
