#pragma once

#include "yol/Utilities/XMLElement.h"

namespace yol {

// XML text as the structural solver's tools read it: one tag or one whole value in a line, two blanks for each level.
class XMLLines {
  public:
    explicit XMLLines(size_t level = 0) : firstLevel_(level) {}

    void open(const XMLElement& element);
    void close(); // the element opened last
    void add(const XMLElement& element, std::string_view value);
    void add(const XMLElement& element, double value); // six digits

    std::string finish(); // closes all that is open

  private:
    void beginTag(const XMLElement& element);
    void indent();

    std::string text_;
    std::vector<std::string> open_;
    size_t firstLevel_;
};

} // namespace yol
