/*
 * Keeps three texts that stand for the whole process, each swapped in by a guard's constructor and
 * put back by its destructor. Since each guard remembers only the text before it, guards of one
 * type must end in the reverse order of their start.
 */
#include "yol/Expressions/ExpressionScope.h"

#include <utility>

namespace yol {

static std::string& current() {
    static std::string domain;
    return domain;
}

ExpressionScope::ExpressionScope(const std::string& domain) : before_(std::exchange(current(), domain)) {}

ExpressionScope::~ExpressionScope() {
    current() = std::move(before_);
}

// The reference follows later scopes; copy the text to keep it.
const std::string& ExpressionScope::getDomain() {
    return current();
}

static std::string& currentCases() {
    static std::string names;
    return names;
}

ExpressionCases::ExpressionCases(const std::string& names) : before_(std::exchange(currentCases(), names)) {}

ExpressionCases::~ExpressionCases() {
    currentCases() = std::move(before_);
}

const std::string& ExpressionCases::getNames() {
    return currentCases();
}

static std::string& currentOwnCases() {
    static std::string names;
    return names;
}

OwnCases::OwnCases(const std::string& names) : before_(std::exchange(currentOwnCases(), names)) {}

OwnCases::~OwnCases() {
    currentOwnCases() = std::move(before_);
}

const std::string& OwnCases::getNames() {
    return currentOwnCases();
}

} // namespace yol
