/*
 * Turns a name or a definition into primitive names by recursion: resolve for a token looks up the
 * definition and hands it to the other resolve, which combines the resolved components by calling
 * the first again. Results for tokens are kept in resolved_; those for a definition passed in
 * directly are not.
 */
#include "bastel/ResolutionCache.h"

#include "bastel/AtlasStatus.h"

namespace bastel {

namespace {

constexpr int maximumDepth = 1000;

class DepthCount {
  public:
    explicit DepthCount(int& depth) : depth_(depth) { ++depth_; }
    // Runs on exceptions too, so a failed evaluation doesn't leave the depth raised for the next
    // one.
    ~DepthCount() { --depth_; }

  private:
    int& depth_;
};

} // namespace

const StringList& ResolutionCache::resolve(NameToken name) {
    if (const auto known = resolved_.find(name); known != resolved_.end())
        return known->second;
    StringList names;
    if (const RegionDefinition* definition = findDefinition_(name))
        names = resolve(*definition);
    else
        names.addToken(name);
    // Stored only when complete, so a throw caches nothing for this name. The reference survives
    // later insertions, as an unordered_map doesn't move its elements.
    return resolved_[name] = std::move(names);
}

StringList ResolutionCache::resolve(const RegionDefinition& definition) {
    const DepthCount count(depth_);
    if (depth_ > maximumDepth)
        throw AtlasStatus(AtlasCode::internalError, "Region Definition (" + definition.getName() +
                                                        ") is made of regions nested more than " +
                                                        std::to_string(maximumDepth) + " deep.");
    const StringList& listA = definition.getComponents(Side::a);
    if (definition.getCombination() == Combination::intersection)
        return intersectComponents(listA);
    StringList names = uniteComponents(listA);
    if (!definition.isTwoSided())
        return names;
    const StringList& listB = definition.getComponents(Side::b);
    // With A resolved to casing and hub, a B of hub leaves casing, but a B naming a composite made
    // of hub takes nothing away.
    if (definition.getCombination() == Combination::difference)
        names.subtract(listB); // as they stand
    else
        names.symmetricDifference(uniteComponents(listB));
    names.sort();
    return names;
}

StringList ResolutionCache::uniteComponents(const StringList& components) {
    // Sorting first makes the result independent of the order in which the components were listed.
    StringList sorted = components;
    sorted.sort();
    StringList names;
    for (const NameToken component : sorted)
        for (const NameToken name : resolve(component))
            names.addToken(name);
    return names;
}

StringList ResolutionCache::intersectComponents(const StringList& components) {
    // Needs at least one component. The loop meets the first one again, which removes nothing but
    // sorts the result even when it is alone.
    StringList names = resolve(*components.begin());
    for (const NameToken component : components)
        names.intersect(resolve(component));
    return names;
}

} // namespace bastel
