#pragma once

#include "gtm_common/support/Debug.h"

#include <functional>

namespace drafel {

// Records the calls of a run, one value a line, at the end of the file that GTM_SESSION_FILE names. Those that fail are
// left out unless GTM_SESSION_FILE_LEVEL is 3.
class Session {
  public:
    Session();
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    // The lines are the routine's name and its arguments.
    void call(const gtm::Names& lines, const std::function<void()>& operation) const;

  private:
    gtm::Log file_;
    int level_ = 2;
};

} // namespace drafel
