// What a geometry computes from its vertices and shapes: centres, areas, normals, volumes.

#include "ElementLists.h"
#include "FacePolygon.h"
#include "FixedElement.h"
#include "Geometry.h"
#include "GeometryAPI.h"
#include "GeometryCache.h"
#include "VertexSums.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace yol {
namespace {

// Shapes or vertices in one block of work.
constexpr size_t grain = 1 << 12;

// Calls fn(running number, shape) for all shapes of the sets, in parallel.
template <class F>
void forAllShapes(const std::vector<const ShapeSet*>& sets, F fn) {
    size_t first = 0;
    for (const ShapeSet* set : sets) {
        parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                fn(first + i, (*set)[i]);
        });
        first += set->size();
    }
}

// The corners of all faces, grouped by vertex, so that sums at a vertex are formed in one place and one order.
class CornersOfVertices {
  public:
    struct Corner {
        Shape face;
        size_t number;
    };

    // Sorts by counting, in two passes over the same corners. With 2 corners at vertex 0 and 3 at
    // vertex 1, starts_ becomes 0, 2, 5. Node numbers must be below vertexCount.
    CornersOfVertices(const std::vector<const ShapeSet*>& sets, size_t vertexCount) : starts_(vertexCount + 1) {
        const auto forAllCorners = [&](auto fn) {
            for (const ShapeSet* set : sets)
                for (size_t i = 0; i < set->size(); ++i) {
                    const std::span<const int> nodes = set->getVertices(i);
                    for (size_t k = 0; k < nodes.size(); ++k)
                        fn(static_cast<size_t>(nodes[k]), Corner{(*set)[i], k});
                }
        };
        // Counted one place further on, so that the sums below turn each entry into the start of
        // its own vertex.
        forAllCorners([&](size_t vertex, const Corner&) { ++starts_[vertex + 1]; });
        for (size_t v = 0; v < vertexCount; ++v)
            starts_[v + 1] += starts_[v];
        corners_.resize(starts_[vertexCount]);
        // A copy that moves on while the corners are filled in; starts_ itself must stay for the
        // lookup.
        std::vector<size_t> next(starts_.begin(), starts_.end() - 1);
        forAllCorners([&](size_t vertex, const Corner& corner) { corners_[next[vertex]++] = corner; });
    }

    // Empty for a vertex without faces. It points into this object and must not outlive it.
    std::span<const Corner> operator[](size_t vertex) const {
        return {corners_.data() + starts_[vertex], starts_[vertex + 1] - starts_[vertex]};
    }

  private:
    std::vector<size_t> starts_;
    std::vector<Corner> corners_;
};

// Undefined vectors are passed over and stay undefined.
TripletYOLVector normalised(const TripletYOLVector& vectors) {
    TripletYOLVector unit(vectors);
    parallelFor(unit.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (!unit[i].isUndefined())
                unit[i].normalize();
    });
    return unit;
}

// Sums are formed in double and rounded once at the end, so small parts aren't lost on the way.
FloatYOLVectorConcrete rounded(const SharedArray<double>& sums) {
    FieldValues result(sums.size());
    parallelFor(sums.size(), 1 << 16, [&](size_t begin, size_t end) {
        std::transform(&sums[begin], &sums[end], &result[begin], [](double v) { return static_cast<float>(v); });
    });
    return result;
}

// The parts of an element's volume with which its nodes count in a mean: that of a linear function over it is exact.
// The element is made of tetrahedra between its centre, the middle of a face and two corners. A quarter of each belongs
// to each of these; centre and middle pass theirs on to the nodes that they are the mean of.
void getMeanWeights(const Shape& element, const TripletYOLVector& vertices, std::vector<double>& weights) {
    // Fills the weights with each node's sector and returns the volume. The two corners of a
    // tetrahedron keep a quarter each, which makes half of the sector, and the quarter of the
    // centre is spread evenly over all nodes. For a cube of volume 1 with sectors of 1/8 that is
    // 1/16 + 1/32.
    const double volume = element.getSectorVolumes(vertices, weights);
    for (double& weight : weights)
        weight = weight / 2 + volume / (4 * static_cast<double>(weights.size()));
    const Triplet centre = element.calcCentroid(vertices);
    for (int f = 0; f < element.getNumFaces() && !centre.isUndefined(); ++f) {
        const auto face = element.getFace(f);
        const FacePolygon polygon(face, element.getVertices(), vertices.data());
        // Volume of the pyramid from the centre to this face, 1/6 for the cube. A quarter of it
        // goes to the face's nodes in equal parts, 1/96 each. A corner of the cube has three
        // faces, so it gains 1/32 and ends at 1/8, as it should by symmetry.
        const double part = (polygon.mean() - TripletD(centre)).dot(polygon.areaVector()) / 3;
        for (const LocalNode node : face)
            weights[node] += part / (4 * static_cast<double>(face.size()));
    }
}

// Makes a value at the first request.
template <class T, class F>
const T& kept(std::optional<T>& value, F make) {
    // The reference stays good only until the value in the cache is reset or replaced.
    if (!value)
        value = make();
    return *value;
}

} // namespace

const Extents& Geometry::getExtents() const {
    // The namespace is needed, since the bare name would find this method and not the free
    // function.
    return kept(cache().extents, [&] { return yol::getExtents(vertices_); });
}

bool Geometry::hasUndefinedVertices() const {
    return kept(cache().hasUndefinedVertices, [&] {
        std::atomic<bool> any{false};
        parallelFor(vertices_.size(), 1 << 16, [&](size_t begin, size_t end) {
            // Each block collects its own answer and touches the shared flag at most once.
            bool found = false;
            for (size_t v = begin; v < end; ++v)
                found |= vertices_[v].hasInvalidComponent();
            if (found)
                any = true;
        });
        return any.load();
    });
}

const TripletYOLVector& Geometry::getFaceCenters() const {
    return kept(cache().faceCentres, [&] {
        const auto count = static_cast<size_t>(getNumFaces());
        TripletYOLVector centres;
        if (const FaceCenterCalculator* calculator = GeometryAPI::instance()->getFaceCenterCalculator())
            calculator->calculate(*this, centres);
        // Holds without a calculator, and also when it gave a different number of centres. They
        // are then computed here, and a face whose polygon isn't defined gets an undefined centre.
        if (centres.size() != count) {
            centres = TripletYOLVector(count);
            forAllShapes(getFaceSets(), [&](size_t i, const Shape& face) {
                const FacePolygon polygon(face, vertices_);
                centres[i] = polygon.isDefined() ? Triplet(polygon.centreOfArea()) : Triplet::undefined();
            });
        }
        return centres;
    });
}

// The length of each vector is the face's area and its direction the normal, so getFaceNormals and
// getFaceAreas both derive from this one list.
const TripletYOLVector& Geometry::getFaceAreaVectors() const {
    return kept(cache().faceAreaVectors, [&] {
        TripletYOLVector areas(static_cast<size_t>(getNumFaces()));
        forAllShapes(getFaceSets(), [&](size_t i, const Shape& face) {
            const FacePolygon polygon(face, vertices_);
            areas[i] = polygon.isDefined() ? Triplet(polygon.areaVector()) : Triplet::undefined();
        });
        return areas;
    });
}

const TripletYOLVector& Geometry::getFaceNormals() const {
    return kept(cache().faceNormals, [&] { return normalised(getFaceAreaVectors()); });
}

const FloatYOLVector& Geometry::getFaceAreas() const {
    return kept(cache().faceAreas, [&] { return getLengths(getFaceAreaVectors()); });
}

// Area vector and area of each vertex: those of its shares of the faces.
void Geometry::computeVertexAreas() const {
    // Grouping by vertex lets threads share the work without writing to the same sum, and the
    // order of adding, and with it the rounding, stays the same for any number of threads.
    const CornersOfVertices corners(getFaceSets(), vertices_.size());
    TripletYOLVector vectors(vertices_.size());
    FloatYOLVectorConcrete areas(vertices_.size());
    parallelFor(vertices_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t v = begin; v < end; ++v) {
            TripletD sum;
            double area = 0;
            for (const auto& corner : corners[v]) {
                const FacePolygon polygon(corner.face, vertices_);
                if (!polygon.isDefined())
                    continue;
                const TripletD sector = polygon.weight(corner.number);
                sum += sector;
                // Adds lengths, while the vector sum lets directions count. Two sectors of area 1
                // at right angles give an area of 2 but a vector of length 1.41.
                area += sector.length();
            }
            vectors[v] = Triplet(sum);
            areas[v] = static_cast<float>(area);
        }
    });
    // One pass yields both, so they are stored together, and either getter can start it.
    cache().vertexAreaVectors = std::move(vectors);
    cache().vertexAreas = std::move(areas);
}

const TripletYOLVector& Geometry::getVertexAreaVectors() const {
    if (!cache().vertexAreaVectors)
        computeVertexAreas();
    return *cache().vertexAreaVectors;
}

void Geometry::setVertexAreaVectors(TripletYOLVector vectors) {
    // If the areas were still missing, a later request for them would compute both and overwrite
    // the vectors set here.
    getVertexAreas(); // which come with these vectors
    cache().vertexAreaVectors = std::move(vectors);
    // They were derived from the former vectors and are made anew at the next request.
    cache().vertexNormals.reset();
}

const FloatYOLVector& Geometry::getVertexAreas() const {
    if (!cache().vertexAreas)
        computeVertexAreas();
    return *cache().vertexAreas;
}

const TripletYOLVector& Geometry::getVertexNormals() const {
    return kept(cache().vertexNormals, [&] { return normalised(getVertexAreaVectors()); });
}

const FloatYOLVector& Geometry::getVertexVolumes() const {
    if (isDependentSupplementaryGeom())
        return master_->getVertexVolumes();
    return kept(cache().vertexVolumes, [&] {
        // The fixed formulas are used only when all vertices are defined. Otherwise, and for types
        // they don't cover, getMeanWeights does the work.
        const bool isWhole = !hasUndefinedVertices();
        const auto add = [&](const Shape& element, size_t, size_t, VertexSums<double>& sums) {
            const int* const nodes = element.getVertices();
            const auto addShares = [&](const auto& fixed) {
                for (size_t i = 0; i < fixed.size; ++i)
                    sums[nodes[i]] += fixed.weight(i);
            };
            if (isWhole && visitFixedElement(element.getType(), nodes, vertices_.data(), addShares))
                return;
            std::vector<double> shares;
            getMeanWeights(element, vertices_, shares);
            for (size_t i = 0; i < shares.size(); ++i)
                sums[nodes[i]] += shares[i];
        };
        return rounded(sumAtVertices<double>(*this, add));
    });
}

const FloatYOLVector& Geometry::getVertexLengths() const {
    return kept(cache().vertexLengths, [&] {
        SharedArray<double> sums(vertices_.size());
        // Nodes come in pairs, one for each line, and a last one without a partner is ignored.
        // Each end gets half the length, so a vertex between lines of 3 and 5 gets 4. Lines with
        // an undefined end add nothing.
        for (size_t i = 0; i + 1 < lines_.size(); i += 2) {
            const auto a = static_cast<size_t>(lines_[i]), b = static_cast<size_t>(lines_[i + 1]);
            if (vertices_[a].hasInvalidComponent() || vertices_[b].hasInvalidComponent())
                continue;
            const double half = (TripletD(vertices_[b]) - TripletD(vertices_[a])).length() / 2;
            sums[a] += half;
            sums[b] += half;
        }
        return rounded(sums);
    });
}

// The volumes come with them where both need the same parts of each element. Polyhedra measure them by another way.
const TripletYOLVector& Geometry::getElementCenters() const {
    return kept(cache().elementCentres, [&] {
        const bool isWhole = !hasUndefinedVertices();
        const std::vector<const ShapeSet*> sets = getElementSets();
        const bool hasPolyhedra = std::ranges::count(sets, ShapeType::Polyhedron, &ShapeSet::getType) > 0;
        // Volumes are taken along only if each element can give one on the way. The fallback below
        // writes a centre but no volume, and a dependent geometry gets its volumes from its
        // master.
        const bool needsVolumes =
            isWhole && !hasPolyhedra && !isDependentSupplementaryGeom() && !cache().elementVolumes;
        TripletYOLVector centres;
        centres.redefine(FieldValues(getNumElements() * 3));
        // Stays empty when the volumes aren't needed, so nothing may be written to it then.
        FloatYOLVectorConcrete volumes(needsVolumes ? getNumElements() : 0);
        forAllShapes(sets, [&](size_t i, const Shape& element) {
            const auto take = [&](const auto& fixed) {
                centres[i] = Triplet(fixed.centreOfVolume());
                if (needsVolumes)
                    volumes[i] = static_cast<float>(fixed.volume());
            };
            if (isWhole && visitFixedElement(element.getType(), element.getVertices(), vertices_.data(), take))
                return;
            centres[i] = element.calcCentreOfVolume(vertices_);
        });
        // Stored from inside the computation of the centres, so a later getElementVolumes finds
        // them ready.
        if (needsVolumes)
            cache().elementVolumes = std::move(volumes);
        return centres;
    });
}

const FloatYOLVector& Geometry::getElementVolumes() const {
    if (isDependentSupplementaryGeom())
        return master_->getElementVolumes();
    return kept(cache().elementVolumes, [&] {
        const bool isWhole = !hasUndefinedVertices();
        FloatYOLVectorConcrete volumes(getNumElements());
        forAllShapes(getElementSets(), [&](size_t i, const Shape& element) {
            const auto take = [&](const auto& fixed) { volumes[i] = static_cast<float>(fixed.volume()); };
            // With undefined vertices the fixed formulas aren't even tried; the general volume
            // then serves for every element, as it does for types without a formula.
            if (!isWhole || !visitFixedElement(element.getType(), element.getVertices(), vertices_.data(), take))
                volumes[i] = static_cast<float>(element.volume(vertices_));
        });
        return volumes;
    });
}

const std::vector<ElementFace>& Geometry::getOuterFaces() const {
    // A dependent geometry keeps no list of its own and passes on that of its master, as with the
    // volumes.
    if (isDependentSupplementaryGeom())
        return master_->getOuterFaces();
    return kept(cache().outerFaces, [&] { return findOuterFaces(listElements(getElementSets()), vertices_.size()); });
}

const RoundSides& Geometry::getRoundSides() const {
    return kept(cache().roundSides, [&] { return RoundSides(*this); });
}

} // namespace yol
