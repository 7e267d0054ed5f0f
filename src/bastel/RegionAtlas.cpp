/*
 * Keeps up to three maps in an array, lowest level first, and answers questions about names mostly
 * through the highest map present, from which the linked maps below are reached. Adding a map
 * checks it against the others, stores it, links it and reports its definitions; detaching reports
 * them as removed, then unlinks the map. Changes of a map come back through a handler to
 * handleChange(), which empties the cache of resolved names and may tell the name manager. The
 * cache in turn gets its definitions from findDefinition().
 */
#include "bastel/RegionAtlas.h"

#include "bastel/AtlasStatus.h"
#include "zaqparser/ZaqValues.h"

namespace bastel {

namespace {

struct Level {
    MapType type;
    AtlasCode exists;
    const char* existsText;
    AtlasCode missing;
    const char* missingText;
};

// In the order of levelOf(), whose result is the index here and in the atlas's array of maps.
constexpr Level levels[] = {
    {MapType::gtm, AtlasCode::gtmMapExists, "a GTM", AtlasCode::noGTMMap, "GTM"},
    {MapType::primary, AtlasCode::primaryMapExists, "a primary", AtlasCode::noPrimaryMap, "Primary"},
    {MapType::secondary, AtlasCode::secondaryMapExists, "a secondary", AtlasCode::noSecondaryMap, "Secondary"},
};

std::size_t levelOf(MapType type) {
    return type == MapType::gtm ? 0 : type == MapType::primary ? 1 : 2;
}

} // namespace

// The cache's function holds the address of this atlas, which therefore must not be copied or
// moved.
RegionAtlas::RegionAtlas(std::string name)
    : name_(std::move(name)), cache_([this](NameToken token) { return findDefinition(token); }) {}

// Maps

const std::unique_ptr<RegionMap>& RegionAtlas::slot(MapType type) const {
    return maps_[levelOf(type)];
}

std::unique_ptr<RegionMap>& RegionAtlas::slot(MapType type) {
    return maps_[levelOf(type)];
}

RegionMap& RegionAtlas::getMap(MapType type) const {
    const Level& level = levels[levelOf(type)];
    if (!slot(type))
        throw AtlasStatus(level.missing,
                          std::string(level.missingText) + " Region Map doesn't exist in the Region Atlas.");
    return *slot(type);
}

const RegionMap* RegionAtlas::top() const {
    const auto found =
        std::find_if(std::rbegin(maps_), std::rend(maps_), [](const auto& map) { return map != nullptr; });
    return found == std::rend(maps_) ? nullptr : found->get();
}

RegionMap& RegionAtlas::addMap(std::unique_ptr<RegionMap>&& map, MapType type) {
    const Level& level = levels[levelOf(type)];
    if (!map)
        throw AtlasStatus(AtlasCode::invalidMap, "Invalid Region Map.");
    if (slot(type))
        throw AtlasStatus(level.exists,
                          std::string("Region Atlas already contains ") + level.existsText + " Region Map.");
    // Both checks run before the map is moved from, so after a throw the caller still owns it
    // unchanged.
    checkComposites(*map, type);
    checkPrimitives(*map, type);

    RegionMap& added = *(slot(type) = std::move(map));
    added.type_ = type;
    // The handler keeps the address of this atlas, so detachMap() has to clear it before the map
    // lives on alone.
    added.changeHandler_ = [this](const RegionMap& changed, RegionMap::Change change, const std::string& name) {
        handleChange(changed, change, name);
    };
    linkMaps();
    // Definitions that the map brought along are reported like new ones, now that its type and its
    // links are set.
    for (const std::string& name : added.getAllCompositeNames().names())
        handleChange(added, RegionMap::Change::added, name);
    return added;
}

std::unique_ptr<RegionMap> RegionAtlas::detachMap(MapType type) {
    const RegionMap& leaving = getMap(type);
    // Reported while the type is still set: without it handleChange() would no longer recognise a
    // GTM map and would tell the name manager of its names.
    for (const std::string& name : leaving.getAllCompositeNames().names())
        handleChange(leaving, RegionMap::Change::removed, name);
    std::unique_ptr<RegionMap> map = std::move(slot(type));
    map->type_.reset();
    map->below_ = map->above_ = nullptr;
    map->changeHandler_ = nullptr;
    linkMaps();
    return map;
}

// Missing levels are skipped: with GTM and SECONDARY only, these two become neighbours. What names
// stand for may differ afterwards, so the cache is emptied too.
void RegionAtlas::linkMaps() {
    RegionMap* below = nullptr;
    for (const auto& map : maps_) {
        if (!map)
            continue;
        map->below_ = below;
        map->above_ = nullptr;
        if (below)
            below->above_ = map.get();
        below = map.get();
    }
    cache_.clear();
}

// A name is defined once, and only above all maps that use it.
void RegionAtlas::checkComposites(const RegionMap& map, MapType type) const {
    const bool hasGTMMap = hasMap(MapType::gtm);
    for (const std::string& name : map.getAllCompositeNames().names()) {
        if (!findName(name))
            continue;
        // A name that the atlas only uses as a primitive may get its definition now; a second
        // definition is refused.
        if (!isPrimitive(name))
            throw AtlasStatus(AtlasCode::definedInAtlas, "Region Atlas already defines Region (" + name +
                                                             ") that is also defined in Region Map.\n"
                                                             "Cannot add Region Map to Region Atlas (" +
                                                             name_ + ")");
        // A SECONDARY map lies above all others, so the top map is asked, together with those
        // below it. top() isn't null here, as findName() found the name.
        if (type == MapType::secondary && top()->isUsedAnywhere(NameDictionary::lookup(name)))
            throw AtlasStatus(AtlasCode::usedInLowerMap, "Lower Region Map already uses Region (" + name +
                                                             ") that is defined in Secondary Region Map.");
        if (type == MapType::primary && hasGTMMap && getMap(MapType::gtm).hasName(name))
            throw AtlasStatus(AtlasCode::usedInLowerMap, "GTM Region Map already uses Region (" + name +
                                                             ") that is defined in Primary Region Map.");
    }
}

void RegionAtlas::checkPrimitives(const RegionMap& map, MapType type) const {
    // The other direction: a GTM map that uses "Walls" as a primitive can't go under a PRIMARY map
    // that defines it. For a SECONDARY map the inner loop has no level to visit.
    for (const std::string& name : map.primitives().names())
        for (std::size_t level = levelOf(type) + 1; level < std::size(maps_); ++level)
            if (maps_[level] && maps_[level]->definesName(name))
                throw AtlasStatus(AtlasCode::definedInHigherMap,
                                  "Primitive (" + name + ") in Region Map is alreaady defined in a higher Region Map");
}

void RegionAtlas::handleChange(const RegionMap& map, RegionMap::Change change, const std::string& name) {
    // The cache goes first, so that a name manager that asks the atlas gets fresh answers.
    cache_.clear();
    if (nameManager_ && change != RegionMap::Change::primitives && map.type_ != MapType::gtm)
        nameManager_(change == RegionMap::Change::added, name);
}

void RegionAtlas::setNameManager(NameManager manager) {
    // An empty function is refused, so a manager can be replaced but not taken away. Definitions
    // already there aren't reported to it.
    if (!manager)
        throw AtlasStatus(AtlasCode::invalidNameManager, "Name manager object is invalid");
    nameManager_ = std::move(manager);
}

// Names

const RegionDefinition* RegionAtlas::findDefinition(NameToken name) const {
    return top() ? top()->findDefinitionAnywhere(name) : nullptr;
}

const RegionDefinition& RegionAtlas::definitionByName(std::string_view name) const {
    if (const RegionDefinition* definition = findDefinition(NameDictionary::lookup(name)))
        return *definition;
    throw AtlasStatus(AtlasCode::notDefined,
                      "Cannot locate Region Definition (" + std::string(name) + ") in Region Atlas,");
}

std::vector<std::string> RegionAtlas::resolveName(std::string_view name) const {
    const NameToken token = NameDictionary::lookup(name);
    if (!token)
        throw AtlasStatus(AtlasCode::notFound, "Region is not defined in the Region Atlas");
    return cache_.resolve(token).names();
}

std::vector<std::string> RegionAtlas::resolveDefinition(const RegionDefinition& definition) const {
    return cache_.resolve(definition).names();
}

StringList RegionAtlas::exportedNames() const {
    return top() ? top()->exportedNames() : StringList();
}

StringList RegionAtlas::compositeNames() const {
    StringList names;
    for (const auto& map : maps_)
        if (map)
            names.unite(map->getAllCompositeNames());
    return names;
}

StringList RegionAtlas::primitiveNames() const {
    StringList names = exportedNames();
    names.subtract(compositeNames());
    return names;
}

StringList RegionAtlas::namesWithTag(std::string_view tag) const {
    StringList names;
    for (const auto& map : maps_)
        if (map)
            names.unite(map->taggedNames(tag));
    return names;
}

// For names A (tag x), B (no tag), C (y) and D (x and y) and the list y, rest word, x: y takes C
// and D, the rest word marks position 2, x takes A, and B goes in at 2, giving C, D, B, A.
std::vector<std::string> RegionAtlas::orderByTags(std::string_view tags, std::string_view untaggedWord,
                                                  std::string_view restWord) const {
    std::vector<std::string> remaining = compositeNames().names();
    std::sort(remaining.begin(), remaining.end());
    std::vector<std::string> ordered;
    std::optional<std::size_t> restPosition;
    for (const std::string& tag : zaqapilt::splitString(tags)) {
        if (tag == restWord) {
            // Only the place is noted, as what is left is known after the last tag; a repeated
            // rest word moves it. Without the word, names that nothing selects are left out.
            restPosition = ordered.size();
            continue;
        }
        const auto isSelected = [&](const std::string& name) {
            const RegionDefinition& definition = definitionByName(name);
            return tag == untaggedWord ? definition.getTags().empty() : definition.hasTag(tag);
        };
        std::copy_if(remaining.begin(), remaining.end(), std::back_inserter(ordered), isSelected);
        std::erase_if(remaining, isSelected);
    }
    if (restPosition)
        ordered.insert(ordered.begin() + static_cast<std::ptrdiff_t>(*restPosition), remaining.begin(),
                       remaining.end());
    return ordered;
}

std::string RegionAtlas::getZAQ() const {
    std::string text = "REGION ATLAS: " + name_ + "\n";
    // Written from the highest level down; RegionAtlas_readZAQ() doesn't depend on that order, as
    // it goes by each map's type.
    std::for_each(std::rbegin(maps_), std::rend(maps_), [&](const auto& map) { text += map ? map->getZAQ(true) : ""; });
    return text + "END # REGION ATLAS\n";
}

} // namespace bastel
