/*
 * Estimates the heat flow through joints of conducting solids in two ways: by the heat balance of
 * the cell beyond, and by the temperatures and resistances on both sides. Joint sums up how far
 * the two differ over many faces, which decides the way to believe. From this, learn() gives cells
 * with a single open face the heat they make by volume, while findSingleCells() settles the flows
 * at layers one cell thick. Both get their pairs of flows from findFlows().
 */
#include "Corvane/src/variables/ThinLayers.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

// What all faces of a joint tell together.
class ThinLayers::Joint {
  public:
    // Differences keep their signs, so scatter among the faces cancels out while a steady
    // difference adds up. Sizes are summed without signs and can't cancel.
    void add(const Flows& flows) {
        apart_ += flows.byHeat - flows.byTemperature;
        rounding_ += flows.rounding;
        size_ += std::abs(flows.byHeat);
    }
    bool isSure() const { return std::abs(apart_) <= alike * size_ + rounding_; } // both ways tell the same
    // With a size of 100 and a rounding of 1, a difference up to 6 is sure and one above 41 is far
    // apart. Between them, or with NaN, neither holds.
    bool isFarApart() const { return std::abs(apart_) > far * size_ + rounding_; }

  private:
    static constexpr double alike = 0.05, far = 0.4; // coarse prisms are off by up to a third
    double apart_ = 0, rounding_ = 0, size_ = 0;
};

// NaN in `made` marks a cell without an answer. The check of `facing` comes first because it is
// used as an index at the end.
bool ThinLayers::mayBeTold(const SideCells::Open& open, const std::vector<float>& made) const {
    return open.facing != SideCells::none && std::isnan(made[open.cell]) && inside_.isConducting[open.cell] &&
           inside_.isConducting[sides_.opens[open.facing].cell];
}

bool ThinLayers::areOpenQuestions(const std::vector<float>& made) const {
    return std::ranges::any_of(sides_.opens, [&](const SideCells::Open& open) { return mayBeTold(open, made); });
}

// By temperature, the flow is the one that, with the flow beyond, makes up the drop that the
// direct flow has over both resistances. With direct 10, beyond -4, and resistances 1 here and 2
// beyond, it is 10 + 6 * 2 = 22, as 22 * 1 + 4 * 2 equals 10 * 3. By heat it is just 4.
ThinLayers::Flows ThinLayers::findFlows(const Way& way) {
    // Temperatures are stored as floats; a step of that size over the smaller resistance is the
    // flow that rounding alone may feign.
    constexpr double exactness = std::numeric_limits<float>::epsilon();
    return {-way.beyond, way.direct + (way.beyond + way.direct) * way.resistanceBeyond / way.resistance, way.direct,
            exactness * std::abs(way.temperature) / std::min(way.resistance, way.resistanceBeyond)};
}

ThinLayers::Flows ThinLayers::findFlowsOfOpen(size_t open, double direct, double beyond) const {
    const std::span<const SideCells::Link> links = sides_.linksIntoSolids(open);
    // Without a link there are no lengths to get resistances from. Such a face adds to the size of
    // its joint but not to the difference.
    if (links.empty())
        return {-beyond, -beyond, -beyond, 0};
    const SideCells::Open& own = sides_.opens[open];
    // Lengths count square to the face: 3 with a share of 0.25 in the own cell leaves 0.75 here
    // and 2.25 beyond.
    const double way = TripletD(links[0].way).dot(TripletD(own.area)) / double(own.area.length()),
                 inOwn = double(links[0].inOwn) * way;
    return findFlows({direct, beyond, inOwn / double(inside_.acrossOpens[open]),
                      (way - inOwn) / double(inside_.acrossOpens[own.facing]), double(inside_.values[own.cell])});
}

bool ThinLayers::learn(const std::vector<float>& balanced, const std::vector<float>& flows,
                       const std::vector<CellFlows::Gain>& gains, std::vector<float>& made) const {
    struct Cell {
        uint32_t number;
        double byHeat, byTemperature, byFlow; // made, by volume
    };
    struct Side { // of a joint
        Joint joint{};
        std::vector<Cell> cells{};
        double byHeat = 0, byTemperature = 0; // squares of what is made
    };
    std::map<std::pair<uint32_t, uint32_t>, Side> sides; // by joint and mesh
    const std::vector<float> direct = inside_.findDirectFlows();
    for (size_t i = 0; i < balanced.size(); ++i) {
        const SideCells::Open& open = sides_.opens[i];
        // The balance of a cell yields one unknown, so a second open face would leave it
        // undecided. This also puts each cell into just one side.
        if (!mayBeTold(open, made) || sides_.opensOf(open.cell).size() > 1 || !sides_.isKnown(open.cell))
            continue;
        const Flows ways = findFlowsOfOpen(i, double(direct[i]), double(balanced[open.facing]));
        // What leaves through the face less the net gain, by volume: a flow of 5 through an area
        // of 2 with a net gain of 4 in a volume of 3 makes (10 - 4) / 3 = 2.
        const auto findMade = [&](double flow) {
            return (flow * double(open.area.length()) - double(gains[open.cell].net)) /
                   double(sides_.cells[open.cell].volume);
        };
        const Cell cell{open.cell, findMade(ways.byHeat), findMade(ways.byTemperature),
                        findMade(-double(flows[open.facing]))};
        // One NaN among the three makes the sum NaN.
        if (std::isnan(cell.byHeat + cell.byTemperature + cell.byFlow))
            continue;
        Side& side = sides[{open.joint, sides_.cells[open.cell].mesh}];
        side.joint.add(ways);
        side.cells.push_back(cell);
        side.byHeat += cell.byHeat * cell.byHeat;
        side.byTemperature += cell.byTemperature * cell.byTemperature;
    }
    // A joint that makes heat, or a solid that conducts better than is known, looks by the heat as if the layer made
    // it. Where it makes some indeed, or the joint is coated, the temperature tells no less of it.
    constexpr double nearlyNothing = 0.1; // of squares
    const bool isAnySure = std::ranges::any_of(sides, [](const auto& one) { return one.second.joint.isSure(); });
    for (const auto& [place, side] : sides) {
        // A tenth of the squares is about a third of the amounts. The temperature is believed only
        // if it leaves that little to be made; otherwise the plain flow beyond decides.
        const bool isToldByTemperature = side.joint.isFarApart() && side.byTemperature < nearlyNothing * side.byHeat;
        for (const Cell& cell : side.cells)
            // Others learn from the cells of those that are sure, but prisms tell each other little.
            if (side.joint.isSure() || !isAnySure || sides_.cells[cell.number].isSplit)
                made[cell.number] = float(isToldByTemperature ? cell.byTemperature : cell.byFlow);
    }
    // True means that at least one cell got its value: those of a sure side do, and if no side is
    // sure, all do.
    return !sides.empty();
}

// The mirror image of findFlowsOfOpen(): the open face belongs to the cell beyond, so the direct
// flow changes its sign and the rest of the link lies in the layer. Needs a link, which the caller
// checks.
ThinLayers::Flows ThinLayers::findFlowsOfSingleCell(size_t openBeyond, double direct, double beyond) const {
    const SideCells::Open& open = sides_.opens[openBeyond];
    const SideCells::Link& link = sides_.linksIntoSolids(openBeyond)[0];
    const TripletD normal = TripletD(open.area) / double(open.area.length());
    const double way = TripletD(link.way).dot(normal), inLayer = (1 - double(link.inOwn)) * way;
    return findFlows({-direct, beyond, inLayer / inside_.findAcross(link.cell, normal).conductivity,
                      (way - inLayer) / double(inside_.acrossOpens[openBeyond]), double(inside_.values[link.cell])});
}

std::vector<ThinLayers::FaceOfSingleCell> ThinLayers::findFacesOfSingleCells(const std::vector<float>& flows) const {
    std::vector<FaceOfSingleCell> faces;
    const std::vector<float> direct = inside_.findDirectFlows();
    for (uint32_t i = 0; i < flows.size(); ++i) {
        const SideCells::Open& open = sides_.opens[i];
        const std::span<const SideCells::Link> links = sides_.linksIntoSolids(i);
        const auto isBefore = [&](const SideCells::Open& other) {
            return SideCells::cosine(other.area, open.area) < -SideCells::sameSide;
        };
        // That of a thicker solid would be open, too.
        if (links.size() == 1 && !std::isnan(flows[i] + direct[i]) &&
            std::ranges::none_of(sides_.opensOf(links[0].cell), isBefore))
            faces.push_back({links[0].cell, i, findFlowsOfSingleCell(i, double(direct[i]), double(flows[i]))});
    }
    // findLayers() relies on the faces of a cell standing together.
    std::ranges::stable_sort(faces, {}, &FaceOfSingleCell::cell);
    return faces;
}

ThinLayers::Layers ThinLayers::findLayers(const std::vector<FaceOfSingleCell>& faces) const {
    Layers layers;
    for (size_t first = 0, last = 0; first < faces.size(); first = last) {
        while (last < faces.size() && faces[last].cell == faces[first].cell)
            ++last;
        // A layer passes heat from one side to the other, so cells with one face, or more than
        // two, can't be balanced this way.
        if (last - first != 2)
            continue;
        std::array both{&faces[first], &faces[first + 1]};
        const auto jointOf = [&](const FaceOfSingleCell* face) { return sides_.opens[face->open].joint; };
        // Ordered by joint, so that cells between the same two joints share a key whichever face
        // came first. The layers point into `faces`, which must outlive them unchanged.
        std::ranges::sort(both, {}, jointOf);
        layers[{jointOf(both[0]), jointOf(both[1])}].push_back(both);
    }
    return layers;
}

// The right ways are those by which a layer passes on what comes in, if no others do so.
ThinLayers::SingleCells ThinLayers::findSingleCells(const std::vector<float>& flows) const {
    const std::vector<FaceOfSingleCell> faces = findFacesOfSingleCells(flows);
    std::map<uint32_t, Joint> joints;
    for (const FaceOfSingleCell& face : faces)
        joints[sides_.opens[face.open].joint].add(face.flows);
    std::map<uint32_t, Told> told;
    for (const auto& [number, joint] : joints)
        if (joint.isSure())
            told[number] = &Flows::byBoth;
    // A settled joint offers one way, an open one two. As `told` grows from layer to layer, an
    // answer found for one narrows the choice for those after it.
    const auto findWays = [&](uint32_t joint) {
        return told.contains(joint) ? std::vector{told[joint]} : std::vector{&Flows::byHeat, &Flows::byTemperature};
    };
    for (const auto& [between, cells] : findLayers(faces)) {
        constexpr double little = 0.1; // beside what passes
        std::vector<std::array<Told, 2>> right;
        for (const Told one : findWays(between[0]))
            for (const Told other : findWays(between[1])) {
                // Signed flows of both faces cancel if the layer passes everything on. With 10 and
                // -9.5 on equal areas of 1, 0.5 is made and 9.75 passes, which is below a tenth
                // and fits.
                double made = 0, passing = 0;
                for (const auto& [a, b] : cells) {
                    const double area = double(sides_.opens[a->open].area.length());
                    made += (a->flows.*one + b->flows.*other) * area;
                    passing += (std::abs(a->flows.*one) + std::abs(b->flows.*other)) / 2 * area;
                }
                if (std::abs(made) < little * passing)
                    right.push_back({one, other});
            }
        // If several pairs of ways fit, or none does, the layer settles nothing.
        if (right.size() == 1)
            for (size_t side = 0; side < 2; ++side)
                told[between[side]] = right[0][side];
    }
    SingleCells found;
    for (const FaceOfSingleCell& face : faces) {
        const SideCells::Open& open = sides_.opens[face.open];
        const SideCells::Cell &own = sides_.cells[face.cell], &beyond = sides_.cells[open.cell];
        const auto way = told.find(open.joint);
        // Joints without an answer are reported by mesh only if their ways lie far apart. Those
        // where both ways agree get no entry in the flows.
        if (way == told.end()) {
            if (joints[open.joint].isFarApart())
                found.untold.insert(own.mesh);
        } else if (way->second != &Flows::byBoth)
            found.flows[{own.mesh, own.element, beyond.mesh, beyond.element}] = float(face.flows.*way->second);
    }
    return found;
}

} // namespace yol
