#pragma once

#include "yol/Expressions/ExpressionScope.h"

#include <string>

namespace yol {

class GeometricZAQObject;

// While one lives, an object is that of one case, and knows the domains of that alone. Numbers in its formulas stay
// those of its own case, as the user has made it for that; but a case that goes through times of its own has its own
// numbers, too. Other objects stay as they are. For the command thread.
class InCase {
  public:
    InCase(const GeometricZAQObject& object, const std::string& casePath); // "": in all of its cases
    ~InCase() { current_ = outer_; }
    InCase(const InCase&) = delete;

    static std::string find(const GeometricZAQObject& object); // the path

    // Tells by the names of two cases whether the first goes through times that aren't those of the second.
    using HasOwnTimes = bool (*)(const std::string& caseName, const std::string& other);
    static void setHasOwnTimes(HasOwnTimes hasOwnTimes) { hasOwnTimes_ = hasOwnTimes; }

  private:
    const GeometricZAQObject& object_;
    std::string casePath_;
    OwnCases ownCases_;
    const InCase* outer_;
    static const InCase* current_;
    static HasOwnTimes hasOwnTimes_;
};

} // namespace yol
