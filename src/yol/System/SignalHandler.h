#pragma once

#include <map>
#include <set>
#include <string>

namespace yol {

// Lets the program act on signals in ordinary code. The functions run on a thread of their own, so they may build
// texts, write files and exit. What belongs to another thread must be handed to it. After a crash (SIGSEGV and its kin)
// the failing thread stands still meanwhile; then the system ends the process.
class SignalHandler {
  public:
    // A lost connection is an ordinary error (SIGPIPE is ignored), and a crash leaves a line in the error log.
    static void addDefaultSignalHandler();

    // A later function for the same signal replaces the earlier one. What "nohup" has started goes on without its
    // terminal.
    static void addSignalHandler(const std::set<int>& numbers, void (*function)(int));

    static const std::map<int, std::string> g_signalName;
};

} // namespace yol
