/*
 * Keeps the named composites of a model in a region atlas of the bastel library. Text lines enter
 * through setPrimaryMap, which replaces the whole atlas, and single definitions are added or
 * removed in its primary map; getActiveZAQ writes the active part out as lines again. exchange
 * carries the same map to and from stored attributes as one text. Library calls that may throw
 * mostly run through checked, which turns their errors into the program's own failures.
 */
#include "gtm_common/topology/Atlas.h"

#include "bastel/AtlasReader.h"
#include "bastel/AtlasStatus.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/topology/NameManager.h"

namespace gtm {

using bastel::Combination;
using bastel::RegionDefinition;
using bastel::RegionMap;

namespace {

// The reference allows changes even if the atlas is const, so const methods must take care just to
// read through it.
RegionMap& primaryMap(const bastel::RegionAtlas& atlas) {
    return atlas.getMap(bastel::MapType::primary);
}

// Runs the operation and passes its result on. The function name serves the message alone, and an
// empty region leaves out the sentence about it. Exceptions other than AtlasStatus go through
// unchanged.
template <class Operation>
auto checked(const char* function, const std::string& region, Operation operation) {
    try {
        return operation();
    } catch (const bastel::AtlasStatus& status) {
        fail(GTM_I_INTERNAL_ERROR, "Atlas_checkStatus",
             "%sA problem was encountered in the region atlas.\n\nThe function \"%s\" reported:\n\n%s\n\nDetails:\n"
             "--------\n\n%s\n",
             region.empty() ? "" : format("Processing region \"%s\".\n\n", region), function,
             bastel::AtlasStatus_message(static_cast<int>(status.code())), status.getMessage());
    }
}

// With one of its lists empty a difference is no more than the other list.
void dropEmptyList(Composite& composite) {
    auto& [a, b] = composite.lists;
    // Nothing against B is B, so the lists can change places. For a one-way difference that would
    // be wrong: an empty first list stays empty there, and getActiveZAQ then skips the composite.
    if (a.empty() && composite.combination == Combination::symmetricDifference)
        a.swap(b);
    // For example, the symmetric difference of {} and {x} has become {x} and {} above, and ends as
    // the union of {x}.
    if (b.empty() && bastel::isTwoSided(composite.combination))
        composite.combination = Combination::unite;
}

std::string describe(const bastel::RegionAtlas& atlas) {
    const RegionMap& map = primaryMap(atlas);
    const std::string rule = "\n" + std::string(68, '-') + "\n";
    std::string text = rule + atlas.getZAQ() + "\nPrimary map:\n------------\n";
    for (const auto& [label, names] : {std::pair("Explicit primitives ", map.explicitPrimitives().names()),
                                       std::pair("Implicit primitives ", map.implicitPrimitives().names()),
                                       std::pair("Composite names     ", map.getAllCompositeNames().names())}) {
        text += format("%s = %d\n", label, names.size());
        for (const std::string& name : names)
            text += format("  \"%s\"\n", name);
    }
    return text + rule;
}

} // namespace

Composite Composite::unionOf(std::string name, Names members) {
    return {std::move(name), Combination::unite, {std::move(members), {}}, {}};
}

// Starts with an empty primary map, because the other methods use atlas_ without testing it.
Atlas::Atlas() {
    setPrimaryMap({});
}

Atlas::~Atlas() = default;

void Atlas::addComposite(const Composite& composite) {
    checked("RegionDefinition_new", composite.name, [&] {
        // The definition is complete with its tags before the map is touched, so a failure while
        // building it leaves the map as it was.
        RegionDefinition definition(composite.name, composite.combination, composite.lists[0], composite.lists[1]);
        for (const std::string& tag : composite.tags)
            definition.addTag(tag);
        primaryMap(*atlas_).addRegionDefinition(definition);
    });
}

void Atlas::destroyComposite(const std::string& name) {
    checked("RegionDefinition_delete", name, [&] { primaryMap(*atlas_).removeRegionDefinition(name); });
}

Names Atlas::getCompositeNames() const {
    Names names = primaryMap(*atlas_).getAllCompositeNames().names();
    // Sorting makes the order independent of the library, and with it that of getUsersOf and of
    // the lines from getActiveZAQ.
    std::ranges::sort(names);
    return names;
}

Composite Atlas::getDefinition(const std::string& name) const {
    return checked("RegionMap_regionDefinitionFromName", name, [&] {
        const RegionDefinition& definition = primaryMap(*atlas_).regionDefinitionFromName(name);
        // The second side is asked for just when the definition has one; otherwise its list is
        // empty.
        const Names second = definition.isTwoSided() ? definition.getComponents(bastel::Side::b).names() : Names();
        return Composite{name,
                         definition.getCombination(),
                         {definition.getComponents(bastel::Side::a).names(), second},
                         definition.getTags().names()};
    });
}

// Finds direct users alone: if C lists B and B lists A, the users of A are just B. A name the map
// doesn't have gives an empty list.
Names Atlas::getUsersOf(const std::string& name) const {
    const RegionMap& map = primaryMap(*atlas_);
    Names users = map.hasName(name) ? getCompositeNames() : Names();
    std::erase_if(users, [&](const std::string& user) {
        const RegionDefinition& definition = map.regionDefinitionFromName(user);
        return !definition.getComponents(bastel::Side::a).contains(name) &&
               !(definition.isTwoSided() && definition.getComponents(bastel::Side::b).contains(name));
    });
    return users;
}

Names Atlas::resolveName(const std::string& name) const {
    // An undefined name gives an empty list and not a failure.
    if (!primaryMap(*atlas_).definesName(name))
        return {};
    Names names = checked("RegionAtlas_resolveName", name, [&] { return atlas_->resolveName(name); });
    std::ranges::sort(names);
    return names;
}

// Builds the new atlas aside and puts it in place as the last step, so lines that can't be read
// leave the former one intact. No lines at all give an empty map, without calling the reader.
void Atlas::setPrimaryMap(const Names& lines) {
    checked("RegionMap_readFromStrings", "", [&] {
        auto map = std::make_unique<RegionMap>("Primary map");
        if (!lines.empty())
            bastel::RegionMap_readZAQ(*map, *bastel::AtlasRead_fromLines("Region Map", lines));
        auto atlas = std::make_unique<bastel::RegionAtlas>("GTM atlas");
        atlas->addMap(std::move(map), bastel::MapType::primary);
        atlas_ = std::move(atlas);
    });
}

// Works on copies, so the atlas keeps its inactive names. A union of a and b with b inactive, for
// example, is written with the list a alone, and a composite left without members is skipped.
Names Atlas::getActiveZAQ(const std::function<bool(const std::string&)>& isActive) const {
    Names lines = {"REGION MAP: Primary Map", ""};
    for (const std::string& name : getCompositeNames()) {
        if (!isActive(name))
            continue;
        Composite composite = getDefinition(name);
        for (Names& list : composite.lists)
            std::erase_if(list, std::not_fn(isActive));
        dropEmptyList(composite);
        const auto& [a, b] = composite.lists;
        if (a.empty())
            continue;
        const std::string objectName = primaryMap(*atlas_).regionDefinitionFromName(name).getObjectName();
        lines.push_back("  REGION: " + objectName);
        // The map is written under object names; where one differs from the real name, this extra
        // line keeps the real one.
        if (objectName != name)
            lines.push_back("    Real Name = " + name);
        lines.push_back(format("    Combination = %s", bastel::combinationName(composite.combination)));
        lines.push_back((b.empty() ? "    Region List = " : "    Region List A = ") + buildLocation(a));
        if (!b.empty())
            lines.push_back("    Region List B = " + buildLocation(b));
        lines.insert(lines.end(), {"  END # REGION", ""});
    }
    lines.emplace_back("END # REGION MAP");
    return lines;
}

// Serves both directions: if the attributes leave the text as it was, as when storing, the atlas
// isn't rebuilt. The name manager is exchanged before that test, so it is handled either way.
void Atlas::exchange(Attributes& attributes) {
    const std::string before = primaryMap(*atlas_).getZAQ(false);
    std::string text = before;
    attributes("map - primary", text);
    attributes("nameManager", nameManager);
    if (text == before)
        return;
    const Routine routine("Atlas_restore", "Restore the in memory copy of an atlas from a database.");
    try {
        // A failure here leaves the former atlas in place, and the caller gets the more general
        // message below.
        setPrimaryMap(splitLines(text));
    } catch (const Failure&) {
        fail(GTM_I_INTERNAL_ERROR, "Atlas_restore", "Failed to restore the primary region map.\n");
    }
    // The description lists each name in the map, so it is built just when it will be traced.
    if (routine.isTracing())
        routine.trace("Restored atlas:\n---------------\n%s", describe(*atlas_));
}

} // namespace gtm
