#pragma once

#include "yol/DataInterfaceCGNS/CgnsNode.h"
#include "yol/DataInterfaceCGNS/Hdf5Headers.h"

#include <atomic>
#include <optional>

namespace yol {

namespace cgnsForm {

constexpr const char* brokenLink = "LK"; // the type of links, which are followed where that is possible
// Whether children tell something about meshes and results. Only families hold others of their kind: links may go
// round.
bool isWorthEntering(const std::string& label, const std::vector<std::string>& labelsAbove);
size_t bytesOf(const std::string& type); // of texts and numbers; 0 for all else
[[noreturn]] void failDamaged(const std::string& path, const std::string& reason); // throws trovdi::DIFailure
// Links may run in circles, or show a node in many places: on average each still takes as many bytes of the file.
constexpr int64_t leastBytesOfNode = 8;
constexpr const char* tooManyNodes = "it has more parts than it can hold";

} // namespace cgnsForm

// The tree of a CGNS file from its HDF5 headers, without the library.
class CgnsHeaderReader {
  public:
    explicit CgnsHeaderReader(const std::string& path) : path_(path), headers_(path) {}

    // None when something in the file takes the library: links to other files, or another form.
    std::optional<CgnsNode> readRoot() const;
    // The same for one node and all below it. labelsAbove: of those that it stands in.
    bool read(CgnsNode&, uint64_t address, const std::string& pathAbove, std::vector<std::string>& labelsAbove) const;

  private:
    bool readChildren(CgnsNode&, const std::vector<Hdf5Headers::Link>&, const std::string& path,
                      std::vector<std::string>& labelsAbove) const;
    bool readData(CgnsNode&, uint64_t address, const std::string& path) const;

    const std::string path_;
    const Hdf5Headers headers_;
    mutable std::atomic<uint64_t> nodes_ = 0; // that were read
};

} // namespace yol
