#pragma once

#include "gtm_common/mesh/Matching.h"

namespace gtm {

// Which object belongs to which region or connection, in the order in which they were added.
template <class Key, class Linked>
class LinkMap {
  public:
    Linked* find(const Key* key) const {
        const auto found = links_.find(key);
        return found == links_.end() ? nullptr : found->second;
    }
    const std::vector<Key*>& keys() const { return keys_; }

    void add(Key* key, Linked* linked) {
        if (links_.emplace(key, linked).second)
            keys_.push_back(key);
    }
    void addAll(const LinkMap& other) {
        for (Key* const key : other.keys_)
            add(key, other.find(key));
    }
    // Returns what was linked, if anything.
    Linked* take(const Key* key) {
        Linked* const linked = find(key);
        if (links_.erase(key))
            std::erase(keys_, key);
        return linked;
    }

  private:
    std::vector<Key*> keys_;
    std::unordered_map<const Key*, Linked*> links_;
};

// Records which vertex of one side of a direct connection is which of the other.
class InterfaceMap : public Object {
  public:
    static constexpr int typeId = 10;

    // Null when the faces don't fit to the vertices.
    const Match* match() const;

    // Older databases counted the vertices of a side in ascending order, not in that of their first use.
    void upgrade();

    void exchange(Attributes& attributes) override;

    Connection* connection = nullptr;
    std::vector<FaceMesh*> faceMeshes; // two
    int matchedVertices = 0;
    int matchedFaces = 0;

  private:
    friend struct Mesh;
    Array<int> vertexMap() const;
    void setVertexMap(Array<int> map);

    Value vertexPermutation_; // a single 0 for the identity
    mutable std::optional<Match> match_;
};

// The meshes of a topology's regions and connections.
struct Mesh : Object {
    static constexpr int typeId = 11;

    ElementMesh& addElementMesh(Region& volume, Vertices* vertices);
    FaceMesh& addFaceMesh(Region& surface); // without faces yet
    // For the direct connection of the two sides.
    void addInterfaceMap(Match match);
    // Destroys the face mesh of a surface and the interface map of its connection.
    void removeSurface(const Region& surface);

    // The match that is stored for a surface's direct connection; the surface may be either side of it.
    const Match* findMatch(const Region& surface) const;

    // Parts the two sides of thin walls within volumes. With GTM_BETA_SPLIT_ALL_VERTICES all surfaces count as such.
    void splitSharedVertices();

    // Takes over all that another mesh has, and destroys it.
    void combine(Mesh& other);

    void exchange(Attributes& attributes) override;

    Topology* topology = nullptr;
    LinkMap<Region, ElementMesh> elementMeshes;
    LinkMap<Region, FaceMesh> faceMeshes;
    LinkMap<Connection, InterfaceMap> interfaceMaps;
};

} // namespace gtm
