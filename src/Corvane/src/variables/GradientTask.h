#pragma once

#include "Corvane/src/variables/GradientJoints.h"
#include "Corvane/src/variables/GradientSource.h"

namespace yol {

class UserMsg;

// The gradients of one variable in domains that get them together, as each of them alone has another one where they
// touch.
struct GradientTask {
    GradientTask(const std::string& itsVariable, const std::vector<DomainGeometry*>& itsMeshes,
                 const std::vector<bool>& isNeeded, TROVDIImp& itsResults);

    bool hasAny(bool inElements) const; // values there, or else at the vertices

    struct PlaceOfElement {
        size_t domain;
        uint32_t number;            // among all of the domain
        const Turn* turn = nullptr; // of a copy
    };
    // In a mesh that is made of parts of the domains; findPlace(number) tells where one of its elements comes from.
    template <class FindPlace>
    SideSlopes::VelocityReader readVelocities(FindPlace findPlace) const;

    // Once for each text. It names the variable first, then the domains.
    void warnOf(const std::vector<std::string>& domains, const UserMsg& text) const;

    using Sources = std::vector<std::unique_ptr<GradientSource>>;
    const std::string& variable;
    const std::vector<DomainGeometry*>& meshes;
    TROVDIImp& results;
    const Sources sources; // null for domains that have a gradient, or lack the variable
    GradientJoints joints;
};

template <class FindPlace>
SideSlopes::VelocityReader GradientTask::readVelocities(FindPlace findPlace) const {
    std::vector<SideSlopes::VelocityReader> ofDomains;
    for (const auto& source : sources)
        ofDomains.push_back(source ? source->readVelocity() : SideSlopes::VelocityReader());
    if (std::ranges::none_of(ofDomains, [](const auto& read) { return bool(read); }))
        return {};
    return [ofDomains = std::move(ofDomains), findPlace](uint32_t i) {
        const auto& [domain, number, turn] = findPlace(i);
        const Triplet velocity = ofDomains[domain] ? ofDomains[domain](number) : Triplet::undefined();
        return turn ? turn->value(velocity) : velocity;
    };
}

} // namespace yol
