#pragma once

#include <cstddef>
#include <utility>
#include <vector>

namespace trovdi {

struct DIDomainGeometry;

// Two vertices joined by an element edge, counted from 1, the smaller first.
struct DIEdge {
    int low = 0, high = 0;

    bool operator<(const DIEdge& o) const { return low != o.low ? low < o.low : high < o.high; }
    bool operator==(const DIEdge& o) const { return low == o.low && high == o.high; }
};

// The edges of a domain in order, and the index from 1 of each: values per edge stand in this order.
// Reads like std::map<DIEdge, int> but takes four bytes an edge and four a vertex; find costs one short search.
class EdgeMap {
  public:
    class const_iterator {
      public:
        using value_type = std::pair<DIEdge, int>;
        const value_type& operator*() const { return value_; }
        const value_type* operator->() const { return &value_; }
        const_iterator& operator++();
        bool operator==(const const_iterator& o) const { return value_.second == o.value_.second; }

      private:
        friend class EdgeMap;
        const_iterator(const EdgeMap* map, int low, size_t position);

        const EdgeMap* map_;
        value_type value_;
    };

    EdgeMap() = default;
    // All distinct edges of the mesh's elements.
    explicit EdgeMap(const DIDomainGeometry&);

    size_t size() const { return high_.size(); }
    bool empty() const { return high_.empty(); }
    const_iterator begin() const;
    const_iterator end() const;
    const_iterator find(const DIEdge&) const;

  private:
    std::vector<int> first_; // where the edges of each lower vertex begin in high_, and the end of the last
    std::vector<int> high_;  // upper vertices, ascending for each lower one
};

} // namespace trovdi
