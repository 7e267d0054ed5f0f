/*
 * Breaks a scalar variable down to one velocity field and the place, then computes it at points
 * that carry both. The search builds a tree of VelocityFormula objects: a user's formula holds a
 * compiled program and an input for each name that it uses, and the leaves are coordinates,
 * velocities or functions from a generator. Evaluation goes down the same tree: a program asks
 * Columns for its names, and Columns evaluates the inputs at the same points.
 */
#include "Corvane/src/formulas/VelocityFormula.h"

#include "Corvane/src/formulas/PostDomainVariableProvider.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <list>

namespace yol {

// What the names in a formula stand for at some points.
class VelocityFormula::Columns : public ExpressionDataIF {
  public:
    Columns(const std::map<std::string, VelocityFormula>& inputs, const std::vector<Point>& points)
        : inputs_(inputs), points_(points) {}

    size_t size() const override { return points_.size(); }
    bool fetch(const std::string&) override { return true; }
    // An input with a component of its own, such as Y with 1, gives that one whatever is asked;
    // others follow the program's choice. The program reads through the pointer handed out here,
    // so the values are kept in a list, whose elements stay in place as more are added.
    bool column(const std::string& name, int component, ExpressionColumn& column) override {
        const VelocityFormula& input = inputs_.at(name);
        const std::vector<double> values = input.evaluate(points_, input.component_ < 0 ? component : input.component_);
        const std::vector<float>& kept = columns_.emplace_back(values.begin(), values.end());
        column = {kept.data(), 1, kept.size()};
        return true;
    }

  private:
    const std::map<std::string, VelocityFormula>& inputs_;
    const std::vector<Point>& points_;
    std::list<std::vector<float>> columns_;
};

std::optional<VelocityFormula> VelocityFormula::find(const std::string& variable, DomainGeometry& mesh) {
    const ExpressionScope scope(mesh.getDomain());
    Names underWay;
    std::optional<VelocityFormula> found = find(variable, mesh, underWay);
    // A formula of the place alone is turned down here, so that getVelocity has a field to give.
    return found && found->velocity_ ? std::move(found) : std::nullopt;
}

std::optional<VelocityFormula> VelocityFormula::find(const std::string& variable, DomainGeometry& mesh,
                                                     Names& underWay) {
    VelocityFormula found;
    if (variable.size() == 1 && variable[0] >= 'X' && variable[0] <= 'Z') {
        found.component_ = variable[0] - 'X';
        return found;
    }
    const Variable* const values = mesh.getVariable(variable);
    const auto* const scalar = dynamic_cast<const ScalarVariable*>(values);
    const bool isComponent = scalar && scalar->isComponent() && !scalar->getVectorName().empty();
    const std::string name = isComponent ? scalar->getVectorName() : variable;
    if (isComponent)
        found.component_ = scalar->getComponent();
    const std::vector<std::string> texts = Geometry::getGeometryInfo()->getVariableExpressions(name, mesh.getName());
    if (!texts.empty())
        return found.read(texts, name, mesh, underWay) ? std::optional(std::move(found)) : std::nullopt;
    if (!isComponent)
        found.made_ = PostDomainVariableProvider::findOfVelocity(name, mesh.getName());
    // Either case of the first letter passes. The cast gives null for anything but a vector, and
    // the search then fails.
    if (name.find("elocity") != std::string::npos)
        found.velocity_ =
            dynamic_cast<const VectorVariable*>(mesh.getVariable(found.made_ ? found.made_->velocity : name));
    return found.velocity_ ? std::optional(std::move(found)) : std::nullopt;
}

bool VelocityFormula::read(const std::vector<std::string>& texts, const std::string& name, DomainGeometry& mesh,
                           Names& underWay) {
    // A name that is still being read can't be entered again, which ends the search instead of
    // recursing forever. It is taken out on success, so that two branches may share an input.
    if (!underWay.insert(name).second) // an expression may replace a variable that it names
        return false;
    program_ = ExpressionEvaluator::compile(texts, name);
    results_ = texts.size();
    for (const std::string& used : program_->variables()) {
        std::optional<VelocityFormula> input = find(used, mesh, underWay);
        // Inputs without a velocity, such as Z, go with any other. Two different velocity fields
        // don't, since a Point carries only one.
        if (!input || (velocity_ && input->velocity_ && input->velocity_ != velocity_))
            return false;
        velocity_ = input->velocity_ ? input->velocity_ : velocity_;
        inputs_.emplace(used, std::move(*input));
    }
    underWay.erase(name);
    return true;
}

std::vector<double> VelocityFormula::evaluate(const std::vector<Point>& points, int component) const {
    const auto part = size_t(std::max(component, 0));
    std::vector<double> values(points.size());
    if (made_) {
        parallelFor(points.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                values[i] = double(made_->at(Triplet(points[i].place), Triplet(points[i].velocity)));
        });
        return values;
    }
    if (!program_) {
        std::ranges::transform(points, values.begin(),
                               [&](const Point& point) { return (velocity_ ? point.velocity : point.place)[part]; });
        return values;
    }
    Columns columns(inputs_, points);
    std::vector<float> all(results_ * points.size());
    ExpressionEvaluator::evaluate(*program_, columns, all.data());
    // Results lie point by point: with three of them, component 1 of point 2 is at 3 * 2 + 1 = 7.
    for (size_t i = 0; i < points.size(); ++i)
        values[i] = all[results_ * i + part];
    return values;
}

} // namespace yol
