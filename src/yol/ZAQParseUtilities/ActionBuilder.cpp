/*
 * Builds one action line piece by piece in line_: the constructor writes '>' and the word, each
 * addParam appends an argument, and getZAQ returns a copy with the line break, so more arguments
 * can still follow.
 */
#include "yol/ZAQParseUtilities/ActionBuilder.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"

namespace yol {

namespace {

// Puts a backslash before what would cut the argument short, unless one stands there already.
std::string escaped(const std::string& argument) {
    std::string text;
    for (const char c : argument) {
        if (static_cast<unsigned char>(c) < ' ' || c == '\x7f')
            throw zaq::invalid(UserMsg("Control character in '%1'.").arg(argument));
        // The test looks at the text written so far, so "a,b" becomes "a\,b" while "a\,b" stays as
        // it is.
        if ((c == ',' || c == '#' || c == '"') && !text.ends_with('\\'))
            text += '\\';
        text += c;
    }
    // A backslash here would escape the separator that follows, or continue the line.
    if (text.ends_with('\\'))
        throw zaq::invalid(UserMsg("'%1' must not end in a backslash.").arg(argument));
    return text;
}

} // namespace

ActionBuilder::ActionBuilder(const std::string& word) : line_(">" + escaped(word)) {}

void ActionBuilder::addArgument(const std::string& argument) {
    line_ += hasArguments_ ? ", " : " ";
    line_ += argument;
    hasArguments_ = true;
}

void ActionBuilder::addParam(const std::string& name, const std::string& value) {
    addArgument(escaped(name) + "=" + escaped(value));
}

void ActionBuilder::addParam(const std::string& word) {
    addArgument(escaped(word));
}

std::string ActionBuilder::getZAQ() const {
    return line_ + "\n";
}

} // namespace yol
