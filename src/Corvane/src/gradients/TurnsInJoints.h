#pragma once

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/SharedNodes.h"

namespace yol {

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
    // Between which meshes they do, by the gradients behind the joints. Empty: not known.
    SharedNodes::Apart list(const std::vector<const TripletYOLVector*>& gradients) const;

  private:
    struct Column { // the nodes behind one in a joint, which lie deeper and deeper
        std::array<int, 3> nodes{};
        std::array<float, 3> depths{};
        size_t count = 0;
        Triplet inwards; // of length 1
        double area = 0; // of the joint around the first node; 0 where the meshes only touch in an edge
    };
    struct Meeting { // one of some places in the joint, as both sides have it
        std::array<uint32_t, 2> nodes;
        std::array<Column, 2> columns;
    };
    struct Joint {
        std::array<uint32_t, 2> meshes;
        std::vector<Meeting> meetings; // none where they only touch in an edge
    };
    struct Ending;

    // `nodes`: all that the side has in the joint, ascending.
    static void addColumns(Joint& joint, size_t side, const std::vector<int>& nodes, const DomainGeometry& mesh,
                           const std::vector<char>& inJoints, const ElementsAround& around);
    static bool turns(const Joint& joint, const TripletYOLVector& own, const TripletYOLVector& other);

    std::vector<Joint> joints_;
};

} // namespace yol
