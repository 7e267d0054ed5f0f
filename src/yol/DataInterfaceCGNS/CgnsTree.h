#pragma once

#include "yol/DataInterfaceCGNS/CgnsNode.h"

namespace yol {

// All that a CGNS file holds but its long arrays.
struct CgnsTree {
    CgnsNode root;
    std::vector<std::string> files;       // the file itself, and those that it links to
    std::vector<std::string> brokenLinks; // "name (file)"
    int64_t size = 0;                     // of all files, in bytes
};

// Where that takes the library, copies of this process read side by side: it allows no threads, and crashes on some
// damaged files.
// Throws trovdi::DIFailure.
CgnsTree readCgnsTree(const std::string& path);

[[noreturn]] void failChanged(const std::string& file); // throws trovdi::DIFailure

// One use of the library, which is for one thread at a time.
class CgnsLibraryFile {
  public:
    explicit CgnsLibraryFile(const std::string& path); // throws trovdi::DIFailure, as all here
    ~CgnsLibraryFile();
    CgnsLibraryFile(const CgnsLibraryFile&) = delete;
    CgnsLibraryFile& operator=(const CgnsLibraryFile&) = delete;

    int handle() const { return handle_; }
    double root() const { return root_; }
    bool isHdf5() const { return isHdf5_; }
    void check(int status, const std::string& file = "") const; // of a call of the library; for the file itself, or one
                                                                // that it links to
    // All values of a node, as the type says ("R8").
    void read(double node, const std::string& type, void* values, const std::string& file = "") const;
    // Of a node that was read before, into room for as many as it had then.
    void read(const CgnsNode&, const std::string& type, void* values, const std::string& file) const;

  private:
    std::string path_;
    int handle_ = 0;
    double root_ = 0;
    bool isHdf5_ = false;
};

// Makes a node the one that nodeAtWork() tells while this lives.
class AtCgnsNode {
  public:
    explicit AtCgnsNode(const CgnsNode&);
    ~AtCgnsNode();
    AtCgnsNode(const AtCgnsNode&) = delete;
    AtCgnsNode& operator=(const AtCgnsNode&) = delete;
    static const char* name(); // "" while there is none

  private:
    const char* outer_;
};

} // namespace yol
