#include "gtm_common/database/Files.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Uuid.h"
#include "io/IifHandle.h"

#include <unistd.h>

#include <atomic>
#include <csignal>

namespace gtm {

namespace {

std::atomic<const char*> removedOnSignal[16];

void exchangeEntry(const char* from, const char* to) {
    for (std::atomic<const char*>& entry : removedOnSignal)
        if (const char* expected = from; entry.compare_exchange_strong(expected, to))
            return;
}

void removeFilesAndEnd(int signal) {
    for (const char* const path : removedOnSignal)
        if (path)
            unlink(path);
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

// Returns the name of the lock file.
std::string lockForWriting(const std::string& path) {
    std::string messages;
    solverfile::IifHandle file;
    file.fileName = path;
    file.callback = [&](std::string_view message) { messages += message; };
    if (solverfile::iif_set_lock(file, solverfile::LockMode::write) != solverfile::IO_OK)
        failToOpen(path, fileExists(path + ".lck"), messages);
    return path + ".lck";
}

} // namespace

bool fileExists(const std::string& path) {
    return access(path.c_str(), F_OK) == 0;
}

std::string normaliseDatabaseName(const std::string& name) {
    for (const char* const ending : {".gtm", ".gtm.bak", ".trov", ".trov.bak"})
        if (name.ends_with(ending))
            return name;
    return name + ".gtm";
}

std::string temporaryFileName() {
    const Routine routine("gtmGetTemporaryFileName", "Generate a unique name for a temporary file.");
    std::string name = Uuid::generate() + ".tmp";
    std::ranges::replace(name, '/', '=');
    routine.trace("Filename = %s\n", name);
    return name;
}

FileRemover::FileRemover(std::string path) : path_(std::move(path)) {
    exchangeEntry(nullptr, path_.c_str());
}

FileRemover::~FileRemover() {
    exchangeEntry(path_.c_str(), nullptr);
    unlink(path_.c_str());
}

void FileRemover::handleSignals() {
    for (const int signal : {SIGINT, SIGTERM, SIGHUP, SIGPIPE, SIGXFSZ})
        if (std::signal(signal, removeFilesAndEnd) == SIG_IGN)
            std::signal(signal, SIG_IGN);
}

FileLock::FileLock(const std::string& path) : lockFile_(lockForWriting(path)) {}

void failToOpen(const std::string& path, bool isLocked, const std::string& reason) {
    if (isLocked)
        fail(GTM_U_DATABASE_IS_LOCKED, "DefFile_openAsPrimaryFile",
             "The supplied file name, %s, can not\nbe opened as a lock file, %s.lck,\nexists.\n\nIf this is the result "
             "of a previous failed run then try deleting the\nlock file and repeating the operation.\n",
             path, path);
    fail(
        GTM_U_INVALID_INPUT, "DefFile_openAsPrimaryFile",
        "The supplied file name, %s, can not\nbe opened as a Trov data file.\n\nThis could be because it has the wrong "
        "format or because you\ndon't have write permissions in the requested directory.\n\n%s\n",
        path, reason);
}

} // namespace gtm
