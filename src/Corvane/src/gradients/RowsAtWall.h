#pragma once

#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/RigidMotion.h"
#include "Corvane/src/sides/Turn.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"

#include <functional>
#include <optional>

namespace yol {

class Eddies;
class ElementsAround;
struct EndOfRow;
struct OnWall;

// Keeps neither variable.
struct FlowInCells {
    FlowInCells(const Variable& velocity, const Variable* viscosity, const Eddies& eddies, const DomainGeometry& mesh)
        : velocities(velocity, mesh), eddies(eddies) {
        if (viscosity)
            viscosities.emplace(*viscosity, mesh);
    }

    ElementValues velocities;
    std::optional<ElementValues> viscosities; // where the results tell them
    const Eddies& eddies;                     // at the timestep that is shown
};

// Cells that lie one behind the other, from places spread over a wall into the flow. How their velocities go on to the
// wall tells whether the flow sticks to it.
class RowsAtWall {
  public:
    // `walls`: the face sets of each. `copies`: how others of the mesh lie around an axis. In a narrow sector a wall
    // that turns looks like one that glides, but all around it doesn't.
    static std::vector<RowsAtWall> find(const DomainGeometry& mesh, const std::vector<std::vector<int>>& walls,
                                        const std::vector<Turn>& copies);

    struct Contact {
        bool sticks = false; // to a wall at rest, as far as the cells can tell
        double speed = 0;    // that the flow still seems to have on the wall
        // Of a wall that moves as one body, as a lid, a belt or a shaft does. Where the flow sticks to one at rest, but
        // the cells don't rule out another: how it would move.
        std::optional<RigidMotion> motion{};
        // In that, as in Proof; none where it is slight beside what the flow changes by up to the wall.
        double doubt = 0;
        // It drags the flow along, but the cells are too thick to tell how fast.
        bool isVague = false;
    };
    struct Flow {
        TripletD velocity;    // not a number where there is none
        double viscosity = 1; // or any multiple of it
        double byDensity = 0; // the viscosity; not a number where the results don't tell it
        bool isUnderEddies = false;
    };
    using FlowReader = std::function<Flow(const Shape& cell, const TripletD& place, double depth)>;
    static FlowReader readFrom(const FlowInCells& flow, const RigidMotion& frame); // as that sees them
    Contact findContact(const FlowReader& flowIn) const { return findContact({{this, flowIn}}); }
    struct Part { // of a wall, in one of the meshes that it runs through
        const RowsAtWall* rows;
        FlowReader flowIn;
    };
    static Contact findContact(const std::vector<Part>& parts);
    // How all of a wall that lies within `reach` of a place seems to move beside a flow that may pulse. None where a
    // part of it seems to rest or to move in another way, where no friction holds the flow back, and where that bends
    // as evenly beside a fast wall as only a steady one does.
    static std::optional<RigidMotion> findTravel(const std::vector<Part>& parts, const TripletD& place, double reach);
    // Whether all of it seems to move, but so little as between cells that lean: solvers differ in what they take for
    // the velocity straight above the wall there.
    static bool onlySlips(const std::vector<Part>& parts, const TripletD& place, double reach);
    RigidMotion findOneMotion(const FlowReader& flowIn) const; // as that of one body
    bool isSideOfLayer() const; // behind nearly all faces lies a single cell, as in a flow in two dimensions
    // Whether the wall may have changed at once from one steady motion to another, of which the cells have felt little
    // yet. Both as seen at some of the timesteps before and after.
    struct Change {
        std::vector<RigidMotion> before, after;
    };
    // Whether it moves now as it does then: the cells have felt all of that.
    bool isSteady(const Change& change, const RigidMotion& now) const;
    bool mayHaveSeen(const Change& change, const FlowReader& flowIn) const;

    // How well the cells tell that the wall moves as one body, in sums of squares. Those of several timesteps add up.
    struct Proof {
        double moved = 0, errors = 0, scatter = 0;
        double beside = 0, beyond = 0; // in the first cells, and in the last ones
        double errorsOfEach = 0;       // of the cells, where they needn't agree

        Proof& operator+=(const Proof& other);
        bool isCertain(double inErrors) const;
        bool drags() const; // the flow along
    };
    // Thick cells hide how a flow that changes comes to rest on a wall. At single moments they look certain that this
    // moves, but as the flow changes, they don't stay so.
    struct ProofOverTime {
        Proof whole, across; // the latter: beside a stronger flow
        int timesteps = 0;
        double findNeeded() const; // to be certain, in errors
        bool isCertain() const;
        bool isStrong() const;           // the same, that it moves about as fast as the flow beside it
        bool mayRest() const;            // the flow on the wall
        bool isMuch(double doubt) const; // see Contact
        bool isDriving() const { return isCertain() && whole.moved > whole.beside; } // the flow follows the wall
    };
    void add(const FlowReader& flowIn, ProofOverTime& proof) const; // of one more timestep

    static constexpr size_t longest = 6; // cells in a row

  private:
    struct Cell {
        uint32_t number;
        double depth;
        TripletD place;
        TripletD aside; // of the row: between tetrahedra that leans one way or the other
    };
    struct Row {
        TripletD end, inwards; // the middle of the wall's face, and the way from there, of length 1
        double area = 0;       // of the face
        bool isInEdge = false; // between two walls
        std::vector<Cell> cells{};
        double findLean() const { return cells.front().aside.length() / cells.front().depth; }
    };
    struct FlowInRow;
    RowsAtWall(const DomainGeometry& mesh, const std::vector<Turn>& copies) : elements_(mesh), copies_(copies) {}
    TripletD findSpinBeside(const FlowReader& flowIn) const;
    FlowInRow read(const Row& row, const FlowReader& flowIn, const TripletD& spin) const;
    std::vector<OnWall> findEnds(const FlowReader& flowIn) const;
    static std::vector<OnWall> findEnds(const std::vector<Part>& parts);
    Row findRow(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices,
                const ElementsAround& around) const;
    static EndOfRow findNextInwards(const EndOfRow& last, const TripletD& inwards, const TripletYOLVector& vertices,
                                    const ElementsAround& around, const TripletD& start, TripletD& way);

    NumberedElements elements_;
    std::vector<Turn> copies_;
    std::vector<Row> rows_;
};

} // namespace yol
