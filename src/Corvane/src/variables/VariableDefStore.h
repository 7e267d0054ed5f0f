#pragma once

#include "yol/VariableData/VariableDefStoreBase.h"

namespace yol {

// The engine's store of variable names: knows also the suffixes, fluids and units of the loaded results.
class VariableDefStore : public VariableDefStoreBase {
  public:
    static VariableDefStore* instance(); // the first call puts it in the place of the plain store
    const std::vector<std::pair<std::string, std::string>>& getVariableSuffixes() override;

    void forgetSuffixes() { m_suffixesStale = true; } // results came or went

  private:
    VariableDefStore() = default;
};

} // namespace yol
