#pragma once

#include <memory>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// A surface that takes its values from another one and may reach beyond it.
class PartWithValuesIF {
  public:
    virtual ~PartWithValuesIF() = default;

    // The part of it that has all these variables, as they are now: sums and means over areas belong there. Null when
    // that is the whole surface.
    virtual std::unique_ptr<Geometry> makePartWith(const std::vector<std::string>& variables) = 0;
};

} // namespace yol
