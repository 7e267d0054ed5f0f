#include "Corvane/src/variables/SlopesInCells.h"

#include "Corvane/src/store/ElementsAround.h"
#include "Corvane/src/store/LinearFit.h"
#include "Corvane/src/store/OuterFaces.h"
#include "Corvane/src/variables/CellsBeyond.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr uint32_t none = CellsBeyond::none;
constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// Adds up the pairs of numbers that find(i) gives, with any number of threads to the same sums.
std::pair<double, double> addUp(size_t count, auto find) {
    constexpr size_t grain = 1 << 14;
    std::vector<std::pair<double, double>> blocks((count + grain - 1) / grain);
    parallelFor(count, grain, [&](size_t begin, size_t end) {
        auto& [first, second] = blocks[begin / grain];
        for (size_t i = begin; i < end; ++i) {
            const auto [one, other] = find(i);
            first += one;
            second += other;
        }
    });
    std::pair<double, double> sums;
    for (const auto& [first, second] : blocks) {
        sums.first += first;
        sums.second += second;
    }
    return sums;
}

// The cells of a solid with slopes that fit each other: from both sides of a face the temperature on it is the same.
class CellsOfSolid {
  public:
    explicit CellsOfSolid(const TemperatureInSolid& given)
        : given_(given), vertices_(given.mesh.getVertices()), outer_(OuterFaces::of(given.mesh)), beyond_(given.mesh),
          cells_(given.mesh.getNumElements()), slopes_(cells_.size()) {
        forCells(given.mesh, [&](uint32_t i, const Shape& cell) {
            const TripletD origin(vertices_[size_t(nodesOf(cell)[0])]);
            const float value = given.valueIn(cell),
                        conductivity = given.conductivityIn ? given.conductivityIn(cell) : 1;
            cells_[i] = {origin + wayToCentre(cell, vertices_, origin), isDefined(value) ? double(value) : unknown,
                         isDefined(conductivity) && conductivity > 0 ? double(conductivity) : unknown};
        });
    }

    // Whether one material meets another between tetrahedra: there slopes leap within the reach of a fit.
    bool areSplitAtContacts() const {
        constexpr double leap = 1.5;
        std::atomic<bool> isAny = false;
        forCells(given_.mesh, [&](uint32_t i, const Shape& cell) {
            for (int side = 0; cell.getType() == ShapeType::Tetrahedron && side < cell.getNumFaces(); ++side)
                if (const uint32_t next = beyond_.find(i, side);
                    next != none && cells_[i].conductivity > leap * cells_[next].conductivity)
                    isAny = true;
        });
        return isAny;
    }

    // A few rounds do, in long and flat cells some more.
    void settle() {
        constexpr int rounds = 12;
        constexpr double negligible = 0.01; // changes, beside the slopes
        fit(false);
        for (int round = 0; round < rounds; ++round)
            if (fit(true) < negligible)
                return;
    }

    // Solvers find the slopes in other ways, and their cells balance by these. What a cell gains or lacks by ours,
    // beside what all of them make, is a temperature a little off: it's far less than that differs from cell to cell.
    void balance() {
        constexpr double part = 0.7; // the next ones change, too
        ScratchList<Balance> balances(cells_.size());
        forCells(given_.mesh, [&](uint32_t i, const Shape& cell) { balances[i] = findBalance(i, cell); });
        const auto [gain, volume] = addUp(balances.size(), [&](size_t i) {
            return std::isfinite(balances[i].gain) ? std::pair(balances[i].gain, balances[i].volume)
                                                   : std::pair(0., 0.);
        });
        parallelFor(cells_.size(), 1 << 14, [&, common = gain / volume](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const Balance& own = balances[i];
                const double change = part * (own.gain - common * own.volume) / own.conductance;
                if (std::isfinite(change))
                    cells_[i].value += change;
            }
        });
        fit(true);
    }

    void writeMeans(TripletYOLVector& means) const {
        forCells(given_.mesh, [&](uint32_t i, const Shape& cell) {
            if (const TripletD slope = findMean(i, cell); std::isfinite(slope.dot(slope)))
                means[i] = Triplet(slope);
        });
    }

  private:
    struct Cell {
        TripletD middle;
        double value, conductivity;
    };
    struct Side {
        std::span<const LocalNode> corners;
        TripletD middle, normal;
        double size;
        double across;         // the way from the middle of the cell to that of the side: straight to it
        TripletD beside;       // and what is left
        uint32_t next;         // none: it's an outer one
        double outwards = 0;   // the slope there, on an outer one
        double part = 1;       // of what the temperature changes by to the next cell, up to the side
        TripletD besideNext{}; // as above, from the middle of the next cell
    };
    struct Balance {
        double gain, conductance, volume; // the second: into all cells beyond
    };

    // The area of a side and where its middle is.
    std::pair<TripletD, TripletD> measure(std::span<const LocalNode> corners, const int* nodes) const {
        if (corners.size() > 3) {
            const FacePolygon face(corners, nodes, vertices_.data());
            return {face.areaVector(), face.centreOfArea()};
        }
        const auto place = [&](size_t i) { return TripletD(vertices_[size_t(nodes[corners[i]])]); };
        const TripletD first = place(0), second = place(1), third = place(2);
        return {(second - first).cross(third - first) * 0.5, (first + second + third) * (1. / 3)};
    }

    void forSides(uint32_t number, const Shape& cell, auto visit) const {
        const Cell& own = cells_[number];
        const int* const nodes = cell.getVertices();
        for (int i = 0, count = cell.getNumFaces(); i < count; ++i) {
            const std::span<const LocalNode> corners = cell.getFace(i);
            const auto [area, middle] = measure(corners, nodes);
            const TripletD way = middle - own.middle;
            const double size = area.length();
            if (size == 0) // on an axis
                continue;
            const TripletD normal = area / (way.dot(area) < 0 ? -size : size);
            Side side{corners, middle, normal, size, way.dot(normal), {}, beyond_.find(number, i)};
            side.beside = way - normal * side.across;
            if (side.next == none)
                side.outwards = findOutwards({number, i}, cell, normal);
            else {
                const Cell& next = cells_[side.next];
                const TripletD wayFromNext = middle - next.middle;
                const double acrossNext = -wayFromNext.dot(normal);
                side.part = side.across / (side.across + acrossNext * own.conductivity / next.conductivity);
                side.besideNext = wayFromNext + normal * acrossNext;
            }
            visit(side);
        }
    }

    double findOutwards(const OuterFaces::Face& face, const Shape& cell, const TripletD& normal) const {
        if (!given_.onFaces.empty()) {
            const size_t number = outer_.find(face);
            const bool isKnown = number < given_.onFaces.size() && !given_.onFaces[number].isUndefined();
            return isKnown ? TripletD(given_.onFaces[number]).dot(normal) : unknown;
        }
        WeightedSumD sum;
        for (const LocalNode corner : cell.getFace(face.side))
            if (const Triplet& slope = given_.atNodes[size_t(cell.getVertex(corner))]; !slope.isUndefined())
                sum += {TripletD(slope), 1};
        return sum.weight > 0 ? TripletD(sum.mean()).dot(normal) : unknown;
    }

    // Fits each slope to those beyond, which at first count as the same. Returns how much the slopes change, beside
    // them.
    double fit(bool areKnownBeyond) {
        ScratchList<Triplet> found(slopes_.size());
        forCells(given_.mesh, [&](uint32_t i, const Shape& cell) {
            LinearFit fit;
            forSides(i, cell, [&](const Side& side) {
                TripletD way = side.normal * side.across;
                double change = side.outwards * side.across;
                if (side.next != none) {
                    way += side.beside * side.part;
                    change = (cells_[side.next].value - cells_[i].value) * side.part;
                    if (areKnownBeyond)
                        change += TripletD(slopes_[side.next]).dot(side.besideNext) * side.part;
                    else
                        way -= side.besideNext * side.part;
                }
                const double length = (side.middle - cells_[i].middle).length();
                if (!std::isnan(change) && length > 0)
                    fit.add(way / length, change / length);
            });
            fit.hold(1e-6); // where sides tell nothing
            TripletD slope;
            found[i] = fit.solve(slope, 0) ? Triplet(slope) : Triplet();
        });
        slopes_.swap(found);
        const auto [changes, all] = addUp(slopes_.size(), [&](size_t i) {
            const Triplet change = slopes_[i] - found[i];
            return std::pair(double(change.dot(change)), double(slopes_[i].dot(slopes_[i])));
        });
        return all > 0 ? std::sqrt(changes / all) : 0;
    }

    double findSlopeAcross(uint32_t number, const Side& side) const {
        if (side.next == none)
            return side.outwards;
        const double change = cells_[side.next].value + TripletD(slopes_[side.next]).dot(side.besideNext) -
                              cells_[number].value - TripletD(slopes_[number]).dot(side.beside);
        return change * side.part / side.across;
    }

    Balance findBalance(uint32_t number, const Shape& cell) const {
        Balance balance{};
        forSides(number, cell, [&](const Side& side) {
            const double conductance = side.size * cells_[number].conductivity;
            balance.gain += findSlopeAcross(number, side) * conductance;
            balance.volume += side.across * side.size / 3;
            if (side.next != none)
                balance.conductance += conductance * side.part / side.across;
        });
        return balance;
    }

    // More may flow through one end of a side than through the other, as the slopes at its corners tell. It's the same
    // from both cells, so that a layer of them still has what flows through it.
    TripletD findUnevenness(uint32_t number, const Shape& cell, const Side& side) const {
        TripletD sum;
        for (const LocalNode corner : side.corners) {
            const auto node = size_t(cell.getVertex(corner));
            if (given_.atNodes[node].isUndefined())
                return {};
            sum += (TripletD(vertices_[node]) - side.middle) * TripletD(given_.atNodes[node]).dot(side.normal);
        }
        const double own = cells_[number].conductivity, next = side.next == none ? own : cells_[side.next].conductivity;
        return sum * (side.size / 12 * 2 * next / (own + next)); // a twelfth for triangles and rectangles alike
    }

    // The sum over the sides of the ways to them, each times what flows there, is the mean of the flow.
    TripletD findMean(uint32_t number, const Shape& cell) const {
        const bool hasOppositeSides = cell.getType() == ShapeType::Hexahedron; // they are as uneven as each other
        TripletD sum;
        double volume = 0;
        forSides(number, cell, [&](const Side& side) {
            sum += (side.middle - cells_[number].middle) * (findSlopeAcross(number, side) * side.size);
            if (!hasOppositeSides)
                sum += findUnevenness(number, cell, side);
            volume += side.across * side.size / 3;
        });
        return sum * (1 / volume);
    }

    const TemperatureInSolid& given_;
    const TripletYOLVector& vertices_;
    const OuterFaces& outer_;
    CellsBeyond beyond_;
    std::vector<Cell> cells_;
    ScratchList<Triplet> slopes_;
};

bool isRectangle(const Shape& cell, std::span<const LocalNode> side, const TripletYOLVector& vertices) {
    constexpr float askew = 0.02f; // a cosine
    const auto isRightAngle = [&](size_t before, size_t at, size_t behind) {
        const auto place = [&](size_t corner) { return vertices[size_t(cell.getVertex(side[corner]))]; };
        const Triplet one = place(before) - place(at), other = place(behind) - place(at);
        return std::abs(one.dot(other)) <= askew * one.length() * other.length();
    };
    return side.size() == 4 && isRightAngle(3, 0, 1) && isRightAngle(1, 2, 3);
}

// Among boxes the means of the slopes at the nodes tell as much, but not across a plate that is a single cell thick.
bool isOfBoxes(const DomainGeometry& mesh) {
    if (OuterFaces::of(mesh).size() >= 2 * size_t(mesh.getNumElements()))
        return false;
    std::atomic<bool> isAnyOther = false;
    forCells(mesh, [&](uint32_t, const Shape& cell) {
        for (int side = 0; side < cell.getNumFaces() && !isAnyOther; ++side)
            if (!isRectangle(cell, cell.getFace(side), mesh.getVertices()))
                isAnyOther = true;
    });
    return !isAnyOther;
}

} // namespace

void correctSlopesInCells(const TemperatureInSolid& temperature, TripletYOLVector& slopes) {
    if (isOfBoxes(temperature.mesh))
        return;
    CellsOfSolid cells(temperature);
    if (cells.areSplitAtContacts())
        return;
    cells.settle();
    if (temperature.conductivityIn)
        cells.balance();
    cells.writeMeans(slopes);
}

} // namespace yol
