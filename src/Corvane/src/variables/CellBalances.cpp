#include "Corvane/src/variables/CellBalances.h"

#include "Corvane/src/variables/GradientSums.h"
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
    Inside inside{std::vector<float>(count), std::vector<float>(count), std::vector<Triplet>(count)};
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const SideCells::Cell& cell = sides_.cells[i];
            const Field& field = fields[cell.mesh];
            const Shape element = elements[cell.mesh][cell.element];
            const float value = field.valueIn(element),
                        conductivity = field.conductivityIn ? field.conductivityIn(element) : 1;
            inside.values[i] = isDefined(value) ? value : unknown;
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

// The slopes in both cells lead from their middles to right before and behind one point of the face. Where that would
// be a long way beside the one through the face, the slopes themselves tell most.
CellBalances::Flow CellBalances::findFlow(const Inside& inside, size_t cell, const Link& link) {
    const double size = double(link.area.length());
    const TripletD normal = TripletD(link.area) / size, way(link.way), toFace(findWayToFace(inside, link));
    const TripletD slope(inside.slopes[cell]), slopeBeyond(inside.slopes[link.cell]);
    const double difference = double(inside.values[link.cell]) - double(inside.values[cell]);
    const double own = toFace.dot(normal), beyond = way.dot(normal) - own;
    const double resistance = own / double(inside.conductivities[cell]),
                 conductance = size / (resistance + beyond / double(inside.conductivities[link.cell]));
    if (link.isGrazing()) {
        const double across = way.dot(normal), part = across / way.dot(way), inOwn = double(link.inOwn);
        const TripletD mean = slope * inOwn + slopeBeyond * (1 - inOwn);
        return {float(conductance * across * (part * difference + (normal - way * part).dot(mean))), 0};
    }
    const double change = slope.dot(toFace - normal * own),
                 changeBeyond = slopeBeyond.dot(toFace - way + normal * beyond);
    const double heat = conductance * (difference + changeBeyond - change);
    return {float(heat), float(change + heat * resistance / size)};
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

// The slopes in the cells from the values on their faces: at an inner edge those at its nodes tell little of them.
// `slopes`: outwards, at the open faces.
void CellBalances::fitInside(Inside& inside, const std::vector<float>& slopes) const {
    constexpr double step = 0.5; // the whole one would swing to and fro in corners
    std::vector<Triplet> found(sides_.balanced);
    parallelFor(sides_.balanced, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const TripletD slope(found[i] = inside.slopes[i]);
            if (!sides_.isKnown(i) || sides_.cells[i].isBent)
                continue;
            LinearFit fit;
            const auto add = [&](const Triplet& toFace, float change) {
                const TripletD way(toFace);
                fit.add(way / way.length(), (double(change) - way.dot(slope)) / way.length());
            };
            for (const Link& link : sides_.linksOf(i))
                add(findWayToFace(inside, link), findFlow(inside, i, link).change);
            for (const Open& open : sides_.opensOf(i)) {
                const Triplet normal = open.area / open.area.length(), across = normal * open.toMiddle.dot(normal);
                add(open.toMiddle, slopes[size_t(&open - sides_.opens.data())] * across.dot(normal) +
                                       inside.slopes[i].dot(open.toMiddle - across));
            }
            fit.hold(1e-6); // where a slice has no faces
            if (TripletD change; fit.solve(change, 0) && !std::isnan(change.dot(change)))
                found[i] = Triplet(slope + change * step);
        }
    });
    std::ranges::copy(found, inside.slopes.begin());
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
        if (isTold(open))
            return findTold(open);
        constexpr float most = 0.5f; // that it changes by to the next cell: more is the end of a hot spot
        float sum = 0, count = 0;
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
        isAny = true;
    }
    return isAny;
}

// Where about as much is made in each cell of a solid, it's the same in all: small differences are those of the mesh.
// Where the conductivity isn't known, they may come from it. Returns how large they are in each domain, beside all that
// flows.
std::vector<double> CellBalances::takeEven(const std::vector<Field>& fields, const std::vector<Gain>& gains,
                                           std::vector<float>& made) const {
    constexpr double small = 0.005;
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
    std::vector<double> all(sides_.domains.size()), different(sides_.domains.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (const uint32_t m = sides_.cells[i].mesh; !std::isnan(made[i]) && !inside[m].empty()) {
            all[m] += double(gains[i].all);
            different[m] += double(std::abs(made[i] - usual[m]) * sides_.cells[i].volume);
        }
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        different[m] = all[m] > 0 ? different[m] / all[m] : 0;
    for (size_t i = 0; i < sides_.atSides; ++i)
        if (const uint32_t m = sides_.cells[i].mesh; different[m] < small && fields[m].conductivityIn)
            made[i] = usual[m];
    return different;
}

// The heat through faces that cells don't look at squarely depends on the slopes in these, and they on it. Solvers
// differ in the point of a face that they take for its heat: the right one is that with which the balances inside come
// out even.
CellBalances::Told CellBalances::findSlopes(const std::vector<Field>& fields) const {
    Inside inside = readInside(fields);
    const std::vector<float> expected = findExpected(fields, inside.conductivities);
    Told told = findSlopes(fields, inside, expected);
    told.inCells = findSlopesInCells(inside, told.slopes);
    if (!sides_.isAslant)
        return told;
    constexpr int passes = 5;
    const auto settle = [&] {
        for (int pass = 0; pass < passes; ++pass) {
            fitInside(inside, told.slopes);
            Told next = findSlopes(fields, inside, expected);
            for (size_t i = 0; i < next.slopes.size(); ++i)
                if (!std::isnan(told.slopes[i])) // else they are told for the first time
                    next.slopes[i] = (told.slopes[i] + next.slopes[i]) / 2;
            told = std::move(next);
        }
        told.inCells = findSlopesInCells(inside, told.slopes);
        return told;
    };
    Told best = told;
    const auto findUnevenness = [&](const Told& one, const Open& open) { // the same on both sides of a joint
        double sum = one.unevenness[sides_.cells[open.cell].mesh];
        if (open.joint != SideCells::none && open.facing != SideCells::none)
            sum += one.unevenness[sides_.cells[sides_.opens[open.facing].cell].mesh];
        return sum;
    };
    const auto takeBetter = [&](const Told& other) {
        for (size_t i = 0; i < sides_.opens.size(); ++i)
            if (findUnevenness(other, sides_.opens[i]) < findUnevenness(best, sides_.opens[i]))
                best.slopes[i] = other.slopes[i];
        for (size_t i = 0; i < sides_.balanced; ++i)
            if (const uint32_t m = sides_.cells[i].mesh; other.unevenness[m] < best.unevenness[m])
                best.inCells[i] = other.inCells[i];
        for (size_t m = 0; m < best.unevenness.size(); ++m)
            best.unevenness[m] = std::min(best.unevenness[m], other.unevenness[m]);
    };
    std::ranges::replace(best.unevenness, 0., 1.); // without cells inside the first ones that settle are taken
    takeBetter(settle());
    inside.isToMiddle = true;
    takeBetter(settle());
    return best;
}

CellBalances::Told CellBalances::findSlopes(const std::vector<Field>& fields, const Inside& inside,
                                            const std::vector<float>& expected) const {
    const std::vector<Gain> gains = findGains(inside);
    const std::vector<char> areBalanced = findBalanced(gains);
    const auto isTold = [&](size_t i) {
        const SideCells::Cell& cell = sides_.cells[i];
        const bool isBesideEdge = sides_.opensOf(i)[0].isBesideEdge, isSolid = sides_.domains[cell.mesh].isSolid;
        if (fields[cell.mesh].conductivityIn)
            return !cell.isBeyondBalance && (isBesideEdge || isSolid);
        return !cell.isBent && (isBesideEdge || (isSolid && !cell.isTetrahedron && areBalanced[cell.mesh]));
    };
    std::vector<float> made(sides_.balanced);
    for (size_t i = 0; i < sides_.balanced; ++i)
        made[i] = i < sides_.atSides ? unknown : -gains[i].net / sides_.cells[i].volume;
    Told told{{}, takeEven(fields, gains, made)};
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
    for (size_t i = 0; i < told.inCells.size(); ++i)
        if (const SideCells::Cell& cell = sides_.cells[i];
            sides_.domains[cell.mesh].isSolid && !told.inCells[i].isUndefined())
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
