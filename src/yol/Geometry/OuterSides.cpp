#include "yol/Geometry/OuterSides.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>
#include <numeric>

namespace yol {
namespace {

constexpr size_t grain = 1 << 13;

// Those of the outer faces with some numbers, in this order.
std::unique_ptr<Geometry> copyFaces(const Geometry& mesh, const std::vector<std::vector<size_t>>& wanted) {
    const std::vector<ElementFace>& outer = mesh.getOuterFaces();
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const TripletYOLVector& vertices = mesh.getVertices();
    auto faces = std::make_unique<Geometry>();
    std::vector<int> numbers, nodes;
    std::vector<size_t> ends;
    for (const std::vector<size_t>& part : wanted)
        for (const size_t number : part) {
            const ElementFace& face = outer[number];
            const Shape element = (*sets[face.set])[face.element];
            numbers.resize(vertices.size(), -1);
            for (const LocalNode node : element.getFace(face.face)) {
                const auto vertex = size_t(element.getVertex(node));
                if (numbers[vertex] < 0) {
                    numbers[vertex] = faces->getNumVertices();
                    faces->getVertices().push_back(vertices[vertex]);
                }
                nodes.push_back(numbers[vertex]);
            }
            ends.push_back(nodes.size());
        }
    ShapeSet& set = *faces->addFaceSet("POLYGON", ShapeType::Polygon, ends.size());
    for (size_t f = 0, node = 0; f < ends.size(); ++f) {
        WritableShape face = set[f];
        face.setNumVertices(int(ends[f] - node));
        for (int corner = 0; node < ends[f]; ++node)
            face.setVertex(corner++, nodes[node]);
    }
    return faces;
}

// The faces at each vertex, one after the other.
class FacesOfVertices {
  public:
    template <class ForCorners>
    FacesOfVertices(size_t numVertices, size_t numFaces, ForCorners forCorners) : firsts_(numVertices + 2) {
        for (size_t face = 0; face < numFaces; ++face)
            forCorners(face, [&](size_t vertex) { ++firsts_[vertex + 2]; });
        std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
        faces_.resize(firsts_.back());
        for (size_t face = 0; face < numFaces; ++face)
            forCorners(face, [&](size_t vertex) { faces_[firsts_[vertex + 1]++] = uint32_t(face); });
    }
    std::span<const uint32_t> operator[](size_t vertex) const {
        return std::span(faces_).subspan(firsts_[vertex], firsts_[vertex + 1] - firsts_[vertex]);
    }

  private:
    std::vector<uint32_t> firsts_, faces_;
};

} // namespace

std::unique_ptr<Geometry>
selectOuterFaces(const Geometry& mesh, const std::function<bool(const Triplet& low, const Triplet& high)>& isWanted) {
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const TripletYOLVector& vertices = mesh.getVertices();
    const std::vector<ElementFace>& outer = mesh.getOuterFaces();
    std::vector<std::vector<size_t>> wanted((outer.size() + grain - 1) / grain);
    parallelFor(outer.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = (*sets[outer[i].set])[outer[i].element];
            Triplet low(FLT_MAX), high(-FLT_MAX);
            for (const LocalNode node : element.getFace(outer[i].face))
                for (size_t c = 0; c < 3; ++c) {
                    const float at = vertices[size_t(element.getVertex(node))][c];
                    low[c] = std::min(low[c], at);
                    high[c] = std::max(high[c], at);
                }
            if (isWanted(low, high))
                wanted[begin / grain].push_back(i);
        }
    });
    return copyFaces(mesh, wanted);
}

RoundSides::RoundSides(const Geometry& mesh) {
    constexpr float flat = 1e-4f, edge = 0.65f; // sines of angles between faces
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const TripletYOLVector& vertices = mesh.getVertices();
    const std::vector<ElementFace>& outer = mesh.getOuterFaces();
    const auto forCorners = [&](size_t face, auto take) {
        const Shape element = (*sets[outer[face].set])[outer[face].element];
        for (const LocalNode node : element.getFace(outer[face].face))
            take(size_t(element.getVertex(node)));
    };
    std::vector<Triplet> normals(outer.size());
    parallelFor(outer.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = (*sets[outer[i].set])[outer[i].element];
            const FacePolygon face(element.getFace(outer[i].face), element.getVertices(), vertices.data());
            normals[i] = Triplet(face.normal().value_or(TripletD()));
        }
    });
    const FacesOfVertices around(vertices.size(), outer.size(), forCorners);
    std::vector<float> heightsOfAll(outer.size());
    parallelFor(outer.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            Triplet low(FLT_MAX), high(-FLT_MAX);
            float most = 0;
            forCorners(i, [&](size_t vertex) {
                for (size_t c = 0; c < 3; ++c) {
                    low[c] = std::min(low[c], vertices[vertex][c]);
                    high[c] = std::max(high[c], vertices[vertex][c]);
                }
                for (const uint32_t next : around[vertex])
                    if (const float turn = normals[i].cross(normals[next]).length();
                        turn < edge && normals[i].dot(normals[next]) > 0)
                        most = std::max(most, turn);
            });
            if (most > flat)
                heightsOfAll[i] = most * (high - low).length() / 4; // twice that of an even bend
        }
    });
    // Those around them tell where a bend begins.
    std::vector<std::vector<size_t>> wanted((outer.size() + grain - 1) / grain);
    parallelFor(outer.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            bool isWanted = false;
            forCorners(i, [&](size_t vertex) {
                isWanted = isWanted ||
                           std::ranges::any_of(around[vertex], [&](uint32_t next) { return heightsOfAll[next] > 0; });
            });
            if (isWanted)
                wanted[begin / grain].push_back(i);
        }
    });
    for (const std::vector<size_t>& part : wanted)
        for (const size_t face : part)
            heights.push_back(heightsOfAll[face]);
    if (heights.empty())
        return;
    faces = copyFaces(mesh, wanted);
    faces->getExtents(); // before many threads ask
    faces->getFaceTree();
}

float findLongest(const Geometry& faces) {
    float longest = 0;
    Triplet low, high;
    for (const ShapeSet* set : faces.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            (*set)[i].calcExtents(faces.getVertices(), low, high);
            longest = std::max(longest, (high - low).length());
        }
    return longest;
}

} // namespace yol
