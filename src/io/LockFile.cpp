#include "io/LockFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <ctime>
#include <thread>

namespace solverfile {

namespace {

using namespace std::chrono_literals;
constexpr auto pause = 50ms;
constexpr int attempts = 60s / pause;

// Whether the program that made the guard died. It holds a lock on the open file as long as it lives; without such
// locks, as on some network drives, age tells.
bool isAbandoned(const std::string& guardFile) {
    const int file = open(guardFile.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat status;
    if (file < 0 || fstat(file, &status) != 0)
        return false;
    const auto age = std::time(nullptr) - status.st_mtime;
    const bool isFree = flock(file, LOCK_EX | LOCK_NB) == 0;
    close(file);
    return age > 60 || (age > 1 && isFree);
}

} // namespace

LockFileGuard::LockFileGuard(const std::string& lockFile) : guardFile_(lockFile + ".lck") {
    for (int attempt = 0; attempt < attempts; ++attempt) {
        file_ = open(guardFile_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (file_ >= 0) {
            flock(file_, LOCK_EX | LOCK_NB);
            return;
        }
        if (errno != EEXIST) // the folder denies new files
            return;
        if (isAbandoned(guardFile_))
            unlink(guardFile_.c_str());
        else
            std::this_thread::sleep_for(pause);
    }
}

LockFileGuard::~LockFileGuard() {
    if (file_ < 0)
        return;
    unlink(guardFile_.c_str());
    close(file_);
}

} // namespace solverfile
