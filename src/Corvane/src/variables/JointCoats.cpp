#include "Corvane/src/variables/JointCoats.h"

#include <algorithm>
#include <cmath>

namespace yol {

// In nearly all joints whose faces match nothing lies. To start from that tells best whether it's so: solids that are
// balanced each by itself have errors at its ends which look like a coat.
std::vector<float> JointCoats::assumeNone() const {
    std::vector<float> parts(sides_.opens.size());
    for (size_t i = 0; i < parts.size(); ++i)
        if (const uint32_t joint = sides_.opens[i].joint; joint != SideCells::none && sides_.areMatched[joint])
            parts[i] = 1;
    return parts;
}

// Where something lies in a joint, such as a coat, less flows than the temperatures tell.
std::vector<JointCoats::Joint> JointCoats::findJoints(const std::vector<float>& direct,
                                                      const std::vector<float>& balanced) const {
    std::vector<Joint> joints(sides_.areMatched.size());
    for (size_t i = 0; i < direct.size(); ++i) {
        if (std::isnan(direct[i]) || std::isnan(balanced[i]))
            continue;
        Joint& joint = joints[sides_.opens[i].joint];
        const size_t count = sides_.opensOf(sides_.opens[i].cell).size();
        if (count < joint.fewest)
            joint = {count};
        if (count == joint.fewest) {
            joint.direct += double(direct[i]) * double(direct[i]);
            joint.both += double(direct[i]) * double(balanced[i]);
            joint.balanced += double(balanced[i]) * double(balanced[i]);
        }
    }
    for (size_t i = 0; i < joints.size(); ++i) {
        Joint& joint = joints[i];
        if (joint.direct == 0) {
            joint.part = sides_.areMatched[i] ? 1 : 0;
            continue;
        }
        constexpr double large = 0.15; // as where friction makes heat in the joint
        const double part = joint.both / joint.direct,
                     scatter = std::sqrt(std::max(joint.balanced / joint.direct - part * part, 0.));
        const bool isTight = sides_.areMatched[i] && (1 - part <= scatter || joint.fewest > 2);
        joint.part = isTight ? 1 : scatter < large * part ? float(part) : 0;
    }
    return joints;
}

// At the ends of a joint the temperatures tell what flows there, and all along where nothing lies in it: then it is the
// same from both sides. `balanced`: what the balances tell of all open faces.
std::vector<float> JointCoats::judge(const std::vector<float>& direct, const std::vector<float>& balanced) const {
    std::vector<float> parts(sides_.opens.size());
    const std::vector<Joint> joints = findJoints(direct, balanced);
    for (size_t i = 0; i < direct.size(); ++i) {
        if (std::isnan(direct[i]))
            continue;
        const float part = joints[sides_.opens[i].joint].part;
        const bool isAtEnd = sides_.opensOf(sides_.opens[i].cell).size() > 1;
        parts[i] = part == 1 || isAtEnd ? part : 0;
    }
    return parts;
}

} // namespace yol
