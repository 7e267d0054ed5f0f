#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Takes the blocks of some object type out of lines of ZAQ text.
// `depth` says how many levels of nested objects stay in a block: 0 none, -1 all.
class ObjectZAQParser {
  public:
    explicit ObjectZAQParser(const Names& lines) : lines_(lines) {}

    // Every object of the type, wherever it stands or directly below a parent of the given type: "TYPE:name" -> lines.
    void parseForObjectsByType(const std::string& type, int depth, const std::string& parentType = "");
    const std::map<std::string, Names>& getTypeResults() const { return typeResults_; }

  private:
    Names blockAt(std::size_t first, int depth) const;

    Names lines_;
    std::map<std::string, Names> typeResults_;
};

} // namespace yol
