/*
 * Cuts the text of an expression into tokens from left to right. The constructor asks the
 * environment for names that contain operator characters, because "-" in such a name must not be
 * read as a minus. run() then calls next() until the end token; next() tries the kinds of token in
 * a fixed order, and the finish functions build the token and move position_, the one cursor that
 * all readers share. Every token except the last takes at least one character, so the loop ends.
 */
#include "yol/Expressions/Scanner.h"

#include "yol/Expressions/Environment.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <charconv>

namespace yol::expressions {

namespace {

constexpr std::string_view operatorCharacters = "+-*/()^[]@!|&<>=,";
constexpr std::string_view whitespace = " \t\r\n\v\f";
// How far behind "@" a location with operator characters in its name may reach.
constexpr size_t maximumLocatorLength = 300;

struct SymbolText {
    std::string_view text;
    Symbol symbol;
};

// Longer ones first.
constexpr SymbolText symbols[] = {
    {"<=", Symbol::lessOrEqual}, {">=", Symbol::greaterOrEqual}, {"==", Symbol::equal}, {"!=", Symbol::notEqual},
    {"&&", Symbol::logicalAnd},  {"||", Symbol::logicalOr},      {"+", Symbol::add},    {"-", Symbol::subtract},
    {"*", Symbol::multiply},     {"/", Symbol::divide},          {"^", Symbol::power},  {"(", Symbol::open},
    {")", Symbol::close},        {",", Symbol::comma},           {"<", Symbol::less},   {">", Symbol::greater},
    {"!", Symbol::logicalNot},
};

class Scanner {
  public:
    // Keeps each beginning of a name that ends at a point behind its first operator character:
    // "phase-1.massFlow" gives "phase-1.". A name without such a point gives none, and without
    // variables in the environment both sets stay empty.
    explicit Scanner(std::string_view text) : text_(text) {
        if (environment().variables)
            namesWithOperators_ = environment().variables->getNamesWithOperators();
        for (const std::string& name : namesWithOperators_)
            for (size_t point = name.find('.', name.find_first_of(operatorCharacters)); point != name.npos;
                 point = name.find('.', point + 1))
                startsWithOperators_.insert(name.substr(0, point + 1));
    }

    std::vector<Token> run() {
        std::vector<Token> tokens;
        do
            tokens.push_back(next());
        while (tokens.back().kind != Token::end);
        return tokens;
    }

  private:
    // The order matters. Known names come first, as they may begin with a digit or hold operators;
    // numbers come before names, as digits are also legal in names; "@" comes before the symbols,
    // as it is an operator character without an entry in their table.
    Token next() {
        position_ = skipBlanks(position_);
        if (position_ == text_.size())
            return finish(Token::end, position_);
        if (const size_t end = findKnownEnd(position_); end > position_)
            return finishName(Token::name, end);
        if (const Token number = readNumber(); number.kind != Token::end)
            return number;
        if (text_[position_] == '@')
            return readLocator();
        if (operatorCharacters.find(text_[position_]) != std::string_view::npos)
            return readSymbol();
        return finishName(Token::name, findNameEnd(position_));
    }

    size_t skipBlanks(size_t from) const { return std::min(text_.find_first_not_of(whitespace, from), text_.size()); }
    size_t findEnd(size_t from) const { return std::min(text_.find_first_of(operatorCharacters, from), text_.size()); }
    // True if only blanks lie between this place and the next operator or the end of the text.
    // Behind "20" in "20 [C]" it holds; behind "3" in "3D Thing" it does not.
    bool endsWord(size_t at) const { return findEnd(at) == skipBlanks(at); }

    Token finish(Token::Kind kind, size_t end) {
        Token token;
        token.kind = kind;
        token.position = position_;
        token.length = end - position_;
        position_ = end;
        return token;
    }

    Token finishUnreadable(size_t end, std::string_view reason) {
        Token token = finish(Token::unreadable, end);
        token.text = reason;
        return token;
    }

    // The cursor goes to the end, past trailing blanks, while the token's length covers the
    // trimmed name only. The name must be taken before finish() moves position_.
    Token finishName(Token::Kind kind, size_t end) {
        const std::string_view name = StringUtilities::trimmed(text_.substr(position_, end - position_));
        Token token = finish(kind, end);
        token.text = name;
        token.length = name.size();
        return token;
    }

    // Where the longest name ends that is known, or belongs to one, as "phase-1.massFlow" to "phase-1.Density" does.
    // `from`, if there is none.
    size_t findKnownEnd(size_t from) const {
        size_t known = from, start = from;
        for (const std::string& name : namesWithOperators_)
            if (text_.substr(from).starts_with(name) && endsWord(from + name.size()))
                known = std::max(known, from + name.size());
        // A digit behind the point speaks against a name: "phase-1.5" is a subtraction even if
        // "phase-1." is a known beginning.
        for (const std::string& name : startsWithOperators_)
            if (const size_t end = from + name.size(); text_.substr(from).starts_with(name) && end < text_.size() &&
                                                       !std::isdigit(static_cast<unsigned char>(text_[end])))
                start = std::max(start, end);
        // findNameEnd() may call this function again, but from a place further on, so the
        // recursion ends.
        return start > from ? std::max(known, findNameEnd(start)) : known;
    }

    // A function's name may end in that of a coordinate frame: "force_x_Frame-1".
    size_t findNameEnd(size_t from) const {
        // In "force_x_Frame-1" the first operator is at 13, but the frame begins at 8, and if
        // "Frame-1" is known, the name reaches to 15. Otherwise it ends at 13 and a subtraction
        // follows.
        const size_t end = findEnd(from);
        for (const std::string_view axis : {"_x_", "_y_", "_z_"})
            if (const size_t at = text_.substr(from, end - from).find(axis); at != std::string_view::npos)
                if (const size_t frame = from + at + axis.size(), known = findKnownEnd(frame); known > frame)
                    return known;
        return end;
    }

    // A number stands alone or before its units; "3D Thing" is a name.
    Token readNumber() {
        const char first = text_[position_];
        // std::from_chars would also take a minus sign, "inf" and "nan", which are left to the
        // other readers. An empty token, whose kind is end, tells next() that there is no number
        // here.
        if (!(first >= '0' && first <= '9') && first != '.')
            return {};
        double value = 0;
        const char* begin = text_.data() + position_;
        const auto [pointer, error] = std::from_chars(begin, text_.data() + text_.size(), value);
        size_t end = position_ + (pointer - begin);
        // Tested before the range error, so that a name that merely begins with a huge number
        // remains a name.
        if (pointer == begin || !endsWord(end))
            return {};
        if (error != std::errc())
            return finishUnreadable(end, "the number is too large or too small");

        std::string_view units;
        const size_t bracket = skipBlanks(end);
        if (bracket < text_.size() && text_[bracket] == '[') {
            const size_t close = text_.find(']', bracket);
            if (close == std::string_view::npos) {
                // The token begins at the bracket, so that a message points there and not at the
                // number, and it swallows the rest of the text.
                position_ = bracket;
                return finishUnreadable(text_.size(), "']' is missing");
            }
            units = StringUtilities::trimmed(text_.substr(bracket + 1, close - bracket - 1));
            end = close + 1;
        }
        Token token = finish(Token::number, end);
        token.value = value;
        token.text = units;
        return token;
    }

    // The longest text behind "@" that is a location. A path begins with "/" and holds more of them.
    Token readLocator() {
        const size_t at = position_;
        position_ = skipBlanks(position_ + 1);
        const bool isPath = position_ < text_.size() && text_[position_] == '/';
        const size_t start = position_ + caseNameLength();
        size_t end =
            std::min(text_.find_first_of(isPath ? "+-*()^[]@!|&<>=," : operatorCharacters, start), text_.size());
        if (ExpressionLocatorsInterface* locators = environment().locators) {
            const size_t limit = std::min(text_.size(), position_ + maximumLocatorLength);
            // Tries each operator character as a possible end and keeps the last that gives a
            // location, so "inlet-1" wins over "inlet". This can also shorten a path: if "/A/B" is
            // known, "/A/B / 2" ends before the last slash, which is then a division. For a path
            // the search starts behind its leading "/".
            for (size_t stop = findEnd(start + isPath);; stop = findEnd(stop + 1)) {
                if (stop > position_ &&
                    locators->isLocator(StringUtilities::removeWhitespace(text_.substr(position_, stop - position_))))
                    end = stop;
                // The limit is never beyond the end of the text, so the first test also guards the
                // access to text_[stop].
                if (stop >= limit || text_[stop] == ',')
                    break;
            }
        }
        if (end == position_) {
            // Back to "@", so that the token covers just this character and reading goes on behind
            // it.
            position_ = at;
            return finishUnreadable(at + 1, "a location is missing");
        }
        return finishName(Token::locator, end);
    }

    // Of a case before the point, also of one that isn't loaded: it may be called "duct-variant".
    size_t caseNameLength() const {
        // "CASE:duct-variant.inlet" gives the 17 characters before the point, and the search for
        // an operator starts behind them. In "CASE:a-1.5" the digit behind the point makes it a
        // subtraction, and the result is 0.
        const size_t point = std::min(text_.find('.', position_), text_.size());
        const std::string_view name = text_.substr(position_, point - position_);
        const bool isNumber = point + 1 < text_.size() && std::isdigit(static_cast<unsigned char>(text_[point + 1]));
        const bool isName = name.starts_with("CASE:") && name.find_first_of("+*/()^[]@!|&<>=,") == name.npos &&
                            name.find(" - ") == name.npos && !isNumber;
        return isName ? name.size() : 0;
    }

    Token readSymbol() {
        for (const SymbolText& symbol : symbols) {
            if (!text_.substr(position_).starts_with(symbol.text))
                continue;
            Token token = finish(Token::symbol, position_ + symbol.text.size());
            token.symbolKind = symbol.symbol;
            return token;
        }
        // Reached, for instance, by a single "=" or "&", and by a "[" that does not follow a
        // number.
        return finishUnreadable(position_ + 1, "this character has no meaning here");
    }

    std::string_view text_;
    std::set<std::string> namesWithOperators_;
    std::set<std::string> startsWithOperators_; // of those: "phase-1."
    size_t position_ = 0;
};

} // namespace

std::vector<Token> scan(std::string_view text) {
    return Scanner(text).run();
}

} // namespace yol::expressions
