#pragma once

#include "yol/Utilities/XMLElement.h"

#include <memory>
#include <string>

namespace yol {

// An XML file as a whole, read by paths that begin with the root element.
class XMLDocument {
  public:
    // Reads the file. Errors as in XMLSAXDocument.
    void setFile(const std::string& path);
    // Empty for what the file doesn't have. The results are valid as long as the document is unchanged.
    const std::string& getElement(const XMLElement::Path& path) const;

  private:
    std::unique_ptr<XMLElement> root_;
};

} // namespace yol
