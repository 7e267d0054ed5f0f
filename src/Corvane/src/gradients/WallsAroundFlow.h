#pragma once

#include "Corvane/src/sides/RigidMotion.h"
#include "Corvane/src/store/DomainGeometry.h"

#include <map>
#include <set>
#include <string>

namespace yol {

// The walls that surround a flow on its way through the results, as those of a pipe or a vessel do, in all meshes. A
// lid, a belt, a shaft or the ground doesn't.
class WallsAroundFlow {
  public:
    using Boundaries = std::map<std::string, std::vector<int>>; // the face sets that a mesh has of each
    void add(const DomainGeometry& mesh, const Boundaries& openings, const Boundaries& walls);

    struct Passage {
        std::set<std::string> walls; // around it
        TripletD middle;
        double radius; // up to the walls

        bool isAlong(const RigidMotion& motion) const; // more than that turns around it
    };
    // Where that wall surrounds the flow: at openings, with others or alone, or else between them.
    std::vector<Passage> findAlong(const std::string& wall) const;

  private:
    struct Faces {
        double size = 0;                   // the sum of their areas
        TripletD outwards, middles;        // the same with their directions, and with their places
        double offsets = 0, distances = 0; // with how far they lie outwards, and the squares of how far away

        void add(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices);
        void operator+=(const Faces& other);
        TripletD findMiddle() const { return middles * (1 / size); }
        bool surround(const TripletD& place) const;
        double findDistance(const TripletD& place) const;
    };
    struct Rim {
        std::set<std::string> walls;
        Faces opening, along; // the latter: of the walls beside it

        bool isSurrounded() const { return along.surround(opening.findMiddle()); }
    };
    std::map<std::string, Rim> rims_;    // by opening
    std::map<std::string, Faces> walls_; // all of each
};

} // namespace yol
