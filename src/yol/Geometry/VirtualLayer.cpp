/*
 * Finds the element of a virtual layer that holds a point, through a box tree that the first
 * search builds from all element sets and later searches reuse until the layer is removed.
 */
#include "ElementSearch.h"
#include "GeometrySearch.h"
#include "yol/Exception/Exceptions.h"

namespace yol {

VirtualLayerBase::VirtualLayerBase() = default;
VirtualLayerBase::~VirtualLayerBase() = default;

void VirtualLayerBase::removeVirtualLayer() {
    // Built from the sets and vertices below, so it must not outlast them.
    tree_.reset();
    elementSets_.clear();
    vertices_.clear();
    thickness_ = UNDEFINED;
}

shapeIndex VirtualLayerBase::findElement(const Triplet& point, std::vector<float>& weights) const {
    if (!hasVirtualLayer())
        return {};
    if (!tree_) {
        std::vector<const ShapeSet*> sets;
        for (const auto& [name, set] : elementSets_)
            sets.push_back(set.get());
        tree_ = std::make_unique<BoxTree>(sets, vertices_);
    }
    const auto found = findElementAt(*tree_, point, vertices_.data(), {}, weights);
    if (!found)
        return {};
    return {found->set, static_cast<int>(found->element), tree_->getShape(*found)};
}

} // namespace yol
