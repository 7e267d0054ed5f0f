#include "Corvane/src/gradients/GradientJoints.h"

#include "Corvane/src/store/isCgns.h"

namespace yol {

bool GradientJoints::mayTouch(const TROVDIImp& results) {
    return isCgns(results);
}

GradientJoints::GradientJoints(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results,
                               const std::string& source, bool areSourcesAlike)
    : ofMeshes(meshes.size()) {
    if (mayTouch(results) && areSourcesAlike)
        shared_ = SharedNodes::find({meshes.begin(), meshes.end()}, results, source, SharedNodes::Common::slopes);
    for (size_t i = 0; shared_ && i < meshes.size(); ++i)
        ofMeshes[i].nodes = shared_->getVertices(i);
}

void GradientJoints::writeTo(std::vector<TripletYOLVector>& gradients) {
    addUp(&JointSums::sums);
    addUp(&JointSums::surfaces);
    for (size_t i = 0; i < ofMeshes.size(); ++i)
        for (size_t k = 0; k < ofMeshes[i].sums.size(); ++k)
            if (Triplet& gradient = gradients[i][size_t(ofMeshes[i].nodes[k])]; !gradient.isUndefined())
                gradient = ofMeshes[i].findSlope(k);
}

} // namespace yol
