#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/GeometryInterfaces.h"
#include "yol/Geometry/Interpolant.h"

namespace yol {

// Each face of a plane, or of another surface that is given by its place, has the value of the element that it was cut
// from, brought from the middle of that to its own as the elements around tell. So a sum over the faces is what the
// elements have. Values at the corners and straight lines between them miss a part of it wherever a field bends: near
// walls that is up to a tenth of the flow.
class ElementsInCut : public ElementToFaceInterpolant {
  public:
    // The faces of the cut are those that the other one knows. They keep the means of their own corners where they lie
    // on a wall: the element tells nothing of what is there.
    ElementsInCut(const ElementToFaceInterpolant& elements, const Geometry& cut, const Geometry& domain,
                  bool isAnyInSide);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsInCut>(*this); }

    void showWholeElements() override { isWhole_ = true; }
    // For parts of the cut's faces: which one each comes from.
    std::unique_ptr<Interpolant> takeParts(const Geometry& cut, const Geometry& parts,
                                           const std::vector<int>& origins) const;
    // Brings what is in the elements to the faces, all components of one after the other.
    void bringToFaces(const WaysInElements::Reader& read, size_t components, std::vector<float>& values) const;
    bool isOnWall(size_t face) const; // there that stays as it is

  private:
    struct InSide { // a face that lies in an outer side of the mesh
        size_t face;
        ElementFace side;
        HybridInterpolantData mean; // of its corners
    };
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;
    void askEngine() const;

    std::vector<Triplet> ways_; // from the middles of the elements to those of the faces
    bool isWhole_ = false;
    std::vector<InSide> inSides_;
    // What only the engine knows is asked for when it is needed first.
    mutable std::map<size_t, size_t> walls_; // from the faces that lie on some to inSides_
    mutable std::shared_ptr<const WaysInElements> around_;
};

} // namespace yol
