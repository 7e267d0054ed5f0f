#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>
#include <string>

namespace yol {

class VariableZAQObject;

// The objects of the variables "Pressure.Difference" and their kin, while two cases are compared.
class DifferenceVariableObjects {
  public:
    // Gives the variables of the domains their differences, and deletes those whose variable is gone.
    void update();
    // Also for variables of boundaries and of turbomachines. The difference's name; "" when there can be none.
    std::string create(const std::string& name);
    // Makes "Velocity u.Difference" another name of "Velocity.Difference X". False when it isn't that of a component.
    static bool nameComponent(const std::string& name);
    void deleteAll();
    void forgetValues() const;

  private:
    void make(const VariableZAQObject& source);

    std::set<std::string> leftOut_; // because the user has a variable of that name, and was told
};

} // namespace yol
