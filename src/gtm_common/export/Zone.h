#pragma once

#include "gtm_common/database/DefFile.h"
#include "gtm_common/export/ZoneMap.h"
#include "gtm_common/mesh/Mesh.h"
#include "gtm_common/mesh/Numbering.h"
#include "gtm_common/support/Debug.h"

namespace gtm {

// The mesh of one domain as a definition file has it: the meshes of its volumes, numbered through, and joined where two
// connected surfaces are in no boundary.
class Zone {
  public:
    Zone(const Mesh& mesh, const Domain& domain, const std::set<const Region*>& inBoundaries, NodeOrdering ordering);

    int number() const { return number_; }
    const Numbering& numbering() const { return numbering_; }
    int firstFaceOf(const FaceMesh& mesh) const { return faceSets_.at(&mesh).firstFace; }

    // The faces of a face set in the order of the file. The second side of a match is given that of the first.
    Array<int> faceOrder(const FaceMesh& mesh) const;
    void setFaceOrder(const FaceMesh& mesh, Array<int> order) { faceSets_.at(&mesh).order = std::move(order); }

    void write(NewDefFile& file, const std::string& units) const;

  private:
    struct FaceNumbers {
        int firstFace;
        Array<int> order; // empty: their own
    };

    void writeCoordinates(NewDefFile& file, const std::string& units) const;
    void writeElementSets(NewDefFile& file, const Routine& routine) const;
    void writeElementSet(NewDefFile& file, const std::string& where, const ElementSet& set) const;
    void writeFaceSets(NewDefFile& file, const std::string& units, const Routine& routine) const;
    void writeFaceSet(NewDefFile& file, const std::string& where, const FaceMesh& mesh) const;

    const int number_;
    const std::string where_;
    const std::vector<ElementMesh*> elementMeshes_;
    const std::vector<FaceMesh*> faceMeshes_;
    const Numbering numbering_;
    std::unordered_map<const ElementSet*, int> firstElements_;
    std::unordered_map<const FaceMesh*, FaceNumbers> faceSets_;
};

} // namespace gtm
