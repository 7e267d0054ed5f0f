#pragma once

#include <string>

namespace solverfile {

// Keeps other programs away while this one changes a lock file: a second, empty file beside it. Best effort: after a
// minute, or in a folder that denies new files, the change goes on without it. One left by a program that died is
// taken over after a moment.
class LockFileGuard {
  public:
    explicit LockFileGuard(const std::string& lockFile);
    ~LockFileGuard();
    LockFileGuard(const LockFileGuard&) = delete;
    LockFileGuard& operator=(const LockFileGuard&) = delete;

  private:
    std::string guardFile_;
    int file_ = -1;
};

} // namespace solverfile
