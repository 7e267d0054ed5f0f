#pragma once

#include "gtm_common/support/Text.h"

#include <cstdio>
#include <memory>

// Diagnostics that are switched on routine by routine, by the control file that GTM_DEBUG_CONTROL names:
//
//     <DEBUG>
//     Zone_.* = 1
//     </DEBUG>
//     <LOGS>
//     DEBUG = debug.log
//     </LOGS>
namespace gtm {

// A text file that is flushed with each entry; "stdout" and "stderr" name those streams. One that isn't open takes
// nothing.
class Log {
  public:
    Log() = default;
    explicit Log(const std::string& name, bool appends = false);
    explicit operator bool() const { return stream_ != nullptr; }
    void write(const std::string& text) const;

  private:
    std::shared_ptr<std::FILE> stream_;
};

// What the control file says to the other logs.
struct DebugControl {
    std::string errorLog;
    std::string sessionLog;
    std::string memoryLog;
    int displayErrors = 0;
    std::vector<std::pair<int, std::string>> problems; // error code and message
};
const DebugControl& debugControl();

// Announces a routine in the debug log when a rule names it. While it lives, the memory log counts to its name.
class Routine {
  public:
    Routine(const char* name, const char* description);
    ~Routine();
    Routine(const Routine&) = delete;
    Routine& operator=(const Routine&) = delete;

    static const char* current();

    bool isTracing(int level = 1) const { return level_ >= level; }
    template <class... Args>
    void trace(const char* text, const Args&... arguments) const {
        if (isTracing())
            write(format(text, arguments...));
    }

  private:
    static void write(const std::string& text);

    const char* outer_;
    int level_ = 0;
};

} // namespace gtm
