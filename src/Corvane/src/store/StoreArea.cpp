/*
 * Makes the store's object types known to the application and gives it a test for whether a
 * variable's values depend on the frame of a domain. registerStore hands over dependsOnFrame as a
 * callback and then registers the types; an environment setting adds another way to find face
 * centres.
 */
#include "Corvane/src/store/StoreArea.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DrelinFaceCenterCalculator.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/Utilities/BoolFromEnvironment.h"

namespace yol {

// Also what is made of such a velocity: "Velocity Circumferential", "Velocity Flow Angle".
static bool dependsOnFrame(const std::string& variable, const std::string& domain) {
    if (variable.find(" in Stn Frame") != std::string::npos)
        return false;
    // Every prefix that ends at a space is tried as a variable name: for "Velocity Flow Angle"
    // first "Velocity", then "Velocity Flow".
    for (size_t end = variable.find(' '); end != std::string::npos; end = variable.find(' ', end + 1))
        if (StationaryFrame::isSeenFromDomain(variable.substr(0, end), domain))
            return true;
    return StationaryFrame::isSeenFromDomain(variable, domain);
}

void registerStore() {
    setFrameDependence(dependsOnFrame);
    DomainGeometry::registerType();
    DomainGeometricZAQObject::registerBaseType();
    ReaderZAQObject::registerBaseType();
    if (BoolFromEnvironment("LUMORA_MATCH_DRELIN_RESULTS")) {
        // Static because its address is handed out and must stay valid after this call.
        static DrelinFaceCenterCalculator faceCentres;
        GeometryAPI::instance()->registerFaceCenterCalculator(&faceCentres);
    }
}

} // namespace yol
