/*
 * Finds the heat that passes between neighbouring cells and fits the slopes inside them to it. At
 * its core findFlow() takes the difference of two values and the slopes on both sides, and returns
 * the heat into the cell and the change from its middle to the face. start() makes the first
 * slopes from the values alone, and findSlopesInside() improves those farther from the sides. For
 * the cells of the balances, prepare() has to run first, then findRemedies(), then findChanges(),
 * which uses the remedies to tell how far each slope should move. Heat counts as positive into a
 * cell, but slopes at open faces count outwards.
 */
#include "Corvane/src/gradients/CellFlows.h"

#include "Corvane/src/gradients/GradientSums.h"
#include "yol/Utilities/largeList.h"

#include <cmath>
#include <Eigen/QR>
#include <limits>

namespace yol {

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();

// An area of zero gives NaN here and not a zero vector, so whatever is computed from it becomes
// NaN, too.
TripletD findNormal(const SideCells::Open& open) {
    return TripletD(open.area) * (1 / double(open.area.length())); // none where the face ends in an axis
}

} // namespace

HeatThroughFace CellFlows::findAcross(size_t cell, const TripletD& normal) const {
    const auto conductivity = double(conductivities[cell]);
    // Without ratios everything conducts alike in all directions, and heat takes the way of the
    // normal. With them, the one conductivity of the cell scales what its ratios give.
    if (ratios.empty())
        return {conductivity, normal};
    HeatThroughFace across(ratios[cell], normal);
    across.conductivity *= conductivity;
    return across;
}

HeatThroughFace CellFlows::findAcrossBeyond(const Link& link, const TripletD& normal) const {
    if (ratios.empty() || link.turn == Turns::none)
        return findAcross(link.cell, normal);
    // The ratios belong to the cell as it lies beyond a periodic side. So the normal is turned to
    // there, and the way that comes out is turned back.
    const HeatThroughFace across = findAcross(link.cell, TripletD(sides.turnInto(link, Triplet(normal))));
    return {across.conductivity, sides.turnFrom(link, across.way)};
}

HeatThroughFace CellFlows::findAcross(const Open& open) const {
    return findAcross(open.cell, findNormal(open));
}

// For a unit of area: first from the middle of the cell to the face, then on to the middle of the
// solid beyond. Takes the first link only, so the face must have one. With 3 between the middles,
// a third of it in the own cell, and conductivities of 2 and 4, it gives 0.5 and 0.5.
std::array<double, 2> CellFlows::findResistances(size_t open) const {
    const SideCells::Link& link = sides.linksIntoSolids(open)[0];
    const TripletD normal = findNormal(sides.opens[open]);
    const double way = TripletD(link.way).dot(normal), inOwn = double(link.inOwn) * way;
    return {inOwn / double(acrossOpens[open]), (way - inOwn) / findAcross(link.cell, normal).conductivity};
}

// The heat per area that may come from rounding alone, if the value is off by four steps of a
// float across the thickness of the cell, its volume by area. For a value of 300, a conductivity
// of 20 and a thickness of 0.001 that is about 2.9.
double CellFlows::findRounding(size_t open) const {
    constexpr double exactness = 4 * double(std::numeric_limits<float>::epsilon());
    const auto& [cell, area] = std::pair(sides.opens[open].cell, sides.opens[open].area.length());
    return exactness * std::abs(double(values[cell])) * double(acrossOpens[open] * area) /
           double(sides.cells[cell].volume);
}

double CellFlows::findUnsureStored(size_t open) const {
    constexpr double inexact = 0.2; // as far as the cells inside may be off
    const auto& [cell, area] = std::pair(sides.opens[open].cell, sides.opens[open].area.length());
    // Volume by area turns what is stored per volume into heat through the face: 1000 in a cell
    // 0.01 thick makes 10, of which 2 are unsure.
    return stored.empty() ? 0 : inexact * double(std::abs(stored[cell]) * sides.cells[cell].volume / area);
}

std::vector<float> CellFlows::findStraight(std::vector<float> outwards) const {
    // Takes away what the cell's slope adds where the way of the heat leaves the normal. For a way
    // of (1, 0.5, 0), a normal of (1, 0, 0) and a slope of 4 along y, 10 becomes 8. Without ratios
    // nothing changes.
    for (size_t i = 0; i < outwards.size() && !ratios.empty(); ++i) {
        const Open& open = sides.opens[i];
        outwards[i] -= float(TripletD(slopes[open.cell]).dot(findAcross(open).way - findNormal(open)));
    }
    return outwards;
}

// How the value changes from the middle of a cell to that of an open face. `outwards`: the slope there.
double CellFlows::findChangeTo(const Open& open, const TripletD& slope, double outwards) const {
    const TripletD normal = findNormal(open), toMiddle(open.toMiddle);
    // The slope outwards holds along the way of the heat, and the cell's own slope for the rest.
    // With the normal and the way both (1, 0, 0), a middle at (1, 2, 0), 10 outwards and a slope
    // of (3, 4, 0), it is 10 + 8 = 18.
    const double across = toMiddle.dot(normal);
    return outwards * across + slope.dot(toMiddle - findAcross(open).way * across);
}

// In a fluid, and where the conductivity isn't known, the slopes tell most if the way runs far beside the one through
// the face.
CellFlows::Flow CellFlows::findFlow(size_t cell, const Link& link, const Ends& ends) const {
    const auto& [difference, slope, slopeBeyond] = ends;
    const double size = double(link.area.length()), inOwn = double(link.inOwn);
    const TripletD normal = TripletD(link.area) / size, way(link.way);
    const HeatThroughFace here = findAcross(cell, normal), beyond = findAcrossBeyond(link, normal);
    // The two parts of the way resist one after the other. For a length and an area of 1, halved
    // by the face, conductivities of 1 and 3 give 0.5 + 0.167, so a conductance of 1.5. A
    // difference of 10 then drives 15, and 7.5 of it lie in the poorer conductor.
    const double across = way.dot(normal), own = across * inOwn, resistance = own / here.conductivity / size,
                 conductance = 1 / (resistance + (across - own) / beyond.conductivity / size);
    // Here the difference tells only the slope along the way, and the mean of both slopes gives
    // the rest. For a way of (3, 1, 0) and a normal of (0, 1, 0) the difference counts by 0.1 and
    // the mean slope by (-0.3, 0.9, 0).
    if (!isConducting[cell] && link.isGrazing()) {
        const double part = across / way.dot(way);
        const TripletD mean = slope * inOwn + slopeBeyond * (1 - inOwn);
        return {conductance * across * (part * difference + (normal - way * part).dot(mean)), 0};
    }
    if (scheme == Scheme::Straight)
        return {conductance * difference, difference * conductance * resistance};
    if (scheme != Scheme::ThroughMiddles) {
        const double ofBeyond = scheme == Scheme::GreenGauss ? inOwn : 0.5;
        const TripletD onFace = slope * (1 - ofBeyond) + slopeBeyond * ofBeyond;
        // What the slopes tell of the part of the way that doesn't follow the heat. It is zero
        // where the cells lie straight behind each other and conduct alike in all directions. Only
        // the heat is corrected by it; the change up to the face keeps its share of the whole
        // difference.
        const double beside = onFace.dot(way - here.way * own - beyond.way * (across - own));
        return {conductance * (difference - beside), difference * conductance * resistance};
    }
    const TripletD toFace(link.toMiddle);
    const double change = slope.dot(toFace - here.way * own),
                 changeBeyond = slopeBeyond.dot(toFace - way + beyond.way * (across - own));
    // Both sides meet in the same value at the middle of the face. With a difference of 10,
    // changes of 1 here and -1 beyond, a conductance of 2 and a resistance of 0.25, the heat is
    // 16. The face then has 1 + 16 * 0.25 = 5 more than this cell, and 10 - 1 - 4 = 5 from beyond.
    const double heat = conductance * (difference + changeBeyond - change);
    return {heat, change + heat * resistance};
}

CellFlows::Passage CellFlows::findPassage(size_t cell, const Link& link) const {
    // findFlow() is linear in the difference and in both slopes. So one call with the values alone
    // and one for each axis and side give factors that hold for all slopes, until the values, the
    // conductivities or the scheme change.
    Passage passage{findFlow(cell, link, {findDifference(cell, link), {}, {}}), {}, {}, {}, {}};
    for (size_t c = 0; c < 3; ++c) {
        TripletD one;
        one[c] = 1;
        // The unit slope beyond is turned, so that its factors apply to the slope as the next cell
        // keeps it.
        const Flow own = findFlow(cell, link, {0, one, {}}),
                   beyond = findFlow(cell, link, {0, {}, sides.turnFrom(link, one)});
        passage.heatBySlope[c] = float(own.heat);
        passage.changeBySlope[c] = float(own.change);
        passage.heatBySlopeBeyond[c] = float(beyond.heat);
        passage.changeBySlopeBeyond[c] = float(beyond.change);
    }
    return passage;
}

void CellFlows::prepare() {
    if (passages.empty())
        passages = largeList<Passage>(sides.links.size());
    parallelFor(sides.balanced, 1 << 10, [&](size_t begin, size_t end) {
        // A passage has the same place in its list as its link, which is how findRemedy() finds it
        // again.
        for (size_t i = begin; i < end; ++i)
            for (const Link& link : sides.linksOf(i))
                passages[size_t(&link - sides.links.data())] = findPassage(i, link);
    });
    // They were made from the old passages, so findRemedies() has to find them all anew.
    remedies.clear();
}

std::vector<CellFlows::Gain> CellFlows::findGains(size_t count, std::span<const char> areAtRest) const {
    std::vector<Gain> gains(count);
    parallelFor(gains.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            // An empty list means that no mesh is at rest.
            if (!areAtRest.empty() && areAtRest[sides.cells[i].mesh]) {
                gains[i].net = unknown;
                continue;
            }
            // Starting from NaN keeps the net of an unknown cell NaN, whatever is added.
            double net = sides.isKnown(i) ? 0 : double(unknown);
            if (!stored.empty())
                net -= double(stored[i]) * double(sides.cells[i].volume);
            for (const Link& link : sides.linksOf(i)) {
                const Flow flow = findFlow(i, link);
                net += flow.heat;
                // Without signs, as a measure for the net: flows of 5 and -3 with 1 stored give a
                // net of 1, but 8 in all.
                gains[i].all += float(std::abs(flow.heat));
            }
            gains[i].net = float(net);
        }
    });
    return gains;
}

// Outwards and per area, from the current values and slopes. Faces without a joint stay NaN. The
// ends are given in full, as prepare() makes passages only for the links between the cells of a
// balance.
std::vector<float> CellFlows::findDirectFlows() const {
    std::vector<float> flows(sides.opens.size(), unknown);
    parallelFor(flows.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Open& open = sides.opens[i];
            if (open.joint == SideCells::none)
                continue;
            double heat = 0;
            for (const Link& link : sides.linksIntoSolids(i))
                heat -= findFlow(
                            open.cell, link,
                            {findDifference(open.cell, link), TripletD(slopes[open.cell]), TripletD(slopes[link.cell])})
                            .heat;
            flows[i] = float(heat) / open.area.length();
        }
    });
    return flows;
}

// Also outwards and per area, but faces with no links sideways behind them get 0 instead of NaN,
// so the result can be added to others.
std::vector<float> CellFlows::findSpread() const {
    std::vector<float> spread(sides.opens.size());
    parallelFor(sides.sideways.empty() ? 0 : spread.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            double heat = 0;
            for (const auto& [cell, link] : sides.sidewaysBehind(i))
                heat -= findFlow(cell, link,
                                 {findDifference(cell, link), TripletD(slopes[cell]),
                                  sides.turnFrom(link, TripletD(slopes[link.cell]))})
                            .heat;
            spread[i] = float(heat) / sides.opens[i].area.length();
        }
    });
    return spread;
}

// `expected`: where the ways to the next cells don't span the space, as beside an opening.
TripletD CellFlows::fitSlope(size_t cell, const TripletD& expected) const {
    LinearFit fit;
    for (const Link& link : sides.linksOf(cell)) {
        const TripletD way(link.way);
        // Fits only what differs from the expected slope, divided by the distance, so that far
        // cells don't weigh more. Where 5 is expected, a difference of 14 over a way of 2 asks for
        // (14 - 10) / 2 = 2 more.
        fit.add(way / way.length(), (findDifference(cell, link) - expected.dot(way)) / way.length());
    }
    fit.hold(SideCells::flattest);
    TripletD change;
    // One NaN in a component makes the product NaN, so a next cell without a value leaves the
    // expected slope.
    return fit.solve(change, 0) && !std::isnan(change.dot(change)) ? expected + change : expected;
}

void CellFlows::start() {
    const auto findSlopes = [&](size_t first, size_t last, auto findExpected) {
        parallelFor(last - first, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = first + begin; i < first + end; ++i)
                if (sides.isKnown(i) && isConducting[i])
                    slopes[i] = Triplet(fitSlope(i, findExpected(i)));
        });
    };
    // The order matters: the cells at the sides expect the mean slope of those farther inside, so
    // these have to be done before.
    findSlopes(sides.atSides, sides.balanced, [](size_t) { return TripletD(); });
    findSlopes(0, sides.atSides, [&](size_t cell) {
        TripletD sum;
        double count = 0;
        // Other cells at the sides are left out, as their slopes are being written in this same
        // run. Without cells farther inside, the expected slope is zero.
        for (const Link& link : sides.linksOf(cell))
            if (link.cell >= sides.atSides && link.cell < sides.balanced) {
                sum += sides.turnFrom(link, TripletD(slopes[link.cell]));
                ++count;
            }
        return count > 0 ? sum / count : sum;
    });
}

// From the values on the faces of a cell: `findChange` tells how they change through a link, `findOutwards` the slope
// outwards at an open face.
TripletD CellFlows::findSlope(size_t cell, const TripletD& slope, const auto& findChange,
                              const auto& findOutwards) const {
    if (scheme == Scheme::GreenGauss) {
        // Changes may count from the middle of the cell, as the areas around a closed cell add up
        // to zero. In a cube of side 1 with changes of 2 and -2 at its two faces across x, the
        // slope is (2 + 2) / 1 = 4.
        TripletD sum;
        for (const Link& link : sides.linksOf(cell))
            sum += TripletD(link.area) * findChange(link);
        for (const Open& open : sides.opensOf(cell))
            sum += TripletD(open.area) * (findOutwards(open) * TripletD(open.toMiddle).dot(findNormal(open)));
        return sum / double(sides.cells[cell].volume);
    }
    LinearFit fit;
    const auto add = [&](const TripletD& way, double change) {
        fit.add(way / way.length(), (change - way.dot(slope)) / way.length());
    };
    for (const Link& link : sides.linksOf(cell))
        add(TripletD(findWayToFace(link)), findChange(link));
    // The change to an open face depends on the slope passed in, so the result is one step towards
    // a slope that fits itself.
    for (const Open& open : sides.opensOf(cell))
        add(TripletD(open.toMiddle), findChangeTo(open, slope, findOutwards(open)));
    fit.hold(1e-6); // where a slice has no faces
    TripletD change;
    fit.solve(change, 0);
    return slope + change;
}

void CellFlows::findSlopesInside() {
    // Writes to a copy, so that each cell sees the old slopes of the others and the result doesn't
    // depend on how the threads share the work.
    std::vector<Triplet> found = slopes;
    parallelFor(sides.balanced - sides.atSides, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = sides.atSides + begin; i < sides.atSides + end; ++i)
            if (sides.isKnown(i))
                found[i] = Triplet(findSlope(
                    i, TripletD(slopes[i]), [&](const Link& link) { return findFlow(i, link).change; },
                    [](const Open&) { return 0.0; }));
    });
    slopes = std::move(found);
}

// What a cell's own slope must change by, while those around stay, for each change that its faces ask for. A slope that
// is off lets other heat through long and flat faces, and so has them ask for far more than it is off by.
CellFlows::Matrix CellFlows::findRemedy(size_t cell, const std::vector<float>& weights,
                                        const std::vector<float>& intoSolids) const {
    const std::span<const Open> opens = sides.opensOf(cell);
    const size_t first = size_t(opens.data() - sides.opens.data());
    double all = 0;
    // Open faces are of three kinds: above 0 heat goes into solids, scaled by that number; below 0
    // nothing passes; at 0 they share by weight what is left.
    for (size_t i = 0; i < opens.size(); ++i)
        if (intoSolids[first + i] == 0)
            all += double(weights[first + i]);
    std::array<TripletD, 3> asked;
    for (size_t c = 0; c < 3; ++c) {
        TripletD slope;
        slope[c] = 1;
        // Only this cell's slope changes. Yet where a periodic side links a cell to itself, the
        // slope beyond is the same one and changes, too.
        const auto flowThrough = [&](const Link& link) {
            return passages[size_t(&link - sides.links.data())].findPartOf(slope,
                                                                           link.cell == cell ? slope : TripletD());
        };
        const auto flowIntoSolids = [&](size_t i) {
            double heat = 0;
            for (const Link& link : sides.linksIntoSolids(first + i))
                heat -= findFlow(cell, link, {0, slope, {}}).heat;
            return double(intoSolids[first + i]) * heat;
        };
        double left = 0;
        for (const Link& link : sides.linksOf(cell))
            left += flowThrough(link).heat;
        for (size_t i = 0; i < opens.size(); ++i)
            if (intoSolids[first + i] > 0)
                left -= flowIntoSolids(i);
        // What the other faces bring must leave here. If 6 are left and the weights are 1 and 2,
        // the second face gets 4; with an area of 2 and a conductivity of 4 that is a slope of
        // -0.5.
        const auto outwardsAt = [&](const Open& open) {
            const size_t i = size_t(&open - opens.data());
            const double known = intoSolids[first + i];
            const double heat = known > 0 ? flowIntoSolids(i) : known < 0 ? 0 : left * double(weights[first + i]) / all;
            return -heat / (double(open.area.length()) * findAcross(open).conductivity);
        };
        // If a unit slope has the faces answer with -3, they ask for a change of 4 per unit that
        // it is off. The inverse, 1/4, then turns an asked change of 8 into 2.
        asked[c] = slope - findSlope(
                               cell, slope, [&](const Link& link) { return flowThrough(link).change; }, outwardsAt);
    }
    Eigen::Matrix3d matrix;
    for (long row = 0; row < 3; ++row)
        for (long c = 0; c < 3; ++c)
            matrix(row, c) = asked[size_t(c)][size_t(row)];
    // Without finite numbers, as where all weights are zero, the asked change is taken as it is.
    Matrix remedy{Triplet(1, 0, 0), Triplet(0, 1, 0), Triplet(0, 0, 1)};
    if (!matrix.allFinite())
        return remedy;
    Eigen::CompleteOrthogonalDecomposition<Eigen::Matrix3d> parts;
    parts.setThreshold(1e-9); // where a slice has no faces they ask for nothing
    // Directions in which the faces ask for nothing get a remedy of zero, where a plain inverse
    // would not exist.
    const Eigen::Matrix3d inverse = parts.compute(matrix).pseudoInverse();
    for (long row = 0; row < 3; ++row)
        remedy[size_t(row)] = Triplet(float(inverse(row, 0)), float(inverse(row, 1)), float(inverse(row, 2)));
    return remedy;
}

// Most stay as they were found first: another sharing changes nothing where all that leaves a cell takes one face.
void CellFlows::findRemedies(const std::vector<float>& weights, const std::vector<float>& intoSolids) {
    // Has to be known before the list grows. It also keeps stays() from reading `remediedFor`
    // before it is filled.
    const bool areNew = remedies.empty();
    remedies.resize(sides.balanced);
    const auto stays = [&](size_t cell) {
        const std::span<const Open> opens = sides.opensOf(cell);
        if (areNew || opens.size() > 1)
            return false;
        const size_t first = size_t(opens.data() - sides.opens.data());
        // A single open face takes all that is left, whatever its weight. So just a change in what
        // goes into solids makes its remedy old.
        return opens.empty() || intoSolids[first] == remediedFor[first];
    };
    parallelFor(remedies.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (sides.isKnown(i) && !stays(i))
                remedies[i] = findRemedy(i, weights, intoSolids);
    });
    // Only after the loop, which still compares with the numbers of the last call.
    remediedFor = intoSolids;
}

// By what the slopes in the cells change to fit the values on their faces, or around: at an inner edge those at its
// nodes tell little of them.
void CellFlows::findChanges(const std::vector<float>& outwards, std::span<const char> areAtRest,
                            std::vector<Triplet>& changes) const {
    // Only tells the changes and leaves the slopes to the caller. `areAtRest` needs an entry for
    // each mesh here.
    changes.resize(sides.balanced);
    parallelFor(sides.balanced, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            // The list is reused between calls, so cells that are skipped below would otherwise
            // keep an old change.
            changes[i] = {};
            if (!sides.isKnown(i) || areAtRest[sides.cells[i].mesh] || (sides.cells[i].isBent && !isConducting[i]))
                continue;
            const TripletD slope(slopes[i]);
            const TripletD change =
                findSlope(
                    i, slope, [&](const Link& link) { return findFlow(i, link).change; },
                    [&](const Open& open) { return double(outwards[size_t(&open - sides.opens.data())]); }) -
                slope;
            // A face without a known slope makes the change NaN; the cell then stays as it is, and
            // the NaN doesn't spread to those around.
            if (!std::isnan(change.dot(change)))
                for (size_t c = 0; c < 3; ++c)
                    changes[i][c] = float(TripletD(remedies[i][c]).dot(change));
        }
    });
}

} // namespace yol
