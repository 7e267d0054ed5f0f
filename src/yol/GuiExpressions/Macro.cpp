/*
 * Reads macros out of marked comment lines and turns one of them, with the user's values, into
 * text for the engine. parse() goes through the lines in order and checks each gap against what
 * was declared above it. fill() then treats a value by where it stands: as an argument in an
 * action, as an operand, as a place or as plain text. Last, it puts the groups it needs in front
 * and writes definitions out in table cells.
 */
#include "yol/GuiExpressions/Macro.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/Ranges.h"

#include <ranges>

namespace {

const QRegularExpression gap(R"(\$\{([^}]*)\})");

[[noreturn]] void refuse(int line, const QString& reason, const yol::CodePlace& place = yol::CodePlace::current()) {
    throw yol::data::invalid(QUserMsg("Line %1: %2").arg(line).arg(reason).userMsg(), place);
}

// From "Limit | float | default = 100 [Pa]" come the name Limit, the type float and one setting.
// The third field may be absent; value() then gives an empty text.
Macro::Input readInput(const QString& text, int line) {
    const QStringList fields = QStringUtils::qStringToQStringList(text, '|');
    if (fields.value(0).isEmpty() || fields.value(1).isEmpty())
        refuse(line, QUserMsg("An input needs a name and a type: Name | type | setting = value; ..."));
    Macro::Input input{fields[0], fields[1], {}};
    for (const QString& setting : QStringUtils::qStringToQStringList(fields.value(2), ';'))
        input.settings.insert(QStringUtils::splitNameValue(setting));
    return input;
}

// Runs as each command line is read, so an input must be declared above its first use. Report
// counts as a name only after a #@report line with a file.
void checkGaps(const Macro& macro, const QString& text, int line) {
    for (const QRegularExpressionMatch& match : gap.globalMatch(text)) {
        const QString name = match.captured(1);
        const bool isReport = name == "Report" && !macro.report.isEmpty();
        if (!isReport && std::ranges::find(macro.inputs, name, &Macro::Input::name) == macro.inputs.end())
            refuse(line, QUserMsg("No input '%1' stands before it.").arg(name));
    }
}

// Within an action a comma would begin another argument.
QString asArgument(QString value) {
    // Turns "a,b" into "a\,b". Control characters, line breaks among them, become blanks, so that
    // the value stays on its line.
    static const QRegularExpression special(R"(([,#"]))"), control(R"([\x00-\x1f])");
    return value.replace(control, " ").replace(special, "\\\\1");
}

// The parts of a sum would go their own ways in "2 * ${Speed}", and the sign of a number in "${Speed}^2".
QString asOperand(const QString& value, const QString& before, const QString& after) {
    // Alone after "=" a sum needs no parentheses: "x = ${Speed}" takes a + b as it is, while "2 *
    // ${Speed}" becomes 2 * (a + b).
    const bool isAlone = before.trimmed().endsWith('=') && after.trimmed().isEmpty();
    return isAlone || value.isEmpty() || (NumberText::parse(value) && !after.trimmed().startsWith('^'))
               ? value
               : "(" + value + ")";
}

QString nameLocations(const QString& locations, bool withCases) { // "Inlet of design and Outlet of design"
    // For "/DATA/CASE:Case design/BOUNDARY:Inlet" the captures are design and Inlet. A location
    // without a case keeps what follows its last colon, or all of it if there is none.
    static const QRegularExpression path("^/.*/CASE:(?:Case )?([^/]*)/.*:([^/:]*)$");
    QStringList names;
    for (const QString& location : QStringUtils::qStringToQStringList(locations)) {
        const QRegularExpressionMatch ofCase = path.match(location);
        names << (ofCase.hasMatch() && withCases ? ofCase.captured(2) + " of " + ofCase.captured(1)
                                                 : location.section(':', -1));
    }
    return names.join(" and ");
}

// A function takes one place: several surfaces, such as both sides of a blade, become a group. Its name tells what is
// in it, so that the next run for other blades leaves it alone. Texts have the names, too, but those of no case: they
// stay when the report is made for other results.
QString asPlace(const QString& value, const QString& category, const QString& before,
                std::map<QString, QString>& groups) {
    // After "@" a single location passes unchanged, as do several outside the category surface.
    // emplace() keeps one group per name, however often the macro uses it.
    if (before.endsWith('@') && value.contains(',') && category == "surface")
        return groups.emplace(nameLocations(value, true), value).first->first;
    const bool isText = !before.endsWith('@') && !before.endsWith('=') && !before.endsWith(',');
    return isText ? nameLocations(value, false) : value;
}

using Definitions = std::map<std::string, std::string>;

std::string spellOut(std::string formula, const Definitions& definitions) {
    const std::vector<yol::ExpressionEvaluator::Reference> names =
        yol::ExpressionEvaluator::getReferences(formula).names;
    // Goes from the last name to the first, as a replacement shifts what stands after it. Taking
    // the name out of the copy ends the recursion for definitions that refer to themselves: with a
    // = b + 1 and b = a, a becomes ((a) + 1).
    for (const auto& [name, kind, position] : names | std::views::reverse)
        if (Definitions others = definitions; auto known = others.extract(name))
            formula.replace(position, name.size(), "(" + spellOut(known.mapped(), others) + ")");
    return formula;
}

// Tables are kept as copies, while the next run for another machine gives the macro's expressions other definitions. So
// cells hold these definitions in place of the names.
QString spellOutCells(const QString& text) {
    static const QRegularExpression definition(R"(^\s*(.+?) = (.*)$)"), cell(R"-(^(\s*[A-Z]+\d+ = "=)([^"]*)(".*)$)-");
    Definitions definitions;
    QStringList lines = text.split('\n');
    bool areExpressions = false;
    for (QString& line : lines) {
        // Definitions count only from EXPRESSIONS: to the next END, and a cell sees just those on
        // lines above it.
        if (line.trimmed() == "EXPRESSIONS:" || line.trimmed() == "END")
            areExpressions = line.trimmed() != "END";
        else if (const QRegularExpressionMatch match = definition.match(line); areExpressions && match.hasMatch())
            definitions[match.captured(1).toStdString()] = match.captured(2).toStdString();
        // With Drop = p - 5 above, the cell B2 = "=2 * Drop" becomes B2 = "=2 * (p - 5)".
        if (const QRegularExpressionMatch match = cell.match(line); match.hasMatch())
            line = match.captured(1) + yol::MakeQString(spellOut(match.captured(2).toStdString(), definitions)) +
                   match.captured(3);
    }
    return lines.join('\n');
}

} // namespace

std::vector<Macro> Macro::parse(const QString& fileText) {
    // One blank after the word is dropped and further ones are kept, so command lines keep their
    // indentation; blanks at the end go, too. Lines that don't begin with #@ and a word are
    // skipped.
    static const QRegularExpression directive(R"(^#@(\w+)\s?(.*?)\s*$)");
    std::vector<Macro> macros;
    int number = 0;
    for (const QString& line : fileText.split('\n')) {
        ++number;
        const QRegularExpressionMatch match = directive.match(line);
        const QString word = match.captured(1), text = match.captured(2);
        if (!match.hasMatch())
            continue;
        if (word == "macro" && !text.isEmpty()) {
            macros.emplace_back().name = text.trimmed();
        } else if (macros.empty()) {
            refuse(number, QUserMsg("A macro begins with '#@macro' and its name."));
        } else if (word == "input") {
            macros.back().inputs.push_back(readInput(text, number));
        } else if (word == "report") {
            macros.back().report = text.trimmed();
        } else if (word == "zaq") {
            checkGaps(macros.back(), text, number);
            macros.back().lines << text;
        } else {
            refuse(number, QUserMsg("'#@%1' is unknown.").arg(word));
        }
    }
    return macros;
}

QString Macro::fill(const ParamMap& values) const {
    QString text;
    std::map<QString, QString> surfaceGroups; // their members
    for (const QString& line : lines) {
        const bool isAction = line.trimmed().startsWith('>');
        qsizetype done = 0;
        for (const QRegularExpressionMatch& match : gap.globalMatch(line)) {
            const QString name = match.captured(1);
            const auto input = std::ranges::find(inputs, name, &Input::name);
            QString value = values.value(name);
            // The tests look at the macro's own line, with its gaps still unfilled, and not at the
            // text made so far.
            if (!isAction && input != inputs.end() && input->type == "float")
                value = asOperand(value, line.left(match.capturedStart()), line.mid(match.capturedEnd()));
            if (!isAction && input != inputs.end() && input->type == "location")
                value = asPlace(value, input->settings.value("location category"),
                                line.left(match.capturedStart()).trimmed(), surfaceGroups);
            text += line.mid(done, match.capturedStart() - done);
            text += isAction ? asArgument(value) : QStringUtils::makeStringZAQSafe(value);
            done = match.capturedEnd();
        }
        text += line.mid(done) + '\n';
    }
    // The groups come first, since the text below refers to them by name.
    QString before;
    for (const auto& [name, members] : surfaceGroups)
        before += "SURFACE GROUP: " + name + "\n  Location List = " + members + "\nEND\n";
    return before + spellOutCells(text);
}
