/*
 * Settles which material and which time variable belong to a track object, and turns names from
 * files into names that objects can have. The time variable's name is built from the material, or
 * from the object's own name for text files.
 */
#include "Corvane/src/tracks/ParticleTrackUtils.h"

#include "yol/Error/SystemMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

std::string ParticleTrackUtils::getMaterial(const ZAQObject& tracks) {
    const std::string ofUser = tracks.getType() == "RES PARTICLE TRACK" ? "" : tracks.getValue("Track Material");
    return ofUser.empty() ? tracks.getValue("Material") : ofUser;
}

std::string ParticleTrackUtils::getFileTimeVarName(const ZAQObject& tracks) {
    if (tracks.getValue("Option") == "From Res")
        return getMaterial(tracks) + ".Particle Time";
    const bool isText = tracks.getValue("Track File Type") == "TROV4";
    // The order decides: the first quantity that exists as a scalar variable wins, even if the
    // file has several.
    for (const std::string quantity : {"Time", "Particle Time", "Particle Residence Time", "Particle Traveling Time"}) {
        std::string name = isText ? quantity + " on " + tracks.getName() : getMaterial(tracks) + "." + quantity;
        if (ObjectDB::instance()->hasObject("/SCALAR VARIABLE:" + name))
            return name;
    }
    throw internal::error(SystemMsg("Cannot find appropriate time variable in track file."));
}

std::string makeUsableName(std::string name) {
    // Taken as unsigned, the bytes of non-ASCII letters are above the blank and stay; as signed
    // chars they could be negative and be lost.
    const auto isForbidden = [](unsigned char c) { return c < ' ' || c == '/' || c == ':' || c == ',' || c == '='; };
    std::ranges::replace_if(name, isForbidden, ' ');
    return StringUtilities::simplifyWhitespace(name);
}

std::string drelinVariableDisplayName(std::string name, bool capitalise) {
    // Separators become blanks before the words are capitalised, so that "coal-fine" counts as two
    // words.
    std::ranges::replace_if(
        name, [](char c) { return std::string_view("-_$^#").find(c) != std::string_view::npos; }, ' ');
    return makeUsableName(capitalise ? StringUtilities::capitalizeWords(name) : name);
}

} // namespace yol
