#include "Corvane/src/gradients/GradientKernels.h"

#include "Corvane/src/gradients/LayerSlopes.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Geometry/ElementSlopes.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <algorithm>
#include <optional>

namespace yol {

namespace {

// Values at vertices, of which some may be undefined or missing.
class VertexValues {
  public:
    explicit VertexValues(const FloatYOLVector& values)
        : data_(values.data()), stride_(values.stride()), size_(values.size()) {}
    VertexValues(const ValuesAtVertices& values, size_t component)
        : data_(values.data + component), stride_(values.stride), size_(values.size) {}

    float operator[](int vertex) const { return data_[static_cast<size_t>(vertex) * stride_]; }
    bool has(int vertex) const { return static_cast<size_t>(vertex) < size_ && isDefined((*this)[vertex]); }
    // Of those vertices that have a value; undefined when none has.
    double mean(std::span<const int> vertices) const {
        return mean(vertices, [](int vertex) { return vertex; });
    }
    double mean(std::span<const LocalNode> face, const int* nodes) const {
        return mean(face, [nodes](LocalNode local) { return nodes[local]; });
    }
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
        return count == 0 ? double(UNDEFINED) : sum / count;
    }

    const float* data_;
    size_t stride_;
    size_t size_;
};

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
        TripletD centre;
        for (size_t i = 0; i < nodes_.size(); ++i)
            centre += corners_[i].offset = TripletD(vertices[nodes_[i]]);
        centre *= 1.0 / static_cast<double>(nodes_.size());
        for (size_t i = 0; i < nodes_.size(); ++i)
            corners_[i].offset -= centre;
    }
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
inline void addByDistance(const Triplet& gradient, const TripletD& offset, WeightedSum& sum, double share = 1) {
    if (const double square = offset.dot(offset); square > 0)
        sum += WeightedSum(gradient, share / std::sqrt(square));
}

} // namespace

// --- From values at the vertices

namespace {

template <size_t fields>
using ValuedCorners = std::vector<ValuedCorner<fields>>;

// By least squares. Along directions in which all corners lie in one place nothing changes.
template <size_t fields>
void fitSlopes(std::span<const ValuedCorner<fields>> corners, TripletD (&slopes)[fields]) {
    constexpr double faint = 1e-12;
    ValuedCorner<fields> mean{};
    const double part = 1 / static_cast<double>(corners.size());
    for (const ValuedCorner<fields>& corner : corners) {
        mean.place += corner.place * part;
        for (size_t field = 0; field < fields; ++field)
            mean.values[field] += corner.values[field] * part;
    }
    for (size_t field = 0; field < fields; ++field) {
        LinearFit fit;
        for (const ValuedCorner<fields>& corner : corners)
            fit.add(corner.place - mean.place, corner.values[field] - mean.values[field]);
        fit.hold(faint);
        if (!fit.solve(slopes[field], 0))
            slopes[field] = {};
    }
}

// What an element of any kind adds. Vertices where a field has no value are left out.
template <size_t fields>
void addElement(const Shape& element, const Triplet* vertices, const std::array<VertexValues, fields>& values,
                auto& sums) {
    constexpr double faint = 1e-6; // beside elements that tell the slope in all directions
    const std::span<const int> nodes = nodesOf(element);
    thread_local ValuedCorners<fields> corners, known;
    corners.assign(nodes.size(), {});
    known.clear();
    double longest = 0;
    for (size_t i = 0; i < nodes.size(); ++i) {
        corners[i].place = TripletD(vertices[nodes[i]]) - TripletD(vertices[nodes[0]]);
        longest = std::max(longest, corners[i].place.length());
        if (!std::ranges::all_of(values, [&](const VertexValues& field) { return field.has(nodes[i]); }))
            continue;
        for (size_t field = 0; field < fields; ++field)
            corners[i].values[field] = values[field][nodes[i]];
        known.push_back(corners[i]);
    }
    if (known.empty())
        return;
    const ElementSlopes<fields> faces = sumFaces<fields>(element, corners);
    double volume = std::abs(faces.volume());
    TripletD slopes[fields];
    if (known.size() < corners.size() || !faces.solve(slopes)) {
        fitSlopes<fields>(known, slopes);
        volume = std::max(volume, longest * longest * longest) * faint;
    }
    for (const int node : nodes)
        sums[node].add(slopes, volume / static_cast<double>(nodes.size()));
}

// Its edges tell them without its faces. The first corner is the origin, with the value 0. Returns the volume.
template <size_t fields>
[[gnu::always_inline]] inline double findSlopesInTetrahedron(const ValuedCorner<fields> (&corners)[4],
                                                             TripletD (&slopes)[fields]) {
    const TripletD &a = corners[1].place, &b = corners[2].place, &c = corners[3].place;
    const TripletD bc = b.cross(c), ca = c.cross(a), ab = a.cross(b);
    const double volume = a.dot(bc), part = volume != 0 ? 1 / volume : 0;
    for (size_t field = 0; field < fields; ++field)
        slopes[field] =
            (bc * corners[1].values[field] + ca * corners[2].values[field] + ab * corners[3].values[field]) * part;
    return volume * (1.0 / 6);
}

// The same for an element whose vertices all have values; false when they haven't, or when it is flat.
template <ShapeType type, size_t fields>
bool addFixedElement(const int* nodes, const Triplet* vertices, const std::array<VertexValues, fields>& values,
                     auto& sums) {
    constexpr size_t size = shapeTable(type).nodes;
    bool isWhole = true;
    for (const VertexValues& field : values)
#pragma GCC unroll 8
        for (size_t i = 0; i < size; ++i)
            isWhole &= field.has(nodes[i]);
    if (!isWhole)
        return false;
    ValuedCorner<fields> corners[size];
    const TripletD first(vertices[nodes[0]]);
#pragma GCC unroll 8
    for (size_t i = 0; i < size; ++i) {
        corners[i].place = TripletD(vertices[nodes[i]]) - first;
        for (size_t field = 0; field < fields; ++field)
            corners[i].values[field] = double(values[field][nodes[i]]) - values[field][nodes[0]];
    }
    TripletD slopes[fields];
    double volume = 0;
    if constexpr (type == ShapeType::Tetrahedron)
        volume = findSlopesInTetrahedron(corners, slopes);
    else if (const ElementSlopes<fields> faces = sumFaces<type, fields>(corners); faces.solve(slopes))
        volume = faces.volume();
    if (volume == 0)
        return false;
    SlopeSums<fields> part;
    part.add(slopes, std::abs(volume) * (1.0 / size));
#pragma GCC unroll 8
    for (size_t i = 0; i < size; ++i)
        sums[nodes[i]] += part;
    return true;
}

template <size_t fields>
WeightedSum toWeightedSum(const SlopeSums<fields>& sums, size_t field) {
    WeightedSum sum;
    sum.sum = sums.of[field];
    sum.weight = sums.weight;
    return sum;
}

template <size_t fields>
std::array<TripletYOLVector, fields>
calcGradientsAtVertices(const std::array<VertexValues, fields>& values, const Geometry& mesh,
                        const std::array<JointSums*, fields>& joints, const std::vector<char>& marks = {}) {
    using Sums = SlopeSums<fields>;
    const Triplet* const vertices = mesh.getVertices().data();
    const UndefinedVertices undefined(mesh);
    const auto addFast = [&](const Shape& element, auto& sums) {
        return visitFixedType(element.getSet()->getType(), [&]<ShapeType type>() {
            return addFixedElement<type>(nodesOf(element).data(), vertices, values, sums);
        });
    };
    const auto isAskedFor = [&](const Shape& element) {
        return marks.empty() || std::ranges::any_of(nodesOf(element), [&](int node) { return marks[size_t(node)]; });
    };
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<Sums>& sums) {
        if (isAskedFor(element) && !undefined.isIn(element) && !addFast(element, sums))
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
            for (size_t i = begin; i < end; ++i)
                for (size_t field = 0; field < fields; ++field)
                    places[field][i] = toWeightedSum(sums[i - begin], field).mean();
            for (size_t field = 0; field < fields; ++field) {
                const std::vector<int>& nodes = joints[field]->nodes;
                for (auto node = std::ranges::lower_bound(nodes, int(begin)); node != nodes.end() && *node < int(end);
                     ++node)
                    joints[field]->sums[size_t(node - nodes.begin())] =
                        toWeightedSum(sums[size_t(*node) - begin], field);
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
    return calcGradientsAtVertices<3>({VertexValues(*values[0]), VertexValues(*values[1]), VertexValues(*values[2])},
                                      mesh, {&joints[0], &joints[1], &joints[2]});
}

std::vector<TripletYOLVector> calcGradientsVertex(const ValuesAtVertices& values, int components, const Geometry& mesh,
                                                  const std::vector<char>& marks) {
    const auto calculate = [&]<size_t... c>(std::index_sequence<c...>) {
        std::array<JointSums, sizeof...(c)> none;
        std::array<TripletYOLVector, sizeof...(c)> gradients =
            calcGradientsAtVertices<sizeof...(c)>({VertexValues(values, c)...}, mesh, {&none[c]...}, marks);
        return std::vector(std::move_iterator(gradients.begin()), std::move_iterator(gradients.end()));
    };
    return components == 1 ? calculate(std::make_index_sequence<1>()) : calculate(std::make_index_sequence<3>());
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
        const TripletD gradient = flux * (1 / volume);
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
        const double middle = values.mean(nodesOf(element));
        if (centre.isUndefined() || middle == UNDEFINED)
            return;
        const auto offset = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]) - TripletD(centre); };
        LinearFit fit;
        for (const int node : nodesOf(element))
            if (values.has(node))
                fit.add(offset(node), values[node] - middle);
        TripletD gradient;
        if (!fit.solve(gradient))
            return;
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
// when they lie in a line.
bool thicken(const Shape& element, const TripletYOLVector& vertices, std::span<ValuedCorner<1>> corners) {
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
    if (across.length() == 0)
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
    if (!isWhole || (!solve() && !(thicken(element, vertices, corners) && solve())) || areFolded(corners, volume)) {
        ValuedCorners<1> known;
        for (size_t i = 0; i < nodes.size(); ++i)
            if (samples[size_t(nodes[i])].weight > 0)
                known.push_back(corners[i]);
        fitSlopes<1>(known, slope);
    }
    return slope[0];
}

// Brings the slopes in elements to their nodes. find(element, take) calls take(slope at) for an element that has one,
// with a function of the node and the way there from the element's centre.
template <class F>
TripletYOLVector spread(const Geometry& mesh, JointSums& joints, F find) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const UndefinedVertices undefined(mesh);
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        if (undefined.isIn(element))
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

template <class Values>
SharedArray<Sample> sumSamples(const Values& values, const Geometry& mesh) {
    const UndefinedVertices undefined(mesh);
    return sumAtVertices<Sample>(mesh, [&](const Shape& element, size_t, size_t, VertexSums<Sample>& sums) {
        visitNodes(element, values, mesh.getVertices(), undefined,
                   [&](int node, const TripletD& offset, float value) { sums[node].add(offset, value); });
    });
}

// The slopes between the samples, which become means.
template <class Values>
TripletYOLVector findSlopes(const Values& values, const Geometry& mesh, SharedArray<Sample>& samples,
                            JointSums& joints) {
    parallelFor(samples.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (Sample& sample = samples[i]; sample.weight > 0) {
                sample.offset *= 1 / sample.weight;
                sample.value /= sample.weight;
            }
    });
    const LayerSlopes layers(mesh);
    const auto valueOf = [&](const Shape& element) { return values[element]; };
    return spread(mesh, joints, [&](const Shape& element, auto take) {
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

} // namespace

TripletYOLVector calcScalarGradientElementLS(const Variable& variable, int component, const DomainGeometry& mesh,
                                             TROVDIImp& results, JointSums& joints) {
    const ElementSource values(variable, component, mesh, results);
    SharedArray<Sample> samples = sumSamples(values, mesh);
    for (size_t i = 0; i < joints.samples.size(); ++i)
        samples[static_cast<size_t>(joints.nodes[i])] = joints.samples[i];
    if (!variable.getFaceSetNames().empty())
        takeBoundaryValues(values, mesh.getVertices(), samples);
    return findSlopes(values, mesh, samples, joints);
}

TripletYOLVector calcScalarGradientElementLS(std::span<const float> values, const Geometry& mesh) {
    const ListedValues listed(values, mesh);
    SharedArray<Sample> samples = sumSamples(listed, mesh);
    JointSums none;
    return findSlopes(listed, mesh, samples, none);
}

} // namespace yol
