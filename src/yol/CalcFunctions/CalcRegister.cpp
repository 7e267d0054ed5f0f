#include "yol/CalcFunctions/CalcRegister.h"

#include "yol/CalcFunctions/LegendCalcFunc.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/GeomDataAccess/PlaneCalcFunc.h"
#include "yol/GeomDataAccess/SimpleLocations.h"
#include "yol/GeometricZAQ/BuilderCalcFunc.h"

namespace yol {

void CalcRegister::registerCalcFunctions() {
    SharedLibrary::registerModule("PlaneCalcFunc", new PlaneCalcFunc);
    SharedLibrary::registerModule("PointCalcFunc", new BuilderCalcFunc(buildPoint));
    SharedLibrary::registerModule("LineCalcFunc", new BuilderCalcFunc(buildLine));
    SharedLibrary::registerModule("SurfaceGroupCalcFunc", new BuilderCalcFunc(buildSurfaceGroup));
    SharedLibrary::registerModule("LegendCalcFunc", new LegendCalcFunc);
}

} // namespace yol
