#pragma once

#include "Corvane/src/sides/OuterFaces.h"

#include <unordered_map>

namespace yol {

class TROVDIImp;

// Where metal touches a fluid, it may conduct other heat than the fluid does: much of the difference in temperature
// lies in a film that the mesh doesn't resolve, as beside turbulent water whose solver has wall functions, or radiation
// comes to the wall. This has the temperature of the metal there, which goes on to it by conduction. The fluid's cells
// have hardly any of a film, and keep their own.
//
// Two solids have a film between them where a gap without a mesh or another resistance lies in their joint: each has
// the temperature to which its own cells lead.
class WallFilms {
  public:
    // `temperatures`: of the meshes; null where there are none in elements. No films for other variables.
    WallFilms(const std::vector<const DomainGeometry*>& meshes, const std::vector<const Variable*>& temperatures,
              TROVDIImp& results);
    static WallFilms find(const std::vector<const DomainGeometry*>& meshes, const std::string& variable,
                          TROVDIImp& results); // by the values that are there

    // Positions among the meshes with a film between them, in both orders, ascending.
    using Pairs = std::vector<std::pair<uint32_t, uint32_t>>;
    const Pairs& getPairs() const { return pairs_; }

    // The temperature of the wall that the metal alone tells, on either side.
    struct Wall {
        float temperature = 0;
        float part = 0; // of the face that lies on such a wall
    };
    Wall findOnFace(size_t mesh, uint32_t element, int side) const;
    std::unordered_map<int, float> findAtNodes(size_t mesh) const;
    std::unordered_map<int, float> findInMesh(size_t mesh) const; // without those of a fluid under a film

    // Of the temperature in a fluid, outwards, where it touches metal: with these it conducts heat to the wall or from
    // it. The layers in which it changes are often thinner than the first cells.
    struct Slope {
        OuterFaces::Face place;
        double part; // of that
        double atRest;
        double toMetal;    // to the middle of the metal's element, as if the wall had its temperature
        double wayInMetal; // as far as that, in the flow's way to the wall: as long as it resists its heat
        double rounding;   // how much that of the heat of the metal may be off as temperatures are rounded
        uint32_t metal;    // a mesh, with the face there
        OuterFaces::Face beyond;
        double conductivity; // of the metal, in that of the fluid
    };
    const std::vector<Slope>& getSlopes(size_t mesh) const { return found_->slopes[mesh]; } // in the order of the faces
    // The same for each mesh where the joint is a wall with a condition of its own, behind which there may be a coat.
    // So these have no film, and `atRest` as if nothing lay between.
    static std::vector<std::vector<Slope>> findSlopesAtWalls(const std::vector<const DomainGeometry*>& meshes,
                                                             const std::string& variable, TROVDIImp& results);

  private:
    struct Face {
        uint32_t element;
        int side;
        Wall wall;      // in its middle
        Triplet middle; // of the face
        Triplet slope;  // of the temperature along the wall
        bool isFluidUnderFilm;

        std::pair<uint32_t, int> getPlace() const { return {element, side}; }
    };

    struct Found { // in the meshes
        explicit Found(size_t meshes) : faces(meshes), slopes(meshes) {}

        std::vector<std::vector<Face>> faces; // in the order of their elements and sides
        std::vector<std::vector<Slope>> slopes;
    };

    template <class F>
    std::unordered_map<int, float> findAtNodesOf(size_t mesh, F isWanted) const;

    std::vector<const DomainGeometry*> meshes_;
    Pairs pairs_;
    std::shared_ptr<const Found> found_; // copies share it
};

} // namespace yol
