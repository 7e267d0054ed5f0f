#pragma once

#include "Corvane/src/sides/HangingNodes.h"
#include "yol/Geometry/SharedVertices.h"

#include <memory>

namespace yol {

class TROVDIImp;

// The nodes that domains of a case have in common where they touch: values there come from the elements on all sides.
class SharedNodes : public SharedVertices {
  public:
    // What the domains have in common.
    struct Found {
        std::vector<Pair> pairs;
        std::vector<HangingNode> hanging;
        JointPassages::MeshPairs joined;
    };
    SharedNodes(const Found& found, size_t meshCount, std::shared_ptr<const JointPassages> passages,
                std::shared_ptr<const SharedVertices> blocks)
        : SharedVertices(found.pairs, meshCount), hanging_(found.hanging), joined_(found.joined),
          passages_(std::move(passages)), blocks_(std::move(blocks)) {}

    // What the domains have in common there. Blocks of one fluid have all of it. Behind a wall only the places are the
    // same: nothing tells how the values change between the cells on both sides. Two solids have one temperature, but
    // unless they are of one material, its slope is another in each, and so are conductivities, heat fluxes and all
    // else. A fluid and a solid have one temperature, too, but the cells tell it only together with the conductivities
    // of both: see those. Unlike flows have all values in common that don't jump. Where the faces match, too, the
    // elements on all sides of a node are known together.
    enum class Common { places, heat, values, flow, slopes, faces };

    // Those at which the domains have that of a variable in common: a rotor and a stator see different velocities.
    // Finding them takes longer than using them: the last ones are kept while these meshes stay as they are.
    // `apart`: pairs of meshes, in both orders and ascending, whose temperatures jump where metal touches a fluid.
    using Apart = std::vector<std::pair<uint32_t, uint32_t>>;
    static std::shared_ptr<const SharedNodes> find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                                                   const std::string& variable, Common common, const Apart& apart = {});

    // Also one that the user has made, and that of a file that tells no units, or none for it.
    static bool isTemperature(const std::string& variable, const TROVDIImp& results);

    // All domains of the case that are there.
    static std::vector<const DomainGeometry*> findMeshes(const TROVDIImp& results);

    // Gives the nodes in each group the mean of what the domains have there, or else what stands there for good.
    struct Values { // of one of the meshes
        TripletYOLVector* made = nullptr;
        const TripletYOLVector* given = nullptr; // in place of that
    };
    void unite(const std::vector<Values>& ofMeshes) const;

    // What lies beyond the joint shares none of them, unless no more than the places are shared.
    const std::vector<HangingNode>& getHanging() const { return hanging_; }
    // Those that the results join from both sides, and that have something in common there.
    const JointPassages::MeshPairs& getJoined() const { return joined_; }
    const std::shared_ptr<const JointPassages>& getPassages() const { return passages_; }
    // What the blocks on one side of a joint share; only where there are hanging nodes.
    const SharedVertices& getBlocks() const { return *blocks_; }

    // Calls visit(places, isHanging) for those that have something in common here and less in `alike`, which is of the
    // same meshes. A hanging node comes first, those beyond the joint follow.
    template <class F>
    void forOthersThan(const SharedNodes& alike, F visit) const {
        for (size_t group = 0; group < size() && &alike != this; ++group) {
            const std::span<const Place> places = (*this)[group];
            const int64_t ofFirst = alike.findGroup(places[0]);
            if (ofFirst < 0 || alike[size_t(ofFirst)].size() < places.size())
                visit(places, false);
        }
        auto next = alike.hanging_.begin(); // in the same order
        for (const auto& [place, neighbour, nodes, weights, moved] : hanging_)
            if (next != alike.hanging_.end() && next->place == place && next->neighbour == neighbour)
                ++next;
            else
                visit(std::span<const Place>(std::array<Place, 4>{
                          place, {neighbour, nodes[0]}, {neighbour, nodes[1]}, {neighbour, nodes[2]}}),
                      true);
    }

  private:
    std::vector<HangingNode> hanging_;
    JointPassages::MeshPairs joined_;
    std::shared_ptr<const JointPassages> passages_;
    std::shared_ptr<const SharedVertices> blocks_;
};

} // namespace yol
