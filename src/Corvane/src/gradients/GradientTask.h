#pragma once

#include "Corvane/src/gradients/GradientJoints.h"
#include "Corvane/src/gradients/GradientSource.h"

namespace yol {

class UserMsg;

// The gradients of one variable in domains that get them together, as each of them alone has another one where they
// touch.
struct GradientTask {
    // `given`: gradients that domains have already; null where one is needed.
    using Given = std::vector<const TripletYOLVector*>;
    GradientTask(const std::string& itsVariable, const std::vector<DomainGeometry*>& itsMeshes, Given itsGiven,
                 TROVDIImp& itsResults);

    bool hasAny(bool inElements) const; // values there, or else at the vertices

    // Parts the joints in which slopes turn, as those tell that were made without this. Whether there are any: then the
    // slopes have to be made anew.
    bool partWhereSlopesTurn(const std::vector<TripletYOLVector>& made);

    // Once for each text. It names the variable first, then the domains.
    void warnOf(const std::vector<std::string>& domains, const UserMsg& text) const;

    using Sources = std::vector<std::unique_ptr<GradientSource>>;
    const std::string& variable;
    const std::vector<DomainGeometry*>& meshes;
    TROVDIImp& results;
    const Given given;
    const Sources sources;      // null for domains that have a gradient, or lack the variable
    SharedNodes::Apart turning; // the domains between which they do: each has its own in the joint
    GradientJoints joints;
};

} // namespace yol
