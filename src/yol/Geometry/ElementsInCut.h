#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/Interpolant.h"

namespace yol {

class Geometry;

// Each face of a plane, or of another surface that is given by its place, has the value of the element that it was cut
// from, brought from the middle of that to its own by what the element's corners have. So a sum over the faces is what
// the elements have. Values at the corners and straight lines between them miss a part of it wherever a field bends:
// near walls that is up to a tenth of the flow.
class ElementsInCut : public ElementToFaceInterpolant {
  public:
    // The faces of the cut are those that the other one knows. They keep the means of their own corners where they lie
    // on a wall: the element tells nothing of what is there.
    ElementsInCut(const ElementToFaceInterpolant& elements, const Geometry& cut, const Geometry& domain,
                  bool isAnyInSide);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsInCut>(*this); }

    // What the nodes of its element add to the value of a face. That of the element has the rest of the weight.
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;
    void showWholeElements() override { isWhole_ = true; }
    // For parts of the cut's faces: which one each comes from.
    std::unique_ptr<Interpolant> takeParts(const Geometry& cut, const Geometry& parts,
                                           const std::vector<int>& origins) const;

  private:
    struct InSide { // a face that lies in an outer side of the mesh
        size_t face;
        ElementFace side;
        std::vector<float> mean; // the weights of its own corners
    };
    void keepMeansOnWalls() const;
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;

    void bringToMiddle(size_t face, const Source& atNodes, size_t component, float& value) const;

    // Face i: nodes and weights from firsts_[i] to firsts_[i + 1].
    std::vector<size_t> firsts_{0};
    std::vector<int> nodes_;
    mutable std::vector<float> weights_;
    mutable std::vector<InSide> inSides_; // until somebody asks: only the engine knows the walls
    bool isWhole_ = false;
};

} // namespace yol
