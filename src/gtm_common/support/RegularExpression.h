#pragma once

#include <memory>
#include <stdexcept>
#include <string>

namespace gtm {

// A pattern of the debug control file: . ^ $ | * + ? groups and [classes]. A backslash makes any character plain.
class RegularExpression {
  public:
    // Throws std::invalid_argument with what is wrong.
    explicit RegularExpression(const std::string& pattern);

    // Whether the pattern is found in the text framed by the characters "^" and "$".
    bool exactMatch(const std::string& text) const;

  private:
    struct Compiled;
    std::shared_ptr<const Compiled> compiled_;
};

} // namespace gtm
