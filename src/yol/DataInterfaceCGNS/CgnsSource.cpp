#include "yol/DataInterfaceCGNS/CgnsSource.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>

namespace yol {

namespace {

// Another one once the file is written anew, or another takes its place.
std::array<int64_t, 5> identify(const std::string& path) {
    struct stat state = {};
    stat(path.c_str(), &state);
    return {int64_t(state.st_dev), int64_t(state.st_ino), int64_t(state.st_size), int64_t(state.st_mtim.tv_sec),
            int64_t(state.st_mtim.tv_nsec)};
}

} // namespace

std::shared_ptr<const CgnsSource> CgnsSource::open(const std::string& path, const CgnsChoice& choice) {
    struct Known {
        std::string path;
        std::array<int64_t, 5> identity;
        std::weak_ptr<const CgnsFile> file;
        bool isOneCase;
        std::string caseName;
        std::weak_ptr<const CgnsSource> source;
    };
    static std::vector<Known> all;
    const auto identity = identify(path); // before it is read: a change meanwhile shows the next time
    std::shared_ptr<const CgnsFile> file;
    std::erase_if(all, [](const Known& known) { return known.source.expired(); });
    for (const Known& known : all) {
        if (known.path != path || known.identity != identity)
            continue;
        if (known.isOneCase == choice.isOneCase && known.caseName == choice.caseName)
            return known.source.lock();
        file = known.file.lock();
    }
    if (!file)
        file = std::make_shared<const CgnsFile>(path);
    const auto source = std::make_shared<const CgnsSource>(file, choice);
    all.push_back({path, identity, file, choice.isOneCase, choice.caseName, source});
    return source;
}

} // namespace yol
