#pragma once

#include <string>

namespace yol {

class ZAQObject;

// The names of what belongs to particle tracks.
struct ParticleTrackUtils {
    static std::string getMaterial(const ZAQObject& tracks);
    // The variable that holds the time along the tracks of an object. Throws internal::error when its file has none.
    static std::string getFileTimeVarName(const ZAQObject& tracks);
};

// A name from a file, with blanks for what the name of an object must not hold.
std::string makeUsableName(std::string name);
// "coal-fine" in a file is "coal fine" or "Coal Fine" to the user.
std::string drelinVariableDisplayName(std::string name, bool capitalise);

} // namespace yol
