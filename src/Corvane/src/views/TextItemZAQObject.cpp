#include "Corvane/src/views/TextItemZAQObject.h"

#include "yol/ZAQCore/ObjectFactory.h"

namespace yol {

void TextItemZAQObject::registerBaseType() {
    ObjectFactory::instance()->registerBaseType("TextItemZAQObject", new TextItemZAQObject);
}

ZAQObject* TextItemZAQObject::clone() const {
    return fillClone(new TextItemZAQObject);
}

void TextItemZAQObject::initialize(const std::string& parentPath, const std::string& name) {
    GenericZAQObject::initialize(parentPath, name);
    if (name == "Text Item 1")
        setValueWithoutPending("Text Item Active", "On");
}

} // namespace yol
