#pragma once

#include "yol/Geometry/Shape.h"

#include <numbers>
#include <optional>

namespace yol {

// The corners of one face in double, for its area, mean and the shares of its corners.
class FacePolygon {
  public:
    // Corner i is vertex nodes[face[i]].
    FacePolygon(std::span<const LocalNode> face, const int* nodes, const Triplet* vertices)
        : FacePolygon(face.size(), [&](size_t i) { return vertices[nodes[face[i]]]; }) {}

    FacePolygon(const Shape& element, int side, const TripletYOLVector& vertices)
        : FacePolygon(element.getFace(side), element.getVertices(), vertices.data()) {}

    FacePolygon(const Shape& face, const TripletYOLVector& vertices)
        : FacePolygon(static_cast<size_t>(face.getNumVertices()),
                      [&, nodes = face.getVertices()](size_t i) { return vertices[static_cast<size_t>(nodes[i])]; }) {}

    template <class F>
    FacePolygon(size_t size, F corner) : size_(size) {
        if (size > std::size(few_)) {
            many_.resize(size);
            corners_ = many_.data();
        }
        for (size_t i = 0; i < size; ++i) {
            const Triplet p = corner(i);
            defined_ &= !p.hasInvalidComponent();
            corners_[i] = TripletD(p);
            mean_ += corners_[i];
        }
        if (size > 0)
            mean_ *= 1.0 / static_cast<double>(size);
    }
    FacePolygon(const FacePolygon&) = delete;
    FacePolygon& operator=(const FacePolygon&) = delete;

    bool isDefined() const { return defined_; }
    size_t size() const { return size_; }
    const TripletD& operator[](size_t i) const { return corners_[i]; }
    const TripletD& mean() const { return mean_; }

    TripletD areaVector() const {
        TripletD sum;
        for (size_t i = 0; i < size_; ++i)
            sum += fan(i);
        return sum * 0.5;
    }
    // False for one that has collapsed into a line or a point, as the sides of blocks do on their axis. Its nodes may
    // lie a little apart by rounding.
    bool hasArea() const {
        constexpr double rounding = 1e-8; // narrower than any layer of cells
        double square = 0;
        for (size_t i = 0; i < size_; ++i)
            square = std::max(square, (corners_[i] - mean_).dot(corners_[i] - mean_));
        return areaVector().length() > rounding * square;
    }
    // Where the value of a face belongs: the mean of the corners lies elsewhere when sides are tapered, or when some
    // corners stand within them.
    TripletD centreOfArea() const {
        const TripletD area = areaVector();
        TripletD sum;
        double whole = 0;
        for (size_t i = 0; i < size_ && size_ > 3; ++i) {
            const double part = fan(i).dot(area);
            whole += part;
            sum += (corners_[i] - mean_ + corners_[i + 1 < size_ ? i + 1 : 0] - mean_) * part;
        }
        return whole > 0 ? mean_ + sum * (1 / (3 * whole)) : mean_;
    }
    // Of length 1; none for a face without area or with an undefined corner.
    std::optional<TripletD> normal() const {
        const TripletD area = defined_ ? areaVector() : TripletD();
        const double length = area.length();
        return length > 0 ? std::optional(area / length) : std::nullopt;
    }
    // Corner i owns half of the triangles to both sides of it.
    TripletD sector(size_t i) const { return (fan(i == 0 ? size_ - 1 : i - 1) + fan(i)) * 0.25; }

    // The part of the area with which corner i counts in a mean: that of a linear function over the face is exact.
    TripletD weight(size_t i) const {
        return size_ == 3 ? sector(i) : sector(i) * (2.0 / 3) + areaVector() * (1.0 / (3 * static_cast<double>(size_)));
    }

  private:
    TripletD fan(size_t i) const { return (corners_[i] - mean_).cross(corners_[i + 1 < size_ ? i + 1 : 0] - mean_); }

    size_t size_;
    TripletD few_[6];
    std::vector<TripletD> many_;
    TripletD* corners_ = few_;
    TripletD mean_;
    bool defined_ = true;
};

// Undefined for a face without area or with an undefined corner.
inline Triplet getNormal(std::span<const int> face, const TripletYOLVector& vertices) {
    const std::optional<TripletD> normal =
        FacePolygon(face.size(), [&](size_t i) { return vertices[static_cast<size_t>(face[i])]; }).normal();
    return normal ? Triplet(*normal) : Triplet::undefined();
}

// Whether faces in the same place, or the lines on them, are of one surface. The two walls of a thin plate, between
// which there is no way for the flow, look away from each other.
inline bool areOnSameSide(const Triplet& normal, const Triplet& other) {
    constexpr double rounding = 1e-3; // a right angle is the edge of one surface
    return normal.isUndefined() || other.isUndefined() || normal.dot(other) > -rounding;
}

// How wide the space behind a face opens around one of its sides, up to another face that runs along it the other way:
// half a turn where both lie in a plane, and for a face without an area. None where they are the two sides of a sheet,
// or of a wall between two domains, so that no surface goes from one to the other. All directions have the length 1.
inline std::optional<double> getOpening(const TripletD& normal, const TripletD& along, const TripletD& otherNormal) {
    constexpr double turn = 2 * std::numbers::pi;
    constexpr double narrowest = 0.17; // less is a whole turn: two meshes follow a curve in different steps
    constexpr double sharpest = 0.01;  // edge of a body with a thickness
    const TripletD inwards = normal.cross(along), there = along.cross(otherNormal);
    if (!(inwards.length() > 0 && there.length() > 0))
        return turn / 2;
    const double angle = std::atan2(-normal.dot(there), inwards.dot(there));
    const double opening = angle < narrowest ? angle + turn : angle;
    return std::fabs(opening - turn) < sharpest ? std::nullopt : std::optional(opening);
}

// Finds where a surface goes on beyond a side of a face, among the faces that run along it the other way. Where a sheet
// stands on a wall, or a wall has faces on both sides, there are several: it is the first one around that side.
template <class Face>
class FaceBeyond {
  public:
    FaceBeyond(const TripletD& normal, const TripletD& along) : normal_(normal), along_(along) {} // of length 1
    void offer(const Face& face, const TripletD& normal) {
        isAny_ = true;
        if (const auto opening = getOpening(normal_, along_, normal); opening && *opening < least_) {
            found_ = &face;
            least_ = *opening;
        }
    }
    bool hasAny() const { return isAny_; }
    const Face* get() const { return found_; } // null where the surface ends

  private:
    TripletD normal_, along_;
    const Face* found_ = nullptr;
    double least_ = DBL_MAX;
    bool isAny_ = false;
};

} // namespace yol
