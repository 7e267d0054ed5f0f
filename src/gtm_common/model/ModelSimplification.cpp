/*
 * Replaces composite names by single surfaces. The constructor lists the surfaces of the
 * assemblies, the composites made up solely of them, and how many composites use each surface. run
 * then drops the composites that cannot be replaced, pairs those that face each other across
 * direct connections, merges unused surfaces if asked to, and finally replaces the composites that
 * are left. surfaces_ and uses_ point to the surfaces as they were at the start, so they must not
 * be followed once a merge has removed these.
 */
#include "gtm_common/model/Model.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"

namespace gtm {

namespace {

class Simplifier {
  public:
    Simplifier(Model& model, const std::vector<Assembly*>& assemblies, SimplifyOptions options)
        : model_(model), names_(*model.topology->nameManager), options_(options) {
        for (const Assembly* const assembly : assemblies)
            for (Region* const surface : selectRegions(assembly->regions, 2)) {
                surfaces_.push_back(surface);
                uses_[surface] = 0;
            }
        for (const std::string& name : names_.getCompositeNames()) {
            const Regions members = resolve(name);
            // This also holds for a composite without members, which findObstacle turns down
            // later.
            if (std::ranges::all_of(members, [&](const Region* member) { return uses_.contains(member); }))
                composites_.push_back(name);
            // Composites that reach outside the assemblies count, too: a surface in one of those
            // and in one candidate has 2 uses, and the candidate is refused.
            for (const Region* const member : members)
                if (const auto use = uses_.find(member); use != uses_.end())
                    ++use->second;
        }
    }

    void run() {
        if (composites_.empty() && !options_.combinesUnreferenced)
            routine_.trace("No simplification is possible: The model does not contain any composites that solely "
                           "reference the Assemblies supplied.\n");
        else if (surfaces_.empty())
            routine_.trace("No simplification is possible: The Assemblies do not contain any 2D Primitive regions.\n");
        // Comes before findJoints, so that a joint pairs only composites that have passed this
        // test.
        std::erase_if(composites_, [&](const std::string& name) {
            const std::string obstacle = findObstacle(resolve(name));
            if (!obstacle.empty())
                routine_.trace("Composite '%s' cannot be simplified because %s.\n", name, obstacle);
            return !obstacle.empty();
        });
        findJoints();
        // Has to run before the composites are replaced, while the pointers in surfaces_ are still
        // valid.
        if (options_.combinesUnreferenced)
            combineUnreferenced();
        for (const std::string& name : composites_)
            replaceComposite(name);
    }

  private:
    using Set = std::set<const Region*>;
    static constexpr int priority = 1; // of what has been simplified

    Regions resolve(const std::string& name) const {
        return model_.topology->resolveLocation(name, UnknownNames::ignore);
    }

    // Returns the reason, or an empty string if there is none. Without members the loop is
    // skipped, so members[0] is not touched.
    std::string findObstacle(const Regions& members) const {
        for (const Region* const member : members) {
            if (options_.keepsDirectConnections && member->connection)
                return "it contains a direct connection";
            if (member->boundedRegion() != members[0]->boundedRegion())
                return "it bounds more than one primitive 3D region";
            if (uses_.at(member) > 1)
                return format("a component (%s) is used in another composite", member->name);
        }
        return members.empty() ? "the composite is unresolved" : "";
    }

    Set membersOf(const std::string& name) const {
        const Regions members = resolve(name);
        return {members.begin(), members.end()};
    }

    // Merging the surfaces on one side of a joint merges those on the other side, too. Names would be lost unless these
    // are what another composite stands for.
    void findJoints() {
        std::map<Set, std::string> names; // the first for each set of surfaces
        for (const std::string& name : composites_)
            names.emplace(membersOf(name), name);
        for (const std::string& name : composites_) {
            const Set members = membersOf(name);
            Set partners;
            for (const Region* const member : members)
                if (member->connection)
                    partners.insert(member->connectedNeighbour());
            // A single surface needs no merging, and a composite that holds both sides of its
            // connections, or has none, has no other side to care for. Both sets are sorted alike,
            // as includes requires.
            if (members.size() == 1 || std::ranges::includes(members, partners))
                continue;
            const auto other = names.find(partners);
            // Fewer partners than members means that part of the composite is unconnected. If C1 =
            // {a1, a2} faces {b1, b2}, a composite C2 = {b1, b2} is entered as its other side; if
            // C2 also held b3, the entry would be empty and C1 dropped below.
            otherSides_[name] = partners.size() == members.size() && other != names.end() ? other->second : "";
        }
        std::erase_if(composites_, [&](const std::string& name) {
            const auto joint = otherSides_.find(name);
            const bool losesNames = joint != otherSides_.end() && joint->second.empty();
            if (losesNames)
                routine_.trace("Composite '%s' cannot be simplified because the other side of its direct connection "
                               "has names of its own.\n",
                               name);
            return losesNames;
        });
    }

    void merge(const std::string& name, const Regions& surfaces) {
        for (Region* const made : model_.mergeRegions(name, surfaces))
            made->priority = priority;
    }

    // The caller has already destroyed the first name. With both names free, mergeRegions makes a
    // surface on each side and a composite of the two. That composite goes as well, so that each
    // surface can take the name of its own side: sides[0] replaces the surfaces passed in,
    // sides[1] those opposite.
    void mergeJoint(const std::string& name, const std::string& other, const Regions& surfaces) {
        names_.destroyCompositeName(other);
        const Regions sides = model_.mergeRegions(name, surfaces);
        names_.destroyCompositeName(name); // of both
        names_.changeRegionName(*sides[0], name);
        names_.changeRegionName(*sides[1], other);
        for (Region* const side : sides)
            side->priority = priority;
    }

    void combineUnreferenced() {
        std::map<std::string, Regions> byVolume;
        // Surfaces with a neighbour are left out, and so are those whose priority marks them as
        // the result of an earlier simplification, which would otherwise be merged again.
        for (Region* const surface : surfaces_)
            if (uses_[surface] == 0 && !surface->connection && surface->gluings.empty() &&
                surface->priority != priority)
                byVolume[surface->boundedRegion()->name].push_back(surface);
        std::erase_if(byVolume, [](const auto& entry) { return entry.second.size() < 2; });
        for (const auto& [volume, surfaces] : byVolume)
            merge(volume, surfaces);
        if (!byVolume.empty())
            routine_.trace("Simplification of primitives that were not components of a composite completed.\n");
    }

    void replaceComposite(const std::string& name) {
        if (!names_.isCompositeName(name)) // it went with the other side of its joint
            return;
        const Regions members = resolve(name);
        // The members are resolved while the name still exists, and the name is destroyed before
        // merging so that the new surface can take it over.
        names_.destroyCompositeName(name);
        if (const auto joint = otherSides_.find(name); joint != otherSides_.end())
            return mergeJoint(name, joint->second, members);
        if (members.size() > 1)
            return merge(name, members);
        // With one member there is nothing to merge, and the surface just takes the name.
        names_.changeRegionName(*members[0], name);
        members[0]->priority = priority;
    }

    const Routine routine_{"Model_simplifyTopology", "Attempt to simplify the model topology."};
    Model& model_;
    NameManager& names_;
    const SimplifyOptions options_;
    Regions surfaces_;
    Names composites_;                              // that stand for nothing but those surfaces
    std::unordered_map<const Region*, int> uses_;   // by how many composites
    std::map<std::string, std::string> otherSides_; // of composites at joints
};

} // namespace

// The survey in the constructor belongs to the transaction as well as the changes.
void Model::simplifyTopology(const std::vector<Assembly*>& assemblies, SimplifyOptions options) {
    manager().transact([&] { Simplifier(*this, assemblies, options).run(); });
}

} // namespace gtm
