#pragma once

#include "Outline.h"
#include "TurboTransform.h"
#include "WallPlaces.h"

#include <array>

namespace yol {

// The mesh over a meridional section. Its rows are lines of constant normalised span, its columns lines of constant
// streamwise location; the other coordinates are kept at the nodes and are bilinear in between. So the way from a place
// to its coordinates and the way back fit exactly.
class MeridionalMesh {
  public:
    // Hub and shroud run from inlet to outlet, inlet and outlet from hub to shroud; they share their ends.
    MeridionalMesh(const Outline& hub, const Outline& shroud, const Outline& inlet, const Outline& outlet,
                   TurboTransform::BMmethod method, int density);

    size_t rows() const { return rows_; }
    // How far off the span is on the walls and halfway between: 0 but where the mesh folds or cuts off a corner.
    double spanError() const { return spanError_; }
    const MeridionalPoint& node(size_t column, size_t row) const { return nodes_[row * columns_ + column]; }
    // The corners of the box around the section.
    const MeridionalPoint& low() const { return low_; }
    const MeridionalPoint& high() const { return high_; }

    // A place in a cell: column and row with their fractions.
    struct Place {
        double column;
        double row;
    };
    Place find(const MeridionalPoint& point) const; // for a point outside, the nearest one on the border
    bool findInside(const MeridionalPoint& point, Place& place) const;
    Place placeOf(double streamwiseLocation, double span) const; // both from 0 to 1
    MeridionalPoint pointAt(const Place& place) const;
    double valueAt(TurboTransform::Space space, const Place& place) const;
    // Unit directions along the flow and from hub to shroud.
    std::array<MeridionalPoint, 2> directionsAt(const Place& place) const;

    // The point with a value along the flow, on the line of a normalised span.
    MeridionalPoint locate(TurboTransform::Space space, double value, double span) const;

  private:
    using Space = TurboTransform::Space;

    void make(const Outline& hub, const Outline& shroud, const Outline& inlet, const Outline& outlet,
              const WallPlaces& places, bool isOrthogonal);
    double findSpanError(const Outline& hub, const Outline& shroud) const;
    MeridionalPoint& node(size_t column, size_t row) { return nodes_[row * columns_ + column]; }
    void interpolateOutlines(const Outline& hub, const Outline& shroud, const Outline& inlet, const Outline& outlet,
                             const WallPlaces& places);
    void makeOrthogonal(const Outline& hub, const Outline& shroud);
    void spaceColumnsEvenly();
    void computeCoordinates();
    void sortCellsIntoBins();
    void cutBorderIntoPieces();
    size_t binOf(double value, double low, double high) const;
    bool findInCell(size_t column, size_t row, const MeridionalPoint& point, Place& place) const;
    Place nearestOnBorder(const MeridionalPoint& point) const;
    double blend(const std::vector<double>& values, const Place& place) const;
    const std::vector<double>& valuesOf(Space space) const { return values_[static_cast<size_t>(space)]; }

    size_t columns_;
    size_t rows_;
    double spanError_ = 0;
    std::vector<MeridionalPoint> nodes_;
    std::array<std::vector<double>, 7> values_; // by Space, at the nodes

    // A uniform grid over the section; each bin lists the cells that reach into it.
    MeridionalPoint low_, high_;
    size_t bins_ = 0; // in each direction
    std::vector<uint32_t> binStarts_;
    std::vector<uint32_t> binCells_;

    // Sides of the border that follow each other along a row or a column, and a circle around them.
    struct BorderPiece {
        size_t column, row, sides;
        bool isAlongRow;
        MeridionalPoint centre;
        double radius;
    };
    std::vector<BorderPiece> border_;
};

} // namespace yol
