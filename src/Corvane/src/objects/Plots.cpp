#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/objects/ContourCalcFunc.h"
#include "Corvane/src/objects/ContourZAQObject.h"
#include "Corvane/src/objects/IsosurfaceCalcFunc.h"
#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "Corvane/src/objects/VectorPlotCalcFunc.h"
#include "Corvane/src/objects/WireframeCalcFunc.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/GeomDataAccess/PlaneCalcFunc.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"

namespace yol {

void registerPlots() {
    PlaneZAQObject::registerBaseType();
    PointCloudGeometricZAQObject::registerBaseType();
    ContourZAQObject::registerBaseType();

    SharedLibrary::registerModule("PlaneCalcFunc", new PlaneCalcFunc);
    SharedLibrary::registerModule("IsosurfaceCalcFunc", new IsosurfaceCalcFunc);
    SharedLibrary::registerModule("ContourCalcFunc", new ContourCalcFunc);
    SharedLibrary::registerModule("VectorPlotCalcFunc", new VectorPlotCalcFunc);
    SharedLibrary::registerModule("WireframeCalcFunc", new WireframeCalcFunc);
}

} // namespace yol
