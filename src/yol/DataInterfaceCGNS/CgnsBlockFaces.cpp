/*
 * Works out which cell faces of a structured block belong to its patches, by arithmetic on
 * indices. findBlockFaces first asks findPlanes for the corners of faces on vertex planes; a patch
 * of vertices for which that fails gets a mark for each vertex instead. Both ways write through
 * one BlockFaces object, which remembers the faces already taken, so the patches of remaining
 * faces must be filled last. A face is stored as three numbers: 1, the element from 1, and the
 * face's number within the element.
 */
#include "yol/DataInterfaceCGNS/CgnsBlockFaces.h"

#include "yol/DataInterfaceBase/ElementFaces.h"

#include <algorithm>

namespace yol {

namespace {

using Patch = CgnsZone::Patch;
using Index = CgnsZone::Size;

// The axis that a patch of faces or cells is normal to.
size_t normalAxis(const CgnsZone& zone, const Patch& patch, const std::vector<CgnsBox>& boxes) {
    // A location that begins with I, J or K, such as IFaceCenter, names the axis itself.
    if (const size_t named = std::string_view("IJK").find(patch.location[0]); named < size_t(zone.dimension))
        return named;
    // Scores an axis by its indices; 0 if the boxes don't share one index there. The index of the
    // last vertex can't be a cell's, so it is the surest sign. An axis one cell thick tells
    // little, as a cell's index there is 1 anyway. With 4 × 3 × 1 cells, a patch over I = 4, J = 1
    // to 3, K = 1 scores 3, 0, 2 and goes to I.
    const auto likelihood = [&](size_t d) {
        const int index = boxes[0].from[d];
        if (std::ranges::any_of(boxes, [&](const CgnsBox& box) { return box.from[d] != index || box.to[d] != index; }))
            return 0;
        if (index == zone.vertexSize[d])
            return 4;
        return zone.cellSize[d] == 1 ? 2 : index == 1 || index == zone.cellSize[d] ? 3 : 1;
    };
    size_t best = 0;
    for (size_t d = 1; d < size_t(zone.dimension); ++d)
        if (likelihood(d) > likelihood(best))
            best = d;
    return best;
}

// The faces of a block's cells, by the axis that they are normal to and the end of the cell.
class BlockFaces {
  public:
    // Entry 6 * cell + side marks a face as taken; side is 2 * axis, plus 1 at the cell's high
    // end. The face numbers come from the first cell and serve the whole block.
    BlockFaces(const CgnsZone& zone, const trovdi::DIElementSet* cells)
        : zone_(zone), isNamed_(6 * size_t(zone.cells()), false) {
        for (size_t side = 0; side < 6; ++side)
            numbers_[side] = cells ? findNumber(*cells, side) : int(side + 1);
    }

    // The face at a vertex plane that begins at this corner. One between two cells belongs to the first; but a wall has
    // both sides.
    void add(size_t normal, Index corner, bool isWall, trovdi::DIFaceSet& faces) {
        // With 4 cells along the axis, plane 1 is the low end of cell 1 and plane 5 the high end
        // of cell 4. Plane 3 lies inside: it gives the high end of cell 2 and, for a wall, also
        // the low end of cell 3.
        const bool isHigh = corner[normal] > 1, isInside = isHigh && corner[normal] <= zone_.cellSize[normal];
        corner[normal] -= isHigh;
        for (size_t d = 0; d < 3; ++d)
            if (corner[d] < 1 || corner[d] > zone_.cellSize[d])
                return;
        if (isInside && !isWall)
            faces.kind = trovdi::DIFaceSet::hasInnerFaces;
        add(corner, 2 * normal + isHigh, faces);
        if (isInside && isWall) {
            ++corner[normal];
            add(corner, 2 * normal, faces);
            faces.hasSheets = true;
        }
    }

    // All outer faces for which this holds.
    template <class F>
    void addOuter(trovdi::DIFaceSet& faces, F isMeant) {
        for (size_t side = 0; side < 6; ++side) {
            CgnsBox plane{{1, 1, 1}, zone_.cellSize};
            const size_t normal = side / 2;
            (side % 2 ? plane.from : plane.to)[normal] = (side % 2 ? plane.to : plane.from)[normal];
            plane.forAll([&](const Index& cell) {
                if (isMeant(cell, side))
                    add(cell, side, faces);
            });
        }
    }

    bool isNamed(const Index& cell, size_t side) const { return isNamed_[6 * size_t(zone_.cellAt(cell)) + side]; }

  private:
    void add(const Index& cell, size_t side, trovdi::DIFaceSet& faces) {
        const auto element = size_t(zone_.cellAt(cell));
        isNamed_[6 * element + side] = true;
        faces.data.insert(faces.data.end(), {1, int(element + 1), numbers_[side]});
        ++faces.count;
    }

    // Of the face of the first cell whose corners all lie there.
    int findNumber(const trovdi::DIElementSet& cells, size_t side) const {
        const int row = zone_.vertexSize[0], plane = row * zone_.vertexSize[1];
        // Splits a vertex of the first cell into i, j, k, each 0 or 1. With 4 × 3 vertices in a
        // plane, vertex 17 is 16 from 0 and gives 0, 1, 1.
        const auto isThere = [&](uint16_t corner) {
            const int vertex = cells.connectivity[corner] - 1;
            return size_t(std::array{vertex % row, vertex % plane / row, vertex / plane}[side / 2]) == side % 2;
        };
        int face = 1;
        while (face < 6 && !std::ranges::all_of(trovdi::faceNodes(cells.shapeType, face), isThere))
            ++face;
        return face;
    }

    const CgnsZone& zone_;
    std::vector<bool> isNamed_; // the faces of each cell
    std::array<int, 6> numbers_;
};

// The vertices of a patch that lies in no plane.
std::vector<bool> markVertices(const CgnsZone& zone, const Patch& patch) {
    std::vector<bool> isInPatch(size_t(zone.vertices()), false);
    for (const CgnsBox& box : boxesOf(zone, patch))
        box.forAll([&](const Index& vertex) { isInPatch[size_t(zone.vertexAt(vertex))] = true; });
    return isInPatch;
}

// Overlapping boxes and repeated points add a face more than once. Sorting brings equal triples
// together, as std::unique needs.
void removeRepeated(trovdi::DIFaceSet& faces) {
    std::vector<std::array<int, 3>> all(size_t(faces.count));
    for (size_t i = 0; i < all.size(); ++i)
        std::copy_n(&faces.data[3 * i], 3, all[i].begin());
    std::ranges::sort(all);
    all.erase(std::unique(all.begin(), all.end()), all.end());
    faces.data.clear();
    for (const auto& face : all)
        faces.data.insert(faces.data.end(), face.begin(), face.end());
    faces.count = int(all.size());
}

} // namespace

std::vector<CgnsBox> boxesOf(const CgnsZone& zone, const Patch& patch) {
    const size_t axes = size_t(zone.dimension), size = patch.isRange ? 2 * axes : axes;
    std::vector<CgnsBox> boxes;
    // In a list, size equals axes, so both ends read the same number. Ranges may run backwards,
    // hence minmax. Axes beyond the zone's dimension stay at 1.
    for (size_t at = 0; at + size <= patch.points.size(); at += size) {
        CgnsBox& box = boxes.emplace_back();
        for (size_t d = 0; d < axes; ++d) {
            const auto [low, high] = std::minmax(patch.points[at + d], patch.points[at + size - axes + d]);
            box.from[d] = std::clamp(low, 1, zone.vertexSize[d]);
            box.to[d] = std::clamp(high, 1, zone.vertexSize[d]);
        }
    }
    return boxes;
}

bool findPlanes(const CgnsZone& zone, const Patch& patch, size_t& normal, std::vector<CgnsBox>& corners) {
    // A list of vertices leaves this empty and so returns false. A patch of faces or cells without
    // points returns true, and gets no faces.
    corners = patch.isAtVertices() && !patch.isRange ? std::vector<CgnsBox>() : boxesOf(zone, patch);
    if (corners.empty())
        return !patch.isAtVertices();
    if (patch.isAtVertices()) {
        CgnsBox& box = corners.front();
        normal = 0;
        while (normal < size_t(zone.dimension) && box.from[normal] != box.to[normal])
            ++normal;
        // A row of n vertices bounds n - 1 faces: the range 1 1 5 to 4 3 5 becomes the corners 1 1
        // 5 to 3 2 5, six faces. A range that is flat along a second axis ends before it begins
        // there and yields none.
        for (size_t d = 0; d < size_t(zone.dimension); ++d)
            box.to[d] -= d != normal;
        return normal < size_t(zone.dimension);
    }
    normal = normalAxis(zone, patch, corners);
    for (CgnsBox& box : corners) {
        for (size_t d = 0; d < 3; ++d)
            if (d != normal)
                box.to[d] = std::min(box.to[d], zone.cellSize[d]);
        // The last cells stand for the faces behind them.
        const int index = box.to[normal];
        box.from[normal] = box.to[normal] = index > 1 && index == zone.cellSize[normal] ? index + 1 : index;
    }
    return true;
}

std::vector<trovdi::DIFaceSet> findBlockFaces(const CgnsZone& zone, const trovdi::DIElementSet* cells) {
    BlockFaces all(zone, cells);
    std::vector<trovdi::DIFaceSet> faceSets(zone.patches.size());
    for (size_t p = 0; p < faceSets.size(); ++p) {
        trovdi::DIFaceSet& faces = faceSets[p];
        faces.number = int(p + 1);
        const Patch& patch = zone.patches[p];
        if (patch.source != Patch::Source::points)
            continue;
        size_t normal = 0;
        std::vector<CgnsBox> corners;
        if (findPlanes(zone, patch, normal, corners)) {
            for (const CgnsBox& box : corners)
                box.forAll([&](const Index& corner) { all.add(normal, corner, patch.isWall(), faces); });
        } else {
            const std::vector<bool> isInPatch = markVertices(zone, patch);
            all.addOuter(faces, [&](const Index& cell, size_t side) {
                // The four vertices of the cell's face: its box of eight, flattened to the low or
                // high end along the side's axis.
                CgnsBox corners{cell, {cell[0] + 1, cell[1] + 1, cell[2] + 1}};
                (side % 2 ? corners.from : corners.to)[side / 2] = cell[side / 2] + int(side % 2);
                bool isInside = true;
                corners.forAll([&](const Index& vertex) { isInside &= isInPatch[size_t(zone.vertexAt(vertex))]; });
                return isInside;
            });
        }
        removeRepeated(faces);
    }
    for (size_t p = 0; p < faceSets.size(); ++p) // when all others are known
        if (zone.patches[p].source == Patch::Source::remainingFaces)
            all.addOuter(faceSets[p], [&](const Index& cell, size_t side) { return !all.isNamed(cell, side); });
    return faceSets;
}

} // namespace yol
