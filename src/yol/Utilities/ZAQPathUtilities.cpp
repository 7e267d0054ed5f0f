/*
 * Groups paths by parent and reads types through ZAQPath, so the results follow its normalised
 * form whatever the spelling of the input.
 */
#include "yol/Utilities/ZAQPathUtilities.h"

#include "yol/Utilities/ZAQPath.h"

namespace yol {

std::map<std::string, std::vector<std::string>>
ZAQPathUtilities::separateByParent(const std::vector<std::string>& paths) {
    std::map<std::string, std::vector<std::string>> result;
    for (const std::string& path : paths)
        result[ZAQPath(path).getParentPath()].push_back(path);
    return result;
}

std::string PathUtils::typeFromNormalisedPath(const std::string& path) {
    return ZAQPath(path).getLastType();
}

} // namespace yol
