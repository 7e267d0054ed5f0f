#pragma once

#include "yol/Geometry/CutLoops.h"
#include "yol/Geometry/OnSurface.h"

#include <functional>
#include <optional>
#include <vector>

namespace yol {

class Geometry;
class NodeSides;

// Where the border of a mesh lies in the surface that cuts it.
//
// A layer of faces that lies in the surface, but for a hair or for rounding, is cut in part from the elements above and
// in part from those below, as each of its nodes has it, and once in all. At the border one of the two is missing: here
// is what would be cut from it.
class BorderOnSurface {
  public:
    struct Element {
        int set;
        Shape shape;
    };
    // Part of a face of the border, with the element behind that face. It looks to where the values are higher.
    struct Part {
        Element element;
        std::vector<CutEdge> corners; // edges that are cut, or end in a corner of the face
    };

    // How far the nodes lie from the surface, as for NodeSides. A plane also has a normal, of length 1.
    struct Distances {
        std::function<double(int)> at;
        std::optional<TripletD> normal;
        SlackOfElements slack = {}; // of a plane
        double near = 0;            // so far from it a node may be
        bool isMeantAtEdges = true; // a plane that passes an edge of the mesh this near is to go on to it
    };
    // The elements with a node near the surface.
    BorderOnSurface(const Geometry& mesh, const std::vector<Element>& elements, const NodeSides& sides,
                    const Distances& distances);

    bool isAny() const { return isAny_; } // also where no part is missing
    const std::vector<Part>& getParts() const { return parts_; }

  private:
    bool isAny_ = false;
    std::vector<Part> parts_;
};

} // namespace yol
