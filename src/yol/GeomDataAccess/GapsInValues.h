#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"

#include <string>
#include <vector>

namespace yol {

class Geometry;

// A formula may have no value in places, as the logarithm of 0, and so may measured values. Where a variable of the
// results has none the place lies beside the flow, which doesn't count. Those of a difference do: the other case has
// nothing there.
class GapsInValues {
  public:
    void look(const std::string& value, ExpressionDataIF& points, const Geometry& place);
    void lookAtDifferences(const std::vector<std::string>& variables, ExpressionDataIF& points,
                           const std::string& domain);
    void addPoints(size_t count) { points_ += count; }
    void tell(const LocatorCall& call) const;

  private:
    size_t points_ = 0, gaps_ = 0, ofDifferences_ = 0;
};

} // namespace yol
