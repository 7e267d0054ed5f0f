#pragma once

#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/ThinSector.h"

#include <algorithm>
#include <memory>

namespace yol {

// Cells in a single layer don't tell how a field changes across it, but those behind its sides do: they are the same
// cells, turned. So each domain that is such a sector gets copies on both sides, and all together make a mesh of their
// own, in which each node that they share is one.
class SectorCopies {
  public:
    // Domains that have no part in it may have no sector. `shared` may be null.
    SectorCopies(const std::vector<const DomainGeometry*>& meshes,
                 const std::vector<std::optional<ThinSector>>& sectors, const SharedNodes* shared);

    bool empty() const { return parts_.empty(); }
    bool has(size_t domain) const {
        return std::ranges::any_of(parts_, [&](const Part& part) { return part.domain == domain; });
    }
    const DomainGeometry& getMesh() const { return *mesh_; }
    // Of that mesh: where it ends though the flow goes on.
    const std::vector<int>& getOpenNodes() const { return openNodes_; }

    struct Part {
        size_t domain;
        std::optional<Turn> turn; // none for the domain itself
        size_t first;             // of its elements, which are in the order of the domain
    };
    const std::vector<Part>& getParts() const { return parts_; }

    // Gives the domains what this mesh has at their nodes.
    void spread(const TripletYOLVector& values, std::vector<TripletYOLVector>& ofDomains) const;

  private:
    void addNodes(const DomainGeometry& mesh, const ThinSector& sector, const std::vector<SharedNodes::Place>& firsts,
                  const std::vector<size_t>& partOf, size_t part);
    void addElements(const std::vector<const DomainGeometry*>& meshes);

    std::unique_ptr<DomainGeometry> mesh_;
    std::vector<int> openNodes_;
    std::vector<Part> parts_;               // those of each domain follow it
    std::vector<std::vector<int>> numbers_; // of each part's nodes in the mesh
};

} // namespace yol
