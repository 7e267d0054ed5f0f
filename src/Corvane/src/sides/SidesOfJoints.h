#pragma once

#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/SlopesBesideNodes.h"

#include <map>
#include <optional>
#include <tuple>

namespace yol {

class TROVDIImp;

// What the elements on both sides of the joints between domains have there: whether a variable jumps from one to the
// other, or changes no faster than within them. Reads the results, as the values at nodes depend on the answer.
class SidesOfJoints {
  public:
    struct Sample { // of a part of a face
        TripletD area, own, other;
        // Of a scalar, or of what passes the part, on the ways from the middles of the elements to the joint.
        double ownRise = 0, otherRise = 0;
        double change = 0; // of everything there, also aside from where the middles lie
    };

    SidesOfJoints(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results); // both outlive it

    std::vector<std::pair<uint32_t, uint32_t>> listTouching() const; // meshes, the first one the larger number
    // A vector does where what passes the joint changes by one factor all over it, as does the velocity between the
    // grains of a packed bed.
    bool jumps(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // Whether two solids touch in a small part of the faces that each of them has in common with others, as zones do
    // that a solver has cut out of one body: there they tell next to nothing of what lies between them.
    bool touchHardly(uint32_t mesh, uint32_t otherMesh);
    // Whether it does anywhere in the joint, up here and down there, so that the whole may be the same on both sides:
    // behind a mixing plane the flow has lost its wakes. Also where single layers of elements can't tell it.
    bool leaps(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    bool areTornApart(uint32_t mesh, uint32_t otherMesh) const;
    // How a scalar rises towards a part of the joint from both sides. Elements in rows tell it, three on each side.
    struct Slopes {
        double area, own, other;
        double bends;        // squares of what these change by from the next elements
        double jump, change; // between where both sides lead; on the ways from the middles of the elements
    };
    std::vector<Slopes> findSlopes(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // How much a scalar that spreads through two solids goes on with another slope, as the temperature does where
    // materials meet: beside both slopes, and 0 where that is what the elements can't resolve. Nothing where fewer than
    // three layers of elements lie on each side.
    std::optional<double> findTurn(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // The same in fluids, without a jump where nothing flows through, as a substance that diffuses into another medium.
    // Beside a third one the elements may be too thick to tell that.
    bool turnsAtRest(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // Whether a scalar that spreads through two solids of one material jumps between them, as over a gap, grease or
    // another resistance that no mesh shows. Three layers of elements on one side tell it.
    bool isHeldUp(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // Whether one side has nothing but zeros, though nothing flows through and the other's values aren't near them.
    // What spreads there would get into the elements at the joint.
    bool ends(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // Whether a scalar that jumps does so within one flow: its sides mix along the joint, or streams have just met that
    // differ by their temperature. In unlike flows it stays the same up to the joint, however the temperature changes.
    bool isMixed(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // By a flow that doesn't only run along the joint; nothing where the results have no velocity.
    std::optional<bool> isPassed(uint32_t mesh, uint32_t otherMesh);
    // Whether the flow comes to rest towards the joint on both sides, as at a wall or membrane that no mesh shows.
    bool isAtRest(uint32_t mesh, uint32_t otherMesh);
    // Whether the pressure jumps by far more than what flows through can hold, as it does beside a shut valve.
    bool hasWall(uint32_t mesh, uint32_t otherMesh);
    // Whether there is less of a variable, or of what passes the joint, than on the side of the other mesh.
    bool hasLess(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    // Whether the mass flow goes on between two meshes rather than the velocity. At a surface that rests neither does.
    bool isOneFlow(uint32_t mesh, uint32_t otherMesh);
    // Whether both hold fluids that the solver computes as one flow, such as water and air: the volume fraction tells
    // these apart within a mesh, and so it does between the two.
    bool isOneMixture(uint32_t mesh, uint32_t otherMesh);

  private:
    struct Values {
        std::unique_ptr<Variable> variable;       // null for none
        std::vector<std::vector<Triplet>> slopes; // of each component, in the elements beside joints
    };

    // In their middles, or as they go on to the joint.
    std::vector<Sample> findInMiddles(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    const std::vector<Sample>& findAtJoint(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    std::vector<Sample> goOnToJoint(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    template <class F>
    std::vector<Sample> find(const std::string& variable, uint32_t mesh, uint32_t otherMesh, F goOn);
    Values& read(const std::string& variable, uint32_t mesh);
    const std::vector<std::string>& findFractions();
    const SlopesBesideNodes& findBeside(uint32_t mesh);
    const std::vector<std::vector<Triplet>>& findSlopesBeside(Values& values, uint32_t mesh);
    const ElementsAround& findRows(uint32_t mesh);
    struct Ending;
    struct Meeting;
    std::vector<Meeting> findMeetings(const std::string& variable, uint32_t mesh, uint32_t otherMesh);
    std::vector<std::optional<Ending>> findEndings(const std::string& variable, uint32_t mesh,
                                                   const std::vector<OuterFaces::Face>& faces,
                                                   const std::vector<Triplet>& places);
    TripletD findChange(Values& values, uint32_t mesh, const Shape& element, uint32_t number, const Triplet& place);

    const std::vector<const DomainGeometry*>& meshes_;
    TROVDIImp& results_;
    std::shared_ptr<const JointFaces> faces_;
    std::vector<NumberedElements> elements_;
    std::map<uint32_t, SlopesBesideNodes> beside_;
    std::map<uint32_t, ElementsAround> rows_;
    std::map<std::pair<std::string, uint32_t>, Values> values_;
    std::map<std::tuple<std::string, uint32_t, uint32_t>, std::vector<Sample>> atJoints_;
    std::optional<std::vector<std::string>> fractions_;
    std::vector<std::map<uint32_t, size_t>> facesBetweenSolids_; // of each mesh, by the other one; once they are needed
};

} // namespace yol
