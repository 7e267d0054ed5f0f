/*
 * Weighs what the cells of solids seem to store against the heat that flows into them, to find how
 * much of it counts in each domain. Inner cells give their balances to StoredShare::find, and
 * findCounting applies the resulting share to all cells of the domain. Cells, gains and seeming
 * share one index, fields, domains and shares another, so none may be reordered alone.
 */
#include "Corvane/src/gradients/StoredInCells.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>

namespace yol {

static std::vector<StoredHeat::Seeming> readSeeming(const std::vector<TemperatureInCells>& fields,
                                                    const SideCells& sides, size_t count) {
    std::vector<StoredHeat::Seeming> seeming(count);
    std::vector<NumberedElements> elements(fields.size());
    for (size_t m = 0; m < fields.size(); ++m)
        if (fields[m].stored.heatIn)
            elements[m] = NumberedElements(*sides.domains[m].mesh);
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const SideCells::Cell& cell = sides.cells[i];
            if (fields[cell.mesh].stored.heatIn)
                seeming[i] = fields[cell.mesh].stored.heatIn(elements[cell.mesh][cell.element]);
        }
    });
    return seeming;
}

StoredInCells StoredInCells::find(const std::vector<TemperatureInCells>& fields, const CellFlows& flows) {
    const SideCells& sides = flows.sides;
    if (std::ranges::none_of(fields, [](const TemperatureInCells& field) { return bool(field.stored.heatIn); }))
        return {};
    StoredInCells stored{readSeeming(fields, sides, flows.values.size())};
    std::vector<std::vector<StoredShare::Part>> inside(fields.size());
    std::vector<double> passing(fields.size());
    const std::vector<CellFlows::Gain> gains = flows.findGains(sides.balanced);
    // A gain that isn't a number is left out, for a single one would turn the sums of its whole
    // domain into NaN.
    for (size_t i = sides.atSides; i < sides.balanced; ++i)
        if (const uint32_t m = sides.cells[i].mesh; fields[m].stored.heatIn && !std::isnan(gains[i].net)) {
            // What seems stored is by volume, but the gain is the whole cell's: 1e6 W/m^3 in 1e-9
            // m^3 make 1e-3 W.
            const double volume = double(sides.cells[i].volume);
            inside[m].push_back({double(gains[i].net), double(stored.seeming[i].now) * volume, volume,
                                 double(stored.seeming[i].melting) * volume});
            passing[m] += double(gains[i].all);
        }
    // Even a domain that stores nothing gets a share, so that a cell's mesh number finds the right
    // one.
    for (size_t m = 0; m < fields.size(); ++m) {
        const TemperatureInCells::Storage& storage = fields[m].stored;
        stored.shares.push_back(
            StoredShare::find(std::move(inside[m]), passing[m],
                              {fields[m].conductivityIn != nullptr, storage.isCapacityKnown, storage.isKnown}));
    }
    return stored;
}

std::vector<float> StoredInCells::findCounting(const SideCells& sides) const {
    // Sized by seeming, not by the cells: where that is empty, so is the result, and shares isn't
    // read.
    std::vector<float> heats(seeming.size());
    for (size_t i = 0; i < heats.size(); ++i)
        heats[i] = shares[sides.cells[i].mesh].findStored(seeming[i]);
    return heats;
}

} // namespace yol
