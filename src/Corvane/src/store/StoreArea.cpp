#include "Corvane/src/store/StoreArea.h"

#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DrelinFaceCenterCalculator.h"
#include "yol/Utilities/BoolFromEnvironment.h"

namespace yol {

void registerStore() {
    DomainGeometry::registerType();
    DomainGeometricZAQObject::registerBaseType();
    if (BoolFromEnvironment("LUMORA_MATCH_DRELIN_RESULTS")) {
        static DrelinFaceCenterCalculator faceCentres;
        GeometryAPI::instance()->registerFaceCenterCalculator(&faceCentres);
    }
}

} // namespace yol
