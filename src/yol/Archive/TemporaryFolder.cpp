#include "yol/Archive/TemporaryFolder.h"

#include <filesystem>

namespace yol {

TemporaryFolder::TemporaryFolder() {
    const char* wanted = std::getenv("TMPDIR");
    const std::string parent = wanted && *wanted ? wanted : "/tmp";
    path_ = parent + "/lumora-XXXXXX";
    if (!mkdtemp(path_.data()))
        throw std::runtime_error("Can't make a temporary folder in " + parent + " (" +
                                 std::generic_category().message(errno) + ")");
    path_ += '/';
}

TemporaryFolder::~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}

} // namespace yol
