/*
 * Finds the slopes of the temperature at open faces from the heat balances of the cells behind
 * them. A cell's net gain and the heat that it makes add up to what must leave it, which
 * DividedOutflows shares among its open faces. This is done first without the solids beyond; then
 * the flows through joints help to tell what cells make, and at last flows become slopes. Unknown
 * numbers are NaN throughout. Cells at sides come first in the numbering, then the other balanced
 * ones, and gains must reach as far as findGains decides for the same domains at rest.
 */
#include "Corvane/src/gradients/BalancedSlopes.h"

#include "Corvane/src/gradients/HeatOfJoints.h"
#include "Corvane/src/gradients/MadeHeat.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
constexpr double even = 0.005;    // what is made in cells differs by less, beside all that flows
constexpr double muchMade = 0.03; // beside all that flows

// Unknown ones count as the same, too.
bool areSame(const std::vector<float>& some, const std::vector<float>& others) {
    return std::ranges::equal(some, others,
                              [](float a, float b) { return a == b || (std::isnan(a) && std::isnan(b)); });
}

// Calls visit(number) for each cell, or open face.
void forAll(size_t count, auto visit) {
    // This runs in parallel, so visit may write only to what belongs to its own number.
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            visit(i);
    });
}

bool isPassedOn(float part) {
    return part < 0;
}

// Averages the slopes at the corners of each open face, without undefined ones, and turns the mean
// into heat by area. Heat runs against the slope: 10 along the way across and a conductivity of 2
// give -20. A face without any defined slope keeps 0, not unknown.
std::vector<float> findExpected(const std::vector<TemperatureInCells>& fields, const CellFlows& inside) {
    const SideCells& sides = inside.sides;
    std::vector<WeightedSumD> slopes(sides.opens.size());
    for (const SideCells::Corner& corner : sides.corners)
        if (const Triplet& slope = (*fields[corner.mesh].slopes)[corner.node];
            corner.open < sides.opens.size() && !slope.isUndefined())
            slopes[corner.open] += {TripletD(slope), 1};
    std::vector<float> flows(sides.opens.size());
    for (size_t i = 0; i < flows.size(); ++i)
        if (slopes[i].weight > 0) {
            const HeatThroughFace across = inside.findAcross(sides.opens[i]);
            flows[i] = -float(across.conductivity * TripletD(slopes[i].mean()).dot(across.way));
        }
    return flows;
}

} // namespace

// The fields and the sides are kept by reference, so they must outlive this object.
BalancedSlopes::BalancedSlopes(const std::vector<Field>& fields, const CellFlows& inside)
    : sides_(inside.sides), fields_(fields), expected_(findExpected(fields, inside)) {}

BalancedSlopes::Told BalancedSlopes::find(const HeatInCells& inside, const std::vector<Gain>& gains, const Held* held,
                                          std::span<const char> areAtRest) const {
    const std::vector<char> areTold = findTold(inside, gains, areAtRest);
    std::vector<float> made = findMade(inside, gains, areAtRest);
    // Takes made by reference, so each call uses what has been learned up to then. Cells whose
    // balance doesn't tell are masked here, since findOut gives a number for them, too.
    const auto findToldOut = [&] {
        std::vector<float> out = findOut(gains, made);
        forAll(out.size(), [&](size_t i) { out[i] = areTold[i] ? out[i] : unknown; });
        return out;
    };
    const auto findFlows = [&](const std::vector<float>& out, const std::vector<float>& intoSolids,
                               const HeatOfJoints& ofJoints) {
        return DividedOutflows::find(sides_, {out, gains, intoSolids, expected_, ofJoints.getMade()}, held);
    };
    const std::vector<float> none(sides_.opens.size(), unknown);
    const auto findByCells = [&] {
        const std::vector<float> out = findToldOut();
        return findFlows(out, none, HeatOfJoints(sides_, out, none));
    };
    Told told;
    told.balanced.made = made;
    // Only while domains are at rest and no part is passed on can these flows be left out, as
    // nothing below reads them then. This dereferences held, so where joints are matched,
    // areAtRest may be given only together with held.
    if (areAtRest.empty() || sides_.areMatched.empty() || std::ranges::any_of(held->intoSolids, isPassedOn))
        told.balanced.flows = findByCells();
    if (sides_.areMatched.empty())
        told.slopes = told.balanced.flows;
    else {
        const std::vector<float> direct = inside.findDirectFlows();
        JointCoats::Judgement coats =
            held ? JointCoats::Judgement{held->intoSolids} : JointCoats(inside).judge(direct, told.balanced);
        const std::vector<float>& parts = coats.parts;
        told.doubtful = std::move(coats.doubtful);
        std::vector<float> intoSolids = findFlowsIntoSolids(inside, direct, told.balanced.flows, parts);
        constexpr int most = 4; // thin solids above each other
        // Flows into solids and the heat made there depend on each other, so they are found in
        // turns until nothing changes, or for four updates. Each round starts from what the
        // balances alone tell, lest heat learned from older flows stay. The loop ends after
        // learnFromJoints, so made fits the final intoSolids.
        for (int left = isPassedThrough(parts, told.balanced.made) ? most : 0;; --left) {
            made = told.balanced.made;
            learnFromJoints(intoSolids, gains, made);
            if (left == 0)
                break;
            std::vector<float> next = findFlowsIntoSolids(inside, direct, findByCells(), parts);
            if (areSame(next, intoSolids))
                break;
            intoSolids = std::move(next);
        }
        const std::vector<float> out = findToldOut();
        const HeatOfJoints ofJoints(sides_, out, intoSolids);
        told.slopes = ofJoints.tellEnds(inside, direct, intoSolids)
                          ? findFlows(out, intoSolids, HeatOfJoints(sides_, out, intoSolids))
                          : findFlows(out, intoSolids, ofJoints);
    }
    told.made = std::move(made);
    // Heat leaves where the temperature falls outwards: a flow of 20 over an acrossOpens of 2
    // gives a slope of -10.
    forAll(told.slopes.size(), [&](size_t i) { told.slopes[i] /= -inside.acrossOpens[i]; });
    return told;
}

// Then nothing depends on what the cells farther inside gain.
bool BalancedSlopes::isAllMadeKnown(const HeatInCells& inside, std::span<const char> areAtRest) const {
    if (inside.made.empty())
        return false;
    for (size_t m = 0; m < fields_.size(); ++m)
        if (sides_.domains[m].mesh && (areAtRest.empty() || !areAtRest[m]) &&
            (std::isnan(inside.made[m]) || !fields_[m].conductivityIn))
            return false;
    return true;
}

std::vector<BalancedSlopes::Gain> BalancedSlopes::findGains(const HeatInCells& inside,
                                                            std::span<const char> areAtRest) const {
    return inside.findGains(isAllMadeKnown(inside, areAtRest) ? sides_.atSides : sides_.balanced, areAtRest);
}

std::vector<float> BalancedSlopes::findMade(const HeatInCells& inside, const std::vector<Gain>& gains,
                                            std::span<const char> areAtRest) const {
    const bool isKnown = isAllMadeKnown(inside, areAtRest);
    // Where all is known, this starts from zeros for the cells at sides alone, and takeEven writes
    // the known values over them. Otherwise takeEven has to settle the even domains before
    // goOnToSides carries the rest on to the sides.
    std::vector<float> made = isKnown ? std::vector<float>(sides_.atSides) : MadeHeat(sides_).findInside(gains);
    takeEven(gains, inside.made, made);
    if (!isKnown)
        MadeHeat(sides_).goOnToSides(gains, made);
    return made;
}

// Where about as much is made in each cell of a solid, it's the same in all: small differences are those of the mesh.
// Where the conductivity isn't known, they may come from it, unless far more is made.
void BalancedSlopes::takeEven(const std::vector<Gain>& gains, const std::vector<float>& known,
                              std::vector<float>& made) const {
    std::vector<float> usual = known;
    if (known.empty()) {
        usual = MadeHeat(sides_).findUsual(made);
        // The second difference is from zero, so it tells how much is made at all. An unevenness
        // of 0.004 is below the limit, but without conductivityIn that isn't enough: if all that
        // is made comes to 0.02, the cells keep what they have.
        const std::vector<double> different = MadeHeat(sides_).findDifference(gains, made, usual),
                                  all = MadeHeat(sides_).findDifference(gains, made, std::vector<float>(usual.size()));
        for (size_t m = 0; m < usual.size(); ++m)
            if (different[m] >= even || (!fields_[m].conductivityIn && all[m] < muchMade))
                usual[m] = unknown;
    } else
        for (size_t m = 0; m < usual.size(); ++m)
            if (!fields_[m].conductivityIn)
                usual[m] = unknown;
    forAll(sides_.atSides, [&](size_t i) {
        if (const float ofDomain = usual[sides_.cells[i].mesh]; !std::isnan(ofDomain))
            made[i] = ofDomain;
    });
}

// Adds what a cell makes to its net gain: 3, and 2 by volume in a volume of 0.5, give 4. Unknown
// heat counts as none, so that the net gain still comes through.
std::vector<float> BalancedSlopes::findOut(const std::vector<Gain>& gains, const std::vector<float>& made) const {
    std::vector<float> out(sides_.atSides);
    forAll(out.size(),
           [&](size_t i) { out[i] = gains[i].net + (std::isnan(made[i]) ? 0 : made[i] * sides_.cells[i].volume); });
    return out;
}

// Where a layer of single cells, such as a pad, ends at another solid. Heat passes its opposite sides, too, and how
// much isn't known here, so that the balance tells nothing of its end.
bool BalancedSlopes::isEndOfLayer(size_t cell) const {
    const SideCells::Domain& domain = sides_.domains[sides_.cells[cell].mesh];
    return sides_.cells[cell].isSlice && domain.isSolid && !domain.isSlice &&
           std::ranges::none_of(sides_.opensOf(cell), [](const Open& open) { return open.joint == SideCells::none; });
}

// Whether the balance of a cell at a side tells what leaves it.
std::vector<char> BalancedSlopes::findTold(const HeatInCells& inside, const std::vector<Gain>& gains,
                                           std::span<const char> areAtRest) const {
    // The judgement of findBalanced also reads the gains of cells inside, so it runs only when a
    // solid without conductivity needs it.
    bool isAnyToJudge = false;
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        isAnyToJudge |=
            sides_.domains[m].isSolid && !sides_.domains[m].hasConductivity && (areAtRest.empty() || !areAtRest[m]);
    const std::vector<char> areBalanced = isAnyToJudge ? findBalanced(gains) : std::vector<char>(sides_.domains.size());
    std::vector<char> areTold(inside.isConducting.begin(), inside.isConducting.begin() + long(sides_.atSides));
    forAll(areTold.size(), [&](size_t i) {
        const SideCells::Cell& cell = sides_.cells[i];
        const bool isBesideEdge = sides_.opensOf(i)[0].isBesideEdge, isSolid = sides_.domains[cell.mesh].isSolid;
        // A cell that isn't conducting may still tell if it isn't bent: beside an edge, or in a
        // balanced solid unless it is a tetrahedron. The end of a layer is checked last, as it
        // overrules every reason before.
        areTold[i] |= !cell.isBent && (isBesideEdge || (isSolid && !cell.isTetrahedron && areBalanced[cell.mesh]));
        areTold[i] &= !isEndOfLayer(i);
    });
    return areTold;
}

// Whether a field of which no conductivity is known is that of heat that flows through the cells, more or less, or that
// all of them make alike. A solid of two cells has none inside that tell it: there the slopes at the nodes stay if they
// pass on most of the same heat.
std::vector<char> BalancedSlopes::findBalanced(const std::vector<Gain>& gains) const {
    constexpr double large = 0.2; // beside all that flows
    struct Sums {
        double off = 0, offEven = 0, all = 0; // without and with heat that is made everywhere
    };
    std::vector<Sums> inside(sides_.domains.size()), atSides = inside;
    const std::vector<float> usual = MadeHeat(sides_).findUsual(MadeHeat(sides_).findInside(gains));
    for (size_t i = 0; i < sides_.balanced; ++i) {
        if (!sides_.isKnown(i))
            continue;
        const SideCells::Cell& cell = sides_.cells[i];
        if (i >= sides_.atSides) {
            const float made = std::isnan(usual[cell.mesh]) ? 0 : usual[cell.mesh] * cell.volume;
            inside[cell.mesh].off += double(std::abs(gains[i].net));
            inside[cell.mesh].offEven += double(std::abs(gains[i].net + made));
            inside[cell.mesh].all += double(gains[i].all);
            continue;
        }
        double out = 0;
        // The address of a face gives its index in opens, so the loop must go by reference: a copy
        // would lie elsewhere.
        for (const Open& open : sides_.opensOf(i))
            out += double(expected_[size_t(&open - sides_.opens.data())]) * double(open.area.length());
        atSides[cell.mesh].off += std::abs(double(gains[i].net) - out);
        atSides[cell.mesh].all += std::max(std::abs(double(gains[i].net)), std::abs(out));
    }
    std::vector<char> areBalanced;
    const std::vector<char> areWalled = findWalled();
    for (size_t m = 0; m < inside.size(); ++m) {
        const bool isEven = inside[m].offEven < even * inside[m].all;
        const bool isOffAtNodes = atSides[m].off > large * atSides[m].all;
        // A small net gain inside is enough, such as 2 of 100. With 10 of 100, most of the sides
        // must be walls, and the usual heat must bring the rest below 0.5. Without cells inside,
        // the first test fails at 0 < 0; then a walled solid passes if its balances differ from
        // the slopes at the nodes by more than a fifth.
        areBalanced.push_back(inside[m].off < muchMade * inside[m].all ||
                              (areWalled[m] && (inside[m].all > 0 ? isEven : isOffAtNodes)));
    }
    return areBalanced;
}

std::vector<char> BalancedSlopes::findWalled() const {
    std::vector<double> all(sides_.domains.size()), walled(sides_.domains.size());
    for (const Open& open : sides_.opens) {
        const uint32_t m = sides_.cells[open.cell].mesh;
        const bool isWall = std::ranges::find(sides_.domains[m].walls, open.faceSet) != sides_.domains[m].walls.end();
        all[m] += double(open.area.length());
        walled[m] += isWall || open.facing != SideCells::none ? double(open.area.length()) : 0;
    }
    std::vector<char> areWalled;
    // Goes by area and needs more than half: 6 of 10 is enough, 5 of 10 isn't. A domain without
    // open faces isn't walled.
    for (size_t m = 0; m < all.size(); ++m)
        areWalled.push_back(2 * walled[m] > all[m]);
    return areWalled;
}

std::vector<float> BalancedSlopes::findFlowsIntoSolids(const CellFlows& inside, const std::vector<float>& direct,
                                                       const std::vector<float>& balanced,
                                                       const std::vector<float>& parts) const {
    std::vector<float> flows = direct;
    const std::vector<float> spread =
        std::ranges::any_of(parts, isPassedOn) ? inside.findSpread() : std::vector<float>();
    // A part above 0 scales the direct flow: 0.5 of 8 is 4. A part of 0, or an unknown one, gives
    // unknown. Only negative parts read balanced and spread, so both may be empty without them.
    forAll(flows.size(), [&](size_t i) {
        if (isPassedOn(parts[i]))
            flows[i] = JointCoats::findFlow(direct[i], balanced[sides_.opens[i].beyond] - spread[i], parts[i]);
        else
            flows[i] = parts[i] > 0 ? parts[i] * flows[i] : unknown;
    });
    return flows;
}

// Whether a thin solid passes on what flows in another one, which isn't known before that of further joints.
bool BalancedSlopes::isPassedThrough(const std::vector<float>& parts, const std::vector<float>& made) const {
    // The heat is looked up in the cell on the other side of the joint, whose balance a negative
    // part relies on.
    for (size_t i = 0; i < parts.size(); ++i)
        if (parts[i] < 0 && std::isnan(made[sides_.opens[sides_.opens[i].beyond].cell]))
            return true;
    return false;
}

// A solid of one or two cells between its sides doesn't tell what heat it makes, but what passes into others does.
void BalancedSlopes::learnFromJoints(const std::vector<float>& intoSolids, const std::vector<Gain>& gains,
                                     std::vector<float>& made) const {
    if (std::none_of(made.begin(), made.begin() + long(sides_.atSides), [](float one) { return std::isnan(one); }))
        return;
    std::vector<float> inEdges(sides_.atSides, unknown);
    for (size_t i = 0; i < sides_.atSides; ++i) {
        if (!std::isnan(made[i]) || !sides_.isKnown(i))
            continue;
        float out = 0;
        bool isAny = false;
        for (const Open& open : sides_.opensOf(i))
            if (open.joint != SideCells::none) {
                out += intoSolids[size_t(&open - sides_.opens.data())] * open.area.length();
                isAny = true;
            }
        // Solves the balance in findOut for the heat: 4 out, a net gain of 3 and a volume of 0.5
        // give 2. An unknown flow leaves it unknown. Since out holds joints alone, heat may also
        // leave a cell with several open faces elsewhere; its value goes to takeEvenInEdges
        // instead of being taken as it is.
        if (isAny)
            (sides_.opensOf(i).size() == 1 ? made : inEdges)[i] = (out - gains[i].net) / sides_.cells[i].volume;
    }
    MadeHeat(sides_).takeEvenInEdges(inEdges, made);
    MadeHeat(sides_).goOnToSides({}, made);
}

} // namespace yol
