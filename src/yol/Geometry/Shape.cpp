/*
 * Answers questions about the nodes, faces and size of one shape, which itself holds just a set
 * and an index. Connectivity comes from the set or, for fixed elements, from shared tables;
 * positions come from the vertices that the caller passes in. Measures of elements are sums over
 * their faces, each joined to a central point to form a pyramid, so they rely on faces that run
 * around outward. Sums are kept in double precision and rounded to single at the end where a
 * Triplet is returned.
 */
#include "Shape.h"

#include "FacePolygon.h"
#include "FixedElement.h"
#include "ShapeSet.h"
#include "ShapeTables.h"
#include "ShapeWeights.h"

#include <numeric>

namespace yol {
namespace {

constexpr LocalNode countingUp[] = {0, 1, 2, 3, 4, 5};

void findExtents(std::span<const int> nodes, const TripletYOLVector& vertices, Triplet& min, Triplet& max) {
    Triplet low(FLT_MAX), high(-FLT_MAX);
    for (const int node : nodes) {
        const Triplet& p = vertices[static_cast<size_t>(node)];
        if (!p.hasInvalidComponent())
            for (size_t c = 0; c < 3; ++c) {
                low[c] = std::min(low[c], p[c]);
                high[c] = std::max(high[c], p[c]);
            }
    }
    // Without a single valid point low is still above high, and both results become undefined.
    const bool any = low.x() <= high.x();
    min = any ? low : Triplet::undefined();
    max = any ? high : Triplet::undefined();
}

// Null unless all opposite corners of a hexahedron have the same middle. That is its centre then.
std::optional<TripletD> findMiddleOfBox(const int* nodes, const TripletYOLVector& vertices) {
    // Nodes count in binary, so 7 - node flips all three digits and gives the opposite corner: 1
    // (100) pairs with 6 (011).
    const auto addOpposites = [&](size_t node) {
        return TripletD(vertices[static_cast<size_t>(nodes[node])]) +
               TripletD(vertices[static_cast<size_t>(nodes[7 - node])]);
    };
    const TripletD sum = addOpposites(0);
    // The comparison is exact on purpose: a slightly distorted hexahedron takes the general way
    // instead. Skewed boxes pass too, as long as opposite faces are parallel and equal.
    return sum == addOpposites(1) && sum == addOpposites(2) && sum == addOpposites(3) ? std::optional(sum * 0.5)
                                                                                      : std::nullopt;
}

} // namespace

ShapeType Shape::getType() const {
    return set_->type_;
}

int Shape::getNumVertices() const {
    // A positive stride means that all shapes of the set have the same number of vertices;
    // otherwise each has its own list.
    return set_->stride_ > 0 ? set_->stride_ : static_cast<int>(set_->lists_[index_].size());
}

const int* Shape::getVertices() const {
    return set_->getVertices(index_).data();
}

int Shape::getNumFaces() const {
    if (isFixedElement(getType()))
        return shapeTable(getType()).faces;
    if (getType() == ShapeType::Polyhedron) {
        const auto list = set_->faces_[index_];
        return list.empty() ? 0 : list[0];
    }
    return getType() == ShapeType::Edge ? 0 : 1;
}

std::span<const LocalNode> Shape::getFace(int face) const {
    if (isFixedElement(getType()))
        return shapeTable(getType()).face(face);
    if (getType() == ShapeType::Polyhedron) {
        const auto list = set_->faces_[index_];
        // The list holds the number of faces, then where each face ends, then the local nodes of
        // all faces. For a tetrahedron stored as 4, 3, 6, 9, 12, nodes..., face 1 begins at 3 and
        // ends at 6, so its nodes are entries 8 to 10.
        const size_t f = static_cast<size_t>(face), begin = f == 0 ? 0 : list[f], end = list[f + 1];
        return list.subspan(1 + list[0] + begin, end - begin);
    }
    const auto count = static_cast<size_t>(getNumVertices());
    if (count <= std::size(countingUp))
        return {countingUp, count};
    // Built once on first use and kept, so the returned span stays valid. It has 65536 entries
    // because a LocalNode has 16 bits.
    static const std::vector<LocalNode> all = [] {
        std::vector<LocalNode> numbers(1 << 16);
        std::iota(numbers.begin(), numbers.end(), LocalNode{0});
        return numbers;
    }();
    return {all.data(), std::min(count, all.size())};
}

Triplet Shape::calcCentroid(const TripletYOLVector& vertices) const {
    const int* const nodes = getVertices();
    const int count = getNumVertices();
    TripletD sum;
    for (int i = 0; i < count; ++i) {
        const Triplet& p = vertices[static_cast<size_t>(nodes[i])];
        if (p.hasInvalidComponent())
            return Triplet::undefined();
        sum += TripletD(p);
    }
    return count > 0 ? Triplet(sum / count) : Triplet::undefined();
}

Triplet Shape::calcCentreOfVolume(const TripletYOLVector& vertices) const {
    const Triplet mean = calcCentroid(vertices);
    // In a tetrahedron the mean of the corners is already the centre of volume. An undefined mean
    // has to stop here, since the next step needs all vertices defined.
    if (getType() == ShapeType::Tetrahedron || mean.isUndefined())
        return mean;
    return Triplet(TripletD(mean) + findWayToCentreOfVolume(vertices, TripletD(mean)));
}

// From a place nearby nothing is lost to rounding.
TripletD Shape::findWayToCentreOfVolume(const TripletYOLVector& vertices, const TripletD& from) const {
    if (getType() == ShapeType::Hexahedron)
        if (const std::optional<TripletD> middle = findMiddleOfBox(getVertices(), vertices))
            return *middle - from;
    TripletD mean;
    if (visitFixedElement(getType(), getVertices(), vertices.data(),
                          [&](const auto& element) { mean = element.centreOfVolume() - from; }))
        return mean;
    // From here on positions are relative to the given place, and those in the loop over faces
    // also to the mean of the vertices, which keeps the numbers small far from the origin.
    const std::span<const int> nodes(getVertices(), static_cast<size_t>(getNumVertices()));
    for (const int node : nodes)
        mean += TripletD(vertices[static_cast<size_t>(node)]) - from;
    mean *= 1 / static_cast<double>(nodes.size());
    double volume = 0; // six times that of the tetrahedra between the mean, the middle of a face and two corners
    TripletD sum;
    for (int f = 0; f < getNumFaces(); ++f) {
        const FacePolygon polygon(*this, f, vertices);
        const auto wayTo = [&](const TripletD& place) { return place - from - mean; };
        const TripletD middle = wayTo(polygon.mean());
        for (size_t i = 0; i < polygon.size(); ++i) {
            const TripletD a = wayTo(polygon[i]), b = wayTo(polygon[(i + 1) % polygon.size()]);
            const double part = middle.dot(a.cross(b));
            volume += part;
            // A tetrahedron's centre is the mean of its four corners. One of them is the origin
            // here, which leaves a quarter of the sum of the other three, weighted by volume.
            sum += (middle + a + b) * (part / 4);
        }
    }
    // Flat or inverted shapes have no positive volume to divide by and get the mean of their
    // vertices.
    return volume > 0 ? mean + sum * (1 / volume) : mean;
}

void Shape::calcExtents(const TripletYOLVector& vertices, Triplet& min, Triplet& max) const {
    findExtents({getVertices(), static_cast<size_t>(getNumVertices())}, vertices, min, max);
}

// When there is no normal, the caller's vector is left unchanged.
bool Shape::getNormal(const TripletYOLVector& vertices, Triplet& normal) const {
    const std::optional<TripletD> found = FacePolygon(*this, vertices).normal();
    if (found)
        normal = Triplet(*found);
    return found.has_value();
}

Triplet Shape::getAreaVectorForFace(int face, const TripletYOLVector& vertices) const {
    const FacePolygon polygon(*this, face, vertices);
    return polygon.isDefined() ? Triplet(polygon.areaVector()) : Triplet::undefined();
}

double Shape::volume(const TripletYOLVector& vertices) const {
    const Triplet centre = isElement(getType()) ? calcCentroid(vertices) : Triplet::undefined();
    if (centre.isUndefined())
        return 0;
    double sum = 0;
    for (int f = 0; f < getNumFaces(); ++f) {
        const FacePolygon polygon(*this, f, vertices);
        // Three times the volume of the pyramid from the centre to this face. A unit cube adds 0.5
        // * 1 for each of six faces, which makes 3, and a third of that is 1.
        sum += (polygon.mean() - TripletD(centre)).dot(polygon.areaVector());
    }
    return sum / 3;
}

double Shape::lengthScale(const TripletYOLVector& vertices) const {
    if (getType() == ShapeType::Edge)
        return (vertices[static_cast<size_t>(getVertex(1))] - vertices[static_cast<size_t>(getVertex(0))]).length();
    // The volume of an inverted element is negative, but its length still comes out positive: -8
    // gives 2.
    if (isElement(getType()))
        return std::cbrt(std::fabs(volume(vertices)));
    const Triplet area = getAreaVectorForFace(0, vertices);
    return area.isUndefined() ? 0 : std::sqrt(area.length());
}

double Shape::getSectorVolumes(const TripletYOLVector& vertices, std::vector<double>& perVertex) const {
    // Clears what the caller's vector held before, so the shares are all zero when the centre is
    // undefined.
    perVertex.assign(static_cast<size_t>(getNumVertices()), 0.0);
    const Triplet centre = calcCentroid(vertices);
    if (centre.isUndefined())
        return 0;
    const int* const nodes = getVertices();
    for (int f = 0; f < getNumFaces(); ++f) {
        const auto face = getFace(f);
        const FacePolygon polygon(face, nodes, vertices.data());
        const TripletD height = polygon.mean() - TripletD(centre);
        for (size_t i = 0; i < face.size(); ++i)
            perVertex[face[i]] += height.dot(polygon.sector(i)) / 3;
    }
    return std::accumulate(perVertex.begin(), perVertex.end(), 0.0);
}

} // namespace yol
