#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/objects/IsosurfaceCalcFunc.h"
#include "Corvane/src/regions/GeometryInfo.h"
#include "Corvane/src/results/CaseCalcFunc.h"
#include "Corvane/src/results/DomainGeometricZAQObject.h"
#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/GeomDataAccess/ExpressionServer.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeomDataAccess/PlaneCalcFunc.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"

namespace yol {

void registerObjectTypes() {
    GenericZAQObject::registerBaseType();
    static GeometryDependencyUpdater dependencyUpdater;
    ExpressionsZAQObject::registerBaseType(&dependencyUpdater, true, false);
    GeometricZAQObject::registerBaseType();
    DomainGeometry::registerType();
    DomainGeometricZAQObject::registerBaseType();
    PlaneZAQObject::registerBaseType();
    ColourMapZAQObject::registerBaseType();
    ViewZAQObject::registerBaseType();
    PostViewZAQObject::registerBaseType();
    ViewportManagerZAQObject::registerBaseType();
}

void registerCalculations() {
    SharedLibrary::registerModule("CaseCalcFunc", new CaseCalcFunc);
    SharedLibrary::registerModule("PlaneCalcFunc", new PlaneCalcFunc);
    SharedLibrary::registerModule("IsosurfaceCalcFunc", new IsosurfaceCalcFunc);
}

void registerServices() {
    static GeometryInfo geometry;
    Geometry::setGeometryInfo(&geometry);
    static ExpressionServer names;
    names.registerWithEvaluator();
    FunctionCalculator::instance();
}

} // namespace yol
