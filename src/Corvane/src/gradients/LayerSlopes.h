#pragma once

#include "Corvane/src/gradients/QuadraticFit.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/KeptCentres.h"

#include <functional>
#include <optional>

namespace yol {

// Slopes in thin layers that tetrahedra, pyramids, or prisms on their sides cut aslant. The nodes there have the
// elements around them spread along the layer in different ways. At a curved wall that looks like depth, so that the
// slope across the layer shows only when it is known how the field bends along it.
class LayerSlopes {
  public:
    explicit LayerSlopes(const Geometry& mesh);

    bool empty() const { return around_.empty(); }
    // How much these slopes count at a node: from 1 down to 0, as thicker layers need them less and less. All elements
    // around it share that, since what is off in each of them evens out only in their mean.
    double shareAt(int node) const { return shares_[size_t(node)]; }
    // Around the centre of an element, from the values in those around it, which may be undefined. None where these
    // slopes don't count.
    template <class F>
    std::optional<Quadratic> find(const Shape& element, F valueOf) const {
        return !empty() && counts(element) ? fit(element, valueOf) : std::nullopt;
    }

  private:
    bool counts(const Shape& element) const;
    std::optional<Quadratic> fit(const Shape& element, const std::function<float(const Shape&)>& valueOf) const;

    const Geometry& mesh_;
    std::vector<float> shares_; // by node
    ElementsAround around_;
    KeptCentres centres_;
};

} // namespace yol
