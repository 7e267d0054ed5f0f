/*
 * Reads a whole number from an environment variable once, at construction; an unset or empty
 * variable gives the default without a message.
 */
#include "yol/Utilities/IntFromEnvironment.h"

#include "yol/Utilities/StringUtilities.h"

#include <cstdio>
#include <cstdlib>

namespace yol {

IntFromEnvironment::IntFromEnvironment(const char* name, int defaultValue) : value_(defaultValue) {
    const char* text = std::getenv(name);
    if (text && *text && !StringUtilities::toNumber(text, value_))
        std::fprintf(stderr, "%s: \"%s\" is no whole number; using %d.\n", name, text, defaultValue);
}

} // namespace yol
