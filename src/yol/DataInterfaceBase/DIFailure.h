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

} // namespace trovdi
