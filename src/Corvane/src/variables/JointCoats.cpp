#include "Corvane/src/variables/JointCoats.h"

#include "Corvane/src/variables/ThinSolids.h"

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
        constexpr double oneSided = 1.05; // a balance that is wrong on one side alone scatters as much as it is off
        const bool isTight = sides_.areMatched[i] && (1 - part <= oneSided * scatter || joint.fewest > 2);
        joint.part = isTight ? 1 : scatter < large * part ? float(part) : 0;
    }
    return joints;
}

// Friction or a current may make heat in a joint, and a solid conduct otherwise than the one conductivity of its cells
// tells. Then the balances on both sides contradict each other, and yet lead to one temperature in the joint. Where a
// balance is wrong, as when only the last cell makes heat, they lead to two.
std::vector<char> JointCoats::findUneven(const std::vector<float>& direct, const std::vector<float>& balanced) const {
    constexpr double considerable = 0.01, close = 0.3;
    struct Sums { // of squares
        double gain = 0, flow = 0;
        double apart = 0, off = 0; // the temperatures in the joint by both balances, and from that by the direct flow
    };
    std::vector<Sums> joints(sides_.areMatched.size());
    for (size_t i = 0; i < direct.size(); ++i) {
        const SideCells::Open& open = sides_.opens[i];
        if (std::isnan(direct[i]) || !sides_.isToldOnBothSides(open) || std::isnan(balanced[i] + balanced[open.facing]))
            continue;
        const SideCells::Link& link = sides_.linksIntoSolids(i)[0];
        const double own = double(balanced[i]), other = double(balanced[open.facing]), inOwn = double(link.inOwn),
                     off = (own - double(direct[i])) * inOwn / double(inside_.acrossOpens[i]),
                     otherOff = (other + double(direct[i])) * (1 - inOwn) / double(inside_.acrossOpens[open.facing]);
        Sums& sums = joints[open.joint];
        sums.gain += (own + other) * (own + other);
        sums.flow += own * own + other * other;
        sums.apart += (off - otherOff) * (off - otherOff);
        sums.off += off * off + otherOff * otherOff;
    }
    std::vector<char> areUneven;
    for (const Sums& sums : joints)
        areUneven.push_back(sums.gain > considerable * considerable * sums.flow &&
                            sums.apart < close * close * sums.off);
    return areUneven;
}

// At the ends of a joint the temperatures tell what flows there, and all along where nothing lies in it: then it is the
// same from both sides.
std::vector<float> JointCoats::judge(const std::vector<float>& direct, const Balances& balances) const {
    std::vector<float> parts(sides_.opens.size());
    const ThinSolids thin(inside_, direct, balances);
    const std::vector<Joint> joints = findJoints(direct, thin.getFlows());
    const std::vector<char> areUneven = findUneven(direct, thin.getFlows());
    for (size_t i = 0; i < direct.size(); ++i) {
        if (std::isnan(direct[i]) || areUneven[sides_.opens[i].joint])
            continue;
        const float part = joints[sides_.opens[i].joint].part;
        const bool isAtEnd = sides_.opensOf(sides_.opens[i].cell).size() > 1;
        parts[i] = part == 1 || isAtEnd ? part : 0;
    }
    thin.writeTo(parts);
    return parts;
}

} // namespace yol
