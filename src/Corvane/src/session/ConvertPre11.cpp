// The words of releases before 11.

#include "Corvane/src/session/Converters.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

using namespace EditableText;

namespace {

using Renames = std::map<std::string, std::string, std::less<>>;

// The whole value must match an entry of the table; others stay as they are.
void changeValues(Statement& object, const char* parameter, const Renames& values) {
    for (Statement& each : object.inside)
        if (each.isParameter(parameter) && values.contains(each.value))
            each.setValue(values.at(each.value));
}

// Nothing is set when the old text doesn't occur. Otherwise countStatements() could take an
// untouched statement for a changed one.
void replaceInValue(Statement& statement, std::string_view old, std::string_view now) {
    if (statement.value.find(old) != std::string::npos)
        statement.setValue(StringUtilities::replaceSubstring(statement.value, old, now));
}

// --- Names

// It was a scalar once; without results that say so, it is a vector.
const char* getTypeOfWallShear() {
    // The first object whose path ends this way decides, with or without a fluid before the name.
    // The components end in a letter of their own and don't match.
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (object->getPath().ends_with("Wall Shear"))
            return object->getType() == "VECTOR VARIABLE" ? "VECTOR VARIABLE" : "SCALAR VARIABLE";
    return "VECTOR VARIABLE";
}

// Matches the objects of the components, also with a fluid before the name. Parameters that
// mention one as their value are kept.
bool isWallShearComponent(const Statement& statement) {
    const std::string& name = statement.value;
    return statement.isObject() &&
           (name.ends_with("Wall Shear X") || name.ends_with("Wall Shear Y") || name.ends_with("Wall Shear Z"));
}

// Changes names and values in one statement without looking at its surroundings. It must run on
// the whole text before convertObject(), which knows object types by their new names alone.
void convertNames(Statement& statement, const char* typeOfWallShear) {
    static const Renames parameters = {{"Turbo Rotation Axis Type", "Rotation Axis Type"},
                                       {"Turbo Rotation Axis From", "Rotation Axis From"},
                                       {"Turbo Rotation Axis To", "Rotation Axis To"},
                                       {"Turbo Principal Axis", "Principal Axis"}};
    if (!statement.isObject() && !statement.isParameter())
        return;
    replaceInValue(statement, "RMS Velocity X", "RMS Velocity u");
    replaceInValue(statement, "RMS Velocity Y", "RMS Velocity v");
    replaceInValue(statement, "RMS Velocity Z", "RMS Velocity w");
    if (statement.value == "Default TROV-Post Camera")
        statement.setValue("Default TROV Camera");
    if (statement.isParameter() && parameters.contains(statement.name))
        statement.change(parameters.at(statement.name), statement.value);
    if (statement.isObject("COORD FRAME"))
        statement.change("COORDINATE FRAME", statement.value);
    const bool isVariable = statement.isObject("SCALAR VARIABLE") || statement.isObject("VECTOR VARIABLE");
    // The type is the name of the statement, so a variable that already has the right one isn't
    // touched.
    if (isVariable && statement.value.ends_with("Wall Shear") && statement.name != typeOfWallShear)
        statement.change(typeOfWallShear, statement.value);
}

// --- Objects of one type

void convertExport(Statement& object) {
    static constexpr std::string_view coordinates = "X, Y, Z";
    rewrite(object.inside, [](Statement& each, Statements& result) {
        // "X, Y, Z, Pressure" becomes Export Geometry true and the list "Pressure". A list of just
        // the coordinates stays as it is.
        if (each.isParameter("Variable List") && each.value.starts_with(coordinates) && each.value != coordinates) {
            result.push_back(Statement::parameter("Export Geometry", "true", each.line));
            std::string others = StringUtilities::replaceSubstring(each.value, coordinates, "");
            // Takes off the comma and blank that are left in front. If nothing else remains, the
            // position is npos and the whole text is erased.
            each.setValue(others.erase(0, others.find_first_not_of(", ")));
        }
        result.push_back(std::move(each));
    });
    // An export without a type becomes Generic. One that has a type gets Export Geometry false,
    // unless the rewrite above or the text itself has given it.
    if (!object.has("Export Type"))
        object.add("Export Type", "Generic");
    else
        object.addIfMissing("Export Geometry", "false");
}

void convertChartRange(Statement& chart) {
    chart.remove({"Chart Font"});
    rewrite(chart.inside, [](Statement& each, Statements& result) {
        if (each.isParameter("Range Selection")) {
            // One setting becomes two. After this change each.value is already "true" or "false",
            // and the Y axis below takes it over from there.
            each.change("X Axis Automatic Range", each.value == "Automatic" ? "true" : "false");
            result.push_back(Statement::parameter("Y Axis Automatic Range", each.value, each.line));
        }
        result.push_back(std::move(each));
    });
}

// Each coordinate had a parameter of its own.
void convertFrame(Statement& frame) {
    // The coordinates listed here fill in for those that the text leaves out. If it gives just
    // "Axis 3 Point X Coord" as 0.5, the frame gets all three points: "0, 0, 0", "0.5, 0, 1" and
    // "1, 0, 0".
    struct Point {
        std::string old;
        const char* name;
        Names coordinates;
    } points[] = {{"Origin", "Origin Point", {"0", "0", "0"}},
                  {"Axis 3 Point", "Axis 3 Point", {"0", "0", "1"}},
                  {"Plane 13 Point", "Plane 13 Point", {"1", "0", "0"}}};
    bool hasCoordinates = false;
    for (Point& point : points)
        for (size_t axis = 0; axis < 3; ++axis)
            if (const std::string old = point.old + " " + "XYZ"[axis] + " Coord"; frame.has(old)) {
                point.coordinates[axis] = frame.get(old);
                frame.remove({old});
                hasCoordinates = true;
            }
    // Without any old coordinate no points are added, so a frame that already gives whole points
    // keeps them.
    if (hasCoordinates)
        for (const Point& point : points)
            frame.add(point.name, StringUtilities::vectorToString(point.coordinates, ", "));
    frame.addIfMissing("Option", "Axis Points");
}

void convertTurboLine(Statement& line) {
    changeValues(line, "Turbo Line Mode",
                 {{"Linear", "Two Points Linear"}, {"Quasi Orthogonal", "Streamwise Location"}});
    // The two known systems turn into a Point Type. They have their new name by then, so the
    // removal below takes only those with another value.
    for (Statement& each : line.inside)
        if (each.isParameter("Point Coord System") && (each.value == "Cartesian" || each.value == "Cylindrical"))
            each.change("Point Type", each.value == "Cartesian" ? "XYZ" : "AR");
    line.remove({"Point Coord System"});
}

void convertObject(Statement& object) {
    static const Renames transforms = {{"Meridional", "3D Meridional"}, {"Blade-to-blade", "3D Turbo"}};
    // Removes components that lie within this object; those at the top level are erased by
    // convertPre11To11().
    std::erase_if(object.inside, isWallShearComponent);
    object.remove({"Ribbon Width", "Stream Ribbon Initial Direction", "Tube Diameter",
                   "Convert to TROV5 Variable Names", "Calculate Global Ranges", "Temporary Directory",
                   "Chart Legend Margin", "Has Axis of Rotation"});
    changeValues(object, "Coord Transform", transforms);
    // Types are compared under their new names: a COORD FRAME has become a COORDINATE FRAME in
    // convertNames().
    const std::string& type = object.name;
    if (type == "EXPORT")
        convertExport(object);
    else if (type == "CHART")
        convertChartRange(object);
    else if (type == "COORDINATE FRAME")
        convertFrame(object);
    else if (type == "TURBO LINE" || type == "INTERNAL TURBO LINE")
        convertTurboLine(object);
    else if (type == "USER SURFACE")
        object.remove({"Use Absolute Pressure"});
    else if (type == "UNIT SYSTEM")
        for (Statement& each : object.inside)
            if (each.isParameter("Custom Units Setting"))
                replaceInValue(each, "Relative Molecular Mass", "Molar Mass");
}

// --- What stood at the top level

// A text had one string; now it has six items.
void makeTextItems(Statement& object) {
    const auto makeItem = [](int number, Statement text) {
        // Read before text is moved into the list.
        const int line = text.line;
        return Statement::object("TEXT ITEM", "Text Item " + std::to_string(number),
                                 {Statement::parameter("Embed Auto Annotation", "Off"),
                                  Statement::parameter("Text Item Active", number == 1 ? "On" : "Off"),
                                  std::move(text)},
                                 line);
    };
    // The first item takes the old string and is switched on. Items 2 to 6 get an empty string and
    // are off. All of them stand where the string stood.
    rewrite(object.inside, [&](Statement& each, Statements& result) {
        if (!each.isParameter("Text String"))
            return result.push_back(std::move(each));
        result.push_back(makeItem(1, std::move(each)));
        for (int number = 2; number <= 6; ++number)
            result.push_back(makeItem(number, Statement::parameter("Text String", "")));
    });
}

// Called for top-level statements alone. Expressions that already lie in a library are therefore
// not wrapped again, and the strings within the new text items are not split a second time.
void convertTopLevel(Statement& object) {
    if (object.isObject("EXPRESSIONS")) {
        const int line = object.line;
        // The inner braces copy the object into the new tree before the assignment overwrites it.
        object = Statement::object("LIBRARY", "", {Statement::object("WYL", "", {object})}, line);
    } else if (object.has("Text String")) {
        makeTextItems(object);
    }
}

// Lines stood beside their charts, which listed them. They join them at the end of the text.
void moveChartLines(Statements& text) {
    // Keyed by the old name, which the charts' lists use. Several blocks of one line are all kept,
    // in the order of the text.
    std::multimap<std::string, Statement> lines;
    rewrite(text, [&](Statement& each, Statements& result) {
        // A line whose end is missing stays where it is.
        if (!each.isObject("CHART LINE") || each.lacksEnd)
            return result.push_back(std::move(each));
        each.remove({"Display Chart Line", "Chart Line Style", "Chart Line Colour", "Display Chart Symbol",
                     "Chart Symbol Style", "Chart Symbol Colour"});
        each.inside.insert(each.inside.begin(), Statement::parameter("Chart Line Type", "Regular"));
        const std::string name = each.value;
        each.setValue(StringUtilities::replaceSubstring(name, "ChartLineNo", "Chart Line "));
        lines.emplace(name, std::move(each));
    });
    // Collected apart, because adding to the text while walking through it would disturb the walk.
    Statements blocks;
    std::set<std::pair<std::string, std::string>> moved; // sessions list a line again with each change of its chart
    forEachObject(text, "CHART", [&](Statement& chart) {
        for (const std::string& name : StringUtilities::stringToVector(chart.get("Chart Line List"), ',')) {
            if (!moved.emplace(chart.value, name).second)
                continue;
            for (auto [line, end] = lines.equal_range(name); line != end; ++line) {
                // Each block of a line gets a chart block of its own, which adds it to the chart
                // of that name. The line is copied, since another chart may list it too.
                blocks.push_back(Statement::object("CHART", chart.value, {line->second}, line->second.line));
                blocks.push_back(Statement::action("update"));
            }
        }
        chart.remove({"Chart Line List"});
    });
    std::ranges::move(blocks, std::back_inserter(text));
}

// All, and those that stand as they were read. Any change changes one of the two.
std::pair<size_t, size_t> countStatements(Statements& text) {
    std::pair<size_t, size_t> counts;
    forEach(text, [&](const Statement& each) {
        // A new statement raises the first count and an edited one lowers the second. If one that
        // was read is removed and a new one added, the first stays the same but the second still
        // falls.
        ++counts.first;
        counts.second += !each.isEdited && !each.written.empty();
    });
    return counts;
}

} // namespace

void convertPre11To11(OldText& text) {
    Statements& statements = text.statements;
    // Must be counted before the first removal, or that change would go unnoticed at the end.
    const auto before = countStatements(statements);
    const char* typeOfWallShear = getTypeOfWallShear();
    std::erase_if(statements, isWallShearComponent);
    forEach(statements, [&](Statement& each) { convertNames(each, typeOfWallShear); });
    // A second pass, so that the names are settled in the whole text before objects are converted
    // by their type.
    forEach(statements, [](Statement& each) {
        if (each.isObject())
            convertObject(each);
    });
    std::ranges::for_each(statements, convertTopLevel);
    // Comes last, so that charts and lines are already converted when the lines move into their
    // new blocks.
    moveChartLines(statements);
    updateViewObjects(text, countStatements(statements) != before);
}

} // namespace yol
