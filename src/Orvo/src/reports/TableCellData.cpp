/*
 * Translates table cells between the text kept in the state and the values the interface works
 * with. Both directions go through yol::TableCell, which does the reading and writing, while the
 * code here converts strings, colours, alignment and spans. A field added to one direction must be
 * added to the other, or it is lost when a cell is stored again.
 */
#include "Orvo/src/reports/TableCellData.h"

#include "yol/GuiUtilities/QStringUtils.h"

using namespace QStringUtils;

namespace {

// Read both ways: by name when a cell is loaded, by value when it is stored.
const QMap<QString, Qt::AlignmentFlag> alignments = {
    {"Left", Qt::AlignLeft}, {"Center", Qt::AlignHCenter}, {"Right", Qt::AlignRight}};

} // namespace

// None when the name is not the address of a cell.
std::optional<CellPosition> CellPosition::fromName(const QString& name) {
    const std::optional<yol::CellAddress> address = yol::CellAddress::find(name.toStdString());
    return address ? std::optional(CellPosition{address->row, address->column}) : std::nullopt;
}

QString CellPosition::name() const {
    return QString::fromStdString(yol::cellAddress(row, column));
}

TableCellData TableCellData::fromStateText(const QString& text) {
    const yol::TableCell stored = yol::TableCell::read(text.toStdString());
    TableCellData cell;
    // The text is decoded before the replacement, and the entity becomes an ordinary space.
    // stateText does not turn it back.
    cell.input = getStringFromSafeZAQ(QString::fromStdString(stored.text)).replace("&nbsp;", " ");
    cell.bold = stored.bold;
    cell.italic = stored.italic;
    cell.underline = stored.underline;
    // An unknown name counts as left.
    cell.alignment = alignments.value(QString::fromStdString(stored.alignment), Qt::AlignLeft);
    cell.wraps = stored.wraps;
    cell.fontStep = stored.fontSize;
    // A QSize takes the width first, so the columns come before the rows.
    cell.span = {stored.columnSpan, stored.rowSpan};
    cell.numberFormat = QString::fromStdString(stored.numberFormat);
    cell.showUnits = stored.showUnits;
    cell.showValue = stored.showValue;
    // The stored colours lack the "#", so "ff0000" is tried as "#ff0000". A text that gives no
    // valid colour leaves the default of the cell.
    for (const auto& [name, colour] :
         {std::pair{stored.backgroundColour, &cell.background}, {stored.textColour, &cell.textColour}})
        if (const QColor named("#" + QString::fromStdString(name)); named.isValid())
            *colour = named;
    return cell;
}

QString TableCellData::formatFor(const QString& input) {
    return QString::fromStdString(yol::chooseNumberFormat(input.toStdString()));
}

QString TableCellData::stateText() const {
    // A blank cell is stored as an empty text and not as a list of defaults.
    if (isBlank())
        return {};
    // The inverse of fromStateText: the input is encoded again, the span is split into rows and
    // columns, and mid(1) cuts the "#" off the colours, "#ff0000" becoming "ff0000".
    const yol::TableCell stored{.text = makeStringZAQSafe(input).toStdString(),
                                .bold = bold,
                                .italic = italic,
                                .underline = underline,
                                .alignment = alignments.key(alignment).toStdString(),
                                .wraps = wraps,
                                .fontSize = fontStep,
                                .rowSpan = span.height(),
                                .columnSpan = span.width(),
                                .numberFormat = numberFormat.toStdString(),
                                .showUnits = showUnits,
                                .backgroundColour = background.name().mid(1).toStdString(),
                                .textColour = textColour.name().mid(1).toStdString(),
                                .showValue = showValue};
    return QString::fromStdString(stored.write());
}
