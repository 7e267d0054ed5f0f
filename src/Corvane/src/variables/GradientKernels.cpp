#include "Corvane/src/variables/GradientKernels.h"

#include "Corvane/src/store/ElementValues.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/FixedElement.h"
#include "yol/Geometry/VertexSums.h"

#include <algorithm>
#include <ranges>

namespace yol {

namespace {

// Values at vertices, of which some may be undefined or missing.
class VertexValues {
  public:
    explicit VertexValues(const FloatYOLVector& values)
        : data_(values.data()), stride_(values.stride()), size_(values.size()) {}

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

// Sums of a few fields, which share the work on the mesh, and of the coordinates. At the border of a mesh, and between
// elements of different shapes, those of a linear field are off, at the corner of a prism by half. But they are made of
// the sums of the coordinates as the field is made of the coordinates, and that gives its gradient.
template <size_t fields>
struct GradientSums {
    Triplet of[fields];
    Triplet moments[3];

    void operator+=(const GradientSums& o) {
        for (size_t field = 0; field < fields; ++field)
            of[field] += o.of[field];
        for (size_t axis = 0; axis < 3; ++axis)
            moments[axis] += o.moments[axis];
    }

    std::array<Triplet, fields> solve() const {
        constexpr double flatness = 0.01;
        const TripletD x(moments[0]), y(moments[1]), z(moments[2]);
        const TripletD yz = y.cross(z), zx = z.cross(x), xy = x.cross(y);
        const double determinant = x.dot(yz), volume = (x.x() + y.y() + z.z()) / 3;
        const bool isSound = std::abs(determinant) > flatness * std::abs(volume * volume * volume);
        std::array<Triplet, fields> gradients;
        for (size_t field = 0; field < fields; ++field) {
            const TripletD sum(of[field]);
            if (isSound)
                gradients[field] = Triplet(TripletD(sum.dot(yz), sum.dot(zx), sum.dot(xy)) * (1 / determinant));
            else if (volume != 0)
                gradients[field] = Triplet(sum * (1 / volume));
        }
        return gradients;
    }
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

// Sums of a least-squares fit of a linear function: offsets d from a point, and differences of the value there.
struct LinearFit {
    double xx = 0, yy = 0, zz = 0, xy = 0, yz = 0, xz = 0;
    TripletD right;

    void add(const TripletD& d, double difference) {
        xx += d.x() * d.x();
        yy += d.y() * d.y();
        zz += d.z() * d.z();
        xy += d.x() * d.y();
        yz += d.y() * d.z();
        xz += d.x() * d.z();
        right += d * difference;
    }
    // False when the points don't span the space.
    bool solve(TripletD& gradient, double flatness = 1e-12) const {
        const double a = yy * zz - yz * yz, b = xz * yz - xy * zz, c = xy * yz - xz * yy;
        const double determinant = xx * a + xy * b + xz * c, size = xx + yy + zz;
        if (!(std::abs(determinant) > flatness * size * size * size))
            return false;
        const double d = xx * zz - xz * xz, e = xy * xz - xx * yz, f = xx * yy - xy * xy;
        gradient =
            TripletD(a * right.x() + b * right.y() + c * right.z(), b * right.x() + d * right.y() + e * right.z(),
                     c * right.x() + e * right.y() + f * right.z()) *
            (1 / determinant);
        return true;
    }
};

// The nearer a vertex lies to the middle of the element, the more the element's gradient counts there.
void addByDistance(const Triplet& gradient, const TripletD& offset, WeightedSum& sum) {
    if (const double length = offset.length(); length > 0) {
        sum.sum += gradient * (1 / length);
        sum.weight += static_cast<float>(1 / length);
    }
}

} // namespace

// --- From values at the vertices

namespace {

// What an element of any kind adds. Vertices where a field has no value are left out.
template <size_t fields>
void addElement(const Shape& element, const Triplet* vertices, const std::array<VertexValues, fields>& values,
                auto& sums) {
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
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        const Mean mean = meanOf(face);
        if (mean.count == 0)
            continue;
        const TripletD place = mean.place - whole.place;
        TripletD middle;
        for (const LocalNode node : face)
            middle += corners[node].offset;
        middle *= 1.0 / static_cast<double>(face.size());
        for (size_t i = 0; i < face.size(); ++i) {
            const TripletD &next = corners[face[i + 1 < face.size() ? i + 1 : 0]].offset,
                           &last = corners[face[i > 0 ? i - 1 : face.size() - 1]].offset;
            const TripletD sector = (corners[face[i]].offset - middle).cross(next - last) * 0.25;
            auto& sum = sums[nodes[face[i]]];
            for (size_t field = 0; field < fields; ++field)
                sum.of[field] += Triplet(sector * (mean.of[field] - whole.of[field]));
            for (size_t axis = 0; axis < 3; ++axis)
                sum.moments[axis] += Triplet(sector * place[axis]);
        }
    }
}

// The same for an element whose vertices all have values; false when they haven't.
template <ShapeType type, size_t fields>
bool addFixedElement(const int* nodes, const Triplet* vertices, const std::array<VertexValues, fields>& values,
                     auto& sums) {
    using Element = FixedElement<type, fields>;
    for (const VertexValues& field : values)
        for (size_t i = 0; i < Element::size; ++i)
            if (!field.has(nodes[i]))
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
                                                             const Geometry& mesh) {
    using Sums = GradientSums<fields>;
    const Triplet* const vertices = mesh.getVertices().data();
    const UndefinedVertices undefined(mesh);
    const auto addFast = [&](const Shape& element, auto& sums) {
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
    std::array<Triplet*, fields> places;
    std::ranges::transform(gradients, places.begin(), [](TripletYOLVector& list) { return list.data(); });
    sumAtVertices<Sums>(
        mesh, add, [](size_t begin, size_t end) { return std::make_unique_for_overwrite<Sums[]>(end - begin); },
        [&](size_t begin, size_t end, const Sums* sums) {
            for (size_t i = begin; i < end; ++i) {
                const std::array<Triplet, fields> solved = sums[i - begin].solve();
                for (size_t field = 0; field < fields; ++field)
                    places[field][i] = solved[field];
            }
        });
    for (size_t field = 0; field < fields; ++field)
        values[field].leaveOutUndefined(gradients[field]);
    return gradients;
}

} // namespace

TripletYOLVector calcScalarGradientVertex(const FloatYOLVector& values, const Geometry& mesh) {
    return std::move(calcGradientsAtVertices<1>({VertexValues(values)}, mesh)[0]);
}

std::array<TripletYOLVector, 3> calcScalarGradientsVertex(const std::array<const FloatYOLVector*, 3>& values,
                                                          const Geometry& mesh) {
    return calcGradientsAtVertices<3>({VertexValues(*values[0]), VertexValues(*values[1]), VertexValues(*values[2])},
                                      mesh);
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

// The values around a vertex, as offsets from it.
struct VertexFit {
    LinearFit squares;
    TripletD offsets;
    double values = 0;
    int count = 0;

    void add(const TripletD& offset, double value) {
        squares.add(offset, value);
        offsets += offset;
        values += value;
        ++count;
    }
    void operator+=(const VertexFit& o) {
        squares.xx += o.squares.xx;
        squares.yy += o.squares.yy;
        squares.zz += o.squares.zz;
        squares.xy += o.squares.xy;
        squares.yz += o.squares.yz;
        squares.xz += o.squares.xz;
        squares.right += o.squares.right;
        offsets += o.offsets;
        values += o.values;
        count += o.count;
    }
    // Adds the same points to a fit about another point, from which the vertex lies at `s`.
    void addTo(LinearFit& fit, const TripletD& s, double valueThere) const {
        const TripletD all = offsets + s * double(count);
        fit.xx += squares.xx + s.x() * all.x() + offsets.x() * s.x();
        fit.yy += squares.yy + s.y() * all.y() + offsets.y() * s.y();
        fit.zz += squares.zz + s.z() * all.z() + offsets.z() * s.z();
        fit.xy += squares.xy + s.x() * all.y() + offsets.x() * s.y();
        fit.yz += squares.yz + s.y() * all.z() + offsets.y() * s.z();
        fit.xz += squares.xz + s.x() * all.z() + offsets.x() * s.z();
        fit.right += squares.right + s * values - all * valueThere;
    }
    // What a linear function through the values has at the vertex itself.
    float atVertex() const {
        if (count == 0)
            return UNDEFINED;
        LinearFit centred = squares;
        const TripletD mean = offsets * (1.0 / count);
        centred.xx -= offsets.x() * mean.x();
        centred.yy -= offsets.y() * mean.y();
        centred.zz -= offsets.z() * mean.z();
        centred.xy -= offsets.x() * mean.y();
        centred.yz -= offsets.y() * mean.z();
        centred.xz -= offsets.x() * mean.z();
        centred.right -= mean * values;
        TripletD gradient;
        if (!centred.solve(gradient))
            gradient = {};
        return static_cast<float>((values - gradient.dot(offsets)) / count);
    }
};

// Without values on the boundaries the elements around an outer vertex lie in a plane and don't tell its value. So each
// element takes its gradient from all elements that it touches.
TripletYOLVector fitToNeighbours(const ElementSource& values, const SharedArray<VertexFit>& fits,
                                 const Geometry& mesh) {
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
            fits[static_cast<size_t>(node)].addTo(fit, offset(node), value);
            fit.add(offset(node) * faintly, 0);
        }
        if (TripletD gradient; fit.solve(gradient, 0))
            for (const int node : nodesOf(element))
                addByDistance(Triplet(gradient), offset(node), sums[node]);
    };
    return divide(sumAtVertices<WeightedSum>(mesh, add), Triplet());
}

} // namespace

TripletYOLVector calcScalarGradientElementLS(const Variable& variable, int component, const DomainGeometry& mesh,
                                             TROVDIImp& results) {
    const ElementSource values(variable, component, mesh, results);
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto at = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]); };

    const auto collect = [&](const Shape& element, size_t, size_t, VertexSums<VertexFit>& fits) {
        const float value = values[element];
        const Triplet centre = element.calcCentroid(vertices);
        if (isDefined(value) && !centre.isUndefined())
            for (const int node : nodesOf(element))
                fits[node].add(TripletD(centre) - at(node), value);
    };
    SharedArray<VertexFit> fits = sumAtVertices<VertexFit>(mesh, collect);
    if (variable.getFaceSetNames().empty())
        return fitToNeighbours(values, fits, mesh);
    values.forBoundaryFaces([&](const FacePolygon& face, const std::vector<size_t>& nodes, float value) {
        for (const size_t node : nodes)
            fits[node].add(face.mean() - TripletD(vertices[node]), value);
    });
    FloatYOLVectorConcrete atVertices(vertices.size());
    parallelFor(fits.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            atVertices[i] = fits[i].atVertex();
    });
    fits = {};

    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const float value = values[element];
        const Triplet centre = element.calcCentroid(vertices);
        if (!isDefined(value) || centre.isUndefined())
            return;
        LinearFit fit;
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
