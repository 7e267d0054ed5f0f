/*
 * Lists the corners of the cells that touch a structured zone's joints and extrapolates cell
 * fields there with the help of rind cells. The constructor turns the planes of the joints into
 * open sides of cells, and these into places: a vertex, a cell and a step along one or more axes.
 * Reading goes through the places in the same order, so value i belongs to place i.
 */
#include "yol/DataInterfaceCGNS/CgnsRind.h"

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/DataInterfaceCGNS/CgnsBlockFaces.h"

#include <algorithm>

namespace yol {

namespace {

using Size = CgnsZone::Size;

// The sides on which cells touch the joints: bit 2 d for the low end of an axis, the next for the high one.
std::map<Size, unsigned> findOpenSides(const CgnsZone& zone, const std::vector<const CgnsZone::Patch*>& joints) {
    std::map<Size, unsigned> sides;
    for (const CgnsZone::Patch* joint : joints) {
        size_t normal = 0;
        std::vector<CgnsBox> corners;
        if (!findPlanes(zone, *joint, normal, corners))
            continue;
        for (const CgnsBox& box : corners)
            box.forAll([&](Size cell) {
                // With 5 vertices along the normal, the plane at 5 belongs to cell 4, whose high
                // side is open, and the plane at 1 to the low side of cell 1. A plane between them
                // marks nothing.
                const bool isHigh = cell[normal] == zone.vertexSize[normal];
                cell[normal] -= isHigh;
                if (isHigh || cell[normal] == 1)
                    sides[cell] |= 1u << (2 * normal + isHigh);
            });
    }
    return sides;
}

} // namespace

CgnsRind::CgnsRind(const CgnsZone& zone, const std::vector<const CgnsZone::Patch*>& joints) {
    if (!zone.isStructured || joints.empty())
        return;
    const unsigned corners = 1u << zone.dimension;
    for (const auto& [cell, sides] : findOpenSides(zone, joints))
        for (unsigned corner = 0; corner < corners; ++corner) {
            Size vertex = cell;
            unsigned open = 0; // axes along which the rind begins at this corner
            for (unsigned d = 0; d < unsigned(zone.dimension); ++d) {
                const unsigned isHigh = corner >> d & 1;
                vertex[d] += int(isHigh);
                open |= (sides >> (2 * d + isHigh) & 1) << d;
            }
            // Goes through the non-empty subsets of the open axes. For 0b101 these are 101, 100
            // and 001, so a corner where two open sides meet gets three places.
            for (unsigned axes = open; axes != 0; axes = (axes - 1) & open) {
                Place place{zone.vertexAt(vertex), cell, {}};
                for (unsigned d = 0; d < 3; ++d)
                    place.steps[d] = !(axes >> d & 1) ? 0 : corner >> d & 1 ? 1 : -1;
                places.push_back(place);
                // In a layer the second copy of the vertices follows the first, so the same place
                // is needed again there.
                place.vertex += int(zone.vertices());
                if (zone.isLayer())
                    places.push_back(place);
            }
        }
}

std::vector<float> CgnsRind::read(const CgnsFile& file, const CgnsZone& zone, const CgnsZone::Solution& solution,
                                  const CgnsNode& field) const {
    const std::vector<int> planes = zone.readRind(file, *solution.node);
    const size_t axes = size_t(zone.dimension);
    if (places.empty() || planes.size() < 2 * axes || std::ranges::min(planes) < 0 || field.count() <= zone.cells())
        return {};
    Size size = zone.cellSize;
    for (size_t d = 0; d < axes; ++d)
        size[d] += planes[2 * d] + planes[2 * d + 1];
    const auto whole = file.read<float, FieldValues>(&field);
    if (whole.size() != size_t(size[0]) * size_t(size[1]) * size_t(size[2]))
        return {};
    const auto at = [&](Size cell) {
        // The array starts with the rind, so cells move up by the planes at the low end: with one
        // plane, cell 0 beyond cell 1 is found at 1.
        for (size_t d = 0; d < axes; ++d)
            cell[d] += planes[2 * d];
        return whole[size_t(CgnsZone::numberAt(cell, size))];
    };
    std::vector<float> values;
    for (const Place& place : places) {
        const float own = at(place.cell);
        float value = own;
        for (size_t d = 0; d < axes; ++d) {
            if (place.steps[d] == 0)
                continue;
            Size beyond = place.cell;
            beyond[d] += place.steps[d];
            const bool hasPlane = planes[2 * d + size_t(place.steps[d] > 0)] > 0;
            // Adds the slope along each axis: from 4 in the cell, with 6 and 5 beyond it, comes 4
            // + 2 + 1 = 7. One axis without a plane makes the whole value undefined, and it stays
            // so.
            value = hasPlane && value != trovdi::undefined ? value + at(beyond) - own : trovdi::undefined;
        }
        values.push_back(value);
    }
    return values;
}

} // namespace yol
