/*
 * Computes an expression anew at the middles of elements and boundary faces instead of at
 * vertices. Evaluation resolves each name that the expression uses, going down into nested
 * expressions and generated variables, and then builds one Middles for each element set and each
 * boundary. Middles hands the evaluator its columns: values that lie in elements are read as they
 * are, those at vertices are averaged, and an element's place and volume come from the mesh. With
 * a turn, vectors and places are turned before the expression sees them. Inputs has to outlive
 * each Middles, which refers to it.
 */
#include "Corvane/src/formulas/ElementExpressions.h"

#include "Corvane/src/formulas/PostDomainVariableProvider.h"
#include "Corvane/src/sides/Turn.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

// A variable that the expression names.
struct Input {
    // Points into the mesh or to what `own` holds. It may be null, so hasValues() has to be asked
    // before isInElements().
    const Variable* values = nullptr;
    int component = -1;              // of `values`, where the name stands for one
    std::unique_ptr<Variable> own{}; // it is an expression, too
    const Turn* turn = nullptr;      // of its vectors

    bool hasValues() const { return values && !values->getLists().empty(); }
    bool isInElements() const { return !values->getElementSetNames().empty(); }
};
using Inputs = std::map<std::string, Input>;

// The middles of one set of elements, or of faces of a boundary.
class Middles : public ExpressionDataIF {
  public:
    using FindNodes = std::function<void(size_t number, std::vector<int>& nodes)>;
    // What elements have of their shape: their own places and volumes, not means over nodes. Without data for others.
    using FindShape = std::function<ExpressionColumn(const std::string& name)>;

    Middles(const Inputs& inputs, Variable::Description where, size_t size, FindNodes findNodes,
            FindShape findShape = nullptr)
        : inputs_(inputs), where_(std::move(where)), size_(size), findNodes_(std::move(findNodes)),
          findShape_(std::move(findShape)) {}

    size_t size() const override { return size_; }
    // Inputs at vertices can be averaged anywhere. Those in elements need exactly one value for
    // each middle of this set.
    bool fetch(const std::string& name) override {
        const Input& input = inputs_.at(name);
        return !input.isInElements() || SetValues(*input.values, where_.location, where_.set).size() == size_;
    }
    bool column(const std::string& name, int component, ExpressionColumn& column) override {
        // Shape goes before inputs, so X, Y, Z and Volume are those of the element itself even if
        // a variable of that name exists at the vertices.
        if (findShape_ && (column = findShape_(name)).data)
            return true;
        const Input& input = inputs_.at(name);
        // Either number may be -1 for none. A name that stands for the Z component has
        // input.component 2 and gives part 2, and a plain scalar gives 0.
        const auto part = static_cast<size_t>(std::max({component, input.component, 0}));
        // The column keeps a bare pointer, so the values stay in columns_. When that grows, the
        // inner vectors are moved and their data stays where it is.
        const std::vector<float>& values =
            columns_.emplace_back(input.isInElements() ? read(input, part) : average(input, part));
        column = {values.data(), 1, size_};
        return true;
    }

    // Nothing is added when an input has no values here.
    void addTo(Variable& result, const ExpressionProgram& program) {
        if (!std::ranges::all_of(inputs_, [&](const auto& input) { return fetch(input.first); }))
            return;
        if (auto* vector = dynamic_cast<VectorVariable*>(&result)) {
            TripletYOLVector values(size_);
            // The triplets are filled as one run of floats, three for each middle.
            ExpressionEvaluator::evaluate(program, *this, reinterpret_cast<float*>(values.data()));
            return vector->setTripletValues(std::move(values), where_);
        }
        FloatYOLVectorConcrete values(size_);
        ExpressionEvaluator::evaluate(program, *this, values.data());
        static_cast<ScalarVariable&>(result).setFloatValues(std::move(values), where_);
    }

  private:
    std::vector<float> read(const Input& input, size_t component) const {
        const SetValues given(*input.values, where_.location, where_.set);
        std::vector<float> values(size_);
        // The whole vector is turned before one component is taken, as the turned component can
        // depend on all three given ones.
        for (size_t i = 0; i < size_; ++i)
            values[i] = (input.turn ? input.turn->value(given[i]) : given[i])[component];
        return values;
    }

    std::vector<float> average(const Input& input, size_t component) const {
        if (!input.turn)
            return average(*input.values, component);
        // All three means are needed before turning, even for one component. The third vector is
        // then overwritten with the result, each entry being read before it is replaced.
        const std::vector<float> x = average(*input.values, 0), y = average(*input.values, 1);
        std::vector<float> means = average(*input.values, 2);
        for (size_t i = 0; i < size_; ++i)
            means[i] = input.turn->value({x[i], y[i], means[i]})[component];
        return means;
    }

    std::vector<float> average(const Variable& variable, size_t component) const {
        const auto* vector = dynamic_cast<const VectorVariable*>(&variable);
        const TripletYOLVector* triplets = vector ? &vector->getTripletValues() : nullptr;
        const FloatYOLVector* floats =
            vector ? nullptr : &static_cast<const ScalarVariable&>(variable).getFloatValues();
        std::vector<float> means(size_);
        parallelFor(size_, 1 << 13, [&](size_t begin, size_t end) {
            // Each range has its own list of nodes, and each index writes only its own mean, so
            // the threads share nothing that they change.
            std::vector<int> nodes;
            for (size_t i = begin; i < end; ++i) {
                nodes.clear();
                findNodes_(i, nodes);
                double sum = 0;
                // One undefined node makes the mean undefined: 1, 2, 3 and 6 give 3, but not if
                // one of them is UNDEFINED. Starting from !nodes.empty() also keeps a middle
                // without nodes from dividing by zero.
                bool isKnown = !nodes.empty();
                for (const int node : nodes) {
                    const auto vertex = static_cast<size_t>(node);
                    const float value = triplets ? (*triplets)[vertex][component] : (*floats)[vertex];
                    isKnown &= value != UNDEFINED;
                    sum += value;
                }
                means[i] = isKnown ? static_cast<float>(sum / static_cast<double>(nodes.size())) : UNDEFINED;
            }
        });
        return means;
    }

    const Inputs& inputs_;
    const Variable::Description where_;
    const size_t size_;
    const FindNodes findNodes_;
    const FindShape findShape_;
    std::vector<std::vector<float>> columns_;
};

class Evaluation {
  public:
    Evaluation(DomainGeometry& mesh, TROVDIImp& results, const Turn* turn = nullptr)
        : mesh_(mesh), results_(results), turn_(turn) {}

    std::unique_ptr<Variable> evaluate(const std::string& name) {
        const std::vector<std::string> texts =
            Geometry::getGeometryInfo()->getVariableExpressions(name, mesh_.getName());
        if (texts.empty())
            return generate(name);
        // A name met again while its inputs are being found gives null. findInput then falls back
        // to the variable of the mesh, so an expression for p that names p uses the stored p and
        // does not recurse forever.
        if (!underWay_.insert(name).second)
            return nullptr;
        const ExpressionProgram program = ExpressionEvaluator::compile(texts, name);
        Inputs inputs;
        for (const std::string& used : program.variables())
            inputs[used] = findInput(used);
        underWay_.erase(name);
        // Missing values are tested first because isInElements() dereferences them. If all inputs
        // lie at the vertices, or there are none, elements would add nothing, and the answer is
        // null.
        if (std::ranges::any_of(inputs, [](const auto& input) { return !input.second.hasValues(); }) ||
            std::ranges::none_of(inputs, [](const auto& input) { return input.second.isInElements(); }))
            return nullptr;

        std::unique_ptr<Variable> result;
        if (texts.size() == 3)
            result = std::make_unique<VectorVariable>(VarType::Conservative, VarLocation::FaceAndElement);
        else
            result = std::make_unique<ScalarVariable>(VarType::Conservative, VarLocation::FaceAndElement);
        // Volumes and centres are stored for the whole mesh in the order of the sets. With sets of
        // 100 and 50 elements the second starts at 100, also when addTo() left the first out.
        size_t first = 0; // element of the set, counted through all
        for (const ShapeSet* set : mesh_.getElementSets()) {
            middlesOf(*set, first, inputs).addTo(*result, program);
            first += set->size();
        }
        for (const BoundaryFaces& faces : BoundaryFaces::find(mesh_, results_))
            middlesOf(faces, inputs).addTo(*result, program);
        return result;
    }

  private:
    std::unique_ptr<Variable> generate(const std::string& name) const {
        std::unique_ptr<Variable> made = PostDomainVariableProvider::makeInElements(name, mesh_.getName());
        // Turned here, once and in place, so findInput must not attach the turn again. Scalars
        // stay as they are.
        if (auto* vector = turn_ ? dynamic_cast<VectorVariable*>(made.get()) : nullptr)
            vector->editAll([&](TripletYOLVector& values) {
                for (Triplet& value : values)
                    value = turn_->value(value);
            });
        return made;
    }

    Input findInput(const std::string& name) {
        const Variable* variable = mesh_.getVariable(name);
        const auto* scalar = dynamic_cast<const ScalarVariable*>(variable);
        const bool isComponent = scalar && scalar->isComponent() && !scalar->getVectorName().empty();
        // For a component the whole vector is evaluated, since the expression or generator belongs
        // to the vector's name.
        std::unique_ptr<Variable> own = evaluate(isComponent ? scalar->getVectorName() : name);
        // A stored component cannot be turned alone, so the input refers to its vector and picks
        // the component after turning.
        if (!own && turn_ && isComponent)
            return {mesh_.getVariable(scalar->getVectorName()), scalar->getComponent(), {}, turn_};
        if (!own)
            return {variable, -1, {}, variable && variable->isVector() ? turn_ : nullptr};
        // No turn is given, as the values made here are turned already. Braces evaluate from left
        // to right, so the pointer is read before ownership moves.
        return {own.get(), isComponent ? scalar->getComponent() : -1, std::move(own)};
    }

    Middles middlesOf(const ShapeSet& set, size_t first, const Inputs& inputs) {
        const std::string name = Geometry::getElementSetName(set.getSetNumber());
        return {inputs,
                {VarType::Conservative, VarLocation::Element, name},
                set.size(),
                [&set](size_t i, std::vector<int>& nodes) {
                    std::ranges::copy(set.getVertices(i), std::back_inserter(nodes));
                },
                [this, first, count = set.size()](const std::string& name) -> ExpressionColumn {
                    if (name == "Volume")
                        return {mesh_.getElementVolumes().data() + first, 1, count};
                    if (name.size() != 1 || name[0] < 'X' || name[0] > 'Z')
                        return {};
                    const Triplet* const centres = mesh_.getElementCenters().data() + first;
                    const auto component = size_t(name[0] - 'X');
                    // Centres are triplets of floats: Y starts at float 1 and goes on at 4 and 7,
                    // hence the step of 3. Nothing is copied.
                    if (!turn_)
                        return {reinterpret_cast<const float*>(centres) + component, 3, count};
                    // The column outlives this call, so its data is kept in the Evaluation. Unlike
                    // the centres it holds one component, with a step of 1.
                    std::vector<float>& turned = turnedPlaces_.emplace_back(count);
                    for (size_t i = 0; i < count; ++i)
                        turned[i] = Triplet(turn_->place(TripletD(centres[i])))[component];
                    return {turned.data(), 1, count};
                }};
    }

    static Middles middlesOf(const BoundaryFaces& faces, const Inputs& inputs) {
        const auto findNodes = [&faces](size_t i, std::vector<int>& nodes) {
            // Local nodes of the side become vertices of the mesh. A face without an element gets
            // no nodes and so an undefined mean where it is averaged.
            if (const auto [element, side] = faces[i]; element)
                for (const LocalNode node : element.getFace(side))
                    nodes.push_back(element.getVertex(node));
        };
        // Without a FindShape, coordinates on faces are taken from the inputs like other
        // variables.
        return {inputs, {VarType::Conservative, VarLocation::Face, faces.getName()}, faces.size(), findNodes};
    }

    DomainGeometry& mesh_;
    TROVDIImp& results_;
    const Turn* const turn_; // may be null
    std::vector<std::vector<float>> turnedPlaces_;
    std::set<std::string> underWay_; // an expression may replace a variable that it names
};

} // namespace

std::unique_ptr<Variable> evaluateInElements(const std::string& variable, DomainGeometry& mesh, TROVDIImp& results) {
    // The scope is opened before the evaluation and closed after it, so nested expressions are
    // resolved within it, too.
    const ExpressionScope scope(mesh.getDomain());
    return Evaluation(mesh, results).evaluate(variable);
}

std::unique_ptr<Variable> evaluateTurned(const std::string& variable, DomainGeometry& mesh, TROVDIImp& results,
                                         const Turn& turn) {
    const ExpressionScope scope(mesh.getDomain());
    return Evaluation(mesh, results, &turn).evaluate(variable);
}

} // namespace yol
