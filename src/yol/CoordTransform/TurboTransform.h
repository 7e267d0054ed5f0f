#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <memory>
#include <vector>

namespace yol {

class MeridionalMesh;

// The coordinates of one component of a turbomachine. It lays a mesh over the component's meridional section, which
// hub, shroud, inlet and outlet bound, and converts between cylindrical coordinates (axial, radial, theta) and places
// within the section: how far along the flow and how far from the hub.
//
//     TurboTransform turbo;
//     if (turbo.initializeFromART(hub, shroud, inlet, outlet, -1, -1, -1, -1) == 0 &&
//         turbo.createBackgroundMesh(TurboTransform::BMmethod::QuasiOrthogonal, 200) == 0)
//         span = turbo.convertARTtoSpace(TurboTransform::Space::SpanNormalized, {0.1, 0.25, 0});
//
// Points outside the section take the values of the nearest place on its border, so every point has some.
class TurboTransform {
  public:
    // Along the flow from the inlet, and from the hub to the shroud. M is the length along a line of constant span,
    // M prime the same with each piece divided by its radius; normalised ones run from 0 to 1.
    enum class Space {
        MPrimeLocal = 0,
        Span = 1,
        MLengthLocal = 2,
        MPrimeNormalized = 3,
        SpanNormalized = 4,
        MLengthNormalized = 5,
        StreamwiseLocation = 6 // the same along each spanwise line of the mesh
    };
    enum class BMmethod { Linear = 0, QuasiOrthogonal = 1 };

    TurboTransform();
    virtual ~TurboTransform();
    TurboTransform(const TurboTransform&) = delete;
    TurboTransform& operator=(const TurboTransform&) = delete;

    // Takes the outlines as cylindrical points. With link indices of -1 they share their end points: hub and shroud run
    // from inlet to outlet, inlet and outlet from hub to shroud. Else they may overshoot each other and run in any
    // direction, and a hub that ends on the axis goes on along it; the indices are the points of hub and inlet that are
    // nearest to each other, of the shroud nearest to the inlet, and of the outlet nearest to the hub. 0 is success,
    // anything else means unusable outlines.
    int initializeFromART(const TripletYOLVector& hub, const TripletYOLVector& shroud, const TripletYOLVector& inlet,
                          const TripletYOLVector& outlet, int hubIndex, int shroudIndex, int inletIndex,
                          int outletIndex);
    // Density is the number of cells along the flow. 0 is success.
    int createBackgroundMesh(BMmethod method, int density);

    double convertARTtoSpace(Space space, const TripletD& art) const;
    // One list of values for each space; undefined points have undefined values. With them the unit directions along
    // the flow and from hub to shroud, as (axial part, radial part, 0).
    void convertARTtoSpace(const TripletYOLVector& art, const std::vector<Space>& spaces,
                           std::vector<std::vector<float>>& values, TripletYOLVector& streamwise,
                           TripletYOLVector& span) const;

    // From (value along the flow, theta, normalised span) to (axial, radial, theta).
    void convertSpaceTNsToART(Space space, const TripletD& sThetaSpan, TripletD& art) const;

    // For those who convert millions of points. Throws internal::error before createBackgroundMesh.
    const MeridionalMesh& mesh() const;

  private:
    struct Section;
    std::unique_ptr<Section> section_;
    std::unique_ptr<MeridionalMesh> mesh_;
};

} // namespace yol
