/*
 * Reads a domain's rotation and translation from the results and uses them to carry velocities
 * from one frame to the other. The constructor moves them to where the mesh is shown and fixes
 * their sign, so convert() has only to add.
 */
#include "Corvane/src/store/FrameMotion.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

FrameMotion::FrameMotion(const TROVDIImp& results, const std::string& domain, bool forwards) {
    const trovdi::DIFrameMotion motion = results.getFrameMotion(domain);
    const auto toTriplet = [](const float(&v)[3]) {
        return Triplet(isDefined(v[0]) ? v[0] : 0, isDefined(v[1]) ? v[1] : 0, isDefined(v[2]) ? v[2] : 0);
    };
    TripletYOLVector origin{toTriplet(motion.origin)};
    TripletYOLVector directions{toTriplet(motion.axis) * motion.angularVelocity, toTriplet(motion.translationVelocity)};
    if (DomainTransformer* transformer = DataStorage::instance()->getDomainTransformer()) {
        transformer->transformPointList(domain, origin);
        transformer->transformVectorDirections(domain, directions);
    }
    origin_ = origin[0];
    // The origin keeps its sign, as both directions turn about the same place.
    const float sign = forwards ? 1 : -1;
    spin_ = directions[0] * sign;
    translation_ = directions[1] * sign;
}

Triplet FrameMotion::convert(const Triplet& velocity, const Triplet& point) const {
    constexpr float rounding = 4 * FLT_EPSILON; // of the greatest number that this is made of
    // Coordinates count by their size, not their distance, since their rounding survives the
    // subtraction. With spin 100 about z, origin 0 and point (1, 0, 0), greatest is 100, and a sum
    // up to about 4.8e-5 long becomes zero.
    float greatest = translation_.length();
    for (size_t a = 0; a < 3; ++a)
        for (const size_t b : {(a + 1) % 3, (a + 2) % 3})
            greatest = std::max(greatest, std::abs(spin_[a]) * (std::abs(point[b]) + std::abs(origin_[b])));
    const Triplet sum = velocity + at(point);
    return sum.length() <= rounding * greatest ? Triplet() : sum;
}

} // namespace yol
