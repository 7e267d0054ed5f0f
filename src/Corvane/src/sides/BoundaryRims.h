#pragma once

#include "Corvane/src/store/ElementValues.h"

namespace yol {

// The nodes of a domain at which several boundaries meet, for results that have values on faces. Each boundary has its
// own there, while the domain has one value, which may come from another boundary. What joins domains is no boundary.
class BoundaryRims {
  public:
    // By the types of boundaries, which of them gives the nodes their values where several meet: the highest.
    using Levels = std::map<std::string, int>;
    BoundaryRims(const std::vector<BoundaryFaces>& boundaries, const Levels& levels);

    // Whether a boundary shares the node with others. Not in the joint of domains if it has decided its value: that
    // comes from its faces on both sides. For a surface that is no boundary itself: whether any do.
    bool has(int node, const std::string& boundary) const;

  private:
    struct Entry {
        int node, boundary;
        auto operator<=>(const Entry&) const = default;
    };
    std::vector<std::string> names_;
    std::vector<char> isJoint_;
    std::vector<int> levels_;
    std::vector<Entry> entries_; // in order; two or more for each node
};

} // namespace yol
