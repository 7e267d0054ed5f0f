#include "Corvane/src/gradients/GradientsFromElements.h"

#include "Corvane/src/gradients/LayerSlopes.h"
#include "Corvane/src/gradients/SlopesOfCorners.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/DataHandling/OuterFaces.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <tbb/enumerable_thread_specific.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <optional>

namespace yol {

namespace {

// A node of an element, seen from the element's centre.
struct Corner {
    TripletD offset;
    TripletD sum;      // four times what the element adds there
    double volume = 0; // twelve times
};

class Corners {
  public:
    Corners(const Shape& element, const Triplet* vertices) : nodes_(nodesOf(element)) {
        if (nodes_.size() > std::size(few_)) {
            many_.resize(nodes_.size());
            corners_ = many_.data();
        }
        for (size_t i = 0; i < nodes_.size(); ++i)
            middle_ += corners_[i].offset = TripletD(vertices[nodes_[i]]);
        middle_ *= 1.0 / static_cast<double>(nodes_.size());
        for (size_t i = 0; i < nodes_.size(); ++i)
            corners_[i].offset -= middle_;
    }
    Corners(const Corners&) = delete;
    Corners& operator=(const Corners&) = delete;

    Corner& operator[](size_t node) { return corners_[node]; }
    const TripletD& middle() const { return middle_; }
    double volume() const { // twelve times
        double sum = 0;
        for (size_t i = 0; i < nodes_.size(); ++i)
            sum += corners_[i].volume;
        return sum;
    }
    template <class F>
    void addTo(F sumAt) const {
        for (size_t i = 0; i < nodes_.size(); ++i) {
            WeightedSum& sum = sumAt(nodes_[i]);
            sum.sum += Triplet(corners_[i].sum * 0.25);
            sum.weight += static_cast<float>(corners_[i].volume * (1.0 / 12));
        }
    }

  private:
    std::span<const int> nodes_;
    TripletD middle_; // of the nodes
    Corner few_[8];
    std::vector<Corner> many_;
    Corner* corners_ = few_;
};

// Adds the parts of a face and of the element that belong to each corner of the face. This is where gradients spend
// their time: `fixed` is the number of corners where it is known beforehand, else 0.
template <size_t fixed>
inline void addSectors(std::span<const LocalNode> face, Corners& corners, double value) {
    const size_t size = fixed > 0 ? fixed : face.size();
    TripletD mean;
#pragma GCC unroll 4
    for (size_t i = 0; i < size; ++i)
        mean += corners[face[i]].offset;
    mean *= 1.0 / static_cast<double>(size);
#pragma GCC unroll 4
    for (size_t i = 0; i < size; ++i) {
        Corner& corner = corners[face[i]];
        const TripletD &next = corners[face[i + 1 < size ? i + 1 : 0]].offset,
                       &last = corners[face[i > 0 ? i - 1 : size - 1]].offset;
        const TripletD sector = (corner.offset - mean).cross(next - last);
        corner.sum += sector * value;
        corner.volume += mean.dot(sector);
    }
}

void addSectors(std::span<const LocalNode> face, Corners& corners, double value) {
    if (face.size() == 4)
        addSectors<4>(face, corners, value);
    else if (face.size() == 3)
        addSectors<3>(face, corners, value);
    else
        addSectors<0>(face, corners, value);
}

// A scalar, or one component of a vector, in the elements and on the boundaries.
class ElementSource {
  public:
    ElementSource(const Variable& variable, int component, const DomainGeometry& mesh, TROVDIImp& results)
        : variable_(variable), mesh_(mesh), results_(results), elements_(variable, mesh),
          component_(static_cast<size_t>(std::max(component, 0))) {
        const auto* scalar = dynamic_cast<const ScalarVariable*>(&variable);
        if (variable.isVector() && (component < 0 || component > 2))
            throw data::error(SystemMsg("Invalid component from Vector Variable: %1").arg(component));
        if (!variable.isVector() && (!scalar || scalar->isComponent()))
            throw data::error(SystemMsg("Invalid Scalar Variable %1").arg(variable.getName()));
    }

    float operator[](const Shape& element) const {
        return elements_.has(element) ? elements_[element][component_] : UNDEFINED;
    }
    // Calls visit(face polygon, its vertices, value) for all boundary faces that have a value.
    template <class F>
    void forBoundaryFaces(F visit) const {
        for (const BoundaryFaces& boundary : BoundaryFaces::find(mesh_, results_)) {
            const SetValues values(variable_, VarLocation::Face, boundary.getName());
            boundary.forAll([&](size_t i, const Shape& element, int side, const std::vector<size_t>& nodes) {
                if (values.has(i))
                    visit(FacePolygon(element, side, mesh_.getVertices()), nodes, values[i][component_]);
            });
        }
    }

  private:
    const Variable& variable_;
    const DomainGeometry& mesh_;
    TROVDIImp& results_;
    const ElementValues elements_;
    const size_t component_;
};

} // namespace

TripletYOLVector calcScalarGradientElement(const Variable& variable, int component, const DomainGeometry& mesh,
                                           TROVDIImp& results) {
    const ElementSource values(variable, component, mesh, results);
    const UndefinedVertices undefined(mesh);
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const float value = values[element];
        if (!isDefined(value) || undefined.isIn(element))
            return;
        Corners corners(element, mesh.getVertices().data());
        for (int f = 0; f < element.getNumFaces(); ++f)
            addSectors(element.getFace(f), corners, -value);
        corners.addTo([&](int vertex) -> WeightedSum& { return sums[vertex]; });
    };
    SharedArray<WeightedSum> sums = sumAtVertices<WeightedSum>(mesh, add);
    values.forBoundaryFaces([&](const FacePolygon& face, const std::vector<size_t>& nodes, float value) {
        for (size_t i = 0; i < nodes.size(); ++i)
            sums[nodes[i]].sum += Triplet(face.sector(i) * value);
    });
    return divide(sums, Triplet());
}

namespace {

// Calls visit(node, offset from there to the element's centre, value) for the nodes of an element that has a value.
template <class Values, class F>
void visitNodes(const Shape& element, const Values& values, const TripletYOLVector& vertices,
                const UndefinedVertices& undefined, F visit) {
    const float value = values[element];
    const std::span<const int> nodes = nodesOf(element);
    if (!isDefined(value) || undefined.isIn(element))
        return;
    const TripletD first(vertices[size_t(nodes[0])]), centre = wayToCentre(element, vertices, first);
    for (const int node : nodes)
        visit(node, centre - (TripletD(vertices[size_t(node)]) - first), value);
}

// On boundaries the values there count instead of those in the elements.
void takeBoundaryValues(const ElementSource& values, const TripletYOLVector& vertices, SharedArray<Sample>& samples) {
    std::vector<bool> isOnBoundary(vertices.size());
    values.forBoundaryFaces([&](const FacePolygon& face, const std::vector<size_t>& nodes, float value) {
        for (const size_t node : nodes) {
            if (!isOnBoundary[node])
                samples[node] = {};
            isOnBoundary[node] = true;
            samples[node].add(face.centreOfArea() - TripletD(vertices[node]), value);
        }
    });
}

// Moves corners apart that lie in a plane, as they do where a mesh is a single layer: across it nothing changes. False
// when they lie in a line: the faces between them are smaller than `least`.
bool thicken(const Shape& element, const TripletYOLVector& vertices, std::span<ValuedCorner<1>> corners, double least) {
    TripletD across;
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        const auto at = [&](size_t i) { return corners[face[i]].place - corners[face[0]].place; };
        TripletD area;
        for (size_t i = 2; i < face.size(); ++i)
            area += at(i - 1).cross(at(i));
        if (area.length() > across.length())
            across = area;
    }
    if (across.length() <= least)
        return false;
    across *= 1 / across.length();
    const std::span<const int> nodes = nodesOf(element);
    for (size_t i = 0; i < nodes.size(); ++i)
        corners[i].place +=
            across * across.dot(TripletD(vertices[size_t(nodes[i])]) - TripletD(vertices[size_t(nodes[0])]));
    return true;
}

// Whether corners have far less volume between them than they are spread over. Samples do where a thin wall ends at an
// edge: those on the wall are of one side alone, the next ones of both, and they may come to lie beyond each other.
bool areFolded(std::span<const ValuedCorner<1>> corners, double volume) {
    constexpr double least = 4; // where a box has 64, and a prism 27
    const double part = 1 / static_cast<double>(corners.size());
    TripletD mean;
    for (const ValuedCorner<1>& corner : corners)
        mean += corner.place * part;
    LinearFit spread;
    for (const ValuedCorner<1>& corner : corners)
        spread.add(corner.place - mean, 0);
    return volume * volume < least * spread.determinant() * part * part * part;
}

// The slope between the samples at the corners of an element. In a thin layer at a curved wall all samples lie below
// the wall's tangent by the same height as the elements do, and the slope across the layer stays what it is. Those of a
// pyramid may come to lie nearly in a plane, as its tip is no node of the layer: the flatter, the less it counts.
TripletD findSlope(const Shape& element, const TripletYOLVector& vertices, const SharedArray<Sample>& samples,
                   double& share) {
    constexpr double flatness = 1e-10; // thinner than any layer whose places the mesh can tell
    constexpr double onWall = 0.25;    // the volume between the samples of a pyramid there, as a part of its own
    constexpr double least = 0.01;     // some share has each, as all around a node may be like it
    const std::span<const int> nodes = nodesOf(element);
    ValuedCorner<1> few[8];
    ValuedCorners<1> many(nodes.size() > std::size(few) ? nodes.size() : 0);
    const std::span corners(many.empty() ? few : many.data(), nodes.size());
    const TripletD first(vertices[size_t(nodes[0])]);
    double longest = 0;
    bool isWhole = true;
    for (size_t i = 0; i < nodes.size(); ++i) {
        const Sample& sample = samples[size_t(nodes[i])];
        const TripletD place = TripletD(vertices[size_t(nodes[i])]) - first + sample.offset;
        corners[i] = {place, {sample.value}};
        isWhole &= sample.weight > 0;
        const TripletD way = place - corners[0].place;
        longest = std::max(longest, way.dot(way));
    }
    longest = std::sqrt(longest);
    double volume = 0;
    TripletD slope[1];
    const auto solve = [&] {
        ElementSlopes<1> faces;
        if (!visitFixedType(element.getType(), [&]<ShapeType type>() {
                faces = sumFaces<type, 1>(corners.data());
                return true;
            }))
            faces = sumFaces<1>(element, corners);
        if (element.getType() == ShapeType::Pyramid)
            if (const double whole = onWall * std::abs(double(element.volume(vertices))); whole > 0)
                share = std::clamp(std::abs(faces.volume()) / whole, least, 1.);
        volume = faces.volume();
        return std::abs(volume) > flatness * longest * longest * longest && faces.solve(slope);
    };
    if (!isWhole || (!solve() && !(thicken(element, vertices, corners, flatness * longest * longest) && solve())) ||
        areFolded(corners, volume)) {
        ValuedCorners<1> known;
        for (size_t i = 0; i < nodes.size(); ++i)
            if (samples[size_t(nodes[i])].weight > 0)
                known.push_back(corners[i]);
        fitSlopes<1>(known, slope);
    }
    return slope[0];
}

bool hasAny(const Shape& element, std::span<const char> marks) {
    return std::ranges::any_of(nodesOf(element), [&](int node) { return marks[size_t(node)] != 0; });
}

// Brings the slopes in elements to their nodes, for those that are marked. find(element, take) calls take(slope at) for
// an element that has one, with a function of the node and the way there from the element's centre.
template <class F>
TripletYOLVector spread(const Geometry& mesh, std::span<const char> marks, JointSums& joints, F find) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const UndefinedVertices undefined(mesh);
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        if (!hasAny(element, marks) || undefined.isIn(element))
            return;
        const TripletD first(vertices[size_t(element.getVertex(0))]);
        find(element, [&](auto slopeAt, double share) {
            const bool isEven = element.getType() != ShapeType::Polyhedron && element.getType() != ShapeType::Pyramid;
            const TripletD centre = isEven ? wayToMeanOfNodes(element, vertices, first) // near enough to tell distances
                                           : wayToCentre(element, vertices, first);
            for (const int node : nodesOf(element)) {
                const TripletD way = TripletD(vertices[size_t(node)]) - first - centre;
                addByDistance(Triplet(slopeAt(node, way)), way, sums[node], share);
            }
        });
    };
    const SharedArray<WeightedSum> sums = sumAtVertices<WeightedSum>(mesh, add);
    joints.sums.clear();
    for (const int node : joints.nodes)
        joints.sums.push_back(sums[static_cast<size_t>(node)]);
    return divide(sums, Triplet::undefined()); // where no element uses the node
}

} // namespace

void collectSamples(const Variable& variable, int component, const DomainGeometry& mesh, TROVDIImp& results,
                    JointSums& joints) {
    const ElementSource values(variable, component, mesh, results);
    const UndefinedVertices undefined(mesh);
    std::vector<bool> isShared(mesh.getVertices().size());
    for (const int node : joints.nodes)
        isShared[static_cast<size_t>(node)] = true;
    joints.samples.assign(joints.nodes.size(), {});
    const auto isAtJoint = [&](int node) { return isShared[static_cast<size_t>(node)]; };
    const auto add = [&](int node, const TripletD& offset, float value) {
        if (isAtJoint(node))
            joints.samples[size_t(std::ranges::lower_bound(joints.nodes, node) - joints.nodes.begin())].add(offset,
                                                                                                            value);
    };
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size() && !joints.nodes.empty(); ++i)
            if (std::ranges::any_of(set->getVertices(i), isAtJoint))
                visitNodes((*set)[i], values, mesh.getVertices(), undefined, add);
}

namespace {

// One in each element.
class ListedValues {
  public:
    ListedValues(std::span<const float> values, const Geometry& mesh) : values_(values), elements_(mesh) {}
    float operator[](const Shape& element) const { return values_[elements_.numberOf(element)]; }

  private:
    const std::span<const float> values_;
    const NumberedElements elements_;
};

// Nodes around which the elements don't close a surface, or lie in layers that have slopes of their own.
template <class Values>
ScratchList<char> markOpenNodes(const Values& values, const Geometry& mesh, const LayerSlopes& layers) {
    ScratchList<char> marks = makeScratchList(mesh.getVertices().size(), char(0));
    const auto mark = [&](int node) { std::atomic_ref(marks[size_t(node)]).store(1, std::memory_order_relaxed); };
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    for (const ElementFace& side : mesh.getOuterFaces()) {
        const Shape element = (*sets[side.set])[side.element];
        for (const LocalNode corner : element.getFace(side.face))
            mark(element.getVertex(corner));
    }
    const UndefinedVertices undefined(mesh);
    for (const ShapeSet* set : sets)
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const Shape element = (*set)[i]; !isDefined(values[element]) || undefined.isIn(element))
                    std::ranges::for_each(nodesOf(element), mark);
        });
    for (size_t node = 0; node < marks.size() && !layers.empty(); ++node)
        if (layers.shareAt(int(node)) > 0)
            marks[node] = 1;
    return marks;
}

// Those that the elements around marked nodes need.
template <class Values>
SharedArray<Sample> sumSamples(const Values& values, const Geometry& mesh, std::span<const char> marks) {
    const UndefinedVertices undefined(mesh);
    const ScratchList<char> isWanted = addNeighbours(mesh, marks);
    return sumAtVertices<Sample>(mesh, [&](const Shape& element, size_t, size_t, VertexSums<Sample>& sums) {
        if (hasAny(element, isWanted))
            visitNodes(element, values, mesh.getVertices(), undefined,
                       [&](int node, const TripletD& offset, float value) { sums[node].add(offset, value); });
    });
}

// The slopes at marked nodes, between the samples, which become means.
template <class Values>
TripletYOLVector findSlopes(const Values& values, const Geometry& mesh, std::span<const char> marks,
                            const LayerSlopes& layers, SharedArray<Sample>& samples, JointSums& joints) {
    parallelFor(samples.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (Sample& sample = samples[i]; sample.weight > 0) {
                sample.offset *= 1 / sample.weight;
                sample.value /= sample.weight;
            }
    });
    const auto valueOf = [&](const Shape& element) { return values[element]; };
    return spread(mesh, marks, joints, [&](const Shape& element, auto take) {
        if (!isDefined(values[element]))
            return;
        double share = 1;
        const TripletD slope = findSlope(element, mesh.getVertices(), samples, share);
        if (const std::optional<Quadratic> field = layers.find(element, valueOf))
            take([&](int node,
                     const TripletD& way) { return slope + (field->slopeAt(way) - slope) * layers.shareAt(node); },
                 share);
        else
            take([&](int, const TripletD&) { return slope; }, share);
    });
}

// The parts of an element that belong to its nodes: the areas of their sides within the element, which look away from
// the node.
template <ShapeType type>
class InnerSides : public FixedCorners<type> {
  public:
    using Corners = FixedCorners<type>;

    InnerSides(const int* nodes, const Triplet* vertices) : Corners(nodes, vertices) {
        addFaces(std::make_index_sequence<Corners::table.faces>());
    }

    std::array<TripletD, Corners::size> areas{};
    double volume = 0; // three times

  private:
    template <size_t... faces>
    [[gnu::always_inline]] void addFaces(std::index_sequence<faces...>) {
        (addFace<faces>(), ...);
    }
    // An element's own faces and these sides are the whole surface of a part.
    template <size_t face>
    [[gnu::always_inline]] void addFace() {
        const auto [middleOfFace, sectors] = this->template divide<face>();
#pragma GCC unroll 4
        for (size_t i = 0; i < sectors.size(); ++i) {
            areas[Corners::table.faceNodes[face][i]] -= sectors[i];
            volume += middleOfFace.dot(sectors[i]);
        }
    }
};

// What an element adds to the surfaces around its nodes.
template <class Values>
void addSurfaces(const Shape& element, const Values& values, const TripletYOLVector& vertices,
                 VertexSums<SurfaceSums>& sums) {
    const float value = values[element];
    if (!isDefined(value))
        return;
    const std::span<const int> nodes = nodesOf(element);
    const auto add = [&](const TripletD& middle, double volume, auto offsetOf, auto areaOf) {
        const TripletD centre = wayToCentre(element, vertices, middle);
        const double side = volume < 0 ? -1 : 1; // it may be inverted
        for (size_t i = 0; i < nodes.size(); ++i)
            sums[nodes[i]].add(areaOf(i) * side, centre - offsetOf(i), value);
    };
    const bool isFixed = visitFixedType(element.getType(), [&]<ShapeType type>() {
        const InnerSides<type> sides(nodes.data(), vertices.data());
        add(
            sides.middle, sides.volume, [&](size_t i) { return sides.offsets[i]; },
            [&](size_t i) { return sides.areas[i]; });
        return true;
    });
    if (isFixed)
        return;
    Corners corners(element, vertices.data());
    for (int f = 0; f < element.getNumFaces(); ++f)
        addSectors(element.getFace(f), corners, -0.25);
    add(
        corners.middle(), corners.volume(), [&](size_t i) { return corners[i].offset; },
        [&](size_t i) { return corners[i].sum; });
}

// Completes the slopes, of which those at marked nodes are known.
template <class Values>
void findSlopesBySurfaces(const Values& values, const Geometry& mesh, const LayerSlopes& layers,
                          TripletYOLVector& slopes, JointSums& joints) {
    const UndefinedVertices undefined(mesh);
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<SurfaceSums>& sums) {
        if (!undefined.isIn(element))
            addSurfaces(element, values, mesh.getVertices(), sums);
    };
    tbb::enumerable_thread_specific<ScratchList<SurfaceSums>> rooms; // of one range after the other
    const auto makeRoom = [&](size_t begin, size_t end) {
        ScratchList<SurfaceSums>& room = rooms.local();
        room.resize(std::max(room.size(), end - begin));
        return room.data();
    };
    joints.surfaces.resize(joints.nodes.size());
    Triplet* const found = slopes.data();
    sumAtVertices<SurfaceSums>(mesh, add, makeRoom, [&](size_t begin, size_t end, SurfaceSums* sums) {
        for (size_t i = begin; i < end && !layers.empty(); ++i)
            sums[i - begin].share = layers.shareAt(int(i));
        for (size_t i = begin; i < end; ++i)
            found[i] = sums[i - begin].findSlope(found[i]);
        for (auto node = std::ranges::lower_bound(joints.nodes, int(begin));
             node != joints.nodes.end() && *node < int(end); ++node)
            joints.surfaces[size_t(node - joints.nodes.begin())] = sums[size_t(*node) - begin];
    });
}

template <class Values, class F>
TripletYOLVector calculate(const Values& values, const Geometry& mesh, JointSums& joints, F completeSamples) {
    const LayerSlopes layers(mesh);
    const ScratchList<char> marks = markOpenNodes(values, mesh, layers);
    TripletYOLVector slopes;
    {
        SharedArray<Sample> samples = sumSamples(values, mesh, marks);
        completeSamples(samples);
        slopes = findSlopes(values, mesh, marks, layers, samples, joints);
    }
    findSlopesBySurfaces(values, mesh, layers, slopes, joints);
    return slopes;
}

} // namespace

TripletYOLVector calcScalarGradientElementLS(const Variable& variable, int component, const DomainGeometry& mesh,
                                             TROVDIImp& results, JointSums& joints) {
    const ElementSource values(variable, component, mesh, results);
    return calculate(values, mesh, joints, [&](SharedArray<Sample>& samples) {
        for (size_t i = 0; i < joints.samples.size(); ++i)
            samples[static_cast<size_t>(joints.nodes[i])] = joints.samples[i];
        for (const auto& [node, beyond] : joints.beyond) {
            Sample& own = samples[static_cast<size_t>(node)];
            const double part = own.weight / beyond.weight;
            own += {beyond.offset * part, beyond.value * part, own.weight};
        }
        if (!variable.getFaceSetNames().empty())
            takeBoundaryValues(values, mesh.getVertices(), samples);
    });
}

TripletYOLVector calcScalarGradientElementLS(std::span<const float> values, const Geometry& mesh) {
    JointSums none;
    return calculate(ListedValues(values, mesh), mesh, none, [](const SharedArray<Sample>&) {});
}

} // namespace yol
