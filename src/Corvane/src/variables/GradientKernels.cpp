/*
 * Calculates the gradient of a scalar at the vertices of a mesh, from values at the vertices or in
 * the elements. For both there are sums over the faces of elements and least-squares fits of a
 * linear function. An element adds its share to sums at its own nodes by way of sumAtVertices, and
 * these are divided or solved once they are complete. Functions that take JointSums exchange sums
 * or fits at the nodes listed there, which have to be sorted. collectFits belongs before
 * calcScalarGradientElementLS, which puts the fits from the joints in place of its own.
 */
#include "Corvane/src/variables/GradientKernels.h"

#include "Corvane/src/store/ElementValues.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/FixedElement.h"
#include "yol/Geometry/VertexSums.h"

#include <algorithm>
#include <cfloat>
#include <ranges>

namespace yol {

namespace {

// Values at vertices, of which some may be undefined or missing.
class VertexValues {
  public:
    // Reads the list in place, so the list has to outlive this object. The stride allows for
    // values that lie apart: with a stride of 3, vertex 5 is data_[15].
    explicit VertexValues(const FloatYOLVector& values)
        : data_(values.data()), stride_(values.stride()), size_(values.size()) {}

    float operator[](int vertex) const { return data_[static_cast<size_t>(vertex) * stride_]; }
    // A negative number turns into a huge one in the cast and so counts as missing, like a vertex
    // past the end of a short list.
    bool has(int vertex) const { return static_cast<size_t>(vertex) < size_ && isDefined((*this)[vertex]); }
    // Of those vertices that have a value; undefined when none has.
    double mean(std::span<const int> vertices) const {
        return mean(vertices, [](int vertex) { return vertex; });
    }
    double mean(std::span<const LocalNode> face, const int* nodes) const {
        return mean(face, [nodes](LocalNode local) { return nodes[local]; });
    }
    // Elements may give a gradient also to those of their nodes that lack a value; this takes it
    // away again.
    void leaveOutUndefined(TripletYOLVector& gradients) const {
        parallelFor(gradients.size(), 1 << 16, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (!has(static_cast<int>(i)))
                    gradients[i] = Triplet::undefined();
        });
    }

  private:
    template <class Places, class F>
    double mean(const Places& places, F vertexAt) const {
        double sum = 0;
        int count = 0;
        for (const auto place : places)
            if (const int vertex = vertexAt(place); has(vertex)) {
                sum += (*this)[vertex];
                ++count;
            }
        // Exactly UNDEFINED when there is nothing, so callers may compare with it. For 2,
        // undefined and 4 the mean is 6 / 2 = 3.
        return count == 0 ? double(UNDEFINED) : sum / count;
    }

    const float* data_;
    size_t stride_;
    size_t size_;
};

std::span<const int> nodesOf(const Shape& element) {
    return element.getSet()->getVertices(element.getIndex());
}

// Elements without a place somewhere are left out. Most meshes have none.
class UndefinedVertices {
  public:
    explicit UndefinedVertices(const Geometry& mesh) : mesh_(mesh), hasAny_(mesh.hasUndefinedVertices()) {}
    bool isIn(const Shape& element) const { return hasAny_ && element.calcCentroid(mesh_.getVertices()).isUndefined(); }

  private:
    const Geometry& mesh_;
    const bool hasAny_;
};

// A node of an element, seen from the element's centre.
struct Corner {
    TripletD offset;
    // The part of a face at a corner is a quadrilateral with the diagonals corner - mean and (next
    // - last) / 2. Half their cross product is its area, a quarter of what addSectors calculates.
    // The pyramid from the centre to it has a third of area times height, hence the twelfth. addTo
    // divides by both.
    TripletD sum;      // four times what the element adds there
    double volume = 0; // twelve times
};

// Collects what addSectors finds for the nodes of one element; addElement uses the offsets alone.
// Up to eight corners fit in the object itself, and more are allocated.
class Corners {
  public:
    Corners(const Shape& element, const Triplet* vertices) : nodes_(nodesOf(element)) {
        if (nodes_.size() > std::size(few_)) {
            many_.resize(nodes_.size());
            corners_ = many_.data();
        }
        // Places become offsets in a second loop, once the centre is known. The volumes in
        // addSectors need the centre as their origin, and small offsets lose fewer digits than
        // places far from zero.
        TripletD centre;
        for (size_t i = 0; i < nodes_.size(); ++i)
            centre += corners_[i].offset = TripletD(vertices[nodes_[i]]);
        centre *= 1.0 / static_cast<double>(nodes_.size());
        for (size_t i = 0; i < nodes_.size(); ++i)
            corners_[i].offset -= centre;
    }
    // corners_ may point to few_ in the same object, so a copy would point into the original.
    Corners(const Corners&) = delete;
    Corners& operator=(const Corners&) = delete;

    Corner& operator[](size_t node) { return corners_[node]; }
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
        // On top of a cube from -1 to 1, the corner (1, 1, 1) between (-1, 1, 1) and (1, -1, 1)
        // gives (1, 1, 0) x (-2, 2, 0) = (0, 0, 4), four times a quarter of that side. mean.dot
        // gives 4 as well. The three sides at the corner make 12, and a twelfth of that is 1, an
        // eighth of the cube's volume.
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

// The nearer a vertex lies to the middle of the element, the more the element's gradient counts there.
void addByDistance(const Triplet& gradient, const TripletD& offset, WeightedSum& sum) {
    // The weight is one over the distance: a node at 0.5 gets 2, one at 2 gets 0.5. A node right
    // at the centre is left out, as it would divide by zero.
    if (const double length = offset.length(); length > 0) {
        sum.sum += gradient * (1 / length);
        sum.weight += static_cast<float>(1 / length);
    }
}

} // namespace

// --- From values at the vertices

namespace {

// What an element of any kind adds. Vertices where a field has no value are left out. A polyhedron may have
// nodes in the middle of its sides, or that point into it as at the edge of a step: there its faces don't tell the
// slope in all directions, and the node takes its share of the whole.
template <size_t fields>
void addElement(const Shape& element, const Triplet* vertices, const std::array<VertexValues, fields>& values,
                auto& sums) {
    // For a linear field such as 3x, mean.of - whole.of is 3 times the x of place. The sums of a
    // node are then 3 times its moments for x, and solving gives (3, 0, 0) whatever the shape of
    // the element. That is why moments are collected beside the sums.
    const std::span<const int> nodes = nodesOf(element);
    Corners corners(element, vertices);
    struct Mean {
        TripletD place;
        std::array<double, fields> of{};
        int count = 0;
    };
    const auto meanOf = [&](const auto& places) {
        Mean mean;
        for (const size_t i : places) {
            // A node that lacks one field counts for none of them, so that place and all the means
            // are taken over the same nodes.
            if (!std::ranges::all_of(values, [&](const VertexValues& field) { return field.has(nodes[i]); }))
                continue;
            mean.place += corners[i].offset;
            for (size_t field = 0; field < fields; ++field)
                mean.of[field] += values[field][nodes[i]];
            ++mean.count;
        }
        const double part = mean.count > 0 ? 1.0 / mean.count : 0;
        mean.place *= part;
        for (double& value : mean.of)
            value *= part;
        return mean;
    };
    const Mean whole = meanOf(std::views::iota(size_t{0}, nodes.size()));
    using Sums = std::remove_cvref_t<decltype(sums[0])>;
    // Kept for each thread to spare an allocation per element; assign clears what the last element
    // has left.
    thread_local std::vector<Sums> ofNodes;
    ofNodes.assign(nodes.size(), {});
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        const Mean mean = meanOf(face);
        if (mean.count == 0)
            continue;
        const TripletD place = mean.place - whole.place;
        // The middle is that of all corners, while mean.place is that of the corners with values:
        // the areas depend on the shape alone.
        TripletD middle;
        for (const LocalNode node : face)
            middle += corners[node].offset;
        middle *= 1.0 / static_cast<double>(face.size());
        for (size_t i = 0; i < face.size(); ++i) {
            const TripletD &next = corners[face[i + 1 < face.size() ? i + 1 : 0]].offset,
                           &last = corners[face[i > 0 ? i - 1 : face.size() - 1]].offset;
            const TripletD sector = (corners[face[i]].offset - middle).cross(next - last) * 0.25;
            Sums& sum = ofNodes[face[i]];
            for (size_t field = 0; field < fields; ++field)
                sum.of[field] += Triplet(sector * (mean.of[field] - whole.of[field]));
            for (size_t axis = 0; axis < 3; ++axis)
                sum.moments[axis] += Triplet(sector * place[axis]);
        }
    }
    Sums mean{};
    for (const Sums& sum : ofNodes)
        mean += sum;
    mean *= 1 / float(nodes.size());
    for (size_t i = 0; i < nodes.size(); ++i)
        sums[nodes[i]] += ofNodes[i].hasAllDirections() ? ofNodes[i] : mean;
}

// A side that has shrunk to a point makes the element a pyramid, whose tip is no corner like others.
template <ShapeType type>
bool hasShrunkSide(const int* nodes, const Triplet* vertices) {
    constexpr float smallest = 1e-8f; // of the square of the longest diagonal
    constexpr const ElementTable& table = shapeTable(type);
    float shortest = FLT_MAX, longest = 0;
    for (size_t face = 0; face < table.faces; ++face) {
        // The diagonal vanishes when a side shrinks to a point, while a side that shrinks to an
        // edge keeps it. Squares are compared, so 1e-8 stands for a ten-thousandth of the length:
        // with a longest diagonal of 1, a side counts as a point up to a diagonal of 0.0001.
        const Triplet diagonal = vertices[nodes[table.faceNodes[face][2]]] - vertices[nodes[table.faceNodes[face][0]]];
        const float square = diagonal.dot(diagonal);
        shortest = std::min(shortest, square);
        longest = std::max(longest, square);
    }
    return shortest <= smallest * longest;
}

// The same for an element whose vertices all have values; false when they haven't.
template <ShapeType type, size_t fields>
bool addFixedElement(const int* nodes, const Triplet* vertices, const std::array<VertexValues, fields>& values,
                     auto& sums) {
    using Element = FixedElement<type, fields>;
    // All reasons to refuse an element come before the first addition. The caller passes a refused
    // one to addElement, which adds it as a whole, so anything added here already would count
    // twice.
    for (const VertexValues& field : values)
        for (size_t i = 0; i < Element::size; ++i)
            if (!field.has(nodes[i]))
                return false;
    if constexpr (type == ShapeType::Hexahedron)
        if (hasShrunkSide<type>(nodes, vertices))
            return false;
    const Element element(nodes, vertices, [&](size_t field, int vertex) { return values[field][vertex]; });
#pragma GCC unroll 8
    for (size_t i = 0; i < Element::size; ++i) {
        auto& sum = sums[nodes[i]];
        for (size_t field = 0; field < fields; ++field)
            sum.of[field] += Triplet(element.sum(field, i));
#pragma GCC unroll 3
        for (size_t axis = 0; axis < 3; ++axis)
            sum.moments[axis] += Triplet(element.moment(axis, i));
    }
    return true;
}

template <size_t fields>
std::array<TripletYOLVector, fields> calcGradientsAtVertices(const std::array<VertexValues, fields>& values,
                                                             const Geometry& mesh,
                                                             const std::array<JointSums*, fields>& joints) {
    using Sums = GradientSums<fields>;
    const Triplet* const vertices = mesh.getVertices().data();
    const UndefinedVertices undefined(mesh);
    const auto addFast = [&](const Shape& element, auto& sums) {
        // False for a kind of element without a fixed version as well as for a refused one; both
        // then go to addElement.
        return visitFixedType(element.getSet()->getType(), [&]<ShapeType type>() {
            return addFixedElement<type>(nodesOf(element).data(), vertices, values, sums);
        });
    };
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<Sums>& sums) {
        if (!undefined.isIn(element) && !addFast(element, sums))
            addElement(element, vertices, values, sums);
    };
    std::array<TripletYOLVector, fields> gradients;
    for (TripletYOLVector& list : gradients)
        list.redefine(FieldValues(mesh.getVertices().size() * 3));
    for (JointSums* joint : joints)
        joint->sums.resize(joint->nodes.size());
    std::array<Triplet*, fields> places;
    std::ranges::transform(gradients, places.begin(), [](TripletYOLVector& list) { return list.data(); });
    sumAtVertices<Sums>(
        mesh, add, [](size_t begin, size_t end) { return std::make_unique_for_overwrite<Sums[]>(end - begin); },
        [&](size_t begin, size_t end, const Sums* sums) {
            // The sums start at begin: in a block from 1000 to 2000, vertex 1500 is sums[500].
            // They are at hand just within this call, so solving and copying for the joints both
            // happen here.
            for (size_t i = begin; i < end; ++i) {
                const std::array<Triplet, fields> solved = sums[i - begin].solve();
                for (size_t field = 0; field < fields; ++field)
                    places[field][i] = solved[field];
            }
            for (size_t field = 0; field < fields; ++field) {
                const std::vector<int>& nodes = joints[field]->nodes;
                // With the nodes {3, 900, 1200, 2500}, the block from 1000 to 2000 starts at 1200
                // and stops before 2500, so it writes entry 2 alone. Unsorted nodes would be
                // missed.
                for (auto node = std::ranges::lower_bound(nodes, int(begin)); node != nodes.end() && *node < int(end);
                     ++node)
                    joints[field]->sums[size_t(node - nodes.begin())] = sums[size_t(*node) - begin].get(field);
            }
        });
    for (size_t field = 0; field < fields; ++field)
        values[field].leaveOutUndefined(gradients[field]);
    return gradients;
}

} // namespace

TripletYOLVector calcScalarGradientVertex(const FloatYOLVector& values, const Geometry& mesh, JointSums& joints) {
    return std::move(calcGradientsAtVertices<1>({VertexValues(values)}, mesh, {&joints})[0]);
}

std::array<TripletYOLVector, 3> calcScalarGradientsVertex(const std::array<const FloatYOLVector*, 3>& values,
                                                          const Geometry& mesh, std::array<JointSums, 3>& joints) {
    // In this common pass a vertex counts where all three fields have a value, whereas the
    // gradients at the end are made undefined by each field for itself.
    return calcGradientsAtVertices<3>({VertexValues(*values[0]), VertexValues(*values[1]), VertexValues(*values[2])},
                                      mesh, {&joints[0], &joints[1], &joints[2]});
}

TripletYOLVector calcScalarGradientCells(const FloatYOLVector& given, const Geometry& mesh) {
    const VertexValues values(given);
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const int* const nodes = element.getVertices();
        std::vector<double> shares;
        const double volume = element.getSectorVolumes(mesh.getVertices(), shares);
        if (volume == 0)
            return;
        TripletD flux;
        for (int f = 0; f < element.getNumFaces(); ++f)
            if (const double onFace = values.mean(element.getFace(f), nodes); onFace != UNDEFINED)
                flux += TripletD(element.getAreaVectorForFace(f, mesh.getVertices())) * onFace;
        // With 3x in a unit cube, the side at x = 1 gives (3, 0, 0), the one at x = 0 gives
        // nothing, and the others cancel out in pairs. Divided by the volume 1, this is the
        // gradient (3, 0, 0).
        const TripletD gradient = flux * (1 / volume);
        // The smaller a corner's share of the volume, the more the element's gradient counts
        // there. Shares of zero are passed over, as they can't be divided by.
        for (size_t i = 0; i < shares.size(); ++i)
            if (shares[i] != 0) {
                sums[nodes[i]].sum += Triplet(gradient * (1 / shares[i]));
                sums[nodes[i]].weight += static_cast<float>(1 / shares[i]);
            }
    };
    TripletYOLVector gradients = divide(sumAtVertices<WeightedSum>(mesh, add), Triplet());
    values.leaveOutUndefined(gradients);
    return gradients;
}

TripletYOLVector calcScalarGradientVertexLS(const FloatYOLVector& given, const Geometry& mesh) {
    const VertexValues values(given);
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const Triplet centre = element.calcCentroid(vertices);
        // The mean of the nodes stands for the value at the centre, so the fit passes through the
        // centre and the three slopes are its unknowns.
        const double middle = values.mean(nodesOf(element));
        if (centre.isUndefined() || middle == UNDEFINED)
            return;
        const auto offset = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]) - TripletD(centre); };
        LinearFit fit;
        for (const int node : nodesOf(element))
            if (values.has(node))
                fit.add(offset(node), values[node] - middle);
        TripletD gradient;
        // Nodes that don't spread in all directions can't settle the slopes, and the element then
        // adds nothing.
        if (!fit.solve(gradient))
            return;
        // Nodes without a value get no weight here and so come out of divide undefined, which
        // makes leaveOutUndefined needless.
        for (const int node : nodesOf(element))
            if (values.has(node))
                addByDistance(Triplet(gradient), offset(node), sums[node]);
    };
    return divide(sumAtVertices<WeightedSum>(mesh, add), Triplet::undefined());
}

// --- From values in the elements

namespace {

// A scalar, or one component of a vector, in the elements and on the boundaries.
class ElementSource {
  public:
    ElementSource(const Variable& variable, int component, const DomainGeometry& mesh, TROVDIImp& results)
        : variable_(variable), mesh_(mesh), results_(results), elements_(variable, mesh),
          component_(static_cast<size_t>(std::max(component, 0))) {
        // For a plain scalar the number of the component doesn't matter here, and -1 becomes 0. A
        // scalar that is itself a component is refused: its vector has to be given instead, with
        // an index from 0 to 2.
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
                    visit(FacePolygon(element.getFace(side), element.getVertices(), mesh_.getVertices().data()), nodes,
                          values[i][component_]);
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
        // The part of an element at a node has a closed surface, so its area inside the element is
        // minus that of its sectors on the faces: hence -value. Between unit cubes with the values
        // 1 and 3 along x, a shared corner gets -1/4 from the first and 3/4 from the second.
        // Divided by their volumes, 1/8 + 1/8, this makes 2, the difference over the distance 1.
        for (int f = 0; f < element.getNumFaces(); ++f)
            addSectors(element.getFace(f), corners, -value);
        corners.addTo([&](int vertex) -> WeightedSum& { return sums[vertex]; });
    };
    SharedArray<WeightedSum> sums = sumAtVertices<WeightedSum>(mesh, add);
    // Around an outer vertex the surface is still open at the boundary, and these sectors close it
    // with the boundary's own value. The weights stay as they are, as the elements have given
    // their volumes already.
    values.forBoundaryFaces([&](const FacePolygon& face, const std::vector<size_t>& nodes, float value) {
        for (size_t i = 0; i < nodes.size(); ++i)
            sums[nodes[i]].sum += Triplet(face.sector(i) * value);
    });
    return divide(sums, Triplet());
}

namespace {

// Without values on the boundaries the elements around an outer vertex lie in a plane and don't tell its value. So each
// element takes its gradient from all elements that it touches.
TripletYOLVector fitToNeighbours(const ElementSource& values, const SharedArray<VertexFit>& fits, const Geometry& mesh,
                                 JointSums& joints) {
    constexpr double faintly = 1e-3; // the corners count, so that nothing changes across a single layer of elements
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const float value = values[element];
        const Triplet centre = element.calcCentroid(vertices);
        if (!isDefined(value) || centre.isUndefined())
            return;
        const auto offset = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]) - TripletD(centre); };
        LinearFit fit;
        for (const int node : nodesOf(element)) {
            // Moves what the vertex has collected to this element's centre. In a grid of hexahedra
            // a neighbour across a side shares four nodes and so counts four times, one across an
            // edge twice, and one at a corner once.
            fits[static_cast<size_t>(node)].addTo(fit, offset(node), value);
            // A thousandth of the offset makes a millionth in the squares of the fit, so these
            // points matter just where the elements leave a direction open.
            fit.add(offset(node) * faintly, 0);
        }
        if (TripletD gradient; fit.solve(gradient, 0))
            for (const int node : nodesOf(element))
                addByDistance(Triplet(gradient), offset(node), sums[node]);
    };
    const SharedArray<WeightedSum> sums = sumAtVertices<WeightedSum>(mesh, add);
    // Puts the result into the form of sums and moments. With the weight on the diagonal, solving
    // is the same as dividing: the sum (6, 0, 0) with the weight 2 gives (3, 0, 0).
    joints.sums.clear();
    for (const int node : joints.nodes) {
        const auto& [sum, weight] = sums[static_cast<size_t>(node)];
        joints.sums.push_back({{sum}, {{weight, 0, 0}, {0, weight, 0}, {0, 0, weight}}});
    }
    return divide(sums, Triplet::undefined()); // where no element uses the node
}

// The elements around a vertex.
template <class F>
void addElement(const Shape& element, const ElementSource& values, const TripletYOLVector& vertices, F fitAt) {
    // Stores the element's centre as seen from the vertex. fitAt may return null for a node that
    // isn't wanted.
    const float value = values[element];
    const Triplet centre = element.calcCentroid(vertices);
    if (isDefined(value) && !centre.isUndefined())
        for (const int node : nodesOf(element))
            if (VertexFit* fit = fitAt(node))
                fit->add(TripletD(centre) - TripletD(vertices[static_cast<size_t>(node)]), value);
}

} // namespace

void collectFits(const Variable& variable, int component, const DomainGeometry& mesh, TROVDIImp& results,
                 JointSums& joints) {
    const ElementSource values(variable, component, mesh, results);
    // Flags for all vertices spare a search in the list for each node of each element.
    std::vector<bool> isShared(mesh.getVertices().size());
    for (const int node : joints.nodes)
        isShared[static_cast<size_t>(node)] = true;
    joints.fits.assign(joints.nodes.size(), {});
    const auto isAtJoint = [&](int node) { return isShared[static_cast<size_t>(node)]; };
    // fits[i] belongs to nodes[i], and the place is found by halving, which needs sorted nodes.
    const auto fitAt = [&](int node) {
        return isAtJoint(node)
                   ? &joints.fits[size_t(std::ranges::lower_bound(joints.nodes, node) - joints.nodes.begin())]
                   : nullptr;
    };
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size() && !joints.nodes.empty(); ++i)
            if (std::ranges::any_of(set->getVertices(i), isAtJoint))
                addElement((*set)[i], values, mesh.getVertices(), fitAt);
}

TripletYOLVector calcScalarGradientElementLS(const Variable& variable, int component, const DomainGeometry& mesh,
                                             TROVDIImp& results, JointSums& joints) {
    const ElementSource values(variable, component, mesh, results);
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto at = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]); };

    const auto collect = [&](const Shape& element, size_t, size_t, VertexSums<VertexFit>& fits) {
        addElement(element, values, vertices, [&](int node) { return &fits[node]; });
    };
    SharedArray<VertexFit> fits = sumAtVertices<VertexFit>(mesh, collect);
    // Without values on any face the elements are fitted to their neighbours. With them, joints is
    // neither read nor written.
    if (variable.getFaceSetNames().empty()) {
        // Replaces and doesn't add, so joints.fits must already contain this mesh's own elements
        // at those nodes, as collectFits leaves them. Without any fits the loop does nothing.
        for (size_t i = 0; i < joints.fits.size(); ++i)
            fits[static_cast<size_t>(joints.nodes[i])] = joints.fits[i];
        return fitToNeighbours(values, fits, mesh, joints);
    }
    values.forBoundaryFaces([&](const FacePolygon& face, const std::vector<size_t>& nodes, float value) {
        for (const size_t node : nodes)
            fits[node].add(face.mean() - TripletD(vertices[node]), value);
    });
    FloatYOLVectorConcrete atVertices(vertices.size());
    parallelFor(fits.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            atVertices[i] = fits[i].atVertex();
    });
    // The fits have done their work, and their memory is freed before the next sums need some.
    fits = {};

    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const float value = values[element];
        const Triplet centre = element.calcCentroid(vertices);
        if (!isDefined(value) || centre.isUndefined())
            return;
        LinearFit fit;
        // Now that the vertices have values, an element's own nodes are enough: the slope is
        // fitted to how far they differ from the value at its centre.
        for (const int node : nodesOf(element))
            fit.add(at(node) - TripletD(centre), double(atVertices[static_cast<size_t>(node)]) - value);
        TripletD gradient;
        if (fit.solve(gradient))
            for (const int node : nodesOf(element))
                addByDistance(Triplet(gradient), at(node) - TripletD(centre), sums[node]);
    };
    return divide(sumAtVertices<WeightedSum>(mesh, add), Triplet());
}

} // namespace yol
