/*
 * Reads from the environment how gradients are to be made; least squares wins where both it and
 * Green-Gauss are asked for.
 */
#include "Corvane/src/gradients/GradientMethod.h"

#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/Utilities/BoolFromEnvironment.h"

#include <cstdlib>

namespace yol {

static const BoolFromEnvironment usesLeastSquares("LUMORA_GRADIENT_USE_LS");
static const BoolFromEnvironment usesGreenGauss("LUMORA_GRADIENT_USE_GREEN");

bool GradientMethod::isUsual() {
    return !usesLeastSquares && !usesGreenGauss && !isOnCells();
}

bool GradientMethod::isFit(const TROVDIImp& results) {
    // Only with values on boundary faces, too, it is better.
    return usesLeastSquares || (!usesGreenGauss && hasValuesOnFaces(results));
}

bool GradientMethod::isOnCells() {
    // That it is set counts, not its value: even LUMORA_GRADIENT_ON_CELLS=0 turns this on.
    return std::getenv("LUMORA_GRADIENT_ON_CELLS");
}

} // namespace yol
