/*
 * Keeps the definitions and explicit primitives of one map consistent with each other and with the
 * levels linked through below_ and above_. A new definition passes checkAddition before insert
 * stores it. insert and extract are the two places that alter composites_; both then update uses_
 * and call the change handler, which thus sees the finished state. Lookups by text use
 * NameDictionary::lookup, whose 0 for an unknown name matches nothing. The lists are computed on
 * demand, and each map asks the one below for what it inherits.
 */
#include "bastel/RegionMap.h"

#include "bastel/AtlasStatus.h"

namespace bastel {

namespace {

// List B is asked for only where there is one, because getComponents throws otherwise. A name in
// both lists of one definition is visited twice.
template <class Operation>
void forEachComponent(const RegionDefinition& definition, Operation operation) {
    for (const Side side : {Side::a, Side::b})
        if (side == Side::a || definition.isTwoSided())
            for (const NameToken component : definition.getComponents(side))
                operation(component);
}

} // namespace

const char* mapTypeName(MapType type) {
    return type == MapType::gtm ? "GTM" : type == MapType::primary ? "PRIMARY" : "SECONDARY";
}

MapType RegionMap::getType() const {
    if (!type_)
        throw AtlasStatus(AtlasCode::mapNotInAtlas, "Region Map is not in a Region Atlas");
    return *type_;
}

// Finding

const RegionDefinition* RegionMap::findDefinition(NameToken name) const {
    const auto found = composites_.find(name);
    return found == composites_.end() ? nullptr : &found->second;
}

// Gives the nearest higher map that defines the name, or null. This map itself isn't looked at.
const RegionMap* RegionMap::findDefiningMapAbove(NameToken name) const {
    const RegionMap* map = above_;
    while (map && !map->findDefinition(name))
        map = map->above_;
    return map;
}

const RegionDefinition* RegionMap::findDefinitionAnywhere(NameToken name) const {
    // Searches this map, then downwards, then upwards. As a name has one definition in an atlas,
    // the order doesn't decide which one is found.
    for (const RegionMap* map = this; map; map = map->below_)
        if (const RegionDefinition* definition = map->findDefinition(name))
            return definition;
    const RegionMap* map = findDefiningMapAbove(name);
    return map ? map->findDefinition(name) : nullptr;
}

bool RegionMap::knows(NameToken name) const {
    // The recursion only goes down, so a name that appears solely in a higher map is unknown here.
    return findDefinition(name) || explicitPrimitives_.contains(name) || uses(name) || (below_ && below_->knows(name));
}

bool RegionMap::isUsedAnywhere(NameToken name) const {
    // Starting at the lowest level lets the climb pass through the whole atlas. When no map uses
    // the name it ends with null, which converts to false.
    const RegionMap* map = this;
    while (map->below_)
        map = map->below_;
    while (map && !map->uses(name))
        map = map->above_;
    return map;
}

bool RegionMap::isExplicitPrimitive(std::string_view name) const {
    return explicitPrimitives_.contains(NameDictionary::lookup(name));
}

const RegionDefinition& RegionMap::regionDefinitionFromName(std::string_view name) const {
    if (const RegionDefinition* definition = findDefinition(NameDictionary::lookup(name)))
        return *definition;
    throw AtlasStatus(AtlasCode::notDefinedInMap,
                      "Region Definition (" + std::string(name) + ") is not defined in the Region Map.");
}

// Changing

void RegionMap::addRegionDefinition(const RegionDefinition& definition) {
    checkAddition(definition);
    insert(definition);
}

void RegionMap::removeRegionDefinition(std::string_view name) {
    // The token is passed by value, so extract doesn't depend on the definition it takes out. The
    // uses that other definitions make of the name stay counted, which keeps it known.
    extract(regionDefinitionFromName(name).getToken());
}

void RegionMap::replaceRegionDefinition(std::string_view name, const RegionDefinition& changed) {
    // The old definition must leave first, or a replacement of the same name would be refused as
    // already defined. It also means that changed must not refer to the map's own definition,
    // which is gone after this line. The handler hears of a removal and an addition, even when the
    // old one is put back.
    const RegionDefinition before = extract(regionDefinitionFromName(name).getToken());
    try {
        addRegionDefinition(changed);
    } catch (const AtlasStatus&) {
        insert(before);
        throw;
    }
}

void RegionMap::checkAddition(const RegionDefinition& definition) const {
    definition.checkComponents();
    if (findDefinitionAnywhere(definition.getToken()))
        throw AtlasStatus(AtlasCode::alreadyDefined,
                          "Region Definition (" + definition.getName() + ") is already defined.");
    // Levels matter only for a name that this map or a lower one knows and that some component
    // list uses. Other names go straight to the cycle check.
    if (knows(definition.getToken()) && isUsedAnywhere(definition.getToken()))
        checkLevels(definition);
    checkNoCycle(definition);
}

// Names flow upwards: a level knows those of the levels below, never those above.
void RegionMap::checkLevels(const RegionDefinition& definition) const {
    const std::string refusal = "Cannot add Region Definition to Region Map because Region Definition (";
    if (below_ && below_->knows(definition.getToken()))
        throw AtlasStatus(AtlasCode::usedInLowerMap,
                          refusal + definition.getName() + ") is referenced from a lower Region Map.");
    // By now the name is known to be in use, so none of its components may have its definition on
    // a higher level.
    forEachComponent(definition, [&](NameToken component) {
        if (findDefiningMapAbove(component))
            throw AtlasStatus(AtlasCode::definedInHigherMap,
                              refusal + NameDictionary::name(component) + ") is defined in a higher Region Map.");
    });
}

void RegionMap::checkNoCycle(const RegionDefinition& definition) const {
    // Walks through all definitions reachable from the new one, on every level. With Walls made of
    // casing and casing made of hub, adding hub made of Walls visits Walls, then casing, and
    // throws on meeting hub. seen keeps a definition shared by several others from being walked
    // twice.
    std::set<NameToken> seen;
    std::vector<const RegionDefinition*> waiting{&definition};
    while (!waiting.empty()) {
        // This refers to the definition itself, not to the stack entry, so it survives the pop and
        // the pushes below.
        const RegionDefinition& next = *waiting.back();
        waiting.pop_back();
        forEachComponent(next, [&](NameToken component) {
            if (component == definition.getToken())
                throw AtlasStatus(AtlasCode::referencesItself,
                                  "Region Definition (" + definition.getName() + ") cannot reference itself.");
            if (const RegionDefinition* inner = findDefinitionAnywhere(component);
                inner && seen.insert(component).second)
                waiting.push_back(inner);
        });
    }
}

void RegionMap::insert(const RegionDefinition& definition) {
    // Nothing is checked here: emplace would ignore a name already present, while its uses would
    // be counted again. Callers run checkAddition first or put back what they have just extracted.
    composites_.emplace(definition.getToken(), definition);
    countUses(definition, 1);
    tellChange(Change::added, definition.getName());
}

RegionDefinition RegionMap::extract(NameToken name) {
    // The name must be a composite of this map, as mapped() needs a node. Callers ensure it with
    // regionDefinitionFromName, which throws otherwise.
    const RegionDefinition definition = std::move(composites_.extract(name).mapped());
    countUses(definition, -1);
    tellChange(Change::removed, definition.getName());
    return definition;
}

void RegionMap::countUses(const RegionDefinition& definition, int change) {
    forEachComponent(definition, [&](NameToken component) {
        // A new entry starts at 0. Entries that return to 0 are erased because uses and
        // implicitPrimitives go by presence, not by count: with hub in two lists the count is 2,
        // and removing one definition leaves 1 and the entry.
        if ((uses_[component] += change) == 0)
            uses_.erase(component);
    });
}

void RegionMap::tellChange(Change change, const std::string& name) const {
    // The handler is empty for a map that no atlas holds.
    if (changeHandler_)
        changeHandler_(*this, change, name);
}

void RegionMap::addExplicitPrimitive(std::string_view name) {
    const NameToken token = NameDictionary::intern(name);
    if (findDefinition(token))
        throw AtlasStatus(AtlasCode::cannotBeExplicitPrimitive,
                          "Region cannot be made explicitly primitive in the Region Map that defines it.");
    // A name defined above is accepted when this map or a lower one already knows it, for instance
    // as a component.
    if (!knows(token) && findDefiningMapAbove(token))
        throw AtlasStatus(AtlasCode::cannotBeExplicitPrimitive,
                          "Region cannot be made explicitly primitive in a lower Region Map than it is defined in.");
    // Adding one that is already there changes nothing, but the handler is told all the same. It
    // gets an empty name, since the change concerns the set.
    explicitPrimitives_.insert(token);
    tellChange(Change::primitives, {});
}

void RegionMap::removeExplicitPrimitive(std::string_view name) {
    // The name may remain a primitive afterwards, through a component list or a lower level.
    if (explicitPrimitives_.erase(NameDictionary::lookup(name)) == 0)
        throw AtlasStatus(AtlasCode::notExplicitPrimitive, "Region " + std::string(name) +
                                                               " is not an explicit primtitive of Region Map (" +
                                                               name_ + ")");
    tellChange(Change::primitives, {});
}

// Lists

StringList RegionMap::getAllCompositeNames() const {
    // The map iterates in ascending order of tokens, so the list stays marked as ascending and its
    // searches stay binary.
    StringList names;
    for (const auto& [name, definition] : composites_)
        names.addToken(name);
    return names;
}

StringList RegionMap::explicitPrimitives() const {
    StringList names;
    for (const NameToken name : explicitPrimitives_)
        names.addToken(name);
    return names;
}

StringList RegionMap::implicitPrimitives() const {
    StringList names;
    for (const auto& [name, uses] : uses_)
        names.addToken(name);
    return names;
}

StringList RegionMap::inheritedPrimitives() const {
    return below_ ? below_->exportedNames() : StringList();
}

StringList RegionMap::primitives() const {
    StringList names = exportedNames();
    // Only the composites of this map are taken away. One that a lower level defines counts as a
    // primitive here.
    names.subtract(getAllCompositeNames());
    return names;
}

StringList RegionMap::exportedNames() const {
    // Through inheritedPrimitives this recurses down to the lowest level. Names found in several
    // sources are merged by unite.
    StringList names = inheritedPrimitives();
    names.unite(explicitPrimitives());
    names.unite(implicitPrimitives());
    names.unite(getAllCompositeNames());
    return names;
}

StringList RegionMap::taggedNames(std::string_view tag) const {
    StringList names;
    for (const auto& [name, definition] : composites_)
        if (definition.hasTag(tag))
            names.addToken(name);
    return names;
}

std::string RegionMap::getZAQ(bool withPrimitives) const {
    std::string text = "  REGION MAP: " + name_ + "\n\n";
    if (type_)
        text += std::string("    Type = ") + mapTypeName(*type_) + "\n\n";
    if (!owner_.empty())
        text += "    Owner = " + owner_ + "\n\n";
    // Definitions come in the order in which the process first met their names, not
    // alphabetically.
    for (const auto& [name, definition] : composites_)
        text += definition.getZAQ();
    if (const StringList regions = primitives(); withPrimitives && !regions.empty())
        text += "    PRIMITIVE REGIONS: \n      Primitive Region List = " + regions.join() +
                "\n    END # PRIMITIVE REGIONS\n";
    return text + "  END # REGION MAP\n\n";
}

} // namespace bastel
