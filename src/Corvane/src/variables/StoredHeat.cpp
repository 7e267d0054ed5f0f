#include "Corvane/src/variables/StoredHeat.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

struct Instant {
    int timestep;
    double time;     // after that of the timestep that is shown, in s
    double part = 0; // what a value counts for the rate at which it changes when that is shown, in 1/s
};

// The next timesteps before and behind the one that is shown, and that itself: three where there are as many.
std::vector<Instant> findInstants(const TROVDIImp& results) {
    const auto& timesteps = results.getTransientInfoMap();
    const auto shown = timesteps.find(results.getCurrentTimestep());
    if (shown == timesteps.end())
        return {};
    std::vector<Instant> instants;
    const std::string units = getTimeUnits(results.getCaseName());
    for (const auto& [number, step] : timesteps)
        instants.push_back({number, Quantity(step.time - shown->second.time, units).convertTo("s").getVal()});
    constexpr size_t most = 3;
    const auto position = size_t(std::distance(timesteps.begin(), shown));
    const size_t count = std::min(instants.size(), most),
                 first = std::min(position - std::min<size_t>(position, 1), instants.size() - count);
    instants = {instants.begin() + long(first), instants.begin() + long(first + count)};
    const auto isLater = [](const Instant& one, const Instant& next) { return !(next.time > one.time); };
    if (count < 2 || std::ranges::adjacent_find(instants, isLater) != instants.end())
        return {};
    for (Instant& one : instants) { // the slope of the parabola, or line, through all of them
        double sum = 0, ways = 1;
        for (const Instant& other : instants)
            if (&other != &one) {
                sum -= other.time;
                ways *= one.time - other.time;
            }
        one.part = (count < 3 ? 1 : sum) / ways;
    }
    return instants;
}

} // namespace

StoredHeat::StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results)
    : mesh_(mesh), temperature_(temperature), results_(results) {
    readCapacity();
}

void StoredHeat::readSteps() {
    if (areStepsRead_)
        return;
    areStepsRead_ = true;
    for (const Instant& instant : findInstants(results_)) {
        std::shared_ptr<const Variable> values = readInElements(temperature_, mesh_, results_, instant.timestep);
        if (!values) {
            steps_.clear();
            return;
        }
        steps_.push_back({instant.time, instant.part, values, ElementValues(*values, mesh_)});
    }
}

StoredHeat::Rates StoredHeat::findRates(const Shape& element) const {
    const auto findRate = [&](const Step& from, const Step& to) {
        constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
        return from.values.has(element) && to.values.has(element)
                   ? double(to.values[element].x() - from.values[element].x()) / (to.time - from.time)
                   : unknown;
    };
    return {findRate(steps_[0], steps_[1]), findRate(steps_[steps_.size() - 2], steps_.back())};
}

bool StoredHeat::isSteady() {
    constexpr double most = 0.3; // that it changes by, beside the larger rate
    constexpr size_t grain = 1 << 14;
    readSteps();
    if (steps_.size() < 3 || steps_[0].time >= 0)
        return false;
    const NumberedElements elements(mesh_);
    const size_t count = mesh_.getElementVolumes().size();
    struct Sums {
        double changes = 0, rates = 0;
    };
    std::vector<Sums> ofBlocks((count + grain - 1) / grain);
    parallelFor(count, grain, [&](size_t begin, size_t end) {
        Sums& sums = ofBlocks[begin / grain];
        for (size_t i = begin; i < end; ++i) {
            const auto [before, after] = findRates(elements[uint32_t(i)]);
            sums.changes += std::abs(after - before);
            sums.rates += std::max(std::abs(before), std::abs(after));
        }
    });
    Sums all;
    for (const Sums& sums : ofBlocks)
        all = {all.changes + sums.changes, all.rates + sums.rates};
    return all.changes <= most * all.rates;
}

void StoredHeat::readCapacity() {
    const auto find = [&](const char* name) -> const Variable* {
        const Variable* values = results_.hasVariable(name, mesh_.getName())
                                     ? DataStorage::instance()->getVariable(name, mesh_.getName())
                                     : nullptr;
        return values && !values->isUndef(VarType::Current) && !values->getElementSetNames().empty() ? values : nullptr;
    };
    const Variable* ofMass = find("SpecificHeatPressure");
    if (!ofMass)
        ofMass = find("SpecificHeatVolume"); // the same in a solid
    constexpr float least = 1e4f;            // J/m^3/K: some solvers give metal the density of the flow
    if (const Variable* density = find("Density"); density && ofMass && density->getMax() * ofMass->getMax() > least)
        capacity_ = {ElementValues(*density, mesh_), ElementValues(*ofMass, mesh_)};
}

float StoredHeat::operator()(const Shape& element) {
    readSteps();
    if (steps_.empty() || (capacity_ && !(capacity_->density.has(element) && capacity_->ofMass.has(element))))
        return UNDEFINED;
    double rise = 0;
    for (const Step& step : steps_) {
        if (!step.values.has(element))
            return UNDEFINED;
        rise += step.part * double(step.values[element].x());
    }
    const double capacity =
        capacity_ ? double(capacity_->density[element].x()) * double(capacity_->ofMass[element].x()) : usualCapacity;
    return float(rise * capacity);
}

std::vector<double> findRisesAtNodes(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results) {
    std::vector<double> rises;
    for (const Instant& instant : findInstants(results))
        try {
            const trovdi::DIFieldData read = results.readVertexVariable(temperature, mesh.getName(), instant.timestep);
            if (read.undefined || read.components != 1 || read.values.size() != mesh.getVertices().size())
                return {};
            rises.resize(read.values.size());
            parallelFor(rises.size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    rises[i] += isDefined(read.values[i]) ? instant.part * double(read.values[i])
                                                          : std::numeric_limits<double>::quiet_NaN();
            });
        } catch (const trovdi::DIFailure&) { // who asks for that timestep itself is told
            return {};
        }
    return rises;
}

} // namespace yol
