/*
 * Finds the closed loops in which a surface cuts an element, from which of its nodes lie inside.
 * Faces give steps from one cut edge to another. As neighbours go along a shared edge in opposite
 * ways, a step in one ends where a step in the other starts, and so they join to loops. For the
 * fixed shapes this is done once for each pattern of nodes and kept in a table. Polyhedra go
 * through it each time, with the places of the crossings, which also serve to split loops that are
 * dented, or large and bent.
 */
#include "CutLoops.h"

#include "ShapeTables.h"
#include "yol/DataHandling/forSides.h"
#include "yol/DataHandling/triangulate.h"

#include <limits>
#include <numeric>
#include <optional>

namespace yol {
namespace {

// The way of the surface over a face.
struct Step {
    // Where the way around the face leaves the inside; `to` is where it had come in.
    Crossing from;
    Crossing to;
};

// Crossings of one face lie on a line, on which those belong together between which the face lies. The neighbour must
// find the same, though it goes around the face the other way.
template <class PlaceOf>
void pairAlongLine(std::span<Step> steps, const PlaceOf& placeOf) {
    struct End {
        TripletD place;
        Crossing crossing;
        bool isStart;
    };
    std::vector<End> ends;
    for (const Step& step : steps) {
        ends.push_back({placeOf(step.from), step.from, true});
        ends.push_back({placeOf(step.to), step.to, false});
    }
    // Sorted by place first, so that the neighbour, which may have the ends in another order,
    // takes the same two for the longest way and keeps the same order among ends that are level
    // along it.
    std::ranges::sort(ends, {}, [](const End& end) { return std::array{end.place.x(), end.place.y(), end.place.z()}; });
    TripletD along;
    for (const End& a : ends)
        for (const End& b : ends)
            if (const TripletD way = b.place - a.place; way.dot(way) > along.dot(along))
                along = way;
    std::ranges::stable_sort(ends, {}, [&](const End& end) { return end.place.dot(along); });
    // All pairs are checked before one is changed, so that on the early return the steps stay as
    // `findSteps` made them.
    for (size_t i = 0; i < ends.size(); i += 2)
        if (ends[i].isStart == ends[i + 1].isStart)
            return; // the surface is too crooked here
    // Start a, end b, end c, start d along the line become the steps a to b and d to c.
    for (size_t i = 0; i < ends.size(); i += 2) {
        const End &a = ends[i], &b = ends[i + 1];
        steps[i / 2] = a.isStart ? Step{a.crossing, b.crossing} : Step{b.crossing, a.crossing};
    }
}

using Faces = std::vector<std::span<const LocalNode>>;

// Where cells change their size, a face may leave out nodes on its edges that the face behind such an edge has. Here
// each face has them all.
class WholeFaces {
  public:
    WholeFaces(const Faces& faces, std::function<TripletD(LocalNode)> placeOf) : placeOf_(std::move(placeOf)) {
        for (const auto& face : faces)
            forSides(face, [&](LocalNode from, LocalNode to) { sides_.emplace_back(from, to); });
        std::ranges::sort(sides_);
        // The search needs a copy, as `erase_if` moves the sides about while it asks. What is left
        // stays sorted, on which the searches below rely.
        std::erase_if(sides_, [all = sides_](const Side& side) { // the face behind has it, too
            return std::ranges::binary_search(all, Side(side.second, side.first));
        });
        lists_.resize(faces.size());
        for (size_t f = 0; f < faces.size(); ++f)
            forSides(faces[f], [&](LocalNode from, LocalNode to) {
                lists_[f].push_back(from);
                if (std::ranges::binary_search(sides_, Side(from, to)))
                    addNodesBetween(from, to, lists_[f]);
            });
    }
    // Spans into `lists_`, valid only as long as this object lives.
    Faces get() const { return {lists_.begin(), lists_.end()}; }

  private:
    using Side = std::pair<LocalNode, LocalNode>;

    // The faces behind go the other way, straight on from node to node. Other sides turn off there, or lead further.
    void addNodesBetween(LocalNode from, LocalNode to, std::vector<LocalNode>& list) const {
        constexpr double straight = 0.7; // the cosine of an angle
        const TripletD end = placeOf_(from), back = end - placeOf_(to);
        std::vector<LocalNode> between;
        // Walks from `to` back to `from` over sides without a counterpart. Each step gets further
        // along `back`, so it can't go in circles, and where none fits the list stays as it is.
        // For a side 0 1 behind which lie 1 5 and 5 0, `between` becomes 5 0.
        for (LocalNode node = to; node != from; between.push_back(node)) {
            const TripletD place = placeOf_(node);
            double best = straight;
            std::optional<LocalNode> next;
            for (const Side& side : std::ranges::equal_range(sides_, node, {}, &Side::first)) {
                const TripletD there = placeOf_(side.second), way = there - place;
                const double along = way.dot(back) / (way.length() * back.length());
                if (along > best && (side.second == from || (end - there).dot(back) > 0)) {
                    best = along;
                    next = side.second;
                }
            }
            if (!next)
                return;
            node = *next;
        }
        // The last node found is `from`, which the list already has; the others are turned round
        // to the order of this face.
        list.insert(list.end(), between.rbegin() + 1, between.rend());
    }

    const std::function<TripletD(LocalNode)> placeOf_;
    std::vector<Side> sides_; // that only one face has
    std::vector<std::vector<LocalNode>> lists_;
};

// Faces with more than four corners belong to polyhedra on both sides.
template <class PlaceOf>
void findSteps(const Faces& faces, const uint8_t* isInside, const PlaceOf& placeOf, std::vector<Step>& steps) {
    steps.clear();
    for (const std::span<const LocalNode> face : faces) {
        const size_t count = face.size(), before = steps.size();
        for (size_t i = 0; i < count; ++i) {
            const LocalNode last = face[i], next = face[i + 1 < count ? i + 1 : 0];
            if (!isInside[last] || isInside[next])
                continue;
            // This ends, as `next` at least is outside. In a face 0 1 2 3 with 1 and 2 inside, i
            // is 2 and first becomes 0: the step goes from edge 2 3 to edge 0 1.
            size_t first = i; // back to where the run of inside nodes begins
            while (isInside[face[first]])
                first = first == 0 ? count - 1 : first - 1;
            steps.push_back({{next, last}, {face[first], face[first + 1 < count ? first + 1 : 0]}});
        }
        // Up to four corners the runs of inside nodes alone decide, and these are the same from
        // both sides of the face.
        if (count > 4 && steps.size() > before + 1)
            pairAlongLine(std::span(steps).subspan(before), placeOf);
    }
}

bool isClosed(const std::vector<Step>& steps) {
    return std::ranges::all_of(
        steps, [&](const Step& step) { return std::ranges::find(steps, step.to, &Step::from) != steps.end(); });
}

void joinSteps(std::vector<Step>& steps, CutLoops& loops) {
    while (!steps.empty()) {
        const Crossing start = steps.back().from;
        Crossing at = start;
        size_t size = 0;
        do {
            const auto step = std::find_if(steps.begin(), steps.end(), [&](const Step& s) { return s.from == at; });
            if (step == steps.end())
                break; // the faces of the element don't close
            loops.corners.push_back(at);
            ++size;
            at = step->to;
            steps.erase(step);
        } while (!(at == start) && size < 250);
        // An open way, one of two corners or one that isn't closed after 250 is taken back from
        // the corners. The limit also keeps the size within a byte.
        if (at == start && size >= 3)
            loops.sizes.push_back(static_cast<uint8_t>(size));
        else
            loops.corners.resize(loops.corners.size() - size);
    }
}

// Cuts corners off until nothing is left, the bluntest triangles first.
void addTriangles(std::span<const Crossing> loop, const std::vector<TripletD>& places, const TripletD& normal,
                  CutLoops& triangles) {
    std::vector<size_t> left(loop.size());
    std::iota(left.begin(), left.end(), 0);
    const auto area = [&](size_t a, size_t b, size_t c) {
        // Twice the area as seen along the normal, times the normal's length; negative for a
        // triangle that turns the other way.
        return (places[b] - places[a]).cross(places[c] - places[a]).dot(normal);
    };
    // The slightly negative limit makes corners on a side of the triangle count as held, too.
    const auto holdsOthers = [&, least = -1e-6 * normal.dot(normal)](size_t a, size_t b, size_t c) {
        return std::ranges::any_of(left, [&](size_t p) {
            return p != a && p != b && p != c && area(a, b, p) > least && area(b, c, p) > least &&
                   area(c, a, p) > least;
        });
    };
    while (left.size() >= 3) {
        size_t best = 0;
        double greatest = -std::numeric_limits<double>::infinity();
        std::array<size_t, 3> corners{};
        for (size_t i = 0; i < left.size(); ++i) {
            const size_t a = left[i], b = left[(i + 1) % left.size()], c = left[(i + 2) % left.size()];
            const TripletD ab = places[b] - places[a], bc = places[c] - places[b], ca = places[a] - places[c];
            const double size = (ab.dot(ab) + bc.dot(bc) + ca.dot(ca)) * normal.length();
            // An equilateral triangle gets the most, about 0.29, a right one with equal legs 0.25,
            // whatever their size. Taking off 10 thus puts those that hold other corners behind
            // all that don't, but still leaves one to be taken in each round, so that n corners
            // give n - 2 triangles.
            const double bluntness = (size > 0 ? area(a, b, c) / size : 0) - (holdsOthers(a, b, c) ? 10 : 0);
            if (bluntness > greatest) {
                greatest = bluntness;
                best = (i + 1) % left.size();
                corners = {a, b, c};
            }
        }
        for (const size_t corner : corners)
            triangles.corners.push_back(loop[corner]);
        triangles.sizes.push_back(3);
        left.erase(left.begin() + std::ptrdiff_t(best));
    }
}

// Gives false for a loop that may stay in one piece.
bool splitBent(std::span<const Crossing> loop, const std::vector<TripletD>& places, CutLoops& result) {
    constexpr size_t mostOfFace = 6; // corners; those of larger loops are shared out as if these were flat
    thread_local std::vector<Triplet> corners;
    thread_local std::vector<std::array<uint32_t, 3>> triangles;
    // Has to come before `places` is read, which for a triangle still holds those of an earlier
    // loop.
    if (loop.size() <= mostOfFace)
        return false;
    corners.clear();
    for (const TripletD& place : places)
        corners.emplace_back(place);
    if (isFlat(corners))
        return false;
    triangulate(corners, triangles);
    for (const auto& triangle : triangles) {
        for (const uint32_t corner : triangle)
            result.corners.push_back(loop[corner]);
        result.sizes.push_back(3);
    }
    return true;
}

template <class PlaceOf>
void splitWhereNeeded(const PlaceOf& placeOf, CutLoops& loops) {
    constexpr double slightly = 1e-5;
    thread_local std::vector<TripletD> places;
    thread_local CutLoops result;
    result.clear();
    std::span<const Crossing> rest(loops.corners);
    for (const uint8_t size : loops.sizes) {
        const std::span<const Crossing> loop = rest.first(size);
        rest = rest.subspan(size);
        TripletD normal;
        bool isConvex = true;
        if (size > 3) {
            places.clear();
            std::ranges::transform(loop, std::back_inserter(places), placeOf);
            // Adds up to twice the area, as the parts that a dent counts too much are taken off
            // again.
            for (size_t i = 2; i < size; ++i)
                normal += (places[i - 1] - places[0]).cross(places[i] - places[0]);
            // The limit grows with the loop, so that straight corners pass at any size: for a unit
            // square the normal has length 2 and the limit is -4e-5.
            const double least = -slightly * normal.dot(normal);
            for (size_t i = 0; i < size; ++i) {
                const TripletD &last = places[i], &corner = places[(i + 1) % size], &next = places[(i + 2) % size];
                isConvex &= (corner - last).cross(next - corner).dot(normal) >= least;
            }
        }
        if (!isConvex) {
            addTriangles(loop, places, normal, result);
            continue;
        }
        if (splitBent(loop, places, result))
            continue;
        result.corners.insert(result.corners.end(), loop.begin(), loop.end());
        result.sizes.push_back(size);
    }
    std::swap(loops, result);
}

std::vector<CutLoops> makeTable(const ElementTable& shape) {
    Faces faces;
    for (int f = 0; f < shape.faces; ++f)
        faces.push_back(shape.face(f));
    std::vector<CutLoops> table(size_t{1} << shape.nodes);
    for (size_t number = 0; number < table.size(); ++number) {
        uint8_t isInside[8] = {};
        for (int node = 0; node < shape.nodes; ++node)
            isInside[node] = number >> node & 1;
        std::vector<Step> steps;
        // No face of these shapes has more than four corners, so the place is never asked for.
        findSteps(
            faces, isInside, [](const Crossing&) { return TripletD(); }, steps);
        joinSteps(steps, table[number]);
    }
    return table;
}

} // namespace

void findCutLoops(const Shape& element, const TripletYOLVector& vertices, const uint8_t* isInside,
                  const PlaceOfEdge& placeOf, CutLoops& loops) {
    thread_local Faces faces;
    thread_local std::vector<Step> steps;
    faces.clear();
    for (int f = 0, count = element.getNumFaces(); f < count; ++f)
        faces.push_back(element.getFace(f));
    const auto placeOfCrossing = [&, nodes = element.getVertices()](const Crossing& crossing) {
        return placeOf({nodes[crossing.outside], nodes[crossing.inside]});
    };
    const auto placeOfNode = [&](LocalNode node) { return TripletD(vertices[size_t(element.getVertex(node))]); };
    loops.clear();
    findSteps(faces, isInside, placeOfCrossing, steps);
    // Nodes are filled in only where a step ends at an edge from which no other starts. The
    // temporary lives until `findSteps` is through, and the steps hold nodes, not spans into it.
    if (!isClosed(steps))
        findSteps(WholeFaces(faces, placeOfNode).get(), isInside, placeOfCrossing, steps);
    joinSteps(steps, loops);
    splitWhereNeeded(placeOfCrossing, loops);
}

const std::vector<CutLoops>& getCutTable(ShapeType type) {
    // Built once, on the first call, during which the language makes other threads wait. The order
    // of `elementTables` must be that of ShapeType from Tetrahedron on; types beyond these four
    // have no entry.
    static const std::vector<CutLoops> tables[] = {makeTable(elementTables[0]), makeTable(elementTables[1]),
                                                   makeTable(elementTables[2]), makeTable(elementTables[3])};
    return tables[static_cast<size_t>(type) - static_cast<size_t>(ShapeType::Tetrahedron)];
}

} // namespace yol
