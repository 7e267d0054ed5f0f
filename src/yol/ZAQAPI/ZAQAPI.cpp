#include "yol/ZAQAPI/ZAQAPI.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/ApplicationFolders.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"

#include <filesystem>
#include <fstream>

namespace yol {

namespace {

TypeDefinitions::Source readSource(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    std::ostringstream text;
    text << stream.rdbuf();
    if (!stream)
        throw file::error("ZAQAPI", "loadExtensionData", UserMsg("Cannot read '%1'.").arg(file.string()));
    return {file.string(), text.str()};
}

// "/PLANE:Plane 1" and "X" -> "/PLANE:Plane 1/X==later==earlier"
std::string differenceLine(const std::string& path, const std::string& name, const std::string& later,
                           const std::string& earlier) {
    return path + "/" + name + "==" + later + "==" + earlier;
}

// Goes through two sorted maps side by side; the missing side of an entry is null.
template <class Map, class Function>
void visitBoth(const Map& first, const Map& second, Function visit) {
    auto a = first.begin();
    auto b = second.begin();
    while (a != first.end() || b != second.end()) {
        const bool takesFirst = b == second.end() || (a != first.end() && a->first <= b->first);
        const bool takesSecond = a == first.end() || (b != second.end() && b->first <= a->first);
        visit(takesFirst ? a->first : b->first, takesFirst ? &a->second : nullptr, takesSecond ? &b->second : nullptr);
        if (takesFirst)
            ++a;
        if (takesSecond)
            ++b;
    }
}

} // namespace

void ZAQAPI::loadExtensionData(const std::string& file) {
    const std::filesystem::path path = file.empty() ? applicationDataFolder() + "/types" : file;
    std::vector<std::filesystem::path> files;
    std::error_code error;
    if (std::filesystem::is_directory(path, error)) {
        for (const auto& entry : std::filesystem::directory_iterator(path, error))
            if (entry.path().extension() == ".zaq")
                files.push_back(entry.path());
        std::sort(files.begin(), files.end());
    } else if (std::filesystem::is_regular_file(path, error)) {
        files.push_back(path);
    }
    if (files.empty())
        throw file::notFound("ZAQAPI", "loadExtensionData",
                             UserMsg("The definitions of the object types are missing: '%1'.").arg(path.string()));
    std::vector<TypeDefinitions::Source> sources;
    for (const auto& each : files)
        sources.push_back(readSource(each));
    TypeDefinitions::instance().load(sources);
}

Names ZAQAPI::diffZAQData(const Names& earlier, const Names& later) {
    ObjectMap before, after;
    ZAQToStringMapMap::convert(earlier, before);
    ZAQToStringMapMap::convert(later, after);
    Names differences;
    visitBoth(before, after, [&](const std::string& path, const ParamMap* old, const ParamMap* now) {
        static const ParamMap none;
        visitBoth(old ? *old : none, now ? *now : none,
                  [&](const std::string& name, const std::string* was, const std::string* is) {
                      const std::string oldValue = was ? *was : "", newValue = is ? *is : "";
                      if (oldValue != newValue || !was || !is)
                          differences.push_back(differenceLine(path, name, newValue, oldValue));
                  });
    });
    return differences;
}

} // namespace yol
