/*
 * Finds which of the given surfaces enclose a body, and tells on which side of another surface
 * such bodies lie. The constructor joins faces into shells through the sides they share, and keeps
 * the shells that are closed or have a single opening that is not too wide, which it closes with a
 * floor. Faces and floors are stored together as middles and area vectors, and findShareBefore
 * sums the solid angles that they take as seen from a sample of the surface's faces.
 */
#include "Corvane/src/variables/EnclosedBodies.h"

#include "yol/DataHandling/JoinedNumbers.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <array>
#include <map>
#include <numbers>
#include <ranges>
#include <set>
#include <span>

namespace yol {

namespace {

// Numbers for the vertices of several surfaces: the same for those in one place.
std::vector<int> numberPlaces(const std::vector<const Geometry*>& surfaces) {
    constexpr double rounding = 1e-6; // of the whole
    Extents whole;
    for (const Geometry* surface : surfaces)
        whole.add(surface->getExtents());
    // The lower bound keeps the division defined when all vertices are in one place. For a
    // diagonal of 100 the grain is 0.0001, so offsets of 2.00001 and 2.00003 both round to 20000
    // and get the same number.
    const double grain = std::max(double(whole.diagonal()) * rounding, double(FLT_MIN));
    using Place = std::array<int64_t, 3>;
    std::vector<Place> places;
    for (const Geometry* surface : surfaces)
        for (const Triplet& vertex : surface->getVertices()) {
            const TripletD offset = (TripletD(vertex) - TripletD(whole.min)) / grain;
            places.push_back({std::llround(offset[0]), std::llround(offset[1]), std::llround(offset[2])});
        }
    std::vector<Place> distinct = places;
    std::ranges::sort(distinct);
    distinct.erase(std::ranges::unique(distinct).begin(), distinct.end());
    std::vector<int> numbers;
    // One number for each vertex, in the order of the surfaces and their vertices;
    // forDistinctFaces relies on that order to find them.
    for (const Place& place : places)
        numbers.push_back(int(std::ranges::lower_bound(distinct, place) - distinct.begin()));
    return numbers;
}

struct Side {
    int low, high; // numbers of places
    TripletD from, to;
    int face;
    // Compares the places only, not the face: sides of different faces are equal when they have
    // the same ends, in whichever direction, and sorting brings them together.
    auto operator<=>(const Side& o) const { return std::pair(low, high) <=> std::pair(o.low, o.high); }
    bool operator==(const Side& o) const { return low == o.low && high == o.high; }

    double length() const { return (to - from).length(); }
    bool isNear(const TripletD& point, double distance) const {
        const TripletD along = to - from;
        // Clamped so that the nearest point stays between the ends. The side must have a length,
        // or this divides by zero; findFreeSides lets no others through.
        const double share = std::clamp((point - from).dot(along) / along.dot(along), 0.0, 1.0);
        return (from + along * share - point).length() < distance;
    }
};

// At which a shell ends. A tower may stand on the sides of the ground's faces: that goes on below it.
std::vector<Side> findFreeSides(std::vector<Side> sides, JoinedNumbers& shells) {
    std::ranges::sort(sides);
    const auto forEachPlace = [&](auto visit) {
        for (auto first = sides.begin(); first != sides.end();) {
            const auto end = std::find_if(first, sides.end(), [&](const Side& side) { return side != *first; });
            visit(std::span(first, end));
            first = end;
        }
    };
    // Only a side that exactly two faces share joins them. Where three or more meet, it isn't
    // clear which belong together. All joining must be done before the second pass, which asks for
    // the final shells.
    forEachPlace([&](std::span<const Side> here) {
        if (here.size() == 2)
            shells.join(size_t(here[0].face), size_t(here[1].face));
    });
    std::vector<Side> free;
    forEachPlace([&](std::span<const Side> here) {
        for (const Side& side : here) {
            const auto isOfShell = [&](const Side& other) {
                return shells.findFirst(size_t(other.face)) == shells.findFirst(size_t(side.face));
            };
            // A side is free for a shell that has an odd number of faces there, and is listed
            // once, for the first of them. Where a tower's wall meets two faces of the ground, the
            // ground has 2 and goes on, while the tower has 1 and ends, provided that nothing else
            // joins the two.
            if (side.length() > 0 && std::ranges::count_if(here, isOfShell) % 2 == 1 &&
                &*std::ranges::find_if(here, isOfShell) == &side)
                free.push_back(side);
        }
    });
    return free;
}

constexpr double gap = 0.05; // of a side's length, between meshes that don't fit

// Where another surface goes on, its sides may have other ends: both are of one shell.
std::vector<Side> findRims(const std::vector<Side>& free, JoinedNumbers& shells) {
    // For each free side the index of another one that its middle lies on, or free.size() for
    // none. A side of length 2 accepts a distance below 0.1. The search runs in parallel as it
    // only reads; joining changes the shells and so waits for the loop after it.
    std::vector<size_t> beyond(free.size());
    parallelFor(free.size(), 64, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const TripletD middle = (free[i].from + free[i].to) * 0.5;
            const auto other = std::ranges::find_if(free, [&](const Side& side) {
                return &side != &free[i] && side.isNear(middle, gap * free[i].length());
            });
            beyond[i] = size_t(other - free.begin());
        }
    });
    std::vector<Side> rims;
    for (size_t i = 0; i < free.size(); ++i)
        if (beyond[i] == free.size())
            rims.push_back(free[i]);
        else
            shells.join(size_t(free[i].face), size_t(free[beyond[i]].face));
    return rims;
}

// Counts the connected chains of rim sides: from each side not reached yet it spreads to those
// that have an end near a side already reached. Zero means a closed shell.
int countOpenings(const std::vector<Side>& rims) {
    int openings = 0;
    std::vector<char> isReached(rims.size());
    for (size_t start = 0; start < rims.size(); ++start) {
        if (isReached[start])
            continue;
        ++openings;
        isReached[start] = true;
        for (std::vector<size_t> next{start}; !next.empty();) {
            const Side side = rims[next.back()];
            next.pop_back();
            for (size_t i = 0; i < rims.size(); ++i)
                if (const double near = gap * rims[i].length();
                    !isReached[i] && (side.isNear(rims[i].from, near) || side.isNear(rims[i].to, near))) {
                    isReached[i] = true;
                    next.push_back(i);
                }
        }
    }
    return openings;
}

// Calls visit(face, numbers of its corners). A family has the faces of its surfaces again: they count once.
template <class Visit>
void forDistinctFaces(const std::vector<const Geometry*>& surfaces, Visit visit) {
    const std::vector<int> places = numberPlaces(surfaces);
    std::set<std::vector<int>> known;
    size_t first = 0;
    for (const Geometry* surface : surfaces) {
        for (const ShapeSet* set : surface->getFaceSets())
            for (size_t i = 0; i < set->size(); ++i) {
                std::vector<int> corners;
                for (const int vertex : set->getVertices(i))
                    corners.push_back(places[first + size_t(vertex)]);
                // Sorted only for the comparison, so that the same face is recognised from another
                // starting corner or in the opposite direction. The visitor gets the corners in
                // their own order, since neighbours in it make the sides.
                std::vector<int> sorted = corners;
                std::ranges::sort(sorted);
                const FacePolygon face((*set)[i], surface->getVertices());
                if (face.isDefined() && known.insert(std::move(sorted)).second)
                    visit(face, corners);
            }
        // The places of all surfaces are in one list; this moves on to where the next surface's
        // begin.
        first += surface->getVertices().size();
    }
}

using Face = EnclosedBodies::Face;

double getArea(const std::vector<Face>& faces) {
    double area = 0;
    for (const Face& face : faces)
        area += face.areaVector.length();
    return area;
}

// What closes an opening: a fan, in rings that are small enough to be seen from near by.
std::vector<Face> makeFloor(const std::vector<Side>& rim) {
    constexpr int rings = 8;
    TripletD sum;
    double whole = 0;
    for (const Side& side : rim) {
        sum += (side.from + side.to) * (0.5 * side.length());
        whole += side.length();
    }
    std::vector<Face> floor;
    for (const Side& side : rim) {
        // The centre is the mean of the sides' middles weighted by length, so that a finely
        // divided part of the rim doesn't pull it over. No sides means no floor, and no division
        // by zero.
        const TripletD centre = sum / whole, way = (side.from + side.to) * 0.5 - centre;
        const TripletD area = (side.from - centre).cross(side.to - centre) * 0.5;
        for (int ring = 0; ring < rings; ++ring) {
            const double inner = double(ring) / rings, outer = double(ring + 1) / rings;
            // A ring's part of the triangle grows with the squares: 1/64 for the innermost and
            // 15/64 for the outermost, which add up to 1 over all eight.
            floor.push_back({centre + way * ((inner + outer) / 2), area * (outer * outer - inner * inner)});
        }
    }
    return floor;
}

} // namespace

EnclosedBodies::EnclosedBodies(const std::vector<const Geometry*>& surfaces) {
    constexpr size_t mostFree = 20000; // these are compared with each other
    constexpr double widest = 0.8;     // opening, by the area around: a sail or a canopy has nothing inside
    std::vector<Face> faces;
    std::vector<Side> sides;
    forDistinctFaces(surfaces, [&](const FacePolygon& face, const std::vector<int>& corners) {
        for (size_t k = 0; k < corners.size(); ++k) {
            const size_t end = (k + 1) % corners.size();
            const auto [low, high] = std::minmax({corners[k], corners[end]});
            // The face is added after its sides, so the present size of the list is its index.
            sides.push_back({low, high, face[k], face[end], int(faces.size())});
        }
        faces.push_back({face.mean(), face.areaVector()});
    });
    JoinedNumbers shells(faces.size());
    const std::vector<Side> free = findFreeSides(std::move(sides), shells);
    // Leaves no faces at all, and findShareBefore then returns 0.
    if (free.size() > mostFree)
        return;
    std::map<uint32_t, std::pair<std::vector<Face>, std::vector<Side>>> all; // of each shell, with its rims
    // findRims may join more shells, and it is done before the first pass of this loop. Asked
    // earlier, the shells' numbers could be out of date.
    for (const Side& side : findRims(free, shells))
        all[shells.findFirst(size_t(side.face))].second.push_back(side);
    for (size_t i = 0; i < faces.size(); ++i)
        all[shells.findFirst(i)].first.push_back(faces[i]);
    for (const auto& [own, rims] : std::views::values(all)) {
        if (countOpenings(rims) > 1)
            continue;
        const std::vector<Face> floor = makeFloor(rims);
        // A hemisphere has a floor of half its own area and is kept; a flat disc has one as large
        // as itself and is left out. A closed shell has no floor and passes.
        if (getArea(floor) > widest * getArea(own))
            continue;
        faces_.insert(faces_.end(), own.begin(), own.end());
        faces_.insert(faces_.end(), floor.begin(), floor.end());
    }
}

// How much of the view to both sides the other faces take. What stands around the body takes as much of both.
double EnclosedBodies::findShareBefore(const Geometry& surface) const {
    constexpr size_t samples = 32;
    constexpr double half = 2 * std::numbers::pi;
    const TripletYOLVector& vertices = surface.getVertices();
    // Looks at 32 faces at most, spread evenly over all sets: 100 faces give a step of 4 and so 25
    // samples.
    const size_t step = static_cast<size_t>(surface.getNumFaces()) / samples + 1;
    size_t number = 0;
    double sum = 0, whole = 0;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            if (number++ % step != 0)
                continue;
            const FacePolygon face((*set)[i], vertices);
            const std::optional<TripletD> normal = face.normal();
            if (!normal)
                continue;
            double angle = 0;
            for (const Face& other : faces_) {
                const TripletD way = other.middle - face.mean();
                const double distance = way.length(), height = way.dot(*normal);
                // The face itself may be among the others, at distance zero, and must not count.
                // The absolute value makes the direction of the other face irrelevant; only the
                // side on which it lies gives the sign, positive where the normal points.
                if (distance > 0)
                    angle +=
                        std::copysign(std::abs(way.dot(other.areaVector)) / (distance * distance * distance), height);
            }
            const double area = face.areaVector().length();
            // A half space is the most that one side can show, so the share is between -1 and 1.
            // For a face of a convex closed body with its normal outwards, the rest lies behind it
            // and the share comes near -1.
            sum += area * std::clamp(angle / half, -1.0, 1.0);
            whole += area;
        }
    return whole > 0 ? sum / whole : 0;
}

} // namespace yol
