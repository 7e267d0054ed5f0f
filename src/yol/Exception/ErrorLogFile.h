#pragma once

#include <string>

namespace yol {

// The log "lumora_error.log", shared by all programs of Lumora: in the working directory when that can be written,
// else in applicationStateFolder().
class ErrorLogFile {
  public:
    // Appends the text with time, program and process number. Never throws; may be called from any thread.
    static void logEntry(const std::string& text) noexcept;
};

} // namespace yol
