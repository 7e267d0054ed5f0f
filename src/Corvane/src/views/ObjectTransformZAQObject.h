#pragma once

#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// OBJECT VIEW TRANSFORM: how its parent, a graphic object or a whole CASE, is moved for display. When it changes, the
// parent is drawn again.
class ObjectTransformZAQObject : public ZAQObjectClass<ObjectTransformZAQObject> {
  public:
    void calculate(const std::string& event) override;
};

} // namespace yol
