#include "Corvane/src/gradients/MeshSides.h"

#include "Corvane/src/gradients/NarrowGaps.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "yol/DataHandling/OuterFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace yol {

namespace {

template <class F>
void forEdges(const Shape& element, F visit) {
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        for (size_t i = 0; i < face.size(); ++i)
            visit(element.getVertex(face[i]), element.getVertex(face[i + 1 < face.size() ? i + 1 : 0]));
    }
}

// Heights of layers, in lengths of their cells: only thin ones are there to tell how a slope goes on, and from there to
// the thickest it counts less and less.
constexpr double thin = 0.1, thickest = 0.3;

bool hasThinElements(const Geometry& mesh) {
    constexpr size_t samples = 4096;
    const TripletYOLVector& vertices = mesh.getVertices();
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); i += set->size() / samples + 1) {
            float shortest = FLT_MAX, longest = 0;
            forEdges((*set)[i], [&](int a, int b) {
                const float length = (vertices[size_t(b)] - vertices[size_t(a)]).length();
                shortest = std::min(shortest, length);
                longest = std::max(longest, length);
            });
            if (double(shortest) < thickest * double(longest))
                return true;
        }
    return false;
}

// Gives a depth of 0 to the nodes of thin elements where nothing is on the other side of a face, and the mesh isn't a
// single layer. Returns the height of the thickest element at each of them.
std::vector<float> findSides(const Geometry& mesh, const std::vector<int>& joints, std::vector<float>& depths) {
    std::vector<float> heights(depths.size());
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const std::vector<ElementFace>& faces = mesh.getOuterFaces();
    std::vector<char> isJoint(mesh.getVertices().size());
    for (const int node : joints)
        isJoint[size_t(node)] = 1;
    for (size_t first = 0, last = 0; first < faces.size(); first = last) {
        const Shape element = (*sets[faces[first].set])[faces[first].element];
        const auto isOfElement = [&](const ElementFace& face) {
            return face.set == faces[first].set && face.element == faces[first].element;
        };
        while (last < faces.size() && isOfElement(faces[last]))
            ++last;
        const bool hasTip = element.getType() == ShapeType::Tetrahedron || element.getType() == ShapeType::Pyramid;
        const double volume = (hasTip ? 3 : 1) * std::abs(element.volume(mesh.getVertices())); // area times height
        std::vector<Triplet> areas;
        for (size_t i = first; i < last; ++i)
            areas.push_back(element.getAreaVectorForFace(faces[i].face, mesh.getVertices()));
        for (size_t i = first; i < last; ++i) {
            const Triplet& own = areas[i - first];
            const double height = volume / std::pow(double(own.length()), 1.5);
            const auto isOpposite = [&](const Triplet& other) {
                constexpr float straight = -0.9f;
                return own.dot(other) < straight * own.length() * other.length();
            };
            const std::span<const LocalNode> corners = element.getFace(faces[i].face);
            const auto isAtJoint = [&](LocalNode corner) { return isJoint[size_t(element.getVertex(corner))] != 0; };
            if (!(height <= thickest) || std::ranges::any_of(areas, isOpposite) ||
                std::ranges::all_of(corners, isAtJoint))
                continue;
            for (const LocalNode corner : corners) {
                const auto node = size_t(element.getVertex(corner));
                depths[node] = 0;
                heights[node] = std::max(heights[node], float(height));
            }
        }
    }
    return heights;
}

// The elements that touch nodes of known depth, in the order of the mesh; but for the first layer not those that have
// no others.
std::vector<Shape> findNextLayer(const Geometry& mesh, const std::vector<float>& depths, bool isFirst) {
    constexpr size_t grain = 1 << 14;
    std::vector<Shape> elements;
    for (const ShapeSet* set : mesh.getElementSets()) {
        std::vector<std::vector<Shape>> blocks(set->size() / grain + 1);
        parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                bool isAny = false, isAll = true;
                for (const int node : set->getVertices(i)) {
                    const bool isKnown = depths[size_t(node)] < FLT_MAX;
                    isAny |= isKnown;
                    isAll &= isKnown;
                }
                if (isAny && (isFirst || !isAll))
                    blocks[begin / grain].push_back((*set)[i]);
            }
        });
        for (const std::vector<Shape>& block : blocks)
            elements.insert(elements.end(), block.begin(), block.end());
    }
    return elements;
}

// Gives a depth to the nodes of these elements that are next to known ones. In a thin element long edges run along the
// layer: nodes that only these reach lie as deep as those beside them.
void addDepths(const std::vector<Shape>& elements, const TripletYOLVector& vertices, std::vector<float>& depths) {
    constexpr float half = 0.5f;
    std::vector<std::pair<int, float>> found;
    const auto lengthOf = [&](int a, int b) { return (vertices[size_t(b)] - vertices[size_t(a)]).length(); };
    const auto take = [&] {
        for (const auto& [node, depth] : found)
            depths[size_t(node)] = std::min(depths[size_t(node)], depth);
    };
    const auto visitOpenEdges = [&](const Shape& element, auto visit) {
        float shortest = FLT_MAX, longest = 0;
        forEdges(element, [&](int a, int b) {
            shortest = std::min(shortest, lengthOf(a, b));
            longest = std::max(longest, lengthOf(a, b));
        });
        const bool isThin = shortest < half * longest;
        forEdges(element, [&](int a, int b) {
            if (depths[size_t(a)] < FLT_MAX && depths[size_t(b)] == FLT_MAX)
                visit(a, b, isThin && lengthOf(a, b) > half * longest);
        });
    };
    for (const Shape& element : elements)
        visitOpenEdges(element, [&](int a, int b, bool isAlong) {
            if (!isAlong)
                found.emplace_back(b, depths[size_t(a)] + lengthOf(a, b));
        });
    take();
    std::vector<int> isNew;
    for (const auto& [node, depth] : found)
        isNew.push_back(node);
    std::ranges::sort(isNew);
    found.clear();
    for (const Shape& element : elements)
        visitOpenEdges(element, [&](int a, int b, bool isAlong) {
            if (isAlong && std::ranges::binary_search(isNew, a))
                found.emplace_back(b, depths[size_t(a)]);
        });
    take();
}

struct Mean {
    double sum = 0, weight = 0;
    void add(double value, double share) {
        sum += value * share;
        weight += share;
    }
    double get() const { return weight > 0 ? sum / weight : 0; }
};

// Means at the few nodes near a side, by their numbers there.
struct NearNodes {
    explicit NearNodes(const std::vector<Shape>& elements, size_t vertexCount) : numbers(vertexCount, -1) {
        for (const Shape& element : elements)
            for (const int node : nodesOf(element))
                if (int& number = numbers[size_t(node)]; number < 0)
                    number = int(count++);
    }
    // Of what nodes have in an element.
    template <class F>
    static double meanOf(const Shape& element, F valueOf) {
        Mean mean;
        for (const int node : nodesOf(element))
            mean.add(valueOf(node), 1);
        return mean.get();
    }

    std::vector<int> numbers;
    size_t count = 0;
};

// Sums over the depths of the elements around a node, for tetrahedra: their slopes come from all that touch them.
struct Moments {
    double count = 0, first = 0, second = 0, third = 0;
    void add(double depth) {
        ++count;
        first += depth;
        second += depth * depth;
        third += depth * depth * depth;
    }
    // Half the square of the depth has it for its slope.
    double depthOfSlope() const {
        const double spread = second - first * first / count;
        return spread > 0 ? (third - first * second / count) / (2 * spread) : first / count;
    }
};

// How deep the places lie for which slopes at the nodes stand.
std::vector<Mean> findSlopeDepths(const std::vector<Shape>& elements, const NearNodes& near,
                                  const TripletYOLVector& vertices, const std::vector<float>& depths,
                                  MeshSides::Values values) {
    std::vector<Moments> samples(near.count);
    std::vector<Mean> slopes(near.count);
    const auto numberOf = [&](int node) { return size_t(near.numbers[size_t(node)]); };
    const auto middleOf = [&](const Shape& element) {
        return NearNodes::meanOf(element, [&](int node) { return double(depths[size_t(node)]); });
    };
    const auto isOnSide = [&](int node) {
        return values == MeshSides::Values::inElementsAndOnSides && depths[size_t(node)] == 0;
    };
    const auto depthOfSlope = [&](const Shape& element) {
        const double middle = middleOf(element);
        if (element.getType() != ShapeType::Tetrahedron) { // half the square of the depth has it for its slope
            const auto placeAt = [&](int node) {
                return samples[numberOf(node)].first / samples[numberOf(node)].count;
            };
            const double mean = NearNodes::meanOf(element, placeAt);
            double spread = 0, rise = 0;
            for (const int node : nodesOf(element)) {
                const double place = placeAt(node) - mean;
                spread += place * place;
                rise += place * samples[numberOf(node)].second / (2 * samples[numberOf(node)].count);
            }
            return spread > 0 ? rise / spread : middle;
        }
        double squares = 0, cubes = 0;
        for (const int node : nodesOf(element)) {
            const auto& [count, first, second, third] = samples[numberOf(node)];
            squares += second - 2 * middle * first + middle * middle * count;
            cubes += third - 3 * middle * second + 3 * middle * middle * first - middle * middle * middle * count;
        }
        return squares > 0 ? middle + cubes / (2 * squares) : middle;
    };
    for (const Shape& element : elements)
        if (values != MeshSides::Values::atVertices)
            for (const int node : nodesOf(element))
                samples[numberOf(node)].add(isOnSide(node) ? 0 : middleOf(element));
    for (const Shape& element : elements) {
        const std::span<const int> nodes = nodesOf(element);
        if (values == MeshSides::Values::atVertices) {
            const double share = std::abs(element.volume(vertices)) / double(nodes.size());
            for (const int node : nodes)
                slopes[numberOf(node)].add(middleOf(element), share);
            continue;
        }
        const Triplet centre = element.calcCentreOfVolume(vertices);
        const double depth = depthOfSlope(element);
        for (const int node : nodes)
            if (const float distance = (vertices[size_t(node)] - centre).length(); distance > 0)
                slopes[numberOf(node)].add(depth, 1 / double(distance));
    }
    for (size_t node = 0; node < near.numbers.size() && values != MeshSides::Values::atVertices; ++node)
        if (near.numbers[node] >= 0 && depths[node] > 0) { // all around it the elements tell the slope
            Mean& slope = slopes[size_t(near.numbers[node])];
            slope = {};
            slope.add(samples[size_t(near.numbers[node])].depthOfSlope(), 1);
        }
    return slopes;
}

struct Step { // from a node to one that lies deeper
    int from, to;
    double weight;
    bool operator<(const Step& o) const { return std::pair(from, to) < std::pair(o.from, o.to); }
};

std::vector<Step> findSteps(const std::vector<Shape>& elements, const TripletYOLVector& vertices,
                            const std::vector<float>& depths) {
    constexpr float rounding = 1e-3f; // where sides meet, nodes lie equally deep
    std::vector<Step> steps;
    for (const Shape& element : elements)
        forEdges(element, [&](int a, int b) {
            const Triplet way = vertices[size_t(b)] - vertices[size_t(a)];
            if (depths[size_t(b)] > depths[size_t(a)] * (1 + rounding) && way.dot(way) > 0)
                steps.push_back({a, b, 1 / double(way.dot(way))});
        });
    tbb::parallel_sort(steps);
    const auto isSame = [](const Step& a, const Step& b) { return a.from == b.from && a.to == b.to; };
    steps.erase(std::unique(steps.begin(), steps.end(), isSame), steps.end());
    for (auto first = steps.begin(); first != steps.end();) {
        const auto last = std::find_if(first, steps.end(), [&](const Step& step) { return step.from != first->from; });
        double sum = 0;
        for (auto step = first; step != last; ++step)
            sum += step->weight;
        for (; first != last; ++first)
            first->weight /= sum;
    }
    return steps;
}

// Marks a node on a side and those above it unless there are so many layers that another side doesn't matter. Layers
// end in gaps, and beside edges.
void markWhereLayersEnd(int side, int layers, const std::vector<char>& levels, auto stepsFrom,
                        std::vector<char>& marks) {
    std::vector<int> above = {side};
    for (int level = 1; level <= layers; ++level) {
        const auto further = stepsFrom(above.back());
        const auto next =
            std::ranges::find_if(further, [&](const Step& step) { return levels[size_t(step.to)] == level; });
        if (next == further.end()) {
            for (const int node : above)
                marks[size_t(node)] = 1;
            return;
        }
        above.push_back(next->to);
    }
}

// For the nodes of a column in a gap: how deep the places lie for which their slopes stand. Depths are counted on
// beyond the middle.
std::vector<double> findSlopeDepths(const NarrowGaps::Column& column, const TripletYOLVector& vertices,
                                    MeshSides::Values values) {
    std::vector<double> depths(1), ofElements, ofNodes;
    for (size_t i = 1; i < column.nodes.size(); ++i) {
        const Triplet way = vertices[size_t(column.nodes[i])] - vertices[size_t(column.nodes[i - 1])];
        depths.push_back(depths.back() + way.length());
    }
    for (int i = 0; i < 2 && column.endsAtJoint; ++i) // layers like the last one lie beyond
        depths.push_back(2 * depths.back() - depths[depths.size() - 2]);
    const size_t layers = depths.size() - 1;
    const auto middleOf = [&](size_t layer) { return (depths[layer] + depths[layer + 1]) / 2; };
    std::vector<Moments> samples(depths.size());
    for (size_t i = 0; i < layers; ++i)
        for (const size_t node : {i, i + 1})
            samples[node].add(middleOf(i));
    if (values == MeshSides::Values::inElementsAndOnSides)
        for (const size_t node : {size_t(0), layers}) {
            samples[node] = {};
            samples[node].add(depths[node]);
        }
    for (size_t i = 0; i < layers; ++i) {
        const Moments &below = samples[i], &above = samples[i + 1];
        const double way = above.first / above.count - below.first / below.count;
        const bool isMiddle = values == MeshSides::Values::atVertices || !(way > 0);
        ofElements.push_back(isMiddle ? middleOf(i)
                                      : (above.second / above.count - below.second / below.count) / (2 * way));
    }
    for (size_t node = 0; node < column.nodes.size(); ++node) {
        Mean mean;
        for (size_t i = node > 0 ? node - 1 : 0; i < std::min(node + 1, layers); ++i)
            mean.add(ofElements[i], values == MeshSides::Values::atVertices ? depths[i + 1] - depths[i] : 1);
        const bool isWithin = values != MeshSides::Values::atVertices && node > 0 && node < layers;
        ofNodes.push_back(isWithin ? samples[node].depthOfSlope() : mean.get());
    }
    return ofNodes;
}

} // namespace

MeshSides::MeshSides(const Geometry& mesh, const std::vector<int>& joints, Values values) {
    // Slopes that come from elements reach farther.
    const int layers = values == Values::atVertices ? 2 : 4, stepsIn = values == Values::atVertices ? 1 : 2;
    if (mesh.hasUndefinedVertices() || !hasThinElements(mesh))
        return;
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<float> depths(vertices.size(), FLT_MAX);
    const std::vector<float> heights = findSides(mesh, joints, depths);
    std::vector<char> levels(vertices.size()); // how many layers lie between a node and a side
    std::vector<Shape> elements;
    for (int layer = 0; layer < layers; ++layer) {
        const std::vector<Shape> next = findNextLayer(mesh, depths, layer == 0);
        addDepths(next, vertices, depths);
        for (const Shape& element : next)
            for (const int node : nodesOf(element))
                if (levels[size_t(node)] == 0 && depths[size_t(node)] > 0 && depths[size_t(node)] < FLT_MAX)
                    levels[size_t(node)] = char(layer + 1);
        elements.insert(elements.end(), next.begin(), next.end());
    }
    const auto placeOf = [](const Shape& element) {
        return std::pair(element.getSet()->getSetNumber(), element.getIndex());
    };
    tbb::parallel_sort(elements, [&](const Shape& a, const Shape& b) { return placeOf(a) < placeOf(b); });
    elements.erase(std::unique(elements.begin(), elements.end()), elements.end());
    const NearNodes near(elements, vertices.size());
    const std::vector<Mean> slopeDepths = findSlopeDepths(elements, near, vertices, depths, values);
    const std::vector<Step> steps = findSteps(elements, vertices, depths);
    const auto stepsFrom = [&](int node) { return std::ranges::equal_range(steps, node, {}, &Step::from); };
    const auto depthAt = [&](int node) { return slopeDepths[size_t(near.numbers[size_t(node)])].get(); };
    std::vector<char> areInGaps(vertices.size());
    for (auto step = steps.begin(); step != steps.end(); step = stepsFrom(step->from).end())
        if (depths[size_t(step->from)] == 0)
            markWhereLayersEnd(step->from, layers, levels, stepsFrom, areInGaps);
    const NarrowGaps gaps(mesh, depths, joints, areInGaps);
    NarrowGaps::Column column;
    std::vector<Part> next, deeper;
    for (auto step = steps.begin(); step != steps.end(); step = stepsFrom(step->from).end()) {
        if (depths[size_t(step->from)] > 0)
            continue;
        next.assign(1, {step->from, 1});
        for (int i = 0; i < stepsIn; ++i) {
            deeper.clear();
            for (const Part& one : next) {
                const auto further = stepsFrom(one.node);
                if (further.empty())
                    deeper.push_back(one);
                for (const Step& on : further)
                    deeper.push_back({on.to, float(one.weight * on.weight)});
            }
            next.swap(deeper);
        }
        constexpr double farthest = 3;
        double own = depthAt(step->from), beyond = 0;
        for (const auto& [node, weight] : next)
            beyond += double(weight) * depthAt(node);
        gaps.findColumn(step->from, column);
        const bool isInGap = column.nodes.size() > 1;
        if (isInGap) {
            const std::vector<double> across = findSlopeDepths(column, vertices, values);
            const size_t inside = std::min(size_t(stepsIn), column.nodes.size() - (column.endsAtJoint ? 1 : 2));
            own = across[0];
            beyond = across[inside];
            next.assign(1, {column.nodes[inside], 1});
        }
        if (!(own > 0 && own < farthest * (beyond - own)))
            continue;
        const double height = heights[size_t(step->from)],
                     share = isInGap ? 1 : std::min((thickest - height) / (thickest - thin), 1.);
        const auto factor = float(share * own / (beyond - own));
        const size_t first = parts_.size();
        parts_.push_back({step->from, factor});
        for (const auto& [node, weight] : next)
            parts_.push_back({node, -factor * weight});
        ends_.push_back({step->from, first, parts_.size()});
    }
    addMiddles(elements, depths);
}

// Some nodes on the side of a polyhedron have none above them: there it goes on as beside them.
void MeshSides::addMiddles(const std::vector<Shape>& elements, const std::vector<float>& depths) {
    std::vector<std::pair<int, size_t>> beside; // nodes, and ends
    const auto findEnd = [&](int node) { return std::ranges::equal_range(ends_, node, {}, &End::node); };
    for (const Shape& element : elements)
        if (element.getType() == ShapeType::Polyhedron)
            forEdges(element, [&](int a, int b) {
                if (depths[size_t(a)] > 0 || depths[size_t(b)] > 0 || !findEnd(a).empty())
                    return;
                if (const auto end = findEnd(b); !end.empty())
                    beside.emplace_back(a, size_t(end.begin() - ends_.begin()));
            });
    std::ranges::sort(beside);
    beside.erase(std::unique(beside.begin(), beside.end()), beside.end());
    for (auto next = beside.begin(); next != beside.end();) {
        const auto same = std::ranges::equal_range(next, beside.end(), next->first, {}, &std::pair<int, size_t>::first);
        const size_t first = parts_.size();
        for (const auto& [node, end] : same)
            for (size_t i = ends_[end].first; i < ends_[end].last; ++i)
                parts_.push_back({parts_[i].node, parts_[i].weight / float(same.size())});
        ends_.push_back({next->first, first, parts_.size()});
        next = same.end();
    }
}

void MeshSides::extend(TripletYOLVector& slopes) const {
    std::vector<Triplet> changes;
    for (const End& end : ends_) {
        Triplet& change = changes.emplace_back();
        bool isKnown = !slopes[size_t(end.node)].isUndefined();
        for (size_t i = end.first; i < end.last; ++i) {
            const Triplet& slope = slopes[size_t(parts_[i].node)];
            isKnown &= !slope.isUndefined();
            change += slope * double(parts_[i].weight);
        }
        if (!isKnown)
            change = {};
    }
    for (size_t i = 0; i < ends_.size(); ++i)
        if (Triplet& slope = slopes[size_t(ends_[i].node)]; !slope.isUndefined())
            slope += changes[i];
}

} // namespace yol
