#pragma once

#include "yol/Expressions/ExpressionScope.h"

#include <string>

namespace yol {

class GeometricZAQObject;

// While one lives, an object is that of one case, and knows the domains of that alone. Numbers in its formulas stay
// those of its own case, as the user has made it for that; but where this would stand still while the other goes
// through its timesteps, each run has its own. Other objects stay as they are. For the command thread.
class InCase {
  public:
    InCase(const GeometricZAQObject& object, const std::string& casePath); // "": in all of its cases
    ~InCase() { current_ = outer_; }
    InCase(const InCase&) = delete;

    static std::string find(const GeometricZAQObject& object); // the path

    // Tells by the names of two cases whether the first stands still beside the second.
    using StandsStill = bool (*)(const std::string& own, const std::string& other);
    static void setStandsStill(StandsStill standsStill) { standsStill_ = standsStill; }

  private:
    const GeometricZAQObject& object_;
    std::string casePath_;
    OwnCases ownCases_;
    const InCase* outer_;
    static const InCase* current_;
    static StandsStill standsStill_;
};

} // namespace yol
