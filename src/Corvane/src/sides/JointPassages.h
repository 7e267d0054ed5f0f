#pragma once

#include "Corvane/src/sides/JointSurface.h"
#include "yol/DataInterfaceBase/DIJoints.h"

#include <map>
#include <set>

namespace yol {

class TROVDIImp;

// Rows of a machine may stand turned against each other: where the one ends, the next copy of its flow lies beyond the
// other. Where one covers another angle than the other, its flow is stretched to that, as solvers do: so each side sees
// all of the other one, and as much flows out of the one as into the other.
class JointPassages {
  public:
    using MeshPairs = std::set<std::pair<uint32_t, uint32_t>>;
    JointPassages(const std::vector<const DomainGeometry*>& meshes, const trovdi::DIJoints& joints,
                  const TROVDIImp& results);

    // Also of joints that the results don't list.
    const std::vector<trovdi::DIJoints::Side>& getSides() const { return sides_; }
    // As the results tell of the joint from both sides.
    const MeshPairs& getJoined() const { return joined_; }
    bool areStretched(uint32_t mesh, uint32_t otherMesh) const { return stretches_.contains({mesh, otherMesh}); }

    // What lies beyond a point of the first mesh on that side of the other one. Good for many threads.
    std::optional<JointSurface::PlaceInCopy> findBeyond(const Triplet& point, const Triplet& outwards, uint32_t mesh,
                                                        uint32_t otherMesh, const JointSurface& side) const;
    // From there to the copy of it: see Passage.
    GeomTransformer getMove(uint32_t otherMesh, float moved) const { return passages_[otherMesh].moveBy(moved); }

  private:
    struct Stretch {
        double more;   // that the second mesh covers, in parts of the first
        Triplet start; // seen from both sides
    };

    std::vector<trovdi::DIJoints::Side> sides_;
    MeshPairs joined_;
    std::vector<Passage> passages_;                              // of the meshes; none without joints
    std::map<std::pair<uint32_t, uint32_t>, Stretch> stretches_; // none of those that lie side by side as they are
};

} // namespace yol
