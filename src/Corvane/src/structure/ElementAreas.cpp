#include "Corvane/src/structure/ElementAreas.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <map>
#include <numbers>
#include <numeric>

namespace yol {

namespace {

using Search = SurfaceMapping::Search;
using Match = Search::Match;

// A small part of an element.
struct Spot {
    TripletD place;
    std::array<double, 4> levers{}; // how much of a force there each corner bears
    double area = 0;
};

class DividedElement {
  public:
    DividedElement(const Shape& face, const TripletYOLVector& nodes) : polygon_(face, nodes) {
        normal_ = Triplet(polygon_.normal().value_or(TripletD()));
        for (size_t i = 0; i < polygon_.size(); ++i) {
            double& side = sides_[i % 2];
            side = std::max(side, (polygon_[i] - polygon_[(i + 1) % polygon_.size()]).length());
        }
        if (polygon_.size() == 3)
            sides_.fill(getSide());
    }

    const Triplet& getNormal() const { return normal_; }
    double getSide() const { return std::max(sides_[0], sides_[1]); } // the longest
    double getArea() const { return polygon_.areaVector().length(); }
    const TripletD& getMiddle() const { return polygon_.mean(); }

    // Into parts that are about as long as wide. A face may cover any share of the element, however large it is.
    std::vector<Spot> divide(double size) const {
        const auto count = [&](double side) { return std::clamp(int(std::ceil(side / size)), 2 * few, most); };
        return divide(count(sides_[0]), count(sides_[1]));
    }
    // Finer, for an element that reaches beyond the boundary: the more so the more of that it may cover.
    std::vector<Spot> divideAtRim(double size, double boundarySize) const {
        const int enough = std::clamp(int(20 * getSide() / boundarySize * (most / 2)), most / 8, most / 2);
        const int n = std::clamp(int(std::ceil(getSide() / size)), enough, most);
        return divide(n, n, scatter(n), scatter(n));
    }
    std::vector<Spot> divideRoughly() const { return divide(few, few); }
    std::vector<TripletD> getCorners() const { // but for rounding
        std::vector<TripletD> corners;
        for (size_t i = 0; i < polygon_.size(); ++i)
            corners.push_back(polygon_[i] + (polygon_.mean() - polygon_[i]) * (2 * rounding));
        return corners;
    }

    static constexpr double rounding = 1e-3; // of the element's side, by which a place may lie beside the boundary

  private:
    static constexpr int few = 2, most = 64; // parts along a side

    // How far each row is moved along, from -0.5 to 0.5 parts. Along the edge of a boundary or a face, parts in line
    // would count as a whole or not at all.
    static std::vector<double> slant(int rows, double by) {
        std::vector<double> shifts;
        for (int i = 0; i < rows; ++i)
            shifts.push_back(by * ((i + 0.5) / rows - 0.5));
        return shifts;
    }
    // As evenly as can be, however many rows the edge crosses: neighbours are far apart.
    static std::vector<double> scatter(int rows) {
        int stride = std::max(1, static_cast<int>(std::lround(rows / std::numbers::phi)));
        while (std::gcd(stride, rows) != 1)
            ++stride;
        std::vector<double> shifts;
        for (int i = 0; i < rows; ++i)
            shifts.push_back((i * stride % rows + 0.5) / rows - 0.5);
        return shifts;
    }

    // Turns the parts of a triangle a little, for the same reason: as much towards each corner, so that forces keep
    // their levers.
    static std::array<double, 4> twist(const std::array<double, 4>& levers, int rows) {
        const auto& [a, b, c, none] = levers;
        const double by = 0.25 / rows;
        return {a + by * (b - c), b + by * (c - a), c + by * (a - b), none};
    }

    // n x m parts; of a triangle n x n.
    std::vector<Spot> divide(int n, int m) const {
        // Both ways as much aslant, so that forces keep their levers.
        const double by = 1.0 / std::max(n, m);
        return divide(n, m, slant(m, by * n), slant(n, -by * m));
    }
    std::vector<Spot> divide(int n, int m, const std::vector<double>& alongU, const std::vector<double>& alongV) const {
        std::vector<Spot> spots;
        const double step = 1.0 / n, stepAcross = 1.0 / m;
        for (int i = 0; i < n; ++i)
            for (int j = 0; j < m; ++j)
                if (polygon_.size() == 4) {
                    const double u = (i + 0.5 + alongU[size_t(j)]) * step,
                                 v = (j + 0.5 + alongV[size_t(i)]) * stepAcross;
                    const TripletD sideU = (polygon_[1] - polygon_[0]) * (1 - v) + (polygon_[2] - polygon_[3]) * v,
                                   sideV = (polygon_[3] - polygon_[0]) * (1 - u) + (polygon_[2] - polygon_[1]) * u;
                    add(spots, {(1 - u) * (1 - v), u * (1 - v), u * v, (1 - u) * v}, sideU.cross(sideV).length());
                } else if (polygon_.size() == 3 && i + j < n) {
                    const double u = (i + 1.0 / 3) * step, v = (j + 1.0 / 3) * step, third = step / 3;
                    add(spots, twist({1 - u - v, u, v, 0}, n), 1);
                    if (i + j + 1 < n) // the triangle that points the other way
                        add(spots, twist({1 - u - v - 2 * third, u + third, v + third, 0}, n), 1);
                }
        double sum = 0;
        for (const Spot& spot : spots)
            sum += spot.area;
        for (Spot& spot : spots)
            spot.area *= sum > 0 ? getArea() / sum : 0;
        return spots;
    }
    void add(std::vector<Spot>& spots, const std::array<double, 4>& levers, double area) const {
        Spot& spot = spots.emplace_back(Spot{{}, levers, area});
        for (size_t i = 0; i < polygon_.size(); ++i)
            spot.place += polygon_[i] * levers[i];
    }

    FacePolygon polygon_;
    Triplet normal_;
    std::array<double, 2> sides_{}; // along u and v
};

// Finds the faces under one element.
class FacesUnderElement {
  public:
    FacesUnderElement(const Search& search, const std::vector<Geometry*>& parts, double boundarySize,
                      const DividedElement& element)
        : search_(search), parts_(parts), element_(element) {
        // First a rough look: does the boundary end here, and how fine is it?
        bool isAnyOn = false, isAnyBeside = false, isAnyNear = false, isOnOneFace = true;
        double finest = DBL_MAX;
        Shape first;
        const auto look = [&](const TripletD& place) {
            const bool isOn = lies(place);
            isAnyOn |= isOn;
            isAnyBeside |= !isOn;
            if (match_.part < 0)
                return;
            isAnyNear |= (place - TripletD(match_.place)).length() < element.getSide() / 2;
            first = first ? first : match_.face;
            isOnOneFace &= match_.face == first;
            finest = std::min<double>(finest, match_.face.lengthScale(getVertices(match_)));
        };
        for (const TripletD& corner : element.getCorners())
            look(corner);
        const bool isSmall = !isAnyBeside && element.getSide() < 1.6 * finest;
        isFine = isSmall && isOnOneFace;
        area = isFine ? element.getArea() : 0;
        middle = element.getMiddle();
        if (isFine)
            return;
        if (!isSmall)
            for (const Spot& spot : element.divideRoughly())
                look(spot.place);
        if (!isAnyNear && !isAnyOn)
            return;
        const bool isAtRim = isAnyBeside && (isAnyOn || isAnyNear);
        tolerance_ *= isAtRim ? 0.1 : 1; // else the boundary would grow by it
        const std::vector<Spot> spots =
            isAtRim ? element.divideAtRim(finest / 2, boundarySize) : element.divide(finest / 2);
        for (const Spot& spot : spots)
            if ((isSmall && isOnSameFace(spot.place)) || lies(spot.place))
                add(spot);
        if (area < 4 * DividedElement::rounding * element.getArea()) { // the boundary ends at its edge
            faces.clear();
            area = 0;
        } else {
            middle = moment_ / area;
        }
    }

    struct Piece {
        Triplet normal;
        std::vector<std::pair<int, std::array<double, 4>>> vertices;
    };
    std::map<std::pair<int, std::array<int, 3>>, Piece> faces; // by part and first corners
    double area = 0;
    TripletD middle;
    bool isBetweenSides = false, isFine = false;

  private:
    const TripletYOLVector& getVertices(const Match& match) const {
        return parts_[static_cast<size_t>(match.part)]->getVertices();
    }

    // Whether the boundary is there, and doesn't end beside the place.
    bool lies(const TripletD& place) {
        search_.find(Triplet(place), match_, scratch_, element_.getNormal());
        isBetweenSides |= match_.isOtherSide;
        if (match_.part < 0)
            return false;
        const FacePolygon face(match_.face, getVertices(match_));
        const TripletD normal = face.normal().value_or(TripletD()), on(match_.place), away = place - on;
        const TripletD along = away - normal * normal.dot(away);
        const double precision =
            4 * FLT_EPSILON * std::max({std::fabs(place[0]), std::fabs(place[1]), std::fabs(place[2])});
        if (along.length() <= std::max(tolerance_ * element_.getSide(), precision))
            return true;
        // Seen from beside an edge of the face, the boundary may go on there, around it: also with faces that are too
        // steep to bear loads of this element, as at the nose of a wing.
        constexpr double steepest = 0.87; // sine of the angle at which it does
        const double step = std::max(0.02 * match_.face.lengthScale(getVertices(match_)), 4 * precision);
        const TripletD beyond = on + along * (step / along.length());
        search_.find(Triplet(beyond), next_, scratch_);
        return next_.part >= 0 && (beyond - TripletD(next_.place)).length() < steepest * step;
    }

    // As the place before: spares the search for it.
    bool isOnSameFace(const TripletD& place) {
        const Triplet point(place);
        return match_.part >= 0 && match_.isOnFace && match_.face.containsPoint(point, getVertices(match_)) &&
               match_.face.constructWeights(point, getVertices(match_), match_.corners.weights);
    }

    void add(const Spot& spot) {
        std::array<int, 3> corners{};
        std::copy_n(match_.face.getVertices(), corners.size(), corners.begin());
        const auto [known, isNew] = faces.try_emplace({match_.part, corners});
        Piece& under = known->second;
        if (isNew)
            match_.face.getNormal(getVertices(match_), under.normal);
        area += spot.area;
        moment_ += spot.place * spot.area;
        for (size_t i = 0; i < match_.corners.nodes.size(); ++i) {
            const int vertex = match_.corners.nodes[i];
            auto found = std::ranges::find(under.vertices, vertex, &std::pair<int, std::array<double, 4>>::first);
            if (found == under.vertices.end())
                found = under.vertices.insert(found, std::pair(vertex, std::array<double, 4>{}));
            for (size_t c = 0; c < 4; ++c)
                found->second[c] += spot.area * spot.levers[c] * match_.corners.weights[i];
        }
    }

    const Search& search_;
    const std::vector<Geometry*>& parts_;
    const DividedElement& element_;
    Match match_, next_;
    TripletD moment_;
    double tolerance_ = DividedElement::rounding;
    std::vector<float> scratch_;
};

} // namespace

ElementAreas::ElementAreas(const Geometry& surface, const std::vector<Geometry*>& parts, const Search& search) {
    const TripletYOLVector& nodes = surface.getVertices();
    Extents boundary;
    for (const Geometry* part : parts)
        boundary.add(part->getExtents());
    constexpr size_t batchSize = 1 << 14;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t first = 0; first < set->size(); first += batchSize) {
            const size_t count = std::min(batchSize, set->size() - first);
            std::vector<ElementAreas> batch(count);
            parallelFor(count, 64, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i) {
                    const DividedElement element((*set)[first + i], nodes);
                    const FacesUnderElement under(search, parts, boundary.diagonal(), element);
                    ElementAreas& one = batch[i];
                    one.covers_ = {static_cast<float>(element.getArea() > 0 ? under.area / element.getArea() : 0)};
                    one.middles_ = {Triplet(under.middle)};
                    one.areFine_ = {under.isFine};
                    one.hasTwoSides_ = under.isBetweenSides;
                    for (const auto& [where, face] : under.faces) {
                        for (const auto& [vertex, shares] : face.vertices) {
                            one.vertices_.push_back(vertex);
                            Shares& own = one.shares_.emplace_back();
                            std::ranges::transform(shares, own.begin(), [](double share) { return float(share); });
                        }
                        one.faces_.push_back({where.first, where.second, face.normal, one.vertices_.size()});
                    }
                }
            });
            for (const ElementAreas& one : batch) {
                covers_.push_back(one.covers_[0]);
                middles_.push_back(one.middles_[0]);
                areFine_.push_back(one.areFine_[0]);
                hasTwoSides_ |= one.hasTwoSides_;
                for (Face face : one.faces_) {
                    face.end += vertices_.size();
                    faces_.push_back(face);
                }
                vertices_.insert(vertices_.end(), one.vertices_.begin(), one.vertices_.end());
                shares_.insert(shares_.end(), one.shares_.begin(), one.shares_.end());
                firstFaces_.push_back(faces_.size());
            }
        }
}

} // namespace yol
