#include "yol/Exception/ErrorLogFile.h"

#include "yol/Exception/ApplicationFolders.h"

#include <errno.h>
#include <fcntl.h>
#include <unistd.h>

#include <ctime>

namespace yol {

namespace {

int openLog(const std::string& path) {
    return open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
}

// Opened at the first entry and kept for the life of the process; -1 when no folder allows it.
int logDescriptor() {
    static const int descriptor = [] {
        const int here = openLog("lumora_error.log");
        return here >= 0 ? here : openLog(applicationStateFolder() + "/lumora_error.log");
    }();
    return descriptor;
}

std::string entryText(const std::string& text) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char time[32];
    std::strftime(time, sizeof time, "%Y-%m-%d %H:%M:%S", &local);

    std::string entry = std::string(time) + " " + program_invocation_short_name + "[" + std::to_string(getpid()) + "] ";
    entry += text;
    if (entry.back() != '\n')
        entry += '\n';
    return entry;
}

} // namespace

void ErrorLogFile::logEntry(const std::string& text) noexcept {
    try {
        const int descriptor = logDescriptor();
        if (descriptor < 0)
            return;
        // One write, so that entries of several processes never mix.
        const std::string entry = entryText(text);
        [[maybe_unused]] const ssize_t written = write(descriptor, entry.data(), entry.size());
    } catch (...) { // out of memory: the log must not make it worse
    }
}

} // namespace yol
