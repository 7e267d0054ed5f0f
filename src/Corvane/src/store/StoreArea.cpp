#include "Corvane/src/store/StoreArea.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DrelinFaceCenterCalculator.h"
#include "Corvane/src/store/NeighboursOfCuts.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/store/SharedNodes.h"
#include "Corvane/src/store/SharpEdges.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/GeomDataAccess/JoinedPoints.h"
#include "yol/Utilities/BoolFromEnvironment.h"

namespace yol {

static JoinedDomains findJoinedDomains(const std::string& domain) {
    TROVDIImp* results = OpenCases::getDI(domain, "");
    JoinedDomains joined;
    if (!results)
        return joined;
    std::vector<const DomainGeometry*> meshes;
    for (const auto& [path, info] : results->getDomainInfoMap())
        if (ResGeometricZAQObject::findReady(path))
            if (const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(path)) {
                joined.domains.emplace(path, uint32_t(meshes.size()));
                meshes.push_back(mesh);
            }
    joined.vertices = SharedNodes::find(meshes, *results, "", SharedNodes::Common::places);
    return joined;
}

// Also what is made of such a velocity: "Velocity Circumferential", "Velocity Flow Angle".
static bool dependsOnFrame(const std::string& variable, const std::string& domain) {
    if (variable.find(" in Stn Frame") != std::string::npos)
        return false;
    for (size_t end = variable.find(' '); end != std::string::npos; end = variable.find(' ', end + 1))
        if (StationaryFrame::isSeenFromDomain(variable.substr(0, end), domain))
            return true;
    return StationaryFrame::isSeenFromDomain(variable, domain);
}

void registerStore() {
    setJoinedDomainsFinder(findJoinedDomains);
    setFrameDependence(dependsOnFrame);
    registerNeighboursOfCuts();
    setEdgesFinder(findEdgesOfWalls);
    DomainGeometry::registerType();
    DomainGeometricZAQObject::registerBaseType();
    ReaderZAQObject::registerBaseType();
    if (BoolFromEnvironment("LUMORA_MATCH_DRELIN_RESULTS")) {
        static DrelinFaceCenterCalculator faceCentres;
        GeometryAPI::instance()->registerFaceCenterCalculator(&faceCentres);
    }
}

} // namespace yol
