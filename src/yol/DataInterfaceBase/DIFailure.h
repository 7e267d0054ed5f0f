#pragma once

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/Error/UserMsg.h"

#include <string>

namespace trovdi {

// Why results can't be read or written, in words for the user. Every operation of the data interface that reads a file
// throws it, and nothing else.
struct DIFailure : yol::Error {
    DIFailure(int code, const std::string& message, const yol::CodePlace& place = yol::CodePlace::current())
        : Error(message, place), code(code) {}
    int code; // of errorCode
};

// Reads for a purpose that a failure is to name: it becomes a data::error with the text, whose next argument is the
// reason.
//
//     auto mesh = readFor(UserMsg("Cannot read the mesh of '%1':\n%2").arg(name), [&] { return results.get...; });
template <class F>
auto readFor(yol::UserMsg purpose, F read) {
    try {
        return read();
    } catch (const DIFailure& failure) {
        throw yol::data::error(purpose.arg(failure.getText()), failure.getPlace());
    }
}

// `what` and `where` name the data in the file.
[[noreturn]] inline void failInconsistentMesh(const std::string& what, const std::string& where) {
    throw DIFailure(errorCode::inconsistentMesh, "The mesh data are inconsistent (" + what + " at " + where + ").");
}

} // namespace trovdi
