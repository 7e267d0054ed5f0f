#include "Corvane/src/gradients/FlowBalances.h"

#include "Corvane/src/gradients/CarriedByMost.h"
#include "Corvane/src/gradients/CarryingFlow.h"
#include "Corvane/src/gradients/DividedOutflows.h"
#include "Corvane/src/gradients/EnteringFlow.h"
#include "Corvane/src/gradients/EvenWalls.h"
#include "Corvane/src/gradients/findRowsUnderEddies.h"
#include "Corvane/src/gradients/FlowSources.h"
#include "Corvane/src/gradients/FrictionInCells.h"
#include "Corvane/src/gradients/GradientsInCopies.h"
#include "Corvane/src/gradients/joinMeshesOfFlows.h"
#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/ValuesOverTime.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/LastUsed.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <set>
#include <tuple>

namespace yol {

namespace {

class FlowBalances {
  public:
    // `flows`: of each mesh; see joinMeshesOfFlows. All cells of a flow tell together what it takes along.
    FlowBalances(CarryingFlow& flow, const EnteringFlow& entering, const std::vector<SidesOfFlow>& faceSets,
                 const std::vector<GivenValues>& given, const std::vector<uint32_t>& flows, const GradientTask& task)
        : sides_(flow.sides), variable_(task.variable),
          isTemperature_(SharedNodes::isTemperature(variable_, task.results)), flow_(flow), entering_(entering),
          faceSets_(faceSets), given_(given), flows_(flows), moreByOther_(flow_.rates.size()),
          gains_(flow_.spreading.findGains(sides_.balanced)) {
        for (uint32_t m = 0; m < sides_.domains.size(); ++m)
            if (sides_.domains[m].mesh && task.sources[m]->viscosity && isTemperature_ &&
                ConductivityOfDomain(*sides_.domains[m].mesh).isKnown())
                addFriction(m);
        findRates(task);
        rows_ = findRowsUnderEddies(flow_, entering_);
        for (uint32_t m = 0; m < sides_.domains.size(); ++m)
            if (sides_.domains[m].mesh && !told_.contains(flows_[m]))
                told_.emplace(flows_[m], findTold(flows_[m]));
    }

    // The part of what spreads in the flows that nothing tells; all of it where eddies carry most.
    double findLeft() const {
        double sum = 0;
        for (const auto& [flow, told] : told_)
            sum += told.left;
        return sum / double(told_.size());
    }

    struct OnSides {                  // of one mesh, by outer face
        std::vector<double> outwards; // slopes; unknown where the cells don't agree
        std::vector<GuessedHeat> guessed;
        WallsAtGiven atGiven{};
    };
    // `expected`: the slopes on the outer faces of each mesh.
    std::vector<OnSides> findSlopes(const std::vector<TripletYOLVector>& expected) const {
        std::vector<OnSides> found(expected.size());
        std::vector<BalancedFace> balanced;
        for (uint32_t m = 0; m < found.size(); ++m) {
            if (!sides_.domains[m].mesh)
                continue;
            const Told& told = told_.at(flows_[m]);
            found[m] = takeUnderEddies(m, told);
            if (told.isOnlySpreading)
                takeSpreading(m, expected[m], found[m].outwards);
            else if (told.carried)
                addBalanced(m, *told.carried, expected[m], found[m].outwards, balanced);
        }
        evenOutWalls(balanced);
        for (const BalancedFace& face : balanced)
            take(face, found[sides_.cells[face.open->cell].mesh]);
        takeGivenOnWalls(expected, found);
        takeGivenAtInlets(found);
        return found;
    }

  private:
    static constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
    using ByScheme = CarriedByMost::ByScheme;
    using Row = LayersUnderEddies::Row;
    static constexpr double nearlyAlike = 0.3; // what may be left over where places tell nearly the same
    struct Carried {
        FlowSources sources;
        size_t scheme = 0; // where the cells don't tell what is made
    };
    struct Told { // by the cells of a flow
        std::vector<LayersUnderEddies::Slope> underEddies{};
        std::vector<uint32_t> thick{}; // the open faces behind which the cells are so
        std::optional<Carried> carried{};
        bool isOnlySpreading = false;
        double left = 1; // by most of the cells
    };
    struct Balance { // slopes by area, outwards
        double wanted;
        double unsure;   // what is made in the cell is a guess, and may be none or twice as much
        double byOther;  // how much more the former would be by the other rate of change
        double warming;  // the cell, as the values change
        ByScheme others; // how much more the former would be if the solver took what the flow carries by these
        double left;     // the part of all that the cells inside don't tell
        double inexact;  // that part of all that passes the cell, and what may have come in otherwise
    };
    struct BalancedFace {
        const SideCells::Open* open;
        Balance balance;
        double part;               // of that
        double expected, outwards; // slopes
    };

    uint32_t flowIn(size_t cell) const { return flows_[sides_.cells[cell].mesh]; }

    Told findTold(uint32_t flow) const {
        constexpr double notable = 0.02, rounding = 0.001; // parts of what spreads; a reaction comes to more
        const FlowSources fitted = findSources(flow);
        const std::optional<Carried> byMost = findCarriedByMost(flow);
        // Eddies carry far more through the cells inside than the flow takes along there. Where that tells nearly all,
        // there are none, though the layers at a round wall may look so.
        const bool isLaminar = byMost && byMost->sources.left < nearlyAlike;
        Told told =
            isLaminar ? Told() : findUnderEddies(flow, fitted.areTold() ? std::optional(fitted.left) : std::nullopt);
        told.left = byMost ? byMost->sources.left : 1;
        std::optional<Carried>& carried = told.carried;
        const double staying = told.underEddies.empty() ? findPartThatStays(flow) : 1;
        if (told.underEddies.empty() && !(staying < notable))
            carried = byMost;
        if (fitted.areTold() && (!carried || fitted.left < carried->sources.left + rounding)) // as the flow makes heat
            carried = Carried{fitted};
        if (const auto used = told.underEddies.empty() && !isTemperature_
                                  ? findUsedUp(flow, carried ? carried->sources.left : 1)
                                  : std::nullopt)
            carried = Carried{*used};
        // Heat may come from metal or from another flow, which tell more of it.
        told.isOnlySpreading = !carried && !isTemperature_ && staying < rounding;
        if (carried && !carried->sources.isCarried)
            carried.reset();
        return told;
    }

    // What friction makes in the cells, which is much in melts and oils.
    void addFriction(uint32_t mesh) {
        if (!isFrictionNotable(flows_[mesh]))
            return;
        const FrictionInCells friction(sides_, mesh, flow_.velocities, flow_.viscosities);
        for (size_t i = 0; i < gains_.size(); ++i)
            if (sides_.cells[i].mesh == mesh)
                gains_[i].net += float(friction.findHeat(i) * double(sides_.cells[i].volume));
    }
    bool isFrictionNotable(uint32_t flow) const {
        constexpr float little = 1e-3f; // beside what they conduct
        float coldest = std::numeric_limits<float>::infinity(), warmest = -coldest, most = 0;
        for (size_t i = 0; i < gains_.size(); ++i)
            if (flowIn(i) == flow && sides_.isKnown(i)) {
                coldest = std::min(coldest, flow_.spreading.values[i]);
                warmest = std::max(warmest, flow_.spreading.values[i]);
                most = std::max(most, flow_.viscosities[i] * flow_.velocities[i].dot(flow_.velocities[i]) /
                                          flow_.spreading.conductivities[i]);
            }
        return most > little * (warmest - coldest);
    }

    void findRates(const GradientTask& task) {
        std::vector<ValuesOverTime::Rate> told(flow_.rates.size());
        std::set<uint32_t> changing; // flows
        for (uint32_t m = 0; m < sides_.domains.size(); ++m)
            if (const DomainGeometry* mesh = sides_.domains[m].mesh; mesh && haveRatesInFlow(*mesh, task.results)) {
                readRates(m, {task.variable, *mesh, task.results}, told);
                changing.insert(flows_[m]);
            }
        for (const uint32_t flow : changing)
            takeRates(flow, told);
    }
    void readRates(uint32_t mesh, const ValuesOverTime& overTime, std::vector<ValuesOverTime::Rate>& told) const {
        const NumberedElements elements(*sides_.domains[mesh].mesh);
        parallelFor(told.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (sides_.cells[i].mesh == mesh)
                    told[i] = overTime(elements[sides_.cells[i].element]);
        });
    }
    void takeRates(uint32_t flow, const std::vector<ValuesOverTime::Rate>& told) {
        const auto take = [&](RateInFlow rate) {
            for (size_t i = 0; i < told.size(); ++i)
                if (flowIn(i) == flow)
                    flow_.rates[i] = rate ? float(told[i].*rate) : 0;
        };
        const RateInFlow chosen = chooseRate([&](RateInFlow rate) {
            take(rate);
            return findSources(flow).left;
        });
        take(chosen);
        for (size_t i = 0; chosen && i < told.size(); ++i)
            if (flowIn(i) == flow)
                moreByOther_[i] = float(told[i].*findOther(chosen) - told[i].*chosen);
    }

    double findSpreadingIn(const SideCells::Open& opening, double value) const {
        const double size = double(opening.area.length()), across = double(opening.toMiddle.dot(opening.area)) / size;
        return (value - double(flow_.spreading.values[opening.cell])) / across * size *
               double(flow_.spreading.conductivities[opening.cell]);
    }

    void forInside(uint32_t flow, auto visit) const {
        for (size_t i = sides_.atSides; i < sides_.balanced; ++i) {
            if (flowIn(i) != flow || sides_.cells[i].isTetrahedron)
                continue;
            if (const double gain = double(gains_[i].net), carried = flow_.findCarried(i, flow_.spreading.slopes[i]);
                !std::isnan(gain + carried))
                visit(i, gain, carried, double(sides_.cells[i].volume));
        }
    }
    // Of what spreads into the cells; hardly any where it only goes on from one to the next, whatever the flow does.
    double findPartThatStays(uint32_t flow) const {
        double all = 0, passing = 0;
        forInside(flow, [&](size_t cell, double gain, double, double) {
            all += std::abs(gain);
            passing += double(gains_[cell].all);
        });
        return all / passing;
    }
    // Where nothing stays, all that comes into a cell leaves it through its sides.
    void takeSpreading(uint32_t mesh, const TripletYOLVector& expected, std::vector<double>& outwards) const {
        const std::vector<float> untold(sides_.opens.size(), unknown), made(untold.size());
        std::vector<float> out(sides_.atSides, unknown), byArea = untold;
        for (size_t i = 0; i < untold.size(); ++i)
            if (const SideCells::Open& open = sides_.opens[i]; sides_.cells[open.cell].mesh == mesh) {
                out[open.cell] = gains_[open.cell].net;
                byArea[i] = -expected[open.face].dot(open.area) / open.area.length();
            }
        byArea = DividedOutflows::find(sides_, {out, gains_, untold, byArea, made}, nullptr);
        for (size_t i = 0; i < byArea.size(); ++i)
            if (!std::isnan(byArea[i]))
                outwards[sides_.opens[i].face] = -double(byArea[i]);
    }
    std::optional<Carried> findCarriedByMost(uint32_t flow) const {
        std::vector<CarriedByMost::Cell> inside(sides_.balanced);
        forInside(flow, [&](size_t cell, double gain, double, double) { inside[cell].gain = gain; });
        parallelFor(inside.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (inside[i].gain != 0)
                    inside[i].carried = flow_.findCarriedThroughFaces(i, entering_);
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
    FlowSources findSources(uint32_t flow) const {
        return FlowSources::find([&](auto visit) {
            forInside(flow, [&](size_t, double gain, double carried, double volume) { visit(gain, carried, volume); });
        });
    }
    std::optional<FlowSources> findUsedUp(uint32_t flow, double leftByOthers) const {
        const auto forContents = [&](auto visit) {
            forInside(flow, [&](size_t cell, double gain, double carried, double volume) {
                visit(gain, carried, volume * double(flow_.spreading.values[cell]));
            });
        };
        return FlowSources::findUsedUp(forContents, leftByOthers);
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
    // Where both rates differ the wall has changed at once, and what that changes comes from there in a wave.
    double findMade(size_t cell, const FlowSources& sources) const {
        const auto findAmount = [&](size_t i) {
            const auto volume = double(sides_.cells[i].volume);
            return sources.findAmount(volume, volume * double(flow_.spreading.values[i]));
        };
        constexpr float clearly = 0.2f;
        const bool isSudden = std::abs(moreByOther_[cell]) > clearly * std::abs(flow_.rates[cell]);
        const auto findInside = [&](size_t i) {
            return (sources.carried * flow_.findCarried(i, flow_.spreading.slopes[i]) - double(gains_[i].net)) /
                   findAmount(i);
        };
        if (const auto made = sources.made && isSudden ? goOnFromInside(cell, findInside) : std::nullopt)
            return *made * findAmount(cell);
        return findAmount(cell) * sources.findMadeBeside([&](auto visit) {
            for (const SideCells::Link& link : sides_.linksOf(cell))
                if (const size_t i = link.cell;
                    i >= sides_.atSides && i < sides_.balanced && !std::isnan(gains_[i].net))
                    visit(double(gains_[i].net), flow_.findCarried(i, flow_.spreading.slopes[i]), findAmount(i));
        });
    }
    // How much more a cell at walls would take up, beside those farther inside, by the other rate.
    double findMoreTakenUp(size_t cell) const {
        const auto find = [&](size_t i) { return double(flow_.densities[i] * moreByOther_[i]); };
        return (find(cell) - goOnFromInside(cell, find).value_or(0)) * double(sides_.cells[cell].volume);
    }

    // Of a cell at walls, which it finds, too. None where the cells around don't tell it.
    std::optional<Balance> findBalance(size_t cell, const Carried& told,
                                       std::vector<const SideCells::Open*>& walls) const {
        const auto& [sources, scheme] = told;
        Triplet slope = flow_.spreading.slopes[cell];
        const double made = findMade(cell, sources);
        double in = double(gains_[cell].net) + made;
        walls.clear();
        bool isSudden = false;
        double untold = 0; // of what comes in
        for (const SideCells::Open& open : sides_.opensOf(cell))
            if (!entering_.passes(open))
                walls.push_back(&open);
            else if (const std::optional<double> value = entering_.findValue(open)) {
                isSudden = true;
                in += findSpreadingIn(open, *value);
            } else {
                slope = entering_.findSlope(open);
                in += double(slope.dot(open.area) * flow_.spreading.conductivities[cell]);
                untold += entering_.findUntold(open);
            }
        ByScheme others = flow_.findCarriedThroughFaces(cell, entering_);
        const double carried = sources.carried * (!sources.made ? others[scheme]
                                                  : isSudden    ? others[CarriedByMost::betweenCells]
                                                                : flow_.findCarried(cell, slope));
        if (std::isnan(carried - in))
            return std::nullopt;
        const auto conductivity = double(flow_.spreading.conductivities[cell]);
        for (double& other : others)
            other = (sources.carried * other - carried) / conductivity;
        return Balance{(carried - in) / conductivity,
                       sources.unsureMade * std::abs(made) / conductivity,
                       sources.carried * findMoreTakenUp(cell) / conductivity,
                       sources.carried * flow_.findTakenUp(cell) / conductivity,
                       others,
                       sources.left,
                       (sources.left * (double(gains_[cell].all) + sources.carried * flow_.findPassing(cell)) +
                        sources.carried * untold) /
                           conductivity};
    }

    // Where eddies don't tell them already.
    void addBalanced(uint32_t mesh, const Carried& carried, const TripletYOLVector& expected,
                     const std::vector<double>& known, std::vector<BalancedFace>& faces) const {
        std::vector<const SideCells::Open*> walls;
        for (size_t i = 0; i < sides_.atSides; ++i)
            if (sides_.cells[i].mesh == mesh && !sides_.cells[i].isTetrahedron)
                if (const std::optional<Balance> balance = findBalance(i, carried, walls))
                    share(*balance, walls, expected, [&](const SideCells::Open& open, double outwards, double part) {
                        const auto area = double(open.area.length());
                        if (std::isnan(known[open.face]))
                            faces.push_back({&open, *balance, part, double(expected[open.face].dot(open.area)) / area,
                                             outwards / area});
                    });
    }
    using Wall = std::pair<uint32_t, std::string_view>; // by flow and boundary
    // None in joints.
    std::optional<Wall> findWall(const SideCells::Open& open) const {
        const uint32_t mesh = sides_.cells[open.cell].mesh;
        const auto found = faceSets_[mesh].boundaries.find(open.faceSet);
        return found != faceSets_[mesh].boundaries.end() ? std::optional(Wall(flows_[mesh], found->second))
                                                         : std::nullopt;
    }
    void evenOutWalls(std::vector<BalancedFace>& faces) const {
        std::map<Wall, std::vector<BalancedFace*>> walls;
        for (BalancedFace& face : faces)
            if (const std::optional<Wall> wall = findWall(*face.open))
                walls[*wall].push_back(&face);
        std::vector<BesideWall> beside;
        for (const auto& [wall, ofWall] : walls) {
            beside.clear();
            for (const BalancedFace* face : ofWall) {
                beside.push_back(findBeside(*face->open));
                beside.back().outwards = face->outwards;
                beside.back().unsure = face->balance.inexact / beside.back().area;
            }
            evenOut(beside);
            for (size_t i = 0; i < beside.size(); ++i)
                ofWall[i]->outwards = beside[i].outwards;
        }
    }
    // Along a wall that is kept at one temperature it hardly changes in the first cells, wherever their middles lie.
    BesideWall findBeside(const SideCells::Open& open) const {
        const auto area = double(open.area.length());
        return {.value = double(flow_.spreading.values[open.cell]),
                .toWall = double(open.toMiddle.dot(open.area)) / area,
                .area = area};
    }

    struct GivenFace { // of a wall of which the file tells the value
        const SideCells::Open* open;
        double outwards; // the slope from its cell to that
    };
    const Row& rowOf(const SideCells::Open& open) const { return rows_[size_t(&open - sides_.opens.data())]; }
    // Solvers differ in how they find what flows into tetrahedra.
    std::map<Wall, std::vector<GivenFace>> findGivenFaces() const {
        std::map<Wall, std::vector<GivenFace>> walls;
        for (const SideCells::Open& open : sides_.opens) {
            const SideCells::Cell& cell = sides_.cells[open.cell];
            const std::optional<Wall> wall = findWall(open);
            if (!wall || !given_[cell.mesh].has(open.faceSet) || !sides_.isKnown(open.cell) || cell.isTetrahedron)
                continue;
            const OuterFaces& faces = OuterFaces::of(*sides_.domains[cell.mesh].mesh);
            const BesideWall beside = findBeside(open);
            if (const float given = given_[cell.mesh].find(open.faceSet, faces[open.face]); isDefined(given))
                walls[*wall].push_back({&open, (double(given) - beside.value) / beside.toWall});
        }
        return walls;
    }
    double findConductance(const SideCells::Open& open) const {
        return double(open.area.length() * flow_.spreading.conductivities[open.cell]);
    }
    // The part of how the slopes change from cell to cell that these don't tell. Where they tell nothing, most of the
    // layer may lie within the first ones.
    static double findUntold(const Told& told) {
        constexpr double underEddies = 0.1, farMore = 5;
        if (!told.underEddies.empty())
            return underEddies;
        return told.carried ? told.left : farMore;
    }
    // Solvers also leave there what a run began with, or what lies behind a wall that isn't in the mesh, as paint or
    // glass. Where the temperature changes evenly towards the wall the cells tell surely what flows there, and another
    // heat isn't the wall's. The more the slopes change between them, and the less they tell why, the more it may be.
    bool isKeptAtGiven(const std::vector<GivenFace>& wall, const std::vector<TripletYOLVector>& expected,
                       const std::vector<OnSides>& found) const {
        constexpr double most = 3;
        double all = 0, more = 0;       // that the cells tell
        double steeper = 0, change = 0; // than between the first cells, and behind these
        for (const auto& [open, given] : wall) {
            const uint32_t mesh = sides_.cells[open->cell].mesh;
            const auto& steps = rowOf(*open).steps;
            const double conductance = findConductance(*open), balanced = found[mesh].outwards[open->face],
                         byNodes = double(expected[mesh][open->face].dot(open->area) / open->area.length()),
                         told = std::isnan(balanced) ? byNodes : balanced;
            all += conductance * told;
            more += conductance * (given - told);
            steeper += conductance * (std::copysign(given, given * told) - std::abs(steps[0].slope));
            change += conductance * std::abs(steps[0].slope - steps[1].slope);
        }
        const Told& byCells = told_.at(flowIn(wall.front().open->cell));
        // Flat prisms don't lie straight behind each other, and solvers differ in what flows into them. There it counts
        // where it is clearly another one that a wall may have: behind paint it is more.
        if (std::ranges::none_of(wall, [&](const GivenFace& face) { return rowOf(*face.open).area > 0; })) {
            constexpr double nearlyNone = 0.04, half = 0.5;
            const double apart = std::abs(more / all);
            return apart > nearlyNone && apart < half && (more * all < 0 || !byCells.carried);
        }
        const double untold = findUntold(byCells);
        return steeper > 0 && std::abs(more) < most * untold * change;
    }
    // So much flows there in what the solver has balanced.
    void takeGivenOnWalls(const std::vector<TripletYOLVector>& expected, std::vector<OnSides>& found) const {
        for (const auto& [wall, faces] : findGivenFaces())
            if (isKeptAtGiven(faces, expected, found))
                for (const auto& [open, slope] : faces) {
                    OnSides& sides = found[sides_.cells[open->cell].mesh];
                    GuessedHeat& heat = sides.guessed[open->face];
                    heat = {.heat = float(slope * findConductance(*open)), .passing = heat.passing};
                    sides.outwards[open->face] = slope;
                    sides.atGiven.insert(open->faceSet);
                }
    }
    // Against the flow as much spreads out there, as heat from a flame does into the plate of its burner.
    void takeGivenAtInlets(std::vector<OnSides>& found) const {
        for (const SideCells::Open& open : sides_.opens) {
            const SideCells::Cell& cell = sides_.cells[open.cell];
            if (const auto given = entering_.findGiven(open);
                given && sides_.isKnown(open.cell) && !cell.isTetrahedron) {
                const BesideWall beside = findBeside(open);
                found[cell.mesh].outwards[open.face] = (*given - beside.value) / beside.toWall;
            }
        }
    }
    void take(const BalancedFace& face, OnSides& sides) const {
        const SideCells::Open& open = *face.open;
        sides.outwards[open.face] = face.outwards;
        GuessedHeat& heat = sides.guessed[open.face];
        const float passing = heat.passing;
        heat = guess(face) * flow_.spreading.conductivities[open.cell];
        heat.passing = passing;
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

    // What flows through a wall with the conductivity 1.
    static GuessedHeat guess(const BalancedFace& face) {
        const Balance& balance = face.balance;
        const auto area = double(face.open->area.length());
        GuessedHeat heat{.heat = float(face.outwards * area),
                         .byNearest = float(face.part * balance.byOther),
                         .stored = float(face.part * balance.unsure),
                         .warming = float(face.part * balance.warming)};
        heat.others.back() = float(balance.left * (face.expected - face.outwards) * area);
        for (size_t i = 0; i < balance.others.size(); ++i)
            heat.others[i] = float(balance.left * face.part * balance.others[i]);
        return heat;
    }

    // None where what the flow takes along tells more of how the slopes change inside. `left`: what remains of that.
    Told findUnderEddies(uint32_t flow, const std::optional<double>& left) const {
        std::vector<Row> ofFlow;
        std::ranges::copy_if(rows_, std::back_inserter(ofFlow), [&](const Row& row) {
            return row.area > 0 && flowIn(sides_.opens[row.face].cell) == flow;
        });
        const LayersUnderEddies layers(ofFlow);
        Told told{layers.findSlopes(left.value_or(FlowSources::alike))};
        if (!told.underEddies.empty() || !left)
            told.thick = layers.findThick();
        return told;
    }
    OnSides takeUnderEddies(uint32_t mesh, const Told& told) const {
        const DomainGeometry& domain = *sides_.domains[mesh].mesh;
        const OuterFaces& outer = OuterFaces::of(domain);
        std::vector<CellFlows::Gain>& gains = domain.getKept<SpreadInFlow>()[variable_];
        gains.assign(outer.size(), {unknown, unknown});
        std::vector<float>& parts = domain.getKept<CarriedByEddies>()[variable_];
        parts.assign(outer.size(), 0);
        OnSides found{std::vector<double>(outer.size(), unknown), std::vector<GuessedHeat>(outer.size())};
        std::vector<double>& outwards = found.outwards;
        std::vector<GuessedHeat>& guessed = found.guessed;
        const auto isOfMesh = [&](uint32_t open) { return sides_.cells[sides_.opens[open].cell].mesh == mesh; };
        for (const auto& [open, slope, carried, others, untold] : told.underEddies) {
            if (!isOfMesh(open))
                continue;
            const uint32_t face = sides_.opens[open].face;
            outwards[face] = -slope;
            parts[face] = float(carried);
            GuessedHeat& heat = guessed[face];
            heat = {.heat = float(-slope), .stored = float(untold * std::abs(slope))};
            for (size_t i = 0; i < others.size(); ++i)
                heat.others[i] = float(slope - others[i]);
        }
        for (const SideCells::Open& open : sides_.opens)
            if (sides_.cells[open.cell].mesh == mesh) {
                guessed[open.face] =
                    guessed[open.face] * (open.area.length() * flow_.spreading.conductivities[open.cell]);
                guessed[open.face].passing = gains_[open.cell].all;
                gains[open.face] = {gains_[open.cell].net / open.size, gains_[open.cell].all / open.size};
            }
        for (const uint32_t open : told.thick)
            if (isOfMesh(open))
                parts[sides_.opens[open].face] = 1;
        return found;
    }

    const SideCells& sides_;
    const std::string& variable_;
    const bool isTemperature_;
    CarryingFlow& flow_;
    const EnteringFlow& entering_;
    const std::vector<SidesOfFlow>& faceSets_; // by mesh
    const std::vector<GivenValues>& given_;    // the same
    const std::vector<uint32_t>& flows_;
    std::vector<float> moreByOther_;     // how much faster the values change by the other rate
    std::vector<CellFlows::Gain> gains_; // what spreads into the cells
    std::vector<Row> rows_;              // by open face
    std::map<uint32_t, Told> told_;      // by flow
};

GivenValues readGiven(const GradientTask& task, size_t mesh, const SidesOfFlow& sides) {
    std::set<int> faceSets = sides.passed;
    faceSets.insert(sides.walls.begin(), sides.walls.end());
    return {*task.sources[mesh]->scalar, *task.meshes[mesh], faceSets};
}

CarryingFlow readFlow(const SideCells& sides, const GradientTask& task) {
    CarryingFlow flow(sides);
    const bool isTemperature = SharedNodes::isTemperature(task.variable, task.results);
    for (uint32_t m = 0; m < sides.domains.size(); ++m)
        if (sides.domains[m].mesh)
            flow.read(m, *task.sources[m], isTemperature);
    flow.spreading.start();
    return flow;
}

// As they are if the meshes have one shape.
struct FlowsInShape {
    FlowsInShape(std::shared_ptr<const SideCells> itsSides, const std::vector<SidesOfFlow>& faceSets,
                 const std::vector<GivenValues>& given, const std::vector<uint32_t>& flows, const GradientTask& task)
        : sides(std::move(itsSides)), flow(readFlow(*sides, task)), entering(flow, faceSets, given),
          balances(flow, entering, faceSets, given, flows, task) {}

    std::shared_ptr<const SideCells> sides;
    CarryingFlow flow;
    EnteringFlow entering;
    FlowBalances balances;
};

} // namespace

void balanceFlows(const GradientTask& task, Gradients& gradients) {
    std::vector<SideCells::Domain> domains(task.meshes.size());
    std::vector<SidesOfFlow> faceSets(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (task.sources[i] && task.sources[i]->velocity && task.sources[i]->inElements) {
            faceSets[i] = findSidesOfFlow(task, i);
            domains[i] = {task.meshes[i], true, faceSets[i].closed};
        }
    if (std::ranges::count(domains, nullptr, &SideCells::Domain::mesh) == std::ssize(domains))
        return;
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    const auto periodic = findPeriodicNodes(task);
    const auto shared = SharedNodes::find(all, task.results, task.variable, SharedNodes::Common::slopes);
    using Key = std::tuple<std::shared_ptr<const SharedNodes>, std::shared_ptr<const PeriodicNodes>,
                           std::vector<SideCells::Domain>>;
    using Known = LastUsed<Key, std::shared_ptr<const SideCells>>;
    const std::vector<uint32_t> flows = joinMeshesOfFlows(shared.get(), all.size());
    std::vector<GivenValues> given(task.meshes.size());
    for (size_t i = 0; i < given.size(); ++i)
        if (domains[i].mesh)
            given[i] = readGiven(task, i, faceSets[i]);
    std::unique_ptr<const FlowsInShape> best;
    for (const Revolution& shape : Revolution::findPossible(all)) {
        for (SideCells::Domain& domain : domains)
            domain.shape = shape;
        const auto& sides =
            getKept<std::map<int, Known>>(task.meshes)[shape.outwards].get({shared, periodic, domains}, [&] {
                const auto joints = JointFaces::find(all, shared, task.results);
                return std::make_shared<const SideCells>(domains, *joints, *joints, periodic);
            });
        auto inShape = std::make_unique<const FlowsInShape>(sides, faceSets, given, flows, task);
        if (!best || Revolution::isBetter(inShape->balances.findLeft(), best->balances.findLeft()))
            best = std::move(inShape);
    }
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    std::vector<TripletYOLVector> expected(domains.size());
    for (size_t i = 0; i < domains.size(); ++i)
        if (const TripletYOLVector& onFaces = gradients.corrected[i].onFaces; domains[i].mesh)
            expected[i] = onFaces.empty() ? OuterFaces::findMeans(*task.meshes[i], gradients.atVertices[i]) : onFaces;
    std::vector<FlowBalances::OnSides> onSides = best->balances.findSlopes(expected);
    for (size_t i = 0; i < domains.size(); ++i) {
        if (!domains[i].mesh)
            continue;
        task.meshes[i]->getKept<GuessedHeatByVariable>()[task.variable] = std::move(onSides[i].guessed);
        if (task.variable == "Temperature")
            task.meshes[i]->getKept<WallsAtGiven>() = std::move(onSides[i].atGiven);
        const OuterFaces& outer = OuterFaces::of(*task.meshes[i]);
        std::vector<OuterFaces::Slope> slopes;
        for (size_t face = 0; face < outer.size(); ++face)
            if (const double outwards = onSides[i].outwards[face]; !std::isnan(outwards))
                slopes.push_back({outer[face], outwards, 1});
        if (slopes.empty())
            continue;
        gradients.corrected[i].onFaces = std::move(expected[i]);
        correctAcross(slopes, *task.meshes[i], gradients.atVertices[i], gradients.corrected[i].onFaces);
    }
}

} // namespace yol
