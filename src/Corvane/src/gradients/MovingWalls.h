#pragma once

#include "Corvane/src/gradients/Eddies.h"
#include "Corvane/src/gradients/RowsAtWall.h"
#include "Corvane/src/gradients/WallsAroundFlow.h"

#include <map>

namespace yol {

// The walls of a mesh, and how they move. The results tell it where the domain turns or the mesh moves, and else the
// flow beside them does.
class MovingWalls {
  public:
    using FaceSets = std::vector<int>;
    struct Whole { // a wall that may run through several meshes at rest
        std::vector<RowsAtWall::Part> parts;
        std::optional<RowsAtWall::Contact> contact; // once it has been asked for
    };
    struct Wholes {
        std::map<std::string, Whole> ofBoundaries;
        WallsAroundFlow around;
    };

    // Ask for motions once those of all meshes are there: they tell them together.
    // `viscosity`: in the cells, of the same flow; null where the results don't tell it. `copies`: see RowsAtWall.
    MovingWalls(const DomainGeometry& mesh, const VectorVariable& velocity, const Variable* viscosity,
                const std::vector<Turn>& copies, TROVDIImp& results, Wholes& wholes);
    MovingWalls(const MovingWalls&) = delete;
    MovingWalls& operator=(const MovingWalls&) = delete;

    const std::vector<FaceSets>& getFaceSets() const { return walls_; } // of each wall
    // How a wall moves, by its number, as the velocity is seen. Nothing when the flow doesn't stick to it.
    std::optional<RigidMotion> findMotion(size_t wall);
    // Of those asked for, the boundaries that move in a run, or seem to, and whose cells don't tell how.
    const std::vector<std::string>& getDoubtful() const { return doubtful_; }

  private:
    // By wall and frame.
    using Proofs = std::vector<std::vector<RowsAtWall::ProofOverTime>>;

    void findWalls(); // and openings
    void addToWholes();
    // In each frame, as the cells beside all of the wall tell it, and the other timesteps where they contradict.
    std::vector<RowsAtWall::Contact> findContacts(size_t wall, const std::vector<RigidMotion>& frames) const;
    const RowsAtWall::Contact* lookAtWhole(size_t wall) const; // null for one in this mesh alone
    bool restsAroundFlow(size_t wall) const;                   // whatever the cells beside it seem to tell
    std::optional<RigidMotion> readGiven(size_t wall) const;   // where the solver was told that it glides
    bool swings(size_t wall, const RowsAtWall::Contact& atRest) const;
    // Where it has set off or stopped at once. `doubt`: see Contact.
    std::optional<RigidMotion> findMotionSince(size_t wall, double doubt);
    struct Timestep {
        std::unique_ptr<Variable> velocity, viscosity;
        FlowInCells inCells;
    };
    std::optional<Timestep> readTimestep(const std::string& velocity, int timestep) const; // none where it lacks
    // As the whole run tells, or else the only timestep.
    RowsAtWall::ProofOverTime findProof(size_t wall, size_t frame) const;
    Proofs findProofs(const std::vector<int>& timesteps) const; // none from a single one

    const DomainGeometry& mesh_;
    const std::string name_, viscosity_; // names of the variables
    TROVDIImp& results_;
    Wholes& wholes_;
    const Eddies eddies_;
    const FlowInCells inCells_;
    std::vector<std::string> boundaries_; // that the walls are
    std::vector<FaceSets> walls_;
    WallsAroundFlow::Boundaries openings_;
    const std::vector<RowsAtWall>* rows_ = nullptr;
    std::vector<RigidMotion> frames_{RigidMotion()}; // at rest, and that of the domain where it has one
    std::vector<std::string> doubtful_;
};

} // namespace yol
