#pragma once

#include "yol/Geometry/HalfPlane.h"
#include "yol/Geometry/Variable.h"

#include <functional>
#include <optional>

namespace yol {

// Values that go round, as an angle does: the lowest one follows the highest. Faces and elements that lie across this
// jump have values from both ends at their vertices.
struct ValueCycle {
    float low = 0, high = 0;

    float length() const { return high - low; }
    // For what lies across the jump: there the low values go on behind the high ones.
    float continued(float value) const { return value < (low + high) / 2 ? value + length() : value; }
};

// The angle around an axis.
class CyclicVariable : public ScalarVariable {
  public:
    using FindHalfPlane = std::function<HalfPlane(double)>;
    CyclicVariable(FloatYOLVectorConcrete values, const ValueCycle& itsCycle, FindHalfPlane itsIsosurfaces)
        : ScalarVariable(std::move(values), VarType::System), cycle(itsCycle),
          getIsosurface(std::move(itsIsosurfaces)) {}
    std::unique_ptr<Variable> clone() const override {
        auto copy = std::make_unique<CyclicVariable>(FloatYOLVectorConcrete(getFloatValues()), cycle, getIsosurface);
        copy->setName(getName());
        copy->setDomain(getDomain());
        copy->setTimestep(getTimestep());
        return copy;
    }

    const ValueCycle cycle;
    const FindHalfPlane getIsosurface; // of a value; all begin at the axis, where values at nodes tell nothing
};

inline std::optional<ValueCycle> findCycle(const Variable* variable) {
    const auto* cyclic = dynamic_cast<const CyclicVariable*>(variable);
    return cyclic ? std::optional(cyclic->cycle) : std::nullopt;
}

} // namespace yol
