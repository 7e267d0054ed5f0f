#include "Corvane/src/variables/StoredHeat.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/Quantity.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

struct Instant {
    int timestep;
    double time; // after that of the timestep that is shown, in s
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
    return {instants.begin() + long(first), instants.begin() + long(first + count)};
}

// By which the values at these instants tell the slope of a parabola through them, or of a line, at the time 0.
double findWeight(const std::vector<Instant>& instants, size_t own) {
    double scale = 1, weight = 0;
    for (size_t i = 0; i < instants.size(); ++i) {
        if (i == own)
            continue;
        scale /= instants[own].time - instants[i].time;
        double others = 1;
        for (size_t other = 0; other < instants.size(); ++other)
            others *= other == own || other == i ? 1 : -instants[other].time;
        weight += others;
    }
    return weight * scale;
}

} // namespace

StoredHeat::StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results)
    : mesh_(mesh), temperature_(temperature), results_(results) {
    readCapacity();
}

bool StoredHeat::readRate() {
    if (!isRateRead_)
        readSteps();
    isRateRead_ = true;
    return !temperatures_.empty();
}

void StoredHeat::readSteps() {
    const std::vector<Instant> instants = findInstants(results_);
    for (size_t i = 0; i < instants.size() && instants.size() > 1; ++i) {
        const double weight = findWeight(instants, i);
        std::shared_ptr<const Variable> values = readInElements(temperature_, mesh_, results_, instants[i].timestep);
        if (!values || !std::isfinite(weight)) {
            temperatures_.clear();
            return;
        }
        temperatures_.push_back({weight, values, ElementValues(*values, mesh_)});
    }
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

float StoredHeat::operator()(const Shape& element) const {
    constexpr double usual = 2e6; // J/m^3/K: hardly any solid takes a third of it, or three times as much
    double rise = 0;
    for (const Step& step : temperatures_) {
        if (!step.values.has(element))
            return UNDEFINED;
        rise += step.weight * double(step.values[element].x());
    }
    if (temperatures_.empty() || (capacity_ && !(capacity_->density.has(element) && capacity_->ofMass.has(element))))
        return UNDEFINED;
    const double capacity =
        capacity_ ? double(capacity_->density[element].x()) * double(capacity_->ofMass[element].x()) : usual;
    return float(rise * capacity);
}

} // namespace yol
