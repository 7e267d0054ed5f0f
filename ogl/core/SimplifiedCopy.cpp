/*
 * Coarsens a surface on a thread of its own by joining vertices that share a cell of a grid.
 * make() runs the steps in a fixed order: joinVertices() numbers the occupied cells,
 * collectTriangles() uses these numbers to gather planes and triangles, and getShapes() settles
 * where each joined vertex goes. A request to stop is noticed within the first two steps and
 * leaves the copy unfinished. Other threads learn from ready_ alone that shapes_ may be read.
 */
#include "ogl/core/SimplifiedCopy.h"

#include "ogl/core/ColourSource.h"
#include "ogl/core/FaceList.h"
#include "ogl/core/Limited.h"

#include <tbb/parallel_sort.h>

namespace {

// Limits the memory of joinVertices(): a cube then has 257 * 257 * 257 cells, about 17 million,
// with four bytes for each.
constexpr int mostCellsPerSide = 256;

// Sum of squared distances to the planes of faces: the point where it is least keeps edges and corners.
struct Quadric {
    double xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0, xd = 0, yd = 0, zd = 0;

    // The plane is where dot(n, p) + d = 0, and n must have length 1 for the sum to hold squared
    // distances. A plane has the same weight whatever the size of its face.
    void addPlane(Vec3f n, double d) {
        xx += n.x * n.x, xy += n.x * n.y, xz += n.x * n.z, yy += n.y * n.y, yz += n.y * n.z, zz += n.z * n.z;
        xd += n.x * d, yd += n.y * d, zd += n.z * d;
    }

    // False when the planes leave a direction open.
    bool lowest(Vec3f& p) const {
        // The sum is least where a symmetric system of three equations holds. It is solved with
        // the cofactors a, b, c, e, f and g, divided by the determinant.
        const double a = yy * zz - yz * yz, b = xz * yz - xy * zz, c = xy * yz - xz * yy;
        const double determinant = xx * a + xy * b + xz * c, size = xx + yy + zz;
        // Both sides grow with the cube of the number of planes, so that number doesn't matter.
        // Three perpendicular planes give 1 against 0.0027 and pass; a flat face or a straight
        // edge gives about 0 and fails. Written with a negation so that NaN fails too, and p stays
        // untouched.
        if (!(std::abs(determinant) > 1e-4 * size * size * size))
            return false;
        const double e = xx * zz - xz * xz, f = xy * xz - xx * yz, g = xx * yy - xy * xy;
        p = {static_cast<float>(-(a * xd + b * yd + c * zd) / determinant),
             static_cast<float>(-(b * xd + e * yd + f * zd) / determinant),
             static_cast<float>(-(c * xd + f * yd + g * zd) / determinant)};
        return true;
    }
};

class Grid {
  public:
    Grid(const Box& bounds, int cellsPerSide)
        : origin_(bounds.min), cellSize_(bounds.largestExtent() / static_cast<float>(cellsPerSide)) {
        // One cell more than fits, for points on the far side: with 200 cells along the longest
        // side, a point at its end has offset 200 and needs a 201st cell.
        const auto cells = [&](float length) {
            return std::clamp(static_cast<int>(length / cellSize_) + 1, 1, cellsPerSide + 1);
        };
        nx_ = cells(bounds.max.x - bounds.min.x);
        ny_ = cells(bounds.max.y - bounds.min.y);
        nz_ = cells(bounds.max.z - bounds.min.z);
    }
    size_t size() const { return static_cast<size_t>(nx_) * static_cast<size_t>(ny_) * static_cast<size_t>(nz_); }
    float cellSize() const { return cellSize_; }
    size_t cellOf(Vec3f p) const {
        // Rounding may carry a point slightly past the box; the limit keeps the index within the
        // grid.
        const auto index = [&](float offset, int n) {
            return static_cast<size_t>(limited(offset / cellSize_, 0.f, static_cast<float>(n - 1)));
        };
        return (index(p.z - origin_.z, nz_) * static_cast<size_t>(ny_) + index(p.y - origin_.y, ny_)) *
                   static_cast<size_t>(nx_) +
               index(p.x - origin_.x, nx_);
    }

  private:
    Vec3f origin_;
    float cellSize_;
    int nx_, ny_, nz_;
};

// Joins the vertices of a surface that lie in one cell, and keeps the faces that still have three different corners.
// Stopped, both steps return false.
class Simplification {
  public:
    Simplification(const std::stop_token& stop, const Shapes& source, const Box& bounds, int cellsPerSide)
        : stop_(stop), source_(source), origin_(bounds.min), grid_(bounds, cellsPerSide),
          places_(asPoints(std::span(source.vertices))) {}

    // A joined vertex gets its number when the first vertex falls into its cell, so cells that
    // stay empty cost only their -1 and each count is at least 1.
    bool joinVertices() {
        std::vector<int32_t> vertexOfCell(grid_.size(), -1);
        newVertices_.resize(places_.size());
        for (size_t v = 0; v < places_.size(); ++v) {
            if (isStopped(v))
                return false;
            int32_t& vertex = vertexOfCell[grid_.cellOf(places_[v])];
            if (vertex < 0) {
                vertex = static_cast<int32_t>(joined_.size());
                joined_.emplace_back();
            }
            newVertices_[v] = vertex;
            Joined& joined = joined_[static_cast<size_t>(vertex)];
            joined.place = joined.place + (places_[v] - origin_);
            if (!source_.vertexValues.empty())
                joined.addValue(source_.vertexValues[v]);
            ++joined.count;
        }
        return true;
    }

    // Needs the numbers from joinVertices(). Polygons are cut into fans around their first corner:
    // 0 1 2 3 4 becomes 0 1 2, 0 2 3 and 0 3 4.
    bool collectTriangles() {
        planes_.resize(joined_.size());
        const FaceList faces(source_.numFaces, source_.faces);
        for (size_t face = 0; face < faces.size(); ++face) {
            if (isStopped(face))
                return false;
            const auto polygon = faces[face];
            for (size_t i = 2; i < polygon.size(); ++i)
                addTriangle({static_cast<size_t>(polygon[0]), static_cast<size_t>(polygon[i - 1]),
                             static_cast<size_t>(polygon[i])},
                            static_cast<uint32_t>(face));
        }
        // Equal triangles must be neighbours for std::unique. The order goes by corners and then
        // by face, so the one of the lowest face stays and gives its value.
        tbb::parallel_sort(triangles_.begin(), triangles_.end());
        triangles_.erase(std::unique(triangles_.begin(), triangles_.end(),
                                     [](const Triangle& a, const Triangle& b) { return a.corners == b.corners; }),
                         triangles_.end());
        return !stop_.stop_requested();
    }

    Shapes getShapes() const {
        Shapes shapes;
        shapes.vertexValue = source_.vertexValue;
        shapes.faceValue = source_.faceValue;
        for (size_t vertex = 0; vertex < joined_.size(); ++vertex) {
            const Vec3f p = findPlace(vertex) + origin_;
            shapes.vertices.insert(shapes.vertices.end(), {p.x, p.y, p.z});
            if (!source_.vertexValues.empty())
                shapes.vertexValues.push_back(joined_[vertex].getValue());
        }
        shapes.faces.reserve(4 * triangles_.size());
        for (const auto& [corners, face] : triangles_) {
            shapes.faces.insert(shapes.faces.end(), {3, corners[0], corners[1], corners[2]});
            if (!source_.faceValues.empty())
                shapes.faceValues.push_back(source_.faceValues[face]);
        }
        shapes.numFaces = static_cast<int>(triangles_.size());
        return shapes;
    }

  private:
    struct Joined {
        // Single colours can't be averaged, so they are kept apart: 1, 3 and a single colour give
        // 2. Only where there are no other values does the single colour show, the last one added.
        void addValue(float value) {
            if (isSingleColour(value))
                singleColour = value;
            else
                valueSum += value, ++valueCount;
        }
        float getValue() const { return valueCount > 0 ? static_cast<float>(valueSum / valueCount) : singleColour; }

        Vec3f place; // a sum, relative to the first corner of the box, so that it keeps its digits
        int count = 0, valueCount = 0;
        double valueSum = 0;
        float singleColour = unsetValue;
    };
    struct Triangle {
        std::array<int32_t, 3> corners; // the smallest first
        uint32_t face;
        auto operator<=>(const Triangle&) const = default;
    };

    // Asks at step 0 and then every 65536 steps, which keeps the cost out of the inner loops.
    bool isStopped(size_t step) const { return step % 65536 == 0 && stop_.stop_requested(); }

    void addTriangle(const std::array<size_t, 3>& old, uint32_t face) {
        const Vec3f a = places_[old[0]] - origin_;
        const Vec3f n = normalised(cross(places_[old[1]] - places_[old[0]], places_[old[2]] - places_[old[0]]));
        std::array<int32_t, 3> corners{newVertices_[old[0]], newVertices_[old[1]], newVertices_[old[2]]};
        // Done before collapsed triangles are dropped: they vanish from the copy, but their planes
        // still help to place the vertex.
        for (const int32_t corner : corners)
            planes_[static_cast<size_t>(corner)].addPlane(n, -dot(n, a));
        if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
            return;
        // Turning the corners keeps the side that the triangle faces: 7 2 5 and 5 7 2 both become
        // 2 5 7, while 2 7 5 remains a different triangle.
        std::rotate(corners.begin(), std::ranges::min_element(corners), corners.end());
        triangles_.push_back({corners, face});
    }

    // Planes that are nearly parallel can meet far away, which would make a spike. A place a
    // cell's size or more from the mean is therefore refused.
    Vec3f findPlace(size_t vertex) const {
        const Vec3f mean = 1 / static_cast<float>(joined_[vertex].count) * joined_[vertex].place;
        Vec3f best = mean;
        return planes_[vertex].lowest(best) && length(best - mean) < grid_.cellSize() ? best : mean;
    }

    const std::stop_token& stop_;
    const Shapes& source_;
    const Vec3f origin_;
    const Grid grid_;
    const std::span<const Vec3f> places_;
    std::vector<int32_t> newVertices_; // of those of the source
    std::vector<Joined> joined_;
    std::vector<Quadric> planes_; // of the faces at each of them
    std::vector<Triangle> triangles_;
};

} // namespace

// The box and the tolerance are copied into the thread, but the source is only referred to.
SimplifiedCopy::SimplifiedCopy(const Shapes& source, const Box& bounds, float tolerance)
    : worker_([this, &source, bounds, tolerance](const std::stop_token& stop) {
          // An exception that left the thread's function would end the program.
          try {
              make(stop, source, bounds, tolerance);
          } catch (const std::bad_alloc&) {
              shapes_ = {}; // the full faces serve instead
          }
      }) {}

void SimplifiedCopy::make(const std::stop_token& stop, const Shapes& source, const Box& bounds, float tolerance) {
    // Grid divides by the size of a cell. Even the smallest that can be chosen must be a normal
    // number, which rules out a box without extent as well as infinity and NaN.
    if (bounds.isEmpty() || !std::isnormal(bounds.largestExtent() / mostCellsPerSide))
        return;
    // A tolerance of 0.02 asks for 1000 cells and gets 256; one of 5 asks for 4 and gets 8.
    const int cellsPerSide = std::clamp(static_cast<int>(20 / std::max(tolerance, 1e-3f)), 8, mostCellsPerSide);
    Simplification simplification(stop, source, bounds, cellsPerSide);
    if (!simplification.joinVertices() || !simplification.collectTriangles())
        return;
    shapes_ = simplification.getShapes();
    // Set last, so that whoever sees it true also sees the finished shapes. If every triangle
    // collapsed, it stays false.
    ready_ = shapes_.numFaces > 0;
}
