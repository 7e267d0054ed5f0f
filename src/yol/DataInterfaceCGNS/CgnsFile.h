#pragma once

#include <cgnslib.h>

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace yol {

// A CGNS file open for reading. Failures of the CGNS library throw trovdi::DIFailure.
class CgnsFile {
  public:
    explicit CgnsFile(const std::string& path);
    ~CgnsFile();
    CgnsFile(const CgnsFile&) = delete;
    CgnsFile& operator=(const CgnsFile&) = delete;

    const std::string& path() const { return path_; }
    int handle() const { return handle_; }
    void check(int status) const; // of a call of the library
    // Refuses arrays that can't be in a file of this size, before memory is taken for them.
    void checkSize(int64_t values) const;

    // Data arrays of a node: "Zone_t", 2, "ZoneIterativeData_t", 1 … Empty when the node or the array is not there.
    using NodePath = std::vector<std::pair<const char*, int>>;
    std::vector<double> numbers(int base, const NodePath&, const std::string& array) const;
    // One of the large arrays: as many numbers as expected.
    std::vector<float> floats(int base, const NodePath&, const std::string& array, int64_t count) const;
    std::vector<std::string> names(int base, const NodePath&, const std::string& array) const; // of 32 characters each

    bool goTo(int base, const NodePath&) const; // false when there is no such node

  private:
    int findArray(const std::string& array, int& dimension, cgsize_t* sizes) const;

    std::string path_;
    int handle_ = 0;
    int64_t size_ = 0;
};

} // namespace yol
