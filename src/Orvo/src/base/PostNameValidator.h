#pragma once

#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/Utilities/NameValidatorIF.h"

namespace yol {

// Accepts names that no object of any type and no system variable had when it was made. A variable may also be called
// like one that only some results have.
class PostNameValidator : public NameValidatorIF {
  public:
    PostNameValidator();
    bool isValidName(const ZAQPath& path) const override;

  private:
    QStringSet taken_;
};

} // namespace yol
