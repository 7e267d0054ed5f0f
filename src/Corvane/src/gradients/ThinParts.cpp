#include "Corvane/src/gradients/ThinParts.h"

#include "Corvane/src/gradients/FacesOfCells.h"
#include "Corvane/src/gradients/HeatThroughFace.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/NumberedElements.h"

#include <cmath>
#include <limits>
#include <map>

namespace yol {

namespace {

class CellsOfParts {
  public:
    CellsOfParts(const ThinParts& parts, const TripletYOLVector& onFaces)
        : parts_(parts), onFaces_(onFaces), outer_(OuterFaces::of(parts.mesh)), elements_(parts.mesh),
          faces_(parts.mesh) {}

    bool areSquare() const { return faces_.areSquare(); }

    std::vector<OuterFaces::Slope> findSlopes() const {
        std::vector<OuterFaces::Slope> slopes;
        const auto add = [&](uint32_t face, double heat) { // outwards
            const FacesOfCells::Face& own = at(outer_[face]);
            const double conductivity = findConductivity(outer_[face].element, findNormal(own)),
                         slope = -heat / double(own.area.length()) / conductivity;
            if (std::isfinite(slope))
                slopes.push_back({outer_[face], slope, 1});
        };
        forFreeCells(parts_.free.sides, [&](uint32_t cell, std::span<const uint32_t> faces) {
            double area = 0;
            for (const uint32_t face : faces)
                area += double(at(outer_[face]).area.length());
            const double heat = findHeatInto(cell);
            for (const uint32_t face : faces)
                add(face, heat * double(at(outer_[face]).area.length()) / area);
        });
        const std::map<uint32_t, double> made = findMadeInRims();
        forFreeCells(parts_.free.rims, [&](uint32_t cell, std::span<const uint32_t> faces) {
            const auto own = made.find(cell);
            if (own == made.end())
                return;
            double sum = 0, all = 0; // in corners each face has its part of what they are off by
            for (const uint32_t face : faces) {
                sum -= findHeatThrough(face);
                all += std::abs(findHeatThrough(face));
            }
            const double off = findHeatInto(cell) + own->second * findVolume(cell) - sum;
            for (const uint32_t face : faces) {
                const double before = findHeatThrough(face),
                             part = all > 0 ? std::abs(before) / all : 1 / double(faces.size());
                add(face, off * part - before);
            }
        });
        return slopes;
    }

  private:
    const FacesOfCells::Face& at(const OuterFaces::Face& face) const {
        return faces_.of(face.element)[size_t(face.side)];
    }
    static TripletD findNormal(const FacesOfCells::Face& face) {
        return TripletD(face.area) / double(face.area.length());
    }
    // Calls visit(cell, its faces) for those behind some outer faces.
    void forFreeCells(std::span<const uint32_t> faces, auto visit) const {
        for (size_t first = 0, last = 0; first < faces.size(); first = last) {
            const uint32_t cell = outer_[faces[first]].element;
            while (last < faces.size() && outer_[faces[last]].element == cell)
                ++last;
            visit(cell, faces.subspan(first, last - first));
        }
    }
    bool isFree(uint32_t face) const {
        return std::ranges::binary_search(parts_.free.sides, face) ||
               std::ranges::binary_search(parts_.free.rims, face);
    }
    bool hasFree(uint32_t cell) const {
        for (int side = 0; side < int(faces_.of(cell).size()); ++side)
            if (faces_.of(cell)[size_t(side)].next == FacesOfCells::none && isFree(uint32_t(outer_.find({cell, side}))))
                return true;
        return false;
    }
    double findVolume(uint32_t cell) const {
        double volume = 0;
        for (const FacesOfCells::Face& face : faces_.of(cell))
            volume += double(face.area.dot(face.toMiddle)) / 3;
        return volume;
    }

    // By volume, as much as in the next cells farther inside. Those in corners have none of these beside them.
    std::map<uint32_t, double> findMadeInRims() const {
        constexpr int steps = 2;
        std::map<uint32_t, double> made;
        for (int step = 0; step < steps; ++step) {
            const std::map<uint32_t, double> before = made;
            forFreeCells(parts_.free.rims, [&](uint32_t cell, std::span<const uint32_t>) {
                if (before.contains(cell))
                    return;
                double sum = 0, count = 0;
                const auto add = [&](double heat) {
                    sum += heat;
                    ++count;
                };
                for (const FacesOfCells::Face& face : faces_.of(cell))
                    if (const auto known = before.find(face.next); known != before.end())
                        add(known->second);
                    else if (face.next != FacesOfCells::none && !hasFree(face.next))
                        add(-findHeatInto(face.next) / findVolume(face.next));
                if (count > 0)
                    made[cell] = sum / count;
            });
        }
        return made;
    }

    double findConductivity(uint32_t cell, const TripletD& normal) const {
        return HeatThroughFace(parts_.field.conductivityIn(elements_[cell]), normal).conductivity;
    }

    double findHeatThrough(uint32_t face) const { // inwards, as the slope there tells it
        const FacesOfCells::Face& own = at(outer_[face]);
        return findConductivity(outer_[face].element, findNormal(own)) *
               TripletD(onFaces_[face]).dot(TripletD(own.area));
    }
    double findStored(uint32_t cell) const {
        const TemperatureInCells::Storage& stored = parts_.field.stored;
        return stored.isKnown ? double(stored.heatIn(elements_[cell]).now) * findVolume(cell) : 0;
    }
    // Through all faces but the free ones, and not stored there.
    double findHeatInto(uint32_t cell) const {
        double heat = -findStored(cell);
        const std::span<const FacesOfCells::Face> faces = faces_.of(cell);
        for (size_t side = 0; side < faces.size(); ++side) {
            const FacesOfCells::Face& face = faces[side];
            const double size = double(face.area.length());
            const TripletD normal = findNormal(face);
            if (face.next != FacesOfCells::none) {
                const double way = (faces_.getMiddleOf(face.next) - faces_.getMiddleOf(cell)).dot(normal),
                             inOwn = TripletD(face.toMiddle).dot(normal),
                             difference = double(parts_.field.valueIn(elements_[face.next]) -
                                                 parts_.field.valueIn(elements_[cell]));
                heat += size * difference /
                        (inOwn / findConductivity(cell, normal) + (way - inOwn) / findConductivity(face.next, normal));
            } else if (const auto number = uint32_t(outer_.find({cell, int(side)})); !isFree(number))
                heat += number < onFaces_.size() ? findHeatThrough(number)
                                                 : std::numeric_limits<double>::quiet_NaN(); // it meets parts of others
        }
        return heat;
    }

    const ThinParts& parts_;
    const TripletYOLVector& onFaces_;
    const OuterFaces& outer_;
    const NumberedElements elements_;
    const FacesOfCells faces_;
};

} // namespace

void balanceSingleCells(const ThinParts& parts, TripletYOLVector& atNodes, TripletYOLVector& onFaces) {
    const CellsOfParts cells(parts, onFaces);
    if (cells.areSquare())
        correctAcross(cells.findSlopes(), parts.mesh, atNodes, onFaces);
}

} // namespace yol
