#pragma once

#include "yol/Utilities/FileStamp.h"

#include <cstdint>
#include <string>

namespace trovfile {

// The bytes of a file at given positions. Any number of threads may read at once.
class Stream {
  public:
    explicit Stream(const std::string& path);
    ~Stream();
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;

    const std::string& path() const { return path_; }
    int64_t size() const { return size_; }
    bool hasChanged() const;
    void closeWhileIdle();
    void open(); // again, after closeWhileIdle

    // Exactly these bytes, else Error.
    void read(void* to, int64_t position, int64_t count) const;
    std::string text(int64_t position, int64_t count) const;
    // As many of them as the file has.
    std::string textUpTo(int64_t position, int64_t count) const;

  private:
    std::string path_;
    int handle_ = -1;
    int64_t size_ = 0;
    yol::FileStamp stamp_;
};

} // namespace trovfile
