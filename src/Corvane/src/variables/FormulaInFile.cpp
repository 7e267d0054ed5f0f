/*
 * Turns a user's formula into a field that can be read at any timestep. FormulaFinder compiles the
 * formula's texts and follows each name in them to a field of the file or to another formula,
 * which it resolves in the same way; one name that leads nowhere ends the whole search with
 * nothing. The field it returns holds its own copies of the program and the inputs. A read then
 * loads the input fields of one step, brings them to the same sets of values and runs the program
 * over one set after another, through ValuesOfSet.
 */
#include "Corvane/src/variables/FormulaInFile.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/variables/CaseExpressions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

namespace {

// Where the values of a name in the formula come from.
struct Input {
    // A key of Fields. A component of a vector has the name of the vector here.
    std::string field;
    int component = 0; // of the field
};
using Inputs = std::map<std::string, Input>;
using Fields = std::map<std::string, trovdi::DISetValues>; // by name

// The values of one set of elements, or at the vertices.
class ValuesOfSet : public ExpressionDataIF {
  public:
    // Keeps references to all three, so it must not outlive them. The size is that of the first
    // field, so there has to be at least one.
    ValuesOfSet(const Inputs& inputs, const Fields& fields, const std::string& set)
        : inputs_(inputs), fields_(fields), set_(set), size_(countIn(fields.begin()->second)) {}

    // A field without this set counts as 0 values and so fails beside one that has some.
    bool areComplete() const {
        return std::ranges::all_of(fields_, [&](const auto& field) { return countIn(field.second) == size_; });
    }
    size_t size() const override { return size_; }
    bool fetch(const std::string&) override { return true; }
    bool column(const std::string& name, int component, ExpressionColumn& column) override {
        const Input& input = inputs_.at(name);
        const trovdi::DISetValues& field = fields_.at(input.field);
        // The values of one place stand side by side, so the number of components is the step to
        // the next place: component 2 of a vector with 3 starts at value 2 and goes on to 5 and 8.
        // The larger component counts, as an input that is a whole variable has 0 and leaves the
        // choice to the caller.
        column = {field.sets.at(set_).data() + std::max(component, input.component), unsigned(field.components), size_};
        return true;
    }

  private:
    size_t countIn(const trovdi::DISetValues& field) const {
        const auto values = field.sets.find(set_);
        return values == field.sets.end() ? 0 : values->second.size() / size_t(field.components);
    }

    const Inputs& inputs_;
    const Fields& fields_;
    const std::string& set_;
    size_t size_;
};

bool isAtVertices(const trovdi::DISetValues& field) {
    return field.sets.contains("");
}

// The means over the elements. Nothing when the values are those of another mesh.
trovdi::DISetValues toElements(const trovdi::DISetValues& field, const DomainGeometry& mesh) {
    const FieldValues& values = field.sets.at("");
    const auto width = size_t(field.components);
    trovdi::DISetValues means{{}, field.components};
    // The count has to fit before nodes serve as indices below. A result without sets leaves
    // evaluate() without values, too.
    if (values.size() != width * mesh.getVertices().size())
        return means;
    for (const std::string& name : mesh.getElementSetNames()) {
        const ShapeSet& elements = *mesh.getElementSet(name);
        FieldValues& ofSet = means.sets[name];
        ofSet.resize(width * elements.size());
        parallelFor(elements.size(), 1 << 13, [&](size_t begin, size_t end) {
            // Here i counts single numbers, not elements. With a width of 3, i = 7 is component 1
            // of element 2, and its node 5 gives values[16]. Each i writes only its own place, so
            // the ranges can run side by side.
            for (size_t i = width * begin; i < width * end; ++i) {
                const std::span<const int> nodes = elements.getVertices(i / width);
                double sum = 0;
                bool isKnown = !nodes.empty();
                for (const int node : nodes) {
                    const float value = values[width * size_t(node) + i % width];
                    isKnown &= isDefined(value);
                    sum += value;
                }
                // One undefined node makes the whole mean undefined. So does an element without
                // nodes, where the mean would be 0 / 0.
                ofSet[i] = isKnown ? float(sum / double(nodes.size())) : UNDEFINED;
            }
        });
    }
    return means;
}

// Beside values in elements, those at the vertices count there, too.
void bringTogether(Fields& fields, const std::string& domain) {
    const auto isInElements = [](const auto& field) {
        return !field.second.sets.empty() && !isAtVertices(field.second);
    };
    // The mesh is needed only when some field is in elements. Fields that are all at the vertices
    // match already and stay there.
    const DomainGeometry* const mesh =
        std::ranges::any_of(fields, isInElements) ? DataStorage::instance()->getDomainGeometry(domain) : nullptr;
    for (auto& [name, field] : fields)
        if (mesh && isAtVertices(field))
            field = toElements(field, *mesh);
}

trovdi::DISetValues evaluate(const ExpressionProgram& program, int components, const Inputs& inputs,
                             const Fields& fields) {
    trovdi::DISetValues made{{}, components};
    // The first field decides which sets there are. The others need as many values in each of
    // them, or nothing is returned, not even the sets already done.
    for (const auto& [set, first] : fields.begin()->second.sets) {
        ValuesOfSet data(inputs, fields, set);
        if (!data.areComplete())
            return {}; // a solid lacks what the fluid has
        FieldValues& values = made.sets[set];
        values.resize(data.size() * size_t(components));
        ExpressionEvaluator::evaluate(program, data, values.data());
    }
    return made;
}

class FormulaFinder {
  public:
    explicit FormulaFinder(TROVDIImp& results) : results_(results) {
        const Reads::Calculation ofNobody(nullptr); // the names stay the same at all timesteps
        ofTimestep_ = CaseExpressions::getOfTimestep(results);
    }

    std::optional<RunRanges::Field> find(const std::string& name) {
        const Names texts =
            Geometry::getGeometryInfo()->getVariableExpressions(name, OpenCases::getCasePath(results_.getCaseName()));
        // With a = b + 1 and b = a * 2, the search for a leads to b and back to a, which is
        // already in the set, so it ends here instead of running on forever.
        if (texts.empty() || !underWay_.insert(name).second)
            return std::nullopt;
        // This text becomes the name of the field and grows by what the formula leans on, so that
        // a change in one of those gives another name. For f = g * 2 with a formula g = Density +
        // 1 it ends as "f = g * 2; g = Density + 1".
        std::string definition = name + " = " + StringUtilities::vectorToString(texts, ", ");
        if (!std::ranges::all_of(texts, [&](const std::string& text) { return addDefinitions(text, definition); }))
            return std::nullopt;
        const ExpressionProgram program = ExpressionEvaluator::compile(texts, name);
        Inputs inputs;
        std::map<std::string, RunRanges::Field> fields;
        for (const std::string& used : program.variables()) {
            const auto input = findInput(used);
            const auto field = input ? findField(input->field) : std::nullopt;
            if (!field)
                return std::nullopt;
            inputs.emplace(used, *input);
            // Two components of one vector are two inputs but a single field, which is then read
            // once and named once.
            if (fields.emplace(input->field, *field).second && field->name != input->field)
                definition += "; " + field->name;
        }
        // Two inputs may both lead to the same formula, which is no loop. Failed searches can
        // leave their name behind, as they end the search as a whole.
        underWay_.erase(name);
        // A formula of constants alone has no field to tell how many values to make, and
        // evaluate() needs a first one.
        if (fields.empty())
            return std::nullopt;
        // Everything is captured by copy, as the finder is gone when this gets called. The fields
        // must be brought together before evaluate() compares their sizes.
        return RunRanges::Field{definition, [=, components = int(texts.size())](const std::string& domain, int step) {
                                    Fields values;
                                    for (const auto& [field, source] : fields)
                                        values[field] = source.read(domain, step);
                                    bringTogether(values, domain);
                                    return evaluate(program, components, inputs, values);
                                }};
    }

  private:
    // Of the named expressions in a text, also of those in these. False for what another timestep or domain may have
    // otherwise.
    bool addDefinitions(const std::string& text, std::string& definitions) const {
        if (!ExpressionEvaluator::getLocatorsUsed(text, "").empty())
            return false;
        for (const std::string& name : ExpressionEvaluator::getExpressionsUsed(text)) {
            const bool isOfDomains =
                ResultsExpressions::instance().isDefined(name) && results_.getExpressionDefinition(name).empty();
            const expressions::Meaning meaning = expressions::findMeaning(name);
            if (isOfDomains || ofTimestep_.contains(name) || !meaning.definition)
                return false;
            definitions += "; " + name + " = " + meaning.definition->definition;
        }
        return true;
    }

    static std::optional<Input> findInput(const std::string& name) {
        const VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
        if (!variable || variable->getValue("Boundary Values") == "Hybrid") // the file has those apart
            return std::nullopt;
        if (variable->getValue("Recipe") != "Vector Component")
            return Input{name};
        // The index in the object counts from 1, the one in Input from 0: 3 becomes 2.
        return Input{variable->getValue("Variable"), variable->getIntValue("Component Index") - 1};
    }

    std::optional<RunRanges::Field> findField(const std::string& name) {
        const auto& inFile = results_.getVariableInfoMap();
        // What the file holds comes before a formula of the same name. Entries marked as Fourier
        // ones are not read directly and have to pass as formulas.
        if (const auto info = inFile.find(name); info != inFile.end() && !info->second.fourier)
            return RunRanges::getInFile(name, results_);
        return find(name);
    }

    TROVDIImp& results_;
    ParamMap ofTimestep_;
    std::set<std::string> underWay_; // a formula that leads back to itself
};

} // namespace

std::optional<RunRanges::Field> findFormulaInFile(const std::string& variable, TROVDIImp& results) {
    // Stands before the search and lasts through it, so that the names of expressions are looked
    // up within this case.
    const ExpressionScope ofCase(OpenCases::getCasePath(results.getCaseName()) + "/");
    try {
        return FormulaFinder(results).find(variable);
    } catch (const expressions::error&) {
        return std::nullopt; // whoever evaluates the variable tells what is wrong with its text
    }
}

} // namespace yol
