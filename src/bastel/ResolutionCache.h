#pragma once

#include "bastel/RegionDefinition.h"

#include <functional>
#include <unordered_map>

namespace bastel {

// Which regions of the mesh a name stands for, found by evaluating the definitions behind it, each once.
class ResolutionCache {
  public:
    using FindDefinition = std::function<const RegionDefinition*(NameToken)>; // null for primitives
    explicit ResolutionCache(FindDefinition findDefinition) : findDefinition_(std::move(findDefinition)) {}

    // Primitive names; a primitive stands for itself. Unions keep the order in which their components come, the other
    // combinations are in ascending order of tokens. Holds until clear().
    const StringList& resolve(NameToken name);
    StringList resolve(const RegionDefinition& definition);
    void clear() { resolved_.clear(); } // after every change of a definition

  private:
    FindDefinition findDefinition_;
    std::unordered_map<NameToken, StringList> resolved_;
    int depth_ = 0;

    StringList uniteComponents(const StringList& components);
    StringList intersectComponents(const StringList& components);
};

} // namespace bastel
