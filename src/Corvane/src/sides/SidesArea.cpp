/*
 * Puts the finders and the scattering of this area behind callbacks, so that the code which holds
 * meshes and values can call them without knowing it. A batch of fields goes to the nodes first,
 * then on to the joints, then to the faces. Joined domains are sought only among meshes that are
 * ready, and nothing is read for them.
 */
#include "Corvane/src/sides/SidesArea.h"

#include "Corvane/src/sides/goOnToJoints.h"
#include "Corvane/src/sides/NeighboursOfCuts.h"
#include "Corvane/src/sides/ScatterToFace.h"
#include "Corvane/src/sides/ScatterToNode.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/SharpEdges.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeomDataAccess/JoinedPoints.h"
#include "yol/GeomDataAccess/SheetsInCuts.h"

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
                // The number is the mesh's position in the list handed to SharedNodes, so it is
                // taken before push_back.
                joined.domains.emplace(path, uint32_t(meshes.size()));
                meshes.push_back(mesh);
            }
    joined.vertices = SharedNodes::find(meshes, *results, "", SharedNodes::Common::places);
    return joined;
}

static void scatter(const std::vector<DataStorage::Field>& fields, TROVDIImp& results) {
    ScatterToNode toNodes(results);
    ScatterToFace toFaces(results);
    std::vector<Variable*> inElements;
    for (const auto& [mesh, variable, hasNodes] : fields) {
        // A field that has its nodes already is only entered as finished: it gets nothing on faces
        // here.
        if (hasNodes) {
            toNodes.addFinished(*mesh, *variable);
            continue;
        }
        toNodes.add(*mesh, *variable);
        toFaces.add(*mesh, *variable);
        // Only what lies in elements and has no faces of its own goes on to the joints.
        if (!variable->getElementSetNames().empty() && variable->getFaceSetNames().empty())
            inElements.push_back(variable);
    }
    toNodes.scatter();
    goOnToJoints(inElements, results);
    toFaces.scatter();
}

void registerSides() {
    DataStorage::instance()->setScattering(scatter);
    setJoinedDomainsFinder(findJoinedDomains);
    registerNeighboursOfCuts();
    setEdgesFinder(findEdgesOfWalls);
    setWallsFinder(findWallsOfFluid);
}

} // namespace yol
