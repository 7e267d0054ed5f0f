#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"

namespace yol {

void registerObjectTypes() {
    GenericZAQObject::registerBaseType();
    GeometricZAQObject::registerBaseType();
    ColourMapZAQObject::registerBaseType();
    ViewZAQObject::registerBaseType();
    PostViewZAQObject::registerBaseType();
    ViewportManagerZAQObject::registerBaseType();
}

void registerCalculations() {}

} // namespace yol
