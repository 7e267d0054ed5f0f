/*
 * Cuts a mesh with a plane, with half a plane or at a value of a variable, and builds the cut as a
 * geometry of triangles to hexagons. All three ways lead to cutLinear, which takes a function for
 * the signed distance of a node. It sorts the nodes by side, finds cut edges and faces in scratch
 * memory that the thread keeps, and passes them to a SurfaceBuilder. There add must come before
 * finish, which moves the collected arrays into the result. Vertices that fall on one node are
 * merged, and faces that shrink to a line or point are dropped.
 */
#include "GeometryIntersector.h"

#include "CutFaces.h"
#include "ElementsInCut.h"
#include "OnSurface.h"
#include "SurfaceOps.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/task_arena.h>

#include <limits>
#include <unordered_map>

namespace yol {
namespace {

// Marks a node without a position or value. As a NaN it fails every test with <, > or ==, so it is
// neither above the surface nor below it.
constexpr double noValue = std::numeric_limits<double>::quiet_NaN();
// Both lists are indexed by the number of corners less 3, as are nodes_ and numbers_ in the
// builder.
constexpr const char* faceSetNames[] = {"TRI", "QUAD", "PENTAGON", "HEXAGON"};
constexpr ShapeType faceTypes[] = {ShapeType::Triangle, ShapeType::Quadrilateral, ShapeType::Pentagon,
                                   ShapeType::Hexagon};

using Sets = std::vector<std::pair<int, const ShapeSet*>>;

// The number beside each set is its position in getElementSets(). SurfaceBuilder fills
// firstElements_ in the same order, so the set number of a face can index it.
Sets setsOf(const Geometry& domain) {
    Sets sets;
    for (const ShapeSet* set : domain.getElementSets())
        sets.emplace_back(static_cast<int>(sets.size()), set);
    return sets;
}

constexpr size_t largestScratch = 100'000'000; // bytes that are kept

// Memory of the last cut, kept because fresh pages cost more than the cut itself.
struct Scratch {
    NodeSides sides;
    CutFaces faces;
};
// All cuts of one thread share this memory, so one must be done with it before the next begins on
// that thread.
Scratch& scratch() {
    static thread_local Scratch memory;
    return memory;
}

// Works in double and also goes past the ends: a share of -0.01 lies a hundredth of the edge
// before a.
TripletD between(const Triplet& a, const Triplet& b, double share) {
    return TripletD(a) + (TripletD(b) - TripletD(a)) * share;
}

// The share of the second node at which a linear function passes through 0, from a value below to one above. Where the
// surface passes beside the edge, at the border of a mesh, the nearer end stands for it.
double linearShare(double outside, double inside) {
    // With -1 outside and 3 inside the share is -1 / -4 = 0.25. The division is reached only with
    // outside below 0 and inside not below it, so the divisor is not 0. The ends come out as
    // exactly 0 and 1, which mergeAtNodes tests for.
    return outside >= 0 ? 0 : inside < 0 ? 1 : std::clamp(outside / (outside - inside), 0.0, 1.0);
}

// Puts the cut into the surface.
class SurfaceBuilder {
  public:
    // Only references to the path and the geometries are kept, so they must outlive the builder.
    // Sets of 10, 5 and 7 elements give the first numbers 0, 10 and 15.
    SurfaceBuilder(Geometry& surface, const std::string& domainPath, const Geometry& domain)
        : surface_(surface), domain_(domain), domainPath_(domainPath) {
        size_t first = 0;
        for (const ShapeSet* set : domain.getElementSets()) {
            firstElements_.push_back(first);
            first += set->size();
        }
    }

    // Adds faces and their vertices. shareOf(edge) tells where an edge is cut, counted from the node behind.
    template <class F, class PlaceOf>
    void add(const CutFaces& cut, F shareOf, PlaceOf placeOf) {
        const std::vector<CutEdge>& edges = cut.getEdges();
        const size_t first = entries_.size();
        // The room is made before the threads start, so that each writes its own slots without a
        // lock. Edge i of this cut becomes vertex first + i.
        entries_.resize(first + edges.size());
        points_.resize(first + edges.size());
        parallelFor(edges.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const auto [outside, inside] = edges[i];
                const double share = shareOf(edges[i]);
                points_[first + i] = Triplet(placeOf(edges[i]));
                // The share is narrowed to float here, so one such as 0.999999999 becomes exactly
                // 1, and the edge then counts as cut in its second node.
                entries_[first + i] = {outside, inside, static_cast<float>(share)};
            }
        });
        // Comes last because it compares the points and reads the shares stored above.
        addFaces(cut, first);
    }

    // A plane may still be cut to size, in many threads.
    void finish(bool isPlane, bool isInBorder) {
        // Nothing was cut: the surface stays without face sets, vertices and interpolant.
        if (points_.empty())
            return;
        std::unique_ptr<ElementToFaceInterpolant> toFaces;
        if (domain_.getVariableSearchLocation() == VarLocation::Element)
            toFaces = std::make_unique<ElementToFaceInterpolant>(domainPath_);
        for (size_t k = 0; k < 4; ++k) {
            if (nodes_[k].empty())
                continue;
            ShapeSet* set = surface_.addFaceSet(faceSetNames[k], faceTypes[k], 0);
            // The number of points is read here, so this must happen before points_ is moved away
            // below.
            set->adopt(std::move(nodes_[k]), static_cast<int>(k) + 3, 0, points_.size(), domainPath_);
            // Needs the element numbers, which the next step moves into the set.
            if (toFaces)
                addElements(*toFaces, faceSetNames[k], numbers_[k]);
            set->setNums(std::move(numbers_[k]));
        }
        surface_.getVertices() = std::move(points_);
        auto interpolant = std::make_unique<EdgeInterpolant>(domainPath_);
        interpolant->setEntries(std::move(entries_));
        surface_.setInterpolant(std::move(interpolant));
        // Made only once the face sets and vertices are in the surface, which it is given.
        if (toFaces)
            surface_.addInterpolant(
                isPlane ? std::make_unique<ElementsInCut>(std::move(*toFaces), surface_, domain_, isInBorder)
                        : std::make_unique<ElementsInCut>(std::move(*toFaces), surface_, isInBorder));
        if (domain_.hasVertDomainESNum()) {
            surface_.setVertESNumFlag(true);
            surface_.getVertDomainESNumVec() = std::move(setNumbers_);
        }
        // Whatever was computed from the surface before it got its vertices and faces no longer
        // holds.
        surface_.clearCache();
    }

  private:
    // Results with values in elements show them on the faces of the cut.
    void addElements(ElementToFaceInterpolant& toFaces, const char* faceSet, const std::vector<int>& numbers) const {
        std::vector<size_t> counts;
        for (const ShapeSet* set : domain_.getElementSets())
            counts.push_back(set->size());
        toFaces.setElementCounts(counts);
        size_t set = 0;
        // The set found for one face is where the search for the next begins, so neighbours take
        // few steps. With sets of 10 and 5 elements, number 12 is element 11 from 0, hence element
        // 1 of set 1. The first set begins at 0, which stops the way back, and the way forward
        // passes over empty sets.
        for (const int number : numbers) { // from 1, neighbours near each other
            const size_t element = static_cast<size_t>(number) - 1;
            while (element < firstElements_[set])
                --set;
            while (set + 1 < firstElements_.size() && element >= firstElements_[set + 1])
                ++set;
            toFaces.pushFace(faceSet, static_cast<int>(set), static_cast<int>(element - firstElements_[set]));
        }
    }

    // Edges that end in one node are cut there together: which vertex stands for each of them. Empty when the cut
    // passes no node.
    std::vector<int> mergeAtNodes(size_t first) const {
        // Gives the node an edge is cut in, or -1 for a cut between its ends. The share counts
        // from first to second, so 1 means second.
        const auto nodeOf = [](const EdgeInterpolant::Entry& entry) {
            return entry.share == 1 ? entry.second : entry.share == 0 ? entry.first : -1;
        };
        const std::span entries(entries_.begin() + std::ptrdiff_t(first), entries_.end());
        // The usual case saves the map, and addFaces then takes each edge's own vertex.
        if (std::ranges::none_of(entries, [&](const auto& entry) { return nodeOf(entry) >= 0; }))
            return {};
        std::vector<int> vertices(entries.size());
        std::unordered_map<int, int> vertexAt;
        for (size_t i = 0; i < vertices.size(); ++i) {
            const int node = nodeOf(entries[i]), own = static_cast<int>(first + i);
            // The first edge that ends in a node lends its vertex to all later ones. If edges 4
            // and 9 both end in node 7 and first is 0, vertex 4 stands for both.
            vertices[i] = node < 0 ? own : vertexAt.try_emplace(node, own).first->second;
        }
        return vertices;
    }

    // Sorts the faces by their number of corners. A cut through a node or along an edge leaves some without size.
    void addFaces(const CutFaces& cut, size_t first) {
        // Both passes below find their row by begin / grain, so they must use the same grain and
        // get their ranges in blocks of that size.
        constexpr size_t grain = 1 << 12;
        const std::vector<CutFaces::Face>& faces = cut.getFaces();
        const std::vector<int> merged = mergeAtNodes(first);
        struct Corners {
            std::array<int, 6> vertices;
            size_t size = 0; // below 3: it has none
        };
        const auto isInOnePlace = [&](int a, int b) {
            return points_[static_cast<size_t>(a)] == points_[static_cast<size_t>(b)];
        };
        // Leaves out each corner that lies where the one before it does: A, A, B, C becomes the
        // triangle A, B, C, while A, A, B, B keeps two corners and is no face. Positions are
        // compared, not numbers, so different vertices in one place also count as one.
        const auto cornersOf = [&](const CutFaces::Face& face) {
            Corners corners;
            for (size_t i = 0; i < face.size; ++i) {
                const auto edge = static_cast<size_t>(cut.getVertex(face.firstCorner + i));
                const int vertex = merged.empty() ? static_cast<int>(first + edge) : merged[edge];
                if (corners.size == 0 || !isInOnePlace(corners.vertices[corners.size - 1], vertex))
                    corners.vertices[corners.size++] = vertex;
            }
            // The outline is closed, so the last corner may also repeat the first.
            while (corners.size > 1 && isInOnePlace(corners.vertices[corners.size - 1], corners.vertices[0]))
                --corners.size;
            return corners;
        };
        using Counts = std::array<size_t, 4>;
        // One row for each block and one in front. For 10000 faces there are 3 blocks and so 4
        // rows. Block b writes its counts into row b + 1, which leaves row 0 for the faces of
        // earlier calls.
        std::vector<Counts> firsts((faces.size() + grain - 1) / grain + 1);
        parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
            Counts counts{};
            for (size_t f = begin; f < end; ++f)
                if (const size_t size = cornersOf(faces[f]).size; size > 2)
                    ++counts[size - 3];
            firsts[begin / grain + 1] = counts;
        });
        // Turns counts into places: blocks with 5 and 3 triangles, after none before, give 0, 5
        // and 8. Row b is then where block b begins to write, and the last row is the new total.
        for (size_t k = 0; k < 4; ++k) {
            firsts[0][k] = numbers_[k].size();
            for (size_t b = 1; b < firsts.size(); ++b)
                firsts[b][k] += firsts[b - 1][k];
            numbers_[k].resize(firsts.back()[k]);
            nodes_[k].resize(firsts.back()[k] * (k + 3));
        }
        // The corners are worked out again instead of being stored. Points and merged vertices
        // have not changed since the count, so each block fills exactly its own places, and the
        // order of faces doesn't depend on the threads.
        parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
            Counts next = firsts[begin / grain];
            for (size_t f = begin; f < end; ++f) {
                const Corners corners = cornersOf(faces[f]);
                if (corners.size < 3)
                    continue;
                const size_t k = corners.size - 3, place = next[k]++;
                std::copy_n(corners.vertices.begin(), corners.size, &nodes_[k][place * corners.size]);
                // Counted through all sets and from 1, which addElements undoes.
                numbers_[k][place] =
                    static_cast<int>(firstElements_[static_cast<size_t>(faces[f].set)]) + faces[f].element + 1;
            }
        });
        // Must come before points are removed, because it uses the numbering of the cut, and
        // removal shifts the set numbers along with the points.
        if (domain_.hasVertDomainESNum())
            addSetNumbers(cut, static_cast<int>(first));
        if (!merged.empty())
            removeUnusedPoints();
    }

    // They would count as points of the surface.
    void removeUnusedPoints() {
        // First -1 for unused and 0 for used, then the new number of each used point. If point 1
        // of four is unused, the result is 0, -1, 1, 2.
        std::vector<int> places(points_.size(), -1);
        for (const std::vector<int>& nodes : nodes_)
            for (const int node : nodes)
                places[static_cast<size_t>(node)] = 0;
        size_t count = 0;
        for (size_t i = 0; i < places.size(); ++i) {
            if (places[i] < 0)
                continue;
            places[i] = static_cast<int>(count);
            // Moving within the same arrays is possible because count never exceeds i, so no entry
            // is overwritten before it was read.
            points_[count] = points_[i];
            entries_[count] = entries_[i];
            if (!setNumbers_.empty())
                setNumbers_[count] = setNumbers_[i];
            ++count;
        }
        points_.resize(count);
        entries_.resize(count);
        if (!setNumbers_.empty())
            setNumbers_.resize(count);
        // Each node listed here was marked as used above, so none of them gets -1.
        for (std::vector<int>& nodes : nodes_)
            for (int& node : nodes)
                node = places[static_cast<size_t>(node)];
    }

    // The set of the first element that has the vertex.
    void addSetNumbers(const CutFaces& cut, int firstVertex) {
        // Numbers from earlier calls are kept; -1 marks a vertex that no face has claimed yet. The
        // first face in the list wins.
        setNumbers_.resize(points_.size(), -1);
        for (const CutFaces::Face& face : cut.getFaces())
            for (size_t i = 0; i < face.size; ++i)
                if (int& number = setNumbers_[static_cast<size_t>(firstVertex + cut.getVertex(face.firstCorner + i))];
                    number < 0)
                    number = face.set;
    }

    Geometry& surface_;
    const Geometry& domain_;
    const std::string& domainPath_;
    std::vector<size_t> firstElements_; // number of each set's first element among all
    // Points, entries and, where the domain has them, set numbers share one index, the vertex
    // number. They must be resized and reordered together.
    TripletYOLVector points_;
    std::vector<EdgeInterpolant::Entry> entries_;
    std::vector<int> setNumbers_;
    // The list at k holds k + 3 vertex numbers for each face, and numbers_ at k one element number
    // for each, in the same order.
    std::vector<int> nodes_[4]; // triangles to hexagons
    std::vector<int> numbers_[4];
};

// How the distances from a surface are to be read.
struct Surface {
    NodeSides::Reach reach;
    // Its presence is what tells a plane from an isosurface in cutLinear.
    std::optional<TripletD> normal = {}; // of a plane
    SlackOfElements slack = {};          // of a plane
    bool isMeantAtEdges = true;          // the same
};

// Cuts where distance(node) passes through 0, also through nodes that lie beside it by rounding alone.
template <class Distance>
bool cutLinear(Geometry* result, const std::string& domainPath, const Geometry& domain, Distance distance,
               const Surface& surface) {
    SurfaceBuilder builder(*result, domainPath, domain);
    const TripletYOLVector& vertices = domain.getVertices();
    std::vector<uint8_t> on; // such nodes
    // The list is empty until the first sorting proves doubtful, so until then this is the plain
    // distance. Afterwards the nodes found on the surface count as exactly 0, for sides and shares
    // alike.
    const auto settled = [&](size_t v) { return !on.empty() && on[v] ? 0 : distance(v); };
    const auto shareOf = [&](const CutEdge& edge) {
        return linearShare(settled(static_cast<size_t>(edge.outside)), settled(static_cast<size_t>(edge.inside)));
    };
    bool isInBorder = false;
    // Isolated, since a thread that waits for parts of this cut would begin another one in the same memory.
    tbb::this_task_arena::isolate([&] {
        Scratch& memory = scratch();
        const auto classify = [&](const auto& value, const NodeSides::Reach& reach) {
            // The test of each position is paid for only by domains that have undefined vertices.
            const auto ifPlaced = [&](size_t v) { return vertices[v].hasInvalidComponent() ? noValue : value(v); };
            return domain.hasUndefinedVertices() ? memory.sides.classify(vertices.size(), ifPlaced, reach)
                                                 : memory.sides.classify(vertices.size(), value, reach);
        };
        NodeSides::Cut found = classify(distance, surface.reach);
        // Some nodes are too near to tell their side from rounding. They are settled one by one,
        // and the sorting is repeated with a rounding of -1, which no distance can be within, as
        // those nodes now give 0.
        if (found == NodeSides::Cut::doubtful) {
            on = findNodesOnSurface(domain, vertices.size(), distance, surface.reach.rounding);
            found = classify(settled, {-1, surface.reach.near});
        }
        // Leaves only the isolated part. The builder is still empty, so finish returns at once.
        if (found == NodeSides::Cut::none)
            return;
        // Nodes that count as on the surface, or stand for it at the border, may lie beside it: there it goes on.
        const auto placeOf = [&](const CutEdge& edge) {
            const size_t outside = size_t(edge.outside), inside = size_t(edge.inside);
            const double share = shareOf(edge);
            if (share != 0 && share != 1)
                return between(vertices[outside], vertices[inside], share);
            const size_t node = share == 0 ? outside : inside;
            // Takes the plain distance, since the settled one would be 0 for just these nodes. The
            // normal has length 1, so a node 0.002 above the plane moves down by 0.002 and lands
            // on it.
            if (surface.normal)
                return TripletD(vertices[node]) - *surface.normal * distance(node);
            constexpr double some = 0.01;
            const double from = settled(outside), to = settled(inside);
            if (from == to)
                return TripletD(vertices[node]);
            // Where the straight line through both values reaches 0, even beyond the edge. Values
            // of -2 and -1 give 2, which is held to 1.01, so the vertex leaves the edge by at most
            // a hundredth of its length.
            const double further = from / (from - to);
            return between(vertices[outside], vertices[inside],
                           share == 0 ? std::clamp(further, -some, 0.0) : std::clamp(further, 1.0, 1 + some));
        };
        // Runs inside find, after the nodes were sorted, and reads their sides. It also sets the
        // result of the whole function.
        const auto findBorder = [&](const std::vector<BorderOnSurface::Element>& near) {
            const BorderOnSurface border(domain, near, memory.sides,
                                         {[&](int node) { return settled(static_cast<size_t>(node)); }, surface.normal,
                                          surface.slack, surface.reach.near, surface.isMeantAtEdges});
            isInBorder = border.isAny();
            return border.getParts();
        };
        memory.faces.find(setsOf(domain), vertices, memory.sides, placeOf, {surface.normal.has_value(), findBorder});
        builder.add(memory.faces, shareOf, placeOf);
        // The builder has its own copy of all it needs by now, so the memory can go.
        if (memory.faces.getMemory() > largestScratch)
            memory = {};
    });
    // Works on the builder's arrays and not on the scratch memory, so it may run outside the
    // isolated part.
    builder.finish(surface.normal.has_value(), isInBorder);
    return isInBorder;
}

// The values of a scalar variable, or the lengths of a vector's, less a limit.
class ValuesAtNodes {
  public:
    // The data pointer may lead into lengths_, so this object must outlive the functions taken
    // from it.
    ValuesAtNodes(const Variable& variable, VarType type, double limit) : limit_(limit) {
        const FloatYOLVector* list = nullptr;
        if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable)) {
            lengths_ = getLengths(vector->getTripletValues({type}));
            list = &lengths_;
        } else {
            list = &static_cast<const ScalarVariable&>(variable).getFloatValues({type});
        }
        data_ = list->data();
        stride_ = list->stride();
        size_ = list->size();
    }
    size_t size() const { return size_; }
    // The function holds copies of pointer, stride and limit, and gives values above the limit a
    // positive sign. With a limit of 2, a value of 5 gives 3.
    auto function() const {
        return [data = data_, stride = stride_, limit = limit_](size_t vertex) {
            const float value = data[vertex * stride];
            return isDefined(value) ? value - limit : noValue;
        };
    }

  private:
    FloatYOLVectorConcrete lengths_;
    const float* data_;
    size_t stride_;
    size_t size_;
    double limit_;
};

} // namespace

bool GeometryIntersector::intersectWithGeometry(Geometry* surface, const std::string& domainPath,
                                                const Geometry* domain, const Triplet& normal, double d, End end) {
    const Triplet* const points = domain->getVertices().data();
    // Dividing by the length makes the results true distances: normal (0, 0, 2) with d = 6 is the
    // plane z = 3.
    const double scale = 1 / TripletD(normal).length();
    const double x = normal.x() * scale, y = normal.y() * scale, z = normal.z() * scale, away = d * scale;
    const Extents& extents = domain->getExtents();
    const TripletD middle = (TripletD(extents.min) + TripletD(extents.max)) * 0.5;
    const TripletD half = TripletD(extents.max) - middle;
    // Half the thickness of the bounding box along the normal. A box with half sizes 1, 2 and 3
    // reaches 3 along z, and a plane further than that from its middle can't touch it.
    const double reach = std::fabs(x) * half.x() + std::fabs(y) * half.y() + std::fabs(z) * half.z();
    const TripletD upright(x, y, z);
    const double rounding = getRounding(extents), near = getSlack(extents, upright);
    // Written as a negated <= so that NaN also ends here, as it arises from a normal of length 0.
    if (!(std::fabs(x * middle.x() + y * middle.y() + z * middle.z() - away) <= reach * 1.000001 + near))
        return false; // the plane misses the domain
    const auto distance = [=](size_t vertex) {
        const Triplet& p = points[vertex];
        return x * p.x() + y * p.y() + z * p.z() - away;
    };
    return cutLinear(surface, domainPath, *domain, distance,
                     {{rounding, near}, upright, SlackOfElements(extents, upright), end == End::atEdges});
}

bool GeometryIntersector::intersectWithGeometry(Geometry* surface, const std::string& domainPath,
                                                const Geometry* domain, const Variable* variable, VarType type,
                                                double value) {
    if (!variable || !mayReach(variable->getMin(type), variable->getMax(type), value))
        return false;
    const ValuesAtNodes values(*variable, type, value);
    // A cut needs one value for each node; any other count is refused.
    if (values.size() != domain->getVertices().size())
        return false;
    // The function gives values less the limit, so the limit is added again to judge the rounding
    // of the values themselves.
    const double rounding = findRounding(
        *domain, values.size(), [&, above = values.function()](size_t v) { return above(v) + value; }, value);
    return cutLinear(surface, domainPath, *domain, values.function(), {{rounding, 4 * rounding}});
}

bool GeometryIntersector::intersectWithHalfPlane(std::unique_ptr<Geometry>& surface, const std::string& domainPath,
                                                 const Geometry& domain, const HalfPlane& half) {
    const TripletD origin(half.origin), outwards(half.outwards);
    surface = std::make_unique<Geometry>();
    // Cuts with the whole plane first. The normal may have any length, as it is scaled together
    // with d.
    const bool isInBorder =
        intersectWithGeometry(surface.get(), domainPath, &domain, half.normal, TripletD(half.normal).dot(origin));
    const double rounding = getRounding(domain.getExtents());
    FloatYOLVectorConcrete distances(surface->getVertices().size());
    for (size_t i = 0; i < distances.size(); ++i) {
        const double away = (TripletD(surface->getVertices()[i]) - origin).dot(outwards);
        // Vertices on the edge of the half plane are set to exactly 0, so that rounding doesn't
        // make the clip cut slivers off there. With a rounding of 1e-6, -3e-7 becomes 0 and is
        // kept.
        distances[i] = std::fabs(away) <= rounding ? 0 : static_cast<float>(away);
    }
    // Without a vertex on the far side, as also for an empty cut, the surface stays as it is.
    if (std::ranges::any_of(distances, [](float away) { return away < 0; }))
        surface = SurfaceOps::clip(*surface, distances, 0, SurfaceOps::Side::AtLeast);
    return isInBorder;
}

} // namespace yol
