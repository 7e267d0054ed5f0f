#pragma once

#include "yol/Geometry/Interpolant.h"

#include <algorithm>

namespace yol {

class Geometry;

// The values of faces that were taken from other surfaces: each face has the value of the one that it comes from.
class FacesOfParts : public Interpolant {
  public:
    // How the values come onto the faces of each part, and for each face here the one it comes from, counted through
    // all parts. -1: it has no value.
    FacesOfParts(std::vector<std::unique_ptr<Interpolant>> parts, std::vector<int> faces);
    FacesOfParts(const FacesOfParts& o);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<FacesOfParts>(*this); }
    size_t size() const override { return faces_.size(); }
    bool isForFaces() const override { return true; }
    void changeMeshes(const Rename& rename) override;
    void showWholeElements() override;
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;
    int getDomainNumber(size_t face) const override;
    const std::vector<std::unique_ptr<Interpolant>>& getParts() const { return parts_; }
    const std::vector<int>& getFaces() const { return faces_; }
    bool hasAllFaces() const { return std::ranges::count(faces_, -1) == 0; }

  protected:
    void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const override;
    // The values of all faces of the parts.
    std::vector<float> readParts(const std::vector<const Variable*>& perDomain, VarType type, int components) const;

  private:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    int findNumber(const std::string& domain) const;

    std::vector<std::unique_ptr<Interpolant>> parts_;
    std::vector<int> faces_;
};

// Whether all its faces are those of boundaries, whole or cut, and have their own values or those of the elements
// behind.
bool hasValuesOfBoundaryFaces(const Geometry& geometry);
// The same, but some or all faces may come from planes through elements.
bool hasValuesOfFacesOrElements(const Geometry& geometry);
// The variables that an isosurface, or a part of it, has exactly at its corners alone: what it is made by. None of
// other surfaces, and of several isosurfaces what they share.
std::vector<std::string> findVariablesKeptAtCorners(const Geometry& geometry);

} // namespace yol
