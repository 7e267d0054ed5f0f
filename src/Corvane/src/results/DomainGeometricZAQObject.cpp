/*
 * Stands for one domain of the results and gives access to its mesh, which the data store holds
 * and not this object. The first request for the geometry builds it: the record is read through
 * the data reader's interface, turned into a mesh, placed by the domain transformer and handed to
 * the store. Later requests find it there. Paths of copies are traced back to the domain's own
 * path, so they lead to the same object. Deleting variables or expressions works on the stored
 * meshes only and doesn't cause a build.
 */
#include "Corvane/src/results/DomainGeometricZAQObject.h"

#include "Corvane/src/results/DataReader.h"
#include "Corvane/src/results/DataStorage.h"
#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/turbo/DomainTransformer.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// When set, the mesh keeps its default search location even if the results call for scattering
// variables.
const BoolFromEnvironment usesNodesOnly("LUMORA_NODAL_DATA_ONLY");
const char* const wireframePath = "/WIREFRAME:Wireframe";

} // namespace

void DomainGeometricZAQObject::registerBaseType() {
    ObjectFactory::instance()->registerBaseType("DomainGeometricZAQObject", new DomainGeometricZAQObject);
}

// The new object isn't kept here, so it passes to the caller.
ZAQObject* DomainGeometricZAQObject::clone() const {
    auto* copy = new DomainGeometricZAQObject;
    copy->setType(getType(), getTypeFlag());
    copyInternals(*copy);
    return copy;
}

void DomainGeometricZAQObject::calculate(const std::string& event) {
    if (event == "instance")
        ViewerClient().redrawAll(); // with its copies
    // Refuses the change by throwing. Other domain types pass, and other events do nothing here.
    if (event == "turbo" && getValue("Domain Type") == "Turbo Component")
        throw data::error("DomainGeometricZAQObject", "calculate",
                          UserMsg("Domain '%1' can't become a turbo component: turbomachinery coordinates are not "
                                  "available in this version.")
                              .arg(getName()));
}

std::vector<std::string> DomainGeometricZAQObject::getDomainNameList() const {
    return {getPath()};
}

// Accepts the path of the domain or of one of its copies, and returns null for other domains or
// while the object isn't available. Building is triggered by the domain's own mesh being absent,
// so a copy that isn't stored still gives null.
Geometry* DomainGeometricZAQObject::getGeometry(const std::string& path) {
    if (!isAvailable() ||
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path) != getPath())
        return nullptr;
    if (!hasGeometry())
        buildGeometry();
    return getGeometryInStorage(path);
}

std::vector<Geometry*> DomainGeometricZAQObject::getGeometry() {
    // Called only so that the mesh gets built. Its result isn't needed, as the list is collected
    // from the store.
    getGeometry(getPath());
    return getGeometryInStorage();
}

Geometry* DomainGeometricZAQObject::getGeometryInStorage(const std::string& path) const {
    return DataStorage::instance()->getStoredGeometry(path);
}

// Copies without a stored mesh are left out, so the list holds no null and may be empty.
std::vector<Geometry*> DomainGeometricZAQObject::getGeometryInStorage() const {
    std::vector<Geometry*> geometries;
    for (const std::string& path : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(getPath(), false))
        if (Geometry* geometry = getGeometryInStorage(path))
            geometries.push_back(geometry);
    return geometries;
}

bool DomainGeometricZAQObject::hasGeometry() const {
    return DataStorage::instance()->isGeometryStored(getPath());
}

// Covers the copies too, as they carry variables of their own.
void DomainGeometricZAQObject::deleteVariable(const std::string& name) {
    for (Geometry* mesh : getGeometryInStorage())
        mesh->deleteVariable(name);
}

void DomainGeometricZAQObject::deleteAllVariables() {
    for (Geometry* mesh : getGeometryInStorage())
        mesh->deleteAllVariables();
}

void DomainGeometricZAQObject::deleteAllExpressions() {
    for (Geometry* mesh : getGeometryInStorage())
        mesh->deleteAllExpressions();
}

Geometry* DomainGeometricZAQObject::buildGeometry() {
    const std::string path = getPath();
    // The empty case name takes the case of the domain. Null means that there are no results to
    // read, which isn't an error, whereas a read that fails throws.
    TROVDIImp* results = DataReader::getDI(path, "");
    if (!results)
        return nullptr;
    trovdi::DIDomainGeometry record;
    if (const int code = results->getDomainGeometry(path, record, -1); code != 0)
        throw data::error("DomainGeometricZAQObject", "buildGeometry",
                          UserMsg("Cannot read the mesh of domain '%1':\n%2")
                              .arg(getName())
                              .arg(DataReader::getErrorText(*results, code)));

    std::unique_ptr<DomainGeometry> mesh = DomainGeometry::make(std::move(record));
    // Variables that need scattering are looked for at the elements instead of the default
    // location.
    if (results->variableScatteringNeeded(path) && !usesNodesOnly)
        mesh->setVariableSearchLocation(VarLocation::Element);
    if (DomainTransformer* transformer = DataStorage::instance()->getDomainTransformer()) {
        // Values that the mesh cached from its unplaced vertices would be wrong after the
        // transform. All placing is done before setGeometry(), so the store never holds a mesh in
        // the file's own frame.
        if (transformer->transformPointList(path, mesh->getVertices()))
            mesh->clearCache();
        transformer->applyPendingTransforms({path});
    }
    Geometry* stored = DataStorage::instance()->setGeometry(std::move(mesh));

    const ZAQObject* reader = ZAQCoreAPI::instance()->getObjectByPath("/DATA READER");
    // With loading on demand the mesh may arrive long after the wireframe was made, so the
    // wireframe is updated to take it in.
    if (reader && reader->getBoolValue("Load Domain Geometry On Demand") &&
        ZAQCoreAPI::instance()->hasObject(wireframePath))
        ZAQCoreAPI::instance()->forceUpdate({wireframePath});
    return stored;
}

// With onDemand a mesh that nobody has asked for stays unbuilt. Without it the mesh is built in
// any case.
Geometry* DomainGeometricZAQObject::rebuildGeometry(bool onDemand) {
    if (onDemand && !hasGeometry())
        return nullptr;
    // If the build then fails, the domain is left without a mesh, and the next getGeometry() tries
    // again.
    DataStorage::instance()->clearGeometry(getPath()); // first, since two meshes may not fit into the memory
    return buildGeometry();
}

bool DomainGeometricZAQObject::isTBRFlutterDomain() const {
    return getBoolValue("Is TBR Flutter Domain");
}

} // namespace yol
