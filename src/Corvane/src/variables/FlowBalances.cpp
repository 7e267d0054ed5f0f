/*
 * Corrects the gradients at the walls of flow domains by a balance in the cells there: what the
 * flow carries off has to come from neighbours, through openings, from sources inside or through
 * the walls. balanceFlows picks the domains with a velocity, gets the linked cells and has
 * FlowBalances read their values, then derive slopes and gains. From cells further inside,
 * findSlopes learns how much the flow carries, and solves the cells at the walls for what is left.
 * correctAcross brings the result into the gradients; a domain without such slopes keeps its own.
 */
#include "Corvane/src/variables/FlowBalances.h"

#include "Corvane/src/store/ConductivityOfDomain.h"
#include "Corvane/src/store/findPassedFaceSets.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/variables/CellFlows.h"
#include "Corvane/src/variables/GradientsInCopies.h"
#include "Corvane/src/variables/SlopesAcrossSides.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

struct FaceSets { // of one domain
    std::vector<int> closed;
    std::set<int> passed;
};

// Symmetry planes go to `closed`. The others are only candidates, from which findPassedFaceSets
// tells the openings; findSlopes takes each open face outside `passed` for a wall.
FaceSets findFaceSets(const DomainGeometry& mesh, TROVDIImp& results) {
    FaceSets found;
    std::set<int> others;
    const std::string& domain = mesh.getNameInFile();
    const auto& geometries = results.getBoundaryGeometryInfoMap(false);
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : geometries.at(boundary).faceSets) {
            // One boundary can have face sets in several domains, and only those of this one count
            // here.
            if (path != domain)
                continue;
            if (results.getBoundaryInfoMap().at(boundary).type == "SYMMETRY")
                found.closed.insert(found.closed.end(), faceSets.begin(), faceSets.end());
            else
                others.insert(faceSets.begin(), faceSets.end());
        }
    found.passed = findPassedFaceSets(mesh, std::move(others), results);
    return found;
}

class FlowBalances {
  public:
    FlowBalances(const SideCells& sides, const GradientTask& task)
        : sides_(sides), carriers_(sides.cells.size() - 1), flows_(makeFlows(sides, carriers_.size())) {
        // All domains have to be read before start(), as links also lead from one domain into
        // another. The gains come last, and only for the first `balanced` cells.
        for (uint32_t m = 0; m < sides.domains.size(); ++m)
            if (sides.domains[m].mesh)
                read(m, *task.sources[m], SharedNodes::isTemperature(task.variable, task.results));
        flows_.start();
        gains_ = flows_.findGains(sides.balanced);
    }

    // Across the walls of a domain; none where its cells don't agree. `expected`: on its outer faces.
    std::vector<OuterFaces::Slope> findSlopes(uint32_t mesh, const std::set<int>& passed,
                                              const TripletYOLVector& expected) const {
        constexpr double sticking = 0.7; // the speed in the first cells, beside that behind them
        constexpr double tooMuch = 8; // beside what spreads: then the cells around don't tell how the flow turns there
        std::vector<OuterFaces::Slope> slopes;
        const std::optional<Sources> sources = findSources(mesh);
        const OuterFaces& outer = OuterFaces::of(*sides_.domains[mesh].mesh);
        std::vector<const SideCells::Open*> walls;
        double atWalls = 0, behind = 0; // what flows in the first cells, and in the next ones
        // The first `atSides` cells are those to correct; those from there up to `balanced` only
        // serve to find the sources. Without sources the loop doesn't run and the result is empty.
        for (size_t i = 0; i < sides_.atSides && sources; ++i) {
            if (sides_.cells[i].mesh != mesh || sides_.cells[i].isTetrahedron)
                continue;
            Triplet slope = flows_.slopes[i];
            const double made = findMade(i, *sources) * double(sides_.cells[i].volume);
            // All that comes in other than through walls: from linked cells, from what is made,
            // and below through the openings.
            double in = double(gains_[i].net) + made;
            walls.clear();
            for (const SideCells::Open& open : sides_.opensOf(i))
                if (passed.contains(open.faceSet)) {
                    slope = goOnTo(open, i);
                    in += double(slope.dot(open.area) * flows_.conductivities[i]);
                } else
                    walls.push_back(&open);
            // With a known source the slope in the cell is enough, or the one continued to an
            // opening. Otherwise the flow may turn here, and the faces are summed one by one.
            const double carried =
                sources->carried * (sources->made ? findCarried(i, slope) : findCarriedThroughFaces(i));
            const auto conductivity = double(flows_.conductivities[i]);
            // The walls have to supply the rest, as slope by area: with 5 carried, 3 coming in and
            // a conductivity of 2, that is 1, so a single wall of area 0.5 gets a slope of 2.
            // Cells with undefined neighbours or values give NaN and are left out.
            const double wanted = (carried - in) / conductivity;
            if (std::isnan(wanted) || (!sources->made && std::abs(carried) > tooMuch * std::abs(in)))
                continue;
            // A link that leads straight away from a wall gives the cell behind. Both flows are
            // weighted by the area of the wall, so that large faces decide more than small ones.
            for (const SideCells::Open* wall : walls)
                for (const SideCells::Link& link : sides_.linksOf(i))
                    if (SideCells::cosine(link.way, wall->area) < -SideCells::alike) {
                        atWalls += double(carriers_[i].length() * wall->area.length());
                        behind += double(carriers_[link.cell].length() * wall->area.length());
                    }
            share({wanted, std::abs(made) / conductivity}, walls, expected,
                  [&](const SideCells::Open& open, double outwards) {
                      slopes.push_back({outer[open.face], outwards, 1});
                  });
        }
        // Where the flow slows down by less than about a third towards the walls, the whole domain
        // goes without correction: 0.5 beside 1 behind is accepted, 0.8 is not. With a fitted
        // source this test isn't needed.
        if (sources && !sources->made && atWalls > sticking * behind) // the layers at the walls are thinner than these
            return {};
        std::ranges::stable_sort(slopes, {}, &OuterFaces::Slope::place);
        return slopes;
    }

  private:
    static constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
    struct Sources {
        double carried;             // what the flow takes along, beside what spreads
        std::optional<double> made; // by volume; none where the cells don't tell it
    };
    // Both are already divided by the conductivity, so they compare directly with a slope times
    // the area of a wall.
    struct Balance { // slopes by area, outwards
        double wanted;
        double unsure; // what is made in the cell is a guess, and may be none or twice as much
    };

    // Everything spreads alike unless the file tells it.
    static CellFlows makeFlows(const SideCells& sides, size_t count) {
        // NaN marks cells that nothing has been read for, and keeps them out of the sums later. A
        // conductivity of 1 does for unknown ones, since the factor in Sources is fitted to gains
        // of the same scale and so makes up for it.
        return {sides, std::vector<float>(count, unknown), std::vector<float>(count, 1), std::vector<Triplet>(count),
                std::vector<char>(count, 1)};
    }

    void read(uint32_t mesh, const GradientSource& source, bool isTemperature) {
        const NumberedElements elements(*source.mesh);
        const ValueInElement valueIn = source.readElements();
        const ElementValues velocityIn(*source.velocity, *source.mesh);
        const auto densityIn =
            source.density ? std::optional(ElementValues(*source.density, *source.mesh)) : std::nullopt;
        const ConductivityOfDomain conductivityIn(*source.mesh);
        const bool hasConductivity = isTemperature && conductivityIn.isKnown();
        // Each cell writes only to its own places, so the threads need no lock.
        parallelFor(carriers_.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                if (sides_.cells[i].mesh != mesh)
                    continue;
                const Shape element = elements[sides_.cells[i].element];
                const float value = valueIn(element);
                // A cell that lacks any of these keeps its NaN, rather than being balanced with
                // half of its data.
                if (!isDefined(value) || !velocityIn.has(element) || (densityIn && !densityIn->has(element)) ||
                    (hasConductivity && !conductivityIn.has(element)))
                    continue;
                flows_.values[i] = value;
                // Without a density the velocity alone stands for the flow; the fitted factor
                // takes up a constant density as well.
                carriers_[i] = velocityIn[element] * (densityIn ? (*densityIn)[element].x() : 1);
                if (hasConductivity)
                    flows_.conductivities[i] = conductivityIn.getAlongAxes(element).x(); // the same in a fluid
            }
        });
    }

    double findCarried(size_t cell, const Triplet& slope) const {
        return double(carriers_[cell].dot(slope) * sides_.cells[cell].volume);
    }
    // Where the flow turns within a cell, as at an edge. Solvers take what enters it from where that comes from, or
    // from both sides of the face: this lies between them.
    double findCarriedThroughFaces(size_t cell) const {
        // Sums over the faces what flows outwards times how far the value there differs from that
        // in the cell. Taking the difference keeps a flow that doesn't quite add up to zero from
        // counting as something carried.
        const Triplet& slope = flows_.slopes[cell];
        double carried = 0;
        for (const SideCells::Open& open : sides_.opensOf(cell))
            carried += double(carriers_[cell].dot(open.area) * slope.dot(open.toMiddle));
        for (const SideCells::Link& link : sides_.linksOf(cell)) {
            const auto there = [&](const std::vector<Triplet>& vectors) {
                return Triplet(sides_.turnFrom(link, TripletD(vectors[link.cell])));
            };
            // The flow at the face lies between those of both cells: with `inOwn` at 0.25 the cell
            // itself counts for three quarters. Vectors from the other cell are turned first, as a
            // link may join periodic sides.
            const Triplet carrier = carriers_[cell] * (1 - link.inOwn) + there(carriers_) * link.inOwn;
            const auto outwards = double(carrier.dot(link.area)), own = double(slope.dot(link.toMiddle)),
                       beyond = double(flows_.values[link.cell] - flows_.values[cell] +
                                       there(flows_.slopes).dot(link.toMiddle - link.way));
            // Outflow takes the value continued from this cell. Inflow takes the mean of both
            // continuations: with 1 from here, 3 from beyond and a flow of -2, the face adds -4.
            carried += outwards * (outwards > 0 ? own : (own + beyond) / 2);
        }
        return carried;
    }
    // At an opening the cells on one side alone tell the slope, half a cell behind.
    Triplet goOnTo(const SideCells::Open& opening, size_t cell) const {
        // Continues the change of the slope by one more cell: 3 here and 2 behind give 4. Without
        // a cell opposite the opening the slope stays as it is.
        for (const SideCells::Link& link : sides_.linksOf(cell))
            if (SideCells::cosine(link.way, opening.area) < -SideCells::alike)
                return flows_.slopes[cell] * 2 - flows_.slopes[link.cell];
        return flows_.slopes[cell];
    }

    // Leaves out tetrahedra and cells with an undefined gain or slope; a single NaN would spoil
    // all sums of the fit.
    void forInside(uint32_t mesh, auto visit) const {
        for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
            if (const double gain = double(gains_[i].net), carried = findCarried(i, flows_.slopes[i]);
                sides_.cells[i].mesh == mesh && !sides_.cells[i].isTetrahedron && !std::isnan(gain + carried))
                visit(gain, carried, double(sides_.cells[i].volume), double(gains_[i].all));
    }
    // By least squares.
    std::optional<Sources> findSources(uint32_t mesh) const {
        // Fits gain = carried * factor - made * volume over the cells inside. Two cells of volume
        // 1 with 2 and 4 carried and gains of 1 and 3 give a factor of 1 and 1 made.
        constexpr double alike = 0.3, considerable = 0.1;
        double carried2 = 0, volume2 = 0, both = 0, gainByCarried = 0, gainByVolume = 0;
        forInside(mesh, [&](double gain, double carried, double volume, double) {
            carried2 += carried * carried;
            volume2 += volume * volume;
            both += carried * volume;
            gainByCarried += gain * carried;
            gainByVolume += gain * volume;
        });
        const double square = carried2 * volume2 - both * both;
        const Sources sources{(gainByCarried * volume2 - gainByVolume * both) / square,
                              (gainByCarried * both - gainByVolume * carried2) / square};
        double apart = 0, all = 0, byFlow = 0;
        forInside(mesh, [&](double gain, double carried, double volume, double) {
            apart += std::abs(gain - sources.carried * carried + *sources.made * volume);
            all += std::abs(gain);
            byFlow += sources.carried * std::abs(carried);
        });
        // Written with a negation so that NaN also leads to the other way: without cells, or where
        // what is carried is proportional to the volume, `square` is 0 and the fit means nothing.
        if (!(apart < alike * all))
            return findCarriedByMost(mesh);
        // The flow has to account for more than a tenth of the gains. A negative factor, as if it
        // carried things backwards, fails here too.
        return byFlow > considerable * all ? std::optional(sources) : std::nullopt;
    }
    // Where the flow is fast, or turns, the cells tell far less exactly what it carries than what spreads between them:
    // few of them would decide the least squares. The middle one, by what spreads, is near what most of them tell.
    std::optional<Sources> findCarriedByMost(uint32_t mesh) const {
        constexpr double near = 2, most = 0.6, notable = 0.02;
        struct Cell {
            double ratio, gain;
        };
        std::vector<Cell> cells;
        double all = 0, passing = 0;
        forInside(mesh, [&](double gain, double carried, double, double allInCell) {
            if (carried != 0)
                cells.push_back({gain / carried, std::abs(gain)});
            // Cells without anything carried have no ratio, but count in the total, so they make
            // it harder for the others to agree.
            all += std::abs(gain);
            passing += allInCell;
        });
        std::ranges::sort(cells, {}, &Cell::ratio);
        double sum = 0;
        // The sum grows during the search, so the cells have to be sorted and visited in order.
        // Gains of 1, 1 and 6 at ratios 0.1, 1 and 1.2 reach half of 8 at 1.2; between 0.6 and 2.4
        // lie 7 of 8, which is enough.
        const auto middle =
            std::ranges::find_if(cells, [&](const Cell& cell) { return (sum += cell.gain) >= all / 2; });
        // Net gains below a fiftieth of what passes through the cells are little more than
        // rounding and errors of the slopes.
        if (all < notable * passing || middle == cells.end() || !(middle->ratio > 0))
            return std::nullopt;
        double alike = 0;
        for (const Cell& cell : cells)
            if (cell.ratio > middle->ratio / near && cell.ratio < middle->ratio * near)
                alike += cell.gain;
        return alike > most * all ? std::optional(Sources{middle->ratio, {}}) : std::nullopt;
    }
    // By volume, as in the next cells inside: also what warms these up, and where it spreads better or worse.
    double findMade(size_t cell, const Sources& sources) const {
        // What the fit leaves over in each neighbour inside: 5 carried and a gain of 3 in a volume
        // of 2 make 1. Without such neighbours the value for the whole domain serves.
        if (!sources.made)
            return 0;
        double sum = 0, volume = 0;
        for (const SideCells::Link& link : sides_.linksOf(cell))
            if (const size_t i = link.cell; i >= sides_.atSides && i < sides_.balanced && !std::isnan(gains_[i].net)) {
                sum += sources.carried * findCarried(i, flows_.slopes[i]) - double(gains_[i].net);
                volume += double(sides_.cells[i].volume);
            }
        return volume > 0 ? sum / volume : *sources.made;
    }

    // In an edge each wall has its part of what they are off by: only what the balance surely tells.
    static void share(const Balance& balance, const std::vector<const SideCells::Open*>& walls,
                      const TripletYOLVector& expected, auto visit) {
        const auto expectedAt = [&](const SideCells::Open* wall) {
            return double(expected[wall->face].dot(wall->area));
        };
        double sum = 0, all = 0;
        for (const SideCells::Open* wall : walls) {
            sum += expectedAt(wall);
            all += std::abs(expectedAt(wall));
        }
        // Moves towards the balance only by what exceeds the doubt: 5 apart with 2 unsure leaves
        // 3, and 1 apart leaves nothing, so that the expected slopes stay.
        const double apart = balance.wanted - sum,
                     off = std::copysign(std::max(std::abs(apart) - balance.unsure, 0.), apart);
        for (const SideCells::Open* wall : walls) {
            // Walls with steeper expected slopes take more: 3 and 1 expected with 8 wanted become
            // 6 and 2. Where nothing is expected all take the same, which also avoids a division
            // by zero.
            const double own = expectedAt(wall), part = all > 0 ? std::abs(own) / all : 1 / double(walls.size());
            visit(*wall, (own + off * part) / double(wall->area.length()));
        }
    }

    // `carriers_` has to stay before `flows_`, whose initializer uses its size.
    const SideCells& sides_;
    std::vector<Triplet> carriers_; // the flow in each cell
    CellFlows flows_;               // from cell to cell
    std::vector<CellFlows::Gain> gains_;
};

} // namespace

void balanceFlows(const GradientTask& task, Gradients& gradients) {
    std::vector<SideCells::Domain> domains(task.meshes.size());
    std::vector<FaceSets> faceSets(task.meshes.size());
    // Other domains keep their place with a null mesh, so that an index means the same domain in
    // all these lists.
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (task.sources[i] && task.sources[i]->velocity) {
            faceSets[i] = findFaceSets(*task.meshes[i], task.results);
            domains[i] = {task.meshes[i], true, faceSets[i].closed};
        }
    if (std::ranges::count(domains, nullptr, &SideCells::Domain::mesh) == std::ssize(domains))
        return;
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    const auto periodic = findPeriodicNodes(task);
    const auto shared = SharedNodes::find(all, task.results, task.variable, SharedNodes::Common::flow);
    using Key = std::tuple<std::shared_ptr<const SharedNodes>, std::shared_ptr<const PeriodicNodes>,
                           std::vector<SideCells::Domain>>;
    // The links depend on meshes and joints but not on the values, so they are kept and built anew
    // only when the key changes.
    const auto& sides =
        getKept<LastUsed<Key, std::shared_ptr<const SideCells>>>(task.meshes).get({shared, periodic, domains}, [&] {
            const auto joints = JointFaces::find(all, shared, task.results);
            return std::make_shared<const SideCells>(domains, *joints, *joints, periodic);
        });
    const FlowBalances balances(*sides, task);
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    for (uint32_t i = 0; i < domains.size(); ++i) {
        if (!domains[i].mesh)
            continue;
        TripletYOLVector& onFaces = gradients.corrected[i].onFaces;
        // Starts from an earlier correction on the faces if there is one. Works on a copy, so that
        // `onFaces` stays untouched where no slopes are found.
        TripletYOLVector expected =
            onFaces.empty() ? OuterFaces::findMeans(*task.meshes[i], gradients.atVertices[i]) : onFaces;
        const std::vector<OuterFaces::Slope> slopes = balances.findSlopes(i, faceSets[i].passed, expected);
        if (slopes.empty())
            continue;
        onFaces = std::move(expected);
        correctAcross(slopes, *task.meshes[i], gradients.atVertices[i], onFaces);
    }
}

} // namespace yol
