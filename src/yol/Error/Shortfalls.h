#pragma once

#include "yol/Error/ErrorMsg.h"

#include <functional>
#include <optional>

// What a command leaves out of what it was asked for, though it goes on: a timestep that isn't there, a value that
// can't be computed. In the window and at a console this is a warning, and the user decides. A batch run has nobody who
// reads it in time, and a script would take its files for what was asked: there the command fails.
namespace yol::Shortfalls {

void report(const ErrorMsg& warning) noexcept;
// What may be wrong, though a later command can mend it, such as a cell that names a plane to come: `check` tells what
// it is, or nothing once it is right. The console hears of it after the command; a batch run fails at its end if it
// stays.
void doubt(const std::string& subject, std::function<std::optional<ErrorMsg>()> check);
// The window shows it by itself. isReason: it ends a batch run.
void reportUnlessShown(const ErrorMsg& warning, bool isReason) noexcept;

// --- For whoever runs the commands of a batch run, one after the other
void setBatchRun(bool isOn);
bool isBatchRun();
void setWindow(bool isThere);
void requireNone();                          // throws Error after a shortfall, or an error that was only reported
void tellOpen();                             // shortfalls so far are warnings after all; errors still count
void tolerate();                             // nor do these: all so far is no reason to stop
void settleDoubts(const std::string& place); // after the command there
void requireNoDoubts();                      // at the end; throws Error
void forgetDoubts();

} // namespace yol::Shortfalls
