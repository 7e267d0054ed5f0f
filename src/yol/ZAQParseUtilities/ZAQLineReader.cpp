/*
 * Cuts text into statements and, in the other direction, writes values and lines for such text.
 * next() takes a line, joins and cleans it if needed, and leaves the classification to
 * MiniZAQParser. A line that is clean already is handed on as a view into the source text; others
 * are assembled in joined_, and the views point there, so both the text and the reader must stay
 * alive.
 */
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

bool isBlank(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

bool isControl(char c) {
    return (static_cast<unsigned char>(c) < ' ' && !isBlank(c)) || c == '\x7f';
}

// True when the text is already as the reader hands it on; most lines are, and then nothing is copied.
bool isPlain(std::string_view text) {
    char previous = 0;
    for (const char c : text) {
        // Double blanks inside quotes fail here too; reduce then keeps them.
        if (c == '#' || isControl(c) || (isBlank(c) && (c != ' ' || previous == ' ')))
            return false;
        previous = c;
    }
    return true;
}

// Drops the comment, unescapes "#" and reduces white space outside double quotes.
void reduce(std::string& text) {
    // Works in place, as out never gets ahead of i: "a  = 1 \# 2 # c" becomes "a = 1 # 2 ". An
    // unescaped '#' starts a comment inside quotes as well.
    bool quoted = false;
    std::size_t out = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        const bool escaped = i > 0 && text[i - 1] == '\\';
        if (c == '#') {
            if (!escaped)
                break;
            --out; // the backslash
        } else if (c == '"' && !escaped) {
            quoted = !quoted;
        } else if (isBlank(c) && !quoted) {
            if (out > 0 && text[out - 1] != ' ')
                text[out++] = ' ';
            continue;
        }
        text[out++] = c;
    }
    text.resize(out);
}

} // namespace

std::string_view ZAQLineReader::takeLine() {
    const std::size_t end = rest_.find('\n');
    const std::string_view line = rest_.substr(0, end);
    const std::size_t taken = end == std::string_view::npos ? rest_.size() : end + 1;
    rest_.remove_prefix(taken);
    consumed_ += taken;
    ++linesRead_;
    return StringUtilities::trimmed(line);
}

bool ZAQLineReader::next() {
    while (!rest_.empty()) {
        text = takeLine();
        line = linesRead_;
        // Must be emptied for a plain line too, or the test for control characters below would see
        // an earlier statement.
        joined_.clear();
        if (text.ends_with('\\') || !isPlain(text)) {
            joined_ = text;
            // Comments are still in the text here, so one that ends in a backslash takes the next
            // line with it. Lines are joined without a blank: "ab\" and "c" give "abc".
            while (joined_.ends_with('\\')) {
                joined_.pop_back();
                if (rest_.empty())
                    break;
                joined_ += takeLine();
            }
            reduce(joined_);
            text = StringUtilities::trimmed(joined_);
            while (text.ends_with('\\')) // before a comment, or at the end of the text: continues nothing
                text = StringUtilities::trimmed(text.substr(0, text.size() - 1));
        }
        if (text.empty())
            continue;
        type = MiniZAQParser::determineStatementType(text, name, value);
        // Looked for after reduce, so a control character in a comment does not count.
        if (std::any_of(joined_.begin(), joined_.end(), isControl)) // plain texts have none
            type = MiniZAQParser::OTHER;
        return true;
    }
    return false;
}

std::string makeZAQValue(std::string_view value) {
    std::string text;
    text.reserve(value.size());
    for (const char c : value) {
        if (c == '#')
            text += '\\';
        text += static_cast<unsigned char>(c) < ' ' || c == '\x7f' ? ' ' : c;
    }
    // A backslash left at the end would join the next line to this one.
    while (text.ends_with('\\'))
        text.pop_back();
    return text;
}

void appendZAQLine(std::string& text, std::size_t indent, std::string_view content, int wrap) {
    const std::string line = makeZAQValue(content);
    // The indentation counts towards the width.
    if (wrap > 0 && indent + line.size() > static_cast<std::size_t>(wrap))
        text += StringUtilities::splitStringToSize(std::string(indent, ' ') + line, 0, wrap);
    else
        text.append(indent, ' ').append(line);
    text += '\n';
}

std::string normaliseZAQValue(std::string_view value) {
    value = StringUtilities::trimmed(value);
    std::string text;
    text.reserve(value.size());
    bool quoted = false;
    for (const char c : value) {
        // An escaped quote neither opens nor closes a quoted part. Unlike reduce, this leaves '#'
        // and its backslash as they are.
        if (c == '"' && !text.ends_with('\\'))
            quoted = !quoted;
        if (!isBlank(c) || quoted)
            text += c;
        else if (!text.ends_with(' '))
            text += ' ';
    }
    return text;
}

} // namespace yol
