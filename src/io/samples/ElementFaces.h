#pragma once

#include "io/samples/Model.h"

#include <span>

namespace resultswriter {

int faceCount(ElementShape shape);

// The corners of a local face as positions in the element, seen from outside; all count from 1.
std::span<const int> faceCorners(ElementShape shape, int localFace);

// Finds elements of a zone by their number through all sets.
class ElementFinder {
  public:
    explicit ElementFinder(const Zone& zone);

    struct Element {
        ElementShape shape;
        std::span<const int32_t> vertices;
    };
    Element element(int32_t number) const;
    std::vector<int32_t> faceVertices(const Surface::Face& face) const;
    std::vector<int32_t> surfaceVertices(const Surface& surface) const; // each once, sorted

  private:
    const Zone& zone_;
    std::vector<int32_t> firstNumbers_;
};

} // namespace resultswriter
