/*
 * Fills numbered tokens into the English and the shown text of a message side by side, so that log
 * and user get the same arguments.
 */
#include "yol/Error/Messages.h"

#include "yol/Error/TranslationManager.h"

#include <iostream>

namespace yol {

MessageTemplate::MessageTemplate(std::string englishText, std::string shownText)
    : MessageText(englishText, shownText), englishTemplate_(std::move(englishText)),
      shownTemplate_(std::move(shownText)) {}

void MessageTemplate::setArgument(int number, MessageText value) {
    if (englishTemplate_.find("%" + std::to_string(number)) == std::string::npos)
        std::cerr << "Warning: token %" << number << " was not used in the message: \"" << value.shown << '"';
    arguments_.push_back({number, std::move(value)});
    // Both texts are made anew from the untouched templates with all arguments so far; tokens
    // still without one stay visible.
    english = fill(englishTemplate_, &MessageText::english);
    shown = fill(shownTemplate_, &MessageText::shown);
}

std::string MessageTemplate::fill(const std::string& text, std::string MessageText::*language) const {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        // A "%" before something else than the number of an argument is copied as it is, as in "5%
        // of". Inserted text isn't scanned: "%1 of %2" with "%2" and "b" gives "%2 of b".
        const int number = text[i] == '%' && i + 1 < text.size() ? text[i + 1] - '0' : 0;
        const auto argument =
            std::find_if(arguments_.begin(), arguments_.end(), [&](const Argument& a) { return a.number == number; });
        if (argument == arguments_.end()) {
            result += text[i];
        } else {
            result += argument->value.*language;
            ++i;
        }
    }
    return result;
}

UserMsg::UserMsg(const std::string& key) : MessageWithArguments(key, TranslationManager::translate(key)) {}

} // namespace yol
