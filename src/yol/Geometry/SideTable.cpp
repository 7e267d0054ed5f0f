/*
 * Groups the sides of all faces by their two vertices, whichever way round a face runs. Each group
 * hangs in a chain under its lower vertex: newestOfVertex_ gives the head and next the rest, both
 * counted from 1 so that 0 ends the chain. The constructor builds the chains once; the queries
 * read them and look up the nodes in the sets again, which therefore must outlive the table.
 */
#include "SideTable.h"

namespace yol {

SideTable::SideTable(const std::vector<const ShapeSet*>& faceSets) : sets_(faceSets) {
    int highest = 0;
    size_t corners = 0;
    for (const ShapeSet* set : sets_) {
        corners += set->getNumVertexEntries();
        for (const int vertex : std::span(set->vertices(), set->getNumVertexEntries()))
            highest = std::max(highest, vertex);
    }
    groups_.reserve(corners / 2 + corners / 16); // most sides have two faces
    newestOfVertex_.resize(static_cast<size_t>(highest) + 1);
    const auto add = [&, newest = newestOfVertex_.data()](int low, int high, Use use) {
        for (uint32_t at = newest[low]; at > 0; at = groups_[at - 1].next)
            if (Group& group = groups_[at - 1]; group.high == high) {
                // Of a side with three or more faces only the first two are kept, though count
                // goes on.
                if (++group.count == 2)
                    group.uses[1] = use;
                return;
            }
        // Both uses get the first face, so n = 1 can be asked of a free side too and gives that
        // same face.
        groups_.push_back({{use, use}, 1, high, newest[low]});
        newest[low] = static_cast<uint32_t>(groups_.size());
    };
    uint32_t face = 0;
    for (const ShapeSet* set : sets_)
        for (size_t i = 0; i < set->size(); ++i, ++face) {
            // Edges add no sides, but face still advances over them, because get() counts them as
            // it walks through the sets.
            if (set->getType() == ShapeType::Edge)
                continue;
            const std::span<const int> nodes = set->getVertices(i);
            for (uint32_t k = 0; k < nodes.size(); ++k) {
                const auto [low, high] = std::minmax(nodes[k], nodes[k + 1 < nodes.size() ? k + 1 : 0]);
                add(low, high, {face, k});
            }
        }
}

Side SideTable::get(size_t side, size_t n) const {
    const auto [number, corner] = groups_[side].uses[n];
    size_t face = number;
    auto set = sets_.begin();
    // With sets of 10 and 5 faces, number 12 ends as face 2 of the second.
    for (; face >= (*set)->size(); ++set)
        face -= (*set)->size();
    const std::span<const int> nodes = (*set)->getVertices(face);
    return {nodes[corner], nodes[corner + 1 < nodes.size() ? corner + 1 : 0], (**set)[face]};
}

size_t SideTable::getFaceNumber(size_t side, size_t n) const {
    return groups_[side].uses[n].face;
}

Side SideTable::getOpposite(const Side& side) const {
    const auto [low, high] = std::minmax(side.first, side.second);
    for (uint32_t at = newestOfVertex_[static_cast<size_t>(low)]; at > 0; at = groups_[at - 1].next)
        if (const Group& group = groups_[at - 1]; group.high == high)
            for (size_t n = 0; n < std::min(group.count, 2u); ++n)
                if (const Side other = get(at - 1, n); other.face != side.face)
                    return other;
    return {};
}

std::vector<Side> SideTable::getFreeSides() const {
    std::vector<Side> free;
    for (size_t i = 0; i < size(); ++i)
        if (getNumFaces(i) == 1)
            free.push_back(get(i));
    return free;
}

} // namespace yol
