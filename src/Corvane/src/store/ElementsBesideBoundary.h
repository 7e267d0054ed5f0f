#pragma once

#include "Corvane/src/store/SurfaceMeans.h"
#include "yol/Geometry/ElementInterpolant.h"

#include <optional>

namespace yol {

class DomainGeometry;

// Each face of a boundary has the value of the element behind it, brought along the boundary to the face's middle.
class ElementsBesideBoundary : public ElementsBehindFaces {
  public:
    struct Place {
        int side; // of the element: the face
        int faceSet;
    };
    // The elements count through all sets of the domain. Values jump between face sets.
    ElementsBesideBoundary(const std::string& domain, std::vector<int> elements, std::vector<Place> places)
        : ElementsBehindFaces(domain, std::move(elements)),
          places_(std::make_shared<const std::vector<Place>>(std::move(places))) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsBesideBoundary>(*this); }

  protected:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;
    // Turns the values of the elements into those of the faces.
    virtual void bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const;

    const std::vector<Place>& getPlaces() const { return *places_; }
    std::vector<SurfaceMeans::Face> findFaces(const DomainGeometry& mesh) const;
    // None when all have their values at their middles.
    std::optional<SurfaceMeans> findMeans(const DomainGeometry& mesh, std::vector<SurfaceMeans::Face> faces) const;

  private:
    std::shared_ptr<const std::vector<Place>> places_; // copies know that they are for the same faces
};

} // namespace yol
