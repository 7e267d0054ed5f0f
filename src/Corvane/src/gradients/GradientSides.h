#pragma once

#include "Corvane/src/gradients/MeshSides.h"
#include "Corvane/src/gradients/SideSlopes.h"

#include <memory>

namespace yol {

// What it takes to go on with slopes to the sides of a mesh.
class GradientSides {
  public:
    // Those of the last meshes are kept: they take as long as a gradient. `joints`: nodes where the mesh goes on in
    // another.
    static std::shared_ptr<const GradientSides> find(const DomainGeometry& mesh, const std::vector<int>& joints,
                                                     MeshSides::Values values);
    static void forgetThoseOfGoneMeshes();

    GradientSides(const DomainGeometry& mesh, const std::vector<int>& joints, MeshSides::Values values);
    void extend(TripletYOLVector& gradients, const DomainGeometry& mesh, const SideSlopes::Reader& read,
                const std::vector<SideSlopes::FaceValue>& onFaces = {}, std::span<const char> isWanted = {}) const;

  private:
    MeshSides layers_;
    SideSlopes slopes_;
};

// Goes on with gradients that are made of values at the vertices. `isWanted`: on these sides; empty for all.
void extendFromVertices(TripletYOLVector& gradients, const FloatYOLVector& values, const DomainGeometry& mesh,
                        const std::vector<int>& joints, std::span<const char> isWanted = {});

} // namespace yol
