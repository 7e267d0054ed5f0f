#pragma once

namespace yol {

class TROVDIImp;

// The environment chooses another method than the usual one: LUMORA_GRADIENT_USE_LS (least squares),
// LUMORA_GRADIENT_USE_GREEN (Green-Gauss), LUMORA_GRADIENT_ON_CELLS (Green-Gauss element by element).
struct GradientMethod {
    static bool isUsual();
    static bool isFit(const TROVDIImp& results); // least squares
    static bool isOnCells();
};

} // namespace yol
