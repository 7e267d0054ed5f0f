#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace yol {

// The objects of an HDF5 file, read straight from their headers: the library needs a hundred microseconds for what
// takes two here, and has one state for the whole process. This only knows the plain form in which CGNS files are
// written today, and says so where it meets another one. Several threads may read at once; no damage crashes it.
class Hdf5Headers {
  public:
    static constexpr size_t fewBytes = 1 << 10; // of values that are read with their header

    struct Link {
        std::string name;
        int64_t order; // of its creation
        uint64_t address;
    };
    struct Object {
        std::vector<Link> links; // by order
        std::string name, label, type;
        // Of a data set
        bool isData = false;
        std::vector<int64_t> sizes; // the slowest first
        std::string storedType;
        uint64_t size = 0;   // of the values in bytes, as they are stored; 0 when they are packed
        int64_t offset = -1; // of these in the file, unless they are in the header
        std::string values;  // themselves, when they are few or in the header
    };

    explicit Hdf5Headers(const std::string& path);
    ~Hdf5Headers();
    Hdf5Headers(const Hdf5Headers&) = delete;
    Hdf5Headers& operator=(const Hdf5Headers&) = delete;

    // Whether the file is whole and all in this one; else only the library can open it.
    bool isPlain() const { return isPlain_; }
    uint64_t root() const { return root_; }
    uint64_t size() const { return size_; } // of the file, in bytes
    // False for what only the library can read.
    bool read(uint64_t address, Object&) const;
    // Whether values are stored as this machine keeps those of a type of the standard ("R8").
    static bool isNative(std::string_view storedType, std::string_view type);

  private:
    class LinkHeap;

    std::string readPiece(uint64_t at, uint64_t size) const; // shorter at the end of the file
    bool readMessages(std::string_view chunk, uint64_t flags, Object&,
                      std::vector<std::pair<uint64_t, uint64_t>>& continuations) const;
    bool readLayout(std::string_view message, Object&) const;

    const int file_;
    uint64_t size_ = 0; // 0 when it has another form
    uint64_t root_ = 0;
    bool isPlain_ = false;
};

} // namespace yol
