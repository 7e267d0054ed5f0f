#pragma once

#include "yol/Error/Messages.h"
#include "yol/Exception/Exceptions.h"

namespace yol {

// Tells the user of something that he should know; the caller goes on.
void warn(const MessageText& text, const CodePlace& place = CodePlace::current());

} // namespace yol
