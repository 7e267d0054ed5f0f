#pragma once

#include "Corvane/src/gradients/GradientJoints.h"
#include "Corvane/src/gradients/GradientSource.h"

namespace yol {

class UserMsg;

// The gradients of one variable in domains that get them together, as each of them alone has another one where they
// touch.
struct GradientTask {
    GradientTask(const std::string& itsVariable, const std::vector<DomainGeometry*>& itsMeshes,
                 const std::vector<bool>& isNeeded, TROVDIImp& itsResults);

    bool hasAny(bool inElements) const; // values there, or else at the vertices

    // Once for each text. It names the variable first, then the domains.
    void warnOf(const std::vector<std::string>& domains, const UserMsg& text) const;

    using Sources = std::vector<std::unique_ptr<GradientSource>>;
    const std::string& variable;
    const std::vector<DomainGeometry*>& meshes;
    TROVDIImp& results;
    const Sources sources; // null for domains that have a gradient, or lack the variable
    GradientJoints joints;
};

} // namespace yol
