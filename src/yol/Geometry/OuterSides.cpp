/*
 * Picks outer faces of a mesh's elements, copies them into a Geometry of their own and tells from
 * the angles between neighbours which lie on a rounded side. A face goes by its number in the
 * mesh's list: select tests the numbers on many threads, and copy turns the chosen ones into
 * polygons in the same order. RoundSides estimates a height for each face first, then keeps the
 * faces with a height and their neighbours.
 */
#include "yol/Geometry/OuterSides.h"

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/FacesOfVertices.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>

namespace yol {
namespace {

constexpr size_t grain = 1 << 13;

// The outer faces of a mesh's elements, by their numbers.
class OuterSides {
  public:
    // Faces and vertices are held by reference, so the mesh must outlive this object.
    explicit OuterSides(const Geometry& mesh)
        : faces_(mesh.getOuterFaces()), sets_(mesh.getElementSets()), vertices_(mesh.getVertices()) {}

    size_t size() const { return faces_.size(); }

    template <class F>
    void forCorners(size_t number, F visit) const {
        const Shape element = getElement(number);
        for (const LocalNode node : element.getFace(faces_[number].face))
            visit(size_t(element.getVertex(node)));
    }
    Extents findExtents(size_t number) const {
        Extents extents{Triplet(FLT_MAX), Triplet(-FLT_MAX)};
        forCorners(number, [&](size_t vertex) {
            for (size_t c = 0; c < 3; ++c) {
                extents.min[c] = std::min(extents.min[c], vertices_[vertex][c]);
                extents.max[c] = std::max(extents.max[c], vertices_[vertex][c]);
            }
        });
        return extents;
    }
    Triplet findNormal(size_t number) const {
        const Shape element = getElement(number);
        const FacePolygon face(element, faces_[number].face, vertices_);
        return Triplet(face.normal().value_or(TripletD()));
    }

    // Many threads ask which are wanted.
    template <class F>
    std::vector<size_t> select(F isWanted) const {
        // One list per block, so threads need no lock: 10000 faces give (10000 + 8191) / 8192 = 2
        // lists. No two blocks may start within the same multiple of grain, as begin / grain picks
        // the list.
        std::vector<std::vector<size_t>> parts((size() + grain - 1) / grain);
        parallelFor(size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (isWanted(i))
                    parts[begin / grain].push_back(i);
        });
        std::vector<size_t> wanted;
        for (const std::vector<size_t>& part : parts)
            wanted.insert(wanted.end(), part.begin(), part.end());
        return wanted;
    }

    std::unique_ptr<Geometry> copy(const std::vector<size_t>& wanted) const {
        auto faces = std::make_unique<Geometry>();
        // The new number of each mesh vertex, -1 until a wanted face uses it, so faces with a
        // common corner share one copy.
        std::vector<int> numbers(wanted.empty() ? 0 : vertices_.size(), -1), nodes;
        std::vector<size_t> ends;
        for (const size_t number : wanted) {
            forCorners(number, [&](size_t vertex) {
                if (numbers[vertex] < 0) {
                    numbers[vertex] = faces->getNumVertices();
                    faces->getVertices().push_back(vertices_[vertex]);
                }
                nodes.push_back(numbers[vertex]);
            });
            ends.push_back(nodes.size());
        }
        ShapeSet& set = *faces->addFaceSet("POLYGON", ShapeType::Polygon, ends.size());
        // node runs on through all faces: with ends 3 and 7, the first face takes nodes 0 to 2 and
        // the second 3 to 6.
        for (size_t f = 0, node = 0; f < ends.size(); ++f) {
            WritableShape face = set[f];
            face.setNumVertices(int(ends[f] - node));
            for (int corner = 0; node < ends[f]; ++node)
                face.setVertex(corner++, nodes[node]);
        }
        return faces;
    }

  private:
    Shape getElement(size_t number) const { return (*sets_[faces_[number].set])[faces_[number].element]; }

    const std::vector<ElementFace>& faces_;
    const std::vector<const ShapeSet*> sets_;
    const TripletYOLVector& vertices_;
};

// How far the round side may lie off each face; 0 where all around is flat, or turns at an edge.
std::vector<float> findHeights(const OuterSides& sides, const FacesOfVertices& around) {
    // An edge begins at about 40 degrees. Sines shrink again beyond a right angle, 0.17 at 170
    // degrees, so the dot product must be positive too.
    constexpr float flat = 1e-4f, edge = 0.65f; // sines of angles between faces
    std::vector<Triplet> normals(sides.size());
    parallelFor(sides.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            normals[i] = sides.findNormal(i);
    });
    std::vector<float> heights(sides.size());
    parallelFor(sides.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            float most = 0;
            sides.forCorners(i, [&](size_t vertex) {
                for (const uint32_t next : around[vertex])
                    if (const float turn = normals[i].cross(normals[next]).length();
                        turn < edge && normals[i].dot(normals[next]) > 0)
                        most = std::max(most, turn);
            });
            // An arc that turns by a small angle t over a chord d rises about d * t / 8. Here a
            // turn of 0.2 and a diagonal of 10 give 0.2 * 10 / 4 = 0.5.
            if (most > flat)
                heights[i] = most * sides.findExtents(i).diagonal() / 4; // twice that of an even bend
        }
    });
    return heights;
}

} // namespace

// Boxes that share only a boundary point touch as well; a NaN in a bound gives false.
bool touch(const Extents& one, const Extents& other) {
    for (size_t c = 0; c < 3; ++c)
        if (!(one.min[c] <= other.max[c] && one.max[c] >= other.min[c]))
            return false;
    return true;
}

// Only boxes are compared, so a slanted face may be taken though it misses the box itself. If none
// touches, the result has an empty set and isn't null.
std::unique_ptr<Geometry> selectOuterFaces(const Geometry& mesh, const Extents& near) {
    const OuterSides sides(mesh);
    return sides.copy(sides.select([&](size_t i) { return touch(near, sides.findExtents(i)); }));
}

RoundSides::RoundSides(const Geometry& mesh) {
    const OuterSides sides(mesh);
    const FacesOfVertices around(mesh.getVertices().size(), sides.size(),
                                 [&](size_t face, auto visit) { sides.forCorners(face, visit); });
    const std::vector<float> heightsOfAll = findHeights(sides, around);
    // Those around them tell where a bend begins.
    const std::vector<size_t> wanted = sides.select([&](size_t i) {
        bool isWanted = false;
        sides.forCorners(i, [&](size_t vertex) {
            isWanted =
                isWanted || std::ranges::any_of(around[vertex], [&](uint32_t next) { return heightsOfAll[next] > 0; });
        });
        return isWanted;
    });
    if (wanted.empty())
        return;
    // In the order of wanted, which copy keeps: heights[i] belongs to polygon i. A neighbour that
    // doesn't bend itself has 0.
    for (const size_t face : wanted)
        heights.push_back(heightsOfAll[face]);
    faces = sides.copy(wanted);
    faces->getExtents(); // before many threads ask
    faces->getFaceTree();
}

// Takes the diagonal of each face's box, not an edge: a unit square in a coordinate plane gives
// about 1.41. Without faces it is 0.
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
