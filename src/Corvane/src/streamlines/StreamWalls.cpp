#include "Corvane/src/streamlines/StreamWalls.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <numeric>

namespace yol {

namespace {

// Where a way leaves the flow through a wall, or comes back.
struct Passage {
    TripletD normal;
    double part = 0; // of the way before it
    bool isOut = false;
};

// Whether a way that leaves the flow here and comes back there goes through a wall, or deeper through a corner than the
// slack. Along the flat faces of a round wall any way cuts off some of it.
bool isThroughWall(const Passage& out, const Passage& back, const TripletD& along, double slack) {
    constexpr double opposite = -0.5, bend = 0.4, rounding = 1e-6;
    const double within = back.part - out.part, cosine = out.normal.dot(back.normal);
    if (within < -rounding || cosine > bend)
        return false;
    // The distance from the edge where both faces meet.
    return cosine < opposite || within * std::abs(along.dot(out.normal) * along.dot(back.normal)) >
                                    slack * along.length() * out.normal.cross(back.normal).length();
}

// A wall's face, cut into triangles around its first corner.
class WallFace {
  public:
    WallFace(std::span<const int> corners, const TripletYOLVector& vertices)
        : corners_(corners), vertices_(vertices), origin_(get(0)) {
        TripletD area;
        for (size_t i = 2; i < corners.size(); ++i)
            area += (get(i - 1) - origin_).cross(get(i) - origin_);
        const double size = area.length();
        double bulge = 0;
        for (size_t i = 1; i < corners.size() && size > 0; ++i)
            bulge = std::max(bulge, std::abs(area.dot(get(i) - origin_)) / size);
        constexpr double rounding = 5e-5; // of the face's size: more than that by which a point may lie outside
        reach_ = rounding * std::sqrt(size) + bulge / 2;
    }
    // How far from the triangles a point on the face may lie.
    double getReach() const { return reach_; }

    // Calls take(passage) for each triangle that a way pierces or touches at an end.
    template <class Take>
    void findPassages(const TripletD& from, const TripletD& to, Take take) const {
        const auto findSide = [&](double height) { return height > reach_ ? 1 : height < -reach_ ? -1 : 0; };
        for (size_t i = 2; i < corners_.size(); ++i) {
            const TripletD b = get(i - 1) - origin_, c = get(i) - origin_;
            TripletD normal = b.cross(c);
            normal.normalize();
            const double first = normal.dot(from - origin_), last = normal.dot(to - origin_);
            const int begin = findSide(first), end = findSide(last);
            if (begin == end || (begin == 0 && end < 0)) // along the wall, or from it into the flow
                continue;
            const double part = std::clamp(first / (first - last), 0.0, 1.0);
            if (isWithin(b, c, from + (to - from) * part - origin_, normal))
                take(Passage{normal, part, end > begin});
        }
    }

  private:
    TripletD get(size_t corner) const { return TripletD(vertices_[static_cast<size_t>(corners_[corner])]); }
    static bool isWithin(const TripletD& b, const TripletD& c, const TripletD& place, const TripletD& normal) {
        constexpr double slack = 1e-4; // so that no way leads between two triangles
        const double whole = normal.dot(b.cross(c)), atB = normal.dot(place.cross(c)) / whole,
                     atC = normal.dot(b.cross(place)) / whole;
        return atB >= -slack && atC >= -slack && atB + atC <= 1 + slack;
    }

    std::span<const int> corners_;
    const TripletYOLVector& vertices_;
    TripletD origin_;
    double reach_ = 0;
};

double findReach(const Geometry& wall) {
    double reach = 0;
    for (const ShapeSet* set : wall.getFaceSets())
        for (size_t face = 0; face < set->size(); ++face)
            reach = std::max(reach, WallFace(set->getVertices(face), wall.getVertices()).getReach());
    return reach;
}

} // namespace

StreamWalls::StreamWalls(std::vector<const Geometry*> walls) : walls_(std::move(walls)), boxes_(ShapeType::Edge, 0) {
    std::erase_if(walls_, [](const Geometry* wall) { return wall->getNumFaces() == 0; });
    reaches_.resize(walls_.size());
    parallelFor(walls_.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            reaches_[i] = findReach(*walls_[i]);
    });
    for (const Geometry* wall : walls_) {
        wall->getFaceTree(); // before many threads ask for it
        corners_.push_back(wall->getExtents().min);
        corners_.push_back(wall->getExtents().max);
    }
    boxes_.resize(walls_.size());
    std::iota(boxes_.vertices(), boxes_.vertices() + corners_.size(), 0);
    tree_.emplace(std::vector<const ShapeSet*>{&boxes_}, corners_);
}

bool StreamWalls::areBetween(const TripletD& from, const TripletD& to, double slack) const {
    const TripletD along = to - from;
    const auto within = [&](double reach) {
        std::array<float, 3> low, high;
        for (size_t c = 0; c < 3; ++c) {
            low[c] = static_cast<float>(std::min(from[c], to[c]) - reach);
            high[c] = static_cast<float>(std::max(from[c], to[c]) + reach);
        }
        return [low, high](const Boxes& boxes) { return boxes.overlapping(low.data(), high.data()); };
    };
    if (walls_.empty())
        return false;
    std::array<Passage, 16> passages; // further ones have normals like these
    size_t count = 0;
    bool isFound = false;
    const auto take = [&](const Passage& passage) {
        for (const Passage& other : std::span(passages).first(count))
            if (other.isOut != passage.isOut)
                isFound |=
                    isThroughWall(passage.isOut ? passage : other, passage.isOut ? other : passage, along, slack);
        if (count < passages.size())
            passages[count++] = passage;
    };
    tree_->visit(within(*std::ranges::max_element(reaches_)), [&](const BoxTree::Item& wall) {
        const Geometry& faces = *walls_[wall.number];
        const BoxTree& tree = faces.getFaceTree();
        tree.visit(within(reaches_[wall.number]), [&](const BoxTree::Item& face) {
            WallFace(tree.getSet(face.set).getVertices(face.element), faces.getVertices()).findPassages(from, to, take);
            return isFound;
        });
        return isFound;
    });
    return isFound;
}

} // namespace yol
