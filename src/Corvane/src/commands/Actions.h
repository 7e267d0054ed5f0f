#pragma once

#include <initializer_list>

namespace yol {

struct IActionExecutor;

// "> WORD ..." goes to this executor from now on. The registry owns it.
void addAction(std::initializer_list<const char*> words, IActionExecutor* executor);

} // namespace yol
