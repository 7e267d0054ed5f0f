#include "Corvane/src/turbo/AxisByShape.h"

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <Eigen/Eigenvalues>
#include <map>

namespace yol {

namespace {

using Eigen::Matrix3d;
using Eigen::Vector3d;

struct Line {
    Vector3d point, direction;
};
constexpr double lead = 1.1; // over the next best line: a thin row seems to run round others, too
// A plane with so much of the area of a boundary is a side of it. A ring has more facets than a square duct has walls.
constexpr double sideOfSector = 0.3, facetOfRing = 0.15;

Vector3d toVector(const Triplet& t) {
    return {t.x(), t.y(), t.z()};
}

Vector3d across(const Vector3d& vector, const Vector3d& direction) {
    return vector - vector.dot(direction) * direction;
}

// Of products of directions across a line: how much lies across most of them.
double getLesserPart(const Matrix3d& products) {
    return Eigen::SelfAdjointEigenSolver<Matrix3d>(products, Eigen::EigenvaluesOnly).eigenvalues()[1];
}

// The faces of a boundary, and what they tell of the line that they run round.
class BoundaryForm {
  public:
    explicit BoundaryForm(BoundaryGeometricZAQObject& boundary) {
        constexpr float alike = 1e-3f;
        for (const Geometry* part : boundary.getGeometry())
            for (size_t face = 0; face < part->getFaceCenters().size(); ++face) {
                const Triplet& normal = part->getFaceAreaVectors()[face];
                const float size = normal.length();
                if (!(size > 0))
                    continue;
                faces_.push_back({toVector(part->getFaceCenters()[face]), toVector(normal)});
                std::array<int, 3> direction{};
                for (size_t axis = 0; axis < 3; ++axis)
                    direction[axis] = static_cast<int>(std::lround(normal[axis] / size / alike));
                planes_.try_emplace(direction, Vector3d::Zero()).first->second += faces_.back().normal;
            }
    }

    // How much of it runs round a line. What lies across the line tells nothing, and neither do sides, which are one or
    // two planes: beside the right axis, they seem to run round another one.
    struct Share {
        double area = 0;
        Vector3d side = Vector3d::Zero();  // as long as the area where all of it lies there
        Matrix3d sides = Matrix3d::Zero(); // products of its parts
    };
    Share getShare(const Line& line, double plane) const {
        double around = 0, largestPlane = 0;
        Share share;
        for (const Face& face : faces_) {
            const double size = across(face.normal, line.direction).norm();
            const Vector3d radius = across(face.centre - line.point, line.direction);
            share.area += size;
            if (const double distance = radius.norm(); distance > 0) {
                around += std::abs(face.normal.dot(line.direction.cross(radius))) / distance;
                share.side += size / distance * radius;
                share.sides += size / (distance * distance) * radius * radius.transpose();
            }
        }
        for (const auto& [direction, normal] : planes_)
            largestPlane = std::max(largestPlane, across(normal, line.direction).norm());
        // Its normals must turn as its places do. In a small piece both hardly turn, whatever it runs round.
        constexpr double facets = 0.05, ofTurn = 0.3; // the mean part of a normal that may point past the line
        const double turn = std::sqrt(std::max(0., getLesserPart(share.sides) / share.area));
        const double part = 1 - around / (share.area * std::min(facets, ofTurn * turn));
        if (!(largestPlane < plane * share.area && part > 0))
            return {};
        return {part * share.area, part * share.side, part * share.sides};
    }

    // The normals n at the places c of a surface of revolution meet its axis, so that n.(d x (c - p)) = 0 for a point p
    // on it and its direction d. Of the lines that come near to this, it takes the one that most runs round; a ball has
    // many of these.
    std::optional<Line> fitLine() const {
        Vector3d middle = Vector3d::Zero();
        double area = 0;
        for (const Face& face : faces_) {
            middle += face.normal.norm() * face.centre;
            area += face.normal.norm();
        }
        middle /= area;
        Matrix3d turns = Matrix3d::Zero(), both = Matrix3d::Zero(), shifts = Matrix3d::Zero();
        for (const Face& face : faces_) {
            const Vector3d moment = (face.centre - middle).cross(face.normal);
            const double weight = 1 / face.normal.norm();
            turns += weight * moment * moment.transpose();
            both += weight * moment * face.normal.transpose();
            shifts += weight * face.normal * face.normal.transpose();
        }
        const Eigen::SelfAdjointEigenSolver<Matrix3d> shift(shifts);
        Matrix3d inverse = Matrix3d::Zero(); // along a cylinder nothing changes
        for (int i = 0; i < 3; ++i)
            if (const double value = shift.eigenvalues()[i]; value > 1e-6 * area)
                inverse += shift.eigenvectors().col(i) * shift.eigenvectors().col(i).transpose() / value;
        const Matrix3d shiftOfTurn = inverse * both.transpose();
        const Eigen::SelfAdjointEigenSolver<Matrix3d> turn(turns - both * shiftOfTurn);
        std::array<std::pair<double, Line>, 3> lines;
        for (int i = 0; i < 3; ++i) {
            const Vector3d direction = turn.eigenvectors().col(i);
            const Line line{middle - direction.cross(shiftOfTurn * direction), direction};
            lines[size_t(i)] = {getShare(line, facetOfRing).area, line};
        }
        std::ranges::sort(lines, std::greater(), &std::pair<double, Line>::first);
        return lines[0].first > lead * lines[1].first ? std::optional(lines[0].second) : std::nullopt;
    }

  private:
    struct Face {
        Vector3d centre, normal; // as long as its area
    };
    std::vector<Face> faces_;
    std::map<std::array<int, 3>, Vector3d> planes_; // by the directions of their normals
};

std::vector<BoundaryForm> getForms(const std::string& casePath) {
    std::vector<BoundaryGeometricZAQObject*> boundaries;
    for (ZAQObject* object : ObjectDB::instance()->getObjectsByType(casePath, "BOUNDARY"))
        boundaries.push_back(dynamic_cast<BoundaryGeometricZAQObject*>(object));
    BoundaryGeometricZAQObject::buildAll(boundaries);
    std::vector<BoundaryForm> forms;
    for (BoundaryGeometricZAQObject* boundary : boundaries)
        forms.emplace_back(*boundary);
    return forms;
}

// What all boundaries tell of a line.
struct Evidence {
    Line line;
    std::vector<double> areas; // that run round it, by boundary
    double area = 0;
    bool isSurrounded = false;

    Evidence(const std::vector<BoundaryForm>& forms, const Line& givenLine, double plane) : line(givenLine) {
        Vector3d side = Vector3d::Zero();
        Matrix3d sides = Matrix3d::Zero();
        for (const BoundaryForm& form : forms) {
            const BoundaryForm::Share share = form.getShare(line, plane);
            areas.push_back(share.area);
            area += share.area;
            side += share.side;
            sides += share.sides;
        }
        // By more than half a pipe, and not by two walls that face each other.
        isSurrounded = side.norm() < 0.5 * area && getLesserPart(sides) > 0.25 * area;
    }

    // What runs round the other line, and not round this one.
    double getAreaBeside(const Evidence& other) const {
        double sum = 0;
        for (size_t i = 0; i < areas.size(); ++i)
            sum += areas[i] > 0 ? 0 : other.areas[i];
        return sum;
    }
};

std::optional<Evidence> findCoordinateAxis(const std::vector<BoundaryForm>& forms) {
    std::vector<Evidence> axes;
    for (int axis = 0; axis < 3; ++axis)
        axes.emplace_back(forms, Line{Vector3d::Zero(), Vector3d::Unit(axis)}, sideOfSector);
    std::ranges::sort(axes, std::greater(), &Evidence::area);
    return axes[0].area > lead * axes[1].area ? std::optional(axes[0]) : std::nullopt;
}

// Lines anywhere that walls run all round. A part of a ring is too little: blades and fillets are round, too.
std::vector<Evidence> findSurroundedLines(const std::vector<BoundaryForm>& forms) {
    constexpr size_t most = 8;
    std::vector<Evidence> found;
    for (size_t i = 0; i < forms.size() && found.size() < most; ++i)
        if (std::ranges::none_of(found, [i](const Evidence& earlier) { return earlier.areas[i] > 0; }))
            if (const std::optional<Line> line = forms[i].fitLine())
                found.emplace_back(forms, *line, facetOfRing);
    std::erase_if(found, [](const Evidence& each) { return !each.isSurrounded; });
    std::ranges::sort(found, std::greater(), &Evidence::area);
    return found;
}

AxisLine toAxis(const Line& line) {
    Vector3d direction = line.direction;
    for (double& part : direction)
        part = std::abs(part) < 1e-4 ? 0 : part;
    Eigen::Index largest = 0;
    direction.cwiseAbs().maxCoeff(&largest);
    direction *= (direction[largest] < 0 ? -1 : 1) / direction.norm();
    direction += Vector3d::Zero(); // no -0
    Vector3d point = across(line.point, direction);
    const double rounding = 1e-6 * point.norm();
    for (double& part : point)
        part = std::abs(part) < rounding ? 0 : part;
    return {{point.x(), point.y(), point.z()}, {direction.x(), direction.y(), direction.z()}};
}

} // namespace

std::optional<AxisLine> findAxisByShape(const std::string& casePath) {
    const std::vector<BoundaryForm> forms = getForms(casePath);
    const std::vector<Evidence> lines = findSurroundedLines(forms);
    std::optional<Evidence> best = findCoordinateAxis(forms);
    constexpr double nearlyAll = 0.98; // the coordinate axis itself, but for rounding
    const bool isElsewhere = !lines.empty() && (!best || best->area < nearlyAll * lines[0].area);
    if (isElsewhere)
        best = lines[0];
    if (!best)
        return {};
    double beside = 0;
    for (const Evidence& other : lines)
        beside += best->getAreaBeside(other);
    return beside < (isElsewhere ? 0.5 : 1) * best->area ? std::optional(toAxis(best->line)) : std::nullopt;
}

} // namespace yol
