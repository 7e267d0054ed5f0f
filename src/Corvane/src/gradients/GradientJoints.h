#pragma once

#include "Corvane/src/gradients/GradientSums.h"
#include "Corvane/src/sides/SharedNodes.h"

namespace yol {

// What the elements of all domains make of a gradient where these touch.
class GradientJoints {
  public:
    // Those at which the domains have the slopes of a variable in common, but for the pairs between which these turn.
    static std::shared_ptr<const SharedNodes> findNodes(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results,
                                                        const std::string& variable,
                                                        const SharedNodes::Apart& turning = {});

    // Sums over values in elements and at vertices don't go together.
    GradientJoints(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results, const std::string& source,
                   bool areSourcesAlike = true, const SharedNodes::Apart& turning = {});
    template <class Sum>
    void addUp(std::vector<Sum> JointSums::*sums) {
        std::vector<std::vector<Sum>*> all;
        for (JointSums& ofMesh : ofMeshes)
            all.push_back(&(ofMesh.*sums));
        if (shared_)
            shared_->addUp(all);
    }
    void writeTo(std::vector<TripletYOLVector>& gradients);

    const std::shared_ptr<const SharedNodes>& getNodes() const { return shared_; } // may be null

    std::vector<JointSums> ofMeshes;

  private:
    std::shared_ptr<const SharedNodes> shared_;
};

} // namespace yol
