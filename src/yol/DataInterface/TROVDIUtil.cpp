/*
 * Turns the user's preference for rotating domains into a transform setting; a text other than the
 * two fixed choices counts as automatic.
 */
#include "yol/DataInterface/TROVDIUtil.h"

#include "yol/ApplicationSupport/Preferences.h"

namespace yol {

trovdi::DITransformInfo::TransformPref TROVDIUtil::getDomainTransformPref() {
    using enum trovdi::DITransformInfo::TransformPref;
    const std::string choice = Preferences::instance()->getPrefValue("Domain Rotation Behaviour");
    return choice == "Always Rotate" ? alwaysRotate : choice == "Never Rotate" ? neverRotate : automatic;
}

} // namespace yol
