/*
 * Turns an environment variable into a switch at the first conversion to bool.
 */
#include "yol/Utilities/BoolFromEnvironment.h"

#include "yol/Utilities/StringUtilities.h"

#include <cstdlib>

namespace yol {

BoolFromEnvironment::operator bool() const {
    // Threads that come here together may each look it up; they store the same result.
    if (state_ < 0) {
        const char* value = std::getenv(name_);
        const std::string word = StringUtilities::toLowerCase(value ? value : "");
        state_ = !word.empty() && word != "0" && word != "false" && word != "no" && word != "off";
    }
    return state_ > 0;
}

} // namespace yol
