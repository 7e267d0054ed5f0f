#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

namespace yol {

// Finds the element faces that make up parts of a mesh's surface (patches, from 0), which files describe by the
// vertices of each face, or by all vertices that lie on the patch. Vertices count from 1.
class FaceFinder {
  public:
    FaceFinder(size_t patches, size_t vertices)
        : patches_(patches), isWanted_(vertices + 1, 0), isOuterOnly_(patches, 0), hasBothSides_(patches, 0) {}

    template <class Nodes>
    void addFace(int patch, const Nodes& nodes) {
        for (const auto node : nodes)
            if (node < 1 || size_t(node) >= isWanted_.size())
                return;
        for (const auto node : nodes)
            isWanted_[size_t(node)] = 1;
        namesOfFace_.emplace(keyOf(nodes), Name{patch, isRising(nodes)});
    }
    // The patch is made of the outer faces whose vertices are all among these.
    void addVertices(int patch, std::span<const int> vertices);
    // The patch is made of all outer faces that no other has.
    void addRemainingFaces(int patch) { remainingPatch_ = patch; }
    // The patch is made of the outer ones among these faces.
    void keepOuterFacesOnly(int patch) { isOuterOnly_[size_t(patch)] = true; }
    // A wall within the mesh has both sides, though the file names its faces once.
    void keepBothSides(int patch) { hasBothSides_[size_t(patch)] = true; }
    // In one layer of cells, the faces within the first half of the vertices and those within the second.
    void addPlanesOfLayer(int backPatch, int frontPatch);

    // One face set for each patch: element set, element and local face.
    std::vector<trovdi::DIFaceSet> find(const std::vector<trovdi::DIElementSet>&);

  private:
    // The same for all orders of the vertices; equal for two faces only by an accident of 64 bits. The faces of
    // collapsed elements repeat vertices, each its own: these count once. 0 for a face that is only a line.
    template <class Nodes>
    static uint64_t keyOf(const Nodes& nodes) {
        uint64_t key = 0;
        size_t corners = 0;
        auto last = nodes.back();
        for (const auto node : nodes) {
            if (node != last) {
                key += mix(uint64_t(node));
                ++corners;
            }
            last = node;
        }
        return corners < 3 ? 0 : key;
    }
    static uint64_t mix(uint64_t node) {
        node *= 0x9e3779b97f4a7c15u;
        node = (node ^ (node >> 30)) * 0xbf58476d1ce4e5b9u;
        node = (node ^ (node >> 27)) * 0x94d049bb133111ebu;
        return node ^ (node >> 31);
    }

    // In which of the two ways round its vertices follow each other.
    template <class Nodes>
    static bool isRising(const Nodes& nodes) {
        const auto lowest = std::ranges::min_element(nodes);
        const auto next = std::next(lowest) == nodes.end() ? nodes.begin() : std::next(lowest);
        return *next < *(lowest == nodes.begin() ? std::prev(nodes.end()) : std::prev(lowest));
    }

    struct Name {
        int patch;
        bool isRising;
    };
    struct Hit {
        uint64_t key;
        int patch, set, element, face;
        bool mustBeOuter = false, isInside = false;
        bool isNamedSide = false, hasOtherSide = false; // files name a wall without thickness once for each side
        bool isOfSheet = false;                         // of such a wall, both sides of which are kept
    };
    void addHits(Hit, std::span<const int> vertices, std::vector<Hit>&) const;
    std::vector<Hit> findNamed(const std::vector<trovdi::DIElementSet>&) const;
    void addRemaining(const std::vector<trovdi::DIElementSet>&, std::vector<Hit> named, trovdi::DIFaceSet&) const;

    size_t patches_;
    std::vector<char> isWanted_; // vertices of any patch
    std::vector<char> isOuterOnly_, hasBothSides_;
    std::unordered_multimap<uint64_t, Name> namesOfFace_;
    std::vector<std::pair<int, int>> patchesAtVertices_; // vertex and patch, ascending in find()
    int remainingPatch_ = -1, backPatch_ = -1, frontPatch_ = -1;
};

} // namespace yol
