#pragma once

#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

// TEXT ITEM: one line of a text. The first one is shown unless somebody switches it off, the others when they are
// switched on.
class TextItemZAQObject : public GenericZAQObject {
  public:
    static void registerBaseType(); // as "TextItemZAQObject"
    ZAQObject* clone() const override;
    void initialize(const std::string& parentPath, const std::string& name) override;
};

} // namespace yol
