#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/results/CaseCalcFunc.h"
#include "Corvane/src/results/DomainGeometricZAQObject.h"
#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "yol/DynamicLoader/SharedLibrary.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"

namespace yol {

void registerObjectTypes() {
    GenericZAQObject::registerBaseType();
    ExpressionsZAQObject::registerBaseType(nullptr, false, false);
    GeometricZAQObject::registerBaseType();
    DomainGeometry::registerType();
    DomainGeometricZAQObject::registerBaseType();
    ColourMapZAQObject::registerBaseType();
    ViewZAQObject::registerBaseType();
    PostViewZAQObject::registerBaseType();
    ViewportManagerZAQObject::registerBaseType();
}

void registerCalculations() {
    SharedLibrary::registerModule("CaseCalcFunc", new CaseCalcFunc);
}

} // namespace yol
