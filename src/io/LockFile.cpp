#include "io/LockFile.h"

#include <fcntl.h>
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

// A guard stands for a moment only; one that is a minute old was left by a program that died.
bool isAbandoned(const std::string& guardFile) {
    struct stat status;
    return stat(guardFile.c_str(), &status) == 0 && std::time(nullptr) - status.st_mtime > 60;
}

} // namespace

LockFileGuard::LockFileGuard(const std::string& lockFile) : guardFile_(lockFile + ".lck") {
    for (int attempt = 0; attempt < attempts; ++attempt) {
        const int file = open(guardFile_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (file >= 0) {
            close(file);
            isHeld_ = true;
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
    if (isHeld_)
        unlink(guardFile_.c_str());
}

} // namespace solverfile
