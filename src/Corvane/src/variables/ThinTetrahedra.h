#pragma once

#include "Corvane/src/variables/ElementsAround.h"

#include <functional>
#include <optional>

namespace yol {

// Tetrahedra in thin layers. None of their neighbours lies right above or below them, so that at a curved wall the
// slope across the layer shows only when the curve is known.
class ThinTetrahedra {
  public:
    explicit ThinTetrahedra(const Geometry& mesh);

    // From the values in the elements around it, which may be undefined. None for all other elements.
    template <class F>
    std::optional<TripletD> findSlope(const Shape& element, F valueOf) const {
        const std::optional<Layer> layer = around_.empty() ? std::nullopt : findLayer(element);
        return layer ? fit(element, *layer, valueOf) : std::nullopt;
    }

  private:
    struct Layer {
        TripletD across; // of length 1
        double height, length;
    };

    std::optional<Layer> findLayer(const Shape& element) const;
    std::optional<TripletD> fit(const Shape& element, const Layer& layer,
                                const std::function<float(const Shape&)>& valueOf) const;

    const Geometry& mesh_;
    ElementsAround around_; // the nodes of thin ones
};

} // namespace yol
