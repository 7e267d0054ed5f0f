#pragma once

#include <string>

namespace yol {

// Writes one action line: `>load filename=/data/a.res, force_reload=true`.
// Commas of a value are escaped here, once for all callers. Control characters are refused with yol::zaq::invalid.
class ActionBuilder {
  public:
    explicit ActionBuilder(const std::string& word);

    void addParam(const std::string& name, const std::string& value);
    void addParam(const std::string& word);
    std::string getZAQ() const; // with its line break

  private:
    void addArgument(const std::string& argument);

    std::string line_;
    bool hasArguments_ = false;
};

} // namespace yol
