#include "Corvane/src/gradients/GradientSums.h"
#include "Corvane/src/gradients/SideBends.h"
#include "Corvane/src/gradients/SideSlopes.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <cfloat>
#include <numeric>
#include <ranges>

namespace yol {

namespace {

TripletD wayTo(const Triplet& place, const Triplet& from) {
    return TripletD(place) - TripletD(from);
}

enum Place : char { elsewhere, onSide, besideSide };

struct SidesOfMesh {
    ScratchList<char> places; // of the nodes
    std::vector<DomainGeometry::ElementFace> faces;
};

// Where a mesh is a single layer it has no sides: its elements tell the slope across as well as any.
SidesOfMesh findSides(const DomainGeometry& mesh, const std::vector<int>& joints) {
    ScratchList<char> places = makeScratchList<char>(mesh.getVertices().size(), elsewhere);
    std::vector<char> isJoint(joints.empty() ? 0 : places.size());
    for (const int node : joints)
        isJoint[size_t(node)] = 1;
    const std::vector<DomainGeometry::ElementFace>& faces = mesh.getOuterSides();
    std::vector<char> isOfSide(faces.size());
    const auto mark = [&](int node, Place as) {
        if (const std::atomic_ref place(places[size_t(node)]); place.load(std::memory_order_relaxed) == elsewhere)
            place.store(as, std::memory_order_relaxed);
    };
    const auto markSides = [&](size_t first, size_t last) { // of one element
        const Shape& element = faces[first].element;
        thread_local std::vector<Triplet> areas;
        areas.clear();
        for (size_t i = first; i < last && last - first > 1; ++i)
            areas.push_back(element.getAreaVectorForFace(faces[i].side, mesh.getVertices()));
        for (size_t i = first; i < last; ++i) {
            const auto isOpposite = [&](const Triplet& other) {
                constexpr float straight = -0.9f;
                const Triplet& own = areas[i - first];
                return own.dot(other) < straight * own.length() * other.length();
            };
            const std::span<const LocalNode> corners = element.getFace(faces[i].side);
            const auto isAtJoint = [&](LocalNode corner) { return isJoint[size_t(element.getVertex(corner))] != 0; };
            if (std::ranges::any_of(areas, isOpposite) || (!joints.empty() && std::ranges::all_of(corners, isAtJoint)))
                continue;
            isOfSide[i] = 1;
            for (const LocalNode corner : corners)
                mark(element.getVertex(corner), onSide);
        }
    };
    parallelFor(faces.size(), 1 << 12, [&](size_t begin, size_t end) {
        const auto isFirst = [&](size_t i) { return i == 0 || faces[i].element != faces[i - 1].element; };
        for (size_t first = begin, last = begin; first < end; first = last) {
            do
                ++last;
            while (last < faces.size() && !isFirst(last));
            if (isFirst(first)) // else it belongs to the block before
                markSides(first, last);
        }
    });
    parallelFor(faces.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (const int node : isOfSide[i] ? nodesOf(faces[i].element) : std::span<const int>())
                if (joints.empty() || !isJoint[size_t(node)]) // there half of what is around them isn't here
                    mark(node, besideSide);
    });
    std::vector<DomainGeometry::ElementFace> sides;
    for (size_t i = 0; i < faces.size(); ++i)
        if (isOfSide[i])
            sides.push_back(faces[i]);
    return {std::move(places), std::move(sides)};
}

template <class T>
void makeUnique(std::vector<T>& numbers) {
    std::ranges::sort(numbers);
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
}

void addNodesOf(std::span<const uint32_t> elements, const ElementsAround& around, std::vector<int>& nodes) {
    for (const uint32_t element : elements)
        nodes.insert(nodes.end(), nodesOf(around[element]).begin(), nodesOf(around[element]).end());
    makeUnique(nodes);
}

// Those of all elements around one, itself too.
void collectNodes(const ElementsAround& around, int node, std::vector<int>& nodes) {
    nodes.clear();
    addNodesOf(around.at(node), around, nodes);
}

// The tip of a pyramid, or of tetrahedra about the middle of a block, may have no others than the corners of that block
// around it: they don't tell how a field bends.
constexpr size_t fewest = 12;
bool hasPyramids(const Geometry& mesh) {
    return std::ranges::any_of(mesh.getElementSets(),
                               [](const ShapeSet* set) { return set->getType() == ShapeType::Pyramid; });
}

void addFartherNodes(const ElementsAround& around, std::vector<int>& nodes) {
    thread_local std::vector<uint32_t> elements;
    around.collect(nodes, elements);
    addNodesOf(elements, around, nodes);
}

// Of tetrahedra and prisms, which are many, those that have at least half of their nodes among these.
void collectElements(const ElementsAround& around, const std::vector<int>& nodes, std::vector<uint32_t>& elements) {
    thread_local std::vector<uint32_t> all;
    all.clear();
    for (const int node : nodes)
        all.insert(all.end(), around.at(node).begin(), around.at(node).end());
    std::ranges::sort(all);
    for (auto first = all.begin(), last = first; first != all.end(); first = last) {
        while (last != all.end() && *last == *first)
            ++last;
        const Shape element = around[*first];
        const bool areFew = element.getType() == ShapeType::Hexahedron || element.getType() == ShapeType::Polyhedron;
        if (areFew || 2 * size_t(last - first) >= nodesOf(element).size())
            elements.push_back(*first);
    }
}

// Whether the places of values around a node tell how its layer is bent: in elements of several shapes they lie at
// several heights, and so do the centres of those that cut the layer aslant.
bool showLayers(const ElementsAround& around, int node, SideSlopes::Values values) {
    const Shape first = around[around.at(node).front()];
    const size_t size = nodesOf(first).size();
    const auto isAlike = [&](uint32_t element) {
        return around[element].getType() == first.getType() && nodesOf(around[element]).size() == size;
    };
    return (values == SideSlopes::Values::atVertices || size == 8 || first.getType() == ShapeType::Wedge) &&
           std::ranges::all_of(around.at(node), isAlike);
}

// From one triangle of a prism to the other; 0 for other elements.
TripletD findAxis(const Shape& element, const TripletYOLVector& vertices) {
    for (int side = 0; side < element.getNumFaces() && element.getType() == ShapeType::Wedge; ++side)
        if (element.getFace(side).size() == 3) {
            TripletD axis(element.getAreaVectorForFace(side, vertices));
            axis.normalize();
            return axis;
        }
    return {};
}

// Whether prisms lie on their sides, so that no nodes of theirs are right above each other in a layer.
bool liesAslant(const TripletD& axis, const LayerBend& layers) {
    constexpr double steep = 0.5;
    return axis.length() > 0 && std::abs(axis.dot(layers.across())) < steep;
}

bool leadsAlong(const TripletD& way, const TripletD& axis) { // of length 1, or 0
    constexpr double straight = 0.9;
    return std::abs(way.dot(axis)) > straight * way.length();
}

bool leadsAcross(const TripletD& way, const LayerBend& layers) {
    return leadsAlong(way, layers.across());
}

// Whether the nodes of all elements around these tell how deep their centres lie in bent layers. Boxes do, and prisms
// unless they lie around the bend.
bool tellDepths(const ElementsAround& around, const std::vector<int>& nodes, const LayerBend& layers,
                const TripletYOLVector& vertices) {
    constexpr double straight = 0.5;
    const auto tells = [&](uint32_t number) {
        const Shape element = around[number];
        const TripletD axis = findAxis(element, vertices);
        return nodesOf(element).size() == 8 ||
               (axis.length() > 0 &&
                (!liesAslant(axis, layers) || layers.turnTo(axis).length() < straight * std::sqrt(layers.size())));
    };
    return std::ranges::all_of(nodes, [&](int node) { return std::ranges::all_of(around.at(node), tells); });
}

// The layer that a node would lie in, as its neighbours have it.
struct LayerAround {
    LayerAround(const Triplet& node, const std::vector<int>& around, const TripletYOLVector& vertices) {
        for (const int other : around) {
            const TripletD way = wayTo(vertices[size_t(other)], node);
            const double distance = way.length();
            width = std::max(width, distance);
            if (distance > 0 && distance < height) {
                height = distance;
                across = way * (1 / height);
            }
        }
    }
    // How much higher it lies for each step along it: the nearest node may lie aslant above it, and the layers lean
    // against that way.
    TripletD findLean(const Triplet& node, const std::vector<int>& around, const TripletYOLVector& vertices) const {
        LinearFit fit;
        for (const int other : around) {
            const TripletD way = wayTo(vertices[size_t(other)], node);
            fit.add(way - across * way.dot(across), way.dot(across));
        }
        fit.hold(1e-6);
        TripletD lean;
        return fit.solve(lean, 0) ? lean : TripletD();
    }

    TripletD across;
    double height = DBL_MAX, width = 0;
};

// Where thin layers around a node are bent by more than a part of their height, a field that follows them isn't
// quadratic in space. 1 where they are straight, or thick.
float findTrust(const Triplet& node, const std::vector<int>& around, const TripletYOLVector& vertices) {
    constexpr double thin = 0.1, thick = 0.3, straight = 0.15, bent = 0.4, lowest = 0.9;
    const LayerAround layer(node, around, vertices);
    if (layer.height >= thick * layer.width) // as nearly everywhere
        return 1;
    const TripletD &across = layer.across, lean = layer.findLean(node, around, vertices);
    struct Level { // of another node, seen along the layers
        double distance, depth;
    };
    std::vector<Level> beside;
    double farthest = 0, deepest = 0; // right above or below, and beside
    for (const int other : around) {
        const TripletD way = wayTo(vertices[size_t(other)], node), along = way - across * way.dot(across);
        const Level level{along.length(), std::abs(way.dot(across) - lean.dot(along))};
        if (level.distance < level.depth || way.length() == 0) {
            farthest = std::max(farthest, level.depth);
            continue;
        }
        deepest = std::max(deepest, level.depth);
        beside.push_back(level);
    }
    double length = DBL_MAX; // to where they are bent
    for (const auto& [distance, depth] : beside)
        if (depth >= lowest * deepest)
            length = std::min(length, distance);
    const double bend = std::clamp(((deepest - farthest) / layer.height - straight) / (bent - straight), 0., 1.);
    return static_cast<float>(1 - bend * std::clamp((thick - layer.height / length) / (thick - thin), 0., 1.));
}

// The nodes that lie there, ascending.
template <class T>
void collectNodesAt(Place place, const ScratchList<char>& places, SharedArray<T>& nodes) {
    constexpr size_t grain = 1 << 16;
    std::vector<size_t> firsts(places.size() / grain + 2);
    const auto countIn = [&](size_t begin, size_t end) {
        return size_t(std::count(&places[begin], &places[end - 1] + 1, place));
    };
    parallelFor(places.size(), grain,
                [&](size_t begin, size_t end) { firsts[begin / grain + 1] = countIn(begin, end); });
    std::inclusive_scan(firsts.begin(), firsts.end(), firsts.begin());
    nodes.resize(firsts.back());
    parallelFor(places.size(), grain, [&](size_t begin, size_t end) {
        size_t number = firsts[begin / grain];
        for (size_t i = begin; i < end; ++i)
            if (places[i] == place)
                nodes[number++].node = int(i);
    });
}

// Of those that lie farther inside; -1 when there is none.
int findNearest(int node, const std::vector<int>& others, std::span<const char> places,
                const TripletYOLVector& vertices) {
    int nearest = -1;
    float least = FLT_MAX;
    for (const int other : others)
        if (const Triplet way = vertices[size_t(other)] - vertices[size_t(node)];
            places[size_t(other)] == elsewhere && way.dot(way) < least) {
            least = way.dot(way);
            nearest = other;
        }
    return nearest;
}

// The node that lies the straightest on the way on from one to another; -1 when none does so.
int findStraightOn(int from, int to, auto&& nodes, double straightest, const TripletYOLVector& vertices) {
    const TripletD layer = wayTo(vertices[size_t(to)], vertices[size_t(from)]);
    int best = -1;
    for (const auto node : nodes)
        if (const TripletD way = wayTo(vertices[size_t(node)], vertices[size_t(to)]);
            way.dot(layer) > straightest * way.length() * layer.length()) {
            straightest = way.dot(layer) / (way.length() * layer.length());
            best = int(node);
        }
    return best;
}

} // namespace

// What the values don't change: where the nodes beside the sides lie, and what is around them.
class SideSlopes::Builder {
  public:
    Builder(SideSlopes& made, const DomainGeometry& mesh, const std::vector<int>& joints)
        : Builder(made, mesh, findSides(mesh, joints)) {
        describeNexts();
        if (values_ == Values::inElements)
            findAnchorsInside(joints);
        findNearestNexts();
        findFartherNexts();
    }

  private:
    struct Lists { // around one of the nexts
        std::vector<int> nodes, onSides, inner;
        std::vector<uint32_t> elements;
    };

    Builder(SideSlopes& made, const DomainGeometry& mesh, SidesOfMesh sides)
        : values_(made.values_), memory_(made.memory_), nexts_(made.nexts_), sides_(made.sides_),
          vertices_(mesh.getVertices()), places_(std::move(sides.places)), bends_(mesh, sides.faces),
          around_(findSurroundings(mesh)) {
        collectNodesAt(besideSide, places_, nexts_);
        collectNodesAt(onSide, places_, sides_);
    }
    ElementsAround findSurroundings(const DomainGeometry& mesh) const {
        const int farther = values_ == Values::inElements ? 2 : hasPyramids(mesh) ? 1 : 0;
        return farther > 0 ? ElementsAround(mesh, addNeighbours(mesh, places_, size_t(farther)))
                           : ElementsAround(mesh, places_);
    }

    bool isOnSide(int node) const { return places_[size_t(node)] == onSide; }
    auto countOnSides(const std::vector<int>& nodes) const {
        return std::ranges::count_if(nodes, [&](int node) { return isOnSide(node); });
    }
    List keep(const auto& numbers);
    void describeNexts();
    void findLayers(Next& next, Lists& lists) const;
    void judgeBend(Next& next, const std::vector<int>& nodes) const;
    void findPlacesAround(Next& next, Lists& lists);
    void findAnchorsInside(const std::vector<int>& joints);
    int findBeyond(const Next& next) const;
    void borrowAnchors();
    void findAnchorsInSlices();
    void findNearestNexts();
    void findFartherNexts();
    void keepNearest(Side& side, std::vector<uint32_t>& nexts);

    const Values values_;
    Memory& memory_;
    SharedArray<Next>& nexts_;
    SharedArray<Side>& sides_;
    const TripletYOLVector& vertices_;
    const ScratchList<char> places_; // of the nodes
    const SideBends bends_;
    const ElementsAround around_;
};

SideSlopes::SideSlopes(const DomainGeometry& mesh, const std::vector<int>& joints, Values values) : values_(values) {
    if (!mesh.hasUndefinedVertices())
        Builder(*this, mesh, joints);
}

SideSlopes::List SideSlopes::Builder::keep(const auto& numbers) {
    void* const memory = memory_.local().allocate(numbers.size() * sizeof(uint32_t), alignof(uint32_t));
    auto* const list = static_cast<uint32_t*>(memory);
    std::ranges::copy(numbers, list);
    return {list, numbers.size()};
}

void SideSlopes::Builder::describeNexts() {
    parallelFor(nexts_.size(), 256, [&](size_t begin, size_t end) {
        Lists lists;
        for (size_t i = begin; i < end; ++i) {
            nexts_[i].like = uint32_t(i);
            findLayers(nexts_[i], lists);
            findPlacesAround(nexts_[i], lists);
        }
    });
}

// Leaves the nodes that tell how a field bends there.
void SideSlopes::Builder::findLayers(Next& next, Lists& lists) const {
    auto& [nodes, onSides, inner, elements] = lists;
    collectNodes(around_, next.node, nodes);
    const bool areFew = nodes.size() < fewest;
    if (areFew)
        addFartherNodes(around_, nodes);
    onSides.clear();
    std::ranges::copy_if(nodes, std::back_inserter(onSides), [&](int node) { return isOnSide(node); });
    next.layers = bends_.find(next.node, around_, onSides);
    if (values_ == Values::inElements && next.layers.isBent())
        judgeBend(next, nodes);
    if (values_ == Values::inElements && areFew && !next.layers.isBent())
        collectNodes(around_, next.node, nodes);
    next.trust = next.layers.isBent() ? 1 : findTrust(vertices_[size_t(next.node)], nodes, vertices_);
    if (next.trust < 1 && showLayers(around_, next.node, values_)) {
        next.layers = bends_.findCut(next.node, around_);
        next.isCut = next.layers.isBent();
    }
}

void SideSlopes::Builder::findPlacesAround(Next& next, Lists& lists) {
    auto& [nodes, onSides, inner, elements] = lists;
    const auto findInner = [&] {
        inner.clear();
        std::ranges::copy_if(nodes, std::back_inserter(inner),
                             [&](int node) { return !isOnSide(node) && node != next.node; });
    };
    findInner();
    if (values_ == Values::atVertices) {
        next.anchor = next.node;
        next.places = keep(nodes);
        next.inner = keep(inner);
        return;
    }
    elements.clear();
    collectElements(around_, nodes, elements);
    next.places = keep(elements);
    next.anchor = findNearest(next.node, inner, places_, vertices_);
    if (next.anchor >= 0) { // those beside the side have no better slopes than the side
        collectNodes(around_, next.anchor, nodes);
        findInner();
    } else
        inner.push_back(next.node);
    next.inner = keep(inner);
}

// Where a layer is bent by much of its height within an element, how deep the centre of that lies tells less than how
// it lies among its nodes. Layers that are thinner still don't go on by their bend, unless their nodes don't lie above
// each other, see MeshSides.
void SideSlopes::Builder::judgeBend(Next& next, const std::vector<int>& nodes) const {
    constexpr double little = 0.02, much = 0.2, most = 0.5;
    const double bend = bends_.findBendWithinElements(next.layers, around_, next.node);
    const bool isAslant = std::ranges::any_of(around_.at(next.node), [&](uint32_t element) {
        return liesAslant(findAxis(around_[element], vertices_), next.layers);
    });
    next.isBentWithin =
        bend > little && (bend < most || isAslant) && tellDepths(around_, nodes, next.layers, vertices_);
    if (bend > much && !next.isBentWithin)
        next.layers = {};
}

void SideSlopes::Builder::findAnchorsInside(const std::vector<int>& joints) {
    parallelFor(nexts_.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const int node = findBeyond(nexts_[i]); node >= 0)
                nexts_[i].beyond = keep(around_.at(node));
    });
    borrowAnchors();
    findAnchorsInSlices();
    // Two elements from side to side don't tell how a field bends between them.
    const auto isInTwoLayers = [&](const Next& next) {
        return next.anchor < 0 && std::ranges::none_of(next.inner, [&](uint32_t node) {
                   const TripletD way = wayTo(vertices_[node], vertices_[size_t(next.node)]);
                   return leadsAcross(way, next.layers);
               });
    };
    for (Next& next : nexts_)
        if (isInTwoLayers(next) || std::ranges::binary_search(joints, next.anchor))
            next.layers.countByArea();
}

void SideSlopes::Builder::findNearestNexts() {
    parallelFor(sides_.size(), 256, [&](size_t begin, size_t end) {
        std::vector<int> nodes;
        std::vector<uint32_t> found;
        for (size_t i = begin; i < end; ++i) {
            nodes.clear();
            for (const uint32_t element : around_.at(sides_[i].node))
                std::ranges::copy_if(nodesOf(around_[element]), std::back_inserter(nodes),
                                     [&](int node) { return places_[size_t(node)] == besideSide; });
            makeUnique(nodes);
            found.clear();
            for (const int node : nodes)
                found.push_back(uint32_t(std::ranges::lower_bound(nexts_, node, {}, &Next::node) - nexts_.begin()));
            keepNearest(sides_[i], found);
        }
    });
}

// The node right behind the anchor; -1 when there is none.
int SideSlopes::Builder::findBeyond(const Next& next) const {
    return next.anchor < 0 || next.isCut ? -1 : findStraightOn(next.node, next.anchor, next.inner, 0.5, vertices_);
}

// In edges and corners all neighbours may lie beside a side, too: theirs will do.
void SideSlopes::Builder::borrowAnchors() {
    std::vector<std::pair<uint32_t, uint32_t>> found;
    for (uint32_t i = 0; i < nexts_.size(); ++i) {
        const auto squareTo = [&](const Next& other) {
            const Triplet way = vertices_[size_t(other.anchor)] - vertices_[size_t(nexts_[i].node)];
            return way.dot(way);
        };
        const Next* nearest = nullptr;
        if (nexts_[i].anchor < 0)
            for (const uint32_t node : nexts_[i].inner)
                if (const Next* other = std::ranges::lower_bound(nexts_, int(node), {}, &Next::node);
                    other->anchor >= 0 && (!nearest || squareTo(*other) < squareTo(*nearest)))
                    nearest = other;
        if (nearest)
            found.emplace_back(i, uint32_t(nearest - nexts_.begin()));
    }
    for (const auto& [to, from] : found) {
        nexts_[to].anchor = nexts_[from].anchor;
        nexts_[to].inner = nexts_[from].inner;
        nexts_[to].like = from;
    }
}

// In a slice of two or three elements all nodes lie beside its sides, which cut the layers. Below a wall the next one
// inside will do, though, when it has fewer nodes on sides around it. Thick layers do better without: what flows
// through all of them tells how a field goes on.
void SideSlopes::Builder::findAnchorsInSlices() {
    const auto findInside = [&](const Next& next) {
        int nearest = -1;
        double least = DBL_MAX;
        for (const uint32_t node : next.inner)
            if (const TripletD way = wayTo(vertices_[node], vertices_[size_t(next.node)]);
                way.length() < least && leadsAcross(way, next.layers)) {
                least = way.length();
                nearest = int(node);
            }
        return nearest;
    };
    parallelFor(nexts_.size(), 256, [&](size_t begin, size_t end) {
        std::vector<int> nodes, inside;
        for (size_t i = begin; i < end; ++i) {
            Next& next = nexts_[i];
            const int anchor = next.anchor < 0 && next.isCut ? findInside(next) : -1;
            if (anchor < 0)
                continue;
            collectNodes(around_, next.node, nodes);
            collectNodes(around_, anchor, inside);
            if (countOnSides(inside) >= countOnSides(nodes))
                continue;
            next.anchor = anchor;
            std::erase_if(inside, [&](int node) { return isOnSide(node) || node == next.node; });
            next.inner = keep(inside);
        }
    });
}

void SideSlopes::Builder::findFartherNexts() {
    constexpr int farthest = 3;
    const auto findSide = [&](int node) { return std::ranges::equal_range(sides_, node, {}, &Side::node); };
    std::vector<Side> open;
    for (int step = 0; step < farthest && !nexts_.empty(); ++step) {
        open.clear();
        std::ranges::copy_if(sides_, std::back_inserter(open), [](const Side& side) { return side.nexts.empty(); });
        parallelFor(open.size(), 256, [&](size_t begin, size_t end) {
            std::vector<int> nodes, beside;
            std::vector<uint32_t> found;
            for (size_t i = begin; i < end; ++i) {
                collectNodes(around_, open[i].node, nodes);
                found.clear();
                beside.clear();
                for (const int node : nodes)
                    for (const Side& other : findSide(node))
                        if (!other.nexts.empty()) {
                            found.insert(found.end(), other.nexts.begin(), other.nexts.end());
                            beside.push_back(node);
                        }
                open[i].beside = keep(beside);
                keepNearest(open[i], found);
            }
        });
        for (const Side& side : open)
            findSide(side.node).front() = side;
    }
}

void SideSlopes::Builder::keepNearest(Side& side, std::vector<uint32_t>& nexts) {
    constexpr float near = 1.2f;
    const auto squareTo = [&](uint32_t next) {
        const Triplet way = vertices_[size_t(nexts_[next].node)] - vertices_[size_t(side.node)];
        return way.dot(way);
    };
    makeUnique(nexts);
    float least = FLT_MAX;
    for (const uint32_t next : nexts)
        least = std::min(least, squareTo(next));
    std::erase_if(nexts, [&](uint32_t next) { return !(squareTo(next) <= near * least); });
    side.nexts = keep(nexts);
}

} // namespace yol
