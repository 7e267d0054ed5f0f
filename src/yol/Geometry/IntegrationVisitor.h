#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// Averages values that are given at the vertices, over one or several geometries.
class IntegrationVisitor {
  public:
    virtual ~IntegrationVisitor() = default;

    // Points where the value or its weight is undefined don't count.
    void visitGeometry(Geometry* geometry, const FloatYOLVector& values);
    float getAverage() const; // UNDEFINED when there was no weight

  protected:
    // The weight of each vertex; null when the geometry has none.
    virtual const FloatYOLVector* getWeights(Geometry& geometry) = 0;

  private:
    double sum_ = 0;
    double weight_ = 0;
};

// Weights with the area that belongs to each vertex.
class AreaVisitor : public IntegrationVisitor {
  protected:
    const FloatYOLVector* getWeights(Geometry& geometry) override { return &geometry.getVertexAreas(); }
};

// Weights with the amount of the mass flow through each vertex's share of the surface, whatever its direction.
class MassflowVisitor : public IntegrationVisitor {
  public:
    explicit MassflowVisitor(const std::string& fluid = "") : fluid_(fluid) {}

    // How mass flows through cut surfaces are found: "Interpolated" from the solver's flows, which is exact; anything
    // else approximates them from density and velocity.
    static const std::string& getMassFlowCalcOption();
    static void setMassFlowCalcOption(const std::string& option);

  protected:
    const FloatYOLVector* getWeights(Geometry& geometry) override;

  private:
    std::string fluid_;
};

} // namespace yol
