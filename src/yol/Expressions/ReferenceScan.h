#pragma once

#include <set>
#include <string>
#include <vector>

namespace yol::expressions {

// What texts refer to, found word by word, so that fragments of expressions will do. Named expressions are followed,
// each once. Never throws.
class ReferenceScan {
  public:
    explicit ReferenceScan(bool insideLocatorCalls = true) : insideLocatorCalls_(insideLocatorCalls) {}
    void add(const std::string& text) { visit(text, true, 0); }

    std::set<std::string> variables;
    std::vector<std::string> locators;    // in text order, each once
    std::vector<std::string> expressions; // likewise

  private:
    void visit(const std::string& text, bool countsVariables, int depth);
    void visitName(const std::string& name, bool countsVariables, int depth);

    const bool insideLocatorCalls_;
    std::set<std::pair<std::string, bool>> visited_;
};

} // namespace yol::expressions
