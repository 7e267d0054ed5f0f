#pragma once

#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/Utilities/NameValidatorIF.h"

namespace yol {

// Accepts names that no object of any type and no system variable had when it was made.
class PostNameValidator : public NameValidatorIF {
  public:
    PostNameValidator();
    bool isValidName(const ZAQPath& path) const override { return !taken_.contains(MakeQString(path.getLastName())); }

  private:
    QStringSet taken_;
};

} // namespace yol
