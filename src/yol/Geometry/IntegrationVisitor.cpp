/*
 * Forms weighted averages of vertex values across successive geometries. visitGeometry adds to two
 * running totals with weights supplied by the subclass, and getAverage divides them without
 * resetting. The mass flow option is a single string shared by the whole program.
 */
#include "IntegrationVisitor.h"

namespace yol {
namespace {

std::string& massFlowOption() {
    static std::string option = "Approximated";
    return option;
}

} // namespace

void IntegrationVisitor::visitGeometry(Geometry* geometry, const FloatYOLVector& values) {
    const FloatYOLVector* const weights = geometry ? getWeights(*geometry) : nullptr;
    if (!weights || weights->size() != values.size())
        return;
    for (size_t i = 0; i < values.size(); ++i) {
        if (!isDefined(values[i]) || !isDefined((*weights)[i]))
            continue;
        // Opposite flows must not cancel: flows 3 and -1 with values 10 and 20 give (30 + 20) / 4
        // = 12.5.
        const double weight = std::fabs((*weights)[i]);
        sum_ += weight * values[i];
        weight_ += weight;
    }
}

float IntegrationVisitor::getAverage() const {
    return weight_ > 0 ? static_cast<float>(sum_ / weight_) : UNDEFINED;
}

const FloatYOLVector* MassflowVisitor::getWeights(Geometry& geometry) {
    const auto* flow =
        dynamic_cast<const ScalarVariable*>(geometry.getVariable(fluid_.empty() ? "Mass Flow" : fluid_ + ".Mass Flow"));
    return flow ? &flow->getFloatValues() : nullptr;
}

const std::string& MassflowVisitor::getMassFlowCalcOption() {
    return massFlowOption();
}

void MassflowVisitor::setMassFlowCalcOption(const std::string& option) {
    massFlowOption() = option;
}

} // namespace yol
