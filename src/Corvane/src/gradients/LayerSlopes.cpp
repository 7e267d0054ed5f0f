/*
 * Finds where thin cells that aren't hexahedra cut their layer aslant, and fits slopes there from
 * the cells around. The constructor gives each node a share between 0 and 1 in several parallel
 * passes, then keeps the elements and centres near those nodes. counts() asks whether an element
 * touches such a node, and fit() passes the differences to its neighbours on to a LayerFit.
 */
#include "Corvane/src/gradients/LayerSlopes.h"

#include "Corvane/src/gradients/LayerFit.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace yol {

namespace {

// All zero for an element without area, which findShare() and fit() both take as no layer.
struct Layer {
    TripletD across; // of length 1
    TripletD along;  // an edge
    double height = 0, length = 0;
    int side = 0; // the element's largest face
};

// The layer that an element would be in. A prism is as thin as its triangles, however long it is.
Layer measure(const Shape& element, const TripletYOLVector& vertices) {
    const std::span<const int> nodes = nodesOf(element);
    const TripletD first(vertices[size_t(nodes[0])]);
    const auto wayTo = [&](size_t node) { return TripletD(vertices[size_t(nodes[node])]) - first; };
    Layer layer;
    double largest = 0, longest = 0, longestOfTriangles = 0; // squares
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        const TripletD start = wayTo(face[0]);
        TripletD area, last = wayTo(face[1]) - start;
        // Edges of triangles and of quadrilaterals are kept apart, since a prism is measured by
        // its triangles alone.
        double& along = face.size() == 3 ? longestOfTriangles : longest;
        along = std::max(along, last.dot(last));
        for (const LocalNode node : face.subspan(2)) {
            const TripletD next = wayTo(node) - start, edge = next - last;
            // Summing the cross products of a fan gives twice the area as a vector, also for faces
            // that are a little warped.
            area += last.cross(next);
            along = std::max(along, edge.dot(edge));
            last = next;
        }
        // The edge that closes the face back to its first node.
        along = std::max(along, last.dot(last));
        if (const double square = area.dot(area); square > largest) {
            largest = square;
            layer.across = area;
            layer.along = wayTo(face[1]) - start;
            layer.side = f;
        }
    }
    if (!(largest > 0))
        return {};
    layer.across *= 1 / std::sqrt(largest);
    double lowest = 0, highest = 0;
    // The first node is the origin with height 0, so both limits start there.
    for (size_t i = 1; i < nodes.size(); ++i) {
        const double height = wayTo(i).dot(layer.across);
        lowest = std::min(lowest, height);
        highest = std::max(highest, height);
    }
    layer.height = highest - lowest;
    layer.length = std::sqrt(longestOfTriangles > 0 ? longestOfTriangles : longest);
    return layer;
}

// Others have all their nodes on two sides of the layer, right above each other.
bool cutsAslant(const Shape& element, const Layer& layer) {
    const std::span<const LocalNode> side = element.getFace(layer.side);
    const auto isOnSide = [&](LocalNode node) { return std::ranges::find(side, node) != side.end(); };
    for (int f = 0; f < element.getNumFaces(); ++f)
        if (const std::span<const LocalNode> face = element.getFace(f);
            face.size() + side.size() == nodesOf(element).size() && std::ranges::none_of(face, isOnSide))
            return false;
    return true;
}

double findShare(const Layer& layer) {
    constexpr double thin = 0.1, thickest = 0.3; // heights, in lengths of their cells
    const double height = layer.length > 0 ? layer.height / layer.length : thickest;
    // 1 up to a height of 0.1 lengths, 0 from 0.3 on, and in between linear: 0.2 gives a half.
    return std::clamp((thickest - height) / (thickest - thin), 0., 1.);
}

void raise(float& share, float to) {
    const std::atomic_ref shared(share);
    // An atomic maximum. A failed exchange reloads `now`, so the loop ends as soon as another
    // thread has stored at least as much. Relaxed order is enough, as no pass reads the shares
    // while it raises them.
    for (float now = shared.load(std::memory_order_relaxed);
         now < to && !shared.compare_exchange_weak(now, to, std::memory_order_relaxed);)
        ;
}

} // namespace

LayerSlopes::LayerSlopes(const Geometry& mesh) : mesh_(mesh) {
    const auto isOfHexahedra = [](const ShapeSet* set) { return set->getType() == ShapeType::Hexahedron; };
    // Hexahedra alone can't start a layer here, as the first pass skips them.
    if (mesh.hasUndefinedVertices() || std::ranges::all_of(mesh.getElementSets(), isOfHexahedra))
        return;
    shares_.resize(mesh.getVertices().size());
    std::atomic<bool> isAny = false;
    const auto forElements = [&](auto visit) {
        for (const ShapeSet* set : mesh.getElementSets())
            parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    visit((*set)[i]);
            });
    };
    const auto raiseTo = [&](double share, const Shape& element) {
        for (const int node : nodesOf(element))
            raise(shares_[size_t(node)], float(share));
    };
    // Only thin elements that cut aslant start a share; the other shapes get theirs in the third
    // pass, and only beside these.
    forElements([&](const Shape& element) {
        if (element.getType() == ShapeType::Hexahedron)
            return;
        const Layer layer = measure(element, mesh.getVertices());
        if (const double share = findShare(layer); share > 0 && cutsAslant(element, layer)) {
            isAny.store(true, std::memory_order_relaxed);
            raiseTo(share, element);
        }
    });
    if (!isAny)
        return;
    // Elements of other shapes have one side in common with these, and the other may lie on a wall.
    std::vector<char> isWanted(shares_.size());
    // Marks all nodes of an element as soon as one of them has a share, which reaches one element
    // further than the shares do.
    const auto markNodes = [&](const Shape& element) {
        if (counts(element))
            for (const int node : nodesOf(element))
                std::atomic_ref(isWanted[size_t(node)]).store(1, std::memory_order_relaxed);
    };
    forElements(markNodes);
    // Tests the marks and not the shares, which change during this pass; otherwise the outcome
    // would depend on the order of the threads. Here hexahedra take part, and elements that are
    // too thick raise nothing.
    forElements([&](const Shape& element) {
        const auto isNear = [&](int node) { return isWanted[size_t(node)] != 0; };
        if (std::ranges::all_of(nodesOf(element), isNear))
            raiseTo(findShare(measure(element, mesh.getVertices())), element);
    });
    // Once more, since the shares have spread: the lists below must also cover the neighbours of
    // the elements that were added. Earlier marks stay.
    forElements(markNodes);
    around_ = ElementsAround(mesh, isWanted);
    centres_ = KeptCentres(mesh, isWanted);
}

bool LayerSlopes::counts(const Shape& element) const {
    return std::ranges::any_of(nodesOf(element), [&](int node) { return shareAt(node) > 0; });
}

std::optional<Quadratic> LayerSlopes::fit(const Shape& element,
                                          const std::function<float(const Shape&)>& valueOf) const {
    const TripletYOLVector& vertices = mesh_.getVertices();
    const Layer layer = measure(element, vertices);
    // Elements without height have no way across to fit along, and would divide by zero in
    // LayerFit.
    if (!(layer.height > 0))
        return std::nullopt;
    thread_local std::vector<uint32_t> around;
    around_.collect(nodesOf(element), around);
    // Centres are taken from a corner of the element, so that small offsets aren't lost in large
    // coordinates.
    const TripletD origin(vertices[size_t(element.getVertex(0))]), centre = wayToCentre(element, vertices, origin);
    const double value = valueOf(element);
    LayerFit fit(layer.across, layer.along, layer.height, layer.length);
    for (const uint32_t number : around) {
        const Shape other = around_[number];
        // The element itself is among those around its nodes, and its offset of zero can't be
        // weighted. Neighbours without a value are left out.
        if (const float there = valueOf(other); other != element && isDefined(there))
            fit.add(centres_.wayTo(number, origin) - centre, double(there) - value);
    }
    Quadratic field;
    // Without enough places to tell the slope across the layer there is no result, even if those
    // along it are known.
    return fit.solve(field) ? std::optional(field) : std::nullopt;
}

} // namespace yol
