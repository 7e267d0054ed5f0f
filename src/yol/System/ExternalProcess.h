#pragma once

#include "yol/Utilities/NonCopyable.h"

#include <array>
#include <iosfwd>
#include <string>
#include <vector>

namespace yol {

// How a child process ended.
class ExitStatus {
  public:
    enum Kind { exited, killed, notStarted };
    ExitStatus(Kind kind, int value) : kind_(kind), value_(value) {}

    bool isSuccess() const { return kind_ == exited && value_ == 0; }
    Kind getKind() const { return kind_; }
    int getValue() const { return value_; } // exit code, signal, or error number of the system
    std::string str() const;                // for messages: "exit code 3", "signal 9 (Killed)"

  private:
    Kind kind_;
    int value_;
};
std::ostream& operator<<(std::ostream&, const ExitStatus&);

// A child process that works beside this one, in a process group of its own. No shell is involved: each entry of the
// command is one argument, whatever it holds. Unless told otherwise the child reads nothing, and its messages
// go where ours go. The end of this object stops the child and its children.
class ExternalProcess : public NonCopyable {
  public:
    struct Options {
        std::string directory;                // to work in; empty for ours
        std::vector<std::string> environment; // entries "NAME=value" besides ours
        enum { inherit, silent, readable } output = inherit;
        bool silentErrors = false;
        bool errorsInOutput = false; // they go wherever the output does
        // Descriptors of ours: those that become the child's input, output and errors whatever is said above (-1 for
        // none), and further ones that it gets under the same numbers.
        std::array<int, 3> streams{-1, -1, -1};
        std::vector<int> inherited = {};
    };

    ExternalProcess() = default;
    ~ExternalProcess() { terminate(); }

    // The program is looked up along PATH when its name has no "/". Throws yol::file::error when it cannot be started.
    void start(const std::vector<std::string>& command) { start(command, Options()); }
    void start(const std::vector<std::string>& command, const Options& options);
    // The same without an exception: returns 0, or the error number of the system.
    int tryStart(const std::vector<std::string>& command, const Options& options);

    // The path of a program that the PATH leads to; "" when it leads to none.
    static std::string findProgram(const std::string& name);

    bool isRunning();
    ExitStatus waitForEnd();
    // Asks the child and its children to end, and makes them after some seconds.
    void terminate(int secondsToWait = 3);

    int getProcessId() const { return process_; }

    // With readable output: the next line without its end; false when none came in time or the output has ended.
    bool readLine(std::string& line, int milliseconds);

  private:
    bool hasEnded(bool wait);
    void closeOutput();

    int process_ = -1; // collected by terminate() only, so that the number stays ours until then
    ExitStatus status_{ExitStatus::notStarted, 0};
    bool ended_ = true;
    int output_ = -1;
    std::string unread_;
};

} // namespace yol
