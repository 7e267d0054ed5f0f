#pragma once

#include "Corvane/src/sides/SharedNodes.h"

#include <optional>
#include <set>

namespace yol {

class MeetingShapes;
class PeriodicNodes;

// How far the elements around a node lie from the joint on which it stands, where materials differ or faces don't
// match. The value at the joint is nearer to that of a side whose elements lie nearer, whatever their shapes and
// however many they are.
class JointWays {
  public:
    // `alike`: those of the shared nodes between which there is one material. `matching`: and whose faces match.
    // `shapes`: null for none. The last ones are kept while these meshes stay as they are.
    static std::shared_ptr<const JointWays>
    find(const std::vector<const DomainGeometry*>& meshes, const std::shared_ptr<const SharedNodes>& shared,
         const std::shared_ptr<const SharedNodes>& alike, const std::shared_ptr<const SharedNodes>& matching,
         const std::shared_ptr<const PeriodicNodes>& periodic, const std::shared_ptr<const MeetingShapes>& shapes);
    JointWays(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared, const SharedNodes& alike,
              const SharedNodes& matching, const PeriodicNodes& periodic, const MeetingShapes* shapes);

    // What the mean of a mesh's elements at a node is to be weighted with: the inverse of their way, or a part of it
    // where several meshes are on one side. 0 where the joint bends, and where the elements of one material lean so
    // much that they lie farther along it than the others: there no way leads across.
    double findShare(const SharedNodes::Place& place) const;
    // Whether faces of these meshes don't match, with one material on both sides.
    bool areOneMaterial(uint32_t mesh, uint32_t other) const { return ofOneMaterial_.contains({mesh, other}); }
    std::vector<bool> findNodes(size_t mesh, size_t vertexCount) const; // that have a share

  private:
    struct Side {
        double weight = 0, way = 0; // of all elements; their ways by their weights
        TripletD beside;            // the same of their ways along the joint
        double size = 0;            // and of the squares of these
        void operator+=(const Side& o) {
            weight += o.weight;
            way += o.way;
            beside += o.beside;
            size += o.size;
        }
        bool isOpposite(const Side& other) const;
    };

    static std::vector<Side> findSides(const DomainGeometry& mesh, const std::vector<int>& nodes, size_t number,
                                       const MeetingShapes* shapes);
    std::optional<size_t> findPosition(const SharedNodes::Place& place) const;

    std::set<std::pair<uint32_t, uint32_t>> ofOneMaterial_; // meshes, in both orders
    std::vector<std::vector<int>> nodes_;                   // of each mesh, ascending
    std::vector<std::vector<double>> shares_;               // of these
};

} // namespace yol
