/*
 * Lists the nodes that several boundaries of a domain share, and tells whether a boundary meets
 * others at a node. The constructor gathers pairs of node and boundary, sorts them and keeps those
 * whose node occurs more than once. `has` looks a node up by binary search and so relies on that
 * order. A domain makes its list at the first request and returns the same one afterwards,
 * whatever results are passed then.
 */
#include "Corvane/src/sides/BoundaryRims.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <climits>
#include <optional>

namespace yol {

BoundaryRims::BoundaryRims(const std::vector<BoundaryFaces>& boundaries, const Levels& levels) {
    for (const BoundaryFaces& faces : boundaries) {
        // Only the name before is compared, so the faces of one boundary have to follow each other
        // in the list.
        if (names_.empty() || names_.back() != faces.getBoundary()) {
            names_.push_back(faces.getBoundary());
            isJoint_.push_back(faces.getType() == "INTERFACE" || faces.getType() == "PERIODIC");
            const auto level = levels.find(faces.getType());
            levels_.push_back(level == levels.end() ? 0 : level->second);
        }
        const int boundary = static_cast<int>(names_.size()) - 1;
        faces.forAll([&](size_t, const Shape&, int, const std::vector<size_t>& nodes) {
            for (const size_t node : nodes)
                entries_.push_back({static_cast<int>(node), boundary});
        });
    }
    std::ranges::sort(entries_);
    entries_.erase(std::ranges::unique(entries_).begin(), entries_.end());
    // Of the pairs (4, 0), (4, 1) and (7, 0) the last one goes, as node 7 has a single boundary.
    std::vector<Entry> shared;
    for (size_t i = 0; i < entries_.size(); ++i)
        if ((i > 0 && entries_[i - 1].node == entries_[i].node) ||
            (i + 1 < entries_.size() && entries_[i + 1].node == entries_[i].node))
            shared.push_back(entries_[i]);
    entries_ = std::move(shared);
}

bool BoundaryRims::has(int node, const std::string& boundary) const {
    int others = 0, highest = INT_MIN;
    bool isInJoint = false;
    std::optional<int> own;
    for (const Entry& entry : std::ranges::equal_range(entries_, node, {}, &Entry::node)) {
        const auto i = static_cast<size_t>(entry.boundary);
        if (names_[i] == boundary) {
            own = levels_[i];
        } else if (isJoint_[i]) {
            isInJoint = true;
        } else {
            ++others;
            highest = std::max(highest, levels_[i]);
        }
    }
    // In a joint, a boundary of level 2 beside one of level 1 gets false, but true if both have 2.
    // Without `own`, two others are needed.
    return own ? others > 0 && !(isInJoint && *own > highest) : others > 1;
}

const BoundaryRims& DomainGeometry::getBoundaryRims(TROVDIImp& results) const {
    if (!boundaryRims_)
        boundaryRims_ =
            std::make_shared<BoundaryRims>(BoundaryFaces::find(*this, results), results.getBoundaryTypePriorities());
    return *boundaryRims_;
}

} // namespace yol
