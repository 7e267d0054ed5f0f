/*
 * Copies what the file tells of a fluid into one entry per cell, and sums from that how much of a
 * variable the flow takes out of a cell through its faces. The constructor gives all cells neutral
 * values. Then read() replaces those of one mesh per call, so it has to run for each mesh that has
 * a flow. The sums also use the slopes in `spreading` and the rates, which read() leaves as they
 * are.
 */
#include "Corvane/src/gradients/CarryingFlow.h"

#include "Corvane/src/gradients/EnteringFlow.h"
#include "Corvane/src/gradients/GradientSource.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>
#include <limits>

namespace yol {

// Cells that read() passes over keep these: a NaN marks the value as unknown, and a conductivity
// of 1 lets them conduct alike.
static CellFlows makeSpreading(const SideCells& sides) {
    const size_t count = sides.cells.size() - 1;
    return {sides, std::vector<float>(count, std::numeric_limits<float>::quiet_NaN()), std::vector<float>(count, 1),
            std::vector<Triplet>(count), std::vector<char>(count, 1)};
}

CarryingFlow::CarryingFlow(const SideCells& atSides)
    : sides(atSides), spreading(makeSpreading(atSides)), velocities(spreading.values.size()),
      densities(velocities.size(), 1), viscosities(velocities.size(), 1), areViscous(velocities.size()),
      rates(velocities.size()) {}

void CarryingFlow::read(uint32_t mesh, const GradientSource& source, bool isTemperature) {
    const NumberedElements elements(*source.mesh);
    const ValueInElement valueIn = source.readElements();
    const ElementValues velocityIn(*source.velocity, *source.mesh);
    const auto densityIn = source.density ? std::optional(ElementValues(*source.density, *source.mesh)) : std::nullopt;
    const auto viscosityIn =
        source.viscosity ? std::optional(ElementValues(*source.viscosity, *source.mesh)) : std::nullopt;
    const ConductivityOfDomain conductivityIn(*source.mesh);
    const bool hasConductivity = isTemperature && conductivityIn.isKnown();
    parallelFor(velocities.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (sides.cells[i].mesh != mesh)
                continue;
            const Shape element = elements[sides.cells[i].element];
            const float value = valueIn(element);
            // A cell that lacks one of these is left out whole, so that it doesn't mix read values
            // with neutral ones. A missing viscosity is no reason to skip it, as that has a
            // substitute below.
            if (!isDefined(value) || !velocityIn.has(element) || (densityIn && !densityIn->has(element)) ||
                (hasConductivity && !conductivityIn.has(element)))
                continue;
            spreading.values[i] = value;
            velocities[i] = velocityIn[element];
            if (densityIn)
                densities[i] = (*densityIn)[element].x();
            if (hasConductivity)
                spreading.conductivities[i] = conductivityIn.getAlongAxes(element).x(); // the same in a fluid
            // A hot gas conducts more, and has more friction in proportion.
            viscosities[i] =
                viscosityIn && viscosityIn->has(element) ? (*viscosityIn)[element].x() : spreading.conductivities[i];
            areViscous[i] = densityIn && viscosityIn && viscosityIn->has(element);
        }
    });
}

// Nothing passes walls, however the flow seems to lean against them in the cells beside. What leaves through an opening
// does so as it is in the last cell.
CarriedByMost::ByScheme CarryingFlow::findCarriedThroughFaces(size_t cell, const EnteringFlow& entering) const {
    using ByScheme = CarriedByMost::ByScheme;
    // All changes below count from the value in this cell. So flows that don't quite add up to
    // zero around it bring no error in proportion to the value itself.
    const Triplet& slope = spreading.slopes[cell];
    ByScheme carried;
    carried.fill(findTakenUp(cell));
    const auto add = [&](double outwards, const ByScheme& onFace) {
        for (size_t i = 0; i < carried.size(); ++i)
            carried[i] += outwards * onFace[i];
    };
    for (const SideCells::Open& open : sides.opensOf(cell))
        if (const auto outwards = double(carrierIn(cell).dot(open.area)); outwards < 0 && entering.passes(open)) {
            // Where 300 enters a cell at 310 with a mass of 2, each scheme gets -2 * -10 = 20. If
            // the value in the opening isn't known, the cell's own slope tells the change up to
            // the face.
            const std::optional<double> value = entering.findValue(open);
            const double change = value ? *value - double(spreading.values[cell]) : double(slope.dot(open.toMiddle));
            add(-entering.findMass(open), {change, change, change, change});
        }
    for (const SideCells::Link& link : sides.linksOf(cell)) {
        const auto turn = [&](const Triplet& there) { return Triplet(sides.turnFrom(link, TripletD(there))); };
        const Triplet carrier = carrierIn(cell) * (1 - link.inOwn) + turn(carrierIn(link.cell)) * link.inOwn;
        const auto outwards = double(carrier.dot(link.area)), own = double(slope.dot(link.toMiddle)),
                   next = double(spreading.values[link.cell] - spreading.values[cell]),
                   between = next * double(link.inOwn),
                   beyond = next + double(turn(spreading.slopes[link.cell]).dot(link.toMiddle - link.way));
        // In the order of ByScheme. Say the next cell has 10 more, the face lies halfway, and the
        // face has 4 more by the own slope but 7 more by the one beyond: then a flow outwards
        // gives {0, 5, 4, 4}, and one inwards {10, 5, 7, 5.5}.
        add(outwards,
            outwards > 0 ? ByScheme{0, between, own, own} : ByScheme{next, between, beyond, (own + beyond) / 2});
    }
    return carried;
}

// Sums amounts without their signs, so that what comes in on one side doesn't cancel what leaves
// on the other. Open faces don't count here.
double CarryingFlow::findPassing(size_t cell) const {
    double sum = 0;
    for (const SideCells::Link& link : sides.linksOf(cell)) {
        const Triplet beyond(sides.turnFrom(link, TripletD(carrierIn(link.cell))));
        const Triplet onFace = carrierIn(cell) * (1 - link.inOwn) + beyond * link.inOwn;
        sum += std::abs(double(onFace.dot(link.area) * link.inOwn) *
                        double(spreading.values[link.cell] - spreading.values[cell]));
    }
    return sum;
}

} // namespace yol
