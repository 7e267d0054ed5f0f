#pragma once

#include "yol/Geometry/Interpolant.h"

namespace yol {

// For surfaces made of the faces of others in the same domain: each face has the value of the face that it comes from.
class PickedFacesInterpolant : public Interpolant {
  public:
    // Faces count through all sources, one after the other; -1 stands for a face without values.
    PickedFacesInterpolant(std::vector<std::unique_ptr<Interpolant>> sources, std::vector<int> faces);
    PickedFacesInterpolant(const PickedFacesInterpolant& o);

    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<PickedFacesInterpolant>(*this); }
    size_t size() const override { return faces_.size(); }
    bool isForFaces() const override { return true; }
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;

  private:
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;
    void gather(const std::vector<Source>& sources, int components, float* out) const override;

    std::vector<std::unique_ptr<Interpolant>> sources_;
    std::vector<int> faces_;
};

} // namespace yol
