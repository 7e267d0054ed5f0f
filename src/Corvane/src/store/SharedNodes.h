#pragma once

#include "Corvane/src/store/DomainGeometry.h"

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

    size_t size() const { return ends_.size(); }
    std::span<const Place> operator[](size_t group) const {
        const size_t begin = group == 0 ? 0 : ends_[group - 1];
        return std::span(places_).subspan(begin, ends_[group] - begin);
    }

  private:
    std::vector<Place> places_; // group after group
    std::vector<size_t> ends_;  // of each group
};

} // namespace yol
