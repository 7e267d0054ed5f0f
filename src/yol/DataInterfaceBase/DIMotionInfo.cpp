/*
 * Turns the user's choice of how domains are rotated into the enumeration.
 */
#include "yol/DataInterfaceBase/DIMotionInfo.h"

#include "yol/ApplicationSupport/Preferences.h"

namespace trovdi {

DITransformInfo::TransformPref getTransformPreference() {
    using enum DITransformInfo::TransformPref;
    const std::string choice = yol::Preferences::instance()->getPrefValue("Domain Rotation Behaviour");
    // Any other text, an empty one included, counts as automatic.
    return choice == "Always Rotate" ? alwaysRotate : choice == "Never Rotate" ? neverRotate : automatic;
}

} // namespace trovdi
