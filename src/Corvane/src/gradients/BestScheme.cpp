#include "Corvane/src/gradients/BestScheme.h"

#include "Corvane/src/gradients/MadeHeat.h"
#include "yol/DataHandling/WeightedSum.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

namespace yol {

static constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
static constexpr double settled = 0.05; // the slopes, if another sharing changes them by less
static constexpr double exact = 3e-4;   // what is made in cells differs by less, beside all that flows

static bool isAnyMade(const std::vector<float>& made) {
    return std::ranges::count(made, 0) < std::ssize(made);
}

// By domain, the part that the last digits of the temperatures make of the heat that flows between the cells inside.
static std::vector<double> findRoundings(const HeatInCells& inside) {
    constexpr double exactness = std::numeric_limits<float>::epsilon() / 4; // the mean error of a difference
    const SideCells& sides = inside.sides;
    std::vector<double> all(sides.domains.size()), rounded = all;
    for (size_t i = sides.atSides; i < sides.balanced; ++i)
        for (const SideCells::Link& link : sides.linksOf(i)) {
            const float across = link.area.dot(link.area) / link.way.dot(link.area),
                        change = inside.values[link.cell] - inside.values[i];
            if (const auto conductance = double(inside.conductivities[i] * across);
                conductance > 0 && !std::isnan(change)) {
                all[sides.cells[i].mesh] += conductance * std::abs(double(change));
                rounded[sides.cells[i].mesh] += conductance * exactness * std::abs(double(inside.values[i]));
            }
        }
    for (size_t m = 0; m < all.size(); ++m)
        rounded[m] = rounded[m] > 0 ? rounded[m] / std::max(all[m], rounded[m]) : 0;
    return rounded;
}

BestScheme::BestScheme(const BalancedSlopes& balances, const HeatInCells& inside)
    : balances_(balances), sides_(balances.getSides()), settling_(sides_, inside.conductivities),
      sizes_(sides_.domains.size()), roundings_(findRoundings(inside)) {
    for (size_t i = 0; i < sides_.balanced; ++i)
        ++sizes_[sides_.cells[i].mesh];
}

BestScheme::Told BestScheme::find(HeatInCells inside) const {
    constexpr double byFar = 3, much = 0.1; // unevenness; the latter by rounding
    Told best{balances_.find(inside, balances_.findGains(inside))};
    startBest(inside, best);
    inside.start();
    const std::vector<Triplet> start = inside.slopes;
    const std::vector<float> intoSolids = JointCoats(inside).assumeNone();
    using Scheme = CellFlows::Scheme;
    for (const Scheme scheme : findSchemes(inside)) {
        inside.scheme = scheme;
        inside.prepare();
        const auto settleBy = [&](bool mayJointsMakeHeat) {
            inside.slopes = start;
            return tryOut(inside, {intoSolids, mayJointsMakeHeat}, best.unevenness);
        };
        // Slopes that haven't settled yet leave balances off as if joints made heat. Where that is taken for true, they
        // may settle so that heat comes in through one free face and leaves through the next.
        Trial trial = settleBy(false);
        if (trial.isJointHeated)
            if (Trial other = settleBy(true); !other.isJointHeated || other.astray <= trial.astray)
                trial = std::move(other);
        if (scheme == Scheme::Straight) // few solvers do so: where it's right, it is by far
            for (double& unevenness : trial.unevenness)
                unevenness = std::min(unevenness * byFar, 1.);
        takeBetter(trial, best);
        if (std::ranges::all_of(best.unevenness, [](double unevenness) { return unevenness < exact; }))
            break;
    }
    for (size_t m = 0; m < roundings_.size(); ++m)
        if (roundings_[m] > much) // it tells nothing that could contradict
            best.unevenness[m] = best.leftOver[m] = 0;
    return best;
}

// Those that may be right. Far from all sides most schemes find the slopes from the values alone: there it is seen at
// once which of them leaves least uneven, and whether it must be the right one.
std::vector<CellFlows::Scheme> BestScheme::findSchemes(HeatInCells inside) const {
    using Scheme = CellFlows::Scheme;
    constexpr double byFar = 0.1;
    const std::vector<uint32_t> far = findFarInside(inside);
    if (far.empty())
        return {Scheme::ThroughMiddles, Scheme::FittedSlopes, Scheme::GreenGauss, Scheme::Straight};
    const std::vector<Triplet> start = inside.slopes;
    std::vector<std::pair<double, Scheme>> found;
    for (const Scheme scheme : {Scheme::FittedSlopes, Scheme::GreenGauss, Scheme::Straight}) {
        inside.scheme = scheme;
        inside.slopes = start;
        inside.prepare();
        inside.findSlopesInside();
        found.emplace_back(findUnevennessOf(far, inside.findGains(sides_.balanced)), scheme);
    }
    std::ranges::sort(found);
    const Scheme likely = found[0].second;
    if (found[0].first < byFar * found[1].first)
        return {likely};
    return {Scheme::ThroughMiddles, likely};
}

// Cells of solids that have no open faces, nor have those around them.
std::vector<uint32_t> BestScheme::findFarInside(const HeatInCells& inside) const {
    std::vector<uint32_t> far;
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (inside.isConducting[i] && sides_.isKnown(i) &&
            std::ranges::all_of(sides_.linksOf(i), [&](const SideCells::Link& link) {
                return link.cell >= sides_.atSides && link.cell < sides_.balanced;
            }))
            far.push_back(uint32_t(i));
    return far;
}

// What they make besides the mean of their solid, beside all that flows there.
double BestScheme::findUnevennessOf(const std::vector<uint32_t>& cells, const std::vector<Gain>& gains) const {
    std::vector<double> nets(sides_.domains.size()), volumes = nets;
    for (const uint32_t i : cells) {
        nets[sides_.cells[i].mesh] += double(gains[i].net);
        volumes[sides_.cells[i].mesh] += double(sides_.cells[i].volume);
    }
    double off = 0, all = 0;
    for (const uint32_t i : cells) {
        const auto& [mesh, volume] = std::pair(sides_.cells[i].mesh, double(sides_.cells[i].volume));
        off += std::abs(double(gains[i].net) - nets[mesh] / volumes[mesh] * volume);
        all += double(gains[i].all);
    }
    return all > 0 ? off / all : 0;
}

// What `told` tells beside slopes that no scheme has changed. Where none settles, or none is right though those at the
// nodes balance, these are left.
void BestScheme::startBest(const HeatInCells& inside, Told& best) const {
    constexpr double considerable = 0.01; // unevenness
    best.unevenness = findUnevenness(inside.findGains(sides_.balanced));
    const std::vector<char> areBalanced = findBalancedAtNodes();
    best.leftOver.assign(sides_.domains.size(), 0);
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (balances_.getFields()[m].conductivityIn)
            best.unevenness[m] = areBalanced[m] ? considerable : 1;
        else if (best.unevenness[m] == 0) // in fluids, and without cells inside, the first scheme that settles is taken
            best.unevenness[m] = 1;
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        if (inside.isConducting[sides_.opens[i].cell])
            best.slopes[i] = unknown;
}

// Without such nodes the same cells tell the slopes on both sides of a solid, so that as much always seems to come in
// as flows out.
std::vector<char> BestScheme::findWithNodesInside() const {
    std::vector<size_t> atSides(sides_.domains.size());
    for (size_t i = 0; i < sides_.corners.size(); ++i)
        if (i == 0 || sides_.corners[i].place() != sides_.corners[i - 1].place())
            ++atSides[sides_.corners[i].mesh];
    std::vector<char> areSuch(sides_.domains.size());
    for (size_t m = 0; m < areSuch.size(); ++m)
        if (const DomainGeometry* mesh = sides_.domains[m].mesh)
            areSuch[m] = atSides[m] < mesh->getVertices().size();
    return areSuch;
}

// Whether the slopes at the nodes tell what flows out of each domain: it has no inner edges, and as much comes in. This
// is so in smooth fields that no solver has balanced.
std::vector<char> BestScheme::findBalancedAtNodes() const {
    constexpr double small = 0.01;
    const std::vector<float>& flows = balances_.getExpected();
    std::vector<Gain> sums(sides_.domains.size());
    std::vector<char> areBalanced = findWithNodesInside();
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

void BestScheme::takeBetter(const Trial& trial, Told& best) const {
    constexpr double clearly = 0.999; // where schemes tell the same, the first one stays
    const auto findUnevennessAt = [&](const Told& one, const Open& open) { // the same on both sides of a joint
        double sum = one.unevenness[sides_.cells[open.cell].mesh];
        if (open.joint != SideCells::none && open.facing != SideCells::none)
            sum += one.unevenness[sides_.cells[sides_.opens[open.facing].cell].mesh];
        return sum;
    };
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        if (trial.unevenness[sides_.cells[sides_.opens[i].cell].mesh] < 1 &&
            findUnevennessAt(trial, sides_.opens[i]) < clearly * findUnevennessAt(best, sides_.opens[i]))
            best.slopes[i] = trial.slopes[i];
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        if (trial.unevenness[m] < clearly * best.unevenness[m]) {
            best.unevenness[m] = trial.unevenness[m];
            best.leftOver[m] = trial.leftOver[m];
        }
}

// Where the slopes don't settle, what they still change by makes them as uneven.
BestScheme::Trial BestScheme::tryOut(HeatInCells& inside, Sharing sharing, const std::vector<double>& best) const {
    constexpr double roughly = 1e-4;
    const Trial none{
        {{.slopes = std::vector<float>(sides_.opens.size(), unknown)}, std::vector<double>(sides_.domains.size(), 1)},
        std::numeric_limits<double>::max()};
    inside.made.assign(sides_.domains.size(), 0); // as nearly all solids
    const bool isCompared = std::ranges::max(best) < 1;
    if (isCompared) { // slopes that have settled roughly tell how uneven a scheme is long before they are exact
        const std::vector<Triplet> start = inside.slopes;
        Sharing rough = sharing;
        if (settle(inside, rough, best, roughly).empty())
            return none;
        const std::vector<Gain> gains = inside.findGains(sides_.balanced);
        inside.made = MadeHeat(sides_).findEven(gains);
        if (!canWin(inside.made, findUnevenness(gains), best))
            return none;
        sharing.wasAnyHeated = rough.wasAnyHeated;
        if (isAnyMade(inside.made))
            sharing = std::move(rough);
        else
            inside.slopes = start;
    }
    const bool isMadeKnown = isAnyMade(inside.made);
    std::vector<double> changes = settle(inside, sharing, best);
    if (!changes.empty() && !isMadeKnown) {
        inside.made = MadeHeat(sides_).findEven(inside.findGains(sides_.balanced));
        if (isAnyMade(inside.made))
            changes = settle(inside, sharing, best);
    }
    if (changes.empty())
        return none;
    const std::vector<Gain> gains = inside.findGains(sides_.balanced);
    Trial trial{{balances_.find(inside, gains, &sharing), findUnevenness(gains)}};
    findLeftOver(inside, gains, trial);
    if (!sharing.mayJointsMakeHeat)
        trial.isJointHeated = !sides_.areMatched.empty() &&
                              JointCoats(inside).judge(inside.findDirectFlows(), trial.balanced).isAnyHeated;
    for (size_t i = 0; i < sides_.opens.size() && sharing.wasAnyHeated; ++i) // else nothing would change without it
        trial.isJointHeated |= sides_.opens[i].joint != SideCells::none && sides_.areMatched[sides_.opens[i].joint] &&
                               sharing.intoSolids[i] == 0;
    for (size_t m = 0; m < changes.size(); ++m)
        if (changes[m] >= settled)
            trial.unevenness[m] =
                balances_.getFields()[m].conductivityIn ? std::min(trial.unevenness[m] + changes[m], 1.) : 1;
    return trial;
}

// Only where as much is made everywhere may the unevenness still come down.
bool BestScheme::canWin(const std::vector<float>& made, const std::vector<double>& unevenness,
                        const std::vector<double>& best) const {
    constexpr double close = 1.5;
    for (size_t m = 0; m < best.size(); ++m) {
        const bool isMadeEvenly = made[m] != 0 && !std::isnan(made[m]);
        if (best[m] > exact && (isMadeEvenly || unevenness[m] < close * best[m]))
            return true;
    }
    return false;
}

std::vector<double> BestScheme::findUnevenness(const std::vector<Gain>& gains) const {
    return MadeHeat(sides_).findUnevenness(gains, MadeHeat(sides_).findInside(gains));
}

// Returns what the cells gain so far.
std::vector<BestScheme::Gain> BestScheme::renew(Sharing& sharing, const HeatInCells& inside) const {
    std::vector<Gain> gains = inside.findGains(sides_.balanced);
    const BalancedSlopes::Told told = balances_.find(inside, gains, &sharing);
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        sharing.flows[i] = -told.slopes[i] * inside.acrossOpens[i];
    weigh(sharing);
    if (!sides_.areMatched.empty()) {
        JointCoats::Judgement coats =
            JointCoats(inside).judge(inside.findDirectFlows(), told.balanced, sharing.mayJointsMakeHeat);
        sharing.intoSolids = std::move(coats.parts);
        sharing.wasAnyHeated |= coats.isAnyHeated;
    }
    return gains;
}

// The weights are the heats that flow through the side around each face. Where hardly any does they are alike, however
// large the faces are: what little a flat cell has wrong would be far too much for its narrow ones.
void BestScheme::weigh(Sharing& sharing) const {
    constexpr double least = 0.01; // beside the mean heat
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
}

// Whether a scheme may be right anywhere. Where it isn't, another sharing doesn't mend it. All solids of a file were
// solved alike: one that is far off in most cells isn't right in a thin solid, which tells little of schemes. Solids
// that make heat don't count for that: they are off until it is known how much. Nor do those through which hardly any
// flows, as a casing that none has reached yet: all that these tell is how their temperatures are rounded.
bool BestScheme::mayHelp(const std::vector<Gain>& gains, const std::vector<double>& best) const {
    constexpr double most = 0.3, times = 10; // that a right one may still come down by
    const std::vector<double> unevenness = findUnevenness(gains);
    std::vector<float> made;       // which takes long to find
    size_t hopeful = 0, wrong = 0; // cells
    for (size_t m = 0; m < best.size(); ++m)
        if (best[m] > exact && unevenness[m] < std::min(most, times * best[m]))
            hopeful += sizes_[m];
        else if (unevenness[m] > times * std::max({best[m], exact, roundings_[m]})) {
            if (made.empty())
                made = MadeHeat(sides_).findEven(gains);
            wrong += made[m] == 0 ? sizes_[m] : 0;
        }
    return hopeful > wrong;
}

// How large the changes in each domain are beside the slopes.
std::vector<double> BestScheme::compare(const std::vector<Triplet>& changes, const std::vector<Triplet>& slopes) const {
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
std::vector<double> BestScheme::settle(HeatInCells& inside, Sharing& sharing, const std::vector<double>& best,
                                       double exactness) const {
    constexpr int rounds = 8;
    constexpr double negligible = 0.01; // changes by another sharing
    constexpr double lasting = 0.9;     // the part of small ones that others would leave, too
    // No scheme is better than one that leaves nothing uneven, as in fluids the first one that settles.
    std::vector<char> areAtRest(best.size());
    std::ranges::transform(best, areAtRest.begin(), [](double unevenness) { return unevenness == 0; });
    areAtRest = settling_.findAllOf(areAtRest);
    std::vector<double> changes;
    std::vector<Triplet> asked;
    const auto step = [&](const std::vector<char>& atRest, std::vector<Triplet>& ofSlopes) {
        const std::vector<Gain> gains = balances_.findGains(inside, atRest);
        inside.findChanges(balances_.find(inside, gains, &sharing, atRest).slopes, atRest, ofSlopes);
    };
    double before = std::numeric_limits<double>::max();
    for (int round = 0; round < rounds; ++round) {
        if (round > 0 && !mayHelp(renew(sharing, inside), best))
            return {};
        inside.findRemedies(sharing.weights, sharing.intoSolids);
        step(areAtRest, asked);
        changes = compare(asked, inside.slopes);
        const double largest = std::ranges::max(changes);
        const bool isStuck =
            (round > 2 && largest >= before) || (round > 1 && largest < settled && largest > lasting * before);
        if (isStuck || (round > 0 && largest < negligible))
            break;
        before = largest;
        settling_.settle(inside.slopes, asked, step, exactness, areAtRest);
    }
    return changes;
}

// What heat the cells of each domain gain or lose, beside what passes its walls: where the slopes are right, hardly
// any. What one gains and the next one lacks does no harm. Through flat cells flows far more than passes the walls.
void BestScheme::findLeftOver(const HeatInCells& inside, const std::vector<Gain>& gains, Trial& trial) const {
    std::vector<double> left(sides_.domains.size()), passing(sides_.domains.size());
    std::vector<float> ofCells(sides_.balanced);
    std::vector<float> made = MadeHeat(sides_).findInside(gains);
    MadeHeat(sides_).goOnToSides(gains, made);
    for (size_t i = 0; i < sides_.balanced; ++i) {
        const SideCells::Cell& cell = sides_.cells[i];
        const float even = inside.made[cell.mesh], own = std::isnan(even) ? made[i] : even;
        double heat = double(gains[i].net) + double(own) * double(cell.volume);
        for (const Open& open : sides_.opensOf(i)) {
            const size_t number = size_t(&open - sides_.opens.data());
            const double in = double(trial.slopes[number] * inside.acrossOpens[number]) * double(open.area.length());
            heat += in;
            passing[cell.mesh] += std::abs(in) / 2;
            trial.astray += open.joint == SideCells::none && !std::isnan(in) ? std::abs(in) : 0;
        }
        ofCells[i] = float(heat) / cell.volume;
    }
    const std::vector<float> lasting = MadeHeat(sides_).smooth(std::move(ofCells));
    for (size_t i = 0; i < sides_.balanced; ++i)
        if (!std::isnan(lasting[i]))
            left[sides_.cells[i].mesh] += double(std::abs(lasting[i]) * sides_.cells[i].volume);
    trial.astray += std::accumulate(left.begin(), left.end(), 0.);
    for (size_t m = 0; m < left.size(); ++m)
        left[m] = passing[m] > 0 ? left[m] / passing[m] : 0;
    trial.leftOver = std::move(left);
}

} // namespace yol
