#include "yol/Archive/TemporaryFolder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <filesystem>

namespace yol {

namespace fs = std::filesystem;

namespace {

constexpr const char *openPrefix = "lumora-", *hiddenPrefix = ".lumora-";

std::string getSystemFolder() {
    const char* wanted = std::getenv("TMPDIR");
    return wanted && *wanted ? wanted : "/tmp";
}

// -1 for links, files, and folders that are in use. The lock ends with its process, however that ends.
int openAndLock(const std::string& folder) {
    const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0)
        return file;
    close(file);
    return -1;
}

// The end of a folder's name, which proves it to be one of ours: it fits neither a copy nor a name that somebody has
// chosen. Nor does it fit on another machine, which may not see the lock, or for another user. "" on failure.
std::string getSeal(int folder) {
    struct stat status {};
    char host[256] = {};
    if (fstat(folder, &status) != 0 || status.st_uid != geteuid() || gethostname(host, sizeof host - 1) != 0)
        return "";
    const std::string identity = std::to_string(status.st_ino) + ' ' + host;
    return '-' + std::to_string(crc32_z(0, reinterpret_cast<const Bytef*>(identity.data()), identity.size()));
}

// What cannot be read or removed stays: it hinders nobody.
void removeAbandonedIn(const std::string& parent, const std::string& prefix) {
    std::error_code error, ignored;
    for (fs::directory_iterator entry(parent, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename();
        const bool mayBeSealed = name.starts_with(prefix) && name.rfind('-') == prefix.size() + 6;
        if (const int folder = mayBeSealed ? openAndLock(entry->path()) : -1; folder >= 0) {
            if (name.substr(name.rfind('-')) == getSeal(folder))
                fs::remove_all(entry->path(), ignored);
            close(folder);
        }
    }
}

} // namespace

TemporaryFolder::TemporaryFolder() {
    make(getSystemFolder(), openPrefix);
}

TemporaryFolder::TemporaryFolder(const std::string& parent) {
    make(parent.empty() ? "." : parent, hiddenPrefix);
}

void TemporaryFolder::make(const std::string& parent, const std::string& prefix) {
    removeAbandonedIn(parent, prefix);
    path_ = fs::path(parent) / (prefix + "XXXXXX");
    if (!mkdtemp(path_.data())) {
        const std::error_code reason(errno, std::generic_category());
        throw std::system_error(reason, "Can't make a temporary folder in " + parent);
    }
    owner_ = getpid();
    lock_ = openAndLock(path_);
    // Only a locked folder is sealed, so that nobody takes a new one for abandoned.
    if (const std::string sealed = path_ + getSeal(lock_); std::rename(path_.c_str(), sealed.c_str()) == 0)
        path_ = sealed;
    path_ += '/';
}

TemporaryFolder::~TemporaryFolder() {
    if (std::error_code ignored; getpid() == owner_) // not a forked child
        fs::remove_all(path_, ignored);
    if (lock_ >= 0)
        close(lock_);
}

void TemporaryFolder::keep() {
    const std::string unsealed = path_.substr(0, path_.rfind('-'));
    if (std::rename(path_.c_str(), unsealed.c_str()) == 0)
        path_ = unsealed + '/';
    owner_ = 0;
}

void TemporaryFolder::removeAbandoned() {
    removeAbandonedIn(getSystemFolder(), openPrefix);
    removeAbandonedIn(".", hiddenPrefix);
}

} // namespace yol
