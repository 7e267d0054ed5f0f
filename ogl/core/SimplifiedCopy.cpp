#include "ogl/core/SimplifiedCopy.h"

#include "ogl/core/FaceList.h"
#include "ogl/core/Limited.h"

#include <tbb/parallel_sort.h>

namespace {

constexpr int mostCellsPerSide = 256;

// Sum of squared distances to the planes of faces: the point where it is least keeps edges and corners.
struct Quadric {
    double xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0, xd = 0, yd = 0, zd = 0;

    void addPlane(Vec3f n, double d) {
        xx += n.x * n.x, xy += n.x * n.y, xz += n.x * n.z, yy += n.y * n.y, yz += n.y * n.z, zz += n.z * n.z;
        xd += n.x * d, yd += n.y * d, zd += n.z * d;
    }

    // False when the planes leave a direction open.
    bool lowest(Vec3f& p) const {
        const double a = yy * zz - yz * yz, b = xz * yz - xy * zz, c = xy * yz - xz * yy;
        const double determinant = xx * a + xy * b + xz * c, size = xx + yy + zz;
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

} // namespace

SimplifiedCopy::SimplifiedCopy(const Shapes& source, const Box& bounds, float tolerance)
    : worker_([this, &source, bounds, tolerance](const std::stop_token& stop) {
          try {
              make(stop, source, bounds, tolerance);
          } catch (const std::bad_alloc&) {
              shapes_ = {}; // the full faces serve instead
          }
      }) {}

void SimplifiedCopy::make(const std::stop_token& stop, const Shapes& source, const Box& bounds, float tolerance) {
    if (bounds.isEmpty() || !std::isnormal(bounds.largestExtent() / mostCellsPerSide))
        return;
    const Grid grid(bounds, std::clamp(static_cast<int>(20 / std::max(tolerance, 1e-3f)), 8, mostCellsPerSide));
    const auto positions = asPoints(std::span(source.vertices));

    // One vertex for every cell that holds some.
    std::vector<int32_t> vertexOfCell(grid.size(), -1);
    std::vector<int32_t> newVertex(positions.size());
    std::vector<Vec3f> sums;
    std::vector<double> values;
    std::vector<int> counts;
    for (size_t v = 0; v < positions.size(); ++v) {
        if (v % 65536 == 0 && stop.stop_requested())
            return;
        int32_t& vertex = vertexOfCell[grid.cellOf(positions[v])];
        if (vertex < 0) {
            vertex = static_cast<int32_t>(counts.size());
            sums.emplace_back();
            values.push_back(0);
            counts.push_back(0);
        }
        const auto w = static_cast<size_t>(newVertex[v] = vertex);
        // Relative to the first corner of the box, so that sums keep their digits.
        sums[w] = sums[w] + (positions[v] - bounds.min);
        if (!source.vertexValues.empty())
            values[w] += source.vertexValues[v];
        ++counts[w];
    }

    // Faces that still have three different corners.
    struct Triangle {
        std::array<int32_t, 3> corners; // the smallest first
        uint32_t face;
        bool operator<(const Triangle& other) const {
            return corners != other.corners ? corners < other.corners : face < other.face;
        }
    };
    std::vector<Triangle> triangles;
    std::vector<Quadric> quadrics(counts.size());
    const FaceList faces(source.numFaces, source.faces);
    for (size_t face = 0; face < faces.size(); ++face) {
        if (face % 65536 == 0 && stop.stop_requested())
            return;
        const auto polygon = faces[face];
        for (size_t i = 2; i < polygon.size(); ++i) {
            const std::array old{static_cast<size_t>(polygon[0]), static_cast<size_t>(polygon[i - 1]),
                                 static_cast<size_t>(polygon[i])};
            std::array<int32_t, 3> corners{newVertex[old[0]], newVertex[old[1]], newVertex[old[2]]};
            const Vec3f a = positions[old[0]] - bounds.min;
            const Vec3f n =
                normalised(cross(positions[old[1]] - positions[old[0]], positions[old[2]] - positions[old[0]]));
            for (const int32_t corner : corners)
                quadrics[static_cast<size_t>(corner)].addPlane(n, -dot(n, a));
            if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
                continue;
            std::rotate(corners.begin(), std::ranges::min_element(corners), corners.end());
            triangles.push_back({corners, static_cast<uint32_t>(face)});
        }
    }
    tbb::parallel_sort(triangles.begin(), triangles.end());
    triangles.erase(std::unique(triangles.begin(), triangles.end(),
                                [](const Triangle& a, const Triangle& b) { return a.corners == b.corners; }),
                    triangles.end());
    if (stop.stop_requested())
        return;

    shapes_.vertexValue = source.vertexValue;
    shapes_.faceValue = source.faceValue;
    for (size_t w = 0; w < counts.size(); ++w) {
        const auto count = static_cast<float>(counts[w]);
        const Vec3f mean = 1 / count * sums[w];
        Vec3f best = mean;
        if (!quadrics[w].lowest(best) || !(length(best - mean) < grid.cellSize()))
            best = mean;
        const Vec3f p = best + bounds.min;
        shapes_.vertices.insert(shapes_.vertices.end(), {p.x, p.y, p.z});
        if (!source.vertexValues.empty())
            shapes_.vertexValues.push_back(static_cast<float>(values[w] / count));
    }
    shapes_.faces.reserve(4 * triangles.size());
    for (const Triangle& triangle : triangles) {
        shapes_.faces.insert(shapes_.faces.end(), {3, triangle.corners[0], triangle.corners[1], triangle.corners[2]});
        if (!source.faceValues.empty())
            shapes_.faceValues.push_back(source.faceValues[triangle.face]);
    }
    shapes_.numFaces = static_cast<int>(triangles.size());
    ready_ = !triangles.empty();
}
