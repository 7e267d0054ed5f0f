#include "Corvane/src/gradients/FlowBalances.h"

#include "Corvane/src/gradients/CarriedByMost.h"
#include "Corvane/src/gradients/CellFlows.h"
#include "Corvane/src/gradients/DividedOutflows.h"
#include "Corvane/src/gradients/EnteringFlow.h"
#include "Corvane/src/gradients/FlowSources.h"
#include "Corvane/src/gradients/FrictionInCells.h"
#include "Corvane/src/gradients/GradientsInCopies.h"
#include "Corvane/src/gradients/LayersUnderEddies.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/ValuesOverTime.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/LastUsed.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

namespace yol {

SidesOfFlow findSidesOfFlow(const DomainGeometry& mesh, TROVDIImp& results) {
    SidesOfFlow found;
    std::set<int> others;
    const std::string& domain = mesh.getNameInFile();
    const auto& geometries = results.getBoundaryGeometryInfoMap(false);
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : geometries.at(boundary).faceSets) {
            if (path != domain)
                continue;
            if (results.getBoundaryInfoMap().at(boundary).type == "SYMMETRY")
                found.closed.insert(found.closed.end(), faceSets.begin(), faceSets.end());
            else
                others.insert(faceSets.begin(), faceSets.end());
        }
    found.passed = findPassedFaceSets(mesh, others, results);
    std::ranges::set_difference(others, found.passed, std::back_inserter(found.walls));
    return found;
}

namespace {

class FlowBalances {
  public:
    FlowBalances(const SideCells& sides, const GradientTask& task)
        : sides_(sides), variable_(task.variable), velocities_(sides.cells.size() - 1),
          densities_(velocities_.size(), 1), viscosities_(velocities_.size(), 1), rates_(velocities_.size()),
          moreByOther_(velocities_.size()), flows_(makeFlows(sides, velocities_.size())) {
        for (uint32_t m = 0; m < sides.domains.size(); ++m)
            if (sides.domains[m].mesh)
                read(m, *task.sources[m], SharedNodes::isTemperature(task.variable, task.results));
        flows_.start();
        gains_ = flows_.findGains(sides.balanced);
        isTemperature_ = SharedNodes::isTemperature(task.variable, task.results);
        for (uint32_t m = 0; m < sides.domains.size(); ++m)
            if (sides.domains[m].mesh) {
                if (task.sources[m]->viscosity && SharedNodes::isTemperature(task.variable, task.results) &&
                    ConductivityOfDomain(*sides.domains[m].mesh).isKnown())
                    addFriction(m);
                findRates(m, task);
            }
    }

    // Across the walls of a domain; none where its cells don't agree. `expected`: on its outer faces. `guessed`: what
    // flows there, and depends on.
    std::vector<OuterFaces::Slope> findSlopes(uint32_t mesh, const std::set<int>& passed,
                                              const TripletYOLVector& expected,
                                              std::vector<GuessedHeat>& guessed) const {
        constexpr double notable = 0.02, rounding = 0.001; // parts of what spreads; a reaction comes to more
        const FlowSources fitted = findSources(mesh);
        const EnteringFlow entering(flows_, velocities_, mesh, passed);
        std::vector<OuterFaces::Slope> slopes =
            findUnderEddies(mesh, entering, fitted.areTold() ? std::optional(fitted.left) : std::nullopt, guessed);
        std::optional<Carried> carried;
        if (fitted.left < nearlyAlike || (fitted.areTold() && !slopes.empty()))
            carried = Carried{fitted};
        else if (slopes.empty()) {
            const double staying = findPartThatStays(mesh);
            if (!(staying < notable))
                carried = findCarriedByMost(mesh, entering);
            if (fitted.areTold() && (!carried || fitted.left < carried->sources.left)) // as the flow makes heat
                carried = Carried{fitted};
            // Heat may come from metal or from another flow, which tell more of it.
            if (!carried && !isTemperature_ && staying < rounding)
                return findSpreading(mesh, expected);
        }
        if (!carried || !carried->sources.isCarried || (!carried->sources.made && isSlipping(mesh, passed)))
            return slopes;
        const OuterFaces& outer = OuterFaces::of(*sides_.domains[mesh].mesh);
        std::vector<char> areKnown(outer.size()); // by eddies, if they tell it
        for (const OuterFaces::Slope& slope : slopes)
            areKnown[outer.find(slope.place)] = 1;
        std::vector<const SideCells::Open*> walls;
        for (size_t i = 0; i < sides_.atSides; ++i)
            if (sides_.cells[i].mesh == mesh && !sides_.cells[i].isTetrahedron)
                if (const std::optional<Balance> balance = findBalance(i, *carried, entering, walls))
                    share(*balance, walls, expected, [&](const SideCells::Open& open, double outwards, double part) {
                        if (areKnown[open.face])
                            return;
                        if (balance->isTold)
                            slopes.push_back({outer[open.face], outwards / double(open.area.length()), 1});
                        GuessedHeat heat = guess(*balance, part, outwards, double(expected[open.face].dot(open.area))) *
                                           flows_.conductivities[i];
                        heat.passing = guessed[open.face].passing;
                        guessed[open.face] = heat;
                    });
        std::ranges::stable_sort(slopes, {}, &OuterFaces::Slope::place);
        return slopes;
    }

  private:
    static constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
    using ByScheme = CarriedByMost::ByScheme;
    static constexpr double nearlyAlike = 0.3; // what may be left over where places tell nearly the same
    static constexpr size_t betweenCells = 1;  // by which scheme what passes a face is so
    struct Carried {
        FlowSources sources;
        size_t scheme = 0; // where the cells don't tell what is made
    };
    struct Balance { // slopes by area, outwards
        double wanted;
        double unsure;   // what is made in the cell is a guess, and may be none or twice as much
        double byOther;  // how much more the former would be by the other rate of change
        double warming;  // the cell, as the values change
        ByScheme others; // how much more the former would be if the solver took what the flow carries by these
        double left;     // the part of all that the cells inside don't tell
        bool isTold;
    };

    // Everything spreads alike unless the file tells it.
    static CellFlows makeFlows(const SideCells& sides, size_t count) {
        return {sides, std::vector<float>(count, unknown), std::vector<float>(count, 1), std::vector<Triplet>(count),
                std::vector<char>(count, 1)};
    }

    void read(uint32_t mesh, const GradientSource& source, bool isTemperature) {
        const NumberedElements elements(*source.mesh);
        const ValueInElement valueIn = source.readElements();
        const ElementValues velocityIn(*source.velocity, *source.mesh);
        const auto densityIn =
            source.density ? std::optional(ElementValues(*source.density, *source.mesh)) : std::nullopt;
        const auto viscosityIn =
            source.viscosity ? std::optional(ElementValues(*source.viscosity, *source.mesh)) : std::nullopt;
        const ConductivityOfDomain conductivityIn(*source.mesh);
        const bool hasConductivity = isTemperature && conductivityIn.isKnown();
        parallelFor(velocities_.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                if (sides_.cells[i].mesh != mesh)
                    continue;
                const Shape element = elements[sides_.cells[i].element];
                const float value = valueIn(element);
                if (!isDefined(value) || !velocityIn.has(element) || (densityIn && !densityIn->has(element)) ||
                    (hasConductivity && !conductivityIn.has(element)))
                    continue;
                flows_.values[i] = value;
                velocities_[i] = velocityIn[element];
                if (densityIn)
                    densities_[i] = (*densityIn)[element].x();
                if (hasConductivity)
                    flows_.conductivities[i] = conductivityIn.getAlongAxes(element).x(); // the same in a fluid
                // A hot gas conducts more, and has more friction in proportion.
                viscosities_[i] =
                    viscosityIn && viscosityIn->has(element) ? (*viscosityIn)[element].x() : flows_.conductivities[i];
            }
        });
    }

    // What friction makes in the cells, which is much in melts and oils.
    void addFriction(uint32_t mesh) {
        constexpr float little = 1e-3f; // beside what they conduct
        float coldest = std::numeric_limits<float>::infinity(), warmest = -coldest, most = 0;
        for (size_t i = 0; i < gains_.size(); ++i)
            if (sides_.cells[i].mesh == mesh && sides_.isKnown(i)) {
                coldest = std::min(coldest, flows_.values[i]);
                warmest = std::max(warmest, flows_.values[i]);
                most = std::max(most, viscosities_[i] * velocities_[i].dot(velocities_[i]) / flows_.conductivities[i]);
            }
        if (!(most > little * (warmest - coldest)))
            return;
        const FrictionInCells friction(sides_, mesh, velocities_, viscosities_);
        for (size_t i = 0; i < gains_.size(); ++i)
            if (sides_.cells[i].mesh == mesh)
                gains_[i].net += float(friction.findHeat(i) * double(sides_.cells[i].volume));
    }

    Triplet carrierIn(size_t cell) const { return velocities_[cell] * densities_[cell]; }
    // What flows takes it along, and what stays takes it up as it changes.
    double findCarried(size_t cell, const Triplet& slope) const {
        return double(carrierIn(cell).dot(slope) * sides_.cells[cell].volume) + findTakenUp(cell);
    }
    double findTakenUp(size_t cell) const {
        return double(densities_[cell] * rates_[cell] * sides_.cells[cell].volume);
    }
    void findRates(uint32_t mesh, const GradientTask& task) {
        const DomainGeometry& domain = *sides_.domains[mesh].mesh;
        if (!haveRatesInFlow(domain, task.results))
            return;
        const ValuesOverTime overTime(task.variable, domain, task.results);
        std::vector<ValuesOverTime::Rate> told(rates_.size());
        const NumberedElements elements(domain);
        parallelFor(told.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (sides_.cells[i].mesh == mesh)
                    told[i] = overTime(elements[sides_.cells[i].element]);
        });
        const auto take = [&](RateInFlow rate) {
            for (size_t i = 0; i < told.size(); ++i)
                if (sides_.cells[i].mesh == mesh)
                    rates_[i] = rate ? float(told[i].*rate) : 0;
        };
        const RateInFlow chosen = chooseRate([&](RateInFlow rate) {
            take(rate);
            return findSources(mesh).left;
        });
        take(chosen);
        for (size_t i = 0; chosen && i < told.size(); ++i)
            if (sides_.cells[i].mesh == mesh)
                moreByOther_[i] = float(told[i].*findOther(chosen) - told[i].*chosen);
    }
    // Nothing passes walls, however the flow seems to lean against them in the cells beside. What leaves through an
    // opening does so as it is in the last cell.
    ByScheme findCarriedThroughFaces(size_t cell, const EnteringFlow& entering) const {
        const Triplet& slope = flows_.slopes[cell];
        ByScheme carried;
        carried.fill(findTakenUp(cell));
        const auto add = [&](double outwards, const ByScheme& onFace) {
            for (size_t i = 0; i < carried.size(); ++i)
                carried[i] += outwards * onFace[i];
        };
        for (const SideCells::Open& open : sides_.opensOf(cell))
            if (const auto outwards = double(carrierIn(cell).dot(open.area)); outwards < 0 && entering.passes(open)) {
                const std::optional<double> value = entering.findValue(open);
                const double change = value ? *value - double(flows_.values[cell]) : double(slope.dot(open.toMiddle));
                add(outwards, {change, change, change, change});
            }
        for (const SideCells::Link& link : sides_.linksOf(cell)) {
            const auto turn = [&](const Triplet& there) { return Triplet(sides_.turnFrom(link, TripletD(there))); };
            const Triplet carrier = carrierIn(cell) * (1 - link.inOwn) + turn(carrierIn(link.cell)) * link.inOwn;
            const auto outwards = double(carrier.dot(link.area)), own = double(slope.dot(link.toMiddle)),
                       next = double(flows_.values[link.cell] - flows_.values[cell]),
                       between = next * double(link.inOwn),
                       beyond = next + double(turn(flows_.slopes[link.cell]).dot(link.toMiddle - link.way));
            add(outwards,
                outwards > 0 ? ByScheme{0, between, own, own} : ByScheme{next, between, beyond, (own + beyond) / 2});
        }
        return carried;
    }
    double findSpreadingIn(const SideCells::Open& opening, double value) const {
        const double size = double(opening.area.length()), across = double(opening.toMiddle.dot(opening.area)) / size;
        return (value - double(flows_.values[opening.cell])) / across * size *
               double(flows_.conductivities[opening.cell]);
    }

    void forInside(uint32_t mesh, auto visit) const {
        for (size_t i = sides_.atSides; i < sides_.balanced; ++i) {
            if (sides_.cells[i].mesh != mesh || sides_.cells[i].isTetrahedron)
                continue;
            if (const double gain = double(gains_[i].net), carried = findCarried(i, flows_.slopes[i]);
                !std::isnan(gain + carried))
                visit(i, gain, carried, double(sides_.cells[i].volume));
        }
    }
    // Of what spreads into the cells; hardly any where it only goes on from one to the next, whatever the flow does.
    double findPartThatStays(uint32_t mesh) const {
        double all = 0, passing = 0;
        forInside(mesh, [&](size_t cell, double gain, double, double) {
            all += std::abs(gain);
            passing += double(gains_[cell].all);
        });
        return all / passing;
    }
    // Where nothing stays, all that comes into a cell leaves it through its sides.
    std::vector<OuterFaces::Slope> findSpreading(uint32_t mesh, const TripletYOLVector& expected) const {
        const std::vector<float> untold(sides_.opens.size(), unknown), made(untold.size());
        std::vector<float> out(sides_.atSides, unknown), byArea = untold;
        for (size_t i = 0; i < untold.size(); ++i)
            if (const SideCells::Open& open = sides_.opens[i]; sides_.cells[open.cell].mesh == mesh) {
                out[open.cell] = gains_[open.cell].net;
                byArea[i] = -expected[open.face].dot(open.area) / open.area.length();
            }
        byArea = DividedOutflows::find(sides_, {out, gains_, untold, byArea, made}, nullptr);
        const OuterFaces& outer = OuterFaces::of(*sides_.domains[mesh].mesh);
        std::vector<OuterFaces::Slope> slopes;
        for (size_t i = 0; i < byArea.size(); ++i)
            if (!std::isnan(byArea[i]))
                slopes.push_back({outer[sides_.opens[i].face], -double(byArea[i]), 1});
        std::ranges::stable_sort(slopes, {}, &OuterFaces::Slope::place);
        return slopes;
    }
    std::optional<Carried> findCarriedByMost(uint32_t mesh, const EnteringFlow& entering) const {
        std::vector<CarriedByMost::Cell> inside(sides_.balanced);
        forInside(mesh, [&](size_t cell, double gain, double, double) { inside[cell].gain = gain; });
        parallelFor(inside.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (inside[i].gain != 0)
                    inside[i].carried = findCarriedThroughFaces(i, entering);
        });
        const auto isKnown = [&](const CarriedByMost::Cell& cell) {
            return cell.gain != 0 && std::ranges::none_of(cell.carried, [](double one) { return std::isnan(one); });
        };
        // Where cells beside each other lie at other depths, as flat prisms do along a round wall, what one of them
        // seems to gain too much the next one lacks: several together tell far more. Hexahedra tell more alone.
        std::vector<CarriedByMost::Cell> cells;
        for (size_t i = sides_.atSides; i < inside.size(); ++i) {
            if (!isKnown(inside[i]))
                continue;
            cells.push_back(inside[i]);
            if (!sides_.cells[i].isSplit)
                continue;
            for (const SideCells::Link& link : sides_.linksOf(i))
                if (link.cell < inside.size() && link.cell != i && isKnown(inside[link.cell]))
                    cells.back() += inside[link.cell];
        }
        const auto most = CarriedByMost::find(cells);
        return most ? std::optional(Carried{{most->ratio, std::nullopt, most->left}, most->scheme}) : std::nullopt;
    }
    // Eddies carry far more through the cells inside than the flow takes along there. Where that tells nearly all,
    // there are none, though the layers at a round wall may look so.
    bool isLaminar(uint32_t mesh, const EnteringFlow& entering) const {
        const std::optional<Carried> carried = findCarriedByMost(mesh, entering);
        return carried && carried->sources.left < nearlyAlike;
    }
    FlowSources findSources(uint32_t mesh) const {
        return FlowSources::find([&](auto visit) {
            forInside(mesh, [&](size_t, double gain, double carried, double volume) { visit(gain, carried, volume); });
        });
    }
    // What is alike in a cell at walls and in those farther inside: it goes on as it changes from one of these to the
    // next. None where they don't tell it.
    std::optional<double> goOnFromInside(size_t cell, auto findInside) const {
        const auto find = [&](size_t i) { return i < sides_.atSides ? double(unknown) : findInside(i); };
        double sum = 0, count = 0;
        for (const auto& [next, before, ratio] : sides_.tellersOf(cell))
            if (const double one = find(next), other = find(before); !std::isnan(one)) {
                sum += one + (std::isnan(other) ? 0 : (one - other) * double(ratio));
                ++count;
            }
        return count > 0 ? std::optional(sum / count) : std::nullopt;
    }
    // By volume. Where both rates differ the wall has changed at once, and what that changes comes from there in a
    // wave.
    double findMade(size_t cell, const FlowSources& sources) const {
        constexpr float clearly = 0.2f;
        const bool isSudden = std::abs(moreByOther_[cell]) > clearly * std::abs(rates_[cell]);
        const auto findInside = [&](size_t i) {
            return (sources.carried * findCarried(i, flows_.slopes[i]) - double(gains_[i].net)) /
                   double(sides_.cells[i].volume);
        };
        if (const auto made = sources.made && isSudden ? goOnFromInside(cell, findInside) : std::nullopt)
            return *made;
        return sources.findMadeBeside([&](auto visit) {
            for (const SideCells::Link& link : sides_.linksOf(cell))
                if (const size_t i = link.cell;
                    i >= sides_.atSides && i < sides_.balanced && !std::isnan(gains_[i].net))
                    visit(double(gains_[i].net), findCarried(i, flows_.slopes[i]), double(sides_.cells[i].volume));
        });
    }
    // How much more a cell at walls would take up, beside those farther inside, by the other rate.
    double findMoreTakenUp(size_t cell) const {
        const auto find = [&](size_t i) { return double(densities_[i] * moreByOther_[i]); };
        return (find(cell) - goOnFromInside(cell, find).value_or(0)) * double(sides_.cells[cell].volume);
    }

    // Of a cell at walls, which it finds, too. None where the cells around don't tell it.
    std::optional<Balance> findBalance(size_t cell, const Carried& told, const EnteringFlow& entering,
                                       std::vector<const SideCells::Open*>& walls) const {
        const auto& [sources, scheme] = told;
        constexpr double tooMuch = 8; // beside what spreads: they don't tell how the flow turns there
        Triplet slope = flows_.slopes[cell];
        const double made = findMade(cell, sources) * double(sides_.cells[cell].volume);
        double in = double(gains_[cell].net) + made;
        walls.clear();
        bool isSudden = false;
        for (const SideCells::Open& open : sides_.opensOf(cell))
            if (!entering.passes(open))
                walls.push_back(&open);
            else if (const std::optional<double> value = entering.findValue(open)) {
                isSudden = true;
                in += findSpreadingIn(open, *value);
            } else {
                slope = entering.findSlope(open);
                in += double(slope.dot(open.area) * flows_.conductivities[cell]);
            }
        ByScheme others = findCarriedThroughFaces(cell, entering);
        const double carried = sources.carried * (!sources.made ? others[scheme]
                                                  : isSudden    ? others[betweenCells]
                                                                : findCarried(cell, slope));
        if (std::isnan(carried - in))
            return std::nullopt;
        const auto conductivity = double(flows_.conductivities[cell]);
        for (double& other : others)
            other = (sources.carried * other - carried) / conductivity;
        return Balance{(carried - in) / conductivity,
                       sources.unsureMade * std::abs(made) / conductivity,
                       sources.carried * findMoreTakenUp(cell) / conductivity,
                       sources.carried * findTakenUp(cell) / conductivity,
                       others,
                       sources.left,
                       sources.made || std::abs(carried) <= tooMuch * std::abs(in)};
    }
    // Whether the first cells at the walls are about as fast as the next ones: the layers there are thinner than these.
    bool isSlipping(uint32_t mesh, const std::set<int>& passed) const {
        constexpr double sticking = 0.7;
        double first = 0, next = 0;
        for (const SideCells::Open& open : sides_.opens)
            if (sides_.cells[open.cell].mesh == mesh && !passed.contains(open.faceSet))
                for (const SideCells::Link& link : sides_.linksOf(open.cell))
                    if (SideCells::cosine(link.way, open.area) < -SideCells::alike) {
                        first += double(carrierIn(open.cell).length() * open.area.length());
                        next += double(carrierIn(link.cell).length() * open.area.length());
                    }
        return first > sticking * next;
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
        const double apart = balance.wanted - sum,
                     off = std::copysign(std::max(std::abs(apart) - balance.unsure, 0.), apart);
        for (const SideCells::Open* wall : walls) {
            const double own = expectedAt(wall), part = all > 0 ? std::abs(own) / all : 1 / double(walls.size());
            visit(*wall, own + off * part, part);
        }
    }

    // What flows through a wall with the conductivity 1. `balanced`, `plain`: with the balance of the cell, and
    // without.
    static GuessedHeat guess(const Balance& balance, double part, double balanced, double plain) {
        const double taken = balance.isTold ? balanced : plain;
        GuessedHeat heat{.heat = float(taken),
                         .byNearest = float(part * balance.byOther),
                         .stored = float(part * balance.unsure),
                         .warming = float(part * balance.warming)};
        heat.others.back() = float(balance.left * (plain - taken));
        for (size_t i = 0; i < balance.others.size(); ++i)
            heat.others[i] = float(balance.left * (balanced + part * balance.others[i] - taken));
        return heat;
    }

    // None where what the flow takes along tells more of how the slopes change inside. `left`: what remains of that.
    std::vector<OuterFaces::Slope> findUnderEddies(uint32_t mesh, const EnteringFlow& entering,
                                                   const std::optional<double>& left,
                                                   std::vector<GuessedHeat>& guessed) const {
        std::vector<LayersUnderEddies::Row> rows(sides_.opens.size());
        parallelFor(rows.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const SideCells::Open& open = sides_.opens[i];
                    sides_.cells[open.cell].mesh == mesh && !entering.passes(open))
                    rows[i] = findRow(open, entering);
        });
        evenOut(rows);
        const LayersUnderEddies layers(rows);
        const DomainGeometry& domain = *sides_.domains[mesh].mesh;
        const OuterFaces& outer = OuterFaces::of(domain);
        std::vector<CellFlows::Gain>& gains = domain.getKept<SpreadInFlow>()[variable_];
        gains.assign(outer.size(), {unknown, unknown});
        std::vector<float>& parts = domain.getKept<CarriedByEddies>()[variable_];
        parts.assign(outer.size(), 0);
        guessed.assign(outer.size(), {});
        std::vector<LayersUnderEddies::Slope> found = layers.findSlopes(left.value_or(FlowSources::alike));
        if (!found.empty() && isLaminar(mesh, entering))
            found.clear();
        std::vector<OuterFaces::Slope> slopes;
        for (const auto& [face, slope, carried, others, untold] : found) {
            slopes.push_back({outer[face], -slope, 1});
            parts[face] = float(carried);
            GuessedHeat& heat = guessed[face];
            heat = {.heat = float(-slope), .stored = float(untold * std::abs(slope))};
            for (size_t i = 0; i < others.size(); ++i)
                heat.others[i] = float(slope - others[i]);
        }
        for (const SideCells::Open& open : sides_.opens)
            if (sides_.cells[open.cell].mesh == mesh) {
                guessed[open.face] = guessed[open.face] * (open.area.length() * flows_.conductivities[open.cell]);
                guessed[open.face].passing = gains_[open.cell].all;
                gains[open.face] = gains_[open.cell];
            }
        if (!slopes.empty() || !left)
            for (const uint32_t face : layers.findThick())
                parts[face] = 1;
        std::ranges::stable_sort(slopes, {}, &OuterFaces::Slope::place);
        return slopes;
    }
    // Where cells beside each other lie at other depths, as flat prisms do along a round wall, only several together
    // tell what the flow takes along: what leaves one of them comes into the next.
    void evenOut(std::vector<LayersUnderEddies::Row>& rows) const {
        const std::vector<LayersUnderEddies::Row> own = rows;
        parallelFor(rows.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                double area = rows[i].area;
                const auto add = [&](const LayersUnderEddies::Row& other) {
                    area += other.area;
                    for (size_t k = 0; k < other.carried.size(); ++k)
                        rows[i].carried[k] += (other.carried[k] - rows[i].carried[k]) * other.area / area;
                };
                if (area > 0)
                    for (const SideCells::Link& link : sides_.linksOf(sides_.opens[i].cell))
                        for (const SideCells::Open& beside : sides_.opensOf(link.cell))
                            if (const auto& other = own[size_t(&beside - sides_.opens.data())]; other.area > 0)
                                add(other);
            }
        });
    }
    LayersUnderEddies::Row findRow(const SideCells::Open& wall, const EnteringFlow& entering) const {
        const Triplet inwards = wall.area / -wall.area.length();
        const auto straightness = [&](const SideCells::Link& link) { return SideCells::cosine(link.way, inwards); };
        const std::span<const SideCells::Link> links = sides_.linksOf(wall.cell);
        const auto first = std::ranges::max_element(links, {}, straightness);
        const SideCells::Link* link =
            first != links.end() && straightness(*first) > SideCells::alike ? &*first : nullptr;
        double depth = -double(wall.toMiddle.dot(inwards)); // of a cell's centre
        double conductivity = 0, viscosity = 0;             // on the wall
        Triplet along;                                      // the wall
        size_t cell = wall.cell;
        LayersUnderEddies::Row row{wall.face};
        for (LayersUnderEddies::Step& step : row.steps) {
            if (!link || link->turn != Turns::none)
                return row;
            const auto way = double(link->way.dot(inwards));
            const Triplet change = velocities_[link->cell] - velocities_[cell];
            const auto between = [&](const std::vector<float>& values) {
                return double(values[cell] + values[link->cell]) / 2;
            };
            if (cell == wall.cell) {
                along = intoPlane(change, inwards);
                along.normalize();
                row.friction = double(velocities_[cell].dot(along)) / depth;
                const auto onWall = [&](const std::vector<float>& values) {
                    return double(values[cell]) * std::pow(double(values[cell] / values[link->cell]), depth / way);
                };
                conductivity = onWall(flows_.conductivities);
                viscosity = onWall(viscosities_);
            }
            step = {double(flows_.values[link->cell] - flows_.values[cell]) / way * between(flows_.conductivities) /
                        conductivity,
                    double(change.dot(along)) / way * between(viscosities_) / viscosity,
                    depth + double(link->inOwn) * way};
            row.carried[size_t(&step - row.steps.data())] =
                -findCarriedThroughFaces(cell, entering)[betweenCells] / (double(wall.area.length()) * conductivity);
            depth += way;
            cell = link->cell;
            link = sides_.findNext(*link);
        }
        row.area = double(wall.area.length());
        return row;
    }

    const SideCells& sides_;
    const std::string& variable_;
    std::vector<Triplet> velocities_;
    std::vector<float> densities_, viscosities_;
    std::vector<float> rates_, moreByOther_; // how fast the values change; how much faster by the other rate
    CellFlows flows_;                        // from cell to cell
    std::vector<CellFlows::Gain> gains_;
    bool isTemperature_ = false;
};

} // namespace

void balanceFlows(const GradientTask& task, Gradients& gradients) {
    std::vector<SideCells::Domain> domains(task.meshes.size());
    std::vector<SidesOfFlow> faceSets(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (task.sources[i] && task.sources[i]->velocity && task.sources[i]->inElements) {
            faceSets[i] = findSidesOfFlow(*task.meshes[i], task.results);
            domains[i] = {task.meshes[i], true, faceSets[i].closed};
        }
    if (std::ranges::count(domains, nullptr, &SideCells::Domain::mesh) == std::ssize(domains))
        return;
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    const auto periodic = findPeriodicNodes(task);
    const auto shared = SharedNodes::find(all, task.results, task.variable, SharedNodes::Common::slopes);
    using Key = std::tuple<std::shared_ptr<const SharedNodes>, std::shared_ptr<const PeriodicNodes>,
                           std::vector<SideCells::Domain>>;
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
        TripletYOLVector expected =
            onFaces.empty() ? OuterFaces::findMeans(*task.meshes[i], gradients.atVertices[i]) : onFaces;
        std::vector<GuessedHeat> guessed;
        const std::vector<OuterFaces::Slope> slopes = balances.findSlopes(i, faceSets[i].passed, expected, guessed);
        task.meshes[i]->getKept<GuessedHeatByVariable>()[task.variable] = std::move(guessed);
        if (slopes.empty())
            continue;
        onFaces = std::move(expected);
        correctAcross(slopes, *task.meshes[i], gradients.atVertices[i], onFaces);
    }
}

} // namespace yol
