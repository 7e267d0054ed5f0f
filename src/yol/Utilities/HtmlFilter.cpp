#include "yol/Utilities/HtmlFilter.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

using Words = std::set<std::string, std::less<>>;

const Words& allowedTags() {
    static const Words tags{"a",     "b",     "big",   "blockquote", "br",   "caption", "center", "code",  "dd",
                            "div",   "dl",    "dt",    "em",         "font", "h1",      "h2",     "h3",    "h4",
                            "h5",    "h6",    "hr",    "i",          "img",  "li",      "ol",     "p",     "pre",
                            "s",     "small", "span",  "strong",     "sub",  "sup",     "table",  "tbody", "td",
                            "tfoot", "th",    "thead", "tr",         "tt",   "u",       "ul"};
    return tags;
}

const Words& allowedAttributes() {
    static const Words attributes{"align", "alt",     "bgcolor", "border", "cellpadding", "cellspacing", "class",
                                  "color", "colspan", "face",    "height", "href",        "name",        "rowspan",
                                  "size",  "src",     "style",   "title",  "valign",      "width"};
    return attributes;
}

bool isLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

// What stands before the ":" of an address; empty for an address without one. An entity there may hide a ":".
bool hasScheme(std::string_view address, const Words& schemes, bool relativeAllowed) {
    const size_t end = address.find_first_of(":/?#&");
    if (end == std::string_view::npos || address[end] == '/' || address[end] == '?')
        return relativeAllowed;
    if (address[end] == '#')
        return end == 0 || relativeAllowed;
    return address[end] == ':' && schemes.contains(StringUtilities::toLowerCase(address.substr(0, end)));
}

bool isHarmless(std::string_view tag, std::string_view attribute, std::string_view value) {
    static const Words webSchemes{"http", "https"};
    static const Words pictureSchemes{"http", "https", "file"};
    value = StringUtilities::trimmed(value);
    if (!allowedAttributes().contains(attribute))
        return false;
    if (attribute == "href")
        return tag == "a" && hasScheme(value, webSchemes, false);
    if (attribute == "src") {
        const bool isDrivePath = value.size() > 2 && isLetter(value[0]) && value[1] == ':';
        return tag == "img" && (isDrivePath || hasScheme(value, pictureSchemes, true));
    }
    if (attribute == "style") // plain properties only: no addresses, no functions, no escapes
        return value.find_first_of("(\\@&") == std::string_view::npos;
    return true;
}

// One tag of the text, read from its "<".
struct Tag {
    std::string name; // lower case, empty for "<!...>"
    bool closing = false;
    std::vector<std::pair<std::string, std::string>> attributes;
    size_t length = 0; // 0: no tag, only the character "<"
};

class TagReader {
  public:
    explicit TagReader(std::string_view text) : text_(text) {}

    Tag read() {
        Tag tag;
        if (text_.starts_with("<!--")) {
            const size_t end = text_.find("-->", 4);
            tag.length = end == std::string_view::npos ? text_.size() : end + 3;
            return tag;
        }
        at_ = 1;
        tag.closing = take('/');
        const bool isDeclaration = !tag.closing && (take('!') || take('?'));
        if (at_ >= text_.size() || !isLetter(text_[at_]))
            return tag;
        tag.name = StringUtilities::toLowerCase(word(" \t\r\n/>"));
        if (isDeclaration)
            tag.name.clear();
        while (at_ < text_.size() && text_[at_] != '>')
            readAttribute(tag);
        if (at_ < text_.size())
            tag.length = at_ + 1;
        return tag;
    }

  private:
    bool take(char c) {
        const bool found = at_ < text_.size() && text_[at_] == c;
        at_ += found;
        return found;
    }
    void skipBlanks() { at_ = std::min(text_.find_first_not_of(" \t\r\n", at_), text_.size()); }
    std::string word(std::string_view ends) {
        const size_t begin = at_;
        at_ = std::min(text_.find_first_of(ends, at_), text_.size());
        return std::string(text_.substr(begin, at_ - begin));
    }
    void readAttribute(Tag& tag) {
        skipBlanks();
        if (take('/') || at_ >= text_.size() || text_[at_] == '>')
            return;
        const size_t begin = at_;
        const std::string name = StringUtilities::toLowerCase(word(" \t\r\n/>="));
        std::string value;
        skipBlanks();
        if (take('=')) {
            skipBlanks();
            if (take('"')) {
                value = word("\"");
                take('"');
            } else if (take('\'')) {
                value = word("'");
                take('\'');
            } else {
                value = word(" \t\r\n>");
            }
        }
        at_ = std::max(at_, begin + 1);
        tag.attributes.emplace_back(name, value);
    }

    std::string_view text_;
    size_t at_ = 0;
};

std::string writtenTag(const Tag& tag) {
    std::string text = tag.closing ? "</" : "<";
    text += tag.name;
    for (const auto& [name, value] : tag.attributes)
        if (!tag.closing && isHarmless(tag.name, name, value)) {
            text += " " + name + "=\"";
            for (const char c : value)
                text += c == '"' ? "&quot;" : c == '<' ? "&lt;" : c == '>' ? "&gt;" : std::string(1, c);
            text += '"';
        }
    return text + ">";
}

// Length of "&nbsp;", "&#160;" or "&#xa0;" at the start of the text, else 0.
size_t entityLength(std::string_view text) {
    size_t end = text.starts_with("&#") ? 2 : 1;
    const size_t begin = end;
    while (end < text.size() && end < 12 && (isLetter(text[end]) || isDigit(text[end])))
        ++end;
    return end > begin && end < text.size() && text[end] == ';' ? end + 1 : 0;
}

} // namespace

std::string escapedHtml(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (const char c : text) {
        switch (c) {
        case '&':
            result += "&amp;";
            break;
        case '<':
            result += "&lt;";
            break;
        case '>':
            result += "&gt;";
            break;
        case '"':
            result += "&quot;";
            break;
        case '\'':
            result += "&#39;";
            break;
        default:
            result += c;
        }
    }
    return result;
}

std::string harmlessHtml(std::string_view html) {
    std::string result;
    size_t at = 0;
    while (at < html.size()) {
        const char c = html[at];
        if (c == '<') {
            const Tag tag = TagReader(html.substr(at)).read();
            if (tag.length == 0) {
                result += "&lt;";
                ++at;
                continue;
            }
            at += tag.length;
            if (allowedTags().contains(tag.name)) {
                result += writtenTag(tag);
            } else if (!tag.closing && (tag.name == "script" || tag.name == "style" || tag.name == "title")) {
                const std::string rest = StringUtilities::toLowerCase(html.substr(at));
                at += std::min(rest.find("</" + tag.name), rest.size());
            }
        } else if (c == '&') {
            const size_t length = entityLength(html.substr(at));
            result += length > 0 ? html.substr(at, length) : "&amp;";
            at += std::max<size_t>(length, 1);
        } else {
            if (c == '\n')
                result += "<br>";
            else
                result += c;
            ++at;
        }
    }
    return result;
}

} // namespace yol
