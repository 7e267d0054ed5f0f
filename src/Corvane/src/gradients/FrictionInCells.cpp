/*
 * Finds friction heat by volume in the cells of one mesh. The constructor fits velocity slopes to
 * the differences from linked cells and stores squared shear times viscosity; findHeat reads that
 * store and goes on to the side where a cell is open.
 */
#include "Corvane/src/gradients/FrictionInCells.h"

#include "Corvane/src/sides/LinearFit.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>

namespace yol {

double findSquareOfShear(const TripletD (&slopes)[3]) {
    double sum = 0;
    // The diagonal counts too: a lone slopes[0][1] of 3 gives 4.5 twice, so 9, and a lone
    // slopes[0][0] of 3 gives 18.
    for (size_t a = 0; a < 3; ++a)
        for (size_t b = 0; b < 3; ++b)
            sum += std::pow(slopes[a][b] + slopes[b][a], 2) / 2;
    return std::isnan(sum) ? 0 : sum;
}

static double findSquareOfShear(const SideCells& sides, size_t cell, const std::vector<Triplet>& velocities) {
    LinearFit fit;
    TripletD right[3], slopes[3];
    for (const SideCells::Link& link : sides.linksOf(cell)) {
        const TripletD way(link.way),
            step = way / way.dot(way),
            change = sides.turnFrom(link, TripletD(velocities[link.cell])) - TripletD(velocities[cell]);
        // Each link's equation is divided by its distance, here and in `right`. The directions are
        // the same for all three speeds, so one matrix serves them.
        fit.add(way / way.length(), 0);
        for (size_t c = 0; c < 3; ++c)
            right[c] += step * change[c];
    }
    fit.hold(SideCells::flattest);
    for (size_t c = 0; c < 3; ++c) {
        fit.right = right[c];
        if (!fit.solve(slopes[c], 0))
            return 0;
    }
    return findSquareOfShear(slopes);
}

FrictionInCells::FrictionInCells(const SideCells& sides, uint32_t mesh, const std::vector<Triplet>& velocities,
                                 const std::vector<float>& viscosities)
    : sides_(sides), byNeighbours_(sides.balanced) {
    parallelFor(byNeighbours_.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (sides.cells[i].mesh == mesh)
                byNeighbours_[i] = findSquareOfShear(sides, i, velocities) * double(viscosities[i]);
    });
}

// At a side the cells behind it tell what is half a cell inside.
double FrictionInCells::findHeat(size_t cell) const {
    // Goes on in a line from the cell behind: 10 here and 6 behind give 14, while 2 and 6 would
    // give -2 and are cut to 0.
    for (const SideCells::Open& open : sides_.opensOf(cell))
        for (const SideCells::Link& link : sides_.linksOf(cell))
            if (link.cell < byNeighbours_.size() && SideCells::cosine(link.way, open.area) < -SideCells::alike)
                return std::max(2 * byNeighbours_[cell] - byNeighbours_[link.cell], 0.);
    return byNeighbours_[cell];
}

} // namespace yol
