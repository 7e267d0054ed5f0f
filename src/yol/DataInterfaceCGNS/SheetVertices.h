#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/Utilities/FieldValues.h"

#include <array>
#include <map>
#include <utility>
#include <vector>

namespace yol {

// Files give a wall without thickness as faces between cells, whose vertices both sides share. In the mesh each side
// gets its own, as around any other wall: so values, slopes and cuts end there. The free rim of such a sheet stays
// whole, and where several meet, each room between them has its own vertices.
class SheetVertices {
  public:
    SheetVertices() = default; // a mesh without sheets
    // Parts the mesh along the sheets in these face sets, by their positions. New vertices follow those of the file.
    SheetVertices(trovdi::DIDomainGeometry& mesh, const std::vector<char>& areWalls);

    bool empty() const { return originals_.empty(); }
    // Gives the new vertices what the file has at the old ones.
    template <class List>
    void addCopies(List& values, size_t components) const {
        const size_t first = values.size();
        values.resize(first + originals_.size() * components);
        for (size_t i = 0; i < originals_.size(); ++i)
            std::copy_n(&values[size_t(originals_[i]) * components], components, &values[first + i * components]);
    }
    // What an element has in the place of a vertex of the file. The vertex counts from 0, set and element from 1.
    int find(int vertex, int set, int element) const;

    // Vertices of the file from 0, which two meshes or the ends of one have in common at a joint: where a sheet touches
    // it, each side has its own there.
    using Pairs = std::vector<std::pair<int, int>>;
    static void part(Pairs& pairs, const SheetVertices& own, const SheetVertices& other);

  private:
    using Corner = std::array<int, 3>; // vertex from 0, set and element from 1
    struct Surroundings;

    void keepOuterFace(const trovdi::DIDomainGeometry& mesh, const std::array<int, 3>& face);
    void change(trovdi::DIDomainGeometry& mesh) const;
    std::vector<int> findInMesh(const std::vector<int>& face) const;
    bool isNear(int vertex) const;

    std::vector<int> originals_;                  // of the new vertices
    std::vector<std::pair<Corner, int>> changed_; // corners with new vertices, ascending
    // The mesh's outer faces that touch parted vertices: those of the file, ascending, and those of the mesh.
    std::map<std::vector<int>, std::vector<int>> outerFaces_;
    std::vector<int> near_; // their vertices in the file, ascending
};

} // namespace yol
