#pragma once

#include "gtm_common/import/ImportedMesh.h"

namespace gtm {

struct ElementFace {
    ElementSet* set;
    int element;
    int localFace;
};

// The faces of a definition file's surfaces, until they become face meshes. Some files cut a domain into volumes
// without regard to its surfaces; a model needs each volume closed by surfaces of its own.
class DefSurfaces {
  public:
    explicit DefSurfaces(ImportedMesh& imported) : imported_(imported) {}

    void setFaces(Region& surface, Array<ElementFace> faces) { faces_[&surface] = std::move(faces); }

    // Where these volumes of one zone touch without surfaces, they get a connected pair.
    void addJoints(const Regions& volumes);

    // A surface on several volumes is cut into pieces, of which its name is the composite; so is its other side.
    void makeFaceMeshes();

  private:
    using Pieces = std::vector<Array<ElementFace>>;

    void splitAtVolumes(Region& surface);
    Regions split(Region& surface, Pieces pieces);
    Region& addSurface(const std::string& name, Array<ElementFace> faces);
    std::string unusedName(const std::string& name) const;

    ImportedMesh& imported_;
    std::unordered_map<const Region*, Array<ElementFace>> faces_;
};

} // namespace gtm
