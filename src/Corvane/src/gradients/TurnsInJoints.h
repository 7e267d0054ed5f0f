#pragma once

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/KeptCentres.h"
#include "Corvane/src/sides/SharedNodes.h"

namespace yol {

struct GradientSource;

// Where a filter, a catalyst or a heater begins, the slopes of a flow turn at once, though nothing leaps there: in the
// joint each side has its own. In waves and vortices they turn there as they do before and behind it.
class TurnsInJoints {
  public:
    // Kept while these nodes are in use.
    static std::shared_ptr<const TurnsInJoints> find(const std::vector<DomainGeometry*>& meshes,
                                                     const std::shared_ptr<const SharedNodes>& shared,
                                                     const TROVDIImp& results);

    TurnsInJoints(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                  const TROVDIImp& results);
    // Between which meshes those of a variable do. Some sources may be null.
    SharedNodes::Apart list(const std::vector<const GradientSource*>& sources) const;

  private:
    struct Column { // the nodes behind one in a joint, which lie deeper and deeper
        std::array<int, 3> nodes{};
        std::array<float, 3> depths{};
        size_t count = 0;
        Triplet inwards; // of length 1
    };
    struct Meeting { // a place in the joint, as both sides have it
        std::array<uint32_t, 2> nodes;
        std::array<Column, 2> columns;
        double area = 0;
    };
    struct Joint {
        std::array<uint32_t, 2> meshes;
        std::vector<Meeting> meetings; // none where they only touch in an edge
    };
    struct Surroundings { // of the nodes of the columns
        ElementsAround around;
        KeptCentres centres;
    };
    class Field;
    struct Slopes;

    void addColumns(Joint& joint, size_t side, const DomainGeometry& mesh) const;
    static bool turns(const Joint& joint, const Field& ownField, const Field& otherField);

    std::vector<Surroundings> near_; // of the meshes
    std::vector<Joint> joints_;
};

} // namespace yol
