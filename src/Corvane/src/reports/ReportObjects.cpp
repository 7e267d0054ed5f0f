#include "Corvane/src/reports/ReportObjects.h"

#include "Corvane/src/reports/CellData.h"
#include "Corvane/src/reports/CommentConverter.h"
#include "Corvane/src/reports/CommentImageLocationUpdater.h"
#include "Corvane/src/reports/GeneratorUtils.h"
#include "Corvane/src/reports/ReportItems.h"
#include "Corvane/src/reports/TableConverter.h"
#include "Corvane/src/reports/TableGenerator.h"
#include "Corvane/src/reports/TitlePageConverter.h"

namespace yol {

void ReportZAQObject::calculate(const std::string& event) {
    if (event == "top" && GeneratorUtils::isPlaceHolderPath(getPath()))
        ReportItems::refreshGeneratedObjects({getPath()});
}

TableZAQObject::TableZAQObject() {
    registerConverter(new TableConverter);
}

void TableZAQObject::calculate(const std::string&) {
    const auto options = getChildObjectsByType("OBJECT REPORT OPTIONS");
    if (options.empty() || options[0]->getValue("Generation") == "Manual")
        return;
    if (const std::string item = options[0]->getValue("Automatic Item"); !item.empty() && item != "None")
        TableGenerator::generate(item, options[0]->getValue("Associated Case Name"));
}

std::string TableZAQObject::setValue(const std::string& name, const std::string& value) {
    const bool isCell = getType() == "TABLE CELLS" && !value.empty();
    return GenericZAQObject::setValue(name, isCell ? validateTableCellValue(name, value) : value);
}

TitlePageZAQObject::TitlePageZAQObject() {
    registerConverter(new TitlePageConverter);
}

CommentZAQObject::CommentZAQObject() {
    registerConverter(new CommentConverter);
}

std::string CommentZAQObject::setValue(const std::string& name, const std::string& value) {
    return GenericZAQObject::setValue(name,
                                      name == "Comment Text" ? CommentImageLocationUpdater::locate(value) : value);
}

} // namespace yol
