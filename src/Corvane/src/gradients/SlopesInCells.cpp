#include "Corvane/src/gradients/SlopesInCells.h"

#include "Corvane/src/gradients/HeatThroughFace.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/FacesOfCells.h"
#include "Corvane/src/sides/LinearFit.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <cmath>
#include <limits>
#include <ranges>

namespace yol {

namespace {

constexpr uint32_t none = FacesOfCells::none;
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
        : given_(given), outer_(OuterFaces::of(given.mesh)), faces_(given.mesh), cells_(faces_.size()),
          slopes_(makeScratchList(cells_.size(), Triplet())) {
        forCells(given.mesh, [&](uint32_t i, const Shape& cell) {
            const float value = given.valueIn(cell);
            Triplet conductivities = given.conductivityIn ? given.conductivityIn(cell) : Triplet(1, 1, 1);
            for (size_t axis = 0; axis < 3; ++axis)
                conductivities[axis] = isDefined(conductivities[axis]) && conductivities[axis] > 0
                                           ? conductivities[axis] * given.learned[axis]
                                           : float(unknown);
            cells_[i] = {isDefined(value) ? double(value) : unknown, conductivities};
        });
    }

    // Whether heat flows straight from the middle of each cell to the next, as among boxes. The slopes in the cells
    // have no part in it then.
    bool areSquare() const { return faces_.areSquare(); }

    // Whether one material meets another between tetrahedra: there slopes leap within the reach of a fit.
    bool areSplitAtContacts() const {
        constexpr double leap = 1.5;
        std::atomic<bool> isAny = false;
        forCells(given_.mesh, [&](uint32_t i, const Shape& cell) {
            if (cell.getType() == ShapeType::Tetrahedron)
                for (const auto& [area, toMiddle, next] : faces_.of(i))
                    if (next != none && cells_[i].conductivities.length() > leap * cells_[next].conductivities.length())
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

    // Of what flows through the faces; of the slopes at the nodes where one isn't known.
    TripletYOLVector findMeans() const {
        return findInAll([&](uint32_t i, const Shape& cell) {
            const TripletD slope = findMean(i, cell);
            return std::isfinite(slope.dot(slope)) ? Triplet(slope) : findMeanAt(nodesOf(cell));
        });
    }
    TripletYOLVector findMeansAtNodes() const {
        return findInAll([&](uint32_t, const Shape& cell) { return findMeanAt(nodesOf(cell)); });
    }

  private:
    struct Cell {
        double value;
        Triplet conductivities; // along each axis

        HeatThroughFace findAcross(const TripletD& normal) const { return {conductivities, normal}; }
    };
    struct Side {
        int number;
        uint32_t next;
        double size;
        TripletD toMiddle, normal;
        HeatThroughFace heat;
        double across;         // the way from the middle of the cell to that of the side: as the heat flows there
        TripletD beside;       // and what is left
        double outwards = 0;   // the slope there, on an outer one
        double part = 1;       // of what the temperature changes by to the next cell, up to the side
        TripletD besideNext{}; // as above, from the middle of the next cell
    };

    void forSides(uint32_t number, const Shape& cell, auto visit) const {
        const Cell& own = cells_[number];
        const std::span<const FacesOfCells::Face> faces = faces_.of(number);
        for (size_t i = 0; i < faces.size(); ++i) {
            const TripletD area(faces[i].area), toMiddle(faces[i].toMiddle);
            const double size = area.length();
            if (size == 0) // on an axis
                continue;
            const TripletD normal = area / size;
            const HeatThroughFace heat = own.findAcross(normal);
            const double across = toMiddle.dot(normal);
            Side side{int(i), faces[i].next, size, toMiddle, normal, heat, across, toMiddle - heat.way * across};
            if (side.next == none)
                side.outwards = findOutwards({number, side.number}, cell, heat.way);
            else {
                const Cell& next = cells_[side.next];
                const TripletD wayFromNext = faces_.getMiddleOf(number) - faces_.getMiddleOf(side.next) + toMiddle;
                const HeatThroughFace heatNext = next.findAcross(normal);
                const double acrossNext = -wayFromNext.dot(normal);
                side.part = across / (across + acrossNext * heat.conductivity / heatNext.conductivity);
                side.besideNext = wayFromNext + heatNext.way * acrossNext;
            }
            visit(side);
        }
    }

    double findOutwards(const OuterFaces::Face& face, const Shape& cell, const TripletD& way) const {
        Triplet slope = Triplet::undefined();
        if (given_.onFaces.empty())
            slope = findMeanAt(cell.getFace(face.side) |
                               std::views::transform([&](LocalNode corner) { return cell.getVertex(corner); }));
        else if (const size_t number = outer_.find(face); number < given_.onFaces.size())
            slope = given_.onFaces[number];
        return slope.isUndefined() ? unknown : TripletD(slope).dot(way);
    }

    Triplet findMeanAt(const auto& nodes) const {
        WeightedSumD sum;
        for (const int node : nodes)
            if (const Triplet& slope = given_.atNodes[size_t(node)]; !slope.isUndefined())
                sum += {TripletD(slope), 1};
        return sum.mean();
    }

    TripletYOLVector findInAll(auto find) const {
        TripletYOLVector found(cells_.size());
        forCells(given_.mesh, [&](uint32_t i, const Shape& cell) { found[i] = find(i, cell); });
        return found;
    }

    // Fits each slope to those beyond, which at first count as the same. Returns how much the slopes change, beside
    // them.
    double fit(bool areKnownBeyond) {
        ScratchList<Triplet> found(slopes_.size());
        forCells(given_.mesh, [&](uint32_t i, const Shape& cell) {
            LinearFit fit;
            forSides(i, cell, [&](const Side& side) {
                TripletD way = side.heat.way * side.across;
                double change = side.outwards * side.across;
                if (side.next != none) {
                    way += side.beside * side.part;
                    change = (cells_[side.next].value - cells_[i].value) * side.part;
                    if (areKnownBeyond)
                        change += TripletD(slopes_[side.next]).dot(side.besideNext) * side.part;
                    else
                        way -= side.besideNext * side.part;
                }
                const double length = side.toMiddle.length();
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

    // More may flow through one end of a side than through the other, as the slopes at its corners tell. It's the same
    // from both cells, so that a layer of them still has what flows through it.
    TripletD findUnevenness(uint32_t number, const Shape& cell, const Side& side) const {
        const TripletYOLVector& vertices = given_.mesh.getVertices();
        const TripletD middle = faces_.getMiddleOf(number) + side.toMiddle;
        TripletD sum;
        for (const LocalNode corner : cell.getFace(side.number)) {
            const auto node = size_t(cell.getVertex(corner));
            if (given_.atNodes[node].isUndefined())
                return {};
            sum += (TripletD(vertices[node]) - middle) * TripletD(given_.atNodes[node]).dot(side.heat.way);
        }
        const double own = side.heat.conductivity,
                     next = side.next == none ? own : cells_[side.next].findAcross(side.normal).conductivity;
        return sum * (side.size / 12 * 2 * own * next / (own + next)); // a twelfth for triangles and rectangles alike
    }

    // The sum over the sides of the ways to them, each times what flows there, is the mean of the flow.
    TripletD findMean(uint32_t number, const Shape& cell) const {
        const bool hasOppositeSides = cell.getType() == ShapeType::Hexahedron; // they are as uneven as each other
        TripletD sum;
        double volume = 0;
        forSides(number, cell, [&](const Side& side) {
            sum += side.toMiddle * (findSlopeAcross(number, side) * side.size * side.heat.conductivity);
            if (!hasOppositeSides)
                sum += findUnevenness(number, cell, side);
            volume += side.across * side.size / 3;
        });
        for (size_t axis = 0; axis < 3; ++axis)
            sum[axis] /= volume * double(cells_[number].conductivities[axis]);
        return sum;
    }

    const TemperatureInSolid& given_;
    const OuterFaces& outer_;
    const FacesOfCells faces_;
    std::vector<Cell> cells_;
    ScratchList<Triplet> slopes_;
};

} // namespace

TripletYOLVector findSlopesInCells(const TemperatureInSolid& temperature) {
    CellsOfSolid cells(temperature);
    if (cells.areSplitAtContacts())
        return cells.findMeansAtNodes();
    if (!cells.areSquare())
        cells.settle();
    return cells.findMeans();
}

} // namespace yol
