/*
 * Puts the object types and the calculations of this area into their registries, under the names
 * by which they are looked up. Types go first, then the common calculations, then those of plots
 * and locations. Most locations are plain build functions wrapped in a LocationCalcFunc; a few
 * need another class and are added by hand. Two hooks for code elsewhere end the list.
 */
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
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/BuilderCalcFunc.h"
#include "yol/GeometricZAQ/OverlayZAQObject.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"

namespace yol {

namespace {

// Its models bear the loads of one case, and go along with a wall that moves; all others stand on surfaces that are
// those of each case.
class UserSurfaceCalcFunc : public BuilderCalcFunc {
  public:
    using BuilderCalcFunc::BuilderCalcFunc;
    // Copies the derived type. A clone made as a plain BuilderCalcFunc would lose the answer that
    // replacesAll gives here.
    CalcBase* clone() const override { return new UserSurfaceCalcFunc(*this); }

  protected:
    bool replacesAll() const override { return true; }
};

} // namespace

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

    // Without a draw step the calculation is given a null one; of the locations added this way,
    // buildIsoClip alone brings its own.
    const auto addLocation = [](const char* name, BuilderCalcFunc::Step build, BuilderCalcFunc::Step draw = nullptr) {
        Calculations::add(name, new LocationCalcFunc(build, draw));
    };
    addLocation("IsosurfaceCalcFunc", buildIsosurface);
    addLocation("VortexCoreCalcFunc", buildVortexCoreRegion);
    addLocation("IsoClipCalcFunc", buildIsoClip, drawIsoClip);
    addLocation("SurfaceOfRevolutionCalcFunc", buildSurfaceOfRevolution);
    addLocation("VolumeCalcFunc", buildVolume);
    addLocation("PolylineCalcFunc", buildPolyline);
    // These three do not go through addLocation, since that would wrap them in a LocationCalcFunc.
    Calculations::add("UserSurfaceCalcFunc", new UserSurfaceCalcFunc(buildUserSurface));
    Calculations::add("VolumeRenderingCalcFunc", new BuilderCalcFunc(buildVolumeRendering, drawVolumeRendering));
    Calculations::add("PointCloudCalcFunc", new BuilderCalcFunc(buildPointCloud));
    addDividingSurface("VORTEX CORE REGION", getSidesOfVortexCoreRegion);
    // Hands over a function that is called back with a surface and names of variables. It answers
    // null or a new geometry that the caller owns.
    FunctionTotals::addPartFinder(makePartInMeshes);
}

} // namespace yol
