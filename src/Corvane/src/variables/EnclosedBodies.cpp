#include "Corvane/src/variables/EnclosedBodies.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <array>
#include <map>
#include <numbers>
#include <numeric>
#include <set>

namespace yol {

namespace {

// Numbers for the vertices of several surfaces: the same for those in one place.
std::vector<int> numberPlaces(const std::vector<const Geometry*>& surfaces) {
    constexpr double rounding = 1e-6; // of the whole
    Extents whole;
    for (const Geometry* surface : surfaces)
        whole.add(surface->getExtents());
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
    for (const Place& place : places)
        numbers.push_back(int(std::ranges::lower_bound(distinct, place) - distinct.begin()));
    return numbers;
}

struct Side {
    int low, high; // numbers of places
    TripletD from, to;
    auto operator<=>(const Side& o) const { return std::pair(low, high) <=> std::pair(o.low, o.high); }
    bool operator==(const Side& o) const { return low == o.low && high == o.high; }

    double length() const { return (to - from).length(); }
    bool isNear(const TripletD& point, double distance) const {
        const TripletD along = to - from;
        const double share = std::clamp((point - from).dot(along) / along.dot(along), 0.0, 1.0);
        return (from + along * share - point).length() < distance;
    }
};

// Those of a single face.
std::vector<Side> findFreeSides(std::vector<Side> sides) {
    std::ranges::sort(sides);
    std::vector<Side> free;
    for (size_t i = 0; i < sides.size();) {
        size_t end = i + 1;
        while (end < sides.size() && sides[end] == sides[i])
            ++end;
        if (end - i == 1 && sides[i].length() > 0)
            free.push_back(sides[i]);
        i = end;
    }
    return free;
}

// Which places hang together.
class Bodies {
  public:
    explicit Bodies(size_t places) : next_(places) { std::iota(next_.begin(), next_.end(), 0); }
    void unite(int one, int other) { next_[size_t(find(one))] = find(other); }
    int find(int place) { // the same for all of a body
        while (next_[size_t(place)] != place)
            place = next_[size_t(place)] = next_[size_t(next_[size_t(place)])];
        return place;
    }

  private:
    std::vector<int> next_;
};

constexpr double gap = 0.05; // of a side's length, between meshes that don't fit

// Where another surface goes on, its sides may have other ends: both are of one body.
std::vector<Side> findRims(const std::vector<Side>& free, Bodies& bodies) {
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
            bodies.unite(free[i].low, free[beyond[i]].low);
    return rims;
}

// By body.
std::map<int, int> countOpenings(const std::vector<Side>& rims, Bodies& bodies) {
    std::map<int, int> openings;
    std::vector<char> isReached(rims.size());
    for (size_t start = 0; start < rims.size(); ++start) {
        if (isReached[start])
            continue;
        ++openings[bodies.find(rims[start].low)];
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
void forDistinctFaces(const std::vector<const Geometry*>& surfaces, const std::vector<int>& places, Visit visit) {
    std::set<std::vector<int>> known;
    size_t first = 0;
    for (const Geometry* surface : surfaces) {
        for (const ShapeSet* set : surface->getFaceSets())
            for (size_t i = 0; i < set->size(); ++i) {
                std::vector<int> corners;
                for (const int vertex : set->getVertices(i))
                    corners.push_back(places[first + size_t(vertex)]);
                std::vector<int> sorted = corners;
                std::ranges::sort(sorted);
                const FacePolygon face((*set)[i], surface->getVertices());
                if (face.isDefined() && known.insert(std::move(sorted)).second)
                    visit(face, corners);
            }
        first += surface->getVertices().size();
    }
}

} // namespace

EnclosedBodies::EnclosedBodies(const std::vector<const Geometry*>& surfaces) {
    constexpr size_t mostFree = 20000; // these are compared with each other
    const std::vector<int> places = numberPlaces(surfaces);
    Bodies bodies(places.size());
    std::vector<int> corner; // one of each face
    std::vector<Side> sides;
    forDistinctFaces(surfaces, places, [&](const FacePolygon& face, const std::vector<int>& corners) {
        faces_.push_back({face.mean(), face.areaVector()});
        corner.push_back(corners[0]);
        for (size_t k = 0; k < corners.size(); ++k) {
            const size_t end = (k + 1) % corners.size();
            const int low = std::min(corners[k], corners[end]), high = std::max(corners[k], corners[end]);
            sides.push_back({low, high, face[k], face[end]});
            bodies.unite(low, high);
        }
    });
    const std::vector<Side> free = findFreeSides(std::move(sides));
    const std::map<int, int> openings =
        free.size() > mostFree ? std::map<int, int>() : countOpenings(findRims(free, bodies), bodies);
    size_t count = 0;
    for (size_t i = 0; i < corner.size() && free.size() <= mostFree; ++i)
        if (const auto found = openings.find(bodies.find(corner[i])); found == openings.end() || found->second < 2)
            faces_[count++] = faces_[i];
    faces_.resize(count);
}

// How much of the view to both sides the other faces take. What stands around the body takes as much of both.
double EnclosedBodies::findShareBefore(const Geometry& surface) const {
    constexpr size_t samples = 32;
    constexpr double half = 2 * std::numbers::pi;
    const TripletYOLVector& vertices = surface.getVertices();
    const size_t step = static_cast<size_t>(surface.getNumFaces()) / samples + 1;
    size_t number = 0;
    double sum = 0, whole = 0;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const FacePolygon face((*set)[i], vertices);
            const std::optional<TripletD> normal = face.normal();
            if (number++ % step != 0 || !normal)
                continue;
            double angle = 0;
            for (const Face& other : faces_) {
                const TripletD way = other.middle - face.mean();
                const double distance = way.length(), height = way.dot(*normal);
                if (distance > 0)
                    angle +=
                        std::copysign(std::abs(way.dot(other.areaVector)) / (distance * distance * distance), height);
            }
            const double area = face.areaVector().length();
            sum += area * std::clamp(angle / half, -1.0, 1.0);
            whole += area;
        }
    return whole > 0 ? sum / whole : 0;
}

} // namespace yol
