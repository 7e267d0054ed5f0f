#include "Corvane/src/variables/GradientKernels.h"

#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/variables/VertexSums.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Geometry/FacePolygon.h"

namespace yol {

namespace {

// The gradient at a vertex is the sum divided by the weight.
struct GradientSum {
    Triplet sum;
    float weight = 0;
    void operator+=(const GradientSum& o) {
        sum += o.sum;
        weight += o.weight;
    }
};

TripletYOLVector divide(const std::vector<GradientSum>& sums) {
    TripletYOLVector gradients(sums.size());
    parallelFor(sums.size(), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            gradients[i] = safeDivide(sums[i].sum, sums[i].weight).second;
    });
    return gradients;
}

// Values at vertices, of which some may be undefined or missing.
class VertexValues {
  public:
    explicit VertexValues(const FloatYOLVector& values)
        : data_(values.data()), stride_(values.stride()), size_(values.size()) {}

    float operator[](int vertex) const { return data_[static_cast<size_t>(vertex) * stride_]; }
    bool has(int vertex) const { return static_cast<size_t>(vertex) < size_ && isDefined((*this)[vertex]); }
    // Of those vertices that have a value; undefined when none has.
    template <class Nodes>
    double mean(const Nodes& vertices) const {
        double sum = 0;
        int count = 0;
        for (const int vertex : vertices)
            if (has(vertex)) {
                sum += (*this)[vertex];
                ++count;
            }
        return count == 0 ? double(UNDEFINED) : sum / count;
    }
    void leaveOutUndefined(TripletYOLVector& gradients) const {
        parallelFor(gradients.size(), 1 << 16, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (!has(static_cast<int>(i)))
                    gradients[i] = Triplet::undefined();
        });
    }

  private:
    const float* data_;
    size_t stride_;
    size_t size_;
};

double faceMean(const VertexValues& values, std::span<const LocalNode> face, const int* nodes) {
    double sum = 0;
    int count = 0;
    for (const LocalNode local : face)
        if (values.has(nodes[local])) {
            sum += values[nodes[local]];
            ++count;
        }
    return count == 0 ? double(UNDEFINED) : sum / count;
}

std::span<const int> nodesOf(const Shape& element) {
    return {element.getVertices(), static_cast<size_t>(element.getNumVertices())};
}

// Calls add(i, area vector, volume) with the parts of a face and of the element that belong to corner i of the face.
// One product a side: this is where gradients spend their time.
template <class F>
void forSectors(std::span<const LocalNode> face, const int* nodes, const Triplet* vertices, const TripletD& centre,
                F add) {
    const size_t size = face.size();
    TripletD few[6];
    std::vector<TripletD> many;
    if (size > std::size(few))
        many.resize(size);
    TripletD* const corners = many.empty() ? few : many.data();
    TripletD mean;
    for (size_t i = 0; i < size; ++i)
        mean += corners[i] = TripletD(vertices[nodes[face[i]]]) - centre;
    mean *= 1.0 / static_cast<double>(size);
    for (size_t i = 0; i < size; ++i)
        corners[i] -= mean;
    const TripletD closing = corners[size - 1].cross(corners[0]);
    TripletD before = closing;
    for (size_t i = 0; i < size; ++i) {
        const TripletD after = i + 1 < size ? corners[i].cross(corners[i + 1]) : closing;
        const TripletD sector = (before + after) * 0.25;
        add(i, sector, mean.dot(sector) / 3);
        before = after;
    }
}

// What one element adds to its vertices, by its own count of them.
class ElementSums {
  public:
    explicit ElementSums(const Shape& element) : nodes_(nodesOf(element)) {
        if (nodes_.size() > std::size(few_))
            many_.resize(nodes_.size());
    }
    GradientSum& operator[](LocalNode node) { return many_.empty() ? few_[node] : many_[node]; }
    void addTo(VertexSums<GradientSum>& sums) {
        for (size_t i = 0; i < nodes_.size(); ++i)
            sums[nodes_[i]] = (*this)[static_cast<LocalNode>(i)];
    }

  private:
    std::span<const int> nodes_;
    GradientSum few_[8];
    std::vector<GradientSum> many_;
};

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
    bool solve(TripletD& gradient) const {
        const double a = yy * zz - yz * yz, b = xz * yz - xy * zz, c = xy * yz - xz * yy;
        const double determinant = xx * a + xy * b + xz * c, size = xx + yy + zz;
        if (!(std::abs(determinant) > 1e-12 * size * size * size))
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
void addByDistance(const Triplet& gradient, const TripletD& offset, GradientSum& sum) {
    if (const double length = offset.length(); length > 0) {
        sum.sum += gradient * (1 / length);
        sum.weight += static_cast<float>(1 / length);
    }
}

} // namespace

// --- From values at the vertices

TripletYOLVector calcScalarGradientVertex(const FloatYOLVector& given, const Geometry& mesh) {
    const VertexValues values(given);
    const Triplet* const vertices = mesh.getVertices().data();
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<GradientSum>& sums) {
        const int* const nodes = element.getVertices();
        const Triplet centre = element.calcCentroid(mesh.getVertices());
        const double middle = values.mean(nodesOf(element));
        if (centre.isUndefined() || middle == UNDEFINED)
            return;
        ElementSums own(element);
        for (int f = 0; f < element.getNumFaces(); ++f) {
            const std::span<const LocalNode> face = element.getFace(f);
            const double onFace = faceMean(values, face, nodes);
            if (onFace == UNDEFINED)
                continue;
            forSectors(face, nodes, vertices, TripletD(centre), [&](size_t i, const TripletD& area, double volume) {
                GradientSum& sum = own[face[i]];
                sum.weight += static_cast<float>(volume);
                sum.sum += Triplet(area * (onFace - middle));
            });
        }
        own.addTo(sums);
    };
    TripletYOLVector gradients = divide(sumAtVertices<GradientSum>(mesh, add));
    values.leaveOutUndefined(gradients);
    return gradients;
}

TripletYOLVector calcScalarGradientCells(const FloatYOLVector& given, const Geometry& mesh) {
    const VertexValues values(given);
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<GradientSum>& sums) {
        const int* const nodes = element.getVertices();
        std::vector<double> shares;
        const double volume = element.getSectorVolumes(mesh.getVertices(), shares);
        if (volume == 0)
            return;
        TripletD flux;
        for (int f = 0; f < element.getNumFaces(); ++f)
            if (const double onFace = faceMean(values, element.getFace(f), nodes); onFace != UNDEFINED)
                flux += TripletD(element.getAreaVectorForFace(f, mesh.getVertices())) * onFace;
        const TripletD gradient = flux * (1 / volume);
        for (size_t i = 0; i < shares.size(); ++i)
            if (shares[i] != 0) {
                sums[nodes[i]].sum += Triplet(gradient * (1 / shares[i]));
                sums[nodes[i]].weight += static_cast<float>(1 / shares[i]);
            }
    };
    TripletYOLVector gradients = divide(sumAtVertices<GradientSum>(mesh, add));
    values.leaveOutUndefined(gradients);
    return gradients;
}

TripletYOLVector calcScalarGradientVertexLS(const FloatYOLVector& given, const Geometry& mesh) {
    const VertexValues values(given);
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<GradientSum>& sums) {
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
    const std::vector<GradientSum> sums = sumAtVertices<GradientSum>(mesh, add);
    TripletYOLVector gradients = divide(sums);
    for (size_t i = 0; i < sums.size(); ++i)
        if (sums[i].weight == 0)
            gradients[i] = Triplet::undefined();
    return gradients;
}

// --- From values in the elements

namespace {

// The values of a scalar, or of one component of a vector, in the elements and on the boundaries.
class ElementValues {
  public:
    ElementValues(const Variable& variable, int component, const DomainGeometry& mesh, const char* method)
        : component_(component) {
        vector_ = dynamic_cast<const VectorVariable*>(&variable);
        scalar_ = dynamic_cast<const ScalarVariable*>(&variable);
        if (vector_ && (component < 0 || component > 2))
            throw data::error("", method, SystemMsg("Invalid component from Vector Variable: %1").arg(component));
        if (!vector_ && (!scalar_ || scalar_->isComponent()))
            throw data::error("", method, SystemMsg("Invalid Scalar Variable %1").arg(variable.getName()));
        for (int set = 0; set < mesh.getNumElementSets(); ++set)
            sets_.push_back(find(Geometry::getElementSetName(set), true));
    }

    struct Column {
        const float* data = nullptr;
        size_t stride = 1, size = 0;
        float operator[](size_t i) const { return i < size ? data[i * stride] : UNDEFINED; }
    };
    float inElement(size_t set, size_t element) const { return sets_[set][element]; }
    Column onFaces(const std::string& faceSet) const { return find(faceSet, false); }

  private:
    Column find(const std::string& set, bool inElements) const {
        if (vector_) {
            const TripletYOLVector& list = inElements ? vector_->getElementValues(set, VarType::Conservative)
                                                      : vector_->getFaceValues(set, VarType::Conservative);
            return {reinterpret_cast<const float*>(list.data()) + component_, 3, list.size()};
        }
        const FloatYOLVector& list = inElements ? scalar_->getElementValues(set, VarType::Conservative)
                                                : scalar_->getFaceValues(set, VarType::Conservative);
        return {list.data(), list.stride(), list.size()};
    }

    const VectorVariable* vector_;
    const ScalarVariable* scalar_;
    int component_;
    std::vector<Column> sets_;
};

// Calls visit(face polygon, its vertices, value) for all boundary faces that have a value.
template <class F>
void forBoundaryFaces(const ElementValues& values, const DomainGeometry& mesh, TROVDIImp& results, F visit) {
    std::vector<int> nodes;
    for (const auto& [boundary, info] : results.getBoundaryGeometryInfoMap(false)) {
        std::vector<std::string> names;
        results.getBoundaryFaceSetTypes(boundary, names);
        for (const auto& [domain, numbers] : info.faceSets) {
            if (domain != (mesh.getMasterGeom() ? mesh.getMasterGeom() : &mesh)->getName())
                continue;
            size_t place = 0;
            for (const int number : numbers) {
                if (place >= names.size() || number < 1 || size_t(number) > mesh.getDIFaceSetVec().size())
                    break;
                const ElementValues::Column column = values.onFaces(names[place++]);
                const trovdi::DIFaceSet& faces = mesh.getDIFaceSetVec()[static_cast<size_t>(number) - 1];
                for (size_t i = 0; i < std::min(column.size, static_cast<size_t>(faces.count)); ++i) {
                    const auto [element, side] = mesh.getFace(faces, i);
                    if (!element || !isDefined(column[i]))
                        continue;
                    nodes.clear();
                    for (const LocalNode local : element.getFace(side))
                        nodes.push_back(element.getVertex(local));
                    visit(FacePolygon(element.getFace(side), element.getVertices(), mesh.getVertices().data()), nodes,
                          column[i]);
                }
            }
        }
    }
}

} // namespace

TripletYOLVector calcScalarGradientElement(const Variable& variable, int component, const DomainGeometry& mesh,
                                           TROVDIImp& results) {
    const ElementValues values(variable, component, mesh, "calcScalarGradientElement");
    const auto add = [&](const Shape& element, size_t set, size_t number, VertexSums<GradientSum>& sums) {
        const float value = values.inElement(set, number);
        const Triplet centre = element.calcCentroid(mesh.getVertices());
        if (!isDefined(value) || centre.isUndefined())
            return;
        ElementSums own(element);
        const int* const nodes = element.getVertices();
        for (int f = 0; f < element.getNumFaces(); ++f) {
            const std::span<const LocalNode> face = element.getFace(f);
            const auto add = [&](size_t i, const TripletD& area, double volume) {
                GradientSum& sum = own[face[i]];
                sum.weight += static_cast<float>(volume);
                sum.sum -= Triplet(area * value);
            };
            forSectors(face, nodes, mesh.getVertices().data(), TripletD(centre), add);
        }
        own.addTo(sums);
    };
    std::vector<GradientSum> sums = sumAtVertices<GradientSum>(mesh, add);
    forBoundaryFaces(values, mesh, results, [&](const FacePolygon& face, const std::vector<int>& nodes, float value) {
        for (size_t i = 0; i < nodes.size(); ++i)
            sums[static_cast<size_t>(nodes[i])].sum += Triplet(face.sector(i) * value);
    });
    return divide(sums);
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

} // namespace

TripletYOLVector calcScalarGradientElementLS(const Variable& variable, int component, const DomainGeometry& mesh,
                                             TROVDIImp& results) {
    const ElementValues values(variable, component, mesh, "calcScalarGradientElementLS");
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto at = [&](int node) { return TripletD(vertices[static_cast<size_t>(node)]); };

    const auto collect = [&](const Shape& element, size_t set, size_t number, VertexSums<VertexFit>& fits) {
        const float value = values.inElement(set, number);
        const Triplet centre = element.calcCentroid(vertices);
        if (isDefined(value) && !centre.isUndefined())
            for (const int node : nodesOf(element))
                fits[node].add(TripletD(centre) - at(node), value);
    };
    std::vector<VertexFit> fits = sumAtVertices<VertexFit>(mesh, collect);
    forBoundaryFaces(values, mesh, results, [&](const FacePolygon& face, const std::vector<int>& nodes, float value) {
        for (const int node : nodes)
            fits[static_cast<size_t>(node)].add(face.mean() - at(node), value);
    });
    FloatYOLVectorConcrete atVertices(vertices.size());
    parallelFor(fits.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            atVertices[i] = fits[i].atVertex();
    });
    std::vector<VertexFit>().swap(fits);

    const auto add = [&](const Shape& element, size_t set, size_t number, VertexSums<GradientSum>& sums) {
        const float value = values.inElement(set, number);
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
    return divide(sumAtVertices<GradientSum>(mesh, add));
}

} // namespace yol
