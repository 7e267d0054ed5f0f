/*
 * Reduces HTML to a fixed set of tags and attributes, and escapes plain text. harmlessHtml() walks
 * through the text: at each "<" TagReader reads a tag, chooseUse() decides whether it is kept,
 * left out or shown as text, and writtenTag() builds a kept one anew from its parts instead of
 * copying it. EndTags is filled beforehand, because that decision depends on whether an end tag
 * follows.
 */
#include "yol/Utilities/HtmlFilter.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

using Words = std::set<std::string, std::less<>>;

// The names in these lists must be lower case, because tags and attributes are looked up after
// toLowerCase(). A tag that is added here but not to singleTags() is shown as text when no end tag
// follows.
const Words& allowedTags() {
    static const Words tags{"a",     "b",     "big",   "blockquote", "br",   "caption", "center", "code",  "dd",
                            "div",   "dl",    "dt",    "em",         "font", "h1",      "h2",     "h3",    "h4",
                            "h5",    "h6",    "hr",    "i",          "img",  "li",      "ol",     "p",     "pre",
                            "s",     "small", "span",  "strong",     "sub",  "sup",     "table",  "tbody", "td",
                            "tfoot", "th",    "thead", "tr",         "tt",   "u",       "ul"};
    return tags;
}

// Of web pages that people paste or load: their tags are left out, what stands between them stays.
const Words& otherTags() {
    static const Words tags{
        "abbr",   "acronym", "address", "applet",   "area",     "article",  "aside",  "audio",    "base",
        "bdi",    "bdo",     "button",  "canvas",   "cite",     "col",      "data",   "colgroup", "datalist",
        "del",    "details", "dfn",     "dialog",   "dir",      "embed",    "form",   "fieldset", "figcaption",
        "figure", "footer",  "frame",   "frameset", "header",   "hgroup",   "iframe", "input",    "ins",
        "kbd",    "label",   "legend",  "link",     "main",     "map",      "mark",   "marquee",  "math",
        "menu",   "meta",    "meter",   "nav",      "nobr",     "noframes", "object", "noscript", "optgroup",
        "option", "output",  "param",   "picture",  "progress", "q",        "rp",     "rt",       "ruby",
        "samp",   "section", "select",  "source",   "strike",   "summary",  "svg",    "template", "textarea",
        "time",   "track",   "var",     "video",    "wbr"};
    return tags;
}

// They frame a page, and need no end.
const Words& pageTags() {
    static const Words tags{"!doctype", "!xml", "!xml:namespace", "body", "head", "html"};
    return tags;
}

// What stands between them is no text either.
const Words& hiddenTags() {
    static const Words tags{"script", "style", "title"};
    return tags;
}

// Harmless tags that need no end.
const Words& singleTags() {
    static const Words tags{"br", "dd", "dt", "hr", "img", "li", "p", "tbody", "td", "tfoot", "th", "thead", "tr"};
    return tags;
}

// Being listed is only the first condition: isHarmless() looks into the values of "href", "src"
// and "style", but lets the others pass with any value. A new attribute that holds an address or
// code therefore needs a test of its own there.
const Words& allowedAttributes() {
    static const Words attributes{"align", "alt",     "bgcolor", "border", "cellpadding", "cellspacing", "class",
                                  "color", "colspan", "face",    "height", "href",        "name",        "rowspan",
                                  "size",  "src",     "style",   "title",  "valign",      "width"};
    return attributes;
}

// Only ASCII counts, whatever the locale, and negative chars are fine, which isalpha() doesn't
// take.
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
    // A jump within the page, such as "#top", is fine even where relative addresses aren't;
    // "page#top" is a relative one.
    if (address[end] == '#')
        return end == 0 || relativeAllowed;
    // Only ":" and "&" are left here, and "&" is refused even in a relative address.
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
        // In "C:/pics/a.png" the drive would be taken for a scheme named "c" and refused.
        const bool isDrivePath = value.size() > 2 && isLetter(value[0]) && value[1] == ':';
        return tag == "img" && (isDrivePath || hasScheme(value, pictureSchemes, true));
    }
    if (attribute == "style") // plain properties only: no addresses, no functions, no escapes
        return value.find_first_of("(\\@&") == std::string_view::npos;
    return true;
}

// One tag of the text, read from its "<".
struct Tag {
    std::string name; // lower case, "!doctype" for "<!DOCTYPE ...>", empty for a comment
    bool closing = false;
    std::vector<std::pair<std::string, std::string>> attributes;
    size_t length = 0; // 0: no tag, only the character "<"
};

class TagReader {
  public:
    explicit TagReader(std::string_view text) : text_(text) {}

    // The length is set only when the end of the tag or comment has been found. Whatever breaks
    // off before that keeps 0, and the caller treats its "<" as a plain character.
    Tag read() {
        Tag tag;
        if (text_.starts_with("<!--")) {
            // The search begins behind the four opening characters, so that their dashes can't
            // serve as the end as well.
            const size_t end = text_.find("-->", 4);
            tag.length = end == std::string_view::npos ? 0 : end + 3;
            return tag;
        }
        at_ = 1;
        tag.closing = take('/');
        const bool isDeclaration = !tag.closing && (take('!') || take('?'));
        if (at_ >= text_.size() || !isLetter(text_[at_]))
            return tag;
        tag.name = StringUtilities::toLowerCase(word(" \t\r\n/>"));
        // A "?" is turned into "!" too, so an XML declaration is found in pageTags() as "!xml".
        if (isDeclaration)
            tag.name = "!" + tag.name;
        // A ">" inside a quoted value doesn't stop this loop, since readAttribute() takes the
        // value as a whole.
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
    // npos is the largest size_t, so min() turns "not found" into the end of the text; word() does
    // the same.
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
            // A quote that is never closed takes the rest of the text. read() then finds no ">",
            // and the tag becomes plain text.
            if (take('"')) {
                value = word("\"");
                take('"');
            } else if (take('\'')) {
                value = word("'");
                take('\'');
            } else {
                // Unlike a name, a bare value may hold "/", as addresses do.
                value = word(" \t\r\n>");
            }
        }
        // Each attribute takes at least one character; the loop in read() relies on that to end.
        at_ = std::max(at_, begin + 1);
        tag.attributes.emplace_back(name, value);
    }

    std::string_view text_;
    size_t at_ = 0;
};

std::string writtenTag(const Tag& tag) {
    std::string text = tag.closing ? "</" : "<";
    text += tag.name;
    // End tags lose all their attributes, start tags those that isHarmless() refuses.
    for (const auto& [name, value] : tag.attributes)
        if (!tag.closing && isHarmless(tag.name, name, value)) {
            text += " " + name + "=\"";
            // Values are put in double quotes whatever they had before, so a double quote from a
            // single-quoted value must be escaped. An "&" stays as it is, or entities in the value
            // would be escaped twice.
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
    // For "&nbsp;" end goes from 1 to 5, where the ";" stands, and the length is 6. In "a & b" it
    // doesn't move, which gives 0. The limit also makes overlong names count as no entity.
    while (end < text.size() && end < 12 && (isLetter(text[end]) || isDigit(text[end])))
        ++end;
    return end > begin && end < text.size() && text[end] == ';' ? end + 1 : 0;
}

// Where the last end tag of each name stands. A text may hold "<" and ">" of its own, as in "<u> at y<b and c>d".
class EndTags {
  public:
    explicit EndTags(std::string_view html) {
        for (size_t at = html.find("</"); at != std::string_view::npos; at = html.find("</", at + 2)) {
            const std::string_view rest = html.substr(at + 2);
            // Later places overwrite earlier ones. The last one is enough to tell whether any
            // follows a given position, and saves a search through the text for each tag.
            last_[StringUtilities::toLowerCase(rest.substr(0, rest.find_first_of(" \t\r\n/><")))] = at;
        }
    }
    bool hasAfter(const std::string& name, size_t at) const {
        const auto found = last_.find(name);
        return found != last_.end() && found->second >= at;
    }

  private:
    std::map<std::string, size_t> last_;
};

size_t findEnd(std::string_view html, const std::string& name, size_t at) {
    // The first place tried is `at` itself, for contents that are empty. The result is the start
    // of the end tag, which the caller then reads and leaves out like any other; without an end
    // tag it is the end of the text.
    while (at < html.size() && StringUtilities::toLowerCase(html.substr(at, name.size() + 2)) != "</" + name)
        at = std::min(html.find("</", at + 1), html.size());
    return at;
}

// With `text` only the "<" is used up and escaped, and reading goes on right behind it, so later
// tags are still found. The other three use up the whole tag.
enum class Use { text, kept, leftOut, leftOutWithContents };

// `hasEnd`: an end tag follows, or this is one.
Use chooseUse(const Tag& tag, bool hasEnd) {
    // This must come before the test for an empty name, which a lone "<" has as well as a comment.
    if (tag.length == 0)
        return Use::text;
    if (tag.name.empty() || pageTags().contains(tag.name))
        return Use::leftOut;
    // In "y<b and c>d" a tag named "b" is read, but without an end tag behind it the text is shown
    // as it was typed.
    if (allowedTags().contains(tag.name))
        return hasEnd || singleTags().contains(tag.name) ? Use::kept : Use::text;
    // Without an end tag it falls through and is shown as text; otherwise everything up to the end
    // of the page would vanish.
    if (hiddenTags().contains(tag.name) && hasEnd)
        return tag.closing ? Use::leftOut : Use::leftOutWithContents;
    // A value is enough to tell a tag from a comparison: an "input" with type="text" is left out
    // without an end tag, while "a<time b>c" stays text.
    const bool hasValue = std::ranges::any_of(tag.attributes, [](const auto& each) { return !each.second.empty(); });
    const bool isOfOffice = tag.name.find(':') != std::string::npos; // <o:p></o:p>
    return (otherTags().contains(tag.name) && (hasEnd || hasValue)) || (isOfOffice && hasEnd) ? Use::leftOut
                                                                                              : Use::text;
}

} // namespace

std::string escapedHtml(std::string_view text) {
    // For plain text only: "&lt;" would become "&amp;lt;". As both kinds of quotes are escaped,
    // the result also fits into a quoted attribute value. Line breaks stay, unlike in
    // harmlessHtml().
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
    const EndTags ends(html);
    std::string result;
    size_t at = 0;
    while (at < html.size()) {
        const char c = html[at];
        if (c == '<') {
            const Tag tag = TagReader(html.substr(at)).read();
            // The search starts behind the tag, so an end tag inside one of its own attribute
            // values doesn't count.
            const Use use = chooseUse(tag, tag.closing || ends.hasAfter(tag.name, at + tag.length));
            if (use == Use::text)
                result += "&lt;";
            else if (use == Use::kept)
                result += writtenTag(tag);
            // Each use but `text` has a length above 0, so the loop always moves on.
            at += use == Use::text ? 1 : tag.length;
            if (use == Use::leftOutWithContents)
                at = findEnd(html, tag.name, at);
        } else if (c == '&') {
            const size_t length = entityLength(html.substr(at));
            // Entities are passed on unchanged, while a lone "&" is escaped: "R&D" becomes
            // "R&amp;D".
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
