#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace yol {

// Keeps what took long to make as long as it is asked for with the same key, which tells all that it was made of. Two
// of a kind, since cases are compared in pairs.
template <class Key, class Thing>
class LastTwo {
  public:
    template <class F>
    const Thing& get(const Key& key, F make) { // good until another is made
        if (!isLast(key))
            std::swap(known_[0], known_[1]);
        if (!isLast(key))
            known_[0].emplace(key, make());
        return known_[0]->second;
    }

  private:
    bool isLast(const Key& key) const { return known_[0] && known_[0]->first == key; }

    std::array<std::optional<std::pair<Key, Thing>>, 2> known_; // the last one used comes first
};

// Part of the key of what is made of these.
template <class Mesh>
std::vector<uint64_t> getRevisions(const std::vector<Mesh*>& meshes) {
    std::vector<uint64_t> revisions;
    for (const Mesh* mesh : meshes)
        revisions.push_back(mesh->getRevision());
    return revisions;
}

} // namespace yol
