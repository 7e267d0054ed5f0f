#pragma once

#include "io/samples/Model.h"

namespace resultswriter {

// A ring of blades in an annular channel around the z axis, and the flow through it in the frame that turns with the
// blades. The flow follows the blades and obeys continuity and Bernoulli's law, which makes it smooth and plausible.
struct BladeRow {
    std::string name;
    int blades = 12;
    double hub = 1, shroud = 2; // radii
    double begin = -1, end = 0; // along z
    double leadingEdge = -0.75, trailingEdge = -0.25;
    double thickness = 0; // of the blades, as a part of their axial length
    double axialSpeed = 10;
    double inletSwirl = 0, outletSwirl = 0; // circumferential speed times radius, in the stationary frame
    double angularVelocity = 0;             // of the blades

    struct Flow {
        Position velocity{}; // relative to the blades
        double speed = 0;    // without the layers of slow gas on walls
        double deficit = 0;  // part of the speed that these layers take away
    };
    Flow flowAt(const Position& position) const;

    double pitch() const;

    // The mesh of one passage between two blades, or of the whole ring. Regions are named "NAME inlet", "outlet",
    // "hub", "shroud", "blade", and for one passage "periodic 1" and "periodic 2".
    Zone makePassage(int64_t cells) const;
    Zone makeRing(int64_t cells) const;

  private:
    struct Angle {
        double camber;      // of the blade's middle line
        double halfWidth;   // of the blade
        double camberSlope; // along z
        double widthSlope;
    };
    Angle angleAt(double z, double r) const;
    double halfWidthAt(double z, double r) const;
    double slopeAt(double z, double r) const;

    std::array<int, 3> passageCells(int64_t cells) const;
    std::array<int, 3> axialCells(int cells) const; // in front of, along and behind the blade
    Zone makePassage(const std::array<int, 3>& cells) const;
};

} // namespace resultswriter
