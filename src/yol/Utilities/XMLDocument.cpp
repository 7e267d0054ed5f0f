/*
 * Loads a file with its texts into a tree and answers path lookups with references into that tree
 * or to a shared empty string.
 */
#include "yol/Utilities/XMLDocument.h"

#include "yol/Utilities/XMLSAXDocument.h"

namespace yol {

void XMLDocument::setFile(const std::string& path) {
    // The assignment comes last, so a file that fails to load leaves the earlier tree in place.
    root_ = XMLSAXDocument(path).buildFileData(true);
}

static const std::string noText;

const std::string& XMLDocument::getElement(const XMLElement::Path& path) const {
    const XMLElement* element = root_ ? std::as_const(*root_).getElement(path) : nullptr;
    return element ? element->elementData() : noText;
}

} // namespace yol
