#pragma once

#include "Corvane/src/store/DomainGeometry.h"

#include <algorithm>
#include <array>

namespace yol {

// Keeps what took long to make of some meshes as long as it is asked for with the same key, which tells all that it was
// made of. Several of a kind, since variables take turns. They live with the meshes:
//
//     auto& known = getKept<LastUsed<std::vector<uint64_t>, Sectors>>(meshes);
//     return known.get(getRevisions(meshes), [&] { return findSectors(meshes); });
template <class Key, class Thing, size_t count = 2>
class LastUsed {
  public:
    template <class F>
    const Thing& get(const Key& key, F make) { // good until another is made
        const auto isIt = [&](const auto& one) { return one && one->first == key; };
        const auto last = std::find_if(known_.begin(), std::prev(known_.end()), isIt);
        std::rotate(known_.begin(), last, std::next(last));
        if (!isIt(known_[0]))
            known_[0].emplace(key, make());
        return known_[0]->second;
    }
    // What nobody can ask for again.
    template <class F>
    void forget(F isGone) {
        for (auto& one : known_)
            if (one && isGone(one->first))
                one.reset();
    }

  private:
    std::array<std::optional<std::pair<Key, Thing>>, count> known_; // the last one used comes first
};

// What belongs to several meshes of a case is kept by the first of them.
template <class Thing, class Mesh>
Thing& getKept(const std::vector<Mesh*>& meshes) {
    static Thing ofNone;
    return meshes.empty() ? ofNone : meshes.front()->template getKept<Thing>();
}

// Part of the key of what is made of these.
template <class Mesh>
std::vector<uint64_t> getRevisions(const std::vector<Mesh*>& meshes) {
    std::vector<uint64_t> revisions;
    for (const Mesh* mesh : meshes)
        revisions.push_back(mesh->getRevision());
    return revisions;
}

} // namespace yol
