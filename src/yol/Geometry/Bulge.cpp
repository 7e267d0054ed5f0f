#include "Bulge.h"

#include "FacePolygon.h"
#include "Geometry.h"
#include "OnSurface.h"

#include <Eigen/Dense>
#include <optional>
#include <ranges>

namespace yol {
namespace {

using Corners = std::vector<Triplet>;

struct Face {
    Corners corners;
    Triplet normal;
};

std::vector<Face> findFaces(const std::vector<const Geometry*>& meshes, const Triplet& place) {
    std::vector<Face> faces;
    for (const Geometry* mesh : meshes)
        for (const std::vector<int>& nodes : mesh->findSidesAt(place, getReachOfRounding(mesh->getExtents()))) {
            Face& face = faces.emplace_back();
            for (const int node : nodes)
                face.corners.push_back(mesh->getVertices()[size_t(node)]);
            face.normal = getNormal(nodes, mesh->getVertices());
        }
    return faces;
}

// More is an edge. A bar with eight sides isn't round.
constexpr float sharpestCosine = 0.766f; // 40 degrees

bool areAlike(const Triplet& normal, const Triplet& other, float leastCosine = sharpestCosine) {
    return !other.isUndefined() && std::abs(normal.dot(other)) > leastCosine;
}

Corners listOnce(Corners points) {
    std::ranges::sort(points, {}, [](const Triplet& point) { return std::tuple(point.x(), point.y(), point.z()); });
    points.erase(std::ranges::unique(points).begin(), points.end());
    return points;
}

Corners listCorners(const std::vector<Face>& faces) {
    Corners corners;
    for (const Face& face : faces)
        corners.insert(corners.end(), face.corners.begin(), face.corners.end());
    return listOnce(std::move(corners));
}

Triplet getMiddle(const Corners& corners) {
    Triplet middle;
    for (const Triplet& corner : corners)
        middle += corner * (1.0 / double(corners.size()));
    return middle;
}

// The corners of some faces, and places on the sides that lead away from there: no farther than these faces are long.
// None where a side is much shorter: beside a wide flat face, the beginning of a rounded edge looks like a slight bend.
Corners findPlacesBeside(const std::vector<Face>& faces, const std::vector<Face>& around) {
    const Corners own = listCorners(faces);
    Corners places = own;
    double longest = 0; // of the faces, in parts of a side that leads away
    const auto addPlace = [&](const Triplet& from, const Triplet& to) {
        if (!std::ranges::count(own, from) || std::ranges::count(own, to))
            return;
        const Triplet way = to - from;
        const auto getHeight = [&](const Triplet& corner) { return way.dot(corner); };
        const auto [first, last] = std::ranges::minmax(own | std::views::transform(getHeight));
        const float parts = (last - first) / way.dot(way);
        longest = std::max(longest, double(parts));
        places.push_back(from + way * std::min(1.f, parts));
    };
    for (const Face& face : around)
        for (size_t i = 0; i < face.corners.size(); ++i) {
            const Triplet &corner = face.corners[i], &next = face.corners[(i + 1) % face.corners.size()];
            addPlace(corner, next);
            addPlace(next, corner);
        }
    constexpr double much = 2;
    return longest > much ? Corners() : listOnce(std::move(places));
}

// The faces at the corners of some, these among them, which go on from there without an edge.
std::vector<Face> addNeighbours(const std::vector<const Geometry*>& meshes, const std::vector<Face>& faces,
                                float leastCosine) {
    std::vector<Face> all;
    for (const Triplet& corner : listCorners(faces))
        for (Face& next : findFaces(meshes, corner))
            if (std::ranges::any_of(faces,
                                    [&](const Face& face) { return areAlike(face.normal, next.normal, leastCosine); }))
                all.push_back(std::move(next));
    return all;
}

// A surface that bends evenly, fitted to points around a place. It goes by ways in the place's plane, which count from
// the middle of the points and in their spread on each axis: long and narrow faces tell as much as others.
class Paraboloid {
  public:
    Paraboloid(const Corners& points, const Triplet& place, const Triplet& normal) {
        Triplet x = normal.cross(std::abs(normal.x()) < 0.7f ? Triplet(1, 0, 0) : Triplet(0, 1, 0));
        x.normalize();
        toPlane_.row(0) = toVector(x);
        toPlane_.row(1) = toVector(normal.cross(x));
        const auto count = Eigen::Index(points.size());
        Eigen::Matrix2Xd ways(2, count);
        Eigen::VectorXd heights(count);
        for (Eigen::Index i = 0; i < count; ++i) {
            const Eigen::Vector3d offset = toVector(points[size_t(i)] - place);
            ways.col(i) = toPlane_ * offset;
            heights[i] = toVector(normal).dot(offset);
        }
        middle_ = ways.rowwise().mean();
        ways.colwise() -= middle_;
        Eigen::SelfAdjointEigenSolver<Eigen::Matrix2d> axes;
        axes.computeDirect(ways * ways.transpose() / double(count));
        if (!(axes.eigenvalues()[0] > 0))
            return;
        toSpread_ = axes.eigenvalues().cwiseSqrt().cwiseInverse().asDiagonal() * axes.eigenvectors().transpose();
        // What lies near the place counts most: the bend of a short elbow changes from one face to the next.
        Eigen::VectorXd weights(count);
        for (Eigen::Index i = 0; i < count; ++i)
            weights[i] = 1 / (1 + (toSpread_ * (ways.col(i) + middle_)).squaredNorm());
        Eigen::MatrixX<double> terms(count, 6);
        for (Eigen::Index i = 0; i < count; ++i)
            terms.row(i) = weights[i] * getTerms(toSpread_ * ways.col(i));
        heights = heights.cwiseProduct(weights);
        // A single row of faces tells nothing of the bend across it, which counts as none.
        constexpr double nothing = 1e-3;
        Eigen::CompleteOrthogonalDecomposition<Eigen::MatrixXd> fit;
        fit.setThreshold(nothing);
        fit.compute(terms);
        shares_ = fit.solve(heights);
        rest_ = (terms * shares_ - heights).norm() / weights.norm();
    }

    double getHeight(const Triplet& way) const { // over the place's plane, at the end of a way from there
        return getTerms(toSpread_ * (toPlane_ * toVector(way) - middle_)).dot(shares_);
    }
    double getRest() const { return rest_; } // what the points lie off, as a mean
    // How much higher it lies at the end of a way than a plane that touches it at the start.
    double getRise(const Triplet& way) const {
        const Eigen::Vector2d end = toSpread_ * (toPlane_ * toVector(way));
        return shares_[3] * end.x() * end.x() + shares_[4] * end.x() * end.y() + shares_[5] * end.y() * end.y();
    }

  private:
    using Terms = Eigen::Matrix<double, 1, 6>;

    static Eigen::Vector3d toVector(const Triplet& point) { return {point.x(), point.y(), point.z()}; }
    static Terms getTerms(const Eigen::Vector2d& way) {
        const double x = way.x(), y = way.y();
        return Terms{1, x, y, x * x - 1, x * y, y * y - 1}; // each squares' mean is 1
    }

    Eigen::Matrix<double, 2, 3> toPlane_;
    Eigen::Vector2d middle_;
    Eigen::Matrix2d toSpread_ = Eigen::Matrix2d::Zero();
    Eigen::Vector<double, 6> shares_ = Eigen::Vector<double, 6>::Zero();
    double rest_ = 0;
};

// A face whose corners lie in no plane may be split along either diagonal.
double findTwist(const Corners& corners, const Triplet& normal) {
    const auto getHeight = [&](const Triplet& corner) { return TripletD(normal).dot(TripletD(corner)); };
    double sum = 0, most = 0;
    for (const Triplet& corner : corners)
        sum += getHeight(corner);
    for (const Triplet& corner : corners)
        most = std::max(most, std::abs(getHeight(corner) - sum / double(corners.size())));
    return most;
}

// Between the corners of a side, and in the middle of the face.
double findMost(const Corners& corners, const Paraboloid& round) {
    const Triplet middle = getMiddle(corners);
    double most = 0, inMiddle = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
        most = std::max(most, std::abs(round.getRise(corners[i] - corners[i ? i - 1 : corners.size() - 1])) / 4);
        inMiddle += round.getRise(corners[i] - middle) / double(corners.size());
    }
    return std::max(most, std::abs(inMiddle));
}

// How the normal leans away from a direction.
Triplet getTurn(const Face& face, const Triplet& upwards) {
    const Triplet normal = face.normal * std::copysign(1.f, face.normal.dot(upwards));
    return normal - upwards * normal.dot(upwards);
}

// Whether an edge lies between some faces and one of those around them. A bend turns on: before these or behind that
// one, the wall turns the same way again, at least in part. Where it goes straight on, as the wall of a slanted hole
// and the plate around it, the turn between them is an edge.
bool isBehindEdge(const std::vector<const Geometry*>& meshes, const Corners& own, const Face& face,
                  const std::vector<Face>& around, const Triplet& upwards) {
    constexpr float slight = 0.17f, part = 0.4f; // 10 degrees
    const Triplet turn = getTurn(face, upwards);
    const float size = turn.length();
    if (size < slight)
        return false;
    const Triplet across = turn / size;
    const auto findGap = [&](const Triplet& corner) {
        const auto getDistance = [&](const Triplet& other) { return (corner - other).length(); };
        return std::ranges::min(own | std::views::transform(getDistance));
    };
    const Triplet joint = *std::ranges::min_element(face.corners, {}, findGap);
    const auto isOpposite = [&](const Face& other, const Triplet& middle) { // to the joint
        const float way = across.dot(joint - middle);
        return std::ranges::all_of(other.corners,
                                   [&](const Triplet& corner) { return across.dot(corner - middle) * way < 0; });
    };
    for (const Face& before : around)
        if (across.dot(getTurn(before, upwards)) < -part * size && isOpposite(before, getMiddle(own)))
            return false;
    bool goesOn = false;
    for (const Face& next : addNeighbours(meshes, {face}, sharpestCosine))
        if (isOpposite(next, getMiddle(face.corners))) {
            if (across.dot(getTurn(next, upwards)) > (1 + part) * size)
                return false;
            goesOn = true;
        }
    return goesOn;
}

// Where a bend runs out within some faces, or turns into the opposite one, no even one fits. The wall may lie as far
// off as the bend into a face beside them makes it, if it bends on both sides: one that begins at their end leaves them
// flat.
double findPossibleHeight(const std::vector<const Geometry*>& meshes, const std::vector<Face>& faces,
                          const std::vector<Face>& around, const Triplet& place, const Triplet& upwards) {
    constexpr float flat = 1e-3f, little = 0.05f; // of the greatest turn
    Triplet most;
    for (const Face& face : around)
        if (const Triplet turn = getTurn(face, upwards); turn.length() > most.length())
            most = turn;
    if (most.length() < flat)
        return 0;
    const Triplet across = most / most.length();
    const auto findRange = [&](const Corners& corners) {
        const auto getWay = [&](const Triplet& corner) { return across.dot(corner - place); };
        return std::ranges::minmax(corners | std::views::transform(getWay));
    };
    const auto [from, to] = findRange(listCorners(faces));
    double height = 0;
    for (const Face& face : around) {
        const auto [first, last] = findRange(face.corners);
        height =
            std::max(height, std::abs(getTurn(face, upwards).dot(across)) * std::min(to - from, last - first) / 8.);
    }
    bool isBentBefore = false, isBentBehind = false;
    for (const Face& face : addNeighbours(meshes, around, sharpestCosine))
        if (std::abs(getTurn(face, upwards).dot(across)) > little * most.length()) {
            const auto [first, last] = findRange(face.corners);
            (first + last < from + to ? isBentBefore : isBentBehind) = true;
        }
    return isBentBefore && isBentBehind ? height : 0;
}

} // namespace

std::function<Bulge(const Triplet& point)> findBulge(const std::vector<const Geometry*>& meshes, const Triplet& place,
                                                     const Triplet& normal) {
    std::vector<Face> faces = findFaces(meshes, place);
    std::erase_if(faces, [&](const Face& face) { return !areAlike(normal, face.normal); });
    double twist = 0;
    for (const Face& face : faces)
        twist = std::max(twist, findTwist(face.corners, face.normal));
    const auto makeFlat = [=](double doubt) {
        return [=](const Triplet& point) { return Bulge{-normal.dot(point - place), doubt}; };
    };
    if (faces.empty())
        return makeFlat(twist);
    // At an edge of the faces the normal may lean to any side.
    Triplet upwards;
    for (const Face& face : faces)
        upwards += face.normal * std::copysign(1.f, face.normal.dot(normal));
    upwards.normalize();
    constexpr float flatCosine = 0.99999f;
    const bool hasTriangle = std::ranges::any_of(faces, [](const Face& face) { return face.corners.size() == 3; });
    const std::vector<Face> whole = hasTriangle ? addNeighbours(meshes, faces, flatCosine) : faces; // halves of one
    std::vector<Face> around = addNeighbours(meshes, whole, sharpestCosine);
    std::erase_if(around, [&, own = listCorners(whole), all = around](const Face& face) {
        return isBehindEdge(meshes, own, face, all, upwards);
    });
    // Where a rounded edge begins, the flat wall's long faces would outweigh its short ones.
    for (const bool onlyNear : {false, true}) {
        const Corners points = onlyNear ? findPlacesBeside(whole, around) : listCorners(around);
        if (points.empty())
            continue;
        const Paraboloid round(points, place, upwards);
        double most = 0;
        for (const Face& face : faces)
            most = std::max(most, findMost(face.corners, round));
        if (round.getRest() < most)
            return [=, doubt = most / 2 + round.getRest() + twist](const Triplet& point) {
                const Triplet way = point - place;
                return Bulge{round.getHeight(way) - upwards.dot(way), doubt};
            };
    }
    return makeFlat(twist + findPossibleHeight(meshes, whole, around, place, upwards));
}

} // namespace yol
