#include "Corvane/src/gradients/CellBalances.h"

#include "Corvane/src/gradients/CoupledSettling.h"
#include "Corvane/src/gradients/HeatDoubts.h"
#include "Corvane/src/gradients/HeatOfJoints.h"
#include "Corvane/src/gradients/MadeHeat.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/ThinLayers.h"
#include "Corvane/src/gradients/ThinParts.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <ranges>
#include <utility>

namespace yol {

static constexpr float unknown = std::numeric_limits<float>::quiet_NaN();

// Unknown ones count as the same, too.
static bool areSame(const std::vector<float>& some, const std::vector<float>& others) {
    return std::ranges::equal(some, others,
                              [](float a, float b) { return a == b || (std::isnan(a) && std::isnan(b)); });
}

CellBalances::Inside CellBalances::readInside(const std::vector<Field>& fields) const {
    const size_t count = sides_.cells.size() - 1;
    std::vector<NumberedElements> elements(sides_.domains.size());
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (sides_.domains[m].mesh)
            elements[m] = NumberedElements(*sides_.domains[m].mesh);
    Inside inside{{sides_, std::vector<float>(count), std::vector<float>(count), std::vector<Triplet>(count),
                   std::vector<char>(count)}};
    std::vector<Triplet> ratios(count);
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const SideCells::Cell& cell = sides_.cells[i];
            const Field& field = fields[cell.mesh];
            const Shape element = elements[cell.mesh][cell.element];
            const float value = field.valueIn(element);
            const Triplet alongAxes = field.conductivityIn ? field.conductivityIn(element) : Triplet(1, 1, 1);
            const float conductivity = std::max({alongAxes[0], alongAxes[1], alongAxes[2]});
            inside.values[i] = isDefined(value) ? value : unknown;
            inside.isConducting[i] = sides_.domains[cell.mesh].isSolid && field.conductivityIn;
            const bool isKnown = isDefined(conductivity) && std::min({alongAxes[0], alongAxes[1], alongAxes[2]}) > 0;
            inside.conductivities[i] = isKnown ? conductivity : unknown;
            ratios[i] = isKnown ? alongAxes / conductivity : Triplet(1, 1, 1);
            WeightedSumD slope;
            for (const int node : nodesOf(element))
                if (const Triplet& atNode = (*field.slopes)[size_t(node)]; !atNode.isUndefined())
                    slope += {TripletD(atNode), 1};
            if (slope.weight > 0)
                inside.slopes[i] = Triplet(slope.mean());
        }
    });
    if (std::ranges::any_of(ratios, [](const Triplet& ratio) { return std::min({ratio[0], ratio[1], ratio[2]}) < 1; }))
        inside.ratios = std::move(ratios);
    findAcrossOpens(inside);
    inside.byTimesteps = StoredInCells::find(fields, inside);
    inside.stored = inside.byTimesteps.findCounting(sides_);
    return inside;
}

void CellBalances::findAcrossOpens(Inside& inside) const {
    inside.acrossOpens.clear();
    for (const Open& open : sides_.opens)
        inside.acrossOpens.push_back(float(inside.findAcross(open).conductivity));
}

DirectedSolids CellBalances::learnDirections(const std::vector<Field>& fields, Inside& inside) const {
    DirectedSolids directed = DirectedSolids::find(inside);
    if (directed.isNone())
        return directed;
    directed.turnAlong(inside);
    findAcrossOpens(inside);
    directed.fitToOthers(findSlopes(fields, inside, findExpected(fields, inside)).balanced.flows, inside);
    findAcrossOpens(inside);
    return directed;
}

std::vector<float> CellBalances::findFlowsIntoSolids(const std::vector<float>& direct,
                                                     const std::vector<float>& balanced,
                                                     const std::vector<float>& parts) const {
    std::vector<float> flows = direct;
    for (size_t i = 0; i < flows.size(); ++i)
        if (parts[i] < 0)
            flows[i] = JointCoats::findFlow(direct[i], balanced[sides_.opens[i].beyond], parts[i]);
        else
            flows[i] = parts[i] > 0 ? parts[i] * flows[i] : unknown;
    return flows;
}

// What the slopes at the nodes tell.
std::vector<float> CellBalances::findExpected(const std::vector<Field>& fields, const Inside& inside) const {
    std::vector<WeightedSumD> slopes(sides_.opens.size());
    for (const SideCells::Corner& corner : sides_.corners)
        if (const Triplet& slope = (*fields[corner.mesh].slopes)[corner.node];
            corner.open < sides_.opens.size() && !slope.isUndefined())
            slopes[corner.open] += {TripletD(slope), 1};
    std::vector<float> flows(sides_.opens.size());
    for (size_t i = 0; i < flows.size(); ++i)
        if (slopes[i].weight > 0) {
            const HeatThroughFace across = inside.findAcross(sides_.opens[i]);
            flows[i] = -float(across.conductivity * TripletD(slopes[i].mean()).dot(across.way));
        }
    return flows;
}

std::vector<char> CellBalances::findWalled() const {
    std::vector<double> all(sides_.domains.size()), walled(sides_.domains.size());
    for (const Open& open : sides_.opens) {
        const uint32_t m = sides_.cells[open.cell].mesh;
        const bool isWall = std::ranges::find(sides_.domains[m].walls, open.faceSet) != sides_.domains[m].walls.end();
        all[m] += double(open.area.length());
        walled[m] += isWall || open.facing != SideCells::none ? double(open.area.length()) : 0;
    }
    std::vector<char> areWalled;
    for (size_t m = 0; m < all.size(); ++m)
        areWalled.push_back(2 * walled[m] > all[m]);
    return areWalled;
}

// Whether a field of which no conductivity is known is that of heat that flows through the cells, more or less, or that
// all of them make alike. A solid of two cells has none inside that tell it: there the slopes at the nodes stay if they
// pass on most of the same heat. `flows`: what these tell.
std::vector<char> CellBalances::findBalanced(const std::vector<Gain>& gains, const std::vector<float>& flows) const {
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
        for (const Open& open : sides_.opensOf(i))
            out += double(flows[size_t(&open - sides_.opens.data())]) * double(open.area.length());
        atSides[cell.mesh].off += std::abs(double(gains[i].net) - out);
        atSides[cell.mesh].all += std::max(std::abs(double(gains[i].net)), std::abs(out));
    }
    std::vector<char> areBalanced;
    const std::vector<char> areWalled = findWalled();
    for (size_t m = 0; m < inside.size(); ++m) {
        const bool isEven = inside[m].offEven < even * inside[m].all;
        const bool isOffAtNodes = atSides[m].off > large * atSides[m].all;
        areBalanced.push_back(inside[m].off < muchMade * inside[m].all ||
                              (areWalled[m] && (inside[m].all > 0 ? isEven : isOffAtNodes)));
    }
    return areBalanced;
}

// Where about as much is made in each cell of a solid, it's the same in all: small differences are those of the mesh.
// Where the conductivity isn't known, they may come from it, unless far more is made.
void CellBalances::takeEven(const std::vector<Field>& fields, const std::vector<Gain>& gains,
                            const std::vector<float>& known, std::vector<float>& made) const {
    std::vector<float> usual = known;
    if (known.empty()) {
        usual = MadeHeat(sides_).findUsual(made);
        const std::vector<double> different = MadeHeat(sides_).findDifference(gains, made, usual),
                                  all = MadeHeat(sides_).findDifference(gains, made, std::vector<float>(usual.size()));
        for (size_t m = 0; m < usual.size(); ++m)
            if (different[m] >= even || (!fields[m].conductivityIn && all[m] < muchMade))
                usual[m] = unknown;
    }
    for (size_t i = 0; i < sides_.atSides; ++i)
        if (const uint32_t m = sides_.cells[i].mesh;
            !std::isnan(usual[m]) && (fields[m].conductivityIn || known.empty()))
            made[i] = usual[m];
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

// What `told` tells beside slopes that no scheme has changed. Where none settles, or none is right though those at the
// nodes balance, these are left.
void CellBalances::startBest(const std::vector<Field>& fields, const Inside& inside, const std::vector<float>& expected,
                             Told& best) const {
    constexpr double considerable = 0.01; // unevenness
    best.unevenness = findUnevenness(inside);
    const std::vector<char> areBalanced = findBalancedAtNodes(expected);
    best.leftOver.assign(sides_.domains.size(), 0);
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (fields[m].conductivityIn)
            best.unevenness[m] = areBalanced[m] ? considerable : 1;
        else if (best.unevenness[m] == 0) // in fluids, and without cells inside, the first scheme that settles is taken
            best.unevenness[m] = 1;
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        if (inside.isConducting[sides_.opens[i].cell])
            best.slopes[i] = unknown;
}

void CellBalances::takeBetter(const Told& told, Told& best) const {
    const auto findUnevennessAt = [&](const Told& one, const Open& open) { // the same on both sides of a joint
        double sum = one.unevenness[sides_.cells[open.cell].mesh];
        if (open.joint != SideCells::none && open.facing != SideCells::none)
            sum += one.unevenness[sides_.cells[sides_.opens[open.facing].cell].mesh];
        return sum;
    };
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        if (told.unevenness[sides_.cells[sides_.opens[i].cell].mesh] < 1 &&
            findUnevennessAt(told, sides_.opens[i]) < findUnevennessAt(best, sides_.opens[i]))
            best.slopes[i] = told.slopes[i];
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (told.unevenness[m] < best.unevenness[m]) {
            best.unevenness[m] = told.unevenness[m];
            best.leftOver[m] = told.leftOver[m];
        }
}

// The heat through faces that cells don't look at squarely depends on the slopes in these, and they on it. Solvers
// differ in how: the right scheme is that with which the balances inside come out even.
CellBalances::Told CellBalances::findBestSlopes(const std::vector<Field>& fields, Inside inside,
                                                const std::vector<float>& expected) const {
    constexpr double byFar = 3; // unevenness
    Told best = findSlopes(fields, inside, expected);
    if (!sides_.isAslant)
        return best;
    startBest(fields, inside, expected, best);
    inside.start();
    const std::vector<Triplet> start = inside.slopes;
    const std::vector<float> intoSolids = JointCoats(inside).assumeNone();
    constexpr std::array schemes = {Scheme::ThroughMiddles, Scheme::FittedSlopes, Scheme::GreenGauss, Scheme::Straight};
    for (const Scheme scheme : schemes) {
        inside.scheme = scheme;
        inside.prepare();
        const auto settleBy = [&](bool mayJointsMakeHeat) {
            inside.slopes = start;
            return findSlopesBy(fields, inside, expected, {intoSolids, mayJointsMakeHeat}, best.unevenness);
        };
        Told told = settleBy(true);
        // Slopes that haven't settled yet leave balances off as if joints made heat. Where that is taken for true, they
        // may settle so that heat comes in through one free face and leaves through the next.
        if (told.isJointHeated)
            if (Told other = settleBy(false); other.astray < told.astray)
                told = std::move(other);
        if (scheme == Scheme::Straight) // few solvers do so: where it's right, it is by far
            for (double& unevenness : told.unevenness)
                unevenness = std::min(unevenness * byFar, 1.);
        takeBetter(told, best);
        if (std::ranges::all_of(best.unevenness, [](double unevenness) { return unevenness < exact; }))
            break;
    }
    return best;
}

// Where the slopes don't settle, what they still change by makes them as uneven. `best`: the unevenness by other
// schemes.
CellBalances::Told CellBalances::findSlopesBy(const std::vector<Field>& fields, Inside& inside,
                                              const std::vector<float>& expected, Sharing sharing,
                                              const std::vector<double>& best) const {
    inside.made.assign(sides_.domains.size(), 0); // as nearly all solids
    constexpr double settled = 0.05;
    const auto findMade = [&] {
        inside.made = MadeHeat(sides_).findEven(inside.findGains(sides_.balanced));
        return std::ranges::count(inside.made, 0) < std::ssize(inside.made);
    };
    std::vector<double> changes;
    const std::vector<Triplet> start = inside.slopes;
    Sharing roughly = sharing;
    if (canWin(fields, inside, expected, roughly, best)) {
        const bool isMadeKnown = std::ranges::max(best) < 1 && findMade(); // before the slopes are exact
        sharing.wasAnyHeated = roughly.wasAnyHeated;
        if (isMadeKnown)
            sharing = std::move(roughly);
        else
            inside.slopes = start;
        changes = settle(fields, inside, expected, sharing, best);
        if (!changes.empty() && !isMadeKnown && findMade())
            changes = settle(fields, inside, expected, sharing, best);
    }
    if (changes.empty())
        return {.slopes = std::vector<float>(sides_.opens.size(), unknown),
                .unevenness = std::vector<double>(sides_.domains.size(), 1),
                .astray = std::numeric_limits<double>::max()};
    Told told = findSlopes(fields, inside, expected, &sharing);
    told.unevenness = findUnevenness(inside);
    findLeftOver(inside, told);
    for (size_t i = 0; i < sides_.opens.size() && sharing.wasAnyHeated; ++i) // else nothing would change without it
        told.isJointHeated |= sides_.opens[i].joint != SideCells::none && sides_.areMatched[sides_.opens[i].joint] &&
                              sharing.intoSolids[i] == 0;
    for (size_t m = 0; m < changes.size(); ++m)
        if (changes[m] >= settled)
            told.unevenness[m] = fields[m].conductivityIn ? std::min(told.unevenness[m] + changes[m], 1.) : 1;
    return told;
}

// Slopes that have settled roughly tell how uneven a scheme leaves what is made, long before they are exact. Only where
// as much is made everywhere may it still come down.
bool CellBalances::canWin(const std::vector<Field>& fields, Inside& inside, const std::vector<float>& expected,
                          Sharing& sharing, const std::vector<double>& best) const {
    constexpr double roughly = 1e-4, close = 1.5;
    if (std::ranges::max(best) >= 1)
        return true;
    if (settle(fields, inside, expected, sharing, best, roughly).empty())
        return false;
    const std::vector<float> made = MadeHeat(sides_).findEven(inside.findGains(sides_.balanced));
    const std::vector<double> unevenness = findUnevenness(inside);
    for (size_t m = 0; m < best.size(); ++m) {
        const bool isMadeEvenly = made[m] != 0 && !std::isnan(made[m]);
        if (best[m] > exact && (isMadeEvenly || unevenness[m] < close * best[m]))
            return true;
    }
    return false;
}

std::vector<double> CellBalances::findUnevenness(const Inside& inside) const {
    const std::vector<Gain> gains = inside.findGains(sides_.balanced);
    return MadeHeat(sides_).findUnevenness(gains, MadeHeat(sides_).findInside(gains));
}

// The weights are the heats that flow through the side around each face. Where hardly any does they are alike, however
// large the faces are: what little a flat cell has wrong would be far too much for its narrow ones.
// Returns the unevenness so far.
std::vector<double> CellBalances::renew(Sharing& sharing, const std::vector<Field>& fields, const Inside& inside,
                                        const std::vector<float>& expected) const {
    constexpr double least = 0.01; // beside the mean heat
    const Told told = findSlopes(fields, inside, expected, &sharing);
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        sharing.flows[i] = -told.slopes[i] * inside.acrossOpens[i];
    std::vector<WeightedSumD> heats(sides_.domains.size());
    for (size_t i = 0; i < sides_.opens.size(); ++i) {
        const Open& open = sides_.opens[i];
        const std::span<const uint32_t> besides = sides_.besidesOf(open);
        double around = besides.empty() ? double(sharing.flows[i]) : 0;
        for (const uint32_t beside : besides)
            around += double(sharing.flows[beside]) / double(besides.size());
        const double heat = std::abs(around) * double(open.area.length());
        sharing.weights[i] = std::isnan(heat) ? 0 : float(heat);
        heats[sides_.cells[open.cell].mesh] += {TripletD(double(sharing.weights[i])), 1};
    }
    for (size_t i = 0; i < sides_.opens.size(); ++i) {
        const double mean = heats[sides_.cells[sides_.opens[i].cell].mesh].mean()[0];
        sharing.weights[i] = mean > 0 ? sharing.weights[i] + float(least * mean) : 1;
    }
    if (!sides_.areMatched.empty()) {
        JointCoats::Judgement coats =
            JointCoats(inside).judge(inside.findDirectFlows(), told.balanced, sharing.mayJointsMakeHeat);
        sharing.intoSolids = std::move(coats.parts);
        sharing.wasAnyHeated |= coats.isAnyHeated;
    }
    return findUnevenness(inside);
}

// Whether a scheme may be right anywhere. Where it isn't, another sharing doesn't mend it.
bool CellBalances::mayHelp(const std::vector<double>& unevenness, const std::vector<double>& best) {
    constexpr double most = 0.3, times = 10; // that a right one may still come down by
    for (size_t m = 0; m < best.size(); ++m)
        if (best[m] > exact && unevenness[m] < std::min(most, times * best[m]))
            return true;
    return false;
}

// How large the changes in each domain are beside the slopes.
std::vector<double> CellBalances::compare(const std::vector<Triplet>& changes,
                                          const std::vector<Triplet>& slopes) const {
    std::vector<double> parts(sides_.domains.size()), sizes(sides_.domains.size());
    for (size_t i = 0; i < sides_.balanced; ++i) {
        const uint32_t m = sides_.cells[i].mesh;
        const TripletD slope(slopes[i]), change(changes[i]);
        parts[m] += change.dot(change);
        sizes[m] += slope.dot(slope);
    }
    for (size_t m = 0; m < parts.size(); ++m)
        parts[m] = parts[m] > 0 ? std::sqrt(parts[m] / sizes[m]) : 0;
    return parts;
}

// Finds the slopes in the cells that belong to what flows through their faces. Returns what another sharing would still
// change them by in each domain, beside them; nothing if the scheme helps in none. `exactness`: what each step may
// still change: flat cells pass much heat for little change of their slopes.
std::vector<double> CellBalances::settle(const std::vector<Field>& fields, Inside& inside,
                                         const std::vector<float>& expected, Sharing& sharing,
                                         const std::vector<double>& best, double exactness) const {
    constexpr int rounds = 8;
    constexpr double negligible = 0.01; // changes by another sharing
    const CoupledSettling settling(sides_, inside.conductivities);
    std::vector<double> changes;
    std::vector<Triplet> asked;
    const auto step = [&](const std::vector<char>& areAtRest, std::vector<Triplet>& ofSlopes) {
        inside.findChanges(findSlopes(fields, inside, expected, &sharing, areAtRest).slopes, areAtRest, ofSlopes);
    };
    double before = std::numeric_limits<double>::max();
    for (int round = 0; round < rounds; ++round) {
        if (round > 0 && !mayHelp(renew(sharing, fields, inside, expected), best))
            return {};
        inside.findRemedies(sharing.weights, sharing.intoSolids);
        step(std::vector<char>(sides_.domains.size()), asked);
        changes = compare(asked, inside.slopes);
        const double largest = std::ranges::max(changes);
        if (round > 0 && (largest < negligible || (round > 2 && largest >= before)))
            break;
        before = largest;
        settling.settle(inside.slopes, asked, step, exactness);
    }
    return changes;
}

// What heat the cells of each domain gain or lose, beside what passes its walls: where the slopes are right, hardly
// any. What one gains and the next one lacks does no harm. Through flat cells flows far more than passes the walls.
void CellBalances::findLeftOver(const Inside& inside, Told& told) const {
    std::vector<double> left(sides_.domains.size()), passing(sides_.domains.size());
    std::vector<float> ofCells(sides_.balanced);
    const std::vector<Gain> gains = inside.findGains(sides_.balanced);
    std::vector<float> made = MadeHeat(sides_).findInside(gains);
    MadeHeat(sides_).goOnToSides(gains, made);
    for (size_t i = 0; i < sides_.balanced; ++i) {
        const SideCells::Cell& cell = sides_.cells[i];
        const float even = inside.made[cell.mesh], own = std::isnan(even) ? made[i] : even;
        double heat = double(gains[i].net) + double(own) * double(cell.volume);
        for (const Open& open : sides_.opensOf(i)) {
            const size_t number = size_t(&open - sides_.opens.data());
            const double in = double(told.slopes[number] * inside.acrossOpens[number]) * double(open.area.length());
            heat += in;
            passing[cell.mesh] += std::abs(in) / 2;
            told.astray += open.joint == SideCells::none && !std::isnan(in) ? std::abs(in) : 0;
        }
        ofCells[i] = float(heat) / cell.volume;
    }
    const std::vector<float> lasting = MadeHeat(sides_).smooth(std::move(ofCells));
    for (size_t i = 0; i < sides_.balanced; ++i)
        if (!std::isnan(lasting[i]))
            left[sides_.cells[i].mesh] += double(std::abs(lasting[i]) * sides_.cells[i].volume);
    told.astray += std::accumulate(left.begin(), left.end(), 0.);
    for (size_t m = 0; m < left.size(); ++m)
        left[m] = passing[m] > 0 ? left[m] / passing[m] : 0;
    told.leftOver = std::move(left);
}

// A solid of one or two cells between its sides doesn't tell what heat it makes, but what passes into others does.
void CellBalances::learnFromJoints(const std::vector<float>& intoSolids, const std::vector<Gain>& gains,
                                   std::vector<float>& made) const {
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
        if (isAny)
            (sides_.opensOf(i).size() == 1 ? made : inEdges)[i] = (out - gains[i].net) / sides_.cells[i].volume;
    }
    MadeHeat(sides_).takeEvenInEdges(inEdges, made);
    MadeHeat(sides_).goOnToSides({}, made);
}

// Whether a thin solid passes on what flows in another one, which isn't known before that of further joints.
bool CellBalances::isPassedThrough(const std::vector<float>& parts, const std::vector<float>& made) const {
    for (size_t i = 0; i < parts.size(); ++i)
        if (parts[i] < 0 && std::isnan(made[sides_.opens[sides_.opens[i].beyond].cell]))
            return true;
    return false;
}

// Then nothing depends on what the cells farther inside gain.
bool CellBalances::isAllMadeKnown(const std::vector<Field>& fields, const Inside& inside) {
    return !inside.made.empty() && std::ranges::none_of(inside.made, [](float made) { return std::isnan(made); }) &&
           std::ranges::all_of(fields, [](const Field& field) { return field.conductivityIn != nullptr; });
}

// By volume, in the cells at sides, and in those inside unless it is known.
std::vector<float> CellBalances::findMade(const std::vector<Field>& fields, const Inside& inside,
                                          const std::vector<Gain>& gains) const {
    const bool isKnown = isAllMadeKnown(fields, inside);
    std::vector<float> made = isKnown ? std::vector<float>(sides_.atSides) : MadeHeat(sides_).findInside(gains);
    takeEven(fields, gains, inside.made, made);
    if (!isKnown)
        MadeHeat(sides_).goOnToSides(gains, made);
    return made;
}

// Whether the balance of a cell at a side tells what leaves it.
std::vector<char> CellBalances::findTold(const Inside& inside, const std::vector<Gain>& gains,
                                         const std::vector<float>& expected) const {
    const bool isAnyToJudge = std::ranges::any_of(
        sides_.domains, [](const Domain& domain) { return domain.isSolid && !domain.hasConductivity; });
    const std::vector<char> areBalanced = isAnyToJudge ? findBalanced(gains, expected) : std::vector<char>();
    std::vector<char> areTold(inside.isConducting.begin(), inside.isConducting.begin() + long(sides_.atSides));
    parallelFor(areTold.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (areTold[i])
                continue;
            const SideCells::Cell& cell = sides_.cells[i];
            const bool isBesideEdge = sides_.opensOf(i)[0].isBesideEdge, isSolid = sides_.domains[cell.mesh].isSolid;
            areTold[i] = !cell.isBent && (isBesideEdge || (isSolid && !cell.isTetrahedron && areBalanced[cell.mesh]));
        }
    });
    return areTold;
}

// What leaves the cells at sides, by their balances.
std::vector<float> CellBalances::findOut(const std::vector<Gain>& gains, const std::vector<float>& made) const {
    std::vector<float> out(sides_.atSides);
    parallelFor(out.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            out[i] = gains[i].net + (std::isnan(made[i]) ? 0 : made[i] * sides_.cells[i].volume);
    });
    return out;
}

CellBalances::Told CellBalances::findSlopes(const std::vector<Field>& fields, const Inside& inside,
                                            const std::vector<float>& expected, const Sharing* held,
                                            std::span<const char> areAtRest) const {
    const std::vector<Gain> gains =
        inside.findGains(isAllMadeKnown(fields, inside) ? sides_.atSides : sides_.balanced, areAtRest);
    const std::vector<char> areTold = findTold(inside, gains, expected);
    std::vector<float> made = findMade(fields, inside, gains);
    const auto findToldOut = [&] {
        std::vector<float> out = findOut(gains, made);
        for (size_t i = 0; i < out.size(); ++i)
            out[i] = areTold[i] ? out[i] : unknown;
        return out;
    };
    const auto findFlows = [&](const std::vector<float>& intoSolids) {
        const std::vector<float> out = findToldOut();
        const HeatOfJoints ofJoints(sides_, out, intoSolids);
        return DividedOutflows::find(sides_, {out, gains, intoSolids, expected, ofJoints.getMade()}, held);
    };
    const auto isPassedOn = [](float part) { return part < 0; };
    Told told;
    const std::vector<float> none(sides_.opens.size(), unknown);
    told.balanced.made = made;
    if (areAtRest.empty() || sides_.areMatched.empty() || std::ranges::any_of(held->intoSolids, isPassedOn))
        told.balanced.flows = findFlows(none);
    if (sides_.areMatched.empty())
        told.slopes = told.balanced.flows;
    else {
        const std::vector<float> direct = inside.findDirectFlows();
        JointCoats::Judgement coats =
            held ? JointCoats::Judgement{held->intoSolids} : JointCoats(inside).judge(direct, told.balanced);
        const std::vector<float>& parts = coats.parts;
        told.doubtful = std::move(coats.doubtful);
        std::vector<float> intoSolids = findFlowsIntoSolids(direct, told.balanced.flows, parts);
        constexpr int most = 4; // thin solids above each other
        for (int left = isPassedThrough(parts, told.balanced.made) ? most : 0;; --left) {
            made = told.balanced.made;
            learnFromJoints(intoSolids, gains, made);
            if (left == 0)
                break;
            std::vector<float> next = findFlowsIntoSolids(direct, findFlows(none), parts);
            if (areSame(next, intoSolids))
                break;
            intoSolids = std::move(next);
        }
        HeatOfJoints(sides_, findToldOut(), intoSolids).tellEnds(inside, direct, intoSolids);
        told.slopes = findFlows(intoSolids);
    }
    told.made = std::move(made);
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        told.slopes[i] /= -inside.acrossOpens[i];
    return told;
}

// Solids, most of one or two cells, of which neither cells inside nor joints tell what they make or store. Where heat
// only flows through some of their outer cells they make none.
std::vector<char> CellBalances::findUntold(const std::vector<float>& made, const Inside& inside) const {
    constexpr double considerable = 0.1, hardlyAny = 1e-3;
    std::vector<double> all(sides_.domains.size()), untold = all, balanced = all;
    const std::vector<Gain> gains = inside.findGains(sides_.atSides);
    for (size_t i = 0; i < sides_.atSides; ++i) {
        const SideCells::Cell& cell = sides_.cells[i];
        const double volume = double(cell.volume);
        all[cell.mesh] += volume;
        untold[cell.mesh] += std::isnan(made[i]) ? volume : 0;
        balanced[cell.mesh] += std::abs(double(gains[i].net)) < hardlyAny * double(gains[i].all) ? volume : 0;
    }
    std::vector<char> areUntold;
    for (size_t m = 0; m < all.size(); ++m)
        areUntold.push_back(sides_.domains[m].isSolid && untold[m] > considerable * all[m] &&
                            balanced[m] <= considerable * all[m]);
    return areUntold;
}

std::vector<char> CellBalances::findContradicted(const Inside& inside, std::vector<float> slopes,
                                                 const std::vector<float>& atNodes) const {
    for (size_t i = 0; i < slopes.size(); ++i)
        if (std::isnan(slopes[i]))
            slopes[i] = -atNodes[i] / inside.acrossOpens[i];
    constexpr double considerable = 0.1;
    constexpr float rounding = 2 * std::numeric_limits<float>::epsilon();
    struct Sums {
        double apart = 0, all = 0;
    };
    std::vector<Sums> joints(sides_.domains.size());
    const auto findChange = [&](const Open& open) { // from the middle of its cell to the joint
        return slopes[size_t(&open - sides_.opens.data())] * open.toMiddle.dot(open.area) / open.area.length();
    };
    for (const Open& open : sides_.opens) {
        const uint32_t m = sides_.cells[open.cell].mesh;
        if (open.facing == SideCells::none || sides_.domains[m].hasConductivity)
            continue;
        const Open& beyond = sides_.opens[open.facing];
        const float own = findChange(open), value = inside.values[open.cell],
                    known = inside.values[beyond.cell] + findChange(beyond) - value,
                    apart = std::max(std::abs(known - own) - rounding * std::abs(value), 0.f);
        if (std::isnan(apart))
            continue;
        joints[m].apart += double(apart * open.area.length());
        joints[m].all += double(std::max(std::abs(known), std::abs(own)) * open.area.length());
    }
    std::vector<char> areContradicted;
    for (const Sums& sums : joints)
        areContradicted.push_back(sums.apart > considerable * sums.all);
    return areContradicted;
}

// Solids that may make or store heat without telling it everywhere: some of their cells do so, other solids warm up, or
// they do by the timesteps. `made`: by volume, `flows`: outwards, by area.
std::vector<char> CellBalances::findHeatMakers(const std::vector<Field>& fields, const StoredInCells& byTimesteps,
                                               const std::vector<float>& made, const std::vector<float>& flows,
                                               bool isWarming) const {
    constexpr double considerable = 0.1, usualConductivity = 10;
    struct Sums {
        double known = 0, stored = 0, passing = 0;
    };
    std::vector<Sums> sums(sides_.domains.size());
    for (size_t i = 0; i < sides_.atSides; ++i) {
        const SideCells::Cell& cell = sides_.cells[i];
        auto& [known, stored, passing] = sums[cell.mesh];
        known += std::isnan(made[i]) ? 0 : double(made[i] * cell.volume);
        stored += fields[cell.mesh].stored.heatIn ? double(std::abs(byTimesteps.seeming[i].now) * cell.volume) : 0;
        for (const Open& open : sides_.opensOf(i))
            if (const float flow = flows[size_t(&open - sides_.opens.data())]; !std::isnan(flow))
                passing += double(std::abs(flow) * open.area.length());
    }
    const auto mayMake = [&](const Field& field, const Sums& sum) {
        if (std::abs(sum.known) > considerable * sum.passing)
            return true;
        if (field.stored.isKnown)
            return false;
        const double least = considerable * sum.passing * (field.conductivityIn ? 1 : usualConductivity);
        return isWarming || (field.stored.heatIn ? sum.stored > least : field.stored.mayBe);
    };
    std::vector<char> areMakers;
    for (size_t m = 0; m < sums.size(); ++m)
        areMakers.push_back(mayMake(fields[m], sums[m]));
    return areMakers;
}

CellBalances::Otherwise CellBalances::findOtherwise(const std::vector<Field>& fields, const Inside& inside) const {
    const StoredInCells& stored = inside.byTimesteps;
    if (stored.seeming.empty())
        return {};
    const std::vector<Gain> gains = inside.findGains(sides_.balanced);
    const std::vector<float> out = findOut(gains, findMade(fields, inside, gains));
    const auto findMore = [&](auto findStored) {
        std::vector<Gain> otherwise = gains;
        for (size_t i = 0; i < gains.size(); ++i) {
            const float other = findStored(stored.seeming[i], stored.shares[sides_.cells[i].mesh]);
            otherwise[i].net += (inside.stored[i] - other) * sides_.cells[i].volume;
        }
        std::vector<float> more = findOut(otherwise, findMade(fields, inside, otherwise));
        std::ranges::transform(more, out, more.begin(), std::minus<float>());
        return more;
    };
    using Heat = StoredHeat::Seeming;
    return {findMore([](const Heat& heat, const StoredShare& share) { return share.findByNearest(heat); }),
            findMore([](const Heat& heat, const StoredShare& share) { return share.findOtherwise(heat); })};
}

// By domain; none in those that can't warm up or cool down. `made`: by volume and cell, `flows`: outwards, by area.
// Where as much leaves a solid as enters the next one, both sides of their joint tell it. Heaters make heat, too: only
// other timesteps tell what cools down.
std::vector<std::vector<GuessedHeat>> CellBalances::findGuessedHeats(const std::vector<Field>& fields,
                                                                     const Inside& inside,
                                                                     const std::vector<float>& made,
                                                                     const std::vector<float>& flows) const {
    constexpr float little = 0.05f;
    std::vector<std::vector<GuessedHeat>> guessed(fields.size());
    for (size_t m = 0; m < fields.size(); ++m)
        if (fields[m].stored.mayBe)
            guessed[m].resize(OuterFaces::of(*sides_.domains[m].mesh).size());
    const Otherwise more = findOtherwise(fields, inside);
    for (size_t i = 0; i < flows.size(); ++i) {
        const Open& open = sides_.opens[i];
        const SideCells::Cell& cell = sides_.cells[open.cell];
        if (guessed[cell.mesh].empty() || std::isnan(flows[i]))
            continue;
        const float area = open.area.length(), share = 1 / float(sides_.opensOf(open.cell).size());
        GuessedHeat& heat = guessed[cell.mesh][open.face];
        heat.heat = flows[i] * area;
        if (open.facing != SideCells::none && std::abs(flows[i] + flows[open.facing]) < little * std::abs(flows[i]))
            continue;
        heat.rounding = float(inside.findRounding(i)) * area;
        if (fields[cell.mesh].stored.heatIn) {
            heat.byNearest = more.byNearest[open.cell] * share;
            heat.warming = inside.stored[open.cell] * cell.volume * share;
            heat.stored = std::abs(more.byShare[open.cell] * share);
            heat.hidden = inside.byTimesteps.shares[cell.mesh].findHidden(inside.byTimesteps.seeming[open.cell],
                                                                          made[open.cell]) *
                          cell.volume * share;
        } else
            heat.stored = std::max(-made[open.cell] * cell.volume * share, 0.f);
    }
    return guessed;
}

// The fields with conductivities as the cells have told them.
static std::vector<TemperatureInCells> takeDirections(std::vector<TemperatureInCells> fields,
                                                      const DirectedSolids& directed) {
    for (size_t m = 0; m < fields.size(); ++m)
        if (const Triplet factors = directed.getFactors(m); fields[m].conductivityIn && factors != Triplet(1, 1, 1))
            fields[m].conductivityIn = [read = fields[m].conductivityIn, factors](const Shape& element) {
                const Triplet told = read(element);
                return told.isUndefined() ? told
                                          : Triplet(told[0] * factors[0], told[1] * factors[1], told[2] * factors[2]);
            };
    return fields;
}

// By domain; empty where nothing is corrected. `slopes`: outwards, at the open faces. `ofSingleCells`: what flows
// there.
std::vector<TripletYOLVector>
CellBalances::findOnFaces(const std::vector<Field>& fields, const Inside& inside, const std::vector<float>& slopes,
                          const std::map<ThinLayers::Contact, float>& ofSingleCells) const {
    std::vector<TripletYOLVector> onFaces(sides_.domains.size());
    const auto start = [&](size_t m) {
        if (onFaces[m].empty())
            onFaces[m] = OuterFaces::findMeans(*sides_.domains[m].mesh, *fields[m].slopes);
    };
    for (size_t m = 0; m < onFaces.size(); ++m)
        if (atContacts_.has(m)) {
            start(m);
            atContacts_.writeTo(onFaces[m], m, fields, ofSingleCells);
            atContacts_.correctNodesOfSingleCells(*fields[m].slopes, onFaces[m], m, *sides_.domains[m].mesh);
        }
    for (size_t i = 0; i < sides_.opens.size(); ++i) {
        if (std::isnan(slopes[i]))
            continue;
        const uint32_t m = sides_.cells[sides_.opens[i].cell].mesh;
        start(m);
        Triplet& slope = onFaces[m][sides_.opens[i].face];
        const Triplet normal = sides_.opens[i].area / sides_.opens[i].area.length();
        const Triplet way(inside.findAcross(sides_.opens[i]).way);
        if (!slope.isUndefined())
            slope += normal * (slopes[i] - slope.dot(way));
    }
    for (size_t m = 0; m < onFaces.size(); ++m)
        if (!sides_.opposite[m].empty()) {
            start(m);
            leaveThroughBothSides(
                {*sides_.domains[m].mesh, fields[m].valueIn, fields[m].conductivityIn, sides_.opposite[m]},
                *fields[m].slopes, onFaces[m]);
        }
    return onFaces;
}

std::vector<CellBalances::Slopes> CellBalances::extend(const std::vector<Field>& fields) const {
    Inside inside = readInside(fields);
    const DirectedSolids directed = learnDirections(fields, inside);
    const std::vector<float> expected = findExpected(fields, inside);
    const Told told = findBestSlopes(fields, inside, expected);
    correctNodes(fields, inside.findStraight(told.slopes));

    std::vector<float> flows = told.slopes;
    for (size_t i = 0; i < flows.size(); ++i)
        flows[i] *= -inside.acrossOpens[i];
    const ThinLayers::SingleCells singles = ThinLayers(inside).findSingleCells(flows);
    std::vector<char> mayStore;
    for (const Field& field : fields)
        mayStore.push_back(field.stored.mayBe);
    const std::vector<char> areDoubtful = findHeatDoubts(inside, told.balanced, flows, mayStore);
    std::vector<TripletYOLVector> onFaces =
        findOnFaces(takeDirections(fields, directed), inside, told.slopes, singles.flows);
    const std::vector<char> areUntold = findUntold(told.made, inside),
                            areContradicted = findContradicted(inside, told.slopes, expected);
    const bool isWarming =
        std::ranges::count(areUntold, 1) > 0 && MadeHeat(sides_).isAnyWarming(inside.findGains(sides_.balanced));
    const std::vector<char> areHeatMakers = findHeatMakers(fields, inside.byTimesteps, told.made, flows, isWarming);
    const std::vector<char> areTakenAsUnheated = MadeHeat(sides_).findTakenAsUnheated(told.balanced.made, flows);
    std::vector<std::vector<GuessedHeat>> guessed = findGuessedHeats(fields, inside, told.balanced.made, flows);
    std::vector<Slopes> all(sides_.domains.size());
    for (size_t m = 0; m < all.size(); ++m) {
        all[m].onFaces = std::move(onFaces[m]);
        all[m].areFreeWallsTold = !areTakenAsUnheated[m];
        all[m].isMadeTold = !areUntold[m];
        all[m].guessed = std::move(guessed[m]);
        all[m].learned = directed.getRatios(m);
        all[m].isHeatTold = !areUntold[m] || !(areContradicted[m] || areHeatMakers[m]);
        all[m].areJointsTold = !all[m].isHeatTold || // which means its joints, too
                               !(singles.untold.contains(uint32_t(m)) || told.doubtful.contains(uint32_t(m)));
        all[m].areKnown = !fields[m].conductivityIn || (sides_.isAslant ? told.isBalanced(m) : !areDoubtful[m]);
    }
    return all;
}

void CellBalances::correctNodes(const std::vector<Field>& fields, const std::vector<float>& slopes) const {
    std::vector<size_t> starts;
    for (size_t i = 0; i < sides_.corners.size(); ++i)
        if (i == 0 || sides_.corners[i].place() != sides_.corners[i - 1].place())
            starts.push_back(i);
    starts.push_back(sides_.corners.size());
    const PeriodicNodes& periodic = *sides_.periodic;
    parallelFor(starts.size() - 1, 1 << 10, [&](size_t begin, size_t end) {
        SlopesAcrossSides across;
        const auto add = [&](std::span<const SideCells::Corner> corners, uint32_t turn) {
            for (const SideCells::Corner& corner : corners) {
                const bool isClosed = corner.open >= sides_.opens.size();
                const Triplet& area =
                    isClosed ? sides_.closed[corner.open - sides_.opens.size()] : sides_.opens[corner.open].area;
                if (const float slope = isClosed ? 0 : slopes[corner.open]; !std::isnan(slope))
                    across.add(turn == Turns::none ? area : periodic.getTurns()[turn].value(area), slope);
            }
        };
        for (size_t n = begin; n < end; ++n) {
            across.clear();
            const SideCells::Corner& node = sides_.corners[starts[n]];
            add(std::span(sides_.corners).subspan(starts[n], starts[n + 1] - starts[n]), Turns::none);
            for (const auto& [copy, turn] : periodic.findCopies({node.mesh, node.node}))
                add(std::ranges::equal_range(sides_.corners, std::pair(copy.mesh, copy.vertex), {},
                                             &SideCells::Corner::place),
                    turn);
            across.writeTo((*fields[node.mesh].slopes)[node.node]);
        }
    });
}

} // namespace yol
