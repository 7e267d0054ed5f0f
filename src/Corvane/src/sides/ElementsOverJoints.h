#pragma once

#include "yol/Geometry/Geometry.h"

#include <unordered_map>

namespace yol {

class DomainGeometry;
class SharedNodes;

// Some elements of a mesh with those around them, also of other meshes behind its joints: a mesh of its own, so that
// rows of elements go on there as within one zone.
class ElementsOverJoints {
  public:
    // `rows`: how many around the elements. Null where all that lies there is in their own mesh, and where a joint
    // leads into another frame. `shared` tells where meshes have all in common.
    static std::shared_ptr<const ElementsOverJoints> find(const std::vector<const DomainGeometry*>& meshes,
                                                          uint32_t own, const std::vector<size_t>& frames,
                                                          const SharedNodes& shared, const std::vector<int>& elements,
                                                          size_t rows);

    const Geometry& getMesh() const { return mesh_; }
    uint32_t numberOf(uint32_t own) const { return numbers_.at(own); } // here, of an element of the first mesh

    struct Place {
        uint32_t mesh; // among those given
        int element;
    };
    const Place& getPlace(uint32_t number) const { return places_[number]; } // where an element comes from

    // What a variable of the first mesh has in elements of this one; undefined where their own mesh lacks it.
    std::vector<float> listValues(const Variable& variable, VarType type, const std::vector<int>& elements) const;

  private:
    Geometry mesh_;
    std::vector<std::string> names_; // of the meshes
    std::vector<Place> places_;
    std::unordered_map<uint32_t, uint32_t> numbers_; // of those of the first mesh
};

} // namespace yol
