/*
 * Opens, locks, flushes and closes a data file that many programs may read at once but one may
 * change. iif_open takes the lock, then the stream; openfile checks the header and reads the
 * stored index or has it rebuilt. The size recorded in the header decides: iif_flush writes the
 * real one last, while dropStoredIndex sets it to 0 before a change. A handle opened with "d" may
 * have state 'w' with only a reader's lock, so setfilebusyflag and iif_flush raise the lock before
 * writing. iif_close gives the lock back last.
 */
#include "io/IifHandle.h"

#include "io/FileIndex.h"
#include "io/LockFile.h"
#include "yol/Utilities/InputFile.h"

#include <unistd.h>

#include <chrono>
#include <thread>

namespace solverfile {

namespace {

// Also the position of the size field, to which readinfo, dropStoredIndex and iif_flush seek.
constexpr int64_t startLineLength = 6; // "*INFO" and its line end
constexpr int32_t writerLevel = -1;
// New files get this width. readinfo takes the old one too and keeps what it finds in offsetWidth,
// which channel() passes on, so that one file stays with one width.
constexpr int newOffsetWidth = 20;
constexpr int oldOffsetWidth = 10;
constexpr size_t bufferSize = 65536;

std::string lockFileOf(const IifHandle& file) {
    return file.fileName + ".lck";
}

struct FileCloser {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using FilePointer = std::unique_ptr<std::FILE, FileCloser>;

// The number in the lock file; none when there is no such file.
int readLockLevel(const IifHandle& file, std::optional<int32_t>& level) {
    // The level also stays empty when the lock file can't be opened or holds no byte; callers then
    // act as if there were no lock.
    level.reset();
    const FilePointer lockFile(yol::openStream(lockFileOf(file), O_RDONLY));
    if (!lockFile)
        return IO_OK;
    if (const int c = std::getc(lockFile.get()); c == EOF) // a program died while it made the file
        return IO_OK;
    else
        std::ungetc(c, lockFile.get());
    // The byte read above was pushed back, so the number is read from its first character.
    int32_t value = 0;
    if (const int code = trovreadIntr({file.callback, 'F', lockFile.get()}, {&value, 1}))
        return trovsystemErr(file.callback, code, "iif_set_lock: error reading lock file %s", lockFileOf(file));
    level = value;
    return IO_OK;
}

// Returns IO_LOCKED without a report when the lock file can neither be opened nor made. Readers
// and raiseToWriter then go on without it, while unlock and lockForWriting turn it into an error.
int writeLockLevel(IifHandle& file, int32_t level) {
    FilePointer lockFile(yol::openStream(lockFileOf(file), O_RDWR)); // in place, so that it is never empty
    if (!lockFile)
        lockFile.reset(std::fopen(lockFileOf(file).c_str(), "wbe"));
    if (!lockFile)
        return IO_LOCKED;
    const int code = trovwriteIntr({file.callback, 'F', lockFile.get()}, {&level, 1});
    // The result of fclose counts because buffered output may fail only there. release() keeps the
    // deleter from closing the stream twice; after a failed write fclose isn't reached and the
    // deleter does it. The lock file is removed rather than left with a damaged number.
    if (code || std::fclose(lockFile.release()) != 0) {
        unlink(lockFileOf(file).c_str());
        return trovsystemErr(file.callback, code ? code : static_cast<int>(IO_WRITE_ERR),
                             "iif_set_lock: error writing to lock file %s", lockFileOf(file));
    }
    file.lockLevel = level;
    return IO_OK;
}

int unlock(IifHandle& file, std::optional<int32_t> level) {
    // The handle gives up its lock whatever follows. The old sign tells whether a negative number
    // in the lock file can be this program's own.
    const bool isWriter = std::exchange(file.lockLevel, 0) < 0;
    if (!level || (*level < 0 && !isWriter)) { // somebody removed the lock file; perhaps a writer came then
        trace("iif_set_lock: not unlocking already-unlocked file");
        return IO_OK;
    }
    // Covers the last reader (1) and this program's own writer lock (-1). With a level of 3, the
    // file is rewritten with 2 instead.
    if (*level <= 1) {
        unlink(lockFileOf(file).c_str());
        return IO_OK;
    }
    const int code = writeLockLevel(file, *level - 1);
    // writeLockLevel has just stored the number of the remaining readers in the handle, which
    // itself holds no lock any more.
    file.lockLevel = 0;
    return code == IO_LOCKED ? trovsystemErr(file.callback, code, "iif_set_lock: error opening lockfile %s for %s",
                                             lockFileOf(file), "unlocking")
                             : code;
}

// Adds one reader: no lock file gives level 1, a level of 2 becomes 3. A negative level means a
// writer and is refused.
int lockForReading(IifHandle& file, std::optional<int32_t> level) {
    const std::string lockFile = lockFileOf(file);
    if (level.value_or(0) < 0)
        return report(file.callback, IO_LOCKED,
                      "iif_set_lock: file %s is currently locked for writing, and cannot be locked for read access.  "
                      "Either another program is using this file, or the lock file %s is bad.",
                      file.fileName, lockFile);
    const int code = writeLockLevel(file, level.value_or(0) + 1);
    if (code != IO_LOCKED)
        return code;
    // Reading goes on where no lock file can be made, for instance in a read-only folder.
    // lockLevel then stays as it was, and other programs can't see this reader.
    trace("warning: unable to lock file %s for reading, continuing anyway", file.fileName);
    return IO_OK;
}

int lockForWriting(IifHandle& file, std::optional<int32_t> level) {
    const std::string lockFile = lockFileOf(file);
    // A level of 1 is this handle's own only if the handle is already open; for a closed one, as
    // in iif_open, it belongs to another program. iif_set_lock changes the state only afterwards.
    const bool isOnlyReader = file.state != 0 && level == 1;
    if (level && *level < 0)
        return report(file.callback, IO_LOCKED,
                      "iif_set_lock: file %s is already locked for write access.  Either another program is using this "
                      "file, or the lock file %s is bad.",
                      file.fileName, lockFile);
    // Apart from the only reader's case, the lock file has to be absent or empty here; a number in
    // it refuses the lock.
    if (level && !isOnlyReader)
        return report(file.callback, IO_LOCKED,
                      "iif_set_lock: file %s is currently locked for reading at level %d, and cannot be locked for "
                      "write access.  Either another program is using this file, or the lock file %s is bad.",
                      file.fileName, *level, lockFile);
    const int code = writeLockLevel(file, writerLevel);
    return code == IO_LOCKED ? trovsystemErr(file.callback, code, "iif_set_lock: error opening lockfile %s for %s",
                                             lockFile, "writing")
                             : code;
}

// Turns the lock of the only reader into the writer's; IO_LOCKED when there are others. They may have come since this
// program opened the file, so the lock file decides, not the level written then.
int raiseToWriter(IifHandle& file) {
    if (file.lockLevel == writerLevel)
        return IO_OK;
    const LockFileGuard guard(lockFileOf(file));
    std::optional<int32_t> level;
    if (const int code = readLockLevel(file, level))
        return code;
    // A level of 1 is taken as this program's own. No level counts as 0 and passes too, since a
    // reader may have gone on without a lock file.
    if (level.value_or(0) < 0 || level.value_or(0) > 1)
        return IO_LOCKED;
    const int code = writeLockLevel(file, writerLevel);
    // Set here as well because writeLockLevel leaves it alone when it returns IO_LOCKED. Later
    // calls then return at the first test.
    file.lockLevel = writerLevel;
    return code == IO_LOCKED ? static_cast<int>(IO_OK) : code; // a folder that takes no lock file: go on without
}

// Gives up a file whose opening failed. Unlike iif_close it stores no index and no crash tag. The
// null stream keeps the destructor from closing again, and the lock goes after the stream.
void release(IifHandle& file) {
    if (file.stream)
        std::fclose(file.stream);
    file.stream = nullptr;
    iif_set_lock(file, LockMode::unlock);
}

// Opens an existing file, or makes one when there is none; never empties one that only can't be opened just now.
std::FILE* openForWriting(const std::string& fileName) {
    std::FILE* const stream = yol::openStream(fileName, O_RDWR);
    if (stream || errno != ENOENT)
        return stream;
    // The "x" makes fopen fail if another program has made the file since the first try; a plain
    // "w" would empty it.
    return std::fopen(fileName.c_str(), "w+bxe");
}

// Writes the header of a new file. The recorded size of 0 can't equal the real size, so if the
// program dies before iif_flush, the next readinfo rebuilds the index. The stale flag makes
// iif_close store an index even if no data set is added.
int createEmptyFile(IifHandle& file) {
    file.index.clear();
    file.indexIsStale = true;
    file.offsetWidth = newOffsetWidth;
    const Channel channel = file.channel('F');
    if (writeBytes(channel, std::string_view("*INFO\n"), "iif_create_empty"))
        return report(file.callback, IO_WRITE_ERR, "iif_create_empty: error writing the INFO start tag");
    if (trovwriteOffset(channel, 0))
        return report(file.callback, IO_WRITE_ERR, "iif_create_empty: error writing the filesize\n");
    if (writeBytes(channel, std::string_view("*ENDINFO\n"), "iif_create_empty") || std::fflush(file.stream) != 0)
        return report(file.callback, IO_WRITE_ERR, "iif_create_empty: error writing the INFO end tag");
    file.endOfData = tellPosition(file.stream);
    return IO_OK;
}

// The stale flag makes the next iif_flush store the rebuilt index, provided that the file is
// writable and nobody else reads it.
int rebuildIndex(IifHandle& file) {
    file.indexIsStale = true;
    return recreate_indextable(file);
}

int readinfo(IifHandle& file, int64_t size) {
    const Channel channel = file.channel('F');
    int64_t recordedSize = 0;
    if (!seekTo(file.stream, startLineLength))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "iif_open: can't go to the beginning of the file  %s\n",
                             file.fileName);
    if (trovreadOffset(channel, recordedSize))
        return report(file.callback, IO_READ_ERR, "iif_open: fail to read the filesize\n");
    // The field's width follows from the position behind its line end: 27 - 6 - 1 gives 20, and 17
    // - 6 - 1 gives 10.
    const int64_t width = tellPosition(file.stream) - startLineLength - 1;
    if (width != newOffsetWidth && width != oldOffsetWidth)
        return report(file.callback, IO_READ_ERR,
                      "iif_open: offset format %I64d is not currently supported (or bad file header)\n", width);
    file.offsetWidth = static_cast<int>(width);
    trace("iif_open: offset format is %d", width);

    // The sizes differ after dropStoredIndex without a later complete iif_flush, or when the file
    // was cut or extended by other means. The stored index isn't even tried then.
    if (recordedSize != size) {
        trace("iif_open: filesize has changed (recorded %I64d, actual %I64d), recreating index\n", recordedSize, size);
        return rebuildIndex(file);
    }
    if (create_indextable(file) == IO_OK)
        return IO_OK;
    report(file.callback, IO_OK, "iif_open: unable to read the stored index, attempting to rebuild it");
    return rebuildIndex(file);
}

// Tells an empty file, which gets a fresh header, from one with content, whose first line must be
// exactly "*INFO" and a line feed. A file of one to six bytes fails at the read.
int checkStart(IifHandle& file) {
    const int64_t size = fileSize(file.stream);
    if (size < 0 || !seekTo(file.stream, 0))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "iif_open: can't go to the end of the file  %s\n",
                             file.fileName);
    if (size == 0)
        return createEmptyFile(file);
    // One byte more than the start line, so that for a carriage return at index 5 the message can
    // tell whether a line feed follows.
    char start[startLineLength + 1];
    if (std::fread(start, 1, sizeof start, file.stream) < sizeof start)
        return report(file.callback, IO_READ_ERR, "iif_open: can't read the first seven characters");
    if (!std::string_view(start, sizeof start).starts_with("*INFO"))
        return report(file.callback, IO_BAD_FILE, "iif_open: the file is not in TROV-5.x format");
    if (start[5] == '\r')
        return report(file.callback, IO_BAD_FILE,
                      "openfile: corrupt file: %s  If this is a copy of the original file, please try again, ensuring "
                      "you do the copy in binary mode.",
                      start[6] == '\n' ? "the file contains Windows-style CR-LF line endings."
                                       : "the line endings are incorrect.");
    if (start[5] != '\n')
        return report(file.callback, IO_BAD_FILE, "openfile: corrupt file: trailing garbage after start tag.");
    return readinfo(file, size);
}

} // namespace

// The result of iif_close is lost here; who needs to know about failed writes has to close
// explicitly. A null stream means that the file was closed or released before.
IifHandle::~IifHandle() {
    if (stream)
        iif_close(*this);
}

int iif_set_lock(IifHandle& file, LockMode mode) {
    // The state alone decides, without a look at the lock file. A file opened with "d" may have
    // state 'w' and a reader's lock, so a request for writing would end here; that is why
    // raiseToWriter does its own reading and writing of the level.
    const bool isDone = (mode == LockMode::write && file.state == 'w') || (mode == LockMode::read && file.state != 0) ||
                        (mode == LockMode::unlock && file.state == 0);
    if (isDone)
        return IO_OK;
    const LockFileGuard guard(lockFileOf(file));
    std::optional<int32_t> level;
    if (const int code = readLockLevel(file, level))
        return code;
    // The order must be that of LockMode, which serves as the index here and in the string below:
    // 0 gives a null character, 1 gives 'r' and 2 gives 'w'. A failed step leaves the state
    // unchanged.
    constexpr auto steps = std::array{unlock, lockForReading, lockForWriting};
    if (const int code = steps[static_cast<size_t>(mode)](file, level))
        return code;
    file.state = "\0rw"[static_cast<size_t>(mode)];
    return IO_OK;
}

int iif_open(IifHandle& file, const std::string& fileName, std::string_view access) {
    if (fileName.empty())
        return report(file.callback, IO_OPEN_ERR, "iif_open: filename is NULL\n");
    // Only the first character counts, so "rb" means the same as "r".
    const char code = access.empty() ? '\0' : access[0];
    if (std::string_view("rwad").find(code) == std::string_view::npos || code == '\0')
        return report(file.callback, IO_OPEN_ERR, "iif_open: unknown access code %s\n", access);
    // Must come before the lock, whose file name is derived from it.
    file.fileName = fileName;
    const bool writes = code == 'w' || code == 'a';
    if (const int error = iif_set_lock(file, writes ? LockMode::write : LockMode::read))
        return error;

    char state = 'r';
    // "w", "a" and "d" all try for a writable stream, and none of them empties an existing file.
    // Only "d" may fall back to reading, and it takes just a reader's lock in either case.
    if (code != 'r') {
        file.stream = openForWriting(fileName);
        state = 'w';
        if (!file.stream)
            trace("Failed to get read/write permission%s", writes ? "" : ", trying read-only");
    }
    if (!file.stream && !writes) {
        file.stream = yol::openStream(fileName, O_RDONLY);
        state = 'r';
    }
    if (!file.stream) {
        // Closing and unlocking may change errno, which is put back for the error report.
        const int error = errno;
        release(file);
        errno = error;
        return trovsystemErr(file.callback, IO_OPEN_ERR, "iif_open: can't open file %s", fileName);
    }
    // Replaces the state set by iif_set_lock: for "d" the lock step left 'r', though the stream
    // may be writable.
    file.state = state;
    // Has to come before the first read or write on the stream.
    std::setvbuf(file.stream, nullptr, _IOFBF, bufferSize);
    trace("iif_open: Opened file %s", fileName);
    return IO_OK;
}

int openfile(IifHandle& file) {
    const int code = checkStart(file);
    if (code)
        release(file);
    return code;
}

int iif_open_checked(IifHandle& file, const std::string& fileName, std::string_view access) {
    const int code = iif_open(file, fileName, access);
    return code ? code : openfile(file);
}

// The local handle's destructor closes the file and returns the lock, so nothing stays open after
// the check.
int iif_check_readable(const std::string& fileName) {
    IifHandle file;
    file.callback = nullptr;
    return iif_open_checked(file, fileName, "r");
}

int ii_open_file(std::unique_ptr<IifHandle>& file, const std::string& fileName, std::string_view access,
                 const ErrorCallback& callback) {
    auto opened = std::make_unique<IifHandle>();
    opened->callback = callback;
    const int code = iif_open_checked(*opened, fileName, access);
    // The caller's handle is replaced only on success. A handle that it held before is closed
    // here, after the new one was opened, so its lock still counts during the opening.
    if (!code)
        file = std::move(opened);
    return code;
}

int ii_close_file(std::unique_ptr<IifHandle>& file) {
    const int code = file ? iif_close(*file) : static_cast<int>(IO_OK);
    file.reset();
    return code;
}

// Gets a writable stream first and the writer's lock second. A handle that was read-only is closed
// and reopened on the way, which clears its index, so slots found earlier no longer hold.
int setfilebusyflag(IifHandle& file) {
    constexpr int attempts = 10;
    constexpr auto pause = std::chrono::seconds(2);
    int code = IO_OK;
    // Goes on only while the reopening succeeds but yields a read-only stream again; an error ends
    // it at once. The first try is immediate and the other nine wait two seconds each, 18 seconds
    // at most in pauses.
    for (int attempt = 0; file.state == 'r' && !code && attempt < attempts; ++attempt) {
        const std::string fileName = file.fileName;
        iif_close(file);
        if (attempt > 0)
            std::this_thread::sleep_for(pause);
        code = iif_open_checked(file, fileName, "d");
    }
    if (file.state != 'w' || code)
        return report(file.callback, IO_ACCESS_ERR,
                      "setfilebusyflag: Unable to open file %s for write access after %d attempts. Possible cause: "
                      "Concurrent access by another program.\n",
                      file.fileName, attempts);
    if (file.lockLevel == writerLevel)
        return IO_OK;

    const int error = raiseToWriter(file);
    if (error == IO_LOCKED)
        return report(file.callback, IO_LOCKED,
                      "setfilebusyflag: more than one user is reading %s or the wrong lock file %s exists\n",
                      file.fileName, lockFileOf(file));
    if (error)
        return report(file.callback, error, "setfilebusyflag: can't write the file information to the lock file\n");
    return IO_OK;
}

int dropStoredIndex(IifHandle& file) {
    file.indexIsStale = true;
    if (!file.hasStoredIndex)
        return IO_OK;
    // The 0 is flushed before the index is cut off, so a program that dies in between leaves a
    // size that doesn't match. The flush also keeps buffered output from landing behind the new
    // end. The stream isn't moved back to where it was.
    if (!seekTo(file.stream, startLineLength) || trovwriteOffset(file.channel('F'), 0) ||
        std::fflush(file.stream) != 0 || ftruncate(fileno(file.stream), file.endOfData) != 0)
        return trovsystemErr(file.callback, IO_WRITE_ERR, "can't prepare file %s for a change", file.fileName);
    file.hasStoredIndex = false;
    return IO_OK;
}

// With a current index this only empties the stream's buffer. Otherwise it stores the index and
// then the size that includes it. A failure on the way leaves the index stale, so that a later
// call tries again.
int iif_flush(IifHandle& file) {
    if (!file.indexIsStale)
        return std::fflush(file.stream) == 0
                   ? static_cast<int>(IO_OK)
                   : trovsystemErr(file.callback, IO_WRITE_ERR, "iif_flush: can't write to %s", file.fileName);
    if (file.state != 'w')
        return report(file.callback, IO_OK,
                      "iif_flush: the rebuilt index of %s can't be stored, the file is open for reading only",
                      file.fileName);
    // Other readers are no failure: the index stays stale and the file keeps its old recorded
    // size. Once raised, the lock isn't lowered here but held until the file is closed.
    if (raiseToWriter(file)) {
        trace("iif_flush: others are reading, the rebuilt index isn't stored");
        return IO_OK;
    }
    trace("iif_flush: writing final index");
    if (const int code = write_index(file))
        return report(file.callback, code, "iif_flush: write_index failed");
    // Measured after write_index, because readinfo compares the recorded size with that of the
    // whole file, index included.
    const int64_t size = fileSize(file.stream);
    if (size < 0)
        return trovsystemErr(file.callback, IO_TELL_ERR, "iif_flush: can't get the filesize");
    if (!seekTo(file.stream, startLineLength))
        return trovsystemErr(file.callback, IO_SEEK_ERR, "iif_flush: can't skip start of INFO dataset");
    if (trovwriteOffset(file.channel('F'), size) || std::fflush(file.stream) != 0)
        return trovsystemErr(file.callback, IO_WRITE_ERR, "iif_flush: can't write filesize");
    file.indexIsStale = false;
    file.hasStoredIndex = true;
    return IO_OK;
}

int iif_close(IifHandle& file) {
    int result = IO_OK;
    if (file.stream) {
        trace("iif_close: Closing file %s", file.fileName);
        result = iif_flush(file);
        // The tag goes to the end of the data, over the start of an index that may be half
        // written. The first error remains the result.
        if (result && seekTo(file.stream, file.endOfData))
            trace(std::fputs("*CRASH\n", file.stream) >= 0 ? "closefile index fail: wrote crash tag OK"
                                                           : "closefile index fail: can't write file end tag");
        // The stream is null before the close is judged, so a second iif_close or the destructor
        // won't touch it.
        if (std::fclose(std::exchange(file.stream, nullptr)) != 0 && !result)
            result = trovsystemErr(file.callback, IO_CLOSE_ERR, "iif_close: error closing file");
    }
    // Comes after fclose, so that other programs can't get the lock while output is still in the
    // buffer.
    iif_set_lock(file, LockMode::unlock);
    file.index.clear();
    file.lockLevel = 0;
    file.indexIsStale = file.hasStoredIndex = false;
    return result;
}

// Clearing the flag limits iif_flush to emptying the buffer, so no index or size is written into
// the file.
int iif_close_text(IifHandle& file) {
    file.indexIsStale = false;
    return iif_close(file);
}

} // namespace solverfile
