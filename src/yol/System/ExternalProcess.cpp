/*
 * Runs one child program at a time in a process group of its own. tryStart ends the previous
 * child, sets up streams and descriptors, and keeps the reading end of a pipe in output_ if asked;
 * readLine then takes lines from it. hasEnded notes how the child ended but leaves it uncollected,
 * so that its number cannot pass to another process before terminate signals the group and
 * collects it.
 */
#include "yol/System/ExternalProcess.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <ostream>
#include <thread>

namespace yol {

std::string ExitStatus::str() const {
    switch (kind_) {
    case exited:
        return "exit code " + std::to_string(value_);
    case killed:
        return "signal " + std::to_string(value_) + " (" + strsignal(value_) + ")";
    default:
        return "not started: " + std::generic_category().message(value_);
    }
}

std::ostream& operator<<(std::ostream& stream, const ExitStatus& status) {
    return stream << status.str();
}

namespace {

// Our environment with the entries added or replaced.
std::vector<std::string> environmentWith(const std::vector<std::string>& entries) {
    std::vector<std::string> result = entries;
    for (char** entry = environ; *entry; ++entry) {
        const std::string_view ours = *entry;
        // The "=" belongs to the name, so "PATH=" does not match "PATHS=...".
        const std::string_view name = ours.substr(0, ours.find('=') + 1);
        if (std::none_of(entries.begin(), entries.end(), [&](const auto& other) { return other.starts_with(name); }))
            result.emplace_back(ours);
    }
    return result;
}

// The pointers lead into texts, which must outlive the result unchanged. The null at the end is
// how posix_spawnp finds the length.
std::vector<char*> pointersTo(std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (std::string& text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

// What the new process does before it becomes the program.
class SpawnPlan {
  public:
    SpawnPlan() {
        posix_spawn_file_actions_init(&actions);
        posix_spawnattr_init(&attributes);
        sigset_t none;
        sigset_t all;
        sigemptyset(&none);
        sigfillset(&all);
        // Blocked and ignored signals would pass to the new program; it starts with none blocked
        // and all at their defaults. Group 0 makes its own process number the group's, which
        // killpg relies on.
        posix_spawnattr_setsigmask(&attributes, &none);
        posix_spawnattr_setsigdefault(&attributes, &all);
        posix_spawnattr_setpgroup(&attributes, 0);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    }
    ~SpawnPlan() {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }
    SpawnPlan(const SpawnPlan&) = delete;
    SpawnPlan& operator=(const SpawnPlan&) = delete;

    void connectToNothing(int descriptor, int flags) {
        posix_spawn_file_actions_addopen(&actions, descriptor, "/dev/null", flags, 0);
    }

    // Of the descriptors above the standard streams only these stay open.
    void closeAllBut(const std::vector<int>& inherited) {
        // Descriptors must be above 2; the set sorts them and drops duplicates. For 7 and 5 this
        // closes 3 and 4, keeps 5, closes 6, keeps 7 and closes all from 8 on.
        int last = STDERR_FILENO;
        for (const int descriptor : std::set(inherited.begin(), inherited.end())) {
            while (++last < descriptor)
                posix_spawn_file_actions_addclose(&actions, last);
            posix_spawn_file_actions_adddup2(&actions, descriptor, descriptor); // takes its close-on-exec away
        }
        posix_spawn_file_actions_addclosefrom_np(&actions, last + 1);
    }

    posix_spawn_file_actions_t actions{};
    posix_spawnattr_t attributes{};
};

} // namespace

void ExternalProcess::start(const std::vector<std::string>& command, const Options& options) {
    if (const int error = tryStart(command, options))
        throw file::error(UserMsg("Cannot start the program '%1': %2.")
                              .arg(command.empty() ? "" : command[0])
                              .arg(std::generic_category().message(error)));
}

int ExternalProcess::tryStart(const std::vector<std::string>& command, const Options& options) {
    // An earlier child and its output must go first, as process_ and output_ hold only one.
    terminate();
    unread_.clear();
    if (command.empty() || command[0].empty())
        return EINVAL;

    SpawnPlan plan;
    plan.connectToNothing(STDIN_FILENO, O_RDONLY);
    int pipeEnds[2] = {-1, -1};
    if (options.output == Options::readable) {
        // Close-on-exec keeps both ends out of other programs; the copy that dup2 makes as
        // standard output does not inherit the flag.
        if (pipe2(pipeEnds, O_CLOEXEC) != 0)
            return errno;
        posix_spawn_file_actions_adddup2(&plan.actions, pipeEnds[1], STDOUT_FILENO);
    } else if (options.output == Options::silent) {
        plan.connectToNothing(STDOUT_FILENO, O_WRONLY);
    }
    // The child carries these actions out in the order added: errors join the output set up above,
    // and given streams come later, so they override. closeAllBut must follow, as it may close the
    // descriptors they are copied from.
    if (options.errorsInOutput)
        posix_spawn_file_actions_adddup2(&plan.actions, STDOUT_FILENO, STDERR_FILENO);
    else if (options.silentErrors)
        plan.connectToNothing(STDERR_FILENO, O_WRONLY);
    for (int stream = STDIN_FILENO; stream <= STDERR_FILENO; ++stream)
        if (const int ours = options.streams[size_t(stream)]; ours >= 0)
            posix_spawn_file_actions_adddup2(&plan.actions, ours, stream);
    plan.closeAllBut(options.inherited);
    if (!options.directory.empty())
        posix_spawn_file_actions_addchdir_np(&plan.actions, options.directory.c_str());

    std::vector<std::string> arguments = command;
    std::vector<std::string> environment = environmentWith(options.environment);
    const int error = posix_spawnp(&process_, arguments[0].c_str(), &plan.actions, &plan.attributes,
                                   pointersTo(arguments).data(), pointersTo(environment).data());
    // As long as we held the writing end, read would never report the end of the output.
    if (pipeEnds[1] >= 0)
        ::close(pipeEnds[1]);
    output_ = pipeEnds[0];
    // A failed start counts as ended, so hasEnded does not wait for it.
    ended_ = error != 0;
    if (error != 0) {
        process_ = -1;
        closeOutput();
    }
    status_ = {ExitStatus::notStarted, error};
    return error;
}

bool ExternalProcess::hasEnded(bool wait) {
    siginfo_t info{};
    while (!ended_) {
        // WNOWAIT leaves the child to be collected by terminate. With WNOHANG a child still
        // running gives 0 and leaves si_pid at 0.
        const int result = waitid(P_PID, id_t(process_), &info, WEXITED | WNOWAIT | (wait ? 0 : WNOHANG));
        if (result != 0 && errno == EINTR)
            continue;
        if (result == 0 && info.si_pid == 0)
            return false;
        ended_ = true; // an error means that somebody else has collected the child
        status_ = {info.si_code == CLD_EXITED ? ExitStatus::exited : ExitStatus::killed, info.si_status};
    }
    return true;
}

std::string ExternalProcess::findProgram(const std::string& name) {
    const char* path = std::getenv("PATH");
    std::istringstream folders(path ? path : "");
    // Empty entries in PATH are skipped, not taken as the current folder.
    for (std::string folder; std::getline(folders, folder, ':');)
        if (const std::string program = folder + '/' + name; !folder.empty() && access(program.c_str(), X_OK) == 0)
            return program;
    return "";
}

bool ExternalProcess::isRunning() {
    return !hasEnded(false);
}

ExitStatus ExternalProcess::waitForEnd() {
    hasEnded(true);
    return status_;
}

void ExternalProcess::terminate(int secondsToWait) {
    using namespace std::chrono;
    if (process_ < 0)
        return;
    // One deadline serves the child and then the rest of its group.
    const auto end = steady_clock::now() + seconds(secondsToWait);
    const auto sleep = [] { std::this_thread::sleep_for(milliseconds(5)); };
    killpg(process_, SIGTERM);
    while (!hasEnded(false) && steady_clock::now() < end)
        sleep();
    if (!hasEnded(false))
        killpg(process_, SIGKILL);
    hasEnded(true);
    // Collected before the group is probed: an ended but uncollected child still counts as a
    // member, and the loop below would run to its deadline.
    waitpid(process_, nullptr, 0);
    // Its children may still be at work; the group keeps its number as long as one of them lives.
    while (killpg(process_, 0) == 0) {
        if (steady_clock::now() >= end) {
            killpg(process_, SIGKILL);
            break;
        }
        sleep();
    }
    closeOutput();
    process_ = -1;
}

void ExternalProcess::closeOutput() {
    if (output_ >= 0)
        ::close(output_);
    output_ = -1;
}

bool ExternalProcess::readLine(std::string& line, int milliseconds) {
    using namespace std::chrono;
    const auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    for (;;) {
        const size_t lineEnd = unread_.find('\n');
        // A last line without a line feed is handed out only when the output is closed, since
        // until then more of it may come.
        if (lineEnd != std::string::npos || (output_ < 0 && !unread_.empty())) {
            line = unread_.substr(0, lineEnd);
            unread_.erase(0, lineEnd == std::string::npos ? lineEnd : lineEnd + 1);
            return true;
        }
        // Worked out anew each round, so a slow trickle cannot stretch the time. It is kept from
        // going below 0 in the call, as poll would then wait without limit.
        const auto left = duration_cast<std::chrono::milliseconds>(end - steady_clock::now()).count();
        pollfd waiting{output_, POLLIN, 0};
        if (output_ < 0 || poll(&waiting, 1, int(std::max<long long>(0, left))) <= 0)
            return false;
        std::array<char, 4096> part{};
        const ssize_t got = read(output_, part.data(), part.size());
        // After the end or an error the loop goes round once more to hand out what is left in
        // unread_.
        if (got > 0)
            unread_.append(part.data(), size_t(got));
        else if (got == 0 || errno != EINTR)
            closeOutput();
    }
}

} // namespace yol
