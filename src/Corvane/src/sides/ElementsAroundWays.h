/*
 * Keeps what the constructor finds for a list of ways and hands it out by the number of the way.
 * The weights lie in flat lists with their starts beside them, while rows, which some ways lack,
 * are reached through numbersOfRows_. What is handed out points into these lists, so it holds only
 * as long as the object does.
 */
#pragma once

#include "Corvane/src/sides/ElementWeights.h"
#include "Corvane/src/sides/OpenSides.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/Geometry/WaysInElements.h"

namespace yol {

class ElementsAround;
class Geometry;
class TripletYOLVector;

class ElementsAroundWays : public WaysInElements {
  public:
    // Element i belongs to way i, which starts at its centre.
    ElementsAroundWays(const Geometry& mesh, const std::vector<int>& elements, const std::vector<Triplet>& ways,
                       const OpenSides& openSides);

  private:
    static Around get(const ElementWeights& all, size_t way) {
        const size_t first = all.firsts[way], count = all.firsts[way + 1] - first;
        return {{all.elements.data() + first, count}, {all.weights.data() + first, count}};
    }
    Around getAround(size_t way) const override { return get(around_, way); }
    const RowThroughElement* getRow(size_t way) const override {
        return numbersOfRows_[way] < 0 ? nullptr : &rows_[size_t(numbersOfRows_[way])];
    }
    const StepsOverSides& getOverSides() const override { return overSides_; }
    bool leadsToWall(size_t way) const override { return leadToWall_[way]; }
    bool leadsToCornerInWall(size_t way) const override { return leadToCornerInWall_[way]; }
    std::pair<Around, Around> getBefore(size_t way) const override {
        return {get(before_, way), get(beforeThat_, way)};
    }
    std::span<const int> getNodes(size_t way) const override {
        return {nodes_.data() + firstNodes_[way], firstNodes_[way + 1] - firstNodes_[way]};
    }

    ElementWeights around_, before_, beforeThat_;
    StepsOverSides overSides_;
    std::vector<RowThroughElement> rows_;
    std::vector<int> numbersOfRows_; // -1: there is none
    // Not bool, whose packed bits several threads couldn't write side by side.
    std::vector<char> leadToWall_, leadToCornerInWall_;
    std::vector<size_t> firstNodes_{0}; // as those of the elements
    std::vector<int> nodes_;
};

} // namespace yol
