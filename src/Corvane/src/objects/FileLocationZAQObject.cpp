/*
 * On destruction, an object with a path has its related variables set to none.
 */
#include "Corvane/src/objects/FileLocationZAQObject.h"

#include "Corvane/src/variables/RelatedVariables.h"

namespace yol {

FileLocationZAQObject::~FileLocationZAQObject() {
    if (!getPath().empty()) // else a prototype
        setRelatedVariables(*this, {});
}

} // namespace yol
