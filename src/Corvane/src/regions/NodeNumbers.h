#pragma once

#include "yol/DataHandling/SharedArray.h"
#include "yol/DataHandling/YOLVector.h"

#include <utility>

namespace yol {

// Numbers the nodes of a mesh that a part of it uses, in the order of their first use.
class NodeNumbers {
  public:
    explicit NodeNumbers(size_t meshNodes) : numbers_(meshNodes) {}
    bool has(int node) const { return static_cast<size_t>(node) < numbers_.size(); }
    int number(int node) {
        int& known = numbers_[static_cast<size_t>(node)]; // counts from 1
        if (known == 0) {
            nodes.push_back(node);
            known = static_cast<int>(nodes.size());
        }
        return known - 1;
    }

    // Begins anew, and returns the nodes of the mesh by their new numbers.
    IntYOLVector take() {
        for (const int node : nodes)
            numbers_[static_cast<size_t>(node)] = 0;
        return std::exchange(nodes, {});
    }

    IntYOLVector nodes; // of the mesh, by their new numbers

  private:
    SharedArray<int> numbers_; // untouched pages cost nothing, and most parts touch few
};

} // namespace yol
