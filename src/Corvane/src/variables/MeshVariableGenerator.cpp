/*
 * Computes measures of a mesh at its vertices, on request by name. findMeasure() finds the
 * function for a name, which goes through the elements, gathers sums or extremes at their vertices
 * with sumAtVertices(), and makes the final values with toValues(). Measures of angles and edges
 * share overCorners(), which compares squares and takes roots only of the extremes. The result is
 * stored as a system variable of the domain.
 */
#include "Corvane/src/variables/MeshVariableGenerator.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FixedElement.h"
#include "yol/Geometry/VertexSums.h"

namespace yol {

namespace {

struct Largest {
    float value = UNDEFINED;
    void take(float other) {
        // UNDEFINED is larger than valid values, so a plain maximum would never let go of it.
        if (other != UNDEFINED && (value == UNDEFINED || other > value))
            value = other;
    }
    void operator+=(const Largest& o) { take(o.value); }
};

struct Smallest {
    float value = UNDEFINED;
    // Needs no test for UNDEFINED, as a valid value is smaller and replaces it.
    void take(float other) { value = std::min(value, other); }
    void operator+=(const Smallest& o) { take(o.value); }
};

struct VolumeRange {
    Smallest least;
    Largest most;
    void operator+=(const VolumeRange& o) {
        least += o.least;
        most += o.most;
    }
};

template <class Sum, class F>
FloatYOLVectorConcrete toValues(const SharedArray<Sum>& sums, F value) {
    FloatYOLVectorConcrete values(sums.size());
    parallelFor(sums.size(), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            values[i] = value(sums[i]);
    });
    return values;
}

// The two edges that meet at a corner of a face: squares of their lengths, and their dot product.
struct Corner {
    float a, b, dot;
};

// What is compared needs no root; the second function makes the value of the extreme.
float signedSquareOfCosine(const Corner& corner) {
    // Keeps the sign, so the order is that of the cosines. Two edges of length 1 at 120 degrees
    // have the dot product -0.5 and give -0.25; toAngle() makes -0.5 of it, then 2.09 radians.
    // Dividing in two steps avoids the product of both squares, which could overflow.
    return corner.dot / corner.a * (std::abs(corner.dot) / corner.b);
}
float toAngle(float square) {
    // Rounding may bring the root slightly past 1, where acos gives NaN.
    return std::acos(std::clamp(std::copysign(std::sqrt(std::abs(square)), square), -1.f, 1.f));
}
float squareOfRatio(const Corner& corner) {
    // Edges of length 2 and 1 give 4, whose root is the ratio 2.
    return std::max(corner.a, corner.b) / std::min(corner.a, corner.b);
}
float squareOfLonger(const Corner& corner) {
    return std::max(corner.a, corner.b);
}

// Measures the corners of a face. `fixed`: their number where the compiler knows it, else 0.
template <size_t fixed, class Extreme, class F>
[[gnu::always_inline]] inline void takeCorners(std::span<const LocalNode> face, const int* nodes,
                                               const Triplet* vertices, F measure, Extreme* extremes) {
    const size_t size = fixed > 0 ? fixed : face.size();
    // Leaves out edges between nodes at the same place, which would lead to a division by 0, and
    // those whose square is NaN or too large.
    const auto isLength = [](float square) { return square > 0 && square < UNDEFINED; };
    const auto at = [&](size_t i) { return vertices[nodes[face[i]]]; };
    // Both edges point away from the corner, so that their dot product belongs to the angle inside
    // the face.
    Triplet corner = at(0), before = at(size - 1) - corner;
    float beforeSquare = before.dot(before);
#pragma GCC unroll 4
    for (size_t i = 0; i < size; ++i) {
        const Triplet next = at(i + 1 < size ? i + 1 : 0), after = next - corner;
        const float afterSquare = after.dot(after);
        if (isLength(beforeSquare) && isLength(afterSquare))
            extremes[face[i]].take(measure({beforeSquare, afterSquare, before.dot(after)}));
        corner = next;
        // The same edge seen from its other end, so each edge is measured only once on the way
        // around.
        before = -after;
        beforeSquare = afterSquare;
    }
}

template <ShapeType type, class Extreme, class F, size_t... faces>
void takeAllCorners(const int* nodes, const Triplet* vertices, F measure, Extreme* extremes,
                    std::index_sequence<faces...>) {
    // Unfolds into one call for each face, with its number of corners as a constant.
    constexpr const ElementTable& table = shapeTable(type);
    (takeCorners<table.faceSizes[faces]>(table.face(faces), nodes, vertices, measure, extremes), ...);
}

// The extreme at each vertex over the corners of all faces that meet there.
template <class Extreme, class F, class G>
FloatYOLVectorConcrete overCorners(const Geometry& mesh, F measure, G toValue) {
    const Triplet* const vertices = mesh.getVertices().data();
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<Extreme>& sums) {
        const std::span<const int> nodes = element.getSet()->getVertices(element.getIndex());
        // Extremes are gathered within the element first, by local node, so that each vertex is
        // updated once and not for each corner.
        const bool isFixed = visitFixedType(element.getSet()->getType(), [&]<ShapeType type>() {
            Extreme extremes[shapeTable(type).nodes];
            takeAllCorners<type>(nodes.data(), vertices, measure, extremes,
                                 std::make_index_sequence<shapeTable(type).faces>());
            for (size_t i = 0; i < std::size(extremes); ++i)
                sums[nodes[i]] += extremes[i];
            return true;
        });
        if (isFixed)
            return;
        // Other types, such as polyhedra, have no fixed number of nodes and faces, so the sizes
        // are found at run time.
        std::vector<Extreme> extremes(nodes.size());
        for (int f = 0; f < element.getNumFaces(); ++f)
            takeCorners<0>(element.getFace(f), nodes.data(), vertices, measure, extremes.data());
        for (size_t i = 0; i < nodes.size(); ++i)
            sums[nodes[i]] += extremes[i];
    };
    // A vertex without a usable corner stays UNDEFINED, which must not go through the root or the
    // angle.
    return toValues(sumAtVertices<Extreme>(mesh, add),
                    [&](const Extreme& sum) { return sum.value == UNDEFINED ? UNDEFINED : toValue(sum.value); });
}

float root(float square) {
    return std::sqrt(square);
}

FloatYOLVectorConcrete countElements(const Geometry& mesh) {
    const auto add = [](const Shape& element, size_t, size_t, VertexSums<int>& sums) {
        // Counts places in elements: a node that an element names twice counts twice.
        for (int i = 0; i < element.getNumVertices(); ++i)
            ++sums[element.getVertex(i)];
    };
    return toValues(sumAtVertices<int>(mesh, add), [](int count) { return static_cast<float>(count); });
}

FloatYOLVectorConcrete compareVolumes(const Geometry& mesh) {
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<VolumeRange>& sums) {
        const auto volume = static_cast<float>(element.volume(mesh.getVertices()));
        for (int i = 0; i < element.getNumVertices(); ++i) {
            VolumeRange& range = sums[element.getVertex(i)];
            range.least.take(volume);
            range.most.take(volume);
        }
    };
    return toValues(sumAtVertices<VolumeRange>(mesh, add), [](const VolumeRange& range) {
        // Volumes of 2 and 8 at a vertex give 4; a least volume of 0 would divide by 0.
        return range.least.value == 0 ? UNDEFINED : range.most.value / range.least.value;
    });
}

// As all values of elements come to their vertices: small elements, which are near, count more.
FloatYOLVectorConcrete averageInverseVolumes(const Geometry& mesh) {
    struct Powers {
        // In double, as the square of an inverse soon leaves the range of float: a volume of 1e-20
        // gives 1e40.
        double inverse = 0, square = 0;
        void operator+=(const Powers& o) {
            inverse += o.inverse;
            square += o.square;
        }
    };
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    std::vector<size_t> firsts{0}; // element of each set, among all
    for (const ShapeSet* set : mesh.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    const auto add = [&](const Shape& element, size_t set, size_t number, VertexSums<Powers>& sums) {
        // The volumes are listed through all sets, whereas `number` starts at 0 in each.
        const double volume = volumes[firsts[set] + number];
        if (volume > 0)
            for (const int vertex : element.getSet()->getVertices(number))
                sums[vertex] += {1 / volume, 1 / (volume * volume)};
    };
    return toValues(sumAtVertices<Powers>(mesh, add), [](const Powers& sum) {
        // Averages the inverses, weighted by themselves: volumes of 1 and 0.5 give (1 + 4) / (1 +
        // 2) = 1.67, not 1.5. Without a volume above 0 nothing can be told.
        return sum.inverse > 0 ? static_cast<float>(sum.square / sum.inverse) : UNDEFINED;
    });
}

struct Measure {
    size_t position; // in the data interface's list of system variables
    FloatYOLVectorConcrete (*compute)(const Geometry&);
};

// Positions must keep in step with the list of names. An angle falls as its cosine rises, so
// Smallest gives the largest angle and Largest the smallest.
constexpr Measure measures[] = {
    {10, [](const Geometry& mesh) { return overCorners<Smallest>(mesh, signedSquareOfCosine, toAngle); }},
    {11, [](const Geometry& mesh) { return overCorners<Largest>(mesh, signedSquareOfCosine, toAngle); }},
    {12, countElements},
    {13, [](const Geometry& mesh) { return overCorners<Largest>(mesh, squareOfRatio, root); }},
    {14, compareVolumes},
    {15, [](const Geometry& mesh) { return overCorners<Largest>(mesh, squareOfLonger, root); }},
    {16, averageInverseVolumes}, // the mesh itself has those of its elements
};

const Measure* findMeasure(const std::string& name) {
    for (const Measure& measure : measures)
        if (name == TROVDIImp::getSystemVarNameList()[measure.position])
            return &measure;
    return nullptr;
}

} // namespace

// Looks at the name only, so getVariable() may still give null for a domain without a mesh.
bool MeshVariableGenerator::canGenerateVariableInDomain(const std::string& name, const std::string&) const {
    return findMeasure(name) != nullptr;
}

Variable* MeshVariableGenerator::getVariable(const std::string& name, const std::string& domain) const {
    const Measure* measure = findMeasure(name);
    // Stays null for an unknown name too, so below a mesh implies a measure.
    const Geometry* mesh = measure ? DataStorage::instance()->getGeometry(domain) : nullptr;
    return mesh ? VariableUtilities::storeGenerated(
                      name, domain, std::make_unique<ScalarVariable>(measure->compute(*mesh), VarType::System))
                : nullptr;
}

} // namespace yol
