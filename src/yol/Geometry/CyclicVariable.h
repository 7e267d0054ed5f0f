#pragma once

#include "yol/Geometry/Variable.h"

#include <cmath>
#include <optional>

namespace yol {

// Values that go round, as an angle does: the lowest one follows the highest. Faces and elements that lie across this
// jump have values from both ends at their vertices.
struct ValueCycle {
    float low = 0, high = 0;

    float length() const { return high - low; }
    // How far a value lies above another one, or below it, on the shorter way.
    double difference(double value, double from) const { return std::remainder(value - from, double{length()}); }
    // For what lies across the jump: there the low values go on behind the high ones.
    float continued(float value) const { return value < (low + high) / 2 ? value + length() : value; }
};

class CyclicVariable : public ScalarVariable {
  public:
    CyclicVariable(FloatYOLVectorConcrete values, const ValueCycle& itsCycle, std::vector<int> itsHubs = {})
        : ScalarVariable(std::move(values), VarType::System), cycle(itsCycle), hubs(std::move(itsHubs)) {}
    std::unique_ptr<Variable> clone() const override {
        auto copy = std::make_unique<CyclicVariable>(FloatYOLVectorConcrete(getFloatValues()), cycle, hubs);
        copy->setName(getName());
        copy->setDomain(getDomain());
        copy->setTimestep(getTimestep());
        return copy;
    }

    const ValueCycle cycle;
    const std::vector<int> hubs; // vertices at which all values meet, as on the axis; they have some mean value
};

inline std::optional<ValueCycle> findCycle(const Variable* variable) {
    const auto* cyclic = dynamic_cast<const CyclicVariable*>(variable);
    return cyclic ? std::optional(cyclic->cycle) : std::nullopt;
}

} // namespace yol
