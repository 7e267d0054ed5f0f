#include "Corvane/src/gradients/ThinParts.h"

#include "Corvane/src/gradients/FacesOfCells.h"
#include "Corvane/src/gradients/HeatThroughFace.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/NumberedElements.h"

#include <cmath>
#include <limits>

namespace yol {

namespace {

class CellsOfParts {
  public:
    CellsOfParts(const ThinParts& parts, const TripletYOLVector& onFaces)
        : parts_(parts), onFaces_(onFaces), outer_(OuterFaces::of(parts.mesh)), elements_(parts.mesh),
          faces_(parts.mesh) {}

    bool areSquare() const { return faces_.areSquare(); }

    std::vector<OuterFaces::Slope> findSlopes() const {
        std::vector<OuterFaces::Slope> slopes;
        for (size_t first = 0, last = 0; first < parts_.sides.size(); first = last) {
            const uint32_t cell = outer_[parts_.sides[first]].element;
            double area = 0;
            for (; last < parts_.sides.size() && outer_[parts_.sides[last]].element == cell; ++last)
                area += double(at(outer_[parts_.sides[last]]).area.length());
            const double flow = findHeatInto(cell) / area;
            for (size_t i = first; i < last; ++i) {
                const OuterFaces::Face& side = outer_[parts_.sides[i]];
                if (const double slope = -flow / findConductivity(cell, findNormal(at(side))); std::isfinite(slope))
                    slopes.push_back({side, slope, 1});
            }
        }
        return slopes;
    }

  private:
    const FacesOfCells::Face& at(const OuterFaces::Face& face) const {
        return faces_.of(face.element)[size_t(face.side)];
    }
    static TripletD findNormal(const FacesOfCells::Face& face) {
        return TripletD(face.area) / double(face.area.length());
    }
    double findConductivity(uint32_t cell, const TripletD& normal) const {
        return HeatThroughFace(parts_.conductivityIn(elements_[cell]), normal).conductivity;
    }

    // Through all faces but the opposite sides.
    double findHeatInto(uint32_t cell) const {
        double heat = 0;
        const std::span<const FacesOfCells::Face> faces = faces_.of(cell);
        for (size_t side = 0; side < faces.size(); ++side) {
            const FacesOfCells::Face& face = faces[side];
            const double size = double(face.area.length());
            const TripletD normal = findNormal(face);
            if (face.next != FacesOfCells::none) {
                const double way = (faces_.getMiddleOf(face.next) - faces_.getMiddleOf(cell)).dot(normal),
                             inOwn = TripletD(face.toMiddle).dot(normal),
                             difference =
                                 double(parts_.valueIn(elements_[face.next]) - parts_.valueIn(elements_[cell]));
                heat += size * difference /
                        (inOwn / findConductivity(cell, normal) + (way - inOwn) / findConductivity(face.next, normal));
            } else if (const auto number = uint32_t(outer_.find({cell, int(side)}));
                       !std::ranges::binary_search(parts_.sides, number))
                heat += number < onFaces_.size()
                            ? size * findConductivity(cell, normal) * TripletD(onFaces_[number]).dot(normal)
                            : std::numeric_limits<double>::quiet_NaN(); // it meets parts of others
        }
        return heat;
    }

    const ThinParts& parts_;
    const TripletYOLVector& onFaces_;
    const OuterFaces& outer_;
    const NumberedElements elements_;
    const FacesOfCells faces_;
};

} // namespace

void leaveThroughBothSides(const ThinParts& parts, TripletYOLVector& atNodes, TripletYOLVector& onFaces) {
    const CellsOfParts cells(parts, onFaces);
    if (cells.areSquare())
        correctAcross(cells.findSlopes(), parts.mesh, atNodes, onFaces);
}

} // namespace yol
