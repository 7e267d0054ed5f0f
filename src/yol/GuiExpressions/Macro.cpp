#include "yol/GuiExpressions/Macro.h"

#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/Ranges.h"

namespace {

const QRegularExpression gap(R"(\$\{([^}]*)\})");

[[noreturn]] void refuse(int line, const QString& reason, const yol::CodePlace& place = yol::CodePlace::current()) {
    throw yol::data::invalid(QUserMsg("Line %1: %2").arg(line).arg(reason).userMsg(), place);
}

Macro::Input readInput(const QString& text, int line) {
    const QStringList fields = QStringUtils::qStringToQStringList(text, '|');
    if (fields.value(0).isEmpty() || fields.value(1).isEmpty())
        refuse(line, QUserMsg("An input needs a name and a type: Name | type | setting = value; ..."));
    Macro::Input input{fields[0], fields[1], {}};
    for (const QString& setting : QStringUtils::qStringToQStringList(fields.value(2), ';'))
        input.settings.insert(QStringUtils::splitNameValue(setting));
    return input;
}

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
    static const QRegularExpression special(R"(([,#"]))"), control(R"([\x00-\x1f])");
    return value.replace(control, " ").replace(special, "\\\\1");
}

// The parts of a sum would go their own ways in "2 * ${Speed}", and the sign of a number in "${Speed}^2".
QString asOperand(const QString& value, const QString& before, const QString& after) {
    const bool isAlone = before.trimmed().endsWith('=') && after.trimmed().isEmpty();
    return isAlone || value.isEmpty() || (NumberText::parse(value) && !after.trimmed().startsWith('^'))
               ? value
               : "(" + value + ")";
}

} // namespace

std::vector<Macro> Macro::parse(const QString& fileText) {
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
    for (const QString& line : lines) {
        const bool isAction = line.trimmed().startsWith('>');
        qsizetype done = 0;
        for (const QRegularExpressionMatch& match : gap.globalMatch(line)) {
            const QString name = match.captured(1);
            const auto input = std::ranges::find(inputs, name, &Input::name);
            QString value = values.value(name);
            if (!isAction && input != inputs.end() && input->type == "float")
                value = asOperand(value, line.left(match.capturedStart()), line.mid(match.capturedEnd()));
            text += line.mid(done, match.capturedStart() - done);
            text += isAction ? asArgument(value) : QStringUtils::makeStringZAQSafe(value);
            done = match.capturedEnd();
        }
        text += line.mid(done) + '\n';
    }
    return text;
}
