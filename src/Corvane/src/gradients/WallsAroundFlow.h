#pragma once

#include "Corvane/src/sides/RigidMotion.h"
#include "Corvane/src/store/DomainGeometry.h"

#include <map>
#include <set>
#include <string>

namespace yol {

// The walls that surround the flow where it enters or leaves the results, as those of a pipe or a vessel do, in all
// meshes. A lid, a belt, a shaft or the ground doesn't.
class WallsAroundFlow {
  public:
    using Boundaries = std::map<std::string, std::vector<int>>; // the face sets that a mesh has of each
    void add(const DomainGeometry& mesh, const Boundaries& openings, const Boundaries& walls);

    struct Opening {
        std::set<std::string> walls; // at its rim
        TripletD middle, way;        // the latter: through it, of length 1
        double radius;               // up to the walls

        bool isPassedBy(const RigidMotion& motion) const; // more than that leads or turns aside
    };
    std::vector<Opening> findAt(const std::string& wall) const; // those that it surrounds, with others or alone

  private:
    struct Faces {
        double size = 0;                   // the sum of their areas
        TripletD outwards, middles;        // the same with their directions, and with their places
        double offsets = 0, distances = 0; // with how far they lie outwards, and the squares of how far away

        void add(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices);
        TripletD findMiddle() const { return middles * (1 / size); }
    };
    struct Rim {
        std::set<std::string> walls;
        Faces opening, along; // the latter: of the walls beside it

        bool isSurrounded() const;
        double findRadius() const;
    };
    std::map<std::string, Rim> rims_; // by opening
};

} // namespace yol
