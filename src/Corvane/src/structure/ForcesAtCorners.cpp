/*
 * Turns an even split of the force on a face into one that follows the pressure at its corners.
 * shareByPressure finds a pressure for each face from force and area, lets the slopes carry these
 * to the corners, and then moves force between the corners of the same face. Agreement damps this
 * where the faces around a vertex arrive at different values there.
 */
#include "Corvane/src/structure/ForcesAtCorners.h"

#include "yol/Geometry/FacesOfVertices.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

namespace {

TripletD addUp(const TripletYOLVector& list, size_t begin, size_t end) {
    TripletD sum;
    for (size_t i = begin; i < end; ++i)
        sum += TripletD(list[i]);
    return sum;
}

// On each face.
std::vector<float> findPressures(const FacesOfSurface& surface, const std::vector<TripletD>& areas,
                                 const TripletYOLVector& forces) {
    // The force along the area, over the area squared: (0, 0, 6) on (0, 0, 2) gives 12 / 4 = 3.
    // Faces without area, or with an undefined force at their first corner, stay UNDEFINED and are
    // skipped later.
    std::vector<float> pressures(surface.size(), UNDEFINED);
    for (size_t face = 0; face < surface.size(); ++face)
        if (const size_t first = surface.firsts[face]; areas[face].length() > 0 && !forces[first].isUndefined())
            pressures[face] =
                float(addUp(forces, first, surface.firsts[face + 1]).dot(areas[face]) / areas[face].dot(areas[face]));
    return pressures;
}

// How far values at the corners of a face agree with those of the faces that go on there, from 0 to 1. Where they jump,
// neither goes on to the other.
class Agreement {
  public:
    Agreement(const FacesOfSurface& surface, const std::vector<TripletD>& areas)
        : surface_(surface), areas_(areas),
          facesAt_(surface.vertices->size(), surface.size(), [&](size_t face, auto visit) {
              for (const int vertex : surface[face])
                  visit(size_t(vertex));
          }) {}

    double find(size_t face, float onFace, const std::vector<float>& atCorners) const {
        double farthest = 0, most = 0; // apart, and from the mean of the face
        for (size_t k = surface_.firsts[face]; k < surface_.firsts[face + 1]; ++k) {
            most = std::max<double>(most, std::abs(atCorners[k] - onFace));
            for (const uint32_t other : facesAt_[size_t(surface_.nodes[k])])
                if (const float there = findAt(other, surface_.nodes[k], atCorners);
                    goesOn(face, other) && isDefined(there))
                    farthest = std::max<double>(farthest, std::abs(atCorners[k] - there));
        }
        // With 10 on the face, 14 at a corner and 13 there from a neighbour, this is 1 - 1 / 4 =
        // 0.75. A neighbour with 20 is 6 away, more than 4, which gives 0. Equal values on the
        // whole face give 0 too, before anything is divided by zero.
        return most > farthest ? 1 - farthest / most : 0;
    }

  private:
    bool goesOn(size_t face, size_t other) const {
        constexpr double bent = 0.5; // cosine: what lies behind an edge has nothing to do with the face
        // Multiplied out rather than divided, so a face without area compares 0 > 0 and is left
        // out.
        return areas_[face].dot(areas_[other]) > bent * areas_[face].length() * areas_[other].length();
    }
    float findAt(size_t face, int vertex, const std::vector<float>& atCorners) const {
        const std::span<const int> corners = surface_[face];
        return atCorners[surface_.firsts[face] + size_t(std::ranges::find(corners, vertex) - corners.begin())];
    }

    const FacesOfSurface& surface_;
    const std::vector<TripletD>& areas_;
    const FacesOfVertices facesAt_;
};

} // namespace

void shareByPressure(const FacesOfSurface& surface, const SlopesOnFaces& slopes, const TripletYOLVector& areas,
                     TripletYOLVector& forces) {
    std::vector<TripletD> ofFaces(surface.size());
    for (size_t face = 0; face < surface.size(); ++face)
        ofFaces[face] = addUp(areas, surface.firsts[face], surface.firsts[face + 1]);
    const std::vector<float> pressures = findPressures(surface, ofFaces, forces),
                             atCorners = slopes.findAtCorners(pressures, 1, {});
    const Agreement agreement(surface, ofFaces);
    // Each thread changes the forces at the corners of its own faces, so they need no lock.
    parallelFor(surface.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face) {
            if (!isDefined(pressures[face]))
                continue;
            const size_t first = surface.firsts[face], last = surface.firsts[face + 1];
            double mean = 0;
            for (size_t k = first; k < last; ++k)
                mean += atCorners[k] * areas[k].length() / ofFaces[face].length();
            const double share = agreement.find(face, pressures[face], atCorners);
            // Three corners with areas of 1 and pressures 5, 3 and 1 have the mean 3 and get +2, 0
            // and -2 at full share. These cancel out as long as the areas of a face are parallel.
            for (size_t k = first; k < last; ++k)
                forces[k] += areas[k] * (share * (atCorners[k] - mean));
        }
    });
}

} // namespace yol
