/*
 * Names and locks data files, and sees to it that temporary files, lock files and child processes
 * don't outlive the program. Paths to remove stand in a fixed table of atomic pointers, which
 * removers and private folders fill and clear, and which the signal and terminate handlers walk.
 * The table only borrows the characters, so an entry must be cleared before its string goes.
 */
#include "gtm_common/database/Files.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/support/Uuid.h"
#include "io/IifHandle.h"
#include "yol/Utilities/StringUtilities.h"

#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <filesystem>

namespace gtm {

namespace {

std::atomic<const char*> removedOnSignal[16];
std::atomic<int> stoppedOnSignal[4];

// Changes the first entry that equals `from`: null or 0 there claims a free entry, and as `to`
// gives one back. If another thread takes the entry first, the search goes on with the next.
// Without a match nothing changes.
template <class T>
void exchangeEntry(std::span<std::atomic<T>> entries, T from, T to) {
    for (std::atomic<T>& entry : entries)
        if (T expected = from; entry.compare_exchange_strong(expected, to))
            return;
}

// Entries are compared by address, not by text, so an entry is cleared with the same pointer that
// was registered.
void exchangeEntry(const char* from, const char* to) {
    exchangeEntry<const char*>(removedOnSignal, from, to);
}

void removeFiles() {
    // Children go first, as a running one could make files again after their removal.
    for (const int process : stoppedOnSignal)
        if (process > 0 && killpg(process, SIGKILL) == 0)
            waitpid(process, nullptr, 0);
    // All files go before any folder, since rmdir needs an empty one. The call that doesn't suit a
    // path merely fails.
    for (const auto remove : {unlink, rmdir})
        for (const char* const path : removedOnSignal)
            if (path)
                remove(path);
}

void removeFilesAndEnd(int signal) {
    removeFiles();
    // Raising the signal again with its default action lets the parent process see which signal
    // ended the program.
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

// For an exception that nobody can catch: a worker thread throws when it lacks the memory to start the next one.
[[noreturn]] void removeFilesAndFail() {
    removeFiles();
    try {
        if (const std::exception_ptr cause = std::current_exception())
            std::rethrow_exception(cause);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "  Unable to continue: %s\n\n", error.what());
    }
    // _exit() flushes no streams and runs no destructors, so pending output has to be written
    // here.
    std::fflush(stdout);
    _exit(1);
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

// Only the comparison ignores capitals: "Run.GTM" stays as it is, and "run.def" becomes
// "run.def.gtm".
std::string normaliseDatabaseName(const std::string& name) {
    for (const char* const ending : {".gtm", ".gtm.bak", ".trov", ".trov.bak"})
        if (yol::StringUtilities::toLowerCase(name).ends_with(ending))
            return name;
    return name + ".gtm";
}

std::string temporaryFileName() {
    const Routine routine("gtmGetTemporaryFileName", "Generate a unique name for a temporary file.");
    std::string name = Uuid::generate() + ".tmp";
    // A slash would split the name into a directory and a file.
    std::ranges::replace(name, '/', '=');
    routine.trace("Filename = %s\n", name);
    return name;
}

std::string temporaryDirectory() {
    for (const char* const variable : {"TEMP", "TMP", "TMPDIR"}) {
        const std::string directory = Program::readEnvironmentVariable(variable).value_or("");
        if (std::error_code error; std::filesystem::is_directory(directory, error))
            return directory;
    }
    return "/tmp";
}

FileRemover::FileRemover(std::string path) : path_(std::move(path)) {
    exchangeEntry(nullptr, path_.c_str());
}

// The entry goes before the file, so that a later signal can't remove a new file of the same name.
FileRemover::~FileRemover() {
    exchangeEntry(path_.c_str(), nullptr);
    unlink(path_.c_str());
}

void FileRemover::handleSignals() {
    // std::signal() returns the earlier handling, so a signal that was ignored at the start, as
    // SIGHUP is under nohup, stays ignored.
    for (const int signal : {SIGINT, SIGTERM, SIGHUP, SIGPIPE, SIGXCPU, SIGXFSZ})
        if (std::signal(signal, removeFilesAndEnd) == SIG_IGN)
            std::signal(signal, SIG_IGN);
    std::set_terminate(removeFilesAndFail);
}

// The process must lead a process group of its own number, because removeFiles() hands it to
// killpg().
void FileRemover::stopsFirst(int process, bool isStopped) {
    exchangeEntry<int>(stoppedOnSignal, isStopped ? 0 : process, isStopped ? process : 0);
}

PrivateFolder::PrivateFolder(const std::string& parent) {
    try {
        folder_.emplace(parent);
    } catch (const std::system_error& error) {
        fail(GTM_U_INVALID_INPUT, "gtmGetTemporaryDirectory",
             "Unable to make a folder for intermediate files in\n\n%s\n\n%s.\n", parent, error.code().message());
    }
    // A list never moves its elements, so the registered pointers stay good as further paths are
    // added.
    exchangeEntry(nullptr, paths_.emplace_back(folder_->path()).c_str());
}

PrivateFolder::~PrivateFolder() {
    for (const std::string& path : paths_)
        exchangeEntry(path.c_str(), nullptr);
}

const std::string& PrivateFolder::file(const std::string& name) {
    const std::string& path = paths_.emplace_back(folder_->path() + name);
    exchangeEntry(nullptr, path.c_str());
    return path;
}

// lockForWriting() returns only when it holds the lock, so the remover never takes away another
// program's lock file.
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
