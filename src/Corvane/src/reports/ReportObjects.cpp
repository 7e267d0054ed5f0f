/*
 * Gives the objects of the report their behaviour when they are calculated or receive a value.
 * Tables, title pages and comments register a converter when they are built. Values pass through
 * setValue, which checks or rewrites some of them before the generic object stores them, while
 * calculation makes generated tables anew from their options.
 */
#include "Corvane/src/reports/ReportObjects.h"

#include "Corvane/src/reports/CellData.h"
#include "Corvane/src/reports/CommentConverter.h"
#include "Corvane/src/reports/CommentImageLocationUpdater.h"
#include "Corvane/src/reports/GeneratorUtils.h"
#include "Corvane/src/reports/ReportItems.h"
#include "Corvane/src/reports/TableConverter.h"
#include "Corvane/src/reports/TableGenerator.h"
#include "Corvane/src/reports/TitlePageConverter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

void ReportZAQObject::calculate(const std::string& event) {
    // Other events and objects that are not placeholders of a section change nothing here.
    if (event == "top" && GeneratorUtils::isPlaceHolderPath(getPath()))
        ReportItems::refreshGeneratedObjects({getPath()});
}

std::string ReportZAQObject::setValue(const std::string& name, const std::string& value) {
    if (name == "Report Items" || name == "Excluded Report Items")
        ReportItems::doubtItems(value, name == "Report Items");
    return GenericZAQObject::setValue(name, value);
}

TableZAQObject::TableZAQObject() {
    registerConverter(new TableConverter);
}

// Does nothing for a table without options, for one set to "Manual", or when the item is empty or
// "None".
void TableZAQObject::calculate(const std::string&) {
    const auto options = getChildObjectsByType("OBJECT REPORT OPTIONS");
    if (options.empty() || options[0]->getValue("Generation") == "Manual")
        return;
    if (const std::string item = options[0]->getValue("Automatic Item"); !item.empty() && item != "None")
        TableGenerator::generate(item, options[0]->getValue("Associated Case Name"));
}

std::string TableZAQObject::setValue(const std::string& name, const std::string& value) {
    // Removal skips the checks below, since an empty value has no content to validate.
    if (getType() != "TABLE CELLS" || value.empty())
        return GenericZAQObject::setValue(name, value);
    const std::string cell = validateTableCellValue(name, value);
    const CellAddress place = parseCellAddress(name);
    // The address is written back from the parsed row and column and compared in upper case, so
    // "b3" passes as B3 without a warning.
    if (const std::string known = cellAddress(place.row, place.column); known != StringUtilities::toUpperCase(name))
        Shortfalls::report(
            {UserMsg("'%1' becomes the cell %2: the columns of a table are A to Z.").arg(name).arg(known),
             errorType::warning});
    // A formula may refer to cells that are set later, so it is handed over as a doubt and not
    // judged here. The check holds copies of path and name, not a pointer to this object.
    if (StringUtilities::trimmed(CellData::read(cell).text).starts_with('='))
        Shortfalls::doubt(getPath() + '/' + name, [table = getParentPath(), name] { return checkCell(table, name); });
    return GenericZAQObject::setValue(name, cell);
}

TitlePageZAQObject::TitlePageZAQObject() {
    registerConverter(new TitlePageConverter);
}

CommentZAQObject::CommentZAQObject() {
    registerConverter(new CommentConverter);
}

// Only the text itself has its pictures located; other parameters are stored as given.
std::string CommentZAQObject::setValue(const std::string& name, const std::string& value) {
    return GenericZAQObject::setValue(name,
                                      name == "Comment Text" ? CommentImageLocationUpdater::locate(value) : value);
}

} // namespace yol
