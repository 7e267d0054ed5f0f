/*
 * Collects the variables, locations and named expressions that a text mentions by walking its
 * tokens, without parsing it. visit() counts brackets to know whether it is inside a locator call;
 * visitName() looks a name up and goes back into visit() for the definition of a named expression.
 * All levels and successive calls of add() share visited_, so results accumulate and definitions
 * that refer to each other come to an end.
 */
#include "yol/Expressions/ReferenceScan.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/LocatorFunctions.h"
#include "yol/Expressions/Scanner.h"

#include <algorithm>

namespace yol::expressions {

namespace {

constexpr int maximumDepth = 200;

void addOnce(std::vector<std::string>& list, const std::string& item) {
    if (std::find(list.begin(), list.end(), item) == list.end())
        list.push_back(item);
}

bool isLocatorFunction(std::string_view name) {
    LocatorCall call;
    return parseLocatorFunction(name, call) != nullptr;
}

} // namespace

void ReferenceScan::visit(const std::string& text, bool countsVariables, int depth) {
    if (depth > maximumDepth)
        return;
    const std::vector<Token> tokens = scan(text);
    int brackets = 0;
    int callBrackets = -1; // how many are open around the locator call that is being read
    for (size_t i = 0; i + 1 < tokens.size(); ++i) {
        const Token& token = tokens[i];
        if (token.is(Symbol::open)) {
            ++brackets;
        } else if (token.is(Symbol::close)) {
            if (--brackets == callBrackets)
                callBrackets = -1;
        } else if (token.kind == Token::locator) {
            addOnce(locators, std::string(token.text));
        } else if (token.kind == Token::name && tokens[i + 1].is(Symbol::open)) {
            // For "minVal(p)@Inlet" callBrackets becomes 0, the count before "("; the ")" brings
            // the count back to 0 and ends the call. A nested locator call leaves the outer mark
            // alone.
            if (callBrackets < 0 && isLocatorFunction(token.text))
                callBrackets = brackets;
        } else if (token.kind == Token::name) {
            visitName(std::string(token.text), countsVariables && (insideLocatorCalls_ || callBrackets < 0), depth);
        }
    }
}

void ReferenceScan::visitName(const std::string& name, bool countsVariables, int depth) {
    // The flag belongs to the key: an expression first met where variables don't count must be
    // visited again when it turns up where they do.
    if (!visited_.emplace(name, countsVariables).second)
        return;
    Meaning meaning;
    try {
        meaning = findMeaning(name);
    } catch (const Error&) {
        return; // whoever evaluates the text will report it
    }
    if (meaning.kind == Meaning::variable && countsVariables)
        variables.insert(meaning.description.name);
    if (meaning.kind == Meaning::expression) {
        addOnce(expressions, name);
        visit(meaning.definition->definition, countsVariables, depth + 1);
    }
}

} // namespace yol::expressions
