/*
 * Checks a pattern by recursive descent and rewrites it for boost::regex, so that syntax outside
 * the small set of the debug rules isn't passed on with a special meaning. Alternation, branch,
 * piece and atom go from the loosest binding to the tightest; each consumes the front of rest_ and
 * appends to result, and a group leads back to alternation.
 */
#include "gtm_common/support/RegularExpression.h"

#include "gtm_common/support/Text.h"

#include <boost/regex.hpp>

namespace gtm {

namespace {

// Checks a pattern and writes it in Perl's syntax, each plain character by its number.
class Translator {
  public:
    explicit Translator(std::string_view pattern) : rest_(pattern) {
        if (pattern.size() >= 32767)
            throw std::invalid_argument("regexp too big");
        alternation();
        // At the outer level alternation stops early only at a ")" that no group has opened.
        if (!rest_.empty())
            throw std::invalid_argument("unmatched ()");
    }

    std::string result;

  private:
    // These three return whether what they read matches at least one character.
    bool alternation() {
        bool hasWidth = branch();
        while (take('|')) {
            result += '|';
            // An alternative that can be empty makes the whole one so: "a|b*" has no sure width.
            // The operator must not become a short-circuiting one, as branch() also does the
            // reading.
            hasWidth &= branch();
        }
        return hasWidth;
    }

    bool branch() {
        bool hasWidth = false;
        while (!rest_.empty() && !isNext("|)"))
            hasWidth |= piece();
        return hasWidth;
    }

    bool piece() {
        const bool hasWidth = atom();
        if (!isNext("*+?"))
            return hasWidth;
        const char repeat = next();
        // "(a*)?" passes, but "(a*)*" is refused because its operand could match nothing again and
        // again.
        if (!hasWidth && repeat != '?')
            throw std::invalid_argument("*+ operand could be empty");
        if (isNext("*+?"))
            throw std::invalid_argument("nested *?+");
        result += repeat;
        return repeat == '+';
    }

    bool atom() {
        if (isNext("*+?"))
            throw std::invalid_argument("?+* follows nothing");
        const char c = next();
        if (c == '(')
            return group();
        if (c == '^' || c == '$') {
            // The group gives a following "?" something to apply to; "*" and "+" are refused by
            // piece, as an anchor has no width.
            result += format("(?:%c)", c);
            return false;
        }
        if (c == '\\' && rest_.empty())
            throw std::invalid_argument("trailing \\");
        if (c == '[')
            characterClass();
        else
            result += c == '.' ? "." : plain(c == '\\' ? next() : c);
        return true;
    }

    bool group() {
        if (++groups_ > 9)
            throw std::invalid_argument("too many ()");
        result += "(?:";
        const bool hasWidth = alternation();
        if (!take(')'))
            throw std::invalid_argument("unmatched ()");
        result += ')';
        return hasWidth;
    }

    void characterClass() {
        result += take('^') ? "[^" : "[";
        // A "]" in first place is plain, so "[]a]" holds "]" and "a".
        for (bool isFirst = true; isFirst || !take(']'); isFirst = false) {
            if (rest_.empty())
                throw std::invalid_argument("unmatched []");
            const unsigned char first = next();
            // A "-" right before the closing "]" is plain: "[a-]" holds "a" and "-", while "[a-c]"
            // is written out as three characters.
            const bool isRange = rest_.size() > 1 && rest_[1] != ']' && take('-');
            const unsigned char last = isRange ? next() : first;
            if (first > last)
                throw std::invalid_argument("invalid [] range");
            // The counter is an int because an unsigned char could never pass 255 and the loop
            // wouldn't end.
            for (int c = first; c <= last; ++c)
                result += plain(c);
        }
        result += ']';
    }

    static std::string plain(unsigned char c) { return format("\\x%02x", c); }
    bool isNext(std::string_view any) const { return !rest_.empty() && any.find(rest_[0]) != std::string_view::npos; }
    bool take(char c) { return rest_.starts_with(c) && next(); }
    // Needs a character left in rest_; callers check for that first.
    char next() { return std::exchange(rest_, rest_.substr(1)).front(); }

    std::string_view rest_;
    int groups_ = 0;
};

} // namespace

struct RegularExpression::Compiled {
    boost::regex expression;
};

RegularExpression::RegularExpression(const std::string& pattern)
    : compiled_(std::make_shared<Compiled>(Compiled{boost::regex(Translator(pattern).result)})) {}

bool RegularExpression::exactMatch(const std::string& text) const {
    // This is a search, so "Zone" also matches Zone_Read. The added characters are ordinary text:
    // "\^Zone" asks for Zone at the start of the name.
    return boost::regex_search("^" + text + "$", compiled_->expression);
}

} // namespace gtm
