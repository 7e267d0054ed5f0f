#pragma once

#include <string>
#include <vector>

namespace yol {

// The objects of a text that came with somebody's results. Its actions, which could write files, go to `actions`.
std::string withoutActions(const std::string& text, std::vector<std::string>& actions);

} // namespace yol
