#pragma once

#include "yol/Utilities/XMLElement.h"

#include <memory>
#include <string>

namespace yol {

// Reads an XML file that may be larger than memory: first its elements without their texts, then the texts of chosen
// elements. A file that cannot be read throws yol::file::error, one that is no XML yol::data::error, both with its
// name.
//
//     const auto root = document.buildFileData(false);
//     if (root->flagForRetrieval(path))
//         document.retrieveData(*root);
//     root->clearRetrievalFlags();
class XMLSAXDocument {
  public:
    explicit XMLSAXDocument(std::string path) : path_(std::move(path)) {}

    std::unique_ptr<XMLElement> buildFileData(bool withText) const;
    void retrieveData(XMLElement& root) const; // texts that are there already stay

  private:
    std::string path_;
};

} // namespace yol
