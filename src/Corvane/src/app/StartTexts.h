#pragma once

#include <set>
#include <string>
#include <vector>

namespace yol {

// Command text that makes the objects which are always there, as far as they are missing.
std::string makeInitialObjects();

// Brings the user's preferences into the object model: his colour maps, colours and other settings of the viewer, the
// way mass flows are computed. No keys: all of them. One that makes no sense is left out with a warning.
void applyPreferences(const std::set<std::string>& changedKeys = {});

// Those that the object model doesn't follow, since a state or the user has set it otherwise.
std::vector<std::string> findOverruledPreferences();

} // namespace yol
