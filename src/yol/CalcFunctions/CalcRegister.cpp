/*
 * Hands Calculations one new object for each name; points and lines share a class and differ only
 * in the function given to its constructor.
 */
#include "yol/CalcFunctions/CalcRegister.h"

#include "yol/CalcFunctions/LegendCalcFunc.h"
#include "yol/DynamicLoader/Calculations.h"
#include "yol/GeomDataAccess/PlaneCalcFunc.h"
#include "yol/GeomDataAccess/SimpleLocations.h"
#include "yol/GeometricZAQ/BuilderCalcFunc.h"

namespace yol {

void CalcRegister::registerCalcFunctions() {
    Calculations::add("PlaneCalcFunc", new PlaneCalcFunc);
    Calculations::add("PointCalcFunc", new LocationCalcFunc(buildPoint));
    Calculations::add("LineCalcFunc", new LocationCalcFunc(buildLine));
    Calculations::add("SurfaceGroupCalcFunc", new BuilderCalcFunc(buildSurfaceGroup));
    Calculations::add("LegendCalcFunc", new LegendCalcFunc);
}

} // namespace yol
