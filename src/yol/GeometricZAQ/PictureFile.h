#pragma once

#include "yol/Error/UserMsg.h"

#include <string>

namespace yol {

class ZAQObject;

// The picture that a user has named in a parameter, to be drawn with the object. When the file is missing there is
// none, and he is told; the next token of the message is the file.
std::string findPicture(const ZAQObject& object, const std::string& parameter, UserMsg missing);

} // namespace yol
