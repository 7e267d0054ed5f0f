/*
 * Turns the heat balances of cells into slopes on the outer faces and at the nodes, and judges by
 * domain how much these tell. In extend() the temperatures are read into cells, directions of
 * conduction are learned, and the balances are solved; then the nodes are corrected, and after
 * them the faces, which start from the nodes. The slopes at the nodes change in place, through the
 * pointers in the fields, while those on faces are returned. The judgements come last, from the
 * same balances and the flows that follow from them. findMade() stands apart: it reads the cells
 * anew and sums what solids seem to make.
 */
#include "Corvane/src/gradients/CellBalances.h"

#include "Corvane/src/gradients/BestScheme.h"
#include "Corvane/src/gradients/DirectedSolids.h"
#include "Corvane/src/gradients/GuessedHeatOfSolids.h"
#include "Corvane/src/gradients/HeatDoubts.h"
#include "Corvane/src/gradients/MadeHeat.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/ThinLayers.h"
#include "Corvane/src/gradients/ThinParts.h"
#include "Corvane/src/gradients/UntoldHeat.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>
#include <utility>

namespace yol {

// The fields with conductivities as the cells have told them.
static std::vector<TemperatureInCells> takeDirections(std::vector<TemperatureInCells> fields,
                                                      const DirectedSolids& directed) {
    // The list is a copy, so the caller's readers stay as they are. Each new reader keeps the old
    // one by value, as one that referred to the field would call itself. With factors (1, 1, 5) a
    // told (2, 2, 2) becomes (2, 2, 10).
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
CellBalances::findOnFaces(const std::vector<Field>& fields, const HeatInCells& inside, const std::vector<float>& slopes,
                          const std::map<ThinLayers::Contact, float>& ofSingleCells) const {
    std::vector<TripletYOLVector> onFaces(sides_.domains.size());
    // Takes the means from the nodes only once per domain: a second time would undo what an
    // earlier step has corrected.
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
        // Changes only the part along the normal. With the normal and the way of the heat both (1,
        // 0, 0), a mean of (3, 4, 0) and a balance that asks for 5, it adds 2 and gives (5, 4, 0).
        if (!slope.isUndefined())
            slope += normal * (slopes[i] - slope.dot(way));
    }
    // Comes last, so that it gets the faces as contacts and balances have corrected them.
    for (size_t m = 0; m < onFaces.size(); ++m)
        if (!sides_.singles[m].empty()) {
            start(m);
            balanceSingleCells({*sides_.domains[m].mesh, fields[m], sides_.singles[m]}, *fields[m].slopes, onFaces[m]);
        }
    return onFaces;
}

// In solids that conduct better in some directions than the one conductivity in the file tells.
static DirectedSolids learnDirections(const std::vector<TemperatureInCells>& fields, HeatInCells& inside) {
    DirectedSolids directed = DirectedSolids::find(inside);
    if (directed.isNone())
        return directed;
    // What the open faces conduct depends on the directions, so it is found again after each
    // change to them: here before the balances use it, and once more after the fit, for the
    // caller.
    directed.turnAlong(inside);
    inside.findAcrossOpens();
    const BalancedSlopes balances(fields, inside);
    directed.fitToOthers(balances.find(inside, balances.findGains(inside)).balanced.flows, inside);
    inside.findAcrossOpens();
    return directed;
}

// Uses the conductivities as the fields tell them, without the directions that extend() learns.
CellBalances::Made CellBalances::findMade(const std::vector<Field>& fields) const {
    const std::vector<CellFlows::Gain> gains = HeatInCells::read(sides_, fields).findGains(sides_.balanced);
    const MadeHeat heat(sides_);
    const std::vector<float> made = heat.findInside(gains), usual = heat.findUsual(made);
    // Against zeros the difference is all that is made; against the usual amounts it is only what
    // departs from them.
    const std::vector<double> all = heat.findDifference(gains, made, std::vector<float>(usual.size())),
                              uneven = heat.findDifference(gains, made, usual);
    Made found;
    for (size_t m = 0; m < all.size(); ++m)
        if (sides_.domains[m].isSolid) {
            found.all += all[m];
            found.uneven += uneven[m];
        }
    return found;
}

std::vector<CellBalances::Slopes> CellBalances::extend(const std::vector<Field>& fields) const {
    HeatInCells inside = HeatInCells::read(sides_, fields);
    const DirectedSolids directed = learnDirections(fields, inside);
    const BalancedSlopes balances(fields, inside);
    // Only where sides run aslant is a scheme chosen among several. Otherwise one balance with the
    // scheme already set is enough.
    const BestScheme::Told told = sides_.isAslant ? BestScheme(balances, inside).find(inside)
                                                  : BestScheme::Told{balances.find(inside, balances.findGains(inside))};
    // Balances give slopes along the way that heat takes, while the nodes need them along the
    // normals. This has to come before findOnFaces(), which takes its means from the nodes.
    correctNodes(fields, inside.findStraight(told.slopes));

    // Heat per area, positive outwards: a slope of -50 at a conductivity of 20 gives 1000. Faces
    // without a balance stay NaN.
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
    const UntoldHeat untold(fields, inside, told.made, flows);
    const std::vector<char> areUntold = untold.findUntold(),
                            areContradicted = untold.findContradicted(told.slopes, balances.getExpected()),
                            areHeatMakers = untold.findMakers(std::ranges::count(areUntold, 1) > 0),
                            areTakenAsUnheated = MadeHeat(sides_).findTakenAsUnheated(told.balanced.made, flows);
    std::vector<std::vector<GuessedHeat>> guessed = findGuessedHeats(balances, inside, told.balanced.made, flows);
    const std::vector<CellFlows::Gain> gains = inside.findGains(sides_.atSides);
    std::vector<Slopes> all(sides_.domains.size());
    for (size_t m = 0; m < all.size(); ++m) {
        all[m].onFaces = std::move(onFaces[m]);
        all[m].areFreeWallsTold = !areTakenAsUnheated[m];
        all[m].isMadeTold = !areUntold[m];
        all[m].guessed = std::move(guessed[m]);
        if (sides_.domains[m].isSolid && fields[m].conductivityIn)
            all[m].gained = findGained(uint32_t(m), inside, gains);
        all[m].learned = directed.getRatios(m);
        // What a thin domain makes can be untold and its heat still count as told, as long as
        // nothing contradicts it and it isn't taken for a heat maker.
        all[m].isHeatTold = !areUntold[m] || !(areContradicted[m] || areHeatMakers[m]);
        all[m].areJointsTold = !all[m].isHeatTold || // which means its joints, too
                               !(singles.untold.contains(uint32_t(m)) || told.doubtful.contains(uint32_t(m)));
        // Without a conductivity there is no balance to doubt. Aslant sides are judged by what the
        // chosen scheme has balanced, the others by the doubts found above.
        all[m].areKnown = !fields[m].conductivityIn || (sides_.isAslant ? told.isBalanced(m) : !areDoubtful[m]);
    }
    return all;
}

std::vector<float> CellBalances::findGained(uint32_t mesh, const HeatInCells& inside,
                                            const std::vector<CellFlows::Gain>& gains) const {
    std::vector<float> gained(OuterFaces::of(*sides_.domains[mesh].mesh).size(),
                              std::numeric_limits<float>::quiet_NaN());
    // As the slope that would carry the heat through this face alone: a net of 6 at a conductivity
    // of 2 and a size of 3 gives 1. If a cell has several open faces, each gets the whole net.
    for (size_t i = 0; i < sides_.opens.size(); ++i)
        if (const Open& open = sides_.opens[i]; sides_.cells[open.cell].mesh == mesh)
            gained[open.face] = gains[open.cell].net / (inside.acrossOpens[i] * open.size);
    return gained;
}

void CellBalances::correctNodes(const std::vector<Field>& fields, const std::vector<float>& slopes) const {
    // Corners are sorted by mesh and node, so those of one node lie together. For places A, A, B
    // the starts are 0, 2 and the closing 3. Without corners only the closing one is left, which
    // makes no groups.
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
                // Numbers past the open faces go on into the closed ones: with 100 open faces, 103
                // means closed[3]. Nothing passes those, so their slope counts as 0, while an open
                // face with NaN is left out.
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
            // Faces around the copies of a node on periodic sides count, too, with their areas
            // turned to fit this node. Otherwise each copy would know only a part of the faces
            // around it. The search relies on the corners being sorted.
            for (const auto& [copy, turn] : periodic.findCopies({node.mesh, node.node}))
                add(std::ranges::equal_range(sides_.corners, std::pair(copy.mesh, copy.vertex), {},
                                             &SideCells::Corner::place),
                    turn);
            // Each group writes just its own node, so the threads don't meet.
            across.writeTo((*fields[node.mesh].slopes)[node.node]);
        }
    });
}

} // namespace yol
