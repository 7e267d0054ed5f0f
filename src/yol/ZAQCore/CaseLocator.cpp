/*
 * Cuts a locator into case and location by comparing its start with the cases in the object
 * database.
 */
#include "yol/ZAQCore/CaseLocator.h"

#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

std::pair<std::string, std::string> splitCaseLocator(const std::string& locator) {
    constexpr std::string_view prefix = "CASE:", namePrefix = "Case ";
    if (!locator.starts_with(prefix))
        return {"", locator};
    const std::string_view text = std::string_view(locator).substr(prefix.size());
    size_t length = 0;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("CASE")) {
        const std::string_view name = object->getName(), path = object->getPath();
        const std::string_view shortName = name.starts_with(namePrefix) ? name.substr(namePrefix.size()) : name;
        // A case may be written by path, by name or by name without "Case ". With cases C1 and
        // C1.5, "CASE:C1.5.wall" fits both, and the longer gives "C1.5" and "wall".
        for (const std::string_view written : {path, name, shortName})
            if (text.size() > written.size() && text.starts_with(written) && text[written.size()] == '.')
                length = std::max(length, written.size());
    }
    // No known case fits: the first point cuts. Without a point all of it is the case, and the
    // location is empty.
    if (length == 0)
        length = std::min(text.find('.'), text.size());
    return {std::string(text.substr(0, length)), std::string(text.substr(std::min(length + 1, text.size())))};
}

} // namespace yol
