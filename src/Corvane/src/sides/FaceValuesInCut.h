#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/Interpolant.h"

namespace yol {

class DomainGeometry;
class TROVDIImp;

// Where a cut lies on sides of elements, these have what the solver has written on its boundaries there.
class FaceValuesInCut : public Interpolant {
  public:
    FaceValuesInCut(const DomainGeometry& mesh, const std::vector<ElementFace>& sides, TROVDIImp& results);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<FaceValuesInCut>(*this); }
    size_t size() const override { return places_.size(); }
    bool isForFaces() const override { return true; }
    void getInternalData(size_t side, HybridInterpolantData& data, std::string& domain) const override;

  private:
    struct Place {
        size_t list = 0; // among the names; behind them: on no boundary
        size_t number = 0;
    };

    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;

    std::vector<std::string> names_; // of lists that variables have for boundaries
    std::vector<Place> places_;      // of the sides
};

} // namespace yol
