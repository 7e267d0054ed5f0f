#pragma once

#include "Corvane/src/store/ElementValues.h"

#include <optional>

namespace yol {

class TROVDIImp;

// How far the eddies of a turbulent flow reach beside its walls, as the turbulence in the cells there tells it. That
// grows with the distance from the wall, but in the thin layer that conducts the heat they are far smaller.
class Eddies {
  public:
    Eddies(const DomainGeometry& mesh, const TROVDIImp& results); // the former outlives it

    // Whether they carry the heat through the cell behind that face: its solver then has wall functions.
    bool reach(const DomainGeometry::ElementFace& face) const { return reach(face.element, findDepth(face)); }
    bool reach(const Shape& cell, double depth) const; // of its middle below the wall
    // Of the fluid, by its density; not a number where the results don't tell it.
    double findViscosity(const Shape& cell) const;
    // Whether they carry a good part of it halfway through that cell, or past the first nodes: the values there don't
    // tell all of the heat then.
    bool hideHeat(const DomainGeometry::ElementFace& face) const;

  private:
    // In the cells, or means of the values at their nodes.
    class Values {
      public:
        Values(const char* name, const DomainGeometry& mesh, const TROVDIImp& results);
        explicit operator bool() const { return inCells_ || atNodes_; }
        bool areAtNodes() const { return atNodes_ != nullptr; }
        double operator[](const Shape& cell) const; // NaN for none
        double findMost(const Shape& cell) const;   // the same at its nodes, where these have values

      private:
        std::optional<ElementValues> inCells_;
        const FloatYOLVector* atNodes_ = nullptr;
    };

    double findHeatByMomentum(const Shape& cell) const;
    double findDepth(const DomainGeometry::ElementFace& face) const;
    double findHeight(const DomainGeometry::ElementFace& face) const;

    const DomainGeometry& mesh_;
    Values energy_, dissipation_, frequency_, ofEddies_, ofFluid_, density_, ofMass_, conductivity_;
};

} // namespace yol
