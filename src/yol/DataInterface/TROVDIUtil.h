/*
 * Hands on the domain transform preference that trovdi::getTransformPreference returns.
 */
#pragma once

#include "yol/DataInterfaceBase/DIMotionInfo.h"

namespace yol {

struct TROVDIUtil {
    static trovdi::DITransformInfo::TransformPref getDomainTransformPref() { return trovdi::getTransformPreference(); }
};

} // namespace yol
