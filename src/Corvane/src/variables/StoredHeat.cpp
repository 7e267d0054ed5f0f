#include "Corvane/src/variables/StoredHeat.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/variables/InstantsAround.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

constexpr size_t stepsForRate = 3;

StoredHeat::StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results)
    : mesh_(mesh), temperature_(temperature), results_(results) {
    readCapacity();
    readSteps();
}

void StoredHeat::readSteps() {
    for (const Instant& instant : findInstantsAround(results_, stepsForRate)) {
        std::shared_ptr<const Variable> values = readInElements(temperature_, mesh_, results_, instant.timestep);
        if (!values) {
            steps_.clear();
            return;
        }
        steps_.push_back({instant.time, instant.share, values, ElementValues(*values, mesh_)});
    }
}

double StoredHeat::findRate(const Shape& element, size_t from) const {
    const Step &before = steps_[from], &after = steps_[from + 1];
    return before.values.has(element) && after.values.has(element)
               ? double(after.values[element].x() - before.values[element].x()) / (after.time - before.time)
               : std::numeric_limits<double>::quiet_NaN();
}

bool StoredHeat::isSteady() const {
    constexpr double most = 0.3; // that it changes by, beside the larger rate
    constexpr size_t grain = 1 << 14;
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
            const Shape element = elements[uint32_t(i)];
            const double before = findRate(element, 0), after = findRate(element, 1);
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

StoredHeat::InElement StoredHeat::operator()(const Shape& element) const {
    constexpr InElement unknown{UNDEFINED, UNDEFINED, UNDEFINED};
    if (steps_.empty() || (capacity_ && !(capacity_->density.has(element) && capacity_->ofMass.has(element))))
        return unknown;
    double rise = 0;
    for (const Step& step : steps_) {
        if (!step.values.has(element))
            return unknown;
        rise += step.part * double(step.values[element].x());
    }
    const double capacity =
        capacity_ ? double(capacity_->density[element].x()) * double(capacity_->ofMass[element].x()) : usualCapacity;
    const auto shown = size_t(std::ranges::find(steps_, 0, &Step::time) - steps_.begin());
    const size_t last = steps_.size() - 2; // at the ends both are the same
    return {float(rise * capacity), float(findRate(element, shown > 0 ? shown - 1 : 0) * capacity),
            float(findRate(element, std::min(shown, last)) * capacity)};
}

std::vector<double> findRisesAtNodes(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results) {
    std::vector<double> rises;
    for (const Instant& instant : findInstantsAround(results, stepsForRate))
        try {
            const trovdi::DIFieldData read = results.readVertexVariable(temperature, mesh.getName(), instant.timestep);
            if (read.undefined || read.components != 1 || read.values.size() != mesh.getVertices().size())
                return {};
            rises.resize(read.values.size());
            parallelFor(rises.size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    rises[i] += isDefined(read.values[i]) ? instant.share * double(read.values[i])
                                                          : std::numeric_limits<double>::quiet_NaN();
            });
        } catch (const trovdi::DIFailure&) { // who asks for that timestep itself is told
            return {};
        }
    return rises;
}

} // namespace yol
