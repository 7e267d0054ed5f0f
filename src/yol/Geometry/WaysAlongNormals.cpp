#include "WaysAlongNormals.h"

#include "FacePolygon.h"
#include "FacesAtEdge.h"
#include "Geometry.h"
#include "PlacesOnFaces.h"
#include "PointNumbers.h"
#include "SurfaceBends.h"
#include "SurfaceRims.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <map>
#include <numeric>

namespace yol {
namespace {

// Of a face, in a place where the surface is bent.
struct Corner {
    uint32_t place;
    int vertex;
    ShapeSet* set;
    size_t face, number;        // where the vertex stands in the set
    TripletD area;              // its share of the face
    TripletD normal;            // of length 1; none for a face without an area
    TripletD toBefore, toAfter; // along the sides that meet here, of length 1
    uint32_t before, after;     // the places there
    size_t side = 0;            // equal for those that move together
};

TripletD toUnit(TripletD vector) {
    vector.normalize();
    return vector;
}

bool hasArea(const Corner& corner) {
    return corner.normal.length() > 0;
}

bool haveAngle(std::span<const Corner> corners, double cosine) {
    return std::ranges::any_of(corners, [&](const Corner& one) {
        return std::ranges::any_of(corners, [&](const Corner& other) { return one.normal.dot(other.normal) < cosine; });
    });
}

// Between a face and the one beyond its side `toAfter`. The normals point into the body that has the edge.
bool isSharpEdge(const Corner& corner, const Corner& next) {
    return corner.normal.dot(next.normal) < FacesAtEdge::sharp &&
           corner.normal.cross(next.normal).dot(corner.toAfter) < 0;
}

// Where the surface goes on beyond the side `toAfter`; null where it ends.
const Corner* findNext(const Corner& corner, std::span<const Corner> corners) {
    constexpr double sameWay = 0.99; // the cosine of an angle
    const auto find = [&](auto hasSameSide) {
        FaceBeyond<Corner> beyond(corner.normal, corner.toAfter);
        for (const Corner& other : corners)
            if (hasArea(other) && hasSameSide(other))
                beyond.offer(other, other.normal);
        return beyond;
    };
    const FaceBeyond<Corner> next = find([&](const Corner& other) { return other.before == corner.after; });
    if (next.hasAny())
        return next.get();
    // The faces beyond have another size.
    return find([&](const Corner& other) { return other.toBefore.dot(corner.toAfter) > sameWay; }).get();
}

// Tells the sides of the faces in one place apart.
void findSides(std::span<Corner> corners, PartedSides parted) {
    const bool areEdgesParted = parted == PartedSides::OfEdges;
    constexpr double opposite = -0.9; // cosine
    if (!haveAngle(corners, areEdgesParted ? FacesAtEdge::sharp : opposite))
        return;
    for (size_t i = 0; i < corners.size(); ++i)
        corners[i].side = i;
    const auto join = [&](size_t one, size_t other) {
        for (Corner& corner : corners)
            if (corner.side == one)
                corner.side = other;
    };
    for (const Corner& corner : corners)
        if (const Corner* next = hasArea(corner) ? findNext(corner, corners) : nullptr;
            next && !(areEdgesParted && isSharpEdge(corner, *next)))
            join(corner.side, next->side);
    for (Corner& corner : corners)
        if (!hasArea(corner)) { // it goes with a neighbour
            const auto isBeside = [&](const Corner& other) { return hasArea(other) && other.vertex == corner.vertex; };
            const auto beside = std::ranges::find_if(corners, isBeside);
            corner.side = (beside == corners.end() ? std::ranges::find_if(corners, hasArea) : beside)->side;
        }
}

std::vector<uint32_t> numberPlaces(const Geometry& surface) {
    PointNumbers points(1e-6f * surface.getExtents().diagonal());
    std::vector<uint32_t> numbers;
    for (const Triplet& vertex : surface.getVertices())
        numbers.push_back(points.number(vertex));
    return numbers;
}

// The numbers of the vertices' places, and where faces look different ways.
class Places {
  public:
    Places(const Geometry& surface, std::vector<uint32_t> numbers)
        : numbers_(std::move(numbers)), areBent_(numbers_.size()) {
        std::vector<const Triplet*> first(numbers_.size());
        const Triplet* normal = surface.getFaceNormals().data();
        for (const std::span<const int> face : listFaces(surface)) {
            for (const int vertex : normal->isUndefined() ? std::span<const int>() : face) {
                const uint32_t place = (*this)[vertex];
                first[place] = first[place] ? first[place] : normal;
                areBent_[place] |= first[place]->dot(*normal) < FacesAtEdge::smooth;
            }
            ++normal;
        }
    }
    uint32_t operator[](int vertex) const { return numbers_[size_t(vertex)]; }
    bool isBent(int vertex) const { return areBent_[(*this)[vertex]] != 0; }

  private:
    std::vector<uint32_t> numbers_; // by vertex
    std::vector<char> areBent_;
};

// Those at bent places, place after place.
std::vector<Corner> findCorners(Geometry& surface, const Places& places) {
    std::vector<Corner> corners;
    for (const std::string& name : surface.getFaceSetNames()) {
        ShapeSet& set = *surface.getFaceSet(name);
        for (size_t f = 0; f < set.size(); ++f) {
            const std::span<const int> nodes = set.getVertices(f);
            if (std::ranges::none_of(nodes, [&](int vertex) { return places.isBent(vertex); }))
                continue;
            const FacePolygon polygon(std::as_const(set)[f], surface.getVertices());
            const TripletD normal = polygon.normal().value_or(TripletD());
            const auto findOther = [&](size_t k, size_t step) { // corners of a face may lie in one place
                size_t other = (k + step) % nodes.size();
                while (other != k && places[nodes[other]] == places[nodes[k]])
                    other = (other + step) % nodes.size();
                return other;
            };
            for (size_t k = 0; k < nodes.size() && polygon.isDefined(); ++k)
                if (places.isBent(nodes[k])) {
                    const size_t before = findOther(k, nodes.size() - 1), after = findOther(k, 1);
                    corners.push_back({places[nodes[k]], nodes[k], &set, f, k, polygon.weight(k), normal,
                                       toUnit(polygon[before] - polygon[k]), toUnit(polygon[after] - polygon[k]),
                                       places[nodes[before]], places[nodes[after]]});
                }
        }
    }
    std::ranges::stable_sort(corners, {}, &Corner::place);
    return corners;
}

// Where the sides of one place go. A vertex that several have in common stays with the first of them.
void partSides(std::span<Corner> corners, Geometry& surface, WaysAlongNormals& ways) {
    std::map<size_t, TripletD> areas; // by side
    for (const Corner& corner : corners)
        areas[corner.side] += corner.area;
    if (areas.size() < 2)
        return;
    std::map<int, std::map<size_t, int>> vertices; // for each side, by the one of the surface
    for (const Corner& corner : corners) {
        std::map<size_t, int>& ofSides = vertices[corner.vertex];
        const auto [own, isNew] = ofSides.try_emplace(corner.side, corner.vertex);
        if (isNew && ofSides.size() > 1) {
            own->second = surface.getNumVertices();
            surface.getVertices().push_back(Triplet(surface.getVertices()[size_t(corner.vertex)]));
            ways.directions.push_back({});
            ways.copied.push_back(corner.vertex);
        }
        (*corner.set)[corner.face].setVertex(int(corner.number), own->second);
        ways.directions[size_t(own->second)] = Triplet(toUnit(areas[corner.side]));
    }
}

void part(Geometry& surface, const Places& places, PartedSides parted, WaysAlongNormals& ways) {
    std::vector<Corner> corners = findCorners(surface, places);
    std::vector<std::span<Corner>> inOnePlace;
    for (size_t begin = 0, end = 0; begin < corners.size(); begin = end) {
        while (end < corners.size() && corners[end].place == corners[begin].place)
            ++end;
        inOnePlace.push_back(std::span(corners).subspan(begin, end - begin));
    }
    parallelFor(inOnePlace.size(), 1 << 8, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            findSides(inOnePlace[i], parted);
    });
    for (const std::span<Corner> some : inOnePlace)
        partSides(some, surface, ways);
    if (!ways.copied.empty())
        surface.clearCache();
}

// Of all faces in each place.
TripletYOLVector findDirections(const Geometry& surface, const std::vector<uint32_t>& places) {
    std::vector<TripletD> areas(places.size());
    for (size_t i = 0; i < places.size(); ++i)
        areas[places[i]] += TripletD(surface.getVertexAreaVectors()[i]);
    TripletYOLVector directions(places.size());
    for (size_t i = 0; i < places.size(); ++i)
        directions[i] = Triplet(toUnit(areas[places[i]]));
    return directions;
}

// At a rim there are faces on one side alone, whose normals lag behind the bend of the surface.
void followBends(const Geometry& surface, const std::vector<uint32_t>& places, TripletYOLVector& directions) {
    constexpr float smooth = 0.99f, sameSide = 0.9f;
    if (isFlat(surface))
        return;
    const auto isSmoothAt = [&](int vertex) {
        return surface.getVertexAreaVectors()[size_t(vertex)].length() >=
               smooth * surface.getVertexAreas()[size_t(vertex)];
    };
    std::vector<int> rim;
    for (const Side& side : findFreeSides(surface))
        rim.insert(rim.end(), {side.first, side.second});
    std::ranges::sort(rim, {}, [&](int vertex) { return std::pair(places[size_t(vertex)], vertex); });
    rim.erase(std::ranges::unique(rim).begin(), rim.end());
    const std::vector<Bend> bends = rim.empty() ? std::vector<Bend>() : findBends(surface);
    for (size_t begin = 0, end = 0; begin < rim.size(); begin = end) {
        while (end < rim.size() && places[size_t(rim[end])] == places[size_t(rim[begin])])
            ++end;
        const auto inOnePlace = std::span(rim).subspan(begin, end - begin);
        for (const int vertex : inOnePlace) {
            Triplet& direction = directions[size_t(vertex)];
            Triplet sum;
            for (const int other : inOnePlace)
                if (const Triplet& normal = bends[size_t(other)].normal;
                    normal.dot(direction) > sameSide && isSmoothAt(other))
                    sum += normal;
            if (sum.length() > 0) {
                sum.normalize();
                direction = sum;
            }
        }
    }
}

} // namespace

WaysAlongNormals partAlongNormals(Geometry& surface) {
    std::vector<uint32_t> places = numberPlaces(surface);
    WaysAlongNormals ways{findDirections(surface, places), {}};
    part(surface, Places(surface, places), PartedSides::OfSheets, ways);
    for (const int vertex : ways.copied)
        places.push_back(places[size_t(vertex)]);
    followBends(surface, places, ways.directions);
    return ways;
}

IntYOLVector partCommonVertices(Geometry& surface, PartedSides parted) {
    std::vector<uint32_t> numbers(surface.getVertices().size()); // each vertex for itself
    std::iota(numbers.begin(), numbers.end(), 0);
    WaysAlongNormals ways{TripletYOLVector(numbers.size()), {}};
    part(surface, Places(surface, std::move(numbers)), parted, ways);
    return ways.copied;
}

} // namespace yol
