#pragma once

#include "yol/DataInterfaceBase/DITypes.h"

#include <stdexcept>
#include <string>

namespace trovdi {

// Thrown inside the modules that read a file format; their public operations return its code.
struct DIFailure : std::runtime_error {
    DIFailure(int code, const std::string& message) : std::runtime_error(message), code(code) {}
    int code;
};

// `what` and `where` name the data in the file.
[[noreturn]] inline void failInconsistentMesh(const std::string& what, const std::string& where) {
    throw DIFailure(errorCode::inconsistentMesh, "The mesh data are inconsistent (" + what + " at " + where + ").");
}

} // namespace trovdi
