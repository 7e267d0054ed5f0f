/*
 * Decides how much of the heat that solids seem to store should count, by comparing it with what
 * flows into their inner cells. StoredInCells::find reads the seeming heat by cell, gathers the
 * inner cells by domain and has a Solid fit the one to the other for a share. findCounting then
 * scales the heat in each cell by the share of its domain. Cells, heats and flows are matched by
 * index, so the same SideCells have to serve throughout.
 */
#include "Corvane/src/variables/StoredInCells.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

struct Cell {
    double gained = 0, stored = 0, volume = 0; // the former: what flows in
};

// How what flows into the cells inside a solid follows from what these seem to store. The factor is 1 where the file
// tells how much heat the solid takes.
class Fit {
  public:
    // Sums for a least-squares line of gained over stored heat, both by volume and weighted by it.
    // The volume has to be above 0.
    void add(const Cell& cell) {
        volume_ += cell.volume;
        gained_ += cell.gained;
        stored_ += cell.stored;
        products_ += cell.gained * cell.stored / cell.volume;
        squares_ += cell.stored * cell.stored / cell.volume;
    }
    double findFactor() const { return squares_ > 0 ? products_ / squares_ : 0; }
    // Where a heater makes the same in all cells.
    double findFactorBesideHeater() const {
        // Takes out the means, so the line may have an offset. Cells of volume 1 that store 1 and
        // 3 and gain 2 and 4 give 10 - 16 / 2 = 2 here and 14 - 6 * 4 / 2 = 2 above the fraction
        // line: a factor of 1, with 1 from findMeanOfRest. If the cells store nearly the same by
        // volume, an even heater can't be told from storage, and the factor is 0.
        const double squares = squares_ - stored_ * stored_ / volume_;
        return squares > faint * squares_ ? (products_ - gained_ * stored_ / volume_) / squares : 0;
    }
    double findMeanOfRest(double factor) const { return (gained_ - factor * stored_) / volume_; }

  private:
    static constexpr double faint = 1e-6;
    double volume_ = 0, gained_ = 0, stored_ = 0, products_ = 0, squares_ = 0;
};

class Solid {
  public:
    Solid(const TemperatureInCells& field, std::vector<Cell> inside, double passing)
        : field_(field), inside_(std::move(inside)), passing_(passing) {
        // The parameter has been moved from by now, so this has to read the member.
        for (const Cell& cell : inside_)
            fit_.add(cell);
    }

    StoredInCells::Share findShare() const {
        constexpr double close = 0.2;
        const TemperatureInCells::Storage& stored = field_.stored;
        if (inside_.empty())
            return {stored.isKnown ? 1.f : 0.f};
        if (stored.isCapacityKnown)
            return {isFlowing() ? 1.f : 0.f};
        // A heater is tried only if the plain fit fails. A factor has to leave less than a fifth
        // of what 0 leaves: for gains of 2 and 4 and stores of 1 and 3 in cells of volume 1, 1.4
        // leaves 0.8 of 6 and is taken.
        for (const bool isHeated : {false, true})
            if (const double factor = isHeated ? fit_.findFactorBesideHeater() : fit_.findFactor();
                isLikely(factor) && findRest(factor, isHeated) < close * findRest(0, isHeated))
                return {float(factor)};
        // No factor fits well here. The usual capacity still counts in full if it explains the
        // flows no worse than storing nothing does.
        const bool isUsual = field_.conductivityIn && isFlowing() && findRest(1, true) <= findRest(0, true);
        return {isUsual ? 1.f : 0.f, false};
    }

  private:
    // Else a run begins with this timestep, and the next one tells nothing of it.
    bool isFlowing() const {
        constexpr double hardlyAny = 1e-3;
        double stored = 0;
        for (const Cell& cell : inside_)
            stored += std::abs(cell.stored);
        return passing_ > hardlyAny * stored;
    }
    bool isLikely(double factor) const {
        // With a conductivity the factor has to stay below 3, where 2e6 reaches mostCapacity;
        // without one just its sign is checked.
        return factor > 0 && (!field_.conductivityIn || factor * usualCapacity < mostCapacity);
    }
    // What flows into the cells beside what they store, and what a heater makes evenly.
    double findRest(double factor, bool isHeated) const {
        const double made = isHeated ? fit_.findMeanOfRest(factor) : 0;
        double rest = 0;
        for (const Cell& cell : inside_)
            rest += std::abs(cell.gained - factor * cell.stored - made * cell.volume);
        return rest;
    }

    const TemperatureInCells& field_;
    std::vector<Cell> inside_;
    double passing_;
    Fit fit_;
};

// By cell; nothing where no other timestep tells it.
std::vector<StoredHeat::InElement> readSeeming(const std::vector<TemperatureInCells>& fields, const SideCells& sides,
                                               size_t count) {
    std::vector<StoredHeat::InElement> seeming(count);
    std::vector<NumberedElements> elements(fields.size());
    // Made before the threads start, since they share these.
    for (size_t m = 0; m < fields.size(); ++m)
        if (fields[m].stored.heatIn)
            elements[m] = NumberedElements(*sides.domains[m].mesh);
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const SideCells::Cell& cell = sides.cells[i];
            if (!fields[cell.mesh].stored.heatIn)
                continue;
            const StoredHeat::InElement heat = fields[cell.mesh].stored.heatIn(elements[cell.mesh][cell.element]);
            // Other cells keep the default entry, so that indices still match.
            if (isDefined(heat.now))
                seeming[i] = heat;
        }
    });
    return seeming;
}

} // namespace

StoredInCells StoredInCells::find(const std::vector<TemperatureInCells>& fields, const CellFlows& flows) {
    const SideCells& sides = flows.sides;
    // Both lists stay empty then, and findCounting returns none without looking up a share.
    if (std::ranges::none_of(fields, [](const TemperatureInCells& field) { return bool(field.stored.heatIn); }))
        return {};
    StoredInCells stored{readSeeming(fields, sides, flows.values.size())};
    std::vector<std::vector<Cell>> inside(fields.size());
    std::vector<double> passing(fields.size());
    const std::vector<CellFlows::Gain> gains = flows.findGains(sides.balanced);
    // A gain that isn't a number would spoil the sums of its whole domain.
    for (size_t i = sides.atSides; i < sides.balanced; ++i)
        if (const uint32_t m = sides.cells[i].mesh; fields[m].stored.heatIn && !std::isnan(gains[i].net)) {
            const double volume = double(sides.cells[i].volume);
            // The net gain is by cell but the seeming heat by volume: 2e5 in a volume of 1e-6
            // makes 0.2.
            inside[m].push_back({double(gains[i].net), double(stored.seeming[i].now) * volume, volume});
            passing[m] += double(gains[i].all);
        }
    // Domains without such heat get a share of 0 too, since shares are looked up by the number of
    // the domain.
    for (size_t m = 0; m < fields.size(); ++m)
        stored.shares.push_back(
            fields[m].stored.heatIn ? Solid(fields[m], std::move(inside[m]), passing[m]).findShare() : Share());
    return stored;
}

std::vector<float> StoredInCells::findCounting(const SideCells& sides) const {
    std::vector<float> heats(seeming.size());
    for (size_t i = 0; i < heats.size(); ++i)
        heats[i] = seeming[i].now * shares[sides.cells[i].mesh].counting;
    return heats;
}

} // namespace yol
