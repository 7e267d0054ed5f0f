/*
 * Gathers, for the cells at the sides of meshes, the temperature, conductivity and mean slope that
 * the flows between them are worked out from. Each cell looks up its field and its element by the
 * number of its mesh. Cells are read in parallel, and each writes just its own entries. What flows
 * across open faces and what is stored comes last, as both build on the filled lists.
 */
#include "Corvane/src/gradients/HeatInCells.h"

#include "yol/DataHandling/WeightedSum.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <limits>

namespace yol {

static Triplet findMeanAtNodes(const Shape& element, const TripletYOLVector& slopes) {
    WeightedSumD slope;
    for (const int node : nodesOf(element))
        if (const Triplet& atNode = slopes[size_t(node)]; !atNode.isUndefined())
            slope += {TripletD(atNode), 1};
    return slope.weight > 0 ? Triplet(slope.mean()) : Triplet();
}

HeatInCells HeatInCells::read(const SideCells& sides, const std::vector<TemperatureInCells>& fields) {
    constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
    const size_t count = sides.cells.size() - 1;
    std::vector<NumberedElements> elements(sides.domains.size());
    for (size_t m = 0; m < sides.domains.size(); ++m)
        if (sides.domains[m].mesh)
            elements[m] = NumberedElements(*sides.domains[m].mesh);
    HeatInCells inside{{sides, std::vector<float>(count), std::vector<float>(count), std::vector<Triplet>(count),
                        std::vector<char>(count)}};
    std::vector<Triplet> ratios(count);
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const SideCells::Cell& cell = sides.cells[i];
            const TemperatureInCells& field = fields[cell.mesh];
            const Shape element = elements[cell.mesh][cell.element];
            const float value = field.valueIn(element);
            const Triplet alongAxes = field.conductivityIn ? field.conductivityIn(element) : Triplet(1, 1, 1);
            // The best axis stands for the cell, and the ratios keep the others relative to it:
            // (2, 4, 1) gives 4 with (0.5, 1, 0.25). If an axis doesn't conduct, the conductivity
            // is NaN and the ratios stay 1.
            const float conductivity = std::max({alongAxes[0], alongAxes[1], alongAxes[2]});
            inside.values[i] = isDefined(value) ? value : unknown;
            inside.isConducting[i] = sides.domains[cell.mesh].isSolid && field.conductivityIn;
            const bool isKnown = isDefined(conductivity) && std::min({alongAxes[0], alongAxes[1], alongAxes[2]}) > 0;
            inside.conductivities[i] = isKnown ? conductivity : unknown;
            ratios[i] = isKnown ? alongAxes / conductivity : Triplet(1, 1, 1);
            inside.slopes[i] = findMeanAtNodes(element, *field.slopes);
        }
    });
    // Left empty where no cell conducts worse along one axis than along another.
    if (std::ranges::any_of(ratios, [](const Triplet& ratio) { return std::min({ratio[0], ratio[1], ratio[2]}) < 1; }))
        inside.ratios = std::move(ratios);
    // Needs the conductivities and ratios from above, so it can't move before the loop.
    inside.findAcrossOpens();
    inside.byTimesteps = StoredInCells::find(fields, inside);
    inside.stored = inside.byTimesteps.findCounting(sides);
    return inside;
}

void HeatInCells::findAcrossOpens() {
    acrossOpens.resize(sides.opens.size());
    parallelFor(acrossOpens.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            acrossOpens[i] = float(findAcross(sides.opens[i]).conductivity);
    });
}

} // namespace yol
