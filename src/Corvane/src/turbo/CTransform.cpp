// The components of a case, and the ways to its coordinates. Axes and the origin of theta are in CTransformAxes.cpp.

#include "Corvane/src/turbo/CTransform.h"

#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/turbo/ComponentOrder.h"
#include "Corvane/src/turbo/ComponentSettings.h"
#include "Corvane/src/turbo/RegionsOfFile.h"
#include "Corvane/src/turbo/WallShapes.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// Copies of a domain have no entry of their own in domains_: findDomain() and getBlocks() bring
// each path to its master first, so a copy shares the axis and the components of that master.
std::string getMaster(const std::string& path) {
    return SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
}

std::set<std::string> readSet(const ZAQObject& domain, const char* parameter) {
    return StringUtilities::stringToSet(domain.getValue(parameter), ',');
}

// An empty choice means all components, and ignoring beats choosing. With components A, B and C,
// chosen {A, B} and ignored {B}, only A is left. A domain of another type wants none, so
// updateComponents() then drops whatever it had.
std::vector<ComponentSettings> getWantedComponents(const ZAQObject& domain, const std::set<std::string>& chosen) {
    std::vector<ComponentSettings> wanted;
    const std::set<std::string> ignored = readSet(domain, "Components to Ignore");
    if (domain.getValue("Domain Type") == "Turbo Component")
        for (const ComponentSettings& component : ComponentSettings::of(domain))
            if ((chosen.empty() || chosen.contains(component.name)) && !ignored.contains(component.name))
                wanted.push_back(component);
    return wanted;
}

// Both preferences in one string, so that updateComponents() can tell by a single comparison
// whether either has changed since the last run and the order has to be settled again.
std::string readArrangement() {
    const Preferences& preferences = *Preferences::instance();
    return preferences.getPrefValue("Disable Automatic Component Ordering") + ", " +
           preferences.getPrefValue("Reduce Component Spacing in Blade to Blade View");
}

// Null after a fault, which is reported.
std::unique_ptr<CTransformImp_XYZ2MTS> makeConverter(const ComponentSettings& settings,
                                                     const std::vector<ComponentSettings>& blocks,
                                                     const std::optional<CTransformImp_XYZ2ART>& axis) {
    // Without an axis nothing is thrown and only the warning below appears. An Error from the
    // constructor is reported first, with its own reason, and then runs into the same warning and
    // the same null.
    try {
        if (axis)
            return std::make_unique<CTransformImp_XYZ2MTS>(settings, blocks, *axis);
    } catch (const Error& error) {
        ErrorReporter::instance().reportError({error, errorType::warning});
    }
    warn(UserMsg("Cannot initialize component '%1' in domain '%2'.\nPlease verify that the rotation axis "
                 "and turbo regions are set correctly.")
             .arg(settings.name)
             .arg(settings.domain.getName()));
    return nullptr;
}

// That names or shapes have told: the user's stay. Tells whether there were any.
bool forgetWalls(ZAQObject& object) {
    auto& domain = dynamic_cast<DomainGeometricZAQObject&>(object);
    bool hadSome = false;
    for (const char* parameter : {"Hub Region", "Shroud Region", "Blade Region"}) {
        // A value counts as told by names or shapes only while the one in effect equals the one
        // among the results. If the user has set another, the two differ and nothing is cleared.
        const auto found = domain.getResultsSettings().find(parameter);
        if (found != domain.getResultsSettings().end() && !found->second.empty() &&
            found->second == domain.getValue(parameter)) {
            domain.setFromResults(parameter, "");
            hadSome = true;
        }
    }
    return hadSome;
}

// Stable, so components side by side, which have the same offset, keep the order in which they
// were collected. The offsets come from settleOrder(), which has to run before.
void sortAlongFlow(std::vector<const CTransformImp_XYZ2MTS*>& components) {
    std::ranges::stable_sort(components, {}, &CTransformImp_XYZ2MTS::getOffset);
}

} // namespace

// Null for a domain that has no entry yet. Unlike domains_[path], this adds none, so it also suits
// questions about paths that may be unknown.
const CTransform::Domain* CTransform::findDomain(const std::string& path) const {
    const auto found = domains_.find(getMaster(path));
    return found == domains_.end() ? nullptr : &found->second;
}

std::vector<ZAQObject*> CTransform::getDomainObjects() const {
    return ObjectDB::instance()->getObjectsByType(OpenCases::getCasePath(caseName_), "DOMAIN");
}

std::set<std::string> CTransform::findMetalOfCase() const {
    std::set<std::string> domains;
    for (const ZAQObject* domain : getDomainObjects())
        domains.insert(domain->getPath());
    return RegionUtilities::findMetal(domains);
}

// The metal is named only if at least one domain with a known axis is not metal. Otherwise the set
// is empty, and solids are treated like any other domain.
std::set<std::string> CTransform::findMetal() const {
    std::set<std::string> metal = findMetalOfCase();
    const auto isFlow = [&](const auto& entry) { return entry.second.cylindrical && !metal.contains(entry.first); };
    return std::ranges::any_of(domains_, isFlow) ? metal : std::set<std::string>(); // alone it begins with its own 0
}

// --- Components

// Blocks that belong to another row now, or to one with other walls, follow later.
void CTransform::updateRows(const ZAQObject& object) {
    // Rows need an axis to be arranged along. If there is none yet, or the present rows already
    // know this object, they stay as they are.
    const std::optional<CTransformImp_XYZ2ART>& axis = domains_[object.getPath()].cylindrical;
    if (!axis || (rows_ && rows_->know(object)))
        return;
    std::vector<ZAQObject*> present = getDomainObjects();
    // Domains whose results aren't ready can't be put into rows yet. The object itself stays in
    // the list in any case, since it is the one being worked on.
    std::erase_if(present, [&](const ZAQObject* domain) {
        return domain != &object && !ResGeometricZAQObject::findReady(domain->getPath());
    });
    const std::vector<const ZAQObject*> domains(present.begin(), present.end());
    const std::set<std::string> metal = findMetalOfCase(); // the flow around it may not have been read yet
    RegionUtilities::nameTurboRegions(present, metal);
    rows_.emplace(domains, metal, *axis);
    if (isCgns("", caseName_)) {
        bool hasChanged = false;
        const std::set<std::string> open = findBlocksWithOpenNames(object.getPath());
        for (ZAQObject* domain : present) {
            // What lies beside the flow has no use for hub, shroud or blade, so walls found there
            // earlier are withdrawn. The operator |= runs its right side even when hasChanged is
            // already true; with a short-circuiting || later domains would be skipped.
            if (rows_->isBesideFlow(domain->getPath()))
                hasChanged |= forgetWalls(*domain);
            const Names blocks = rows_->getBlocks(domain->getPath());
            // A row is handled once, when the loop reaches its first block. For blocks A and B, A
            // does the work for both and B is passed over.
            if (blocks.front() != domain->getPath() || !rows_->mayHaveWalls(blocks.front()))
                continue;
            std::set<std::string> missing;
            for (const std::string kind : {"Hub", "Shroud", "Blade"})
                if (!rows_->has(blocks.front(), kind))
                    missing.insert(kind + " Region");
            const std::optional<CTransformImp_XYZ2ART>& own = domains_[blocks.front()].cylindrical;
            // Shapes are consulted if a kind of wall is missing, if there are openings anywhere,
            // or if a block of this row has open names. A row with all three walls, no openings
            // and no open names keeps what its names told.
            if (!missing.empty() || !rows_->getEndsOfOpenings().empty() ||
                std::ranges::any_of(blocks, [&](const std::string& block) { return open.contains(block); }))
                hasChanged |= findWallsByShape(blocks, own ? *own : *axis, missing, rows_->getEndsOfOpenings());
        }
        // The rows were built from the walls known before. If any were forgotten or found since,
        // they have to be arranged anew, before describe() compares anything below.
        if (hasChanged)
            rows_->arrange(domains, *axis);
    }
    thetaOffset_.reset(); // theta begins with them
    // Other domains may hold components made for the former rows. Where the stored description no
    // longer matches, their turbo scheduler is set pending, so they are remade in their own turn.
    // The object itself is left out, as updateComponents() goes on with it right after this call.
    for (const auto& [path, domain] : domains_) {
        auto* other = dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        if (other && other != &object && !domain.components.empty())
            for (const ComponentSettings& settings : ComponentSettings::of(*other))
                if (const auto known = domain.components.find(settings.name);
                    known != domain.components.end() && known->second.settings != describe(settings))
                    other->findScheduler("turbo")->setPending();
    }
}

// In a row of several blocks the description is that of the row, hence equal for each of them.
// makeComponent() relies on this to find what another block has already made. A domain on its own
// is described by its component's settings.
std::string CTransform::describe(const ComponentSettings& component) const {
    const std::string& path = component.domain.getPath();
    return rows_ && rows_->getBlocks(path).size() > 1 ? rows_->describe(path) : component.describe();
}

bool CTransform::isOutside(const std::string& domain) const {
    return rows_ && rows_->isOutside(domain);
}

// Until rows are known, a domain is its own only block. Other blocks count only once they have a
// converter, but the domain asked for stays even without one, so the list isn't empty for it.
Names CTransform::getBlocks(const std::string& path) const {
    const std::string domain = getMaster(path);
    Names blocks = rows_ ? rows_->getBlocks(domain) : Names{domain};
    std::erase_if(blocks, [&](const std::string& block) {
        return block != domain && !isInitialized(block, ConversionType::Turbo);
    });
    // The rows know masters only, so the number of the copy is put back at the end. Asked for copy
    // 2 of A, in a row with B, this returns copy 2 of A and copy 2 of B.
    if (const int copy = SupplementaryGeometryUtilities::getInstance(path); copy > 0)
        for (std::string& block : blocks)
            block = SupplementaryGeometryUtilities::makeSupplementaryGeometryPath(block, copy);
    return blocks;
}

Names CTransform::getMeshes(const std::string& path) const {
    return SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(getBlocks(getMaster(path)), false);
}

// The former ones stay until all others are made: the user may stop that.
bool CTransform::updateComponents(ZAQObject& object) {
    Domain& domain = domains_[object.getPath()];
    std::set<std::string> asked, chosen = readSet(object, "Components to Initialize");
    if (object.getValue("Domain Type") == "Turbo Component")
        asked = readSet(object, "Components to Update");
    // To update some must not drop the rest, so those asked for join the chosen ones and those
    // already initialized. With nothing chosen, A initialized and B to update, the choice becomes
    // {A, B}; left at {B}, it would lose A.
    if (!asked.empty()) {
        chosen.insert(asked.begin(), asked.end());
        chosen.merge(readSet(object, "Initialized Components"));
    }
    const std::vector<ComponentSettings> wanted = getWantedComponents(object, chosen);
    // The mesh is fetched only if a component is wanted. Without it the former shape is carried
    // on, so that its absence alone doesn't look like a change.
    const DomainGeometry* mesh =
        wanted.empty() ? nullptr : DataStorage::instance()->getDomainGeometry(object.getPath());
    const uint64_t meshShape = mesh ? mesh->getShape() : domain.meshShape;
    if (!wanted.empty() || (rows_ && !readSet(object, "Components to Ignore").empty())) // it may leave its row
        updateRows(object);
    std::set<std::string> kept;
    // A component is kept if the shape, its description and the request all leave it alone. That
    // includes one that has failed: its entry without a converter stays, so it isn't tried at
    // every run. forgetFailures(), a changed setting or an explicit request opens the way again.
    if (meshShape == domain.meshShape) // one that only turns, moves as a whole or vibrates keeps its sections
        for (const ComponentSettings& settings : wanted)
            if (const auto known = domain.components.find(settings.name); known != domain.components.end() &&
                                                                          !asked.contains(settings.name) &&
                                                                          known->second.settings == describe(settings))
                kept.insert(settings.name);
    std::map<std::string, Component> made = makeComponents(wanted, kept);

    const UninterruptedWork wholeDomain; // half of it would have no order
    // This has to be read before merge() below, which moves the entries out of the map and would
    // leave it empty.
    const bool hasNew = !made.empty();
    // The old entries go first, because merge() doesn't replace a key that is already there: a
    // remade component would otherwise lose to its predecessor of the same name.
    const bool hasLost =
        std::erase_if(domain.components, [&](const auto& entry) { return !kept.contains(entry.first); }) > 0;
    domain.components.merge(made);
    domain.meshShape = meshShape;
    if (!asked.empty()) {
        // The widened choice is written back, so the next run wants the same components. The
        // request is emptied, or they would be made again each time. Neither write may set the
        // object pending, since this is its own update.
        object.setValueWithoutPending("Components to Initialize", StringUtilities::setToString(chosen, ','));
        object.setValueWithoutPending("Components to Update", "");
    }
    const std::string before = std::exchange(arrangement_, readArrangement());
    return tellComponents(object, domain, hasNew || hasLost || before != arrangement_);
}

// Once for the blocks of a row.
void CTransform::tellWhyOutside(const std::vector<ComponentSettings>& blocks) const {
    // Needs rows_, which holds because makeComponent() calls this only after isOutside() has said
    // yes. The first block speaks for all of them.
    const std::string& path = blocks.front().domain.getPath();
    const bool isBesideFlow = rows_->isBesideFlow(path);
    Names names;
    for (const ComponentSettings& block : blocks)
        names.push_back(block.domain.getName());
    UserMsg reason("Domain '%1' is solid, so it is no component of the machine.");
    if (!rows_->isMetal(path) && names.size() == 1)
        reason = UserMsg(isBesideFlow ? "Domain '%1' opens into the flow path through holes or gaps, so it is no "
                                        "component of the machine."
                                      : "Domain '%1' has no hub or no shroud, so it is no component of the machine.");
    else if (!rows_->isMetal(path))
        reason = UserMsg(isBesideFlow ? "Domains '%1' open into the flow path through holes or gaps, so they are no "
                                        "components of the machine."
                                      : "Domains '%1' have no hub or no shroud, so they are no components of the "
                                        "machine.");
    // The quotes around %1 are in the message, so the separator closes one name and opens the
    // next: A and B become 'A', 'B'.
    warn(reason.arg(StringUtilities::vectorToString(names, "', '")));
}

std::map<std::string, CTransform::Component> CTransform::makeComponents(const std::vector<ComponentSettings>& wanted,
                                                                        const std::set<std::string>& known) {
    std::map<std::string, Component> made;
    ProgressTracker progress(UserMsg("Initializing"), false);
    progress.add("Components", 1, static_cast<int>(wanted.size()));
    progress.start("Components");
    for (const ComponentSettings& settings : wanted) {
        // Known components are skipped but still counted below, as the total given to the progress
        // is that of all wanted ones.
        if (!known.contains(settings.name))
            made[settings.name] = makeComponent(settings);
        progress.increment();
    }
    return made;
}

CTransform::Component CTransform::makeComponent(const ComponentSettings& settings) {
    const std::string& path = settings.domain.getPath();
    std::string description = describe(settings);
    std::vector<ComponentSettings> blocks{settings};
    for (const std::string& block : rows_ ? rows_->getBlocks(path) : Names()) {
        if (block == path)
            continue;
        // An equal description means the same row with the same walls, so the result is copied
        // under this component's own name instead of being computed again. A failure is passed on
        // as well, as null, which is why its warning appears once and not for each block.
        for (const auto& [name, component] : domains_[block].components) // what another block has found, or failed at
            if (component.settings == description)
                return {description, component.converter
                                         ? std::make_unique<CTransformImp_XYZ2MTS>(settings.name, *component.converter)
                                         : nullptr};
        blocks.push_back(ComponentSettings::of(*ObjectDB::instance()->getObjectByPath(block)).front());
    }
    if (isOutside(path)) {
        tellWhyOutside(blocks);
        return {description, nullptr};
    }
    return {description, makeConverter(settings, blocks, getAxis(path))};
}

// Writes what has become of them. True when anything is different now.
bool CTransform::tellComponents(ZAQObject& object, const Domain& domain, bool isChanged) {
    Names initialised, failed;
    for (const auto& [name, component] : domain.components)
        (component.converter ? initialised : failed).push_back(name);
    const std::string list = StringUtilities::vectorToString(initialised, ',');
    // Both lists come from a sorted map, so the texts differ only if the components do. A change
    // among the failed ones alone doesn't count here; the caller reports that through isChanged.
    isChanged |= list != object.getValue("Initialized Components");
    CaseObjects::set(object, "Initialized Components", list);
    CaseObjects::set(object, "Failed Components", StringUtilities::vectorToString(failed, ','));
    if (!isChanged)
        return false;
    // This only marks the order as stale. The next settleOrder() works it out, so several domains
    // updated in a row cost one pass.
    isOrdered_ = false;
    // Said only if nothing at all could be initialized. For a domain outside the flow path
    // tellWhyOutside() has given the reason already.
    if (initialised.empty() && !failed.empty() && !isOutside(object.getPath()))
        ErrorReporter::instance().reportError(
            {UserMsg("Cannot initialize turbo mode for domain '%1'.\nEnsure that turbo regions or lines and rotation\n"
                     "axis are correctly defined for all the components\nin this domain.")
                 .arg(object.getName())});
    return true;
}

void CTransform::forgetFailures(const std::string& path) {
    Domain& domain = domains_[path];
    // Once their entries are gone, updateComponents() no longer finds them among the known ones
    // and makes them again. The settings of the axis are touched only if they led to no axis.
    std::erase_if(domain.components, [](const auto& entry) { return !entry.second.converter; });
    if (domain.cylindrical || !domain.settings)
        return;
    if (domain.settings->isFromFile)
        domain.settings.reset();
    else // it stays known as the user's own: that of the file may follow it
        domain.settings->from = Triplet::undefined();
}

// All of them together: it waits until somebody needs it.
void CTransform::settleOrder() {
    // The flag is set before the work starts, so a call that comes back here meanwhile returns at
    // once. tellComponents() clears it.
    if (std::exchange(isOrdered_, true))
        return;
    std::vector<ComponentSettings> all;
    std::map<std::string, CTransformImp_XYZ2MTS*> converters;
    for (auto& [path, domain] : domains_) {
        ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
        if (!object)
            continue;
        if (!domain.components.empty() || !isBlock(path)) // what lies between components joins them in the file
            std::ranges::copy(ComponentSettings::of(*object), std::back_inserter(all));
        // Blade-aligned meshes are built on coordinates that depend on the order, so they go with
        // it. Pointers handed out by getBladeAlignedMesh() end here.
        domain.bladeAligned.clear();
        for (const char* parameter : {"Blade Aligned Variable Available", "Linear Blade Aligned Variable Available"})
            CaseObjects::set(*object, parameter, false);
        // Converters are found by component name alone, across all domains, so names have to be
        // unique within the case.
        for (const auto& [name, component] : domain.components)
            if (component.converter)
                converters[name] = component.converter.get();
    }
    const std::map<std::string, int> offsets =
        findComponentOffsets(all, {converters.begin(), converters.end()}, *OpenCases::getDI("", caseName_));
    for (const auto& [name, offset] : offsets) {
        // Take A at 0, B and C at 1, and D at 2. For D, emplace() keeps B and ignores C, so A and
        // B come before it, in ascending order, and nothing follows. For B only A comes before,
        // and D makes it followed.
        std::map<int, const CTransformImp_XYZ2MTS*> stages; // of components side by side, one counts
        bool isFollowed = false;
        for (const auto& [other, theirs] : offsets) {
            if (theirs < offset)
                stages.emplace(theirs, converters[other]);
            isFollowed |= theirs == offset + 1;
        }
        std::vector<const CTransformImp_XYZ2MTS*> before;
        for (const auto& [position, converter] : stages)
            before.push_back(converter);
        converters[name]->setPosition(static_cast<float>(offset), before, isFollowed);
    }
}

// --- Converting

bool CTransform::isInitialized(const std::string& path, ConversionType type, const std::string& component) const {
    // A component that was tried and failed has an entry but no converter, and doesn't count. An
    // empty component name accepts any of them, and an empty path asks whether any domain
    // qualifies.
    const auto has = [&](const Domain& domain) {
        if (type == ConversionType::Cylindrical)
            return domain.cylindrical.has_value();
        return std::ranges::any_of(domain.components, [&](const auto& entry) {
            return entry.second.converter && (component.empty() || entry.first == component);
        });
    };
    if (path.empty())
        return std::ranges::any_of(domains_, [&](const auto& entry) { return has(entry.second); });
    const Domain* domain = findDomain(path);
    return domain && has(*domain);
}

std::optional<CTransformImp_XYZ2ART> CTransform::getAxis(const std::string& path) {
    const Domain* domain = findDomain(path);
    if (domain && domain->cylindrical)
        settleTheta();
    // Checked after settleTheta() as well, so that the optional is never read while empty.
    if (!domain || !domain->cylindrical)
        return std::nullopt;
    DataStorage& store = *DataStorage::instance();
    const std::string master = getMaster(path);
    const GeomTransformer placement = store.getDomainTransformer()->getCurrentTransformer(master).transformer;
    // The stored axis belongs to the placement the domain had when it was stored, so it is carried
    // from there to the present one. A copy is moved once more by its own transformer. All this
    // happens to a local axis; the stored one stays as it is.
    CTransformImp_XYZ2ART axis = domain->cylindrical->moved(domain->placement, placement);
    if (const Geometry* copy = master == path ? nullptr : store.getGeometry(path))
        axis = axis.moved({}, copy->getTransformer());
    axis.setThetaOffset(*thetaOffset_);
    return axis;
}

std::optional<DomainCoordinates> CTransform::getCoordinates(const std::string& path) {
    const std::optional<CTransformImp_XYZ2ART> axis = getAxis(path);
    if (!axis)
        return std::nullopt;
    // The order must be settled before the converters are sorted by offset. They remain owned by
    // the domain, so the coordinates returned are good only until its components are replaced.
    settleOrder();
    DomainCoordinates coordinates{*axis, {}};
    for (const auto& [name, component] : findDomain(path)->components)
        if (component.converter)
            coordinates.components.push_back(component.converter.get());
    sortAlongFlow(coordinates.components);
    return coordinates;
}

std::optional<DomainCoordinates> CTransform::getMachineCoordinates() {
    std::optional<DomainCoordinates> machine;
    // The first domain with an axis sets that of the machine. Others add their components only if
    // they share it; those turning about another axis are left out.
    for (const auto& [path, domain] : domains_) {
        const std::optional<DomainCoordinates> own = getCoordinates(path);
        if (!machine)
            machine = own;
        else if (own && own->cylindrical.hasSameAxis(machine->cylindrical))
            std::ranges::copy(own->components, std::back_inserter(machine->components));
    }
    // Each domain's list is sorted in itself, but joined end to end they aren't: offsets 0, 2 and
    // then 1 need another pass.
    if (machine)
        sortAlongFlow(machine->components);
    return machine;
}

const BladeAlignedMesh* CTransform::getBladeAlignedMesh(const std::string& path, BAStreamwiseLocationType type) {
    if (!isInitialized(path, ConversionType::Turbo))
        return nullptr;
    // This comes before the look into the cache, since settling the order may empty it.
    settleOrder();
    auto& object = dynamic_cast<DomainGeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(getMaster(path)));
    auto& meshes = domains_[object.getPath()].bladeAligned;
    // A failed attempt is stored too, as an empty optional, so it isn't repeated, nor its warning,
    // until settleOrder() clears the cache.
    if (!meshes.contains(type)) {
        const bool isLinear = type == BAStreamwiseLocationType::Linear;
        DomainCoordinates coordinates = *getCoordinates(object.getPath());
        std::vector<RegionsOfFile> parts;
        std::vector<const Geometry*> blade;
        // The blade may be spread over several blocks of the row, so regions are gathered from all
        // of them, but only for components that have a converter.
        for (const std::string& block : getBlocks(object.getPath())) {
            std::vector<const Geometry*> regions;
            for (const ComponentSettings& settings :
                 ComponentSettings::of(*ObjectDB::instance()->getObjectByPath(block)))
                if (isInitialized(block, ConversionType::Turbo, settings.name))
                    std::ranges::copy(settings.getGeometries("Blade"), std::back_inserter(regions));
            parts.emplace_back(block, regions);
            std::ranges::copy(parts.back().getGeometries(), std::back_inserter(blade));
        }
        coordinates.cylindrical = parts.front().moveBack(coordinates.cylindrical);
        if (const auto& mesh = meshes[type] = BladeAlignedMesh::make(type, blade, coordinates)) {
            object.setFromResults("LE BA Location", StringUtilities::toString(mesh->getLeadingEdge()));
            object.setFromResults("TE BA Location", StringUtilities::toString(mesh->getTrailingEdge()));
        } else if (!blade.empty()) {
            warn(UserMsg("Failed to create '%1' coordinate in domain '%2'. Please use 'Streamwise Location' coordinate "
                         "instead.")
                     .arg(isLinear ? "BA Streamwise Location Linear" : "BA Streamwise Location")
                     .arg(object.getName()));
        }
        CaseObjects::set(object, std::string(isLinear ? "Linear " : "") + "Blade Aligned Variable Available", true);
    }
    // The mesh stays owned by the cache. Null means that it could not be made.
    return meshes[type] ? &*meshes[type] : nullptr;
}

} // namespace yol
