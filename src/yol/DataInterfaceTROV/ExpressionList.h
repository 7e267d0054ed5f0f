#pragma once

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace yol {

// The expressions that the run defined.
class ExpressionList {
  public:
    explicit ExpressionList(const OpenCase&);

    const std::vector<std::string>& lines() const { return lines_; } // "name = definition"
    const std::set<std::string>& names() const { return names_; }
    std::string definition(const std::string& name) const; // empty when absent

    // "100 [radian s^-1]", or the name of an expression.
    trovdi::DIQuantity quantity(const std::string& text) const;
    // Its value in base units; expressions count as far as they are plain quantities. `undefined` when not known.
    float value(const trovdi::DIQuantity&) const;

  private:
    std::vector<std::string> lines_;
    std::set<std::string> names_;
    std::map<std::string, std::string> definitions_;
};

} // namespace yol
