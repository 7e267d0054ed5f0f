/*
 * Builds the geometry of a user surface from a structural model file and keeps it in step with the
 * boundary that gives it loads. buildStructuralSurface is registered under the option "VORYN". It
 * reads the file and either stores the model as it is, with copies for other cases, or maps it
 * onto the boundary and describes its loads. The observer brings models onto their boundaries
 * after a state is read, and drops the mapped ones of a case before it runs. What the surface has
 * in storage is the shared state: an earlier model found there may hand its mapping on to the
 * next.
 */
#include "Corvane/src/structure/StructureArea.h"

#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/structure/LoadedPart.h"
#include "Corvane/src/structure/ModelFiles.h"
#include "Corvane/src/structure/ModelOnBoundary.h"
#include "Corvane/src/structure/TransferDiagnostics.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/structure/WallLoads.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/FunctionTotals.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/EveryTimestep.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// The node numbers come first, with their range from the model, then one entry per load. Ranges of
// loads are marked invalid, since nothing here works out their values.
void describeVariables(const GeometricZAQObject& surface, float firstNode, float lastNode,
                       std::span<const WallLoad> loads) {
    const std::string group = "User Locations and Plots", onSurface = " on " + surface.getName();
    std::vector variables{describeVariable("Node Number" + onSurface, group, "", firstNode, lastNode)};
    for (const WallLoad& load : loads) {
        const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant(load.quantityType);
        variables.push_back(describeVariable(load.name + onSurface, group, units));
        variables.back().quantityType = load.quantityType;
        variables.back().type = load.components;
        variables.back().ranges.isValid = false;
    }
    setRelatedVariables(surface, variables);
    updateVariableDescriptions(surface.getName());
}

// Null means that no boundary is wanted, so the model is shown without loads. A name that leads to
// nothing usable throws instead, and so does the surface itself, which can't be its own boundary.
GeometricZAQObject* findAssociatedBoundary(const GeometricZAQObject& surface) {
    const std::string name = surface.getValue("Associated Boundary");
    if (!surface.getBoolValue("Associated Boundary Specified") || name.empty())
        return nullptr;
    GeometricZAQObject* boundary = VorynGeometry::findBoundary(surface);
    if (!boundary || boundary == &surface || !boundary->isA("surface"))
        throw data::invalid(boundary ? UserMsg("Specified associated Boundary is not a Boundary or Region.")
                                     : UserMsg("Object not found: %1.").arg(name));
    return boundary;
}

// Without a boundary it takes values from the domains of each case. The loads are those of one.
std::map<std::string, GeometryAutoPtr> copyForOtherCases(const GeometricZAQObject& surface, GeometryAutoPtr model) {
    // The copies are plain Geometry, without node numbers or mapping, and have to be made before
    // the model is moved away. With cases A, B and C and the loads of B, A and C get copies and B
    // the model itself. Without a case of loads, each case gets a copy and the model goes under
    // the empty path.
    std::map<std::string, GeometryAutoPtr> ofCases; // by path
    const std::string own = findCaseOfLoads(surface);
    for (const ZAQObject* other : CaseObjects::getCases())
        if (other->getName() != own)
            ofCases[other->getPath()] = std::make_unique<Geometry>(*model);
    ofCases[own.empty() ? "" : OpenCases::getCasePath(own)] = std::move(model);
    return ofCases;
}

// Looks at what is stored and starts no computation, unlike VorynGeometry::find.
const VorynGeometry* findBuilt(const GeometricZAQObject& surface) {
    for (const Geometry* geometry : surface.getGeometryInStorage())
        if (const auto* model = dynamic_cast<const VorynGeometry*>(geometry))
            return model;
    return nullptr;
}

void buildStructuralSurface(GeometricZAQObject& surface) {
    ProgressTracker progress(surface.getName(), true);
    progress.add("Load Data", 0.2f, 0);
    progress.add("Interpolant Calculation", 0.8f, 0);
    progress.start("Load Data");
    const std::string file = surface.getValue("Input File");
    FilesRead::note(file);
    if (!YOLFile::isRegularFile(file))
        throw data::invalid(UserMsg("%1: File name is not valid.\nFile: '%2'").arg(surface.getName()).arg(file));
    StructuralModel model =
        readVorynFile(file, surface.getValue("File Units"), surface.getBoolValue("Use Mid Side Nodes"));
    surface.setValueWithoutPending("Surface Element Type", model.elementType);
    surface.setValueWithoutPending("VORYN Key Option", model.keyOption);
    // Stays "Unknown" if there is no boundary or the mapping throws.
    surface.setValueWithoutPending("VORYN Mapping Success Status", "Unknown");

    progress.start("Interpolant Calculation");
    // For other element types the boundary isn't even looked up, so a wrong name there raises no
    // error.
    GeometricZAQObject* boundary = isSurfaceElementType(model.elementType) ? findAssociatedBoundary(surface) : nullptr;
    auto made = std::make_unique<VorynGeometry>(std::move(model));
    // The pointer is given away below, while the model stays where it is in memory, so later steps
    // use this reference.
    VorynGeometry& geometry = *made;
    // getSurface() finds the surface by this path, and mapOnto() calls it, so the name has to be
    // set first.
    geometry.setName(surface.getPath());
    const auto [first, last] = std::ranges::minmax(geometry.getNodeNumbers());
    if (!boundary) {
        // Its copies for other cases know nothing of the model, and take them over.
        geometry.getVariable("Node Number on " + surface.getName())->setTimestep(everyTimestep);
        setSampledGeometry(surface, copyForOtherCases(surface, std::move(made)));
        return describeVariables(surface, float(first), float(last), {});
    }
    geometry.mapOnto(*boundary);
    // Asked before the old geometry is deleted, since goesOnFrom() compares with it and may take
    // over its mapping.
    const VorynGeometry* const before = findBuilt(surface);
    const bool goesOn = before && geometry.goesOnFrom(*before);
    // Read after goesOnFrom(), which may have put the earlier mapping in place of the new one:
    // with 60 % now and 95 % before, the status goes on showing 95 %.
    const int percentage = geometry.getSuccessPercentage();
    const Names domains = boundary->getDomainList();
    // From here on "before" points to a deleted model. Its mapping and corners live on if the new
    // model shares them.
    surface.deleteAllGeometry();
    surface.setGeometry(CaseObjects::getCases().size() > 1 && !domains.empty() ? nameAcrossDomains(domains.front())
                                                                               : "",
                        std::move(made));
    surface.setValueWithoutPending("VORYN Mapping Success Status", std::to_string(percentage) + " %");
    // A model that moves on with its boundary is no new import: it gets no second record and no
    // new descriptions.
    if (goesOn)
        return;
    if (canMove(domains)) { // found while the model lies on it
        // Called for what they keep, not for what they return. A later goesOnFrom() gives up if
        // the earlier model has no corners.
        geometry.getCorners();
        geometry.getCornersInFlow();
    } else {
        warnUnlessOnBoundary(geometry);
    }
    describeVariables(surface, float(first), float(last), getWallLoads());
    writeImportDiagnostics(geometry, percentage);
}

std::vector<GeometricZAQObject*> getSurfaces() {
    std::vector<GeometricZAQObject*> surfaces;
    for (ZAQObject* const object : ZAQCoreAPI::instance()->getTopObjectsByType("USER SURFACE"))
        if (auto* const surface = dynamic_cast<GeometricZAQObject*>(object))
            surfaces.push_back(surface);
    return surfaces;
}

class StructureObserver final : public CaseObserver {
    void stateRead() override {
        std::ranges::for_each(getSurfaces(), [](auto* each) { bringOntoBoundary(*each); });
    }

    // The mesh of the next run may have other faces under the same numbers.
    void aboutToGo(const std::string& caseName, bool /*isReplaced*/) override {
        // findBuilt() keeps surfaces that aren't built from being computed just to be deleted.
        // Unmapped models depend on no mesh and stay. With the old model gone, the next build has
        // nothing to go on from and maps afresh.
        for (GeometricZAQObject* surface : getSurfaces())
            if (const VorynGeometry* model = findBuilt(*surface);
                model && model->isMapped() && model->isOfCase(OpenCases::getCasePath(caseName)))
                surface->deleteAllGeometry();
    }
};

} // namespace

std::unique_ptr<CaseObserver> makeStructureObserver() {
    return std::make_unique<StructureObserver>();
}

void registerStructure() {
    addUserSurfaceOption("VORYN", buildStructuralSurface);
    FunctionTotals::addPartFinder(makePartWith);
}

} // namespace yol
