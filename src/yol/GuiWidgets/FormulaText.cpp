/*
 * Wraps a formula in the units its result counts in and takes such a text apart again.
 */
#include "yol/GuiWidgets/FormulaText.h"

#include "yol/Units/UnitSystemHandler.h"

#include <QRegularExpression>

std::optional<FormulaText> FormulaText::parse(const QString& text) {
    static const QRegularExpression pattern(R"(^\((.+)\) \* 1 \[([^\]]+)\](?: \+ 0 \[([^\]]+)\])?$)");
    const QRegularExpressionMatch match = pattern.match(text);
    int depth = 0;
    // The greedy group may take in brackets that close before they open.
    for (const QChar c : match.captured(1))
        if (depth += (c == '(') - (c == ')'); depth < 0)
            return std::nullopt; // "(1) + (2) * 1 [m]"
    if (!match.hasMatch() || depth != 0)
        return std::nullopt;
    // With an offset step the second units are the shown ones: "(10 + 5) * 1 [K] + 0 [C]" yields
    // C.
    return FormulaText{match.captured(1), match.captured(match.hasCaptured(3) ? 3 : 2)};
}

// A scale that begins elsewhere, as C does, takes a second step: "(10 + 5) * 1 [K] + 0 [C]".
QString FormulaText::toText() const {
    const QString steps = QString::fromStdString(yol::UnitSystemHandler::getDifferenceUnits(units.toStdString()));
    return "(" + formula + ") * 1 [" + steps + "]" + (steps == units ? QString() : " + 0 [" + units + "]");
}
