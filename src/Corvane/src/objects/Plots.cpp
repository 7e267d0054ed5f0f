/*
 * Registers four object types, the common calculations and four plot modules. Unlike
 * registerObjects, it hands the modules to SharedLibrary instead of Calculations.
 */
#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/objects/ContourCalcFunc.h"
#include "Corvane/src/objects/ContourZAQObject.h"
#include "Corvane/src/objects/IsosurfaceCalcFunc.h"
#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "Corvane/src/objects/VectorPlotCalcFunc.h"
#include "Corvane/src/objects/WireframeCalcFunc.h"
#include "yol/CalcFunctions/CalcRegister.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/GeometricZAQ/OverlayZAQObject.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"

namespace yol {

void registerPlots() {
    PlaneZAQObject::registerBaseType();
    OverlayZAQObject::registerBaseType();
    PointCloudGeometricZAQObject::registerBaseType();
    ContourZAQObject::registerBaseType();

    CalcRegister::registerCalcFunctions();
    // The string is what a module is registered under, not the name of its class: renaming the
    // class leaves the registration as it is, while changing the string alters it.
    SharedLibrary::registerModule("IsosurfaceCalcFunc", new IsosurfaceCalcFunc);
    SharedLibrary::registerModule("ContourCalcFunc", new ContourCalcFunc);
    SharedLibrary::registerModule("VectorPlotCalcFunc", new VectorPlotCalcFunc);
    SharedLibrary::registerModule("WireframeCalcFunc", new WireframeCalcFunc);
}

} // namespace yol
