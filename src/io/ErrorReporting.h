#pragma once

#include <cerrno>
#include <concepts>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

// How the solver-file library tells what went wrong: each operation returns a code and hands its messages to the
// callback that its caller supplied.
namespace solverfile {

// Receives one message, which ends with a line feed.
using ErrorCallback = std::function<void(std::string_view message)>;

enum IoCode : int {
    IO_OK = 0,
    IO_OPEN_ERR = 1,
    IO_NO_OPEN_FILE = 2,
    IO_ACCESS_ERR = 6,
    IO_CLOSE_ERR = 7,
    IO_SEEK_ERR = 8,
    IO_TELL_ERR = 9,
    IO_READ_ERR = 10,
    IO_WRITE_ERR = 11,
    IO_PARSE_ERR = 12,
    IO_MEMORY_ERR = 14, // arrays too small: their counts now say what is needed
    IO_FORMAT_ERR = 15,
    IO_NOT_UNIQUE = 16,
    IO_NOT_FOUND = 17,
    IO_NO_CALLBACK = 19,
    IO_BAD_FILE = 20,
    IO_LOCKED = 21,
    IO_UNKNOWN_REQUEST = 22,
    IO_COMPRESSION_ERR = 23,
    IO_NO_FILE = 24,
    IO_UNKNOWN_ERR = 26,
    IO_CONVERSION_ERR = 27,
    IO_ALLOCATION_ERR = 28,
    IO_COMPRESSED_WRITE_ERR = 29,
    IO_NOT_COMPRESSED = 30,
    IO_NATIVE_ORDER = 31,
};

// The sentence for a return code, as users read it.
const char* ioCodeText(int code);

// One value for a placeholder of a message.
class MessageArgument {
  public:
    template <std::integral T>
    MessageArgument(T value) : number_(static_cast<long long>(value)), isCharacter_(std::same_as<T, char>) {}
    MessageArgument(const char* text) : text_(text ? text : "(null)"), isText_(true) {}
    MessageArgument(std::string_view text) : text_(text), isText_(true) {}
    MessageArgument(const std::string& text) : text_(text), isText_(true) {}

    void appendTo(std::string& message) const;

  private:
    long long number_ = 0;
    std::string_view text_;
    bool isText_ = false;
    bool isCharacter_ = false;
};

// Fills the placeholders %c, %d, %s and %I64d in turn; "%%" is a percent sign, any other sequence stays as it is.
std::string formatMessage(std::string_view format, std::initializer_list<MessageArgument> arguments);

void reportText(const ErrorCallback& callback, std::string message);
std::string systemErrorText(int error);

// Reports a message and returns the code, so that a failing step reads `return report(...)`.
template <class... Args>
int report(const ErrorCallback& callback, int code, std::string_view format, const Args&... arguments) {
    reportText(callback, formatMessage(format, {MessageArgument(arguments)...}));
    return code;
}

// The same, with the operating system's explanation of its last error behind the message.
template <class... Args>
int trovsystemErr(const ErrorCallback& callback, int code, std::string_view format, const Args&... arguments) {
    const int error = errno;
    reportText(callback, formatMessage(format, {MessageArgument(arguments)...}) + ": " + systemErrorText(error));
    return code;
}

// Prints "IO: " and the message on standard error. Files without a callback of their own use it.
void defaultErrorCallback(std::string_view message);

// Tracing is on when TROV_IO_TRACE is set at the first trace of the process.
bool isTracing();
void traceText(const std::string& message);

template <class... Args>
void trace(std::string_view format, const Args&... arguments) {
    if (isTracing())
        traceText(formatMessage(format, {MessageArgument(arguments)...}));
}

} // namespace solverfile
