#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <memory>
#include <span>

namespace yol {

class TROVDIImp;

// The nodes that domains of a case have in common where they touch: values there come from the elements on all sides.
class SharedNodes {
  public:
    struct Place {
        uint32_t domain, node; // positions in the list of meshes, and in the mesh
        auto operator<=>(const Place&) const = default;
    };

    // Finding them takes longer than using them: the last ones are kept while these meshes stay as they are.
    static std::shared_ptr<const SharedNodes> find(const std::vector<const DomainGeometry*>& meshes,
                                                   TROVDIImp& results);

    // Gives the nodes in each group the mean of what the domains have there, or else what stands there for good.
    struct Values { // of one of the meshes
        TripletYOLVector* made = nullptr;
        const TripletYOLVector* given = nullptr; // in place of that
    };
    void unite(const std::vector<Values>& ofMeshes) const;

    // The nodes that a mesh shares, ascending.
    const std::vector<int>& getNodes(size_t mesh) const { return nodes_[mesh]; }
    // Adds up what the meshes know of these nodes, in that order, and gives the sum to each of them. A mesh may know
    // nothing.
    template <class Sum>
    void addUp(const std::vector<std::vector<Sum>*>& ofMeshes) const {
        const auto addUpGroup = [&](size_t group) {
            Sum sum{};
            const auto visit = [&](auto use) {
                for (const auto& [mesh, node] : (*this)[group])
                    if (!ofMeshes[mesh]->empty())
                        use((*ofMeshes[mesh])[size_t(std::ranges::lower_bound(nodes_[mesh], int(node)) -
                                                     nodes_[mesh].begin())]);
            };
            visit([&](const Sum& part) { sum += part; });
            visit([&](Sum& part) { part = sum; });
        };
        parallelFor(size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t group = begin; group < end; ++group)
                addUpGroup(group);
        });
    }

    size_t size() const { return ends_.size(); }
    std::span<const Place> operator[](size_t group) const {
        const size_t begin = group == 0 ? 0 : ends_[group - 1];
        return std::span(places_).subspan(begin, ends_[group] - begin);
    }

  private:
    std::vector<Place> places_; // group after group
    std::vector<size_t> ends_;  // of each group
    std::vector<std::vector<int>> nodes_;
};

} // namespace yol
