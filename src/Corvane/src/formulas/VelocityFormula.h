#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"
#include "yol/Expressions/ExpressionProgram.h"
#include "yol/Geometry/Variable.h"

#include <map>
#include <optional>
#include <set>

namespace yol {

class DomainGeometry;

// A number that follows from a velocity alone, and from the place: one of its components, or a user's formula of them,
// such as the speed, or the part along a slope, or what a machine's engineers read of it. So it is known wherever the
// velocity is.
class VelocityFormula {
  public:
    struct Point {
        TripletD place, velocity;
    };

    // Of a scalar variable. Nothing when anything else has a part in it.
    static std::optional<VelocityFormula> find(const std::string& variable, DomainGeometry& mesh);

    const VectorVariable& getVelocity() const { return *velocity_; }
    std::vector<double> evaluate(const std::vector<Point>& points) const { return evaluate(points, component_); }

  private:
    class Columns;
    using Names = std::set<std::string>;

    static std::optional<VelocityFormula> find(const std::string& variable, DomainGeometry& mesh, Names& underWay);
    bool read(const std::vector<std::string>& texts, const std::string& name, DomainGeometry& mesh, Names& underWay);
    std::vector<double> evaluate(const std::vector<Point>& points, int component) const;

    const VectorVariable* velocity_ = nullptr; // null for a place
    int component_ = -1;                       // of the velocity, the place or what the formula gives; -1: all
    std::optional<ExpressionProgram> program_; // of the user's formula
    std::optional<OfVelocity> made_;           // what the engine makes of the velocity
    size_t results_ = 1;                       // of the program
    std::map<std::string, VelocityFormula> inputs_;
};

} // namespace yol
