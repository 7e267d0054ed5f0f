/*
 * Turns a text into a field free of tabs and line breaks, and back, one character at a time.
 */
#include "yol/Error/Escapes.h"

namespace yol {

std::string withEscapes(std::string_view text) {
    std::string field;
    field.reserve(text.size());
    for (const char c : text) {
        if (c == '\\' || c == '\n' || c == '\t')
            field += '\\';
        field += c == '\n' ? 'n' : c == '\t' ? 't' : c;
    }
    return field;
}

std::string withoutEscapes(std::string_view field) {
    std::string text;
    text.reserve(field.size());
    for (size_t i = 0; i < field.size(); ++i) {
        // A backslash at the very end escapes nothing and is kept; one before another character
        // than n or t yields that character.
        const bool isEscape = field[i] == '\\' && i + 1 < field.size();
        const char c = isEscape ? field[++i] : field[i];
        text += isEscape && c == 'n' ? '\n' : isEscape && c == 't' ? '\t' : c;
    }
    return text;
}

} // namespace yol
