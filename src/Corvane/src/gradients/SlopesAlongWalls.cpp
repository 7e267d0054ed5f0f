/*
 * Finds how a scalar changes along the walls of each mesh, from the values on the walls alone.
 * Each wall face gets a slope within its plane, fitted to its corners or, for values in elements,
 * to the faces around it. The slopes of the faces are then averaged at the nodes by area. Which
 * face sets are walls, and which value means none, is found for each mesh beforehand.
 */
#include "Corvane/src/gradients/SlopesAlongWalls.h"

#include "Corvane/src/gradients/GradientTask.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LinearFit.h"
#include "Corvane/src/sides/WallCells.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <limits>

namespace yol {

namespace {

struct WallFace {
    TripletD middle, area;
    double value = 0;
    std::vector<int> nodes;
};

struct Sample {
    TripletD place;
    double value;
};

// Within the face's plane.
TripletD fitSlope(const WallFace& face, const std::vector<Sample>& samples) {
    // Each sample gives one equation along the way to it: a place 2 away with a value 6 higher
    // asks for a slope of 3 in that direction. Samples in the middle of the face have no direction
    // and are skipped.
    constexpr double rounding = 1e-9;
    LinearFit fit;
    TripletD way;
    for (const Sample& sample : samples)
        if (const TripletD offset = sample.place - face.middle; offset.length() > 0)
            fit.add(offset * (1 / offset.length()), (sample.value - face.value) / offset.length());
    // The equation for the normal keeps the fit solvable where all samples lie in one plane. What
    // is left of the normal part is taken off afterwards.
    const TripletD normal = face.area * (1 / face.area.length());
    fit.add(normal, 0);
    fit.hold(rounding); // in a single row of faces
    return fit.solve(way, 0) ? way - normal * way.dot(normal) : TripletD();
}

class FacesOfWalls {
  public:
    FacesOfWalls(const GradientSource& source, const WallNodes& wall) : source_(source), noValue_(wall.noValue) {
        const TripletYOLVector& vertices = source.mesh->getVertices();
        const auto read = source.inElements ? std::optional(source.readElements()) : std::nullopt;
        forFaces(*source.mesh, wall.walls, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
            const FacePolygon polygon(face.element.getFace(face.side), face.element.getVertices(), vertices.data());
            // A value in the element is taken as it is, otherwise the mean of the nodes is formed
            // below. One node without a value makes this mean not a number, and the face is
            // dropped.
            WallFace added{polygon.centreOfArea(), polygon.areaVector(), read ? toValue((*read)(face.element)) : 0,
                           nodes};
            for (const int node : nodes)
                added.value += read ? 0 : valueAt(node) / double(nodes.size());
            if (added.area.length() > 0 && isDefined(float(added.value)))
                faces_.push_back(std::move(added));
        });
        // Corners refer to faces by index, so they are made once no more faces are added or
        // dropped. Their order serves both the search by node and the grouping in findSlopes.
        for (uint32_t i = 0; i < faces_.size(); ++i)
            for (const int node : faces_[i].nodes)
                corners_.emplace_back(node, i);
        std::ranges::sort(corners_);
    }

    TripletYOLVector findSlopes() const {
        // Each thread writes only the entries of its own range, so no lock is needed.
        std::vector<TripletD> onFaces(faces_.size());
        parallelFor(faces_.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                onFaces[i] = fitSlope(faces_[i], source_.inElements ? findFacesAround(i) : findCorners(faces_[i]));
        });
        // Nodes on no wall face keep this initial slope.
        TripletYOLVector slopes(source_.mesh->getVertices().size(), Triplet());
        for (auto first = corners_.begin(); first != corners_.end();) {
            const int node = first->first;
            TripletD sum;
            double area = 0;
            for (; first != corners_.end() && first->first == node; ++first) {
                // Faces without area were left out, so the sum can't be zero. A face of area 1
                // with slope 4 and one of area 3 with slope 0 make a slope of 1.
                const double size = faces_[first->second].area.length();
                sum += onFaces[first->second] * size;
                area += size;
            }
            slopes[size_t(node)] = Triplet(sum * (1 / area));
        }
        return slopes;
    }

  private:
    double toValue(float inFile) const { // not a number where it means none
        const float value = isDefined(inFile) ? noValue_.read({inFile, 0, 0})[0] : inFile;
        return isDefined(value) ? double(value) : std::numeric_limits<double>::quiet_NaN();
    }
    double valueAt(int node) const { return toValue(source_.getAtVertices()[size_t(node)]); }
    std::vector<Sample> findCorners(const WallFace& face) const {
        std::vector<Sample> corners;
        for (const int node : face.nodes)
            corners.push_back({TripletD(source_.mesh->getVertices()[size_t(node)]), valueAt(node)});
        return corners;
    }
    // Not beyond an edge of the wall.
    std::vector<Sample> findFacesAround(size_t number) const {
        // About 45 degrees: a neighbour bent by 40 degrees still counts (0.77), one bent by 50
        // doesn't (0.64).
        constexpr double flat = 0.7; // the cosine between the faces
        const WallFace& face = faces_[number];
        std::vector<uint32_t> numbers;
        for (const int node : face.nodes)
            for (const auto& [of, other] :
                 std::ranges::equal_range(corners_, node, {}, &std::pair<int, uint32_t>::first))
                numbers.push_back(other);
        // A neighbour that shares an edge is found at both of its nodes, but must weigh only once
        // in the fit.
        std::ranges::sort(numbers);
        numbers.erase(std::ranges::unique(numbers).begin(), numbers.end());
        std::vector<Sample> around;
        for (const uint32_t i : numbers)
            if (const WallFace& other = faces_[i];
                i != number && other.area.dot(face.area) > flat * other.area.length() * face.area.length())
                around.push_back({other.middle, other.value});
        return around;
    }

    const GradientSource& source_;
    const NoValue noValue_;
    std::vector<WallFace> faces_;
    std::vector<std::pair<int, uint32_t>> corners_; // nodes and faces, in order
};

} // namespace

// The result has one entry for each mesh, or is empty as a whole where there is nothing to tell.
std::vector<TripletYOLVector> findSlopesAlongWalls(const GradientTask& task) {
    std::vector<std::optional<WallNodes>> walls(task.meshes.size());
    for (size_t i = 0; i < walls.size(); ++i) {
        // Such a mesh keeps an empty optional, which doesn't stop the others. Below, an empty
        // optional for a mesh with values ends the whole search.
        const GradientSource* const source = task.sources[i].get();
        if (!source || !source->hasValues)
            continue;
        if (!source->inElements)
            walls[i] = WallNodes::find(*source->mesh, *source->scalar, task.results);
        else if (const auto cells = WallCells::find(*source->mesh, *source->inElements, task.results))
            walls[i] = {cells->areCertain() ? cells->getWalls() : std::vector<int>(), cells->getNoValue()};
        if (!walls[i])
            return {};
    }
    if (std::ranges::all_of(walls, [](const auto& wall) { return !wall || wall->walls.empty(); }))
        return {};
    // Entries stay in the order of the meshes. A mesh without a source gets an empty vector, one
    // whose source has no values gets undefined slopes at all its vertices.
    std::vector<TripletYOLVector> slopes(walls.size());
    for (size_t i = 0; i < walls.size(); ++i)
        if (const GradientSource* const source = task.sources[i].get())
            slopes[i] = walls[i] ? FacesOfWalls(*source, *walls[i]).findSlopes()
                                 : TripletYOLVector(source->mesh->getVertices().size(), Triplet::undefined());
    return slopes;
}

} // namespace yol
