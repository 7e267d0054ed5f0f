#pragma once

#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

// OBJECT VIEW TRANSFORM: how its parent, a graphic object or a whole CASE, is moved for display. When it changes, the
// parent is drawn again.
class ObjectTransformZAQObject : public GenericZAQObject {
  public:
    static void registerBaseType(); // as "ObjectTransformZAQObject"
    ZAQObject* clone() const override;
    void calculate(const std::string& event) override;
};

} // namespace yol
