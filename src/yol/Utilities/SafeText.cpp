// The part of StringUtilities that carries free text through the command language, which works line by line, trims,
// reduces runs of blanks and reads "#" and "\" in its own way. Only what would suffer is written as a mark; anything
// else, HTML and its entities included, stands as it is.
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

struct Mark {
    char character;
    std::string_view text;
};
constexpr std::array<Mark, 6> marks{{
    {'\n', "&zlf;"},
    {'\t', "&ztab;"},
    {'#', "&zhash;"},
    {'\\', "&zbs;"},
    {' ', "&zsp;"},
    {'&', "&zamp;"},
}};

const Mark* markAtStart(std::string_view text) {
    const auto found =
        std::find_if(marks.begin(), marks.end(), [&](const Mark& mark) { return text.starts_with(mark.text); });
    return found == marks.end() ? nullptr : &*found;
}

bool needsMark(std::string_view text, size_t at) {
    switch (text[at]) {
    case ' ':
        return at == 0 || at + 1 == text.size() || text[at - 1] == ' ';
    case '&':
        return markAtStart(text.substr(at)) != nullptr;
    default:
        return true;
    }
}

std::string withoutMarks(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    while (!text.empty()) {
        const Mark* mark = text[0] == '&' ? markAtStart(text) : nullptr;
        result += mark ? mark->character : text[0];
        text.remove_prefix(mark ? mark->text.size() : 1);
    }
    return result;
}

} // namespace

std::string StringUtilities::makeStringZAQSafe(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        const auto mark = std::find_if(marks.begin(), marks.end(), [&](const Mark& m) { return m.character == c; });
        if (mark != marks.end() && needsMark(text, i))
            result += mark->text;
        else if (mark != marks.end() || (static_cast<unsigned char>(c) >= 32 && c != 127))
            result += c; // other control characters, CR among them, are no text
    }
    return result;
}

std::string StringUtilities::getStringFromSafeZAQ(std::string_view safeText, ZAQSafeConversionOptions option) {
    std::string text = withoutMarks(safeText);
    switch (option) {
    case singleLine:
        std::replace(text.begin(), text.end(), '\n', ' ');
        return replaceSubstring(text, "&nbsp;", " ");
    case htmlBody:
        return harmlessHtml(text);
    case htmlEscaped:
        return escapedHtml(text);
    default:
        return text;
    }
}

} // namespace yol
