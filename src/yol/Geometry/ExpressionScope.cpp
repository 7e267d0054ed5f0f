/*
 * Sets the current domain while a scope lives; nested ones must end in reverse order to restore
 * it.
 */
#include "yol/Geometry/ExpressionScope.h"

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

// The reference shows what later scopes set: copy it to keep a value.
const std::string& ExpressionScope::getDomain() {
    return current();
}

} // namespace yol
