#pragma once

#include "yol/Exception/Exceptions.h"

#include <sstream>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace yol {

// The text of a message argument as a stream writes it: numbers with six significant digits, never a decimal comma.
template <class T>
MessageText messageArgument(const T& value) {
    if constexpr (std::is_convertible_v<const T&, const MessageText&>) {
        return value;
    } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
        return std::string(std::string_view(value));
    } else {
        std::ostringstream text;
        text.imbue(std::locale::classic());
        text << value;
        return text.str();
    }
}

// What SystemMsg and UserMsg share: a text whose tokens %1 to %9 are filled with arguments.
// A token that stands in an argument is not filled again.
class MessageTemplate : public MessageText {
  public:
    const std::string& str() const { return shown; }
    operator const std::string&() const { return shown; }

  protected:
    MessageTemplate(std::string englishText, std::string shownText);
    void setArgument(int number, MessageText value);

    int argumentCount_ = 0;

  private:
    struct Argument {
        int number;
        MessageText value;
    };
    std::string fill(const std::string& text, std::string MessageText::*language) const;

    std::string englishTemplate_;
    std::string shownTemplate_;
    std::vector<Argument> arguments_;
};

// The chained operations: SystemMsg("Cannot read %1 of %2").arg(name).arg(file).
template <class Derived>
class MessageWithArguments : public MessageTemplate {
  public:
    // Fills the next token, beginning with %1. A token that the text doesn't have is told on standard error.
    template <class T>
    Derived& arg(const T& value) {
        return replaceToken(++argumentCount_, value);
    }

    // Fills the token of the given number.
    template <class T>
    Derived& replaceToken(int number, const T& value) {
        setArgument(number, messageArgument(value));
        return static_cast<Derived&>(*this);
    }

  protected:
    using MessageTemplate::MessageTemplate;
};

// A text for developers and logs: never translated.
class SystemMsg : public MessageWithArguments<SystemMsg> {
  public:
    explicit SystemMsg(const std::string& text) : MessageWithArguments(text, text) {}
};

// A text for the user: the English text is the key of its translation. str() is the translated text, english the one
// for the log.
class UserMsg : public MessageWithArguments<UserMsg> {
  public:
    explicit UserMsg(const std::string& key);
};

} // namespace yol
