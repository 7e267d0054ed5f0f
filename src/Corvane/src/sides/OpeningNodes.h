#pragma once

#include "Corvane/src/sides/OuterFaces.h"
#include "yol/DataHandling/Triplet.h"

#include <functional>
#include <optional>
#include <set>

namespace yol {

// The faces through which the flow enters or leaves the results.
struct OpeningFaces {
    std::vector<uint32_t> numbers; // among those of their boundary
    std::vector<OuterFaces::Face> places;
    std::vector<TripletD> areas; // outwards
};

// The nodes on such faces. The mesh has the means of all elements around them there, half a cell inside. A boundary's
// own vertices get what the faces around them have more than that, so that the same flows through them, and what
// changes evenly along the opening still does.
class OpeningNodes {
  public:
    // `faceSets`: those to which the faces belong.
    OpeningNodes(const DomainGeometry& mesh, const OpeningFaces& faces, const std::set<int>& faceSets,
                 const std::string& variable, TROVDIImp& results);

    size_t size() const { return nodes_.size(); }
    std::optional<size_t> find(int node) const;
    // Whether the mesh's value there is also that of something else, such as a wall.
    bool tellsOfOthers(size_t i) const { return tellOfOthers_[i]; }
    // What the boundary has at each, UNDEFINED where a face around has nothing. `inMesh`: what the mesh has there.
    // getOnFace gives the value of a face by its number.
    std::vector<Triplet> findValues(std::vector<Triplet> inMesh, const std::function<Triplet(size_t)>& getOnFace) const;

  private:
    struct Face {
        uint32_t number;
        float area;
        size_t endOfCorners;
    };

    std::vector<int> nodes_; // ascending
    std::vector<char> tellOfOthers_;
    std::vector<Face> faces_;
    std::vector<uint32_t> corners_; // of one face after the other: positions in nodes_
};

} // namespace yol
