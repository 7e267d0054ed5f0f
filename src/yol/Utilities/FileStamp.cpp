#include "yol/Utilities/FileStamp.h"

#include <sys/stat.h>

namespace yol {

FileStamp::FileStamp(const std::string& path) {
    if (struct stat state = {}; stat(path.c_str(), &state) == 0)
        *this = FileStamp(state);
}

// Programs can set the time of a change back, but not that of the change of its record.
FileStamp::FileStamp(const struct stat& state)
    : device(int64_t(state.st_dev)), node(int64_t(state.st_ino)), size(state.st_size), seconds(state.st_ctim.tv_sec),
      nanoseconds(state.st_ctim.tv_nsec) {}

} // namespace yol
