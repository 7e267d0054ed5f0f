#pragma once

#include <map>
#include <string>
#include <vector>

namespace yol {

struct ZAQPathUtilities {
    // Parent path -> its paths, in the order of the list. An empty path goes under "".
    static std::map<std::string, std::vector<std::string>> separateByParent(const std::vector<std::string>& paths);
};

struct PathUtils {
    // The type word of the last component: "/Transient Statistics/Arithmetic Average" gives "Arithmetic Average".
    static std::string typeFromNormalisedPath(const std::string& path);
};

} // namespace yol
