#pragma once

#include "yol/DataHandling/YOLVector.h"

#include <cstdlib>
#include <memory>
#include <new>

namespace yol {

// Numbers the nodes of a mesh that a part of it uses, in the order of their first use.
class NodeNumbers {
  public:
    explicit NodeNumbers(size_t meshNodes)
        : meshNodes_(meshNodes), numbers_(static_cast<int*>(std::calloc(meshNodes + 1, sizeof(int)))) {
        if (!numbers_)
            throw std::bad_alloc();
    }
    bool has(int node) const { return static_cast<size_t>(node) < meshNodes_; }
    int number(int node) {
        int& known = numbers_[static_cast<size_t>(node)]; // counts from 1
        if (known == 0) {
            nodes.push_back(node);
            known = static_cast<int>(nodes.size());
        }
        return known - 1;
    }

    IntYOLVector nodes; // of the mesh, by their new numbers

  private:
    struct Free {
        void operator()(int* memory) const { std::free(memory); }
    };
    size_t meshNodes_;
    std::unique_ptr<int[], Free> numbers_; // untouched pages cost nothing, and most parts touch few
};

} // namespace yol
