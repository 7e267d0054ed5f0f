/*
 * Turns codes, message templates and errno values into text and passes it to whoever listens. A
 * failing step's report() fills its template through formatMessage and hands the result to
 * reportText, which serves the caller's callback first, then the debugging stop, then the trace.
 * The environment switches are read once per process into function-local statics, so changing them
 * later has no effect.
 */
#include "io/ErrorReporting.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <system_error>

namespace solverfile {

// The code is the position in the table, so entries can't be removed or reordered: 17,
// IO_NOT_FOUND, gives the eighteenth text. Negative codes and those past the end get the text of
// IO_UNKNOWN_ERR.
const char* ioCodeText(int code) {
    static constexpr const char* texts[] = {
        "Successful.",
        "Could not open file.",
        "There is no open file for this operation.",
        "File not found.",
        "Disk is full.",
        "Unexpected end-of-file.",
        "Permission denied.",
        "Could not close file.",
        "Could not seek to desired location.",
        "Could not determine location in file.",
        "Error reading from disk.",
        "Error writing to disk.",
        "Error parsing IO structures.",
        "Could not find requested dataset.  File could be invalid/corrupted.",
        "Not enough allocated memory for requested IO operation.",
        "IO dataset has incorrect format.",
        "More than one dataset matching description found.",
        "Could not find requested dataset.  File could be invalid.",
        "IO error read string information.  File could be invalid.",
        "Invalid error reporting routine passed to IO module.",
        "Invalid def/res file.  File could be corrupted.",
        "File is locked.  Remove the lock (lck) file if this shouldn't be the case.",
        "Unknown IO request made",
        "Data compression failed.",
        "File does not exist.",
        "The attribute does not exist.",
        "An unknown error has occurred.",
        "Dataset could not be converted.",
        "Unable to allocate enough memory for the requested operation.",
        "Error writing compressed data.",
        "Data is not compressed.",
        "Byte swapping is not enabled.",
    };
    return code >= 0 && code < static_cast<int>(std::size(texts)) ? texts[code] : texts[IO_UNKNOWN_ERR];
}

void MessageArgument::appendTo(std::string& message) const {
    if (isText_)
        message += text_;
    else if (!isCharacter_)
        message += std::to_string(number_);
    else if (number_ != 0) // the second character of a format may be absent
        message += static_cast<char>(number_);
}

// The argument's own kind decides how it is printed, not the letter behind the percent sign.
// Surplus arguments are ignored; once they run out, a placeholder stays in the message as written.
std::string formatMessage(std::string_view format, std::initializer_list<MessageArgument> arguments) {
    std::string message;
    auto next = arguments.begin();
    for (size_t i = 0; i < format.size(); ++i) {
        if (format[i] != '%') {
            message += format[i];
            continue;
        }
        const std::string_view rest = format.substr(i + 1);
        if (rest.starts_with('%')) {
            message += '%';
            ++i;
        } else if (next != arguments.end() &&
                   (rest.starts_with('c') || rest.starts_with('d') || rest.starts_with('s'))) {
            (next++)->appendTo(message);
            ++i;
        } else if (next != arguments.end() && rest.starts_with("I64d")) {
            (next++)->appendTo(message);
            // Lands on the "d" of "I64d"; the loop's own step then passes it.
            i += 4;
        } else {
            message += '%';
        }
    }
    return message;
}

void reportText(const ErrorCallback& callback, std::string message) {
    if (!message.ends_with('\n'))
        message += '\n';
    if (callback)
        callback(message);
    static const bool debugErrors = std::getenv("TROV_IO_DEBUG_ERRORS") != nullptr;
    if (debugErrors) {
        std::fputs(message.c_str(), stderr);
        std::raise(SIGTRAP);
    }
    // Passed as an argument, since percent signs inside the finished message must not be read as
    // placeholders again.
    trace("%s", message);
}

std::string systemErrorText(int error) {
    return error > 0 ? std::generic_category().message(error) : "errno is out-of-range";
}

void defaultErrorCallback(std::string_view message) {
    // The view needn't end in a zero byte, so its size bounds the output. No line feed is added,
    // because reportText has seen to it.
    std::fprintf(stderr, "IO: %.*s", static_cast<int>(message.size()), message.data());
}

bool isTracing() {
    static const bool tracing = std::getenv("TROV_IO_TRACE") != nullptr;
    return tracing;
}

void traceText(const std::string& message) {
    std::printf("TRACE> %s%s", message.c_str(), message.ends_with('\n') ? "" : "\n");
}

} // namespace solverfile
