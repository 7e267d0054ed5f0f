#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// While it lives, only the named objects and what they depend on are computed: an animation needn't update what it
// doesn't show. At its end every object follows changes as it did before. Without names nothing is suspended.
class SuspendUpdatesGuard {
  public:
    explicit SuspendUpdatesGuard(const Names& keep); // paths
    ~SuspendUpdatesGuard();
    SuspendUpdatesGuard(const SuspendUpdatesGuard&) = delete;
    SuspendUpdatesGuard& operator=(const SuspendUpdatesGuard&) = delete;

    // False: what has changed meanwhile is updated later, with the next text.
    void setUpdateOnResume(bool on) { updatesOnResume_ = on; }

  private:
    Names suspended_; // paths
    bool updatesOnResume_ = true;
};

} // namespace yol
