#pragma once

#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// TEXT ITEM: one line of a text. The first one is shown unless somebody switches it off, the others when they are
// switched on.
class TextItemZAQObject : public ZAQObjectClass<TextItemZAQObject> {
  public:
    void initialize(const std::string& parentPath, const std::string& name) override;
};

} // namespace yol
