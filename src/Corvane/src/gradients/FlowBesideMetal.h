#pragma once

#include "Corvane/src/gradients/Eddies.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/sides/NumberedElements.h"

namespace yol {

// The outer faces of a flow that touch metal. How much heat passes there is judged for the whole joint with each metal,
// so that nothing jumps along it. A `Joint` has these:
//   Guesses              what the flow may take through a face, as slopes in it
//   add(guesses, area)   sums them up
//   mayBeCarried()       whether it matters which area is `underEddies`
//   choose()             what all of them tell: {slope, heat}, the former one of the guesses, or null to leave it
template <class Joint>
class FlowBesideMetal {
  public:
    using Guesses = typename Joint::Guesses;

    explicit FlowBesideMetal(const DomainGeometry& mesh) : mesh_(mesh), elements_(mesh) {}

    Triplet findArea(const OuterFaces::Face& place) const {
        return OuterFaces::findArea(mesh_, elements_[place.element], place.side);
    }
    // `part`: of the face.
    void add(const OuterFaces::Face& place, double part, uint32_t metal, const Guesses& guesses) {
        faces_.push_back({place, part, metal, guesses});
        joints_[metal].add(guesses, areaOf(faces_.back()));
    }
    // Once all faces are there.
    void findEddies(const TROVDIImp& results) {
        if (std::ranges::none_of(joints_, [](const auto& joint) { return joint.second.mayBeCarried(); }))
            return;
        const Eddies eddies(mesh_, results);
        for (const Face& face : faces_)
            if (eddies.reach({elements_[face.place.element], face.place.side}))
                joints_[face.metal].underEddies += areaOf(face);
    }

    const std::map<uint32_t, Joint>& getJoints() const { return joints_; } // by metal
    std::vector<OuterFaces::Slope> findSlopes() const {
        std::vector<OuterFaces::Slope> found;
        for (const Face& face : faces_)
            if (const auto slope = joints_.at(face.metal).choose().slope)
                found.push_back({face.place, face.guesses.*slope, face.part});
        return found;
    }
    std::vector<HeatFromMetal> findHeat() const { // by outer face
        const OuterFaces& outer = OuterFaces::of(mesh_);
        std::vector<HeatFromMetal> heat(outer.size(), HeatFromMetal::none);
        for (const Face& face : faces_)
            heat[outer.find(face.place)] = joints_.at(face.metal).choose().heat;
        return heat;
    }

  private:
    struct Face {
        OuterFaces::Face place;
        double part;
        uint32_t metal;
        Guesses guesses;
    };
    double areaOf(const Face& face) const { return face.part * double(findArea(face.place).length()); }

    const DomainGeometry& mesh_;
    const NumberedElements elements_;
    std::vector<Face> faces_;
    std::map<uint32_t, Joint> joints_;
};

} // namespace yol
