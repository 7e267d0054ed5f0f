#include "Corvane/src/variables/CellBalances.h"

#include "Corvane/src/variables/GradientSums.h"
#include "Corvane/src/variables/Settling.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();

TripletYOLVector findMeansOnFaces(const DomainGeometry& mesh, const TripletYOLVector& atNodes) {
    const OuterFaces& faces = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    TripletYOLVector means(faces.size());
    parallelFor(faces.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = elements[faces[i].element];
            WeightedSumD sum;
            for (const LocalNode node : element.getFace(faces[i].side))
                if (const Triplet& value = atNodes[size_t(element.getVertex(node))]; !value.isUndefined())
                    sum += {TripletD(value), 1};
            means[i] = sum.mean();
        }
    });
    return means;
}

TripletYOLVector findMeansInCells(const DomainGeometry& mesh, const TripletYOLVector& atNodes) {
    TripletYOLVector means;
    for (const ShapeSet* set : mesh.getElementSets()) {
        const size_t first = means.size();
        means.resize(first + set->size());
        parallelFor(set->size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                WeightedSumD sum;
                for (const int node : set->getVertices(i))
                    if (const Triplet& value = atNodes[size_t(node)]; !value.isUndefined())
                        sum += {TripletD(value), 1};
                means[first + i] = sum.weight > 0 ? Triplet(sum.mean()) : Triplet::undefined();
            }
        });
    }
    return means;
}

// How the value changes from the middle of a cell to that of an open face. `outwards`: the slope there.
double findChangeTo(const SideCells::Open& open, const Triplet& slope, float outwards) {
    const Triplet normal = open.area / open.area.length(), across = normal * open.toMiddle.dot(normal);
    return double(outwards * across.dot(normal) + slope.dot(open.toMiddle - across));
}

} // namespace

bool CellBalances::isComparable(const Open& open, const std::vector<Field>& fields) const {
    const auto isKnownIn = [&](const Open& one) {
        return fields[sides_.cells[one.cell].mesh].conductivityIn != nullptr;
    };
    return open.facing != SideCells::none && isKnownIn(open) && isKnownIn(sides_.opens[open.facing]);
}

CellBalances::Inside CellBalances::readInside(const std::vector<Field>& fields) const {
    const size_t count = sides_.cells.size() - 1;
    std::vector<NumberedElements> elements(sides_.domains.size());
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (sides_.domains[m].mesh)
            elements[m] = NumberedElements(*sides_.domains[m].mesh);
    Inside inside{std::vector<float>(count), std::vector<float>(count), std::vector<Triplet>(count),
                  std::vector<char>(count)};
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const SideCells::Cell& cell = sides_.cells[i];
            const Field& field = fields[cell.mesh];
            const Shape element = elements[cell.mesh][cell.element];
            const float value = field.valueIn(element),
                        conductivity = field.conductivityIn ? field.conductivityIn(element) : 1;
            inside.values[i] = isDefined(value) ? value : unknown;
            inside.isConducting[i] = sides_.domains[cell.mesh].isSolid && field.conductivityIn;
            inside.conductivities[i] = isDefined(conductivity) && conductivity > 0 ? conductivity : unknown;
            WeightedSumD slope;
            for (const int node : nodesOf(element))
                if (const Triplet& atNode = (*field.slopes)[size_t(node)]; !atNode.isUndefined())
                    slope += {TripletD(atNode), 1};
            if (slope.weight > 0)
                inside.slopes[i] = Triplet(slope.mean());
        }
    });
    return inside;
}

double CellBalances::findConductance(const Inside& inside, size_t cell, const Link& link) {
    const double size = double(link.area.length()), across = double(link.way.dot(link.area)) / size,
                 own = across * double(link.inOwn);
    return size /
           (own / double(inside.conductivities[cell]) + (across - own) / double(inside.conductivities[link.cell]));
}

// In a fluid, and where the conductivity isn't known, the slopes tell most if the way runs far beside the one through
// the face.
CellBalances::Flow CellBalances::findFlow(const Inside& inside, size_t cell, const Link& link) {
    const double size = double(link.area.length()), inOwn = double(link.inOwn);
    const TripletD normal = TripletD(link.area) / size, way(link.way), slope(inside.slopes[cell]),
                   slopeBeyond(inside.slopes[link.cell]);
    const double difference = double(inside.values[link.cell]) - double(inside.values[cell]);
    const double across = way.dot(normal), own = across * inOwn, conductance = findConductance(inside, cell, link),
                 resistance = own / double(inside.conductivities[cell]) / size;
    if (link.isGrazing() && !inside.isConducting[cell]) {
        const double part = across / way.dot(way);
        const TripletD mean = slope * inOwn + slopeBeyond * (1 - inOwn);
        return {float(conductance * across * (part * difference + (normal - way * part).dot(mean))), 0};
    }
    if (inside.scheme != Scheme::ThroughMiddles) {
        const TripletD onFace = slope * (1 - inOwn) + slopeBeyond * inOwn;
        const double beside = onFace.dot(way - normal * across);
        return {float(conductance * (difference - beside)), float(difference * conductance * resistance)};
    }
    const TripletD toFace(link.toMiddle);
    const double change = slope.dot(toFace - normal * own),
                 changeBeyond = slopeBeyond.dot(toFace - way + normal * (across - own));
    const double heat = conductance * (difference + changeBeyond - change);
    return {float(heat), float(change + heat * resistance)};
}

// What heat comes into each cell from others.
std::vector<CellBalances::Gain> CellBalances::findGains(const Inside& inside) const {
    std::vector<Gain> gains(sides_.balanced);
    parallelFor(gains.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            double net = sides_.isKnown(i) ? 0 : double(unknown);
            for (const Link& link : sides_.linksOf(i)) {
                const Flow flow = findFlow(inside, i, link);
                net += double(flow.heat);
                gains[i].all += std::abs(flow.heat);
            }
            gains[i].net = float(net);
        }
    });
    return gains;
}

CellBalances::IntoSolids::IntoSolids(size_t count) : flows(count, unknown), errors(count) {}

// What flows into other solids, by area, as the temperatures on both sides tell it if nothing lies between.
std::vector<float> CellBalances::findDirectFlows(const Inside& inside) const {
    std::vector<float> flows(sides_.opens.size(), unknown);
    parallelFor(flows.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Open& open = sides_.opens[i];
            if (open.joint == SideCells::none || sides_.cells[open.cell].isBeyondBalance)
                continue;
            double heat = 0;
            for (const Link& link : sides_.linksIntoSolids(i))
                heat -= sides_.cells[link.cell].isBeyondBalance ? double(unknown)
                                                                : double(findFlow(inside, open.cell, link).heat);
            flows[i] = float(heat) / open.area.length();
        }
    });
    return flows;
}

// Where something lies in a joint, such as a coat, less flows than the temperatures tell.
std::vector<CellBalances::Joint> CellBalances::findJoints(const std::vector<float>& direct,
                                                          const std::vector<float>& balanced) const {
    std::vector<Joint> joints(sides_.areJoined.size());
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
            joint.part = sides_.areJoined[i] ? 1 : 0;
            continue;
        }
        constexpr double large = 0.15; // as where friction makes heat in the joint
        const double part = joint.both / joint.direct,
                     scatter = std::sqrt(std::max(joint.balanced / joint.direct - part * part, 0.));
        const bool isTight = sides_.areJoined[i] && (std::abs(1 - part) <= scatter || joint.fewest > 2);
        joint.part = isTight ? 1 : scatter < large * part ? float(part) : 0;
        joint.error = float(std::hypot(scatter, double(joint.part) - part));
    }
    return joints;
}

// At the ends of a joint the temperatures tell what flows there, and all along where nothing lies in it: then it is the
// same from both sides. `balanced`: what the balances tell of all open faces. Where it hardly changes on the way to an
// end, they know it better than the temperatures of cells that don't meet face to face.
CellBalances::IntoSolids CellBalances::findFlowsIntoSolids(const Inside& inside,
                                                           const std::vector<float>& balanced) const {
    const std::vector<float> direct = findDirectFlows(inside);
    const std::vector<Joint> joints = findJoints(direct, balanced);
    const auto findErrorOfBalance = [&](size_t number) {
        constexpr float times = 3; // what it changes by from the next cells
        const Open& open = sides_.opens[number];
        float change = 0;
        for (const Link& link : sides_.linksOf(open.cell))
            for (const Open& other : sides_.opensOf(link.cell))
                if (other.joint == open.joint)
                    change =
                        std::max(change, std::abs(balanced[size_t(&other - sides_.opens.data())] - balanced[number]));
        return times * change;
    };
    IntoSolids found(direct.size());
    for (size_t i = 0; i < direct.size(); ++i) {
        if (std::isnan(direct[i]))
            continue;
        const Joint& joint = joints[sides_.opens[i].joint];
        const bool isTight = joint.part == 1, isAtEnd = sides_.opensOf(sides_.opens[i].cell).size() > 1;
        if (!isTight && (!isAtEnd || joint.part == 0))
            continue;
        found.flows[i] = joint.part * direct[i];
        found.errors[i] = joint.error * std::abs(direct[i]);
        if (const float error = found.errors[i], other = isTight ? 0 : findErrorOfBalance(i); other > 0)
            found.flows[i] = std::lerp(found.flows[i], balanced[i], error * error / (error * error + other * other));
    }
    return found;
}

// A cell's slope from what flows through its faces: a plane through cells has the heat that these pass on. The slopes
// at nodes in an edge of two insulated walls are 0, though heat flows by.
std::vector<Triplet> CellBalances::findSlopesInCells(const Inside& inside, const std::vector<float>& slopes) const {
    std::vector<Triplet> means(sides_.balanced, Triplet::undefined());
    parallelFor(sides_.balanced, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (!sides_.isKnown(i))
                continue;
            TripletD sum;
            for (const Link& link : sides_.linksOf(i))
                sum += TripletD(link.toMiddle) * double(findFlow(inside, i, link).heat / inside.conductivities[i]);
            for (const Open& open : sides_.opensOf(i))
                sum +=
                    TripletD(open.toMiddle) * double(slopes[size_t(&open - sides_.opens.data())] * open.area.length());
            if (!std::isnan(sum.dot(sum)))
                means[i] = Triplet(sum / double(sides_.cells[i].volume));
        }
    });
    return means;
}

Triplet CellBalances::findFittedSlope(const Inside& inside, size_t cell, const std::vector<float>& slopes) const {
    const TripletD slope(inside.slopes[cell]);
    LinearFit fit;
    const auto add = [&](const Triplet& toFace, double change) {
        const TripletD way(toFace);
        fit.add(way / way.length(), (change - way.dot(slope)) / way.length());
    };
    for (const Link& link : sides_.linksOf(cell))
        add(findWayToFace(inside, link), double(findFlow(inside, cell, link).change));
    for (const Open& open : sides_.opensOf(cell))
        add(open.toMiddle, findChangeTo(open, inside.slopes[cell], slopes[size_t(&open - sides_.opens.data())]));
    fit.hold(1e-6); // where a slice has no faces
    TripletD change;
    return fit.solve(change, 0) ? Triplet(slope + change) : Triplet::undefined();
}

Triplet CellBalances::findGreenGaussSlope(const Inside& inside, size_t cell, const std::vector<float>& slopes) const {
    TripletD sum;
    for (const Link& link : sides_.linksOf(cell)) {
        const Triplet onFace = inside.slopes[cell] * (1 - link.inOwn) + inside.slopes[link.cell] * link.inOwn;
        sum += TripletD(link.area) *
               double(findFlow(inside, cell, link).change + onFace.dot(link.toMiddle - findWayToFace(inside, link)));
    }
    for (const Open& open : sides_.opensOf(cell))
        sum +=
            TripletD(open.area) * findChangeTo(open, inside.slopes[cell], slopes[size_t(&open - sides_.opens.data())]);
    return Triplet(sum / double(sides_.cells[cell].volume));
}

// The slopes in solids as far as the values in the next cells tell them.
void CellBalances::startInside(Inside& inside) const {
    parallelFor(sides_.balanced, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (!sides_.isKnown(i) || !inside.isConducting[i])
                continue;
            LinearFit fit;
            for (const Link& link : sides_.linksOf(i)) {
                const TripletD way(link.way);
                fit.add(way / way.length(), double(inside.values[link.cell] - inside.values[i]) / way.length());
            }
            fit.hold(1e-3);
            if (TripletD slope; fit.solve(slope, 0) && !std::isnan(slope.dot(slope)))
                inside.slopes[i] = Triplet(slope);
        }
    });
}

// The slopes in the cells from the values on their faces, or around: at an inner edge those at its nodes tell little of
// them. `slopes`: outwards, at the open faces.
std::vector<Triplet> CellBalances::fitInside(const Inside& inside, const std::vector<float>& slopes) const {
    std::vector<Triplet> found(inside.slopes.begin(), inside.slopes.begin() + long(sides_.balanced));
    parallelFor(sides_.balanced, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (!sides_.isKnown(i) || (sides_.cells[i].isBent && !inside.isConducting[i]))
                continue;
            const Triplet slope = inside.scheme == Scheme::GreenGauss ? findGreenGaussSlope(inside, i, slopes)
                                                                      : findFittedSlope(inside, i, slopes);
            if (!std::isnan(slope.dot(slope)) && !slope.isUndefined())
                found[i] = slope;
        }
    });
    return found;
}

// What is made goes on from cells that stand alike.
void CellBalances::goOnInside(std::vector<float>& made) const {
    constexpr int steps = 3; // to corners
    for (int step = 0; step < steps; ++step) {
        std::vector<float> found(sides_.atSides, unknown);
        parallelFor(sides_.atSides, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                if (!std::isnan(made[i]))
                    continue;
                float sum = 0, count = 0;
                for (const auto& [cell, before, ratio] : sides_.tellersOf(i)) {
                    if (std::isnan(made[cell]))
                        continue;
                    sum += made[cell] + (std::isnan(made[before]) ? 0 : (made[cell] - made[before]) * ratio);
                    ++count;
                }
                if (count > 0)
                    found[i] = sum / count;
            }
        });
        for (size_t i = 0; i < sides_.atSides; ++i)
            if (!std::isnan(found[i]))
                made[i] = found[i];
    }
}

// Shares out what leaves a cell among its open faces, by their areas: each has its part of what they are off by, but
// for those of which the solid beyond tells it. The errors of these take theirs away.
void CellBalances::share(double out, std::span<const Open> opens, std::span<float> flows, std::span<const float> errors,
                         const auto& isTold) {
    double left = out, all = 0, area = 0;
    for (size_t i = 0; i < opens.size(); ++i) {
        const double own = double(opens[i].area.length());
        left -= double(flows[i]) * own;
        all += double(errors[i]) * own;
        if (!isTold(opens[i])) {
            area += own;
            all += std::abs(double(flows[i])) * own;
        }
    }
    for (size_t i = 0; i < opens.size(); ++i)
        if (!isTold(opens[i]))
            flows[i] += float(all > 0 ? left / all * std::abs(double(flows[i])) : left / area);
}

// Gives what flows out through each open face, by its area, from that of the whole cell. In an edge it is what goes
// into the solid beyond, or goes on from the cells beside it on each side. `intoSolids`: what is known of the former.
// `expected`: where these don't tell it.
std::vector<float> CellBalances::divide(const std::vector<float>& out, const IntoSolids& intoSolids,
                                        const std::vector<float>& expected, const std::vector<Field>& fields) const {
    constexpr int steps = 4;
    std::vector<float> flows = intoSolids.flows;
    const auto flowOnSideOf = [&](const Open& open, size_t cell) {
        for (const Open& other : sides_.opensOf(cell))
            if (other.faceSet == open.faceSet && SideCells::cosine(other.area, open.area) > SideCells::alike)
                return flows[size_t(&other - sides_.opens.data())];
        return unknown;
    };
    const auto findTold = [&](const Open& open) {
        const float known = intoSolids.flows[size_t(&open - sides_.opens.data())];
        return std::isnan(known) && isComparable(open, fields) ? -flows[open.facing] : known;
    };
    const auto isTold = [&](const Open& open) { return !std::isnan(findTold(open)); };
    const auto findBeside = [&](const Open& open) {
        if (const float told = findTold(open); !std::isnan(told))
            return told;
        float sum = 0, count = 0;
        for (const uint32_t beside : sides_.besidesOf(open))
            if (!std::isnan(flows[beside])) {
                sum += flows[beside];
                ++count;
            }
        if (!sides_.besidesOf(open).empty())
            return count > 0 ? sum / count : unknown;
        constexpr float most = 0.5f; // that it changes by to the next cell: more is the end of a hot spot
        for (const Link& link : sides_.linksOf(open.cell)) {
            const float flow = flowOnSideOf(open, link.cell);
            if (std::isnan(flow))
                continue;
            const Link* next = sides_.findNext(link);
            const float change = next ? flow - flowOnSideOf(open, next->cell) : unknown;
            sum += flow;
            if (std::abs(change) < most * std::abs(flow))
                sum += change * link.way.length() / next->way.length();
            ++count;
        }
        return count > 0 ? sum / count : unknown;
    };
    for (int step = 1; step <= steps; ++step) {
        std::vector<float> found = flows;
        parallelFor(sides_.atSides, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const std::span<const Open> opens = sides_.opensOf(i);
                const size_t first = size_t(opens.data() - sides_.opens.data());
                const std::span<float> own(found.data() + first, opens.size());
                const auto isMissing = [](float flow) { return std::isnan(flow); };
                if (std::ranges::none_of(own, isMissing) || std::isnan(out[i]))
                    continue;
                if (opens.size() == 1) {
                    own[0] = out[i] / opens[0].area.length();
                    continue;
                }
                std::ranges::transform(opens, own.begin(), findBeside);
                if (step < steps &&
                    std::ranges::any_of(own, isMissing)) { // the cells beside it may know more next time
                    std::copy_n(intoSolids.flows.begin() + long(first), own.size(), own.begin());
                    continue;
                }
                std::vector<char> isLeft(own.size(), 1); // for the rest: all of them, unless nothing tells some
                if (std::ranges::any_of(own, isMissing))
                    std::ranges::transform(own, isLeft.begin(), isMissing);
                for (size_t k = 0; k < own.size(); ++k)
                    own[k] = isMissing(own[k]) ? expected[first + k] : own[k];
                share(double(out[i]), opens, own, std::span(intoSolids.errors).subspan(first, own.size()),
                      [&](const Open& open) { return isTold(open) || !isLeft[size_t(&open - opens.data())]; });
            }
        });
        flows = std::move(found);
    }
    return flows;
}

// What the slopes at the nodes tell.
std::vector<float> CellBalances::findExpected(const std::vector<Field>& fields,
                                              const std::vector<float>& conductivities) const {
    std::vector<WeightedSumD> slopes(sides_.opens.size());
    for (const SideCells::Corner& corner : sides_.corners)
        if (const Triplet& slope = (*fields[corner.mesh].slopes)[corner.node];
            corner.open < sides_.opens.size() && !slope.isUndefined())
            slopes[corner.open] += {TripletD(slope), 1};
    std::vector<float> flows(sides_.opens.size());
    for (size_t i = 0; i < flows.size(); ++i)
        if (slopes[i].weight > 0)
            flows[i] = -conductivities[sides_.opens[i].cell] * slopes[i].mean().dot(sides_.opens[i].area) /
                       sides_.opens[i].area.length();
    return flows;
}

// Whether a field of which no conductivity is known is that of heat that flows through the cells, more or less.
std::vector<char> CellBalances::findBalanced(const std::vector<Gain>& gains) const {
    constexpr double small = 0.03; // beside all that flows
    std::vector<Gain> sums(sides_.domains.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (sides_.isKnown(i)) {
            Gain& sum = sums[sides_.cells[i].mesh];
            sum.net += std::abs(gains[i].net);
            sum.all += gains[i].all;
        }
    std::vector<char> areBalanced;
    for (const auto& [net, all] : sums)
        areBalanced.push_back(net < small * all);
    return areBalanced;
}

// A layer of two cells doesn't tell how much is made in it, but as much heat comes out of it as goes into the solid
// that it touches. Returns whether there was anything to learn.
bool CellBalances::learnFromFacing(const std::vector<float>& flows, const std::vector<Gain>& gains,
                                   const std::vector<Field>& fields, std::vector<float>& made) const {
    bool isAny = false;
    for (const Open& open : sides_.opens) {
        const uint32_t cell = open.cell;
        if (!isComparable(open, fields) || !std::isnan(made[cell]) || sides_.opensOf(cell).size() > 1 ||
            !sides_.isKnown(cell) || std::isnan(flows[open.facing]))
            continue;
        made[cell] = (-flows[open.facing] * open.area.length() - gains[cell].net) / sides_.cells[cell].volume;
        isAny |= !std::isnan(made[cell]);
    }
    return isAny;
}

// What most cells inside each solid make by volume.
std::vector<float> CellBalances::findUsual(const std::vector<float>& made) const {
    std::vector<std::vector<float>> inside(sides_.domains.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (!std::isnan(made[i]) && sides_.domains[sides_.cells[i].mesh].isSolid)
            inside[sides_.cells[i].mesh].push_back(made[i]);
    std::vector<float> usual;
    for (std::vector<float>& ofDomain : inside) {
        const auto middle = ofDomain.begin() + std::ssize(ofDomain) / 2;
        std::ranges::nth_element(ofDomain, middle);
        usual.push_back(ofDomain.empty() ? unknown : *middle);
    }
    return usual;
}

// How much what cells inside make differs from the usual in each domain, beside all that flows.
std::vector<double> CellBalances::findUnevenness(const std::vector<Gain>& gains, const std::vector<float>& made,
                                                 const std::vector<float>& usual) const {
    std::vector<double> all(sides_.domains.size()), different(sides_.domains.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (const uint32_t m = sides_.cells[i].mesh; !std::isnan(made[i]) && !std::isnan(usual[m])) {
            all[m] += double(gains[i].all);
            different[m] += double(std::abs(made[i] - usual[m]) * sides_.cells[i].volume);
        }
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        different[m] = all[m] > 0 ? different[m] / all[m] : 0;
    return different;
}

// Where about as much is made in each cell of a solid, it's the same in all: small differences are those of the mesh.
// Where the conductivity isn't known, they may come from it. Returns how large they are.
std::vector<double> CellBalances::takeEven(const std::vector<Field>& fields, const std::vector<Gain>& gains,
                                           const std::vector<float>& known, std::vector<float>& made) const {
    const std::vector<float> usual = findUsual(made);
    std::vector<double> different = findUnevenness(gains, made, usual);
    for (size_t i = 0; i < sides_.atSides; ++i)
        if (const uint32_t m = sides_.cells[i].mesh;
            (known.empty() ? different[m] < even : !std::isnan(known[m])) && fields[m].conductivityIn)
            made[i] = known.empty() ? usual[m] : known[m];
    return different;
}

std::vector<float> CellBalances::findMadeInside(const std::vector<Gain>& gains) const {
    std::vector<float> made(sides_.balanced, unknown);
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        made[i] = -gains[i].net / sides_.cells[i].volume;
    return made;
}

// Means of cells and those around them, again and again.
std::vector<float> CellBalances::smoothInside(std::vector<float> made) const {
    constexpr int steps = 10;
    for (int step = 0; step < steps; ++step) {
        std::vector<float> means = made;
        parallelFor(sides_.balanced, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                float sum = 0, volume = 0;
                const auto add = [&](size_t cell) {
                    if (cell < sides_.balanced && !std::isnan(made[cell]) &&
                        sides_.cells[cell].mesh == sides_.cells[i].mesh) {
                        sum += made[cell] * sides_.cells[cell].volume;
                        volume += sides_.cells[cell].volume;
                    }
                };
                add(i);
                for (const Link& link : sides_.linksOf(i))
                    add(link.cell);
                if (!std::isnan(made[i]))
                    means[i] = sum / volume;
            }
        });
        made = std::move(means);
    }
    return made;
}

// What a cell gains by an error of the scheme the next one lacks: only what many cells together make is made there.
std::vector<float> CellBalances::findMadeEverywhere(const Inside& inside) const {
    constexpr double rest = 0.15; // of the errors of single cells, that may be left
    const std::vector<Gain> gains = findGains(inside);
    const std::vector<float> ofCells = findMadeInside(gains), made = smoothInside(ofCells);
    std::vector<float> usual = findUsual(made);
    const std::vector<double> errors = findUnevenness(gains, ofCells, findUsual(ofCells)),
                              unevenness = findUnevenness(gains, made, usual),
                              all = findUnevenness(gains, made, std::vector<float>(usual.size()));
    for (size_t m = 0; m < usual.size(); ++m)
        if (unevenness[m] >= std::max(even, rest * errors[m]))
            usual[m] = unknown;
        else if (all[m] < rest * errors[m])
            usual[m] = 0;
    return usual;
}

// Whether the slopes at the nodes tell what flows out of each domain: it has no inner edges, and as much comes in. This
// is so in smooth fields that no solver has balanced. `flows`: what these slopes tell.
std::vector<char> CellBalances::findBalancedAtNodes(const std::vector<float>& flows) const {
    constexpr double small = 0.01;
    std::vector<Gain> sums(sides_.domains.size());
    std::vector<char> areBalanced(sides_.domains.size(), 1);
    for (size_t i = 0; i < flows.size(); ++i) {
        const Open& open = sides_.opens[i];
        const uint32_t m = sides_.cells[open.cell].mesh;
        const float heat = flows[i] * open.area.length();
        sums[m].net += heat;
        sums[m].all += std::abs(heat);
        areBalanced[m] &= !open.isBesideEdge;
    }
    for (size_t m = 0; m < sums.size(); ++m)
        areBalanced[m] &= std::abs(sums[m].net) < small * sums[m].all;
    return areBalanced;
}

// The heat through faces that cells don't look at squarely depends on the slopes in these, and they on it. Solvers
// differ in how: the right scheme is that with which the balances inside come out even.
CellBalances::Told CellBalances::findSlopes(const std::vector<Field>& fields) const {
    Inside inside = readInside(fields);
    constexpr double exact = 1e-3, considerable = 0.01; // unevenness
    const std::vector<float> expected = findExpected(fields, inside.conductivities);
    Told best = findSlopes(fields, inside, expected);
    best.inCells = findSlopesInCells(inside, best.slopes);
    if (!sides_.isAslant)
        return best;
    const std::vector<char> areBalanced = findBalancedAtNodes(expected);
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (fields[m].conductivityIn)
            best.unevenness[m] = areBalanced[m] ? considerable : 1;
        else if (best.unevenness[m] == 0) // in fluids, and without cells inside, the first scheme that settles is taken
            best.unevenness[m] = 1;
    // Where no scheme settles, or none is right though those at the nodes balance, these are left.
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        if (inside.isConducting[sides_.opens[i].cell])
            best.slopes[i] = unknown;
    for (size_t i = 0; i < sides_.balanced; ++i)
        if (inside.isConducting[i])
            best.inCells[i] = Triplet::undefined();
    startInside(inside);
    const auto findUnevenness = [&](const Told& one, const Open& open) { // the same on both sides of a joint
        double sum = one.unevenness[sides_.cells[open.cell].mesh];
        if (open.joint != SideCells::none && open.facing != SideCells::none)
            sum += one.unevenness[sides_.cells[sides_.opens[open.facing].cell].mesh];
        return sum;
    };
    for (const Scheme scheme : {Scheme::ThroughMiddles, Scheme::FittedSlopes, Scheme::GreenGauss}) {
        const Told told = findSlopesBy(scheme, fields, inside, expected);
        for (size_t i = 0; i < sides_.opens.size(); ++i)
            if (findUnevenness(told, sides_.opens[i]) < findUnevenness(best, sides_.opens[i]))
                best.slopes[i] = told.slopes[i];
        for (size_t i = 0; i < sides_.balanced; ++i)
            if (const uint32_t m = sides_.cells[i].mesh; told.unevenness[m] < best.unevenness[m])
                best.inCells[i] = told.inCells[i];
        for (size_t m = 0; m < sides_.domains.size(); ++m)
            best.unevenness[m] = std::min(best.unevenness[m], told.unevenness[m]);
        if (std::ranges::all_of(best.unevenness, [](double unevenness) { return unevenness < exact; }))
            break;
    }
    return best;
}

// In domains where the slopes don't settle the unevenness is 1.
CellBalances::Told CellBalances::findSlopesBy(Scheme scheme, const std::vector<Field>& fields, Inside inside,
                                              const std::vector<float>& expected) const {
    inside.scheme = scheme;
    inside.made.assign(sides_.domains.size(), 0); // as nearly all solids
    std::vector<char> areSettled = settle(fields, inside, expected);
    inside.made = findMadeEverywhere(inside);
    if (std::ranges::count(inside.made, 0) < std::ssize(inside.made))
        areSettled = settle(fields, inside, expected);
    Told told = findSlopes(fields, inside, expected);
    told.inCells = findSlopesInCells(inside, told.slopes);
    for (size_t m = 0; m < areSettled.size(); ++m)
        if (!areSettled[m])
            told.unevenness[m] = 1;
    return told;
}

// Finds the slopes in the cells that belong to what flows through their faces. Returns in which domains they settle.
std::vector<char> CellBalances::settle(const std::vector<Field>& fields, Inside& inside,
                                       const std::vector<float>& expected) const {
    constexpr int passes = 60;
    constexpr double small = 0.2; // what still changes, beside the slopes
    std::vector<std::vector<uint32_t>> cells(sides_.domains.size());
    for (uint32_t i = 0; i < sides_.balanced; ++i)
        cells[sides_.cells[i].mesh].push_back(i);
    std::vector<Settling> domains(cells.begin(), cells.end());
    for (int pass = 0; pass < passes && !std::ranges::all_of(domains, &Settling::isSettled); ++pass) {
        const std::vector<Triplet> found = fitInside(inside, findSlopes(fields, inside, expected).slopes);
        for (Settling& domain : domains)
            domain.goOn(inside.slopes, found);
    }
    std::vector<char> areSettled;
    for (const Settling& domain : domains) {
        domain.takeBest(inside.slopes);
        areSettled.push_back(domain.findRest() < small);
    }
    return areSettled;
}

CellBalances::Told CellBalances::findSlopes(const std::vector<Field>& fields, const Inside& inside,
                                            const std::vector<float>& expected) const {
    const std::vector<Gain> gains = findGains(inside);
    const std::vector<char> areBalanced = findBalanced(gains);
    const auto isTold = [&](size_t i) {
        if (inside.isConducting[i])
            return true;
        const SideCells::Cell& cell = sides_.cells[i];
        const bool isBesideEdge = sides_.opensOf(i)[0].isBesideEdge, isSolid = sides_.domains[cell.mesh].isSolid;
        return !cell.isBent && (isBesideEdge || (isSolid && !cell.isTetrahedron && areBalanced[cell.mesh]));
    };
    std::vector<float> made = findMadeInside(gains);
    Told told{{}, takeEven(fields, gains, inside.made, made)};
    goOnInside(made);
    const auto findFlows = [&](float otherwise) { // made where nothing tells it
        std::vector<float> out(sides_.atSides, unknown);
        for (size_t i = 0; i < sides_.atSides; ++i)
            if (isTold(i))
                out[i] = gains[i].net + (std::isnan(made[i]) ? otherwise : made[i]) * sides_.cells[i].volume;
        const std::vector<float> balanced = divide(out, IntoSolids(sides_.opens.size()), expected, fields);
        return sides_.areJoined.empty() ? balanced
                                        : divide(out, findFlowsIntoSolids(inside, balanced), expected, fields);
    };
    const auto isOpenQuestion = [&](const Open& open) {
        return isComparable(open, fields) && std::isnan(made[open.cell]);
    };
    while (std::ranges::any_of(sides_.opens, isOpenQuestion) &&
           learnFromFacing(findFlows(unknown), gains, fields, made))
        goOnInside(made);
    told.slopes = findFlows(0);
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        told.slopes[i] /= -inside.conductivities[sides_.opens[i].cell];
    return told;
}

// Cells and those around them. Elsewhere the slopes at the nodes tell as much, and more in cells that face each other
// aslant.
std::vector<char> CellBalances::markBesideEdges() const {
    constexpr int steps = 2;
    std::vector<char> areMarked(sides_.balanced, !sides_.isAslant);
    for (const Open& open : sides_.opens)
        areMarked[open.cell] |= char(open.isBesideEdge);
    for (int step = 0; step < steps && sides_.isAslant; ++step) {
        const std::vector<char> before = areMarked;
        for (size_t i = 0; i < areMarked.size(); ++i)
            for (const Link& link : sides_.linksOf(i))
                areMarked[i] |= char(link.cell < before.size() && before[link.cell]);
    }
    return areMarked;
}

std::vector<CellBalances::Slopes> CellBalances::extend(const std::vector<Field>& fields) const {
    const Told told = findSlopes(fields);
    correctNodes(fields, told.slopes);

    std::vector<Slopes> all(sides_.domains.size());
    for (size_t i = 0; i < sides_.opens.size(); ++i) {
        if (std::isnan(told.slopes[i]))
            continue;
        const uint32_t m = sides_.cells[sides_.opens[i].cell].mesh;
        if (all[m].onFaces.empty())
            all[m].onFaces = findMeansOnFaces(*sides_.domains[m].mesh, *fields[m].slopes);
        Triplet& slope = all[m].onFaces[sides_.opens[i].face];
        const Triplet normal = sides_.opens[i].area / sides_.opens[i].area.length();
        if (!slope.isUndefined())
            slope += normal * (told.slopes[i] - slope.dot(normal));
    }
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (sides_.domains[m].isSolid)
            all[m].inCells = findMeansInCells(*sides_.domains[m].mesh, *fields[m].slopes);
    const std::vector<char> areBesideEdges = markBesideEdges();
    for (size_t i = 0; i < told.inCells.size(); ++i)
        if (const SideCells::Cell& cell = sides_.cells[i];
            areBesideEdges[i] && sides_.domains[cell.mesh].isSolid && !told.inCells[i].isUndefined())
            all[cell.mesh].inCells[cell.element] = told.inCells[i];
    return all;
}

// A node in an edge has the slopes across all of its sides.
void CellBalances::correctNodes(const std::vector<Field>& fields, const std::vector<float>& slopes) const {
    struct Side {
        TripletD area;
        double slope = 0, weight = 0;
    };
    std::vector<size_t> starts;
    for (size_t i = 0; i < sides_.corners.size(); ++i)
        if (i == 0 || sides_.corners[i].place() != sides_.corners[i - 1].place())
            starts.push_back(i);
    starts.push_back(sides_.corners.size());
    parallelFor(starts.size() - 1, 1 << 10, [&](size_t begin, size_t end) {
        std::vector<Side> sides;
        for (size_t n = begin; n < end; ++n) {
            Triplet& slope = (*fields[sides_.corners[starts[n]].mesh].slopes)[sides_.corners[starts[n]].node];
            sides.clear();
            for (size_t i = starts[n]; i < starts[n + 1]; ++i) {
                const size_t open = sides_.corners[i].open;
                const bool isClosed = open >= sides_.opens.size();
                const float across = isClosed ? 0 : slopes[open];
                if (std::isnan(across))
                    continue;
                const Triplet& area = isClosed ? sides_.closed[open - sides_.opens.size()] : sides_.opens[open].area;
                auto side = std::ranges::find_if(sides, [&](const Side& one) {
                    return SideCells::cosine(Triplet(one.area), area) > SideCells::sameSide;
                });
                if (side == sides.end())
                    side = sides.insert(side, Side());
                const double weight = double(area.length());
                side->area += TripletD(area);
                side->slope += double(across) * weight;
                side->weight += weight;
            }
            if (sides.empty() || slope.isUndefined())
                continue;
            LinearFit fit;
            for (const Side& side : sides) {
                const TripletD normal = side.area / side.area.length();
                fit.add(normal, side.slope / side.weight - normal.dot(TripletD(slope)));
            }
            fit.hold(1e-6); // they say nothing of how it runs along them
            if (TripletD change; fit.solve(change, 0))
                slope = Triplet(TripletD(slope) + change);
        }
    });
}

} // namespace yol
