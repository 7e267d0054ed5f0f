#pragma once

#include "Corvane/src/sides/ElementRows.h"
#include "yol/Geometry/StepsOverSides.h"

#include <unordered_map>

namespace yol {

// How the elements around one tell of a field on a way from its middle: by the linear field that comes nearest to what
// they have. It need not be the element's own value in the middle: so what bends along a side of the mesh doesn't count
// as a slope across it.
class NeighbourWeights {
  public:
    // A way between the two ends of a turned prism stays in its layer. Then those of this one alone may tell.
    enum class TurnedPrisms { tellAround, tellInLayers };
    // Both must live on.
    NeighbourWeights(const TripletYOLVector& vertices, const ElementsAround& around,
                     TurnedPrisms prisms = TurnedPrisms::tellAround)
        : vertices_(vertices), around_(around), prisms_(prisms) {}

    // Gives the weights of getElements(), which add up to 0; none where these tell nothing.
    std::vector<float> find(uint32_t element, const Triplet& way);
    // The same for one that has a side ahead. Also tells how it differs from those beyond its sides if it stands in no
    // row that ends there.
    std::vector<float> find(const EndOfRow& ahead, const Triplet& way, StepsOverSides& steps);
    // Whether the mesh is one element deep behind a side. Then these tell nothing of what changes through it.
    bool isSingleLayer(uint32_t element, int side);
    // Where the way leads out of the mesh through a side: by those alone that lie some rows behind it.
    std::vector<float> findBehind(uint32_t element, const Triplet& way, int side, int rows);
    std::span<const uint32_t> getElements() const { return elements_; } // of the last question

  private:
    std::optional<TurnedPrism> findLayer(uint32_t element) const; // none where all around tell
    void collectAround(uint32_t element);
    void collectBehind(const std::vector<int>& nodes, uint32_t element);
    std::optional<TurnedPrism> placeAll(uint32_t element); // gives its layer
    std::vector<float> weigh(uint32_t element, const Triplet& way);
    std::vector<Triplet> weighSlopes(uint32_t element);
    std::vector<StepsOverSides::Side> findSides(uint32_t element) const;
    TripletD wayTo(uint32_t element, const TripletD& from); // as wayToCentre() has it

    const TripletYOLVector& vertices_;
    const ElementsAround& around_;
    const TurnedPrisms prisms_;
    std::vector<uint32_t> elements_;
    std::vector<TripletD> corners_, middles_;
    std::unordered_map<uint32_t, CentreOfElement> centres_; // each counts for all questions around it
};

} // namespace yol
