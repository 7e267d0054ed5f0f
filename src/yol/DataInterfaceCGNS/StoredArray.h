#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

namespace yol {

// The values of a node that lie in one piece in an HDF5 file, as this machine keeps numbers. All cores can read them at
// once, which the library can't.
class StoredArray {
  public:
    // None for values that are compressed, in chunks, in another byte order, or not `count` of that type ("R8" …).
    static std::optional<StoredArray> find(double nodeId, const std::string& type, size_t count);

    bool read(size_t firstByte, size_t bytes, void* to) const; // false when the file ends before

  private:
    int descriptor_ = -1; // the library's
    int64_t offset_ = 0;
};

} // namespace yol
