#pragma once

#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/OuterFaces.h"
#include "yol/DataHandling/WeightedSum.h"

#include <set>

namespace yol {

// The faces through which the flow enters or leaves the results.
struct OpeningFaces {
    std::vector<uint32_t> numbers; // among those of their boundary
    std::vector<OuterFaces::Face> places;
    std::vector<TripletD> areas; // outwards
};

// The nodes on such faces. The mesh has the means of all elements around them there, half a cell inside: a boundary's
// own vertices have the means of its faces, by their areas, so that the same flows through them.
class OpeningNodes {
  public:
    // `faceSets`: those to which the faces belong.
    OpeningNodes(const DomainGeometry& mesh, const OpeningFaces& faces, const std::set<int>& faceSets,
                 const std::string& variable, TROVDIImp& results);

    // What the boundary has at a node, UNDEFINED where that is none of these. getOnFace gives the value of a face by
    // its number. Where the opening goes on beyond the mesh, the value there tells of all sides: it gets what these
    // faces have more than the elements behind them.
    template <class F>
    Triplet find(int node, const Triplet& inMesh, const ElementValues& inElements, F getOnFace) const {
        const auto found = std::ranges::lower_bound(nodes_, node);
        if (found == nodes_.end() || *found != node)
            return Triplet::undefined();
        const auto i = size_t(found - nodes_.begin());
        WeightedMean onFaces, behind;
        for (size_t k = firsts_[i]; k < firsts_[i + 1]; ++k) {
            const auto& [face, element, area] = faces_[k];
            const Triplet value = getOnFace(face);
            if (value.hasInvalidComponent())
                return Triplet::undefined();
            onFaces += {value, area};
            if (goOn_[i])
                behind += {inElements[elements_[element]], area};
        }
        return goOn_[i] ? inMesh + (onFaces.mean - behind.mean) : onFaces.mean;
    }

  private:
    struct Share {
        uint32_t face, element;
        double area;
    };

    NumberedElements elements_;
    std::vector<int> nodes_;     // ascending
    std::vector<char> goOn_;     // of these
    std::vector<size_t> firsts_; // of the faces around each, and an end
    std::vector<Share> faces_;
};

} // namespace yol
