#include "Corvane/src/gradients/DirectedSolids.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <Eigen/Eigenvalues>
#include <limits>

namespace yol {

namespace {

// What comes into a cell along X, Y and Z if it conducts alike in all directions, and with a minus what it stores as it
// warms up.
using Gain = Eigen::Vector4d;

struct GainOfCell {
    Gain gain = Gain::Zero();
    Eigen::Matrix3f rounding = Eigen::Matrix3f::Zero(); // squares and products of what the last digits make of the gain
};

// Of the cells inside a solid: squares and products of what each gains, and of its volume.
class Sums {
  public:
    void add(const GainOfCell& cell, double volume) {
        const Gain& gain = cell.gain;
        rounding_.topLeftCorner<3, 3>() += cell.rounding.cast<double>();
        gains_ += gain * gain.transpose();
        withVolume_ += gain * volume;
        volume_ += volume * volume;
        alike_.push_back(gain.sum() / volume);
    }
    // To the conductivity along the best axis; none where the solid conducts alike in all directions.
    std::optional<Triplet> findRatios() const;

  private:
    // Beside what all of the cells gain by their volume, and what rounding makes of that. Along its wires a winding
    // hardly differs by more.
    Eigen::Matrix4d findUneven() const { return gains_ - withVolume_ * withVolume_.transpose() / volume_ - rounding_; }
    Gain fit(const Eigen::Matrix4d& uneven) const;
    bool areManyUnlike() const;

    Eigen::Matrix4d gains_ = Eigen::Matrix4d::Zero(), rounding_ = Eigen::Matrix4d::Zero();
    Gain withVolume_ = Gain::Zero();
    double volume_ = 0;
    std::vector<double> alike_; // what the cells gain by their volume if they conduct alike in all directions
};

// The ratios with which the cells gain least; 0 along axes on which hardly anything depends.
Gain Sums::fit(const Eigen::Matrix4d& uneven) const {
    constexpr double clear = 20;       // beside what is left, in squares
    constexpr double hardlyAny = 1e-4; // no solid conducts so much better along one axis than along another
    const Gain sizes = uneven.diagonal().cwiseMax(0).cwiseSqrt();
    std::vector<long> axes;
    for (long axis = 0; axis < sizes.size(); ++axis)
        if (sizes[axis] > hardlyAny * sizes.maxCoeff() && uneven(axis, axis) > rounding_(axis, axis))
            axes.push_back(axis);
    while (axes.size() > 1) {
        const Eigen::MatrixXd scaled = uneven(axes, axes).array() / (sizes(axes) * sizes(axes).transpose()).array();
        const Eigen::SelfAdjointEigenSolver<Eigen::MatrixXd> solver(scaled);
        Eigen::VectorXd parts = solver.eigenvectors().col(0);
        parts *= parts.sum() < 0 ? -1 : 1;
        const auto least = std::ranges::min_element(parts);
        if (*least > 0 && *least * *least > clear * solver.eigenvalues()[0]) {
            Gain ratios = Gain::Zero();
            ratios(axes) = parts.cwiseQuotient(sizes(axes));
            return ratios / ratios.head<3>().maxCoeff();
        }
        axes.erase(axes.begin() + (least - parts.begin()));
    }
    return Gain::Zero();
}

// A few amounts any ratios may fit by chance, such as those that heaters make in a solid.
bool Sums::areManyUnlike() const {
    constexpr int many = 8;
    constexpr double unlike = 0.01; // beside all that they differ by
    std::vector<double> sorted = alike_;
    std::ranges::sort(sorted);
    int count = 1;
    for (size_t i = 1, last = 0; i < sorted.size() && count < many; ++i)
        if (sorted[i] - sorted[last] > unlike * (sorted.back() - sorted[0])) {
            last = i;
            ++count;
        }
    return count == many;
}

std::optional<Triplet> Sums::findRatios() const {
    constexpr double byFar = 20, negligible = 0.0025, rounding = 1e-5; // of squares
    constexpr double alike = 0.8;
    if (volume_ == 0)
        return {};
    const Eigen::Matrix4d uneven = findUneven();
    const auto findSize = [&](const Gain& ratios) { return ratios.cwiseAbs2().dot(uneven.diagonal()); };
    const auto findLeftOver = [&](const Gain& ratios) { return ratios.dot(uneven * ratios) / findSize(ratios); };
    // Where the temperature goes on evenly along an axis, nothing tells the conductivity, and nothing needs it.
    const Gain fitted = fit(uneven), others = (fitted.array() == 0).cast<double>(), ratios = fitted + others;
    const double leftOver = findLeftOver(Gain::Ones());
    if (leftOver < rounding || uneven.sum() < rounding_.sum() || !(findLeftOver(fitted) * byFar < leftOver) ||
        findSize(others) > negligible * findSize(fitted) || ratios.head<3>().minCoeff() > alike || !areManyUnlike())
        return {};
    return Triplet(float(ratios[0]), float(ratios[1]), float(ratios[2]));
}

GainOfCell findGain(const CellFlows& inside, size_t cell) {
    const SideCells& sides = inside.sides;
    const auto findRounding = [&](size_t i) { // squares of what is lost
        const float value = inside.values[i], digit = std::nextafter(value, std::numeric_limits<float>::max()) - value;
        return digit * digit / 12;
    };
    GainOfCell all;
    if (!inside.stored.empty())
        all.gain[3] = -double(inside.stored[cell] * sides.cells[cell].volume);
    Eigen::Vector3f ofOwn = Eigen::Vector3f::Zero();
    for (const SideCells::Link& link : sides.linksOf(cell)) {
        const auto own = double(inside.conductivities[cell]), other = double(inside.conductivities[link.cell]),
                   inOwn = double(link.inOwn), conductivity = 1 / (inOwn / own + (1 - inOwn) / other),
                   difference = double(inside.values[link.cell]) - double(inside.values[cell]);
        const TripletD way(link.way), area(link.area),
            beside = TripletD(inside.slopes[cell]) * (1 - inOwn) +
                     sides.turnFrom(link, TripletD(inside.slopes[link.cell])) * inOwn,
            slope = beside + way * ((difference - beside.dot(way)) / way.dot(way));
        Eigen::Vector3f byDifference;
        for (size_t axis = 0; axis < 3; ++axis) {
            all.gain[long(axis)] += conductivity * area[axis] * slope[axis];
            byDifference[long(axis)] = float(conductivity * area[axis] * way[axis] / way.dot(way));
        }
        ofOwn += byDifference;
        all.rounding += byDifference * byDifference.transpose() * findRounding(link.cell);
    }
    all.rounding += ofOwn * ofOwn.transpose() * findRounding(cell);
    return all;
}

std::vector<Sums> addUp(const CellFlows& inside) {
    const SideCells& sides = inside.sides;
    std::vector<GainOfCell> gains(sides.balanced - sides.atSides);
    parallelFor(gains.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            gains[i] = findGain(inside, sides.atSides + i);
    });
    const auto isToldByFile = [&](size_t cell) {
        return !inside.ratios.empty() && inside.ratios[cell] != Triplet(1, 1, 1);
    };
    const auto isFin = [&](const SideCells::Cell& cell) { // heat leaves through its sides
        return cell.isSlice && !sides.domains[cell.mesh].isSlice;
    };
    std::vector<Sums> sums(sides.domains.size());
    for (size_t i = 0; i < gains.size(); ++i)
        if (const size_t cell = sides.atSides + i; sides.isKnown(cell) && !isFin(sides.cells[cell]) &&
                                                   inside.isConducting[cell] && !isToldByFile(cell) &&
                                                   gains[i].gain.allFinite())
            sums[sides.cells[cell].mesh].add(gains[i], double(sides.cells[cell].volume));
    return sums;
}

} // namespace

DirectedSolids DirectedSolids::find(const CellFlows& inside) {
    DirectedSolids found;
    for (const Sums& ofDomain : addUp(inside))
        found.ratios_.push_back(ofDomain.findRatios());
    found.scales_.assign(found.ratios_.size(), 1);
    return found;
}

bool DirectedSolids::isNone() const {
    return std::ranges::none_of(ratios_, [](const auto& ratios) { return ratios.has_value(); });
}

void DirectedSolids::turnAlong(CellFlows& inside) const {
    inside.ratios.resize(inside.conductivities.size(), Triplet(1, 1, 1));
    for (size_t i = 0; i < inside.ratios.size(); ++i)
        if (const auto& ratios = ratios_[inside.sides.cells[i].mesh])
            inside.ratios[i] = *ratios;
}

void DirectedSolids::fitToOthers(const std::vector<float>& balanced, CellFlows& inside) {
    const SideCells& sides = inside.sides;
    struct Sums { // of squares and products
        double own = 0, both = 0;
    };
    std::vector<char> areKnown;
    for (const auto& ratios : ratios_)
        areKnown.push_back(!ratios);
    for (bool isAny = true; isAny;) { // one after the other, from those whose neighbours are known
        std::vector<Sums> sums(ratios_.size());
        for (size_t i = 0; i < balanced.size(); ++i) {
            const SideCells::Open& open = sides.opens[i];
            if (open.facing == SideCells::none || std::isnan(balanced[i] + balanced[open.facing]))
                continue;
            const uint32_t own = sides.cells[open.cell].mesh, other = sides.cells[sides.opens[open.facing].cell].mesh;
            if (areKnown[own] || !areKnown[other] || sides.opensOf(open.cell).size() > 1)
                continue;
            sums[own].own += double(balanced[i]) * double(balanced[i]);
            sums[own].both -= double(balanced[i]) * double(balanced[open.facing]) * scales_[other];
        }
        isAny = false;
        for (size_t m = 0; m < sums.size(); ++m) {
            if (!(sums[m].own > 0) || !(sums[m].both > 0))
                continue;
            const double wanted = sums[m].both / sums[m].own;
            const auto isFarther = [&](double a, double b) {
                return std::abs(std::log(a / wanted)) > std::abs(std::log(b / wanted));
            };
            for (size_t axis = 0; axis < 3; ++axis)
                if (const double scale = 1 / double((*ratios_[m])[axis]); isFarther(scales_[m], scale))
                    scales_[m] = scale;
            areKnown[m] = isAny = true;
        }
    }
    for (size_t i = 0; i < inside.conductivities.size(); ++i)
        inside.conductivities[i] *= float(scales_[sides.cells[i].mesh]);
}

} // namespace yol
