#pragma once

#include "Corvane/src/sides/PartOfSurface.h"

#include <map>
#include <set>

namespace yol {

// Where the mesh moves: how far its faces go from one timestep to the next, and the fluid beside them. So a piston is
// known from an opening that travels.
class MovingFaces {
  public:
    using Place = PartOfSurface::Place;
    MovingFaces(const std::vector<PartOfSurface>& parts, TROVDIImp& results) : parts_(parts), results_(results) {}

    // The faces of a part as they lie at a timestep. `velocity`: of its mesh then, if somebody has read it.
    const std::vector<PlacedFace>& placeFaces(size_t part, int timestep, const MeshField* velocity = nullptr);

    // From these timesteps to the next ones, and from those before. Whether faces go as far as the fluid beside them:
    // they are a piston, a flap or a blade. An opening that travels, such as a nozzle, lets the fluid overtake it.
    bool goWithFluid(const std::vector<Place>& faces, const std::set<int>& timesteps);
    // Whether they go a considerable way across themselves.
    bool travel(const std::vector<Place>& faces, const std::set<int>& timesteps);

  private:
    struct Instant {                      // of a part whose mesh moves
        std::vector<PlacedFace> faces;    // none without a velocity
        std::vector<TripletD> velocities; // on these, as somebody at rest sees them
    };
    struct Interval {
        int from, to;
        double seconds;
    };
    struct Speeds { // squares of those across the faces, and in all directions
        double ofFaces = 0, apart = 0, whole = 0;
    };

    bool moves(size_t part) const;
    const Instant& find(size_t part, int timestep, const MeshField* velocity = nullptr);
    Speeds findSpeeds(std::vector<Place> faces, const std::set<int>& timesteps);
    std::vector<Interval> findIntervals(const std::set<int>& timesteps) const;

    const std::vector<PartOfSurface>& parts_;
    TROVDIImp& results_;
    std::map<std::pair<size_t, int>, Instant> instants_; // by part and timestep
};

} // namespace yol
