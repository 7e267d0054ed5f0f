/*
 * Copies a variable's values into one flat list: three floats in a row for each triplet of a
 * vector, one for each value of a scalar.
 */
#include "yol/Geometry/copyNumbers.h"

namespace yol {

std::vector<float> copyNumbers(const Variable& variable, const Variable::Description& which) {
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable)) {
        const TripletYOLVector& list = vector->getTripletValues(which);
        const auto* const first = reinterpret_cast<const float*>(list.data());
        return {first, first + 3 * list.size()};
    }
    // Throws std::bad_cast for a variable of another kind.
    const FloatYOLVector& list = dynamic_cast<const ScalarVariable&>(variable).getFloatValues(which);
    std::vector<float> numbers(list.size());
    for (size_t i = 0; i < numbers.size(); ++i)
        numbers[i] = list[i];
    return numbers;
}

} // namespace yol
