#pragma once

#include "Corvane/src/sides/ElementsBesideBoundary.h"
#include "Corvane/src/sides/JointFaces.h"

#include <optional>
#include <set>

namespace yol {

// Each face of a joint has the value between the elements on both sides of it, which is the same for both. What these
// don't have in common, and faces with none beyond them, are like those of other boundaries.
class ElementsBesideJoint : public ElementsBesideBoundary {
  public:
    // A cut on the outside of a mesh has from here what both sides share, and what walls and openings have: its own
    // elements tell the rest.
    enum class Faces { all, inCut };
    ElementsBesideJoint(const std::string& domain, std::vector<int> elements, std::vector<Place> places,
                        Faces faces = Faces::all)
        : ElementsBesideBoundary(domain, std::move(elements), std::move(places)), faces_(faces) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsBesideJoint>(*this); }

    // How much more flows through each face than the product of its density, velocity and volume fraction tells, in
    // kg/(m^2 s) along each axis: the mean flow of the elements on both sides is another one where they change at once.
    // Null for the flow of all that is there. Undefined where the faces have no velocity.
    TripletYOLVector compareFlow(const Variable& density, const Variable& velocity,
                                 const Variable* volumeFraction) const;

    // What the elements on both sides of a contact have of a variable, as scalars and vectors of the joint's own
    // domain.
    struct Meeting {
        JointFaces::Contact contact;
        struct Side {
            TripletD end;     // to which its elements lead there
            double change;    // from the one at the joint to that
            double error = 0; // that the end may have; not a number where nothing tells it
        };
        Side own, other;
        TripletD between; // the mean of both elements, by the ways to them
        TripletD value;   // that of the face
    };
    std::vector<Meeting> findMeetings(const Variable& variable) const; // without those of other copies of the flow

  private:
    class Mixture;

    // Calls use(results, meshes, position of the domain among them) where there may be others beyond the joint.
    template <class F>
    static void withMeshes(const std::string& domain, F use);
    void bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const override;
    // A cut in an opening has what that has. `behind`: the values of the elements.
    void takeFromOpenings(const Variable& variable, VarType type, std::vector<float> behind,
                          std::vector<float>& values) const;
    // None when it has all faces in these sets.
    std::optional<ElementsBesideJoint> addFaces(const DomainGeometry& mesh, const std::set<int>& faceSets) const;

    Faces faces_;
};

} // namespace yol
