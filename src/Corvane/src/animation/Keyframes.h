#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// A keyframe is a KEYFRAME object and a state file in the temporary directory. "Keyframe List" of the ANIMATION object
// has their order. Names without a keyframe throw zaq::invalid.
namespace Keyframes {

std::string add(const std::string& after); // of the state now; without a name at the end. Returns the new one's
void modify(const std::string& name);      // it gets the state now
std::set<std::string> getFittedViews(const std::string& name); // whose cameras nobody had placed, and no window showed
void remove(const std::string& name);
void removeAll();
ObjectMap readState(const std::string& name);
ObjectMap readStateForResults(const std::string& name);     // what of it fits those that are open now
std::string readVisibilityActions(const std::string& name); // of the states of early releases, whose views list nothing

// The animation file: the ANIMATION object and all keyframes with their states.
void save(const std::string& file);
// Replaces the keyframes, once the whole file is known to be sound, and reads the state of the first with its results.
// Those may have moved with the file.
void load(const std::string& file);

} // namespace Keyframes

} // namespace yol
