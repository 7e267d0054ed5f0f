#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Geometry/GeometryTypes.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class Geometry;
class Variable;

// The points at which an expression is evaluated on a geometry (vertices, faces or elements), and the variables there.
// What lies at the vertices alone, as gradients do, counts on a face or element by its mean there.
class PointsOfGeometry : public ExpressionDataIF {
  public:
    PointsOfGeometry(Geometry& geometry, VarLocation location);
    ~PointsOfGeometry() override;
    // The domain whose case expressions belong to: that of the geometry, or the first of those that its values come
    // from. They are all of one case.
    static std::string findHomeDomain(const Geometry& geometry);
    // What these expressions must take point by point here, although it is one value in each domain: a speed, where
    // points lie in several rotors. To be bound when they are compiled.
    static std::map<std::string, UnitDimensions> findNamesOfDomains(const Geometry& geometry,
                                                                    const std::vector<std::string>& expressions);
    // Where the values of these expressions lie.
    static VarLocation findLocation(const Geometry& geometry, const std::vector<std::string>& expressions);

    size_t size() const override { return size_; }
    bool fetch(const std::string& name) override;
    bool column(const std::string& name, int component, ExpressionColumn& column) override;
    // With its values here, or with the means of those at the vertices: also on an isosurface for what it is made by,
    // which is exact there. Null for an unknown one.
    const Variable* find(const std::string& name);
    // The same without regard to isosurfaces: what flows through one is that of its elements.
    const Variable* findInPlace(const std::string& name);
    // The means of the values at the vertices of each face or element, also where it has its own. Null for none.
    const Variable* findMean(const std::string& name);

  protected:
    Geometry& geometry_;
    const VarLocation location_;

  private:
    const Variable* findOfDomains(const std::string& name);

    const size_t size_;
    const std::vector<std::string> keptAtCorners_;
    std::map<std::string, std::unique_ptr<Variable>> made_;
};

} // namespace yol
