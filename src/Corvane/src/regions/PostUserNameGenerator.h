#pragma once

#include "yol/DataInterfaceBase/UserNameGeneratorIF.h"

namespace yol {

// Names the regions of a results file by the paths of their objects: "inlet" becomes
// "/DATA READER/CASE:C1/BOUNDARY:inlet". Records, geometries and objects of a case so share one name.
class PostUserNameGenerator : public UserNameGeneratorIF {
  public:
    explicit PostUserNameGenerator(const std::string& caseName);

    // A name that is a path of this case already stays as it is. suffixTag: what tells apart regions of equal names.
    std::string modifyUserName(const std::string& name, int kind, std::string& suffixTag) override;

  private:
    std::string prefix_;
};

} // namespace yol
