// Flows through boundaries, forces and torques, as the solver monitored them last.

#include "Corvane/src/reports/TableGenerator.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
#include "yol/MonitorData/MonitorUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <cfloat>

namespace yol {

namespace {

using Values = std::map<std::string, double>; // of a row, by column

const TableGenerator::Style valueStyle{.alignment = "Right", .isScientific = true};

std::string getFlowVariableLabel(const std::string& name) {
    static const ParamMap labels{{"P-Mass", "Mass Flow"}, {"P-Vol", "Mass"}, {"U-Mom", "X"}, {"V-Mom", "Y"},
                                 {"W-Mom", "Z"},          {"X-DIR", "X"},    {"Y-DIR", "Y"}, {"Z-DIR", "Z"}};
    return labels.contains(name) ? std::string(UserMsg(labels.at(name))) : name;
}

// The solver monitors in SI units. Of others the table tells the name.
struct Units {
    // A factor of 1 leaves the label empty, so a heading or row then names no unit; any other
    // factor comes with the unit in brackets.
    explicit Units(std::string name) {
        EngineUnitSystemHandler::instance()->convertToUserUnits(factor, name);
        if (factor != 1)
            label = " [" + name + "]";
    }
    double factor = 1;
    std::string label;
};

Units getFlowUnits(const std::string& equation) {
    return Units(equation == "P-Mass" ? "kg s^-1" : equation.ends_with("-Mom") ? "N" : "");
}

// No number for what is undefined: so are then all sums with it.
double checked(float value) {
    // FLT_MAX / 10 is about 3.4e37. A value of that size or more, an infinity and a NaN all fail
    // the comparison and give NAN.
    return std::abs(value) < FLT_MAX / 10 ? value : NAN;
}

// From the third column on.
void putValues(TableGenerator& table, int row, const std::set<std::string>& columns, const Values& values,
               const std::function<Units(const std::string& column)>& getUnits) {
    // The columns come from a sorted set, so the values stand under their headings as long as both
    // are given the same set. A column without a value stays blank, a NaN reads Undefined, and a
    // number is multiplied by the factor of its unit.
    for (int column = 2; const std::string& name : columns) {
        const auto found = values.find(name);
        const std::string text =
            found == values.end() ? ""
            : std::isnan(found->second)
                ? "Undefined"
                : StringUtilities::toString(static_cast<float>(found->second) * getUnits(name).factor);
        table.put({row, column++}, text, valueStyle);
    }
}

void putFlowHeadings(TableGenerator& table, const std::set<std::string>& equations) {
    const TableGenerator::Style& style = TableGenerator::heading;
    table.put({0, 0}, UserMsg("Location"), style, {2, 1});
    table.put({0, 1}, UserMsg("Type"), style, {2, 1});
    // The momentum equations share one heading, and their own labels go into the second row. With
    // P-Mass, U-Mom, V-Mom and W-Mom, P-Mass fills both rows of column 2, Momentum covers columns
    // 3 to 5 of row 0, and X, Y and Z stand below it. This counts on all three being present and
    // adjacent in the sorted set.
    for (int column = 2; const std::string& name : equations) {
        const bool isMomentum = name == "U-Mom" || name == "V-Mom" || name == "W-Mom";
        const std::string units = getFlowUnits(name).label;
        if (name == "U-Mom")
            table.put({0, column}, std::string(UserMsg("Momentum")) + units, style, {1, 3});
        table.put({isMomentum, column++}, getFlowVariableLabel(name) + (isMomentum ? "" : units), style,
                  {isMomentum ? 1 : 2, 1});
    }
}

struct ForceRow {
    const char *option, *category, *part, *label; // no part: the total
};
const ForceRow forceRows[] = {{"Show Forces", "FORCE", "NORMAL", "Pressure Force"},
                              {"Show Forces", "FORCE", "TANGENTIAL", "Viscous Force"},
                              {"Show Forces", "FORCE", "", "Total Force"},
                              {"Show Torques", "MOMENT", "NORMAL", "Pressure Torque"},
                              {"Show Torques", "MOMENT", "TANGENTIAL", "Viscous Torque"},
                              {"Show Torques", "MOMENT", "", "Total Torque"}};

} // namespace

std::string TableGenerator::findMonitoredFile() {
    const std::string file = YOLFile::getFilePath(case_.getValue("Current Case Name"));
    const std::string name = StringUtilities::toLowerCase(file);
    // The ending res also lets mres through, which is told apart below. The comparison ignores
    // case, but the path is returned as it was written.
    if (case_.getValue("Current File Type") != "TROV5" ||
        !(name.ends_with("res") || name.ends_with("bak") || name.ends_with("trn")))
        return "";
    if (!name.ends_with("mres"))
        return file;
    captionSuffix_ = UserMsg("(Final Results)");
    return TROVDI::getMultiConfigurationFileList(file).back();
}

void TableGenerator::generateBoundaryFlowTable() {
    const std::string file = findMonitoredFile();
    if (file.empty() || !options_.getBoolValue("Show Boundary Flow Summary"))
        return;
    struct Row {
        std::string label, type;
        Values values{};
    };
    // Sorted by kind, then location, then phase, which is also the order of the rows in the table.
    std::map<Names, Row> rows;
    std::set<std::string> equations;
    for (const auto& flow : MonitorUtils::instance().getBoundaryFlows(file)) {
        // Leading hyphens are cut off: --Water gives Water. A name of hyphens alone finds npos,
        // which min turns into the length, so substr returns an empty phase instead of throwing.
        const std::string phase = flow.fluid.substr(std::min(flow.fluid.find_first_not_of('-'), flow.fluid.size()));
        const std::string shown = phase.empty() && flow.equation == "P-Vol" ? "Bulk" : phase;
        const Row row{flow.location + (shown.empty() ? "" : "  ( " + shown + " )"),
                      StringUtilities::capitalizeWords(flow.kind)};
        // The first flow of a key makes the row with its label; later ones only add their values.
        // A second value for the same equation is ignored, as emplace keeps the first.
        Values& values = rows.try_emplace({flow.kind, flow.location, phase}, row).first->second.values;
        values.emplace(flow.equation, checked(flow.value));
        equations.insert(flow.equation);
    }
    if (rows.empty())
        return;
    putFlowHeadings(*this, equations);
    for (int number = 2; const auto& [key, row] : rows) {
        putName({number, 0}, row.label, {});
        put({number, 1}, row.type, {});
        putValues(*this, number++, equations, row.values, getFlowUnits);
    }
}

void TableGenerator::generateForceTable() {
    const std::string file = findMonitoredFile();
    if (file.empty() || !options_.getBoolValue("Show Force and Torque Summary"))
        return;
    std::map<std::string, std::map<Names, Values>> locations; // their rows by category and part
    std::set<std::string> directions;
    for (const auto& load : MonitorUtils::instance().getForcesAndTorques(file)) {
        auto& rows = locations[load.location];
        rows[{load.category, load.subcategory}].emplace(load.direction, checked(load.value));
        // The total is summed here from all parts, under an empty part name: 3 normal and 0.5
        // tangential give 3.5. If one of them is NaN, so is the total, and it reads Undefined.
        rows[{load.category, ""}][load.direction] += checked(load.value);
        directions.insert(load.direction);
    }
    if (locations.empty())
        return;
    put({0, 0}, UserMsg("Location"), heading);
    put({0, 1}, UserMsg("Type"), heading);
    for (int column = 2; const std::string& direction : directions)
        put({0, column++}, getFlowVariableLabel(direction), heading);
    for (int number = 1; auto& [location, rows] : locations) {
        const int first = number;
        for (const ForceRow& row : forceRows)
            if (options_.getBoolValue(row.option)) {
                const Units units(std::string(row.category) == "FORCE" ? "N" : "N m");
                put({number, 1}, std::string(UserMsg(row.label)) + units.label,
                    {.background = light, .bold = *row.part == 0});
                // A part that was not monitored is created empty here and leaves its values blank.
                putValues(*this, number++, directions, rows[Names{row.category, row.part}],
                          [&](const std::string&) { return units; });
            }
        // Put last, because only now is it known how many rows the name spans: with both options
        // on it is 6, so the second location starts in row 7.
        putName({first, 0}, location, {}, {number - first, 1});
    }
}

} // namespace yol
