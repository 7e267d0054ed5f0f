#include "yol/CalcFunctions/CalcRegister.h"

#include "yol/CalcFunctions/LegendCalcFunc.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/GeomDataAccess/PlaneCalcFunc.h"

namespace yol {

void CalcRegister::registerCalcFunctions() {
    SharedLibrary::registerModule("PlaneCalcFunc", new PlaneCalcFunc);
    SharedLibrary::registerModule("LegendCalcFunc", new LegendCalcFunc);
}

} // namespace yol
