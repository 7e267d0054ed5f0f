/*
 * Keeps a chain of the living scopes that tie an object to one case. The constructor puts each at
 * the head, the destructor makes the outer one current again, and find() walks the chain. Scopes
 * must therefore end in the reverse order of their making.
 */
#include "yol/GeometricZAQ/InCase.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

const InCase* InCase::current_ = nullptr;
InCase::HasOwnTimes InCase::hasOwnTimes_ = nullptr;

// Another object may ask, as a line that a plane cuts from a wall, whose own case says nothing of this one.
static std::string findCasesOfNumbers(const GeometricZAQObject& object, const std::string& casePath,
                                      InCase::HasOwnTimes hasOwnTimes) {
    const std::string ofObject = Reads::findCasesOf(object);
    const OwnCases own(ofObject);
    const std::string ownPath = getActiveCasePath();
    if (casePath.empty() || ownPath.empty() || !hasOwnTimes)
        return ofObject;
    const std::string name = ZAQPath(casePath).getLastName();
    // With A as the object's own case, a scope for B gives the name of B only if hasOwnTimes(B, A)
    // holds.
    return casePath == ownPath || hasOwnTimes(name, ZAQPath(ownPath).getLastName()) ? name : ofObject;
}

InCase::InCase(const GeometricZAQObject& object, const std::string& casePath)
    : object_(object), casePath_(casePath), ownCases_(findCasesOfNumbers(object, casePath, hasOwnTimes_)),
      outer_(current_) {
    current_ = this;
}

std::string InCase::find(const GeometricZAQObject& object) {
    // From the innermost outwards, so of nested scopes for one object the latest wins.
    for (const InCase* each = current_; each; each = each->outer_)
        if (&each->object_ == &object)
            return each->casePath_;
    return "";
}

} // namespace yol
