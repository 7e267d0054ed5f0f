/*
 * Turns values at the vertices of a mesh into gradients there: elements add weighted slopes to
 * their vertices, and the sums are divided by the weights. The usual way takes one or three fields
 * at once; addFixedElement handles whole elements of fixed types, and what it declines goes to
 * addElement, which copes with missing values and flat shapes. Sums at vertices shared with other
 * meshes are also copied to the joints, to be added up across meshes later. Two other methods, a
 * flux balance over faces and a least squares fit, take the fields one by one.
 */
#include "Corvane/src/gradients/GradientKernels.h"

#include "Corvane/src/gradients/GradientMethod.h"
#include "Corvane/src/gradients/SlopesOfCorners.h"
#include "yol/Geometry/ElementSlopes.h"
#include "yol/Geometry/VertexSums.h"

#include <algorithm>

namespace yol {

namespace {

// Values at vertices, of which some may be undefined or missing.
class VertexValues {
  public:
    explicit VertexValues(const ValuesAtVertices& values)
        : data_(values.data), stride_(values.stride), size_(values.size) {}

    float operator[](int vertex) const { return data_[static_cast<size_t>(vertex) * stride_]; }
    // The cast turns a negative index into a huge one, so it counts as missing, like one past the
    // end.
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
        // Values 1, undefined and 3 give 4 / 2 = 2. With none, the result is exactly UNDEFINED
        // widened to double, so callers can compare it with that.
        return count == 0 ? double(UNDEFINED) : sum / count;
    }

    const float* data_;
    size_t stride_;
    size_t size_;
};

// What an element of any kind adds. Vertices where a field has no value are left out.
template <size_t fields>
void addElement(const Shape& element, const Triplet* vertices, const std::array<VertexValues, fields>& values,
                auto& sums) {
    constexpr double faint = 1e-6; // beside elements that tell the slope in all directions
    const std::span<const int> nodes = nodesOf(element);
    // Kept by thread so that their memory serves again for the next element; hence the assign and
    // clear that follow.
    thread_local ValuedCorners<fields> corners, known;
    corners.assign(nodes.size(), {});
    known.clear();
    double longest = 0;
    for (size_t i = 0; i < nodes.size(); ++i) {
        corners[i].place = TripletD(vertices[nodes[i]]) - TripletD(vertices[nodes[0]]);
        longest = std::max(longest, corners[i].place.length());
        // One weight serves all fields, so a corner that lacks a value in one of them is left out
        // for all.
        if (!std::ranges::all_of(values, [&](const VertexValues& field) { return field.has(nodes[i]); }))
            continue;
        for (size_t field = 0; field < fields; ++field)
            corners[i].values[field] = values[field][nodes[i]];
        known.push_back(corners[i]);
    }
    if (known.empty())
        return;
    const ElementSlopes<fields> faces = sumFaces<fields>(element, corners);
    // The sign depends on the order of the nodes, and a weight must not be negative.
    double volume = std::abs(faces.volume());
    TripletD slopes[fields];
    // With a value missing, that corner still holds zeros, which would falsify slopes from the
    // faces. The faces then serve for the volume alone, which needs just the places.
    if (known.size() < corners.size() || !faces.solve(slopes)) {
        fitSlopes<fields>(known, slopes);
        // A flat element still tells the slopes along itself. With volume 0 and its farthest
        // corner 2 away from the first, it weighs 8e-6 in all: next to nothing beside whole
        // elements of that size, but enough to decide where there are no others.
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
    // `volume` is six times that of the tetrahedron. Each cross product is normal to two of the
    // edges, so the slope along the third edge depends on that edge's value alone. Edges of length
    // 1 along the axes with values 2, 3 and 4 give the slope (2, 3, 4). For a flat one `part` is 0
    // instead of infinite, and the returned 0 tells the caller.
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
    // Nothing has been added to `sums` yet, here or at the zero volume below, so the caller can
    // pass the same element to addElement without counting it twice.
    if (!isWhole)
        return false;
    ValuedCorner<fields> corners[size];
    const TripletD first(vertices[nodes[0]]);
#pragma GCC unroll 8
    for (size_t i = 0; i < size; ++i) {
        corners[i].place = TripletD(vertices[nodes[i]]) - first;
        // A constant taken off a field doesn't change its slopes. The first corner thus gets the
        // value 0, on which findSlopesInTetrahedron relies, and the difference is taken in double.
        for (size_t field = 0; field < fields; ++field)
            corners[i].values[field] = double(values[field][nodes[i]]) - values[field][nodes[0]];
    }
    TripletD slopes[fields];
    double volume = 0;
    if constexpr (type == ShapeType::Tetrahedron)
        volume = findSlopesInTetrahedron(corners, slopes);
    else if (const ElementSlopes<fields> faces = sumFaces<type, fields>(corners); faces.solve(slopes))
        volume = faces.volume();
    // Also reached when the faces can't be solved, as `volume` then keeps its 0.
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
                        const std::array<JointSums*, fields>& joints, std::span<const char> marks = {}) {
    using Sums = SlopeSums<fields>;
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
    // The entries are written by index below, so they must exist before the sums are made. A joint
    // without nodes stays empty.
    for (JointSums* joint : joints)
        joint->sums.resize(joint->nodes.size());
    std::array<Triplet*, fields> places;
    std::ranges::transform(gradients, places.begin(), [](TripletYOLVector& list) { return list.data(); });
    sumAtVertices<Sums>(
        mesh, add, [](size_t begin, size_t end) { return std::make_unique_for_overwrite<Sums[]>(end - begin); },
        [&](size_t begin, size_t end, const Sums* sums) {
            // `sums` starts at vertex `begin`: in a range from 100 on, vertex 103 is sums[3].
            for (size_t i = begin; i < end; ++i)
                for (size_t field = 0; field < fields; ++field)
                    places[field][i] = toWeightedSum(sums[i - begin], field).mean();
            for (size_t field = 0; field < fields; ++field) {
                const std::vector<int>& nodes = joints[field]->nodes;
                // The search needs the nodes of a joint in rising order. With nodes 5, 90 and 120,
                // the range from 100 to 200 fills entry 2 of the joint alone. It gets the
                // undivided sum with its weight, since means of several meshes couldn't be added
                // up.
                for (auto node = std::ranges::lower_bound(nodes, int(begin)); node != nodes.end() && *node < int(end);
                     ++node)
                    joints[field]->sums[size_t(node - nodes.begin())] =
                        toWeightedSum(sums[size_t(*node) - begin], field);
            }
        },
        MarkedElements(marks));
    // Has to come last: addElement also adds to those corners of an element that have no value, so
    // they may have got a slope above.
    for (size_t field = 0; field < fields; ++field)
        values[field].leaveOutUndefined(gradients[field]);
    return gradients;
}

// Green-Gauss on each element, brought to its vertices.
TripletYOLVector calcByCells(const ValuesAtVertices& given, const Geometry& mesh) {
    const VertexValues values(given);
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const int* const nodes = element.getVertices();
        std::vector<double> shares;
        const double volume = element.getSectorVolumes(mesh.getVertices(), shares);
        if (volume == 0)
            return;
        TripletD flux;
        // The mean on each face times its area vector, added up over the closed surface and
        // divided by the volume, is the mean gradient inside. A face on which no vertex has a
        // value adds nothing.
        for (int f = 0; f < element.getNumFaces(); ++f)
            if (const double onFace = values.mean(element.getFace(f), nodes); onFace != UNDEFINED)
                flux += TripletD(element.getAreaVectorForFace(f, mesh.getVertices())) * onFace;
        const TripletD gradient = flux * (1 / volume);
        // The weight is one over the corner's share of the volume: shares of 0.5 and 0.25 weigh 2
        // and 4, so small elements count for more. A share of 0 is passed over, as it can't be
        // divided by.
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

// Least squares in each element: exact for linear fields on any mesh.
TripletYOLVector calcByFit(const ValuesAtVertices& given, const Geometry& mesh) {
    const VertexValues values(given);
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<WeightedSum>& sums) {
        const Triplet centre = element.calcCentroid(vertices);
        // The mean of those vertices that have a value. The fit takes their differences from it,
        // over their offsets from the centroid.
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
        // Vertices without a value receive nothing, so they are left to the undefined fallback of
        // the division below, and leaveOutUndefined isn't needed here.
        for (const int node : nodesOf(element))
            if (values.has(node))
                addByDistance(Triplet(gradient), offset(node), sums[node]);
    };
    return divide(sumAtVertices<WeightedSum>(mesh, add), Triplet::undefined());
}

} // namespace

// Makes the number of fields a template argument. Any number but one is taken for three, so
// `fields` must hold one or three, and `joints` as many unless it is empty. In that case local
// joints without nodes stand in, and nothing is recorded in them.
std::vector<TripletYOLVector> calcGradientsVertex(const FieldsAtVertices& fields, const Geometry& mesh,
                                                  const std::vector<JointSums*>& joints, std::span<const char> marks) {
    const auto calculate = [&]<size_t... c>(std::index_sequence<c...>) {
        std::array<JointSums, sizeof...(c)> none;
        std::array<TripletYOLVector, sizeof...(c)> gradients = calcGradientsAtVertices<sizeof...(c)>(
            {VertexValues(fields[c])...}, mesh, {(joints.empty() ? &none[c] : joints[c])...}, marks);
        return std::vector(std::move_iterator(gradients.begin()), std::move_iterator(gradients.end()));
    };
    return fields.size() == 1 ? calculate(std::make_index_sequence<1>()) : calculate(std::make_index_sequence<3>());
}

std::vector<TripletYOLVector> calcGradientsVertex(const FieldsAtVertices& fields, const Geometry& mesh,
                                                  const TROVDIImp& results, const std::vector<JointSums*>& joints,
                                                  std::span<const char> marks) {
    const bool isFit = GradientMethod::isFit(results);
    // The fit goes first if both other methods are called for. Neither of them is given the joints
    // or the marks, so the joints stay as they were and gradients are found for the whole mesh.
    if (!isFit && !GradientMethod::isOnCells())
        return calcGradientsVertex(fields, mesh, joints, marks);
    std::vector<TripletYOLVector> gradients;
    for (const ValuesAtVertices& values : fields)
        gradients.push_back(isFit ? calcByFit(values, mesh) : calcByCells(values, mesh));
    return gradients;
}

} // namespace yol
