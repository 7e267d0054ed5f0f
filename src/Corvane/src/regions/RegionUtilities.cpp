/*
 * Turns what a results file says about domains, boundaries, subdomains, mesh parts, surfaces and
 * particles into objects of the object database, filled with text parameters. The RegionCreator
 * walks one info map of the results after another and hands most entries to create(), which keeps
 * only loaded domains, gets the object by its path and writes the common values; the caller then
 * adds those of its own type. Particles take a shorter way through createParticles(). Objects are
 * found again by path, so a second run over the same case refreshes them and makes no doubles.
 */
#include "Corvane/src/regions/RegionUtilities.h"

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/sides/UntoldBoundaries.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"

namespace yol {

using CaseObjects::getOrCreate;
using CaseObjects::set;

namespace {

// The list goes into the parameter as text, so the steps 0, 5 and 10 become "0,5,10". Objects that
// keep available timesteps themselves get the set as well, so both must be changed together.
void setTimesteps(ZAQObject& object, const std::set<int>& timesteps) {
    object.setValue("Time Step List",
                    StringUtilities::vectorToString(std::vector<int>(timesteps.begin(), timesteps.end()), ','));
    if (auto* results = dynamic_cast<ResGeometricZAQObject*>(&object))
        results->setAvailableTimesteps(timesteps);
}

// Names that the results file gives to parts of the mesh.
std::string joinLabels(Names labels) {
    // Names are made legal one at a time before they are joined, so the commas that separate them
    // are not touched by the conversion.
    std::transform(labels.begin(), labels.end(), labels.begin(), NameParseUtilities::makeLegalName);
    return StringUtilities::vectorToString(labels, ',');
}

// Takes the last name of the parent path, so it gives the case only for objects that lie directly
// below it.
std::string getCaseName(const std::string& path) {
    return ZAQPath(ZAQPath(path).getParentPath()).getLastName();
}

// Makes the region objects of one case.
class RegionCreator {
  public:
    RegionCreator(TROVDIImp& results, const std::set<std::string>& loadedDomains)
        : results_(results), loadedDomains_(loadedDomains) {}

    void createSubdomains();
    void createBoundaries();
    void createPrimitives();
    void createComposites();
    void createSurfaces();
    void createParticleClouds();
    void createParticleTracks();

  private:
    // What all regions have. Null when none of the domains is loaded.
    template <class Info>
    ZAQObject* create(const Info& info, const std::set<std::string>& domains) {
        const Names loaded = getLoaded(domains);
        // Leaves before getOrCreate(), so a region without a loaded domain adds no object to the
        // database. Callers have to expect null and skip the entry.
        if (loaded.empty())
            return nullptr;
        // An object that already has this path is used again. If it is of a class that isn't a
        // region, the cast gives null and loading ends with an error, because the calls below need
        // a region.
        auto* region = dynamic_cast<RegionGeometricZAQObject*>(&getOrCreate(info.path));
        if (!region)
            throw internal::error(
                UserMsg("Bad cast of %1 '%2' to %3.").arg("Region").arg(info.path).arg("RegionGeometricZAQObject"));
        // A reused object may still hold geometry built for its former domains or results, which
        // wouldn't fit the values written below.
        region->deleteAllGeometry();
        region->setValue("Case Name", getCaseName(info.path));
        region->setValue("Domain List", StringUtilities::vectorToString(loaded, ','));
        const auto& infos = results_.getDomainInfoMap();
        set(*region, "Is Immersed Object", std::any_of(loaded.begin(), loaded.end(), [&](const std::string& domain) {
            // The test comes first because at() throws for a domain that the map lacks. One
            // immersed domain among the loaded ones is enough to mark the region.
            return infos.contains(domain) && infos.at(domain).isImmersed;
        }));
        setTimesteps(*region, info.timesteps);
        region->setCurrentTimestep(results_.getCurrentTimestep());
        region->setPending();
        return region;
    }

    // Null without any domain.
    ZAQObject* createParticles(const std::string& path, const Names& domains);
    // The result follows the sorted order of the set and has no duplicates, so the same loaded
    // domains give the same "Domain List" text on each run.
    Names getLoaded(const std::set<std::string>& domains) const {
        Names loaded;
        for (const std::string& domain : domains) // few of many
            if (loadedDomains_.contains(domain))
                loaded.push_back(domain);
        return loaded;
    }

    // Some entries name a list of domains, others just the one they belong to. An empty list with
    // the own domain "A" gives {"A"}, while a filled list is taken as it is and the own domain
    // isn't added.
    static std::set<std::string> orOwn(const std::set<std::string>& domains, const std::string& own) {
        return domains.empty() ? std::set<std::string>{own} : domains;
    }

    TROVDIImp& results_;
    const std::set<std::string>& loadedDomains_;
};

void RegionCreator::createSubdomains() {
    for (const auto& [path, info] : results_.getSubDomainInfoMap())
        if (ZAQObject* region = create(info, orOwn(info.domains, info.domain)))
            region->setValue("Region List", joinLabels(info.regions));
}

void RegionCreator::createBoundaries() {
    const auto& geometries = results_.getBoundaryGeometryInfoMap(false);
    // Nothing is made and the user is warned only if surfaces are lacking too. Otherwise the loop
    // runs, and a boundary without geometry info ends in an error.
    if (geometries.empty() && results_.getSurfaceInfoMap().empty()) { // results on surfaces alone have none
        warn(UserMsg("Could not read boundaries:\n"));
        return;
    }
    for (const auto& [path, info] : results_.getBoundaryInfoMap()) {
        const auto geometry = geometries.find(path);
        if (geometry == geometries.end())
            throw internal::error(UserMsg("Boundary '%1' has no geometry info.").arg(path));
        // The domains of a boundary are those in which it has face sets, so they come from the
        // geometry info and not from the boundary info.
        std::set<std::string> domains;
        for (const auto& [domain, faceSets] : geometry->second.faceSets)
            domains.insert(domain);
        ZAQObject* boundary = create(info, domains);
        if (!boundary)
            continue;
        boundary->setValue("Boundary Type", info.type);
        boundary->setValue("Solver Name", info.solverName);
        boundary->setValue("Region List", joinLabels(info.regions));
        set(*boundary, "Is Permeable", info.isPermeable);
    }
}

void RegionCreator::createPrimitives() {
    for (const auto& [path, info] : results_.getPrimitiveInfoMap()) {
        // Entries not marked for an object are treated like those outside the loaded domains: both
        // give null and are skipped.
        ZAQObject* region = info.createObject ? create(info, orOwn(info.domains, info.domain)) : nullptr;
        if (!region)
            continue;
        region->setValue("Set Number", StringUtilities::vectorToString(
                                           std::vector<int>(info.setNumbers.begin(), info.setNumbers.end()), ','));
        region->setValue("Internal Name", info.internalName);
    }
}

void RegionCreator::createComposites() {
    for (const auto& [path, info] : results_.getCompositeInfoMap()) {
        // Without a list of its own, a composite counts as lying in all the domains noted for it.
        // create() still reduces these to the loaded ones.
        ZAQObject* region = create(info, info.domains.empty() ? info.allDomains : info.domains);
        if (!region)
            continue;
        region->setValue("Internal Name", info.internalName);
        // Joined without makeLegalName, unlike the labels of boundaries and subdomains, since
        // these entries are the primitives of the composite and not labels of the mesh.
        region->setValue("Region List", StringUtilities::vectorToString(info.primitives, ','));
        set(*region, "Has Primitives", info.hasPrimitives);
        region->setValue("Dimensions", StringUtilities::vectorToString(
                                           std::vector<int>(info.dimensions.begin(), info.dimensions.end()), ','));
    }
}

void RegionCreator::createSurfaces() {
    for (const auto& [path, info] : results_.getSurfaceInfoMap()) {
        ZAQObject* surface = create(info, info.domains.empty() ? info.allDomains : info.domains);
        if (!surface)
            continue;
        // Whether a surface crosses domains is judged by all its domains, loaded or not. One with
        // two domains of which one is loaded still counts as crossing, and its geometry is then
        // built for a single domain only.
        surface->setValue("Internal Name", info.internalName);
        set(*surface, "Is Cross Domain Surface", info.allDomains.size() > 1);
        set(*surface, "Update Variable Global Range", info.updatesGlobalRange);
    }
}

// Does not go through create(): particle objects needn't be regions, so there is no cast that
// throws, no old geometry is deleted and no list of timesteps is set.
ZAQObject* RegionCreator::createParticles(const std::string& path, const Names& domains) {
    if (domains.empty())
        return nullptr;
    ZAQObject& particles = getOrCreate(path);
    particles.setValue("Case Name", getCaseName(path));
    particles.setValue("Domain List", StringUtilities::vectorToString(domains, ','));
    // The two casts are independent. An object gets the current timestep, is marked pending, or
    // both, depending on its class; one that fits neither keeps just its parameters.
    if (auto* cloud = dynamic_cast<ResGeometricZAQObject*>(&particles))
        cloud->setCurrentTimestep(results_.getCurrentTimestep());
    if (auto* computed = dynamic_cast<GenericZAQObject*>(&particles))
        computed->setPending();
    return &particles;
}

void RegionCreator::createParticleClouds() {
    for (const auto& [path, info] : results_.getParticleSetInfoMap()) {
        ZAQObject* cloud = createParticles(path, getLoaded({info.domains.begin(), info.domains.end()}));
        // The full name has to match. Only clouds whose particles have a radius get it as their
        // variable; for the others these two parameters stay untouched.
        const bool hasRadius = std::any_of(info.variables.begin(), info.variables.end(), [](const auto& variable) {
            return variable.name == "Spray Particle.Radius";
        });
        if (!cloud || !hasRadius)
            continue;
        cloud->setValue("Variable", "Spray Particle.Radius");
        cloud->setValue("Normalized", "Off");
    }
}

void RegionCreator::createParticleTracks() {
    for (const auto& [path, info] : results_.getParticleTrackInfoMap()) {
        // Tracks aren't asked for their domains but get all loaded ones. With no domain loaded the
        // list is empty and no object is made.
        ZAQObject* tracks = createParticles(path, {loadedDomains_.begin(), loadedDomains_.end()});
        if (!tracks)
            continue;
        tracks->setValue("Option", "From Res");
        tracks->setValue("Material", info.material);
        if (results_.isTransientCase())
            tracks->setValue("Symbol Max Time Selection", "Current Time");
    }
}

} // namespace

void RegionUtilities::createDomainZAQObjects(const std::set<std::string>& domains,
                                             const std::map<std::string, trovdi::DIDomainInfo>& infos) {
    // A name that the infos lack is passed over before an object is made, so the database gets no
    // domain that the results don't know.
    for (const std::string& path : domains) {
        const auto found = infos.find(path);
        if (found == infos.end())
            continue;
        const trovdi::DIDomainInfo& info = found->second;
        ZAQObject& domain = getOrCreate(path);
        domain.setValue("Case Name", getCaseName(path));
        setTimesteps(domain, info.timesteps);
        set(domain, "Is Immersed Object", info.isImmersed);
        domain.setValue("Region List", joinLabels(info.regions));
        domain.setValue("Results File", info.resultsFile);
    }
}

void RegionUtilities::createRegionZAQObjects(TROVDIImp& results, const std::set<std::string>& loadedDomains) {
    // Has to come before createBoundaries(), which copies the type that the results hold at that
    // moment.
    settleUntoldBoundaries(results, loadedDomains);
    // The creator keeps references to both arguments, so it must not outlive this call.
    RegionCreator creator(results, loadedDomains);
    creator.createSubdomains();
    creator.createBoundaries();
    creator.createPrimitives();
    creator.createComposites();
    creator.createSurfaces();
    creator.createParticleClouds();
    creator.createParticleTracks();
}

void RegionUtilities::updateBoundaryTypes(TROVDIImp& results, const std::set<std::string>& loadedDomains) {
    // Clears the type of the boundaries that are named here. Paths without an object, such as
    // boundaries outside the loaded domains, are passed over.
    for (const std::string& path : openUntoldBoundaries(results, loadedDomains))
        if (ZAQObject* const boundary = ObjectDB::instance()->getObjectByPath(path))
            boundary->setValue("Boundary Type", "");
}

} // namespace yol
