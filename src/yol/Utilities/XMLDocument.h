#pragma once

#include "yol/Utilities/XMLElement.h"

#include <memory>
#include <string>

namespace yol {

// An XML file as a whole, read or written by paths that begin with the root element.
//
//     document.startDocument("Loads");
//     document.addElement({"Loads", {"Load", {{"time", "1"}}}, "Name"}, "Pressure");
//     document.writeDocument(path);
class XMLDocument {
  public:
    // Reads the file. Errors as in XMLSAXDocument.
    void setFile(const std::string& path);
    // Empty for what the file doesn't have. The results are valid as long as the document is unchanged.
    const std::string& getElement(const XMLElement::Path& path) const;
    const std::string& getAttribute(const XMLElement::Path& path, const std::string& name) const;

    void startDocument(const std::string& root);
    // Steps that are missing are made, with their attributes. Of several matching elements the newest one is meant.
    void addAttribute(const XMLElement::Path& path, const std::string& name, const std::string& value);
    // Where the element has a text already, another one with the same attributes is put beside it.
    void addElement(const XMLElement::Path& path, const std::string& text);
    void writeDocument(const std::string& path) const; // yol::file::error leaves the old file

  private:
    XMLElement& makeElement(const XMLElement::Path& path, bool withoutText);

    std::unique_ptr<XMLElement> root_;
};

} // namespace yol
