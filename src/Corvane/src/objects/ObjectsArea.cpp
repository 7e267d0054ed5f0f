#include "Corvane/src/objects/ObjectsArea.h"

#include "Corvane/src/objects/ContourCalcFunc.h"
#include "Corvane/src/objects/ContourZAQObject.h"
#include "Corvane/src/objects/ExpressionPreviewZAQObject.h"
#include "Corvane/src/objects/FileLocationZAQObject.h"
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "Corvane/src/objects/VectorPlotCalcFunc.h"
#include "Corvane/src/objects/WireframeCalcFunc.h"
#include "yol/CalcFunctions/CalcRegister.h"
#include "yol/DynamicLoader/Calculations.h"
#include "yol/GeomDataAccess/FunctionTotals.h"
#include "yol/GeometricZAQ/BuilderCalcFunc.h"
#include "yol/GeometricZAQ/OverlayZAQObject.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"

namespace yol {

void registerObjects() {
    PlaneZAQObject::registerBaseType();
    OverlayZAQObject::registerBaseType();
    SymbolGeometricZAQObject::registerBaseType();
    PointCloudGeometricZAQObject::registerBaseType();
    ContourZAQObject::registerBaseType();
    FileLocationZAQObject::registerBaseType();
    ExpressionPreviewZAQObject::registerBaseType();

    CalcRegister::registerCalcFunctions();
    Calculations::add("ContourCalcFunc", new ContourCalcFunc);
    Calculations::add("VectorPlotCalcFunc", new VectorPlotCalcFunc);
    Calculations::add("WireframeCalcFunc", new WireframeCalcFunc);

    const auto add = [](const char* name, BuilderCalcFunc::Step build, BuilderCalcFunc::Step draw = nullptr) {
        Calculations::add(name, new BuilderCalcFunc(build, draw));
    };
    add("IsosurfaceCalcFunc", buildIsosurface);
    add("VortexCoreCalcFunc", buildVortexCoreRegion);
    add("IsoClipCalcFunc", buildIsoClip, drawIsoClip);
    add("SurfaceOfRevolutionCalcFunc", buildSurfaceOfRevolution);
    add("VolumeCalcFunc", buildVolume);
    add("VolumeRenderingCalcFunc", buildVolumeRendering, drawVolumeRendering);
    add("PointCloudCalcFunc", buildPointCloud);
    add("PolylineCalcFunc", buildPolyline);
    add("UserSurfaceCalcFunc", buildUserSurface);
    FunctionTotals::addPartFinder(makePartInMeshes);
}

} // namespace yol
