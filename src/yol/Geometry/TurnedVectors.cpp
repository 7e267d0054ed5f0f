#include "yol/Geometry/TurnedVectors.h"

#include "yol/Geometry/Variable.h"

#include <cmath>

namespace yol {

bool isSpread(const std::string& variable) {
    return variable.ends_with(".Trnsdv") || variable.ends_with(".Trnrms");
}

bool isAlongAxes(const std::string& scalar) {
    return !scalar.empty() && scalar.back() >= 'X' && scalar.back() <= 'Z';
}

void turnVectors(const std::string& variable, TripletYOLVector& values,
                 const std::function<void(TripletYOLVector&)>& turn) {
    if (!isSpread(variable))
        return turn(values);
    const TripletYOLVector& before = values;
    TripletYOLVector spreads(values.size(), Triplet(0, 0, 0));
    for (size_t axis = 0; axis < 3; ++axis) {
        TripletYOLVector along(values.size(), Triplet(0, 0, 0));
        for (size_t i = 0; i < along.size(); ++i)
            along[i][axis] = before[i][axis];
        turn(along);
        for (size_t i = 0; i < along.size(); ++i)
            for (size_t k = 0; k < 3; ++k)
                spreads[i][k] =
                    before[i] == Triplet::undefined() ? before[i][k] : std::hypot(spreads[i][k], along[i][k]);
    }
    values = std::move(spreads);
}

void turnVectors(const std::string& variable, VectorVariable& allLists,
                 const std::function<void(TripletYOLVector&)>& turn) {
    allLists.editAll([&](TripletYOLVector& list) { turnVectors(variable, list, turn); });
}

} // namespace yol
