#include "SideTable.h"

#include <tbb/parallel_sort.h>

namespace yol {

SideTable::SideTable(const std::vector<const ShapeSet*>& faceSets) {
    struct Entry {
        uint64_t key;
        uint32_t side;
        bool operator<(const Entry& o) const { return key != o.key ? key < o.key : side < o.side; }
    };
    std::vector<Entry> entries;
    for (const ShapeSet* set : faceSets) {
        if (set->getType() == ShapeType::Edge)
            continue;
        for (size_t i = 0; i < set->size(); ++i) {
            const std::span<const int> nodes = set->getVertices(i);
            for (size_t k = 0; k < nodes.size(); ++k) {
                const int a = nodes[k], b = nodes[k + 1 < nodes.size() ? k + 1 : 0];
                const auto [low, high] = std::minmax(a, b);
                entries.push_back({uint64_t(static_cast<uint32_t>(low)) << 32 | static_cast<uint32_t>(high),
                                   static_cast<uint32_t>(sides_.size())});
                sides_.push_back({a, b, (*set)[i]});
            }
        }
    }
    tbb::parallel_sort(entries.begin(), entries.end());

    order_.resize(entries.size());
    for (uint32_t i = 0; i < entries.size(); ++i) {
        order_[i] = entries[i].side;
        if (i == 0 || entries[i].key != entries[i - 1].key)
            groups_.push_back({i, 1});
        else
            ++groups_.back().count;
    }
    tbb::parallel_sort(groups_.begin(), groups_.end(),
                       [this](const Group& a, const Group& b) { return order_[a.begin] < order_[b.begin]; });
}

std::vector<Side> SideTable::getFreeSides() const {
    std::vector<Side> free;
    for (size_t i = 0; i < size(); ++i)
        if (getNumFaces(i) == 1)
            free.push_back(get(i));
    return free;
}

} // namespace yol
