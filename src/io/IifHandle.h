#pragma once

#include "io/IndexTable.h"
#include "io/TypedIo.h"

#include <memory>

namespace solverfile {

// One open solver data file: its stream, the index of its data sets and the lock that it holds. Many programs may read
// a file at once, one may write; a lock file beside the data file tells them ("case.res.lck" holds the number of
// readers, or -1 for a writer).
struct IifHandle {
    IndexTable index;
    std::FILE* stream = nullptr;
    std::string fileName;
    int32_t lockLevel = 0;       // last written to the lock file; 0 without a lock
    int64_t endOfData = 0;       // where the next data set, or the index, goes
    char state = 0;              // 0 closed, 'r' read-only, 'w' writable
    bool hasStoredIndex = false; // an index follows the data in the file
    bool indexIsStale = false;   // it must be written at close
    int offsetWidth = 20;
    ErrorCallback callback = defaultErrorCallback;
    Format workingFormat; // of writes, and how it was chosen
    enum class FormatSource { notChosen, environment, standard } formatSource = FormatSource::notChosen;

    IifHandle() = default;
    IifHandle(const IifHandle&) = delete;
    IifHandle& operator=(const IifHandle&) = delete;
    ~IifHandle(); // closes

    Channel channel(Format format) const { return {callback, format, stream, offsetWidth}; }
};

enum class LockMode { unlock, read, write };

// Access: "r" reads; "w" and "a" write and create the file when there is none; "d" reads, and can be raised to writing
// with setfilebusyflag.
int ii_open_file(std::unique_ptr<IifHandle>& file, const std::string& fileName, std::string_view access,
                 const ErrorCallback& callback = defaultErrorCallback);
int ii_close_file(std::unique_ptr<IifHandle>& file);

int iif_open(IifHandle& file, const std::string& fileName, std::string_view access); // lock and stream only
int openfile(IifHandle& file); // checks the start, reads the index or rebuilds it from the data sets
int iif_open_checked(IifHandle& file, const std::string& fileName, std::string_view access);
int iif_check_readable(const std::string& fileName);

int iif_set_lock(IifHandle& file, LockMode mode);
// Takes the write lock before a change; fails while others read.
int setfilebusyflag(IifHandle& file);

int iif_flush(IifHandle& file); // writes the index and the file's size when something changed
int iif_close(IifHandle& file);
int iif_close_text(IifHandle& file);

// To be called before data sets are written or deleted: the stored index goes, so that a program that dies meanwhile
// leaves a file whose index is rebuilt.
int dropStoredIndex(IifHandle& file);

} // namespace solverfile
