/*
 * Hands the text to ErrorReporter as a warning with the caller's place.
 */
#include "yol/Error/warn.h"

#include "yol/Error/ErrorReporter.h"

namespace yol {

void warn(const MessageText& text, const CodePlace& place) {
    ErrorReporter::instance().reportError({text, errorType::warning, place});
}

} // namespace yol
