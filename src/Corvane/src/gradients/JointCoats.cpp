#include "Corvane/src/gradients/JointCoats.h"

#include "Corvane/src/gradients/MadeHeat.h"
#include "Corvane/src/gradients/ThinSolids.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

// Friction or a current may make heat in a joint, and a solid conduct otherwise than the one conductivity of its cells
// tells. Then the balances on both sides contradict each other, and yet lead to one temperature in the joint. Where a
// balance is wrong, as when only the last cell makes heat, they lead to two. A good conductor has nearly the same
// temperature whatever flows, so that it tells little beside a poor one: what the balances would be off by tells more.
class HeatInJoint {
  public:
    struct Flow { // out of a solid, by area
        double balanced, direct, resistance;
        double unsure;   // what the balance may be off by
        double ofValues; // the part of it that other timesteps and the last digits of the temperatures get wrong

        double off() const { return balanced - direct; }
        double surelyOff() const { return std::max(std::abs(off()) - unsure, 0.); }
    };
    // Both sides of a face.
    void add(bool isFirst, const Flow& own, const Flow& beyond) {
        const double gain = std::max(std::abs(own.balanced + beyond.balanced) - own.ofValues - beyond.ofValues, 0.),
                     ofOwn = own.off() * own.resistance, ofBeyond = beyond.off() * beyond.resistance,
                     apart = ofOwn - ofBeyond;
        gain_ += gain * gain;
        flow_ += own.balanced * own.balanced + beyond.balanced * beyond.balanced;
        apart_ += apart * apart;
        fromDirect_ += ofOwn * ofOwn + ofBeyond * ofBeyond;
        wrong_ += apart * apart / (own.resistance * own.resistance + beyond.resistance * beyond.resistance);
        wrongWithout_ += own.surelyOff() * own.surelyOff() + beyond.surelyOff() * beyond.surelyOff();
        Side& side = sides_[isFirst];
        side.off += std::abs(own.off());
        side.flow += std::abs(own.balanced);
        side.made -= own.off();
    }
    bool isLikely() const {
        constexpr double considerable = 0.01, close = 0.3;
        const bool isOneTemperature = apart_ < close * close * fromDirect_;
        return gain_ > considerable * considerable * flow_ &&
               (isOneTemperature ||
                (wrong_ < close * close * wrongWithout_ && !mayEndInHeater(0) && !mayEndInHeater(1)));
    }

  private:
    struct Side {
        double off = 0, flow = 0;
        double made = 0; // in the last cells, if nothing lies in the joint
    };
    // Then the other solid is exactly right.
    bool mayEndInHeater(size_t side) const {
        constexpr double exactly = 0.005;
        return sides_[side].made > 0 && sides_[1 - side].off <= exactly * sides_[1 - side].flow;
    }

    double gain_ = 0, flow_ = 0;          // squares
    double apart_ = 0, fromDirect_ = 0;   // squares of temperatures in the joint: by both balances, by one
    double wrong_ = 0, wrongWithout_ = 0; // squares of what balances are off by: with heat in the joint, and without
    std::array<Side, 2> sides_;
};

} // namespace

// In nearly all joints whose faces match nothing lies. To start from that tells best whether it's so: solids that are
// balanced each by itself have errors at its ends which look like a coat.
std::vector<float> JointCoats::assumeNone() const {
    std::vector<float> parts(sides_.opens.size());
    for (size_t i = 0; i < parts.size(); ++i)
        if (const uint32_t joint = sides_.opens[i].joint; joint != SideCells::none && sides_.areMatched[joint])
            parts[i] = 1;
    return parts;
}

void JointCoats::Joint::findPart(bool isMatched) {
    if (direct == 0) {
        part = isMatched ? 1 : 0;
        return;
    }
    const double passes = both / direct, scatter = std::sqrt(std::max(balanced / direct - passes * passes, 0.));
    constexpr double oneSided = 1.05; // a balance that is wrong on one side alone scatters as much as it is off
    // In edges free sides take heat, too, and the cells beside tell but roughly how much.
    constexpr double surelyInEdges = 3, leastInEdges = 0.15;
    const bool isInEdges = fewest > 1;
    const double off = std::max(isInEdges ? std::max(surelyInEdges * scatter, leastInEdges) : oneSided * scatter,
                                std::sqrt(unsure / direct));
    const bool mayBeCoat = !isInEdges || passes > 0; // none turns the heat back
    const bool isSeen = mayBeCoat && 1 - passes > off && fewest <= 2;
    constexpr double thin = 0.7; // there such a coat looks the same as none, and is far rarer
    const bool isCoated = isSeen && (!isInEdges || passes < thin);
    constexpr double large = 0.15, small = 0.05; // the former: as where friction makes heat in the joint
    part = isMatched && !isCoated ? 1 : scatter < large * passes ? float(passes) : 0;
    if (isSeen && isInEdges && (!isCoated || scatter > small * passes))
        doubtful = 1 - passes;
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
        // In edges one side alone tells too little, as beside the end of a thin layer.
        if (const uint32_t facing = sides_.opens[i].facing;
            count > 1 && facing != SideCells::none && std::isnan(balanced[facing]))
            continue;
        if (count < joint.fewest)
            joint = {count};
        if (count == joint.fewest) {
            joint.direct += double(direct[i]) * double(direct[i]);
            joint.both += double(direct[i]) * double(balanced[i]);
            joint.balanced += double(balanced[i]) * double(balanced[i]);
            joint.unsure += std::pow(inside_.findUnsureStored(i) + inside_.findRounding(i), 2);
        }
    }
    for (size_t i = 0; i < joints.size(); ++i)
        joints[i].findPart(sides_.areMatched[i]);
    return joints;
}

std::vector<char> JointCoats::findUneven(const std::vector<float>& direct, const std::vector<float>& balanced,
                                         const std::vector<float>& made) const {
    const MadeHeat madeHeat(sides_);
    std::vector<HeatInJoint> joints(sides_.areMatched.size());
    const auto findUnsureValues = [&](size_t open) {
        return inside_.findRounding(open) + inside_.findUnsureStored(open);
    };
    const auto findUnsure = [&](size_t open) {
        return madeHeat.findUnsure(sides_.opens[open], made) + findUnsureValues(open);
    };
    for (size_t i = 0; i < direct.size(); ++i) {
        const SideCells::Open& open = sides_.opens[i];
        if (std::isnan(direct[i]) || !sides_.isToldOnBothSides(open) || std::isnan(balanced[i] + balanced[open.facing]))
            continue;
        const SideCells::Link& link = sides_.linksIntoSolids(i)[0];
        const SideCells::Open& beyond = sides_.opens[open.facing];
        const double inOwn = double(link.inOwn);
        const bool isFirst = sides_.cells[open.cell].mesh < sides_.cells[beyond.cell].mesh;
        joints[open.joint].add(isFirst,
                               {double(balanced[i]), double(direct[i]), inOwn / double(inside_.acrossOpens[i]),
                                findUnsure(i), findUnsureValues(i)},
                               {double(balanced[open.facing]), -double(direct[i]),
                                (1 - inOwn) / double(inside_.acrossOpens[open.facing]), findUnsure(open.facing),
                                findUnsureValues(open.facing)});
    }
    std::vector<char> areUneven;
    for (const HeatInJoint& joint : joints)
        areUneven.push_back(joint.isLikely());
    return areUneven;
}

// The solids beside doubtful joints, unless hardly any heat depends on these.
std::set<uint32_t> JointCoats::findDoubtful(const std::vector<Joint>& joints, const std::vector<float>& direct,
                                            const std::vector<float>& balanced) const {
    constexpr double hardlyAny = 0.001; // beside what passes the solid that passes most
    std::vector<double> passing(sides_.domains.size()), unsure(joints.size());
    for (size_t i = 0; i < direct.size(); ++i) {
        const SideCells::Open& open = sides_.opens[i];
        const double area = double(open.area.length());
        if (!std::isnan(balanced[i]))
            passing[sides_.cells[open.cell].mesh] += std::abs(double(balanced[i])) * area / 2;
        if (!std::isnan(direct[i]))
            unsure[open.joint] += std::abs(double(direct[i])) * area / 2 * joints[open.joint].doubtful;
    }
    const double least = hardlyAny * *std::ranges::max_element(passing);
    std::set<uint32_t> doubtful;
    for (const SideCells::Open& open : sides_.opens)
        if (open.joint != SideCells::none && unsure[open.joint] > least)
            doubtful.insert(sides_.cells[open.cell].mesh);
    return doubtful;
}

// At the ends of a joint the temperatures tell what flows there, and all along where nothing lies in it: then it is the
// same from both sides.
JointCoats::Judgement JointCoats::judge(const std::vector<float>& direct, const Balances& balances,
                                        bool mayMakeHeat) const {
    std::vector<float> parts(sides_.opens.size());
    const ThinSolids thin(inside_, direct, balances);
    const std::vector<Joint> joints = findJoints(direct, thin.getFlows());
    const std::vector<char> areUneven = findUneven(direct, thin.getFlows(), balances.made);
    bool isAnyHeated = false;
    for (size_t i = 0; i < direct.size(); ++i) {
        if (std::isnan(direct[i]))
            continue;
        const uint32_t joint = sides_.opens[i].joint;
        const bool isAtEnd = sides_.opensOf(sides_.opens[i].cell).size() > 1;
        const float part = joints[joint].part == 1 || isAtEnd ? joints[joint].part : 0;
        if (mayMakeHeat && areUneven[joint])
            isAnyHeated |= part != 0;
        else
            parts[i] = part;
    }
    thin.writeTo(parts);
    std::set<uint32_t> doubtful = thin.findDoubtful();
    doubtful.merge(findDoubtful(joints, direct, thin.getFlows()));
    return {std::move(parts), std::move(doubtful), isAnyHeated};
}

} // namespace yol
