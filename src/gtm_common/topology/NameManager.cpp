/*
 * Keeps one table from names to objects, in which regions and assemblies have a pointer and
 * composite names a null one, so that the three kinds can't share a name. The naming methods
 * choose a name and pass it to give, which writes object and table together. What a composite is
 * made of lies in the atlas, so a change to the set of composites has to reach both. Looking up
 * goes through the atlas to primitive names, then through the table to regions.
 */
#include "gtm_common/topology/NameManager.h"

#include "gtm_common/support/Errors.h"
#include "gtm_common/support/ZaqNames.h"
#include "yol/Utilities/StringUtilities.h"

#include <climits>

namespace gtm {

namespace {

// What is neither null nor an assembly is cast to a region unchecked, so no third kind may get
// into the table.
void addRegionsOf(Named* object, Regions& regions) {
    if (const auto* const assembly = dynamic_cast<Assembly*>(object))
        regions.insert(regions.end(), assembly->regions.begin(), assembly->regions.end());
    else if (object)
        regions.push_back(static_cast<Region*>(object));
}

// Looks up each member once, so a swap of A to B and B to A comes out right.
void replaceMembers(Composite& composite, const std::map<std::string, std::string>& renamed) {
    for (Names& list : composite.lists)
        for (std::string& member : list)
            if (const auto found = renamed.find(member); found != renamed.end())
                member = found->second;
}

} // namespace

NameManager& NameManager::create(StateManager& manager) {
    NameManager& names = manager.create<NameManager>();
    names.atlas = &manager.create<Atlas>();
    names.atlas->nameManager = &names;
    return names;
}

Named* NameManager::findName(const std::string& name) const {
    const auto found = names_.find(name);
    return found == names_.end() ? nullptr : found->second;
}

// Numbers start at 2: with "A" and "A 2" in use, "A" gives "A 3".
std::string NameManager::makeUniqueName(const std::string& name, bool isAlwaysNumbered) const {
    std::string unique = isAlwaysNumbered ? name + " 2" : name;
    for (int number = 2; isNameInUse(unique); ++number)
        unique = name + " " + std::to_string(number);
    return unique;
}

std::string NameManager::deduceRegionName(const Region& region) const {
    // Strategies 2 and 4 start from the base name; the others, or an empty base name, lead to a
    // generated one. By default dimensionality 2 and id 1 make "Region 2.1".
    std::string name = regionNameStrategy_ % 2 == 0 ? zaqEncodeName(region.baseName) : "";
    if (name.empty())
        name =
            format("%s%d.%d",
                   defaultRegionNameStrategy_ == 2 ? defaultRegionName_
                                                   : yol::StringUtilities::simplifyWhitespace(defaultRegionName_) + " ",
                   region.dimensionality, region.id);
    return makeUniqueName(name, regionNameStrategy_ > 2);
}

// Replaces any entry that the name had, a reservation too. The object's former name stays in the
// table until the caller removes or reassigns it.
void NameManager::give(Named& object, const std::string& name) {
    object.name = name;
    names_[name] = &object;
}

void NameManager::nameRegion(Region& region, const std::string& wanted) {
    // The id comes first because a generated name contains it. Removing a region doesn't lower the
    // counter, so its id isn't given again.
    region.id = ++createdRegions_[region.dimensionality];
    give(region, wanted.empty() || isNameInUse(wanted) ? deduceRegionName(region) : wanted);
}

void NameManager::nameAssembly(Assembly& assembly, const std::string& wanted) {
    assembly.id = ++createdAssemblies_;
    give(assembly, makeUniqueName(wanted.empty() ? defaultAssemblyName : wanted));
}

void NameManager::restoreOriginalName(Region& region) {
    const std::string original = zaqEncodeName(region.baseName);
    Named* const holder = findName(original);
    const auto* const other = dynamic_cast<const Region*>(holder);
    if (!holder || !isKeptByZaq(region.baseName) || (other && other->baseName == region.baseName))
        return;
    // The holder must get the region's name before that is overwritten. Both entries are replaced,
    // so neither name is left with the wrong bearer.
    give(*holder, region.name);
    give(region, original);
}

void NameManager::changeRegionName(Region& region, const std::string& wanted) {
    const std::string old = region.name;
    if (wanted == old)
        return;
    region.baseName = zaqUnencodeName(wanted);
    // The old name is still in use here, so the new one can't equal it and the removal below can't
    // drop the new entry: "A 2" renamed to a taken "A" becomes "A 3".
    give(region, makeUniqueName(wanted));
    removeName(old);
    // Only the atlas changes, since the composites keep their own names and thus their table
    // entries.
    for (const std::string& user : atlas->getUsersOf(old)) {
        Composite composite = atlas->getDefinition(user);
        replaceMembers(composite, {{old, region.name}});
        atlas->destroyComposite(user);
        atlas->addComposite(composite);
    }
}

void NameManager::changeAssemblyName(Assembly& assembly, const std::string& wanted) {
    // Freed first, so that the assembly can get the same name again.
    removeName(assembly.name);
    give(assembly, makeUniqueName(wanted));
}

void NameManager::createCompositeName(const Composite& composite) {
    atlas->addComposite(composite);
    reserveName(composite.name);
}

void NameManager::destroyCompositeName(const std::string& name) {
    atlas->destroyComposite(name);
    removeName(name);
}

Names NameManager::addComposites(std::vector<Composite> composites, const Names& wanted,
                                 std::map<std::string, std::string> renamed) {
    // All free names are reserved before any is numbered. With "A" taken here and "A" and "A 2"
    // wanted, "A 2" is set aside and "A" becomes "A 3".
    std::vector<bool> isFree;
    for (const std::string& name : wanted)
        isFree.push_back(reserveName(name));
    for (size_t i = 0; i < composites.size(); ++i) {
        const std::string name = isFree[i] ? wanted[i] : makeUniqueName(wanted[i]);
        reserveName(name);
        // Maps the composite's former name to its new one; emplace leaves an entry that the caller
        // passed as it is.
        renamed.emplace(std::exchange(composites[i].name, name), name);
    }
    Names given;
    // A second pass, because a composite may have a later one as a member, whose new name is known
    // only now.
    for (Composite& composite : composites) {
        replaceMembers(composite, renamed);
        atlas->addComposite(composite);
        given.push_back(composite.name);
    }
    return given;
}

void NameManager::importPrimaryMap(const Names& lines) {
    atlas->setPrimaryMap(lines);
    // Regions that are named later must find these taken.
    for (const std::string& name : getCompositeNames())
        reserveName(name);
}

Regions NameManager::resolveName(const std::string& name, UnknownNames unknown) const {
    const Names primitives = findName(name) ? Names{name} : atlas->resolveName(name);
    // Comes before the other test, which an empty list fails too and which would blame invalid
    // members.
    if (unknown == UnknownNames::refuse && primitives.empty())
        fail(GTM_U_UNRECOGNISED_NAME, "NameManager_resolveName", "The region name \"%s\" was not recognised.\n", name);
    if (unknown == UnknownNames::refuse && !isNameResolvable(name)) {
        std::string list;
        for (const std::string& primitive : primitives)
            list += format("  \"%s\"%s\n", primitive, findName(primitive) ? "" : "  <-- INVALID ");
        fail(GTM_U_UNRESOLVED_NAME, "NameManager_resolveName",
             "One or more of the region names used to define region \"%s\"\nis not a valid primitive region or "
             "assembly:\n\n%s\n",
             name, list);
    }
    Regions regions;
    for (const std::string& primitive : primitives)
        addRegionsOf(findName(primitive), regions);
    return regions;
}

bool NameManager::isNameResolvable(const std::string& name) const {
    const Names primitives = findName(name) ? Names{name} : atlas->resolveName(name);
    // all_of is true for an empty list, so a name that stands for nothing needs the first test.
    return !primitives.empty() &&
           std::ranges::all_of(primitives, [&](const std::string& primitive) { return findName(primitive); });
}

Names NameManager::getActiveZAQ(const std::function<bool(const Region&)>& isWritten) const {
    std::set<std::string> active;
    // One written region is enough to make a name active. Ignoring unknown names keeps a composite
    // with a missing member from failing the whole call.
    for (const auto& [name, object] : names_)
        if (std::ranges::any_of(resolveName(name, UnknownNames::ignore),
                                [&](const Region* region) { return isWritten(*region); }))
            active.insert(name);
    return atlas->getActiveZAQ([&](const std::string& name) { return active.contains(name); });
}

void NameManager::exchange(Attributes& attributes) {
    attributes("atlas", atlas);
    exchangeNames(attributes);
    exchangeStrategy(attributes);
    attributes("noOfCreatedAssemblies", createdAssemblies_);
    attributes("noOfCreatedRegions", createdRegions_);
    if (createdAssemblies_ > INT_MAX / 2)
        attributes.refuse("noOfCreatedAssemblies");
    // The size is tested first, since max needs a range that isn't empty. Dimensionalities 0 to 3
    // index the counters.
    if (createdRegions_.size() != 4 || std::ranges::max(createdRegions_) > INT_MAX / 2)
        attributes.refuse("noOfCreatedRegions");
}

void NameManager::exchangeNames(Attributes& attributes) {
    Names primitives, composites;
    std::vector<Named*> objects;
    // Primitives and objects run in parallel: object i bears name i.
    for (const auto& [name, object] : names_) {
        (object ? primitives : composites).push_back(name);
        if (object)
            objects.push_back(object);
    }
    attributes("names - primitive", primitives);
    attributes("objects", objects);
    attributes("names - composite", composites);
    if (!attributes.isRestoring())
        return;
    if (objects.size() != primitives.size())
        attributes.refuse("objects");
    names_.clear();
    // Regions and assemblies don't store their names themselves, so this restores both the table
    // and their name fields.
    for (size_t i = 0; i < objects.size(); ++i)
        give(*objects[i], primitives[i]);
    for (const std::string& name : composites)
        reserveName(name);
}

// Older databases have none, and keep the defaults.
void NameManager::exchangeStrategy(Attributes& attributes) {
    std::vector<int> strategy{defaultRegionNameStrategy_, regionNameStrategy_, compositeCopyingStrategy_};
    Names defaults{defaultAssemblyName, defaultRegionName_};
    attributes("strategy", strategy);
    attributes("defaultNames", defaults);
    // The settings are taken over together or not at all.
    if (strategy.size() != 3 || defaults.size() != 2 || defaults[0].empty())
        return;
    defaultRegionNameStrategy_ = strategy[0];
    regionNameStrategy_ = strategy[1];
    compositeCopyingStrategy_ = strategy[2];
    defaultAssemblyName = defaults[0];
    defaultRegionName_ = defaults[1];
}

} // namespace gtm
