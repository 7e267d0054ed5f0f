/*
 * Takes the cells that a solution marks with 0 out of a zone, and out of the mesh read from it.
 * `leaveOutHoles` turns the marks into one flag per cell and returns sets that list the cells that
 * stay; `cutHoles` then compares these with the full sets and closes the gaps in connectivity and
 * faces. Sets are matched by position, so `all`, `left` and the mesh must keep the same order.
 * When every cell is marked, none is left out.
 */
#include "yol/DataInterfaceCGNS/HolesInZone.h"

#include "yol/DataInterfaceCGNS/forElementFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

// For each cell of the zone, in the order of values at cells.
static std::vector<char> markCells(const CgnsFile& file, const CgnsZone& zone, const CgnsZone::Solution& marks,
                                   const std::vector<CgnsElementSet>& all) {
    const FieldValues values = zone.readField(file, marks, *marks.field(zone.marksOfHoles));
    std::vector<char> areInHole(size_t(zone.cells()));
    if (marks.isAtCells) {
        std::ranges::transform(values, areInHole.begin(), [](float value) { return value == 0; });
        return areInHole;
    }
    const std::vector<trovdi::DIElementSet> elements = readCgnsElements(file, zone);
    // Vertices count from 1. With 100 values, vertex 250 takes the value at 249 % 100 = 49, that
    // of vertex 50.
    const auto isInHole = [&](int vertex) { return values[size_t(vertex - 1) % values.size()] == 0; }; // also in layers
    // Threads write to different cells without a lock; this needs a byte for each, as the packed
    // bits of `vector<bool>` would share theirs.
    for (size_t s = 0; s < all.size(); ++s)
        parallelFor(size_t(all[s].count), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t e = begin; e < end; ++e)
                forEachFace(elements[s], e, [&](int, std::span<const int> corners) {
                    // One marked corner on any face is enough to put the cell in the hole.
                    areInHole[all[s].cellOf(e)] |= std::ranges::any_of(corners, isInHole);
                });
        });
    return areInHole;
}

std::vector<CgnsElementSet> leaveOutHoles(const CgnsFile& file, const CgnsZone& zone, const CgnsZone::Solution& marks,
                                          const std::vector<CgnsElementSet>& all) {
    const std::vector<char> areInHole = markCells(file, zone, marks, all);
    // Also true for a zone without cells, where `areInHole[0]` isn't reached.
    if (std::ranges::all_of(areInHole, [&](char isInHole) { return isInHole == areInHole[0]; }))
        return all;
    std::vector<CgnsElementSet> left = all;
    for (size_t s = 0; s < all.size(); ++s) {
        left[s].cells.clear();
        for (size_t e = 0; e < size_t(all[s].count); ++e)
            if (const size_t cell = all[s].cellOf(e); !areInHole[cell])
                left[s].cells.push_back(int(cell));
        // A set that loses all its cells stays in the list with count 0, as faces name sets by
        // number.
        left[s].count = int(left[s].cells.size());
    }
    return left;
}

// Moves what belongs to the elements that stay to the front. `places`: theirs, or -1.
template <class T>
static void keepElements(const std::vector<int>& places, size_t perElement, std::vector<T>& list) {
    // Elements move only forwards or stay: places 0, -1, 1 put the third behind the first and
    // shorten the list to two.
    if (list.empty())
        return;
    size_t count = 0;
    for (size_t e = 0; e < places.size(); ++e)
        if (places[e] >= 0)
            std::copy_n(&list[e * perElement], perElement, &list[count++ * perElement]);
    list.resize(count * perElement);
}

// Faces are triples of set, element and face, counted from 1. With places 0, -1, 1 in set 1, the
// face 1, 3, 5 becomes 1, 2, 5, and those of element 2 vanish.
static void keepFaces(const std::vector<std::vector<int>>& places, trovdi::DIFaceSet& faces) {
    size_t count = 0;
    for (size_t i = 0; i < size_t(faces.count); ++i) {
        const auto [set, element, face] = std::array{faces.data[3 * i], faces.data[3 * i + 1], faces.data[3 * i + 2]};
        if (const int place = places[size_t(set - 1)][size_t(element - 1)]; place >= 0)
            std::ranges::copy(std::array{set, place + 1, face}, &faces.data[3 * count++]);
    }
    faces.data.resize(3 * count);
    faces.count = int(count);
}

void cutHoles(const std::vector<CgnsElementSet>& all, const std::vector<CgnsElementSet>& left,
              trovdi::DIDomainGeometry& mesh) {
    // Cells are only ever left out, so equal counts mean that nothing changed.
    if (std::ranges::equal(all, left, {}, &CgnsElementSet::count, &CgnsElementSet::count))
        return;
    std::vector<std::vector<int>> places;
    mesh.totalElements = mesh.faceCount = 0;
    for (size_t s = 0; s < all.size(); ++s) {
        std::vector<int>& ofSet = places.emplace_back(size_t(all[s].count));
        for (size_t e = 0; e < ofSet.size(); ++e)
            ofSet[e] = left[s].find(all[s].cellOf(e));
        trovdi::DIElementSet& elements = mesh.elementSets[s];
        keepElements(ofSet, size_t(elements.stride), elements.connectivity);
        keepElements(ofSet, 1, elements.elementFaces);
        elements.count = left[s].count;
        mesh.totalElements += elements.count;
    }
    // Comes after the loop over all sets, since one list of faces may name elements of several.
    for (trovdi::DIFaceSet& faces : mesh.faceSets) {
        keepFaces(places, faces);
        mesh.faceCount += faces.count;
    }
}

} // namespace yol
