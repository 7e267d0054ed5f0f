/*
 * Asks the engine for a measure of mesh quality, or for mesh counts, and appends the answer as
 * HTML. For each chosen case, calculateCases() puts the question to the calculator object, waits
 * for the run, reads the results back from the same object and hands them to one of the two
 * describe functions.
 */
#include "Orvo/src/calculators/MeshCalculator.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/Containers.h"
#include "yol/GuiWidgets/Ranges.h"

namespace {

const QString calculator = "/MESH CALCULATOR";

QString describeRange(const ParamMap& result, const QString& variable) {
    const auto line = [&](const char* label, const char* name) {
        return "&nbsp;" + QUserMsg(label).str() + withUnits(result.value(name), result.value("Result Units")) + "<br>";
    };
    return line("Min: ", "Min Result") + line("Max: ", "Max Result") + "<br><i>" +
           QUserMsg("Global range of Variable <b>%1</b> has been updated.").arg(variable).str() + "</i><br>";
}

// Expects the parameter names to be the visible labels: "Wedges" is read from "Number of Wedges".
// The shapes are indented below the two totals.
QString describeCounts(const ParamMap& result) {
    QString text;
    for (const QString name : {"Number of Nodes", "Number of Elements"})
        text += QUserMsg(name + ": ").str() + result.value(name) + "<br>";
    for (const QString shape : {"Tetrahedra", "Wedges", "Pyramids", "Hexahedra", "Polyhedra"})
        text += "&nbsp;&nbsp;" + QUserMsg(shape + ": ").str() + result.value("Number of " + shape) + "<br>";
    return text;
}

} // namespace

MeshCalculator::MeshCalculator(QWidget* parent)
    : CalculatorPage(parent, "Mesh Calculator"), function_(new ComboParamWgt(this, "Function")),
      case_(new CaseParamWgt(this, "Case", {.allCases = true, .followComparison = true})) {
    setHelpId("Mesh Calculator");
    function_->setChoices({"Maximum Face Angle",
                           "Minimum Face Angle",
                           "Edge Length Ratio",
                           "Connectivity Number",
                           "Element Volume Ratio",
                           {"Mesh Statistics", "Mesh Information"}});
    function_->setValue("Maximum Face Angle");
    arguments_->addParamWgt(function_);
    arguments_->addParamWgt(case_);
}

void MeshCalculator::calculateCases() {
    const QString function = function_->getValue();
    const bool counts = function == "Mesh Statistics";
    // Splitting an empty value gives one empty string, so the loop still runs once, without a case
    // parameter and without "for ..." in the heading.
    for (const QString& chosen : case_->getValue().split(',')) {
        const QString caseName = isCaseComparisonLabel(chosen) ? caseNameForComparisonLabel(chosen) : chosen;
        yol::QStringActionBuilder action("mesh");
        if (!caseName.isEmpty())
            action.addParam("case", caseName);
        const ParamCollection question = {{calculator, {{"Mesh Function", function}}}};
        // A failed run ends the loop; results already appended for earlier cases stay in the box.
        if (!engine().runZAQ(EngineInterface::makeZAQ(question, {}, action.getZAQ()), false))
            return;
        // Every case answers through this one path, so read its results before the next case runs.
        const ParamMap result = engine().getObjectInternalParamsByPath(calculator);
        appendResult("<b>" + QUserMsg(counts ? "Mesh Information" : function).str() +
                     (caseName.isEmpty() ? "" : " for " + caseName.toHtmlEscaped()) + "</b><br><br>" +
                     (counts ? describeCounts(result) : describeRange(result, function)));
    }
}
