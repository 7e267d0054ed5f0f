#pragma once

#include "Corvane/src/sides/CentreOfElement.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "yol/Utilities/ScratchList.h"

namespace yol {

inline std::span<const int> nodesOf(const Shape& element) {
    return element.getSet()->getVertices(element.getIndex());
}

inline TripletD wayToMeanOfNodes(const Shape& element, const TripletYOLVector& vertices, const TripletD& from) {
    const std::span<const int> nodes = nodesOf(element);
    TripletD way;
    for (const int node : nodes)
        way += TripletD(vertices[size_t(node)]) - from;
    return way * (1 / static_cast<double>(nodes.size()));
}

// Marks all nodes of the elements that have a marked one, and so for some rows of elements.
ScratchList<char> addNeighbours(const Geometry& mesh, std::span<const char> nodes, size_t rows = 1);

// The numbers of the elements that touch each of a few nodes.
class ElementsAround {
  public:
    ElementsAround() = default;
    ElementsAround(const Geometry& mesh, std::span<const char> isWanted); // nodes, by number

    bool empty() const { return starts_.empty(); }
    std::span<const uint32_t> at(int node) const { // ascending
        return {elements_.data() + starts_[size_t(node)], elements_.data() + starts_[size_t(node) + 1]};
    }
    // Those of several nodes, each once.
    void collect(std::span<const int> nodes, std::vector<uint32_t>& elements) const;
    Shape operator[](uint32_t number) const { return all_[number]; }

  private:
    NumberedElements all_;
    ScratchList<uint32_t> starts_, elements_; // the starts are those of all nodes
};

} // namespace yol
