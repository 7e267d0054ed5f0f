#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace yol {

// The objects of an HDF5 file, read straight from their headers: the library needs a hundred microseconds for what
// takes two here. It only knows the plain form in which CGNS files are written today, and says so where it meets
// another one.
class Hdf5Headers {
  public:
    struct Link {
        std::string_view name;
        int64_t order; // of its creation
        uint64_t address;
    };
    struct Object {
        std::vector<Link> links; // by order
        std::string_view name, label, type;
        // Of a data set
        bool isData = false;
        std::vector<int64_t> sizes; // the slowest first
        std::string_view storedType;
        std::span<const char> values; // as they are stored; empty when they are packed
        int64_t offset = -1;          // of these values in the file
    };

    explicit Hdf5Headers(const std::string& path);
    ~Hdf5Headers();
    Hdf5Headers(const Hdf5Headers&) = delete;
    Hdf5Headers& operator=(const Hdf5Headers&) = delete;

    // False for what only the library can read. Texts live as long as this does.
    bool read(uint64_t address, Object&) const;
    // Whether values are stored as this machine keeps those of a type of the standard ("R8").
    static bool isNative(std::string_view storedType, std::string_view type);

  private:
    std::string_view file_; // all of it, when it has that form
};

} // namespace yol
