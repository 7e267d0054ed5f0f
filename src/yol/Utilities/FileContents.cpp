/*
 * Replaces a file by filling a new one in a temporary folder beside it and renaming that over the
 * target. The constructor resolves links, refuses files that may not change and opens the
 * descriptor; write() fills it, and commit() syncs, closes, hands over the rights and renames, in
 * this order. For a stream the descriptor leads straight to the device or open output, and
 * commit() copies in what another program has left at getUnfinishedPath().
 */
#include "yol/Utilities/FileContents.h"

#include "yol/Archive/TemporaryFolder.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/FilesInUse.h"
#include "yol/Utilities/InputFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <system_error>
#include <utility>
#include <vector>

namespace yol {

namespace fs = std::filesystem;

static bool (*isInUse)(const std::string& path) = nullptr;

void protectFiles(bool (*check)(const std::string& path)) {
    isInUse = check;
}

void checkMayChange(const std::string& path) {
    std::error_code unseen; // opening it tells why
    if (isInUse && fs::exists(path, unseen) && isInUse(path))
        throw file::error(UserMsg("'%1' can't be replaced: its results are loaded. Choose another name.").arg(path));
}

// Who may do what with a file.
struct FileReplacement::Rights {
    mode_t mode;
    gid_t group;
    std::vector<char> list; // of further users and groups, as the system keeps it

    Rights(const std::string& file, const struct stat& status) : mode(status.st_mode & 0777), group(status.st_gid) {
        // The call without a buffer only asks for the size. No list, or a file system that has
        // none, gives 0 or less, and the list stays empty.
        if (const ssize_t size = getxattr(file.c_str(), listName, nullptr, 0); size > 0) {
            list.resize(std::size_t(size));
            // The list may change between the two calls: it shrinks to what was read, and to
            // nothing after a failure.
            list.resize(std::size_t(std::max<ssize_t>(0, getxattr(file.c_str(), listName, list.data(), list.size()))));
        }
    }
    // A group that the user isn't in can't be kept.
    bool giveTo(const std::string& file) const {
        [[maybe_unused]] const int kept = chown(file.c_str(), uid_t(-1), group);
        if (!list.empty())
            setxattr(file.c_str(), listName, list.data(), list.size(), 0);
        // The mode comes last because setting the list changes the mode bits too. Only its failure
        // counts.
        return chmod(file.c_str(), mode) == 0;
    }
    static constexpr const char* listName = "system.posix_acl_access";
};

// Does the path lead to what a process has open, as "/dev/stdout" and "/dev/fd/3" do? What stands behind it may be an
// ordinary file, such as a log, and goes on growing.
static std::optional<fs::path> findOpenFile(fs::path path) {
    // Links that lead to each other would keep the loop going for ever.
    static constexpr int longestChain = 40;
    std::error_code error;
    for (int step = 0; step < longestChain && !error; ++step) {
        // Only the folder is resolved, since resolving the last name would lead past the open
        // descriptor to the file behind it. "/dev/stdout" links to "/proc/self/fd/1"; in the next
        // step the folder becomes "/proc/1234/fd", and the result is "/proc/1234/fd/1".
        const fs::path folder = fs::canonical(fs::absolute(path).parent_path(), error);
        if (!error && folder.filename() == "fd" && folder.string().starts_with("/proc/"))
            return folder / path.filename();
        // Fails for what is no link, which ends the loop without a result.
        const fs::path next = fs::read_symlink(path, error);
        path = next.is_absolute() ? next : folder / next;
    }
    return {};
}

bool isStream(const std::string& path) {
    std::error_code error;
    return findOpenFile(path) || fs::is_other(path, error);
}

FileReplacement::FileReplacement(std::string path) : path_(std::move(path)), target_(path_) {
    if (const std::optional<fs::path> open = findOpenFile(path_)) {
        target_ = *open;
        openStream();
        return;
    }
    if (char* resolved = realpath(path_.c_str(), nullptr)) {
        target_ = resolved;
        std::free(resolved);
    }
    checkMayChange(target_);
    struct stat before {};
    const bool exists = stat(target_.c_str(), &before) == 0;
    // rename() asks only for rights in the folder, so a write-protected file must be refused here.
    if (exists && (S_ISDIR(before.st_mode) || access(target_.c_str(), W_OK) != 0))
        fail(S_ISDIR(before.st_mode) ? EISDIR : errno);
    if (exists && !S_ISREG(before.st_mode)) {
        isStream_ = true;
        file_ = openWithoutWaiting(target_, O_WRONLY);
    } else {
        try {
            // rename() can't cross file systems, hence a folder next to the target. For a name
            // without "/" rfind() gives npos, npos + 1 is 0, and the text is empty.
            beside_ = std::make_unique<TemporaryFolder>(target_.substr(0, target_.rfind('/') + 1));
        } catch (const std::system_error& error) {
            fail(error.code().value());
        }
        file_ = open(getUnfinishedPath().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (exists)
            rights_ = std::make_unique<Rights>(target_, before);
    }
    if (file_ < 0)
        fail(errno);
}

FileReplacement::~FileReplacement() {
    if (file_ >= 0)
        close(file_);
}

// Our own are written where they stand: another way in would begin at the front of the file.
void FileReplacement::openStream() {
    isStream_ = true;
    // Stays -1 when the name is no number; fcntl() then fails and so does the constructor.
    int number = -1;
    const fs::path target = target_;
    const std::string name = target.filename();
    std::from_chars(name.data(), name.data() + name.size(), number);
    const bool isOwn = target.parent_path() == "/proc/" + std::to_string(getpid()) + "/fd";
    // What stdio still holds must go out first, or it would land behind what is written straight
    // to the descriptor.
    std::fflush(stdout);
    // The duplicate shares its position with the original, and closing it leaves the original
    // open.
    file_ = isOwn ? fcntl(number, F_DUPFD_CLOEXEC, 0) : openWithoutWaiting(target_, O_WRONLY | O_APPEND);
    if (file_ < 0)
        fail(errno);
}

void FileReplacement::copyToStream() {
    std::ifstream made(getUnfinishedPath(), std::ios::binary);
    if (!made)
        fail(errno);
    std::vector<char> bytes(1 << 20);
    // The last read() comes up short and reports failure, so gcount() tells whether a rest is
    // left: 2.5 MiB arrive as 1, 1 and 0.5 MiB.
    while (made.read(bytes.data(), std::ssize(bytes)) || made.gcount() > 0)
        write({bytes.data(), std::size_t(made.gcount())});
}

std::string FileReplacement::getUnfinishedPath() const {
    // For a stream the folder is made at the first call, and from then on commit() expects a file
    // in it. The name comes from path_, as target_ may end in a mere descriptor number.
    if (!beside_)
        beside_ = std::make_unique<TemporaryFolder>();
    return beside_->path() + fs::path(isStream_ ? path_ : target_).filename().string();
}

void FileReplacement::write(std::string_view contents) {
    while (!contents.empty()) {
        // The system may take only a part; the rest goes into the next turn.
        const ssize_t written = ::write(file_, contents.data(), contents.size());
        if (written >= 0)
            contents.remove_prefix(std::size_t(written));
        else if (errno != EINTR)
            fail(errno);
    }
}

void FileReplacement::flush() {
    // Pipes and terminals can't be synced and would report an error.
    if (!isStream_ && fsync(file_) != 0)
        fail(errno);
}

void FileReplacement::commit() {
    if (isStream_ && beside_)
        copyToStream();
    flush();
    // file_ becomes -1 even if close() fails, so that the destructor doesn't close the number a
    // second time.
    if (close(std::exchange(file_, -1)) != 0)
        fail(errno);
    if (!isStream_) {
        const std::string made = getUnfinishedPath();
        // The rights are set before the rename, so the file never stands in its place with the
        // wrong ones.
        if ((rights_ && !rights_->giveTo(made)) || rename(made.c_str(), target_.c_str()) != 0)
            fail(errno);
    }
    beside_.reset();
}

void FileReplacement::commitAll() {
    std::error_code error;
    std::vector<fs::path> companions;
    if (!isStream_)
        companions.assign(fs::directory_iterator(beside_->path(), error), {});
    std::erase(companions, getUnfinishedPath());
    const auto placeOf = [this](const fs::path& file) { return fs::path(path_).replace_filename(file.filename()); };
    // All names are checked before the first file is moved, so a refusal leaves everything as it
    // was.
    for (const fs::path& file : companions) // "view1.wrl" is no part of a "view.wrl" that didn't exist
        if (!rights_ && file.extension() == fs::path(path_).extension() && fs::exists(placeOf(file)))
            throw file::error(
                UserMsg("'%1' isn't written: with it comes '%2', which exists already. Choose another name.")
                    .arg(path_)
                    .arg(placeOf(file).string()));
    // The companions go first: if one of them fails, the main file is still the old one.
    for (const fs::path& file : companions) {
        if (error)
            break;
        const fs::path place = placeOf(file); // where readers look for them
        fs::rename(file, place, error);
        if (error == std::errc::cross_device_link) // behind a link
            fs::copy_file(file, place, fs::copy_options::overwrite_existing, error);
    }
    if (error)
        fail(error.value());
    commit();
}

void FileReplacement::fail(int reason, const CodePlace& place) const {
    throw file::error(
        UserMsg("Cannot write the file '%1': %2.").arg(path_).arg(std::generic_category().message(reason)), place);
}

void replaceFileContents(const std::string& path, std::string_view contents) {
    FileReplacement file(path);
    file.write(contents);
    file.commit();
}

} // namespace yol
