#pragma once

#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2MTS.h"
#include "yol/DataHandling/FloatYOLVector.h"

namespace yol {

enum class CoordVariable {
    MPrimeLocal,
    MPrimeNormalized,
    MLengthLocal,
    MLengthNormalized,
    StreamwiseLocation,
    Span,
    SpanNormalized,
    Axial,
    Radial,
    Theta,
    BAStreamwiseLocation,
    BAStreamwiseLocationLinear,
    MPrime, // from the inlet of the machine
    MLength
};
enum class UnitVecVariable { StreamwiseDirection, SpanDirection, AxialDirection, RadialDirection, ThetaDirection };

// The places of many points.
struct TurboPlaces {
    FloatYOLVectorConcrete streamwise, span;

    TurboPlace operator[](size_t i) const { return {streamwise[i], span[i]}; }
    void push_back(const TurboPlace& place) {
        streamwise.push_back(place.streamwise);
        span.push_back(place.span);
    }
};

// Converts points of one domain, as it stands at the current timestep, to cylindrical and turbo coordinates and back.
// Many threads may use it; it is good until the turbo set-up of its case changes. What has no answer is undefined.
//
//     const std::optional<DomainCoordinates> coordinates = CTransformDB::instance()->getCoordinates(domain);
//     const float span = coordinates->find(point).span;
//     const Triplet onHub = coordinates->toCartesian({0.5, 0}, theta);
struct DomainCoordinates {
    CTransformImp_XYZ2ART cylindrical;
    std::vector<const CTransformImp_XYZ2MTS*> components; // those that are initialised, in the order of the flow

    // A point outside of all components takes the nearest place on their borders.
    TurboPlace find(const Triplet& point) const;
    // Of its vertices. Those of a mesh belong to the component of their elements.
    TurboPlaces find(const Geometry& geometry) const;

    const CTransformImp_XYZ2MTS* getComponent(float streamwise) const; // null when it lies in none of this domain
    const CTransformImp_XYZ2MTS* getOwner(float streamwise) const; // also null at an outlet that another one follows
    bool isNear(const MeridionalPoint& from, const MeridionalPoint& to) const; // does their box reach a component's?

    Triplet toCartesian(const TurboPlace& place, double theta) const;
    float getValue(CoordVariable variable, const TurboPlace& place) const; // neither cylindrical nor blade-aligned ones
    Triplet getDirection(UnitVecVariable direction, const Triplet& point, const TurboPlace& place) const;
};

} // namespace yol
