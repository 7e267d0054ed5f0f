#include "Corvane/src/variables/JointCoats.h"

#include <algorithm>
#include <cmath>
#include <map>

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

// What the faces on one side of a joint tell, where the solid there is thin and is taken to make no heat.
class JointCoats::ThinSide {
  public:
    struct Flow {
        double direct, own, beyond; // the latter outwards on the other side
        double resistance, resistanceBeyond;
    };
    void add(const Flow& flow) {
        const double own = flow.own - flow.direct, beyond = flow.beyond + flow.direct, off = own * flow.resistance,
                     offBeyond = beyond * flow.resistanceBeyond;
        own_ += own * own;
        beyond_ += beyond * beyond;
        flow_ += flow.own * flow.own + flow.beyond * flow.beyond;
        gain_ += (own + beyond) * (own + beyond);
        apart_ += (off - offBeyond) * (off - offBeyond);
        off_ += off * off + offBeyond * offBeyond;
    }
    // If one side agrees with the temperatures, the other makes heat, or its balance is wrong.
    bool isDirect() const { return std::min(own_, beyond_) <= alike * alike * flow_; }
    // The joint is coated: as much heat leaves one side as enters the other. Or it makes heat, or a solid conducts
    // otherwise than its conductivity tells: then both sides lead to one temperature in it.
    bool isRight() const { return gain_ < close * close * (own_ + beyond_) || apart_ < close * close * off_; }

  private:
    static constexpr double alike = 0.05, close = 0.2;
    double own_ = 0, beyond_ = 0, flow_ = 0, gain_ = 0, apart_ = 0, off_ = 0; // squares
};

// The temperatures on both sides tell what leaves a thin solid, too, unless the solid beyond contradicts them. Layers
// of a single cell between the two are taken to pass on what they take in.
void JointCoats::judgeThin(const std::vector<float>& direct, const Balances& balances,
                           std::vector<float>& parts) const {
    std::map<std::pair<uint32_t, uint32_t>, ThinSide> sides; // by joint and mesh
    const auto placeOf = [&](const SideCells::Open& open) {
        return std::pair(open.joint, sides_.cells[open.cell].mesh);
    };
    const auto isThin = [&](size_t i) { return !std::isnan(direct[i]) && balances.areAssumed[sides_.opens[i].cell]; };
    for (size_t i = 0; i < direct.size(); ++i) {
        const SideCells::Open& open = sides_.opens[i];
        if (!isThin(i) || open.beyond == SideCells::none || sides_.opensOf(open.cell).size() > 1 ||
            sides_.opensOf(sides_.opens[open.beyond].cell).size() > 1 ||
            std::isnan(balances.flows[i] + balances.flows[open.beyond]))
            continue;
        const SideCells::Link& link = sides_.linksIntoSolids(i)[0];
        const TripletD normal = TripletD(open.area) / double(open.area.length());
        sides[placeOf(open)].add({double(direct[i]), double(balances.flows[i]), double(balances.flows[open.beyond]),
                                  double(link.inOwn) / double(inside_.acrossOpens[i]),
                                  (1 - double(link.inOwn)) / inside_.findAcross(link.cell, normal).conductivity});
    }
    for (size_t i = 0; i < direct.size(); ++i) {
        if (!isThin(i))
            continue;
        const SideCells::Open& open = sides_.opens[i];
        const auto side = sides.find(placeOf(open));
        if (side != sides.end() && side->second.isRight())
            parts[i] = 0;
        else if (side == sides.end() || side->second.isDirect())
            parts[i] = 1;
        else
            parts[i] =
                open.facing != SideCells::none && !balances.areAssumed[sides_.opens[open.facing].cell] ? passedOn : 1;
    }
}

// At the ends of a joint the temperatures tell what flows there, and all along where nothing lies in it: then it is the
// same from both sides.
std::vector<float> JointCoats::judge(const std::vector<float>& direct, const Balances& balances) const {
    std::vector<float> parts(sides_.opens.size());
    const std::vector<Joint> joints = findJoints(direct, balances.flows);
    const std::vector<char> areUneven = findUneven(direct, balances.flows);
    for (size_t i = 0; i < direct.size(); ++i) {
        if (std::isnan(direct[i]) || areUneven[sides_.opens[i].joint])
            continue;
        const float part = joints[sides_.opens[i].joint].part;
        const bool isAtEnd = sides_.opensOf(sides_.opens[i].cell).size() > 1;
        parts[i] = part == 1 || isAtEnd ? part : 0;
    }
    judgeThin(direct, balances, parts);
    return parts;
}

} // namespace yol
