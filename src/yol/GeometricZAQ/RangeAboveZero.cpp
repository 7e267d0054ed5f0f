/*
 * Gives a logarithmic scale a lower end above zero. A range that starts above zero passes
 * unchanged; otherwise the smallest positive value comes from the registered finder or, failing
 * that, from a search through the plot's own variables.
 */
#include "yol/GeometricZAQ/RangeAboveZero.h"

#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Variable.h"

namespace yol {

static FindAboveZero ofVariable = nullptr;

void setAboveZeroFinder(FindAboveZero find) {
    ofVariable = find;
}

float findSmallestAboveZero(const std::vector<Variable*>& variables, VarType type) {
    float smallest = UNDEFINED;
    for (const Variable* variable : variables) {
        const auto* vector = dynamic_cast<const VectorVariable*>(variable);
        // Vectors count by their length. A variable that is neither vector nor scalar makes the
        // reference cast throw std::bad_cast.
        const FloatYOLVectorConcrete values =
            vector ? getLengths(vector->getTripletValues({type}))
                   : FloatYOLVectorConcrete(dynamic_cast<const ScalarVariable&>(*variable).getFloatValues({type}));
        for (const float value : values)
            if (value > 0)
                smallest = std::min(smallest, value);
    }
    // Still UNDEFINED when no value is above zero.
    return smallest;
}

std::pair<float, float> getRangeAboveZero(GeometricZAQObject& plot, std::pair<float, float> range,
                                          const std::string& rangeKind, const std::string& variable, VarType type) {
    if (range.first > 0)
        return range;
    if (!(range.second > 0))
        throw data::invalid(UserMsg("%1: a logarithmic scale needs a range above 0.").arg(plot.getName()));
    // "Local" concerns this plot alone, so the finder is passed over.
    float smallest = ofVariable && rangeKind != "Local" ? ofVariable(variable, type == VarType::Hybrid) : UNDEFINED;
    if (!isDefined(smallest))
        smallest = findSmallestAboveZero(plot.getVariable(variable), type);
    // From -2 to 50 with 0.1 as the smallest gives 0.1 to 50; a smallest of 80 is cut to 50, so
    // the ends never change places.
    return {std::min(smallest, range.second), range.second};
}

} // namespace yol
