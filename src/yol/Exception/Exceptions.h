#pragma once

#include <string>

namespace yol {

// A message in English for the log, and as the user reads it. UserMsg and SystemMsg derive from it; a plain text
// stands for both.
struct MessageText {
    std::string english;
    std::string shown;

    MessageText(const char* text) : english(text), shown(text) {}
    MessageText(const std::string& text) : english(text), shown(text) {}
    MessageText(std::string englishText, std::string shownText)
        : english(std::move(englishText)), shown(std::move(shownText)) {}
};

// The numbers of error types, as messages and channels carry them.
namespace errorType {
enum Value : int {
    asReported = 0, // the type of the error passed on
    severe = 1,     // out of memory, exceptions of the standard library
    error = 4,
    warning = 8, // the work goes on
    information = 16,
    internal = 32, // something that should not happen in a correct program
};
}

// What every failure carries: where it happened, what to tell the user, and how bad it is.
// Not a std::exception: callers tell the two apart. The classes below each derive directly from it, none from
// another, so that a handler for one kind never swallows another kind.
class Error {
  public:
    Error(std::string className, std::string methodName, MessageText message, int errorType = errorType::error)
        : className_(std::move(className)), methodName_(std::move(methodName)), message_(std::move(message)),
          errorType_(errorType) {}
    virtual ~Error() = default;

    const std::string& getMessage() const { return message_.shown; }
    const std::string& getEnglishMessage() const { return message_.english; }
    const std::string& getClassName() const { return className_; }
    const std::string& getMethodName() const { return methodName_; }
    int getErrorType() const { return errorType_; }

  private:
    std::string className_;
    std::string methodName_;
    MessageText message_;
    int errorType_;
};

namespace internal {
// Broken expectations of the program.
struct error : Error {
    using Error::Error;
};
// A wrong argument or action parameter.
struct badParam : Error {
    using Error::Error;
};
// An object of another type than expected.
struct bad_cast : Error {
    using Error::Error;
};
// A missing object.
struct nullPointer : Error {
    using Error::Error;
};
} // namespace internal

namespace data {
struct error : Error {
    using Error::Error;
};
struct invalid : Error {
    using Error::Error;
};
struct notFound : Error {
    using Error::Error;
};
} // namespace data

namespace file {
struct error : Error {
    using Error::Error;
};
struct notFound : Error {
    using Error::Error;
};
} // namespace file

namespace comm {
struct error : Error {
    using Error::Error;
};
} // namespace comm

namespace zaq {
struct error : Error {
    using Error::Error;
};
struct invalid : Error {
    using Error::Error;
};
} // namespace zaq

namespace expressions {
struct error : Error {
    using Error::Error;
};
} // namespace expressions

namespace resources {
struct outOfMemory : Error {
    using Error::Error;
};
} // namespace resources

// Thrown when the user stops an operation. It is neither an Error nor a std::exception: loops that report a failure
// and go on with the next item must not swallow it. Whoever runs an action catches it.
class Interrupt {
  public:
    Interrupt(std::string className, std::string methodName, MessageText message = "Operation interrupted.",
              int errorType = errorType::information)
        : className_(std::move(className)), methodName_(std::move(methodName)), message_(std::move(message)),
          errorType_(errorType) {}

    const std::string& getMessage() const { return message_.shown; }
    const std::string& getEnglishMessage() const { return message_.english; }
    const std::string& getClassName() const { return className_; }
    const std::string& getMethodName() const { return methodName_; }
    int getErrorType() const { return errorType_; }

  private:
    std::string className_;
    std::string methodName_;
    MessageText message_;
    int errorType_;
};

} // namespace yol
