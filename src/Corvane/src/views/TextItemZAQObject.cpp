/*
 * Switches on the item named exactly "Text Item 1", after the base class has initialized it.
 */
#include "Corvane/src/views/TextItemZAQObject.h"

namespace yol {

void TextItemZAQObject::initialize(const std::string& parentPath, const std::string& name) {
    GenericZAQObject::initialize(parentPath, name);
    if (name == "Text Item 1")
        setValueWithoutPending("Text Item Active", "On");
}

} // namespace yol
