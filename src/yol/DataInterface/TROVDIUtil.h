#pragma once

#include "yol/DataInterfaceBase/DIMotionInfo.h"

namespace yol {

struct TROVDIUtil {
    // The preference "Domain Rotation Behaviour". Read it at each call: users change it while cases are open.
    static trovdi::DITransformInfo::TransformPref getDomainTransformPref();
};

} // namespace yol
