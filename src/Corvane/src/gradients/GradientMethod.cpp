#include "Corvane/src/gradients/GradientMethod.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/BoolFromEnvironment.h"

#include <cstdlib>

namespace yol {

static const BoolFromEnvironment usesLeastSquares("LUMORA_GRADIENT_USE_LS");
static const BoolFromEnvironment usesGreenGauss("LUMORA_GRADIENT_USE_GREEN");

bool GradientMethod::isUsual() {
    return !usesLeastSquares && !usesGreenGauss && !isOnCells();
}

bool GradientMethod::isFit(const TROVDIImp& results) {
    // Only such results have values in elements and on boundary faces that a fit can use.
    const bool isElementBased = results.getInterfaceType() == trovdi::DIInterfaceType::drelin;
    return usesLeastSquares || (!usesGreenGauss && isElementBased);
}

bool GradientMethod::isOnCells() {
    return std::getenv("LUMORA_GRADIENT_ON_CELLS");
}

} // namespace yol
