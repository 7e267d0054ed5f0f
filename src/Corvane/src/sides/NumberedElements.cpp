/*
 * Gives the elements of a mesh one running number through all its sets, and finds an element again
 * by that number.
 */
#include "Corvane/src/sides/NumberedElements.h"

#include <algorithm>

namespace yol {

NumberedElements::NumberedElements(const Geometry& mesh) : sets_(mesh.getElementSets()) {
    uint32_t count = 0;
    for (const ShapeSet* set : sets_) {
        firsts_.push_back(count);
        count += static_cast<uint32_t>(set->size());
    }
}

uint32_t NumberedElements::numberOf(const Shape& element) const {
    auto set = size_t(element.getSet()->getSetNumber()); // that is its place, unless some numbers are missing
    if (set >= sets_.size() || sets_[set] != element.getSet())
        set = size_t(std::ranges::find(sets_, element.getSet()) - sets_.begin());
    return firsts_[set] + static_cast<uint32_t>(element.getIndex());
}

Shape NumberedElements::operator[](uint32_t number) const {
    // With sets of 5 and 3 elements the firsts are 0 and 5, so number 6 is element 1 of set 1. The
    // upper bound also passes over an empty set, which has the same first number as the next one.
    const auto set = size_t(std::ranges::upper_bound(firsts_, number) - firsts_.begin()) - 1;
    return (*sets_[set])[number - firsts_[set]];
}

} // namespace yol
