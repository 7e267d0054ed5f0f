#include "Orvo/src/reports/TableCellData.h"

#include "yol/GuiUtilities/QStringUtils.h"

using namespace QStringUtils;

namespace {

// Where the fields stand behind the text.
enum Field {
    boldField,
    italicField,
    underlineField,
    alignmentField,
    wrapField,
    fontStepField,
    fontField,
    spanField,
    formatField,
    unitsField,
    backgroundField,
    textColourField,
    valueField
};

const QMap<QString, Qt::AlignmentFlag> alignments = {
    {"Left", Qt::AlignLeft}, {"Center", Qt::AlignHCenter}, {"Right", Qt::AlignRight}};

QString word(bool value) {
    return value ? "True" : "False";
}

} // namespace

std::optional<CellPosition> CellPosition::fromName(const QString& name) {
    if (name.isEmpty())
        return {};
    const CellPosition position{name.mid(1).toInt() - 1, name[0].toUpper().unicode() - 'A'};
    return position.row >= 0 && position.column >= 0 && position.isInTable() ? std::optional(position) : std::nullopt;
}

QString CellPosition::name() const {
    return QChar('A' + column) + QString::number(row + 1);
}

TableCellData TableCellData::fromStateText(const QString& text) {
    static const QRegularExpression numberFormat(R"(^%\d{0,2}(\.\d{1,2})?[eEfF]$)");
    const qsizetype first = text.indexOf('"'), last = text.lastIndexOf('"');
    const bool isQuoted = first != last;
    const QStringList fields = isQuoted ? qStringToQStringList(text.mid(last + 1)).mid(1) : QStringList();

    TableCellData cell;
    cell.input = getStringFromSafeZAQ(isQuoted ? text.mid(first + 1, last - first - 1) : text).replace("&nbsp;", " ");
    for (const auto& [field, flag] : {std::pair{boldField, &cell.bold},
                                      {italicField, &cell.italic},
                                      {underlineField, &cell.underline},
                                      {wrapField, &cell.wraps},
                                      {unitsField, &cell.showUnits},
                                      {valueField, &cell.showValue}})
        if (!fields.value(field).isEmpty())
            *flag = isTrue(fields[field]);
    cell.alignment = alignments.value(fields.value(alignmentField), Qt::AlignLeft);
    cell.fontStep = std::clamp(fields.value(fontStepField).toInt(), -largestFontStep, largestFontStep);
    const QString span = fields.value(spanField);
    cell.span = QSize(span.section('|', 1, 1).toInt(), span.section('|', 0, 0).toInt()).expandedTo({1, 1});
    if (numberFormat.match(fields.value(formatField)).hasMatch())
        cell.numberFormat = fields[formatField];
    for (const auto& [field, colour] :
         {std::pair{backgroundField, &cell.background}, {textColourField, &cell.textColour}})
        if (const QColor named("#" + fields.value(field)); named.isValid())
            *colour = named;
    return cell;
}

QString TableCellData::stateText() const {
    if (isBlank())
        return {};
    return QStringList{'"' + makeStringZAQSafe(input) + '"',
                       word(bold),
                       word(italic),
                       word(underline),
                       alignments.key(alignment),
                       word(wraps),
                       QString::number(fontStep),
                       "Font Name",
                       QString("%1|%2").arg(span.height()).arg(span.width()),
                       numberFormat,
                       word(showUnits),
                       background.name().mid(1),
                       textColour.name().mid(1),
                       word(showValue)}
        .join(", ");
}
