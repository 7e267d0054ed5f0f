#pragma once

#include <source_location>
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

// Where in the source something was called: CodePlace::current() as the default of a last argument.
using CodePlace = std::source_location;

// What errors, reports and interruptions share: what to tell the user, how bad it is, and where it arose.
class Incident {
  public:
    const MessageText& getText() const { return message_; }
    const std::string& getMessage() const { return message_.shown; }
    const std::string& getEnglishMessage() const { return message_.english; }
    int getErrorType() const { return errorType_; }

    // What made the object. A function that only throws or reports for others hands on the place of its caller.
    const CodePlace& getPlace() const { return place_; }
    // For logs: "DataReader::load", or "Isosurfaces::cutByValue" for a function of Isosurfaces.cpp.
    std::string getPlaceName() const;

  protected:
    Incident(MessageText message, int errorType, const CodePlace& place)
        : message_(std::move(message)), errorType_(errorType), place_(place) {}
    ~Incident() = default;

  private:
    MessageText message_;
    int errorType_;
    CodePlace place_;
};

// What every failure derives from. Not a std::exception: callers tell the two apart. The classes below each derive
// directly from it, none from another, so that a handler for one kind never swallows another kind.
class Error : public Incident {
  public:
    explicit Error(MessageText message, int errorType = errorType::error, const CodePlace& place = CodePlace::current())
        : Incident(std::move(message), errorType, place) {}
    Error(MessageText message, const CodePlace& place) : Error(std::move(message), errorType::error, place) {}
    virtual ~Error() = default;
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
class Interrupt : public Incident {
  public:
    explicit Interrupt(MessageText message = "Operation interrupted.", int errorType = errorType::information,
                       const CodePlace& place = CodePlace::current())
        : Incident(std::move(message), errorType, place) {}
};

} // namespace yol
