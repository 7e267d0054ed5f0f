/*
 * Turns the text of an expression into a list of nodes by recursive descent. The text is cut into
 * tokens first; then parseExpression, parseBinary, parseUnary, parsePower and parsePrimary call
 * each other from the loosest binding to the closest, and parentheses and arguments lead back to
 * parseExpression. Nodes refer to their operands by index and are added after them, so the last
 * node is the whole expression and one pass from front to back meets operands before their use.
 * Names that are not called are passed on without looking them up. Each error ends the parsing
 * with an exception.
 */
#include "yol/Expressions/Parser.h"

#include "yol/Error/UserMsg.h"
#include "yol/Expressions/Scanner.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>

namespace yol::expressions {

namespace {

constexpr size_t maximumLength = 200'000;
// Each level takes several calls on the stack, so the limit keeps a long row of parentheses from
// exhausting it.
constexpr int maximumNesting = 200;

struct BinaryOperator {
    Symbol symbol;
    Operation operation;
    int rank; // higher ones bind closer
    bool swapsOperands = false;
};

// There is no operation for "greater": a > b becomes less with the operands swapped, b < a. The
// lowest rank must stay 1, where parseExpression starts. The power is not listed because it binds
// closer than a sign and is read by parsePower.
constexpr BinaryOperator binaryOperators[] = {
    {Symbol::logicalOr, Operation::logicalOr, 1},
    {Symbol::logicalAnd, Operation::logicalAnd, 2},
    {Symbol::equal, Operation::equal, 3},
    {Symbol::notEqual, Operation::notEqual, 3},
    {Symbol::less, Operation::less, 4},
    {Symbol::lessOrEqual, Operation::lessOrEqual, 4},
    {Symbol::greater, Operation::less, 4, true},
    {Symbol::greaterOrEqual, Operation::lessOrEqual, 4, true},
    {Symbol::add, Operation::add, 5},
    {Symbol::subtract, Operation::subtract, 5},
    {Symbol::multiply, Operation::multiply, 6},
    {Symbol::divide, Operation::divide, 6},
};

const BinaryOperator* findBinaryOperator(const Token& token) {
    for (const BinaryOperator& candidate : binaryOperators)
        if (token.is(candidate.symbol))
            return &candidate;
    return nullptr;
}

// Counted from 1, in characters rather than bytes.
size_t characterNumber(std::string_view text, size_t position) {
    // In UTF-8 the bytes 10xxxxxx continue a character and are not counted. In "é+" the plus is at
    // byte 2, but it is character 2 counted from 1, as the é takes two bytes.
    return 1 + std::count_if(text.begin(), text.begin() + position, [](char c) { return (c & 0xC0) != 0x80; });
}

// Each parse method starts at the current token, leaves next_ behind the last token it used and
// returns the index of its node. The text is only viewed, so it must outlive the parser.
class Parser {
  public:
    explicit Parser(std::string_view text) : text_(text), tokens_(scan(text)) {}

    std::vector<Node> run() {
        parseExpression();
        // A complete expression followed by anything else is an error: "2 3" lacks an operator,
        // and in "1,5" the comma is named as the cause.
        if (current().kind != Token::end)
            fail(current().is(Symbol::comma) ? "decimals follow a point, not a comma" : "an operator is missing");
        return std::move(nodes_);
    }

  private:
    // Never runs past the tokens, since no method steps over the end token.
    const Token& current() const { return tokens_[next_]; }
    bool accept(Symbol symbol) {
        const bool found = current().is(symbol);
        next_ += found;
        return found;
    }

    [[noreturn]] void fail(const std::string& reason) const {
        // An unreadable token brings its own reason, which tells more than what the parser
        // expected in its place.
        fail(current().kind == Token::unreadable ? std::string(current().text) : reason, current().position);
    }
    [[noreturn]] void fail(const std::string& reason, size_t position) const {
        throw error(UserMsg("Syntax error in expression '%1' at character %2: %3.")
                        .arg(excerpt(text_, position))
                        .arg(characterNumber(text_, position))
                        .arg(UserMsg(reason)));
    }

    // From the first character of one node to the last one read.
    std::string_view sourceFrom(size_t position) const {
        // Needs at least one token read. As it ends with the last token, blanks behind it are left
        // out.
        const Token& last = tokens_[next_ - 1];
        return text_.substr(position, last.position + last.length - position);
    }

    // Must be called once the last token of the node is read and before the next one is, as the
    // source ends there.
    int add(Node node, size_t position) {
        node.source = sourceFrom(position);
        nodes_.push_back(std::move(node));
        return static_cast<int>(nodes_.size()) - 1;
    }

    int addOperation(Operation operation, std::array<int, 3> operands, size_t position,
                     const Function* function = nullptr) {
        Node node;
        node.kind = Node::calculation;
        node.operation = operation;
        node.function = function;
        node.operands = operands;
        return add(std::move(node), position);
    }

    int parseExpression() {
        if (++nesting_ > maximumNesting)
            fail("it is nested too deeply");
        const int result = parseBinary(1);
        --nesting_;
        return result;
    }

    // Reads operators of at least the given rank. The right side is read one rank higher, so it
    // stops at an operator of equal rank and the loop takes that one: a - b - c becomes (a - b) -
    // c. In a + b * c the right side of the plus, read from rank 6 on, takes b * c whole.
    int parseBinary(int lowestRank) {
        const size_t position = current().position;
        int left = parseUnary();
        while (const BinaryOperator* binary = findBinaryOperator(current())) {
            if (binary->rank < lowestRank)
                break;
            ++next_;
            const int right = parseBinary(binary->rank + 1);
            left = binary->swapsOperands ? addOperation(binary->operation, {right, left, -1}, position)
                                         : addOperation(binary->operation, {left, right, -1}, position);
        }
        return left;
    }

    int parseUnary() {
        const size_t first = next_;
        // Signs are skipped in a loop and applied later, so a long row of them doesn't deepen the
        // recursion.
        while (current().is(Symbol::add) || current().is(Symbol::subtract) || current().is(Symbol::logicalNot))
            ++next_;
        size_t last = next_;
        int result = 0;
        // The sign next to a number becomes part of its value; --last takes it out of the row, so
        // that it isn't applied again below.
        if (last > first && isSignOfNumber(last - 1))
            result = parseNumber(--last);
        else
            result = parsePower();
        // From the innermost outwards: in "-!a" the "!" is applied first, then the minus. A plus
        // leaves no node.
        for (size_t i = last; i-- > first;)
            if (!tokens_[i].is(Symbol::add))
                result = addOperation(tokens_[i].is(Symbol::subtract) ? Operation::negate : Operation::logicalNot,
                                      {result, -1, -1}, tokens_[i].position);
        return result;
    }

    // "-5 [C]" is 268.15 K. "-2^2" is -4.
    bool isSignOfNumber(size_t sign) const {
        return !tokens_[sign].is(Symbol::logicalNot) && tokens_[sign + 1].kind == Token::number &&
               !tokens_[sign + 2].is(Symbol::power);
    }

    // From its sign on, if it has one.
    int parseNumber(size_t first) {
        // first is the index of the sign, or that of the number itself when there is none.
        const Token& number = tokens_[next_++];
        Node node;
        node.value = tokens_[first].is(Symbol::subtract) ? -number.value : number.value;
        node.word = number.text;
        return add(std::move(node), tokens_[first].position);
    }

    int parsePower() {
        const size_t position = current().position;
        const int base = parsePrimary();
        if (!accept(Symbol::power))
            return base;
        // A chain such as 2^2^2 recurses without any parentheses, so it has to be counted here as
        // well.
        if (++nesting_ > maximumNesting)
            fail("it is nested too deeply");
        // Reading the exponent as a signed value allows 2^-1 and groups from the right: 2^3^2 is
        // 2^9 = 512.
        const int exponent = parseUnary();
        --nesting_;
        return addOperation(Operation::power, {base, exponent, -1}, position);
    }

    int parsePrimary() {
        const Token token = current();
        // Parentheses leave no node of their own; they only decide the grouping.
        if (accept(Symbol::open)) {
            const int inside = parseExpression();
            if (!accept(Symbol::close))
                fail("')' is missing");
            return inside;
        }
        if (token.kind == Token::number)
            return parseNumber(next_);
        if (token.kind != Token::name)
            fail("a value is missing");
        ++next_;
        // Only an opening parenthesis makes a name a call, so a variable may have the name of a
        // function.
        if (accept(Symbol::open))
            return parseCall(token);
        Node node;
        node.kind = Node::name;
        node.word = token.text;
        return add(std::move(node), token.position);
    }

    int parseCall(const Token& name) {
        if (const Function* function = findFunction(name.text))
            return parseFunctionCall(name, *function);
        LocatorCall call;
        if (const LocatorFunction* function = parseLocatorFunction(name.text, call))
            return parseLocatorCall(name, *function, std::move(call));
        throw error(describeUnknownFunction(excerpt(name.text)));
    }

    [[noreturn]] void failCount(std::string_view function, const std::string& count) const {
        throw error(UserMsg("Function '%1' needs %2 argument(s).").arg(function).arg(count));
    }

    int parseFunctionCall(const Token& name, const Function& function) {
        std::vector<int> arguments;
        if (!accept(Symbol::close)) {
            do
                arguments.push_back(parseExpression());
            while (accept(Symbol::comma));
            if (!accept(Symbol::close))
                fail("')' is missing");
        }
        const int count = static_cast<int>(arguments.size());
        if (count < function.argumentCount || (count > function.argumentCount && !function.takesMore))
            failCount(function.name, std::to_string(function.argumentCount) + (function.takesMore ? " or more" : ""));
        // -1 stands for an operand that isn't there.
        std::array<int, 3> operands = {-1, -1, -1};
        // The check of the count above ensures that there are enough arguments to copy.
        std::copy_n(arguments.begin(), function.argumentCount, operands.begin());
        int result = addOperation(function.operation, operands, name.position, &function);
        // min(a, b, c, d) becomes min(min(min(a, b), c), d), one node for each further argument.
        for (int i = function.argumentCount; i < count; ++i)
            result = addOperation(function.operation, {result, arguments[i], -1}, name.position, &function);
        return result;
    }

    // Starts behind the opening parenthesis and reads the argument, the closing parenthesis and
    // the location. The function's entry decides whether an argument must or must not be there.
    int parseLocatorCall(const Token& name, const LocatorFunction& function, LocatorCall call) {
        Node node;
        node.kind = Node::locatorCall;
        node.locatorFunction = &function;
        const bool takesArgument = function.argument != LocatorFunction::Argument::none;
        const size_t argumentBegin = current().position;
        if (!current().is(Symbol::close)) {
            if (!takesArgument)
                failCount(function.name, "0");
            node.operands[0] = parseExpression();
            // The argument is kept as text besides its node. This has to come before the closing
            // parenthesis is accepted, or the text would include it.
            call.variable = StringUtilities::removeWhitespace(sourceFrom(argumentBegin));
        } else if (takesArgument) {
            failCount(function.name, "1");
        }
        if (!accept(Symbol::close))
            fail("')' is missing");
        if (current().kind != Token::locator)
            fail("'@' and a location are missing");
        call.location = current().text;
        ++next_;
        // "force()" gets here without an axis, because reading the name lets that pass. Where the
        // axis is optional it may stay empty.
        if (function.axis == LocatorFunction::Axis::required && call.axis.empty())
            fail("the function needs an axis, as in '" + std::string(function.name) + "_x'", name.position);
        if (!call.fluid.empty() && !function.takesFluid)
            fail("the function takes no fluid", name.position);
        node.call = std::move(call);
        return add(std::move(node), name.position);
    }

    std::string_view text_;
    std::vector<Token> tokens_;
    size_t next_ = 0;
    int nesting_ = 0;
    std::vector<Node> nodes_;
};

} // namespace

std::vector<Node> parse(std::string_view text) {
    if (StringUtilities::trimmed(text).empty())
        throw error(UserMsg("Expression '%1' is empty.").arg(text));
    // Comes before the parser is made, whose constructor already scans the whole text.
    if (text.size() > maximumLength)
        throw error(UserMsg("Expression '%1' is longer than %2 characters.").arg(excerpt(text)).arg(maximumLength));
    return Parser(text).run();
}

// Shows up to 60 bytes on either side of the position, with dots where something is cut off: for
// position 100 in 200 bytes, bytes 40 to 160. Both ends move forward to the start of a character,
// so none is cut in half.
std::string excerpt(std::string_view text, size_t position) {
    constexpr size_t reach = 60;
    const auto isInsideCharacter = [&](size_t at) { return at < text.size() && (text[at] & 0xC0) == 0x80; };
    size_t begin = position > reach ? position - reach : 0;
    size_t end = std::min(text.size(), position + reach);
    while (isInsideCharacter(begin))
        ++begin;
    while (isInsideCharacter(end))
        ++end;
    return (begin > 0 ? "..." : "") + std::string(text.substr(begin, end - begin)) + (end < text.size() ? "..." : "");
}

} // namespace yol::expressions
