/*
 * Turns vector values along with their mesh and tells which scalars can't be turned alone. The
 * last letters of a scalar's name say to which axes it belongs; after a capital letter, the known
 * variables decide. Vectors go straight through `turn`, spreads one axis at a time, since they are
 * sizes without a sign.
 */
#include "yol/Geometry/TurnedVectors.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Variable.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace yol {

bool isSpread(const std::string& variable) {
    return variable.ends_with(".Trnsdv") || variable.ends_with(".Trnrms");
}

// Such as "TAUXX" for "TAUXY".
static bool hasPartAlongOtherAxis(std::string name, size_t axes) {
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    // One letter changes at a time and is put back, so "TAUXY" leads to TAUYY, TAUZY, TAUXX and
    // TAUXZ. Without geometry info the answer is no.
    for (size_t i = axes; info && i < name.size(); ++i)
        for (const char own = name[i]; const char axis : {'X', 'Y', 'Z'}) {
            name[i] = axis;
            if (axis != own && info->variableExists(name, ""))
                return true;
            name[i] = own;
        }
    return false;
}

// "XY" of "StressXY", "xy" of "tau_xy". A name in capitals may be a word that ends so, as "HEATFLUX" and "ENERGY":
// there the other parts tell.
static std::string findAxes(const std::string& scalar) {
    // A name of such letters alone gives npos + 1, which wraps to 0. "ENERGY" gives 5, and the G
    // before that asks for ENERGX or ENERGZ.
    const size_t large = scalar.find_last_not_of("XYZ") + 1, small = scalar.find_last_not_of("xyz") + 1;
    if (large < scalar.size()) {
        const bool isInCapitals = large > 0 && scalar[large - 1] >= 'A' && scalar[large - 1] <= 'Z';
        return !isInCapitals || hasPartAlongOtherAxis(scalar, large) ? scalar.substr(large) : "";
    }
    const bool isWord = small > 0 && std::string_view("_- .").find(scalar[small - 1]) != std::string_view::npos;
    return isWord ? scalar.substr(small) : "";
}

bool isAlongAxes(const std::string& scalar) {
    return !findAxes(scalar).empty();
}

void warnOfUnturned(const std::string& scalar, const std::function<void(TripletYOLVector&)>& turn) {
    constexpr float rounding = 1e-3f;
    // A quarter turn about Z gives no warning for "StressZZ", but one for "StressXZ", as the tip
    // of X moves by 1.41.
    const bool isChanged = std::ranges::any_of(findAxes(scalar), [&](char letter) {
        Triplet axis(0, 0, 0);
        axis[std::string_view("XYZxyz").find(letter) % 3] = 1;
        TripletYOLVector turned(1, axis);
        turn(turned);
        return (turned[0] - axis).length() > rounding;
    });
    if (isChanged)
        warn(UserMsg("'%1' is told along the axes of the file. The data instances of a domain are turned, but have the "
                     "same values, so what is made of all of them is wrong. Take a single one, or what has no "
                     "direction, as the sum of XX, YY and ZZ.")
                 .arg(scalar));
}

void turnVectors(const std::string& variable, TripletYOLVector& values,
                 const std::function<void(TripletYOLVector&)>& turn) {
    if (!isSpread(variable))
        return turn(values);
    // Just another name for `values`, which must stay unchanged until all three axes are done. A
    // quarter turn about Z makes (3, 4, 0) into (4, 3, 0): the parts become (0, 3, 0) and (-4, 0,
    // 0), and hypot drops the sign.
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
