#pragma once

#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/UnlikeFlows.h"
#include "Corvane/src/sides/WallFilms.h"
#include "Corvane/src/store/ElementValues.h"

namespace yol {

// Where a solid touches another one or a fluid, as much heat comes from one as goes into the other. So their
// temperature there is nearer to that in the better conductor.
class Conductivities {
  public:
    // None for other variables than temperatures, and unless different materials touch.
    Conductivities(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results, const std::string& variable,
                   const WallFilms& films);

    // Those at which the domains have the variable in common. A fluid and a solid have it if conductivities are known
    // at all of them.
    const std::shared_ptr<const SharedNodes>& getNodes() const { return nodes_; }

    // At all of them that aren't among those within one material.
    bool areKnownBeside(const SharedNodes& alike) const;

    // What the means at these places are to be weighted with: all alike where the results don't tell one of them.
    bool areKnown(std::span<const SharedVertices::Place> places) const;
    double operator[](const SharedVertices::Place& place) const {
        return relative_.empty() ? atNodes_[place.mesh][place.vertex] : relative_[place.mesh];
    }
    // Of the other to the one; 1 also where a flow carries the heat from one to the other.
    double findRatio(const SharedVertices::Place& one, const SharedVertices::Place& other) const {
        const std::array places{one, other};
        const bool isPassed = std::ranges::binary_search(passed_, std::pair(one.mesh, other.mesh));
        return !isPassed && areKnown(places) ? (*this)[other] / (*this)[one] : 1;
    }

  private:
    class AtNodes { // of a mesh
      public:
        AtNodes(const DomainGeometry& mesh, uint32_t number, const SharedNodes& joints);
        double operator[](uint32_t node) const { // 0 where it isn't known
            return !acrossJoints_.empty() ? double(acrossJoints_[node]) : alike_.has(node) ? alike_[node].x() : 0;
        }

      private:
        SetValues alike_; // in all directions
        std::vector<float> acrossJoints_;
    };

    bool isAnyKnown() const { return !atNodes_.empty() || !relative_.empty(); }
    bool areKnown(const SharedNodes& nodes) const;

    std::shared_ptr<const SharedNodes> nodes_;
    std::vector<AtNodes> atNodes_; // of the meshes; none where the results tell no conductivity
    std::vector<double> relative_; // of solids to each other, where their temperatures tell it in place of these
    UnlikeFlows::Pairs passed_;
};

} // namespace yol
