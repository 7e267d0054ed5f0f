/*
 * Computes what the calculator objects ask for and writes the answers back onto the same objects
 * as text. An executor reads the settings from its object, has a function, a mesh count or a
 * search for extremes carried out, and stores the outcome. Old results are emptied before anything
 * is computed, so a calculation that throws leaves blanks and not the numbers of the last run.
 * Apart from the mesh counts, results pass through toPreferredUnits before they are stored.
 */
#include "Corvane/src/calculators/CalculatorExecutors.h"

#include "Corvane/src/results/CaseObjects.h"
#include "Corvane/src/results/DataReader.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// Each name is a parameter of the domains, where it is read, and of the calculator, where the sum
// goes. MeshExecutor::invoke lists the entries one by one when it clears them, so a new one has to
// be added there too.
constexpr const char* meshCounts[] = {"Number of Nodes",    "Number of Elements", "Number of Tetrahedra",
                                      "Number of Wedges",   "Number of Pyramids", "Number of Hexahedra",
                                      "Number of Polyhedra"};

// An empty text means that there is no result, unlike "undef", which means that a calculation gave
// no valid one.
void clearResults(ZAQObject& object, std::initializer_list<const char*> parameters) {
    for (const char* parameter : parameters)
        object.setValueWithoutPending(parameter, "");
}

void writeResult(ZAQObject& object, const Quantity& result) {
    const Quantity shown = toPreferredUnits(result);
    object.setValueWithoutPending("Result", result.isValid() ? Quantity::valueToString(shown.getVal()) : "undef");
    object.setValueWithoutPending("Result Units", result.isValid() ? shown.getUnits() : "");
}

// "Global_X" is x; "Global" alone names no direction. Other frames are left to the function.
std::string readAxis(const std::string& axis) {
    // "Global" and "None" both become an empty axis. A text that isn't in the table is returned
    // unchanged.
    static const std::map<std::string, std::string> globalAxes = {
        {"Global", ""}, {"None", ""}, {"Global_X", "X"}, {"Global_Y", "Y"}, {"Global_Z", "Z"}};
    const auto known = globalAxes.find(axis);
    return known == globalAxes.end() ? axis : known->second;
}

// While it lives, functions count only what lies on the domains of one case.
class OnlyCase : CalcDomainLimiterIF {
  public:
    explicit OnlyCase(const std::string& caseName) {
        // The domains are stored before the limiter is registered, so it can answer from the first
        // question on. If the name fits no case nothing is registered, and the functions stay
        // unlimited.
        const std::set<std::string> domains = DataReader::instance()->getLoadedDomains(caseName);
        domains_.assign(domains.begin(), domains.end());
        if (CaseObjects::findCase(caseName))
            FunctionCalculator::instance()->setDomainLimiter(this);
    }
    // This removes whatever limiter is set, so two of these must not overlap: the end of the inner
    // one would also lift the limit of the outer.
    ~OnlyCase() override { FunctionCalculator::instance()->setDomainLimiter(nullptr); }
    // The destructor of a copy would lift the limit while the first object still lives.
    OnlyCase(const OnlyCase&) = delete;
    OnlyCase& operator=(const OnlyCase&) = delete;

  private:
    std::vector<std::string> getValidDomains(const std::string&) override { return domains_; }
    std::vector<std::string> domains_;
};

// Domains with 100 and 40 nodes give 140. The number starts at 0 for each domain, so one without
// an object adds nothing.
void countMesh(ZAQObject& calculator, const std::set<std::string>& domains) {
    for (const char* count : meshCounts) {
        long sum = 0;
        for (const std::string& path : domains) {
            long number = 0;
            if (const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path))
                StringUtilities::toNumber(domain->getValue(count), number);
            sum += number;
        }
        calculator.setValueWithoutPending(count, std::to_string(sum));
    }
}

void findExtremes(ZAQObject& calculator, const std::string& measure, const std::set<std::string>& domains) {
    // UNDEFINED stands for "nothing found yet" here and for a missing value in the data. The first
    // real value sets both: from UNDEFINED, 3, 1 the results are 3 and 3, then 1 and 3.
    float least = UNDEFINED, most = UNDEFINED;
    for (const std::string& domain : domains) {
        // The cast gives null if there is no such variable on the domain and also if it isn't a
        // scalar; both end in the same error.
        const auto* values = dynamic_cast<ScalarVariable*>(DataStorageBase::instance()->getVariable(measure, domain));
        if (!values)
            throw data::notFound(
                "MeshExecutor", "invoke",
                UserMsg("'%1' cannot be computed on '%2'.").arg(measure).arg(StringUtilities::pathBaseName(domain)));
        const FloatYOLVector& numbers = values->getFloatValues();
        for (size_t i = 0; i < numbers.size(); ++i) {
            const float value = numbers[i];
            // Without this the marker itself would be compared as if it were a value.
            if (value == UNDEFINED)
                continue;
            least = least == UNDEFINED ? value : std::min(least, value);
            most = most == UNDEFINED ? value : std::max(most, value);
        }
    }
    // Both are set by the same value, so looking at one is enough.
    if (least == UNDEFINED)
        throw data::notFound("MeshExecutor", "invoke", UserMsg("'%1' has no values here.").arg(measure));
    // The values are in base units. Both extremes are converted from the same units, so the units
    // of the smallest serve for the two.
    const std::string units = EngineUnitSystemHandler::instance()->getBaseUnitsForVariable(measure);
    const Quantity smallest = toPreferredUnits({least, units}), largest = toPreferredUnits({most, units});
    calculator.setValueWithoutPending("Min Result", Quantity::valueToString(smallest.getVal()));
    calculator.setValueWithoutPending("Max Result", Quantity::valueToString(largest.getVal()));
    calculator.setValueWithoutPending("Result Units", smallest.getUnits());
    if (VariableZAQObject* variable = VariableUtilities::findVariableObject(measure))
        variable->updateUserVariableRange();
}

} // namespace

Quantity toPreferredUnits(const Quantity& quantity) {
    const std::string units = EngineUnitSystemHandler::instance()->getPreferredUnitsFromUnits(
        quantity.getUnits(), quantity.getQuantityType());
    // Converted is a copy, so the caller's quantity stays as it is. An invalid quantity, or one
    // without preferred units, is returned unconverted.
    Quantity converted = quantity;
    return quantity.isValid() && !units.empty() ? converted.convertTo(units) : converted;
}

void CalculateExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {});
    ZAQObject& calculator = CaseObjects::getOrCreate("CALCULATOR");
    clearResults(calculator, {"Result", "Result Units"});
    // It needs a name to last until the function has been evaluated; an unnamed object would lift
    // the limit at once.
    const OnlyCase limits(calculator.getValue("Case Name"));
    writeResult(calculator,
                FunctionCalculator::instance()->evaluate(
                    calculator.getValue("Function"), calculator.getValue("Location"), calculator.getValue("Expression"),
                    readAxis(calculator.getValue("Axis")), calculator.getValue("Fluid")));
}

void MeshExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"case"});
    ZAQObject& calculator = CaseObjects::getOrCreate("MESH CALCULATOR");
    clearResults(calculator, {"Min Result", "Max Result", "Result Units"});
    clearResults(calculator, {meshCounts[0], meshCounts[1], meshCounts[2], meshCounts[3], meshCounts[4], meshCounts[5],
                              meshCounts[6]});
    const ZAQObject* reader = CaseObjects::findReader();
    // The option comes first, then the active case. Without a reader the name is empty, which the
    // error below reports as no results loaded.
    const std::string caseName = options.get("case", reader ? reader->getValue("Active Case Name") : "");
    if (!CaseObjects::findCase(caseName))
        throw data::notFound("MeshExecutor", "invoke",
                             caseName.empty() ? UserMsg("No results are loaded.")
                                              : UserMsg("There is no case '%1'.").arg(caseName));
    const std::set<std::string> domains = DataReader::instance()->getLoadedDomains(caseName);
    // Any other text is taken for the name of a variable whose extremes are wanted.
    if (const std::string function = calculator.getValue("Mesh Function"); function == "Mesh Statistics")
        countMesh(calculator, domains);
    else
        findExtremes(calculator, function, domains);
}

void ExpressionEvaluatorCalcFunc::operator()(ZAQObject* object, const std::string&) {
    clearResults(*object, {"Result", "Result Units"});
    // An empty expression is no error: the results just stay blank.
    if (const std::string expression = object->getValue("Evaluated Expression"); !expression.empty())
        writeResult(*object, ExpressionEvaluator::evalSingleValue(expression, ""));
}

} // namespace yol
