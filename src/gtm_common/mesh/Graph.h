#pragma once

#include "gtm_common/support/Array.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace gtm {

// How the vertices of a zone are renumbered so that neighbours get close numbers.
struct NodeOrdering {
    enum class Method { none, reverseCuthillMcKee, cuthillMcKee } method = Method::none;
    enum class Sorting { none, ascending, descending } sorting = Sorting::none; // within levels, by neighbours
};

// Nodes and their neighbours, which are in ascending order.
class Graph {
  public:
    // The neighbours of node i are those from starts[i] up to starts[i + 1].
    Graph(Array<uint32_t> starts, Array<int> neighbours)
        : starts_(std::move(starts)), neighbours_(std::move(neighbours)) {}

    int size() const { return static_cast<int>(starts_.size()) - 1; }
    std::span<const int> neighboursOf(int node) const {
        return {neighbours_.data() + starts_[node], neighbours_.data() + starts_[node + 1]};
    }

    // The new number of each node: each connected part level by level, from a node at its far end.
    Array<int> findCuthillMcKeeOrder(NodeOrdering ordering) const;

    // The same from a program that reads the graph in the format of METIS, and answers in a file beside it. After a
    // warning there is none, unless the answer gives each node a number of its own.
    std::optional<Array<int>> findExternalOrdering(const std::string& program) const;

    // A line for each end of each edge, by the new numbers if there are any. False when the file can't be written.
    bool dump(const std::string& path, std::span<const int> permutation = {}) const;

  private:
    bool writeNeighbourLists(const std::string& path) const;

    Array<uint32_t> starts_;
    Array<int> neighbours_;
};

} // namespace gtm
