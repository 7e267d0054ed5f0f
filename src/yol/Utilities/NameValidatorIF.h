#pragma once

#include "yol/Utilities/ZAQPath.h"

namespace yol {

// Tells whether an object may get a name; asked before one is made or copied.
struct NameValidatorIF {
    virtual ~NameValidatorIF() = default;
    virtual bool isValid(const ZAQPath&) const { return true; }
    virtual bool isValidName(const ZAQPath&) const = 0; // is the path free?
};

} // namespace yol
