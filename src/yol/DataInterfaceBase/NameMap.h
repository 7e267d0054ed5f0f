#pragma once

#include "yol/DataInterfaceBase/UserNameGeneratorIF.h"

#include <map>
#include <memory>
#include <set>
#include <string>

namespace yol {

// The object paths of the names in a results file. Each name goes through the generator once. Regions of different
// kinds get different leaf names, since the engine also finds them by these: "Inlet" and "Inlet Boundary".
class NameMap {
  public:
    explicit NameMap(std::unique_ptr<UserNameGeneratorIF> generator) : generator_(std::move(generator)) {}

    // A name of the file, before any gets its path: what is called so there is called so here, too, and no other whose
    // name becomes the same, as "wall:1" beside "wall 1".
    void keep(const std::string& name) { namesInFile_.insert(name); }

    // `kind` is a TROVDIImp::STR_IDX. Characters that no object may have in its name become blanks.
    const std::string& path(const std::string& name, int kind);
    // The path that a name got before; the name itself for an unknown one.
    std::string knownPath(const std::string& name, int kind) const;
    // The path of a region that a file names without its kind: a boundary, else a part of the mesh; the name itself for
    // an unknown one.
    std::string regionPath(const std::string& name) const;

  private:
    std::unique_ptr<UserNameGeneratorIF> generator_;
    std::map<std::pair<int, std::string>, std::string> paths_;
    std::set<std::string> leafNames_, namesInFile_;
};

} // namespace yol
