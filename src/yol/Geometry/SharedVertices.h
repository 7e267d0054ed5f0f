#pragma once

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

namespace yol {

// The vertices that several meshes or surfaces have in common where they touch.
class SharedVertices {
  public:
    struct Place {
        uint32_t mesh, vertex; // positions in the list of meshes, and in the mesh
        auto operator<=>(const Place&) const = default;
    };
    using Pair = std::pair<Place, Place>;

    // All that pairs connect belongs together: where several meshes meet, no single pair names them all.
    SharedVertices(const std::vector<Pair>& pairs, size_t meshCount);

    // Those of a mesh, ascending.
    const std::vector<int>& getVertices(size_t mesh) const { return vertices_[mesh]; }
    // -1 when no other mesh has it.
    int64_t findGroup(const Place& place) const {
        const std::vector<int>& own = vertices_[place.mesh];
        const auto found = std::ranges::lower_bound(own, int(place.vertex));
        return found == own.end() || *found != int(place.vertex)
                   ? -1
                   : int64_t(groups_[place.mesh][size_t(found - own.begin())]);
    }
    // Adds up what the meshes know of these vertices, in that order, and gives the sum to each of them. A mesh may know
    // nothing.
    template <class Sum>
    void addUp(const std::vector<std::vector<Sum>*>& ofMeshes) const {
        const auto addUpGroup = [&](size_t group) {
            Sum sum{};
            const auto visit = [&](auto use) {
                for (const auto& [mesh, vertex] : (*this)[group])
                    if (!ofMeshes[mesh]->empty())
                        use((*ofMeshes[mesh])[size_t(std::ranges::lower_bound(vertices_[mesh], int(vertex)) -
                                                     vertices_[mesh].begin())]);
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
    std::vector<std::vector<int>> vertices_;
    std::vector<std::vector<uint32_t>> groups_; // of these
};

} // namespace yol
