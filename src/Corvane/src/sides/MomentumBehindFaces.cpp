/*
 * Finds the mean push on the faces of an opening from a momentum balance of the cells behind them.
 * The constructor lists the other sides of each of these cells, then the outer sides of a region
 * some rows deep around them. findPush() first gets from the region what acts in each volume, then
 * closes the balance of each cell with it, so that what is left over is what passes the face. The
 * fluid has to come in the order of getElements().
 */
#include "Corvane/src/sides/MomentumBehindFaces.h"

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/markNodesOf.h"
#include "yol/Geometry/FacePolygon.h"

#include <cmath>
#include <ranges>

namespace yol {

MomentumBehindFaces::MomentumBehindFaces(const Geometry& mesh, const std::vector<OuterFaces::Face>& faces,
                                         const IsClosed& isClosed) {
    // The marks are widened by as many rows as findAround() walks, as it asks for neighbours that
    // far out.
    const ElementsAround around(
        mesh, addNeighbours(mesh, markNodesOf(faces | std::views::transform(&OuterFaces::Face::element), mesh), rows));
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const auto addSides = [&](uint32_t number, auto isWanted) {
        const Shape element = around[number];
        // Taken before the element is appended, as addSide() appends others after it. An element
        // met from several sides is listed several times, so these positions are no element
        // numbers.
        const auto own = uint32_t(elements_.size());
        elements_.push_back(int(number));
        for (int side = 0; side < element.getNumFaces(); ++side) {
            const EndOfRow end{element, number, side}, beyond = findBeyond(end, around);
            if (isWanted(side, beyond))
                addSide(end, beyond, own, mesh);
        }
    };
    for (const auto& [number, ownSide] : faces) {
        TripletD outwards(around[number].getAreaVectorForFace(ownSide, mesh.getVertices()));
        area_ += outwards.length();
        outwards.normalize();
        // Has to come before the sides are added: those of a cell run from here to the firstSide
        // of the next one.
        cells_.push_back({sides_.size(), outwards, double(volumes[number])});
        addSides(number, [&](int side, const EndOfRow&) { return side != ownSide; });
    }
    cells_.push_back({sides_.size(), {}, 0});
    const std::vector<uint32_t> others = findAround(mesh, faces, around, isClosed); // ascending
    for (const uint32_t number : others) {
        volumeAround_ += double(volumes[number]);
        addSides(number, [&](int, const EndOfRow& beyond) { // what passes between them cancels out
            return !beyond.element || !std::ranges::binary_search(others, beyond.number);
        });
    }
}

// But for those at other openings.
std::vector<uint32_t> MomentumBehindFaces::findAround(const Geometry& mesh, const std::vector<OuterFaces::Face>& faces,
                                                      const ElementsAround& around, const IsClosed& isClosed) const {
    std::vector<char> isKnown(mesh.getElementCenters().size());
    std::vector<uint32_t> last, all;
    for (const OuterFaces::Face& face : faces)
        if (!std::exchange(isKnown[face.element], 1))
            last.push_back(face.element);
    const auto isInside = [&](const EndOfRow& cell) {
        for (int side = 0; side < cell.element.getNumFaces(); ++side)
            if (!findBeyond({cell.element, cell.number, side}, around).element && !isClosed({cell.number, side}))
                return false;
        return true;
    };
    for (size_t row = 0; row < rows; ++row) {
        std::vector<uint32_t> next;
        for (const uint32_t number : last)
            for (int side = 0; side < around[number].getNumFaces(); ++side)
                if (const EndOfRow beyond = findBeyond({around[number], number, side}, around);
                    beyond.element && !std::exchange(isKnown[beyond.number], 1) && isInside(beyond))
                    next.push_back(beyond.number);
        all.insert(all.end(), next.begin(), next.end());
        last = std::move(next);
    }
    std::ranges::sort(all);
    return all;
}

void MomentumBehindFaces::addSide(const EndOfRow& side, const EndOfRow& beyond, uint32_t own, const Geometry& mesh) {
    const TripletYOLVector &vertices = mesh.getVertices(), &centres = mesh.getElementCenters();
    const TripletD area(side.element.getAreaVectorForFace(side.side, vertices));
    if (!(area.length() > 0))
        return; // on an axis
    const TripletD centre(centres[side.number]),
        way = FacePolygon(side.element, side.side, vertices).centreOfArea() - centre;
    if (!beyond.element) {
        sides_.push_back({own, own, 0, area, way});
        return;
    }
    // By distances across the side: with one middle 1 before it and the other 3 behind it, part is
    // 1 / 4, and pressures of 100 and 200 give 125 there.
    const double part = way.dot(area) / (TripletD(centres[beyond.number]) - centre).dot(area);
    sides_.push_back({own, uint32_t(elements_.size()), part, area, {}});
    elements_.push_back(int(beyond.number));
}

// Nothing passes the ends of the mesh, and the pressure there has changed by what acts in the fluid.
TripletD MomentumBehindFaces::sum(size_t begin, size_t end, std::span<const Fluid> fluids,
                                  const TripletD& inFluid) const {
    TripletD all;
    for (size_t i = begin; i < end; ++i) {
        const auto& [own, beyond, part, area, toEnd] = sides_[i];
        const Fluid &here = fluids[own], &there = fluids[beyond];
        // toEnd is zero but at the ends of the mesh, so elsewhere inFluid adds nothing here.
        all += area * (std::lerp(here.pressure, there.pressure, part) + inFluid.dot(toEnd));
        if (own == beyond)
            continue;
        const TripletD velocity = here.velocity * (1 - part) + there.velocity * part;
        all += velocity * (velocity.dot(area) * std::lerp(here.density, there.density, part));
    }
    return all;
}

MomentumBehindFaces::Push MomentumBehindFaces::findPush(std::span<const Fluid> fluids) const {
    constexpr int repeats = 4; // each has a fraction of the error of the one before
    Push push{};
    // The pressures at the ends of the mesh depend on inFluid, which is itself found from them. So
    // it starts at 0 and is put in again.
    for (int i = 0; i < repeats; ++i)
        push.inFluid = sum(cells_.back().firstSide, sides_.size(), fluids, push.inFluid) * (1 / volumeAround_);
    for (size_t i = 0; i + 1 < cells_.size(); ++i) {
        const auto& [firstSide, outwards, volume] = cells_[i];
        const TripletD inside = sum(firstSide, cells_[i + 1].firstSide, fluids, push.inFluid);
        // The sums over all sides of a cell equal inFluid times its volume, so taking off the
        // other sides leaves that of the face. It still has the area in it, hence the division by
        // that of all faces.
        push.onFaces += (push.inFluid * volume - inside).dot(outwards) / area_;
    }
    return push;
}

} // namespace yol
