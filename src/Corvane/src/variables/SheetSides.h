#pragma once

#include "yol/DataHandling/Triplet.h"

#include <map>
#include <vector>

namespace yol {

class Geometry;
class Shape;
class ShapeSet;

// A wall that a structural model may lie on. Metal lies behind the walls of fluids, and has skins without any.
struct ModelWall {
    const Geometry* faces;
    bool isMetal;

    // Out of what flows along it, or would.
    Triplet getDirection(const Triplet& normal) const { return isMetal ? normal * -1 : normal; }
};

// On which side of thin sheets the elements of a structural model lie, whichever way they look. Faces are flat, and
// those on both sides of a round sheet may pass through each other and through the model: what counts are the round
// walls for which they stand.
class SheetSides {
  public:
    // `usualDistance`: of the model from its walls.
    SheetSides(const Geometry& model, const std::vector<ModelWall>& walls, double usualDistance);

    enum Side : signed char {
        flowBehind = -1, // on a side, and the normal of the element leads into the sheet
        none,            // neither a sheet nor a skin of metal
        flowAhead,       // on a side, and the normal leads into the flow there
        between          // in the middle of a sheet: the normal leads to the one that is meant
    };
    struct Found {
        Side side = none;
        double size = 0; // of the element
    };
    Found find(const Triplet& place) const; // for the nearest element

    // Whether metal without a fluid against it has its skin there, nearer than `reach`. `outwards`: away from the
    // metal.
    bool isOnMetal(const Triplet& place, const Triplet& outwards, double reach) const {
        const Wall nearest = findWall(place, outwards, DBL_MAX);
        return nearest.isMetal && nearest.distance < reach;
    }

  private:
    struct Distance {
        double value = 0, doubt = 0;
    };
    struct Wall {
        const Geometry* faces = nullptr;
        bool isMetal = false;
        Triplet place;
        double distance = 0, size = 0; // size: of the face there

        Distance findDistance(const Triplet& node, const Triplet& normal) const;
    };
    // The nearest one that the direction leaves for what flows there. Metal only where no fluid is against it.
    Wall findWall(const Triplet& point, const Triplet& direction, double reach) const;
    // How far the nodes of an element lie from it, as a mean.
    Distance measure(const Shape& element, const Triplet& direction, double reach) const;
    Side judge(const Shape& element) const;

    const Geometry& model_;
    const std::vector<ModelWall> walls_;
    const double usualDistance_;
    std::map<const ShapeSet*, std::vector<Side>> sides_; // no list where all are `none`
};

} // namespace yol
