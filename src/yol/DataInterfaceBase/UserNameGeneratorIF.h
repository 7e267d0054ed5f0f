#pragma once

#include <string>

namespace yol {

// Turns names read from a results file into object paths. The data interface calls it once for each name and uses the
// answer as key from then on. `kind` is a TROVDIImp::STR_IDX.
class UserNameGeneratorIF {
  public:
    virtual ~UserNameGeneratorIF() = default;
    virtual std::string modifyUserName(const std::string& name, int kind, std::string& suffixTag) = 0;
};

} // namespace yol
