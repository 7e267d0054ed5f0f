#pragma once

#include "yol/Geometry/Geometry.h"

#include <functional>

namespace yol {

// Operations on surfaces, lines and domains that give new geometries. Each result knows how its points come from the
// domain, so any variable can be shown on it. Name and domain are those of the source.
namespace SurfaceOps {

enum class Side { AtLeast, AtMost, Equal };

// The faces and lines where a value, given at the vertices, is on the wanted side of a limit. Equal gives lines on
// faces. Points with an undefined value are left out.
std::unique_ptr<Geometry> clip(const Geometry& surface, const FloatYOLVector& values, float limit, Side side);
struct Range { // both limits belong to it
    float low = -FLT_MAX, high = FLT_MAX;
};
std::unique_ptr<Geometry> clip(const Geometry& surface, const FloatYOLVector& values, const Range& range);

// The faces inside, or outside, of a convex polygon that lies in the plane of a flat surface.
std::unique_ptr<Geometry> clipByPolygon(const Geometry& surface, const std::vector<Triplet>& polygon, bool keepInside);

// What other surfaces leave of a surface where their faces or lines lie at the same place. Null when that is all of it.
// Where vertices are marked, only the faces and lines that have such a one may go.
std::unique_ptr<Geometry> leaveOutCovered(const Geometry& surface, const std::vector<const Geometry*>& others,
                                          const std::vector<uint8_t>& marked = {});

// Band 0 lies below the first of n ascending levels, band n above the last. A value on a level belongs to the band
// above it, but on the last of several to the one below, as the legend has it.
int findBand(const std::vector<float>& levels, float value);
// The faces cut along the levels.
std::unique_ptr<Geometry> bands(const Geometry& surface, const FloatYOLVector& values, const std::vector<float>& levels,
                                std::vector<int>& bandOfFace);

// Lines of equal value on the faces. Where these lie on a level as a whole, they run between the bands.
std::unique_ptr<Geometry> levelLines(const Geometry& surface, const FloatYOLVector& values,
                                     const std::vector<float>& levels, std::vector<int>& levelOfSegment);

// The lines in which the faces meet a cutting surface. Two regions of one mesh meet in the sides of faces that both
// have; where they have the faces themselves, too, only the border of these counts.
std::unique_ptr<Geometry> intersectSurfaces(const Geometry& faces, const Geometry& cuttingSurface);

// The lines in which a surface touches one of another domain: the sides at which either ends on the other.
std::unique_ptr<Geometry> findTouchingSides(const Geometry& faces, const Geometry& other);

// The sides at which faces meet at a sharper angle than the cosine tells, and free ones; with `all`, every side. A
// surface that may close to a ring meets itself where two free ones lie in one place. `besideRims` gets a normal for
// each line: that of the only face there, undefined for other lines, and none with `all`.
std::unique_ptr<Geometry> featureEdges(const Geometry& surface, double cosine, bool all, bool mayClose = false,
                                       TripletYOLVector* besideRims = nullptr);

// The lines of all parts, each place once: neighbours have the edges of their joint twice, or four times. Straight ones
// lead from corner to corner, however many cells lie along them.
std::unique_ptr<Geometry> joinLines(const std::vector<Geometry*>& parts);

// The points where a straight line passes from one element to the next, in order, joined by lines.
std::unique_ptr<Geometry> intersectLine(const Geometry& domain, const Triplet& from, const Triplet& to);

// The chosen faces and lines, with their vertices only. Both are counted from 0, faces through all sets; null functions
// choose none.
using FaceChoice = std::function<bool(size_t face, std::span<const int> corners)>;
std::unique_ptr<Geometry> select(const Geometry& surface, const FaceChoice& isFaceChosen,
                                 const std::function<bool(size_t line)>& isLineChosen);

// The chosen elements of a domain, with their vertices only. Many threads ask which these are.
std::unique_ptr<Geometry> selectElements(const Geometry& domain,
                                         const std::function<bool(int set, int element)>& isChosen);

} // namespace SurfaceOps

} // namespace yol
