#pragma once

#include "yol/Error/UserMsg.h"

#include <exception>
#include <new>

namespace yol {

// What the user reads of an exception that is none of the program's own.
inline MessageText describeException(const std::exception& error) {
    if (dynamic_cast<const std::bad_alloc*>(&error))
        return UserMsg("There is not enough memory.");
    return std::string(error.what());
}

} // namespace yol
