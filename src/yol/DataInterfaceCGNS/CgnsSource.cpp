/*
 * Hands out one shared source for each path and choice while somebody still holds it and the file
 * stays unchanged.
 */
#include "yol/DataInterfaceCGNS/CgnsSource.h"

#include <algorithm>

namespace yol {

std::shared_ptr<const CgnsSource> CgnsSource::open(const std::string& path, const CgnsChoice& choice) {
    struct Known {
        std::string path;
        bool isOneCase;
        std::string caseName;
        std::weak_ptr<const CgnsSource> source;
    };
    static std::vector<Known> all;
    std::shared_ptr<const CgnsFile> file;
    // The list holds weak pointers, so it keeps no file open. Stale entries must go before the
    // search, or a changed file would be served from its old contents.
    std::erase_if(all, [](const Known& known) {
        const auto source = known.source.lock();
        return !source || source->file->hasChanged();
    });
    for (const Known& known : all) {
        if (known.path != path)
            continue;
        auto source = known.source.lock();
        if (known.isOneCase == choice.isOneCase && known.caseName == choice.caseName)
            return source;
        // Another choice needs its own contents but can share the opened file.
        file = source->file;
    }
    if (!file)
        file = std::make_shared<const CgnsFile>(path);
    auto source = std::make_shared<const CgnsSource>(file, choice);
    all.push_back({path, choice.isOneCase, choice.caseName, source});
    return source;
}

} // namespace yol
