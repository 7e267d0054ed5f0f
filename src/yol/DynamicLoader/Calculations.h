#pragma once

#include "yol/DynamicLoader/CalcBase.h"

namespace yol {

// The calculations that object types name in their definitions ("PlaneCalcFunc"), by name. All are linked in; nothing
// is opened at run time.
class Calculations {
  public:
    // Takes ownership. The same name again replaces the old one, which is freed: only at start-up, never while it runs.
    static void add(const std::string& name, CalcBase* calculation);

    // Runs the named calculation on the object. When it is running already, for an object further out, a copy of it
    // made for that depth does the work. Returns false when there is no calculation of that name.
    static bool run(const std::string& name, ZAQObject* object, const std::string& event);
};

} // namespace yol
