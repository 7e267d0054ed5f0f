#pragma once

#include "Corvane/src/sides/JointPassages.h"

#include <memory>
#include <span>

namespace yol {

class SharedNodes;

// Where a face of one element lies upon those of others, in the joint of two domains or of one with itself.
class JointFaces {
  public:
    struct Contact {
        uint32_t element; // of the mesh, counted through all sets
        int side;
        uint32_t otherMesh, otherElement;
        int otherSide;
        float way, otherWay;      // from the face to the middle of each element
        uint32_t node, otherNode; // a corner of each
        float part = 1;           // of the face
        float moved = 0;          // from the other element to the copy of it that lies there: see Passage
        Triplet place = {};       // the middle of that part
        float covered = 1;        // how much of the face this contact and its others really cover
    };
    // As far as nodes are shared. The last ones are kept while these nodes are in use. A joint may be a wall, too: then
    // its sides have a boundary condition of their own, and the heat in common at most.
    enum class Kind { open, wall };
    static std::shared_ptr<const JointFaces> find(const std::vector<const DomainGeometry*>& meshes,
                                                  const std::shared_ptr<const SharedNodes>& shared,
                                                  const TROVDIImp& results, Kind kind = Kind::open);
    // Whether solvers have cut a mesh there, along the sides of its cells: many of these have several faces in a joint.
    // Bodies that touch, and blocks that somebody has made, have smooth sides. `pairs` of meshes, each once.
    bool areCutAlongCells(std::span<const std::pair<uint32_t, uint32_t>> pairs) const;
    static std::vector<char> markNodes(const DomainGeometry& mesh, std::span<const Contact> contacts); // of its faces
    const JointPassages& getPassages() const { return *passages_; }
    std::span<const Contact> getContacts(size_t mesh) const { return ofMeshes_[mesh]; }
    std::span<const Contact> getContacts(size_t mesh, uint32_t element, int side) const; // none of other faces
    // Where a wall begins within one of both faces, as where a wheel opens into a wider diffuser: how much of the own
    // one the flow of the other one passes; 1 where the own one tells it best.
    std::optional<float> findPartBesideWall(const Contact& contact) const;

  private:
    std::shared_ptr<const JointPassages> passages_;
    std::vector<std::vector<Contact>> ofMeshes_; // in the order of their elements and sides
};

} // namespace yol
