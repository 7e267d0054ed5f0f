#pragma once

#include "yol/Error/ErrorMsg.h"

namespace yol {

// Where reported errors go besides the log: the GUI, or the list that a batch run prints at its end.
class ErrorSinkIF {
  public:
    virtual ~ErrorSinkIF() = default;
    virtual void reportError(const ErrorMsg&) = 0;
};

// Tells the user of a failure; the caller goes on. Never throws. May be used from any thread.
class ErrorReporter {
  public:
    static ErrorReporter& instance();

    void reportError(const ErrorMsg&) noexcept;

    // Not owned. Null, as at the start, writes to standard error. After the call the former sink is no longer used.
    void setSink(ErrorSinkIF*);

    // Failures so far: messages with the keywords ERROR and SEVERE.
    unsigned getErrorCount() const;

  private:
    ErrorReporter() = default;
};

} // namespace yol
