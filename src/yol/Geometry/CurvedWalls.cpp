#include "CurvedWalls.h"

#include "Bulge.h"
#include "OuterSides.h"
#include "ShapeWeights.h"
#include "yol/DataHandling/forSides.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace yol {

namespace {

constexpr float steepest = 0.7f;      // what crosses a wall more than that ends close enough to its faces
constexpr float reachOfFaces = 0.05f; // of the surface: those beside it tell how its end bends
constexpr size_t enoughFaces = 100;   // tell of a whole wall

Triplet takeAlong(const Triplet& direction, const Triplet& normal) {
    Triplet along = direction - normal * direction.dot(normal);
    along.normalize();
    return along;
}

// How fast a distance changes on the sides of some faces.
class Slopes {
  public:
    void add(const TripletD& slope) {
        sum_ += slope;
        squares_ += slope.dot(slope);
        ++count_;
    }
    // As of one even slope, on which half of the sides are level. Noise cancels out.
    bool areAlike() const { return 8 * sum_.dot(sum_) > double(count_) * squares_; }

  private:
    TripletD sum_;
    double squares_ = 0;
    size_t count_ = 0;
};

// How round a surface is: its places move as its normals turn.
class Roundness {
  public:
    void add(const TripletD& place, const TripletD& normal) {
        places_ += place;
        normals_ += normal;
        moves_ += place.dot(normal);
        turns_ += normal.dot(normal);
        ++count_;
    }
    double getRadius() const { // infinite when it is flat
        const double count = double(count_), turns = turns_ - normals_.dot(normals_) / count;
        return turns > 0 ? std::abs(moves_ - places_.dot(normals_) / count) / turns : DBL_MAX;
    }

  private:
    TripletD places_, normals_;
    double moves_ = 0, turns_ = 0;
    size_t count_ = 0;
};

} // namespace

const CurvedWalls::Run CurvedWalls::none;

CurvedWalls::CurvedWalls(const Geometry& mesh, const Geometry& surface, const std::vector<Bend>& bends) : mesh_(mesh) {
    const Extents &extents = mesh.getExtents(), &ofSurface = surface.getExtents();
    if (extents.min.isUndefined() || ofSurface.min.isUndefined())
        return;
    const Triplet margin(reachOfFaces * ofSurface.diagonal());
    const Extents near{ofSurface.min - margin, ofSurface.max + margin};
    if (!touch(near, extents))
        return;
    takeFaces(near);
    around_ = {extents.min - Triplet(reach_), extents.max + Triplet(reach_)};
    faces_->getFaceNormals(); // before many threads ask
    faces_->getFaceTree();
    findPassings(surface, bends);
    findRuns();
}

void CurvedWalls::takeFaces(const Extents& near) {
    faces_ = selectOuterFaces(mesh_, near);
    reach_ = mostBulge * findLongest(*faces_);
    corners_ = faces_->getFaceSet("POLYGON");
    facesOfVertices_ = {faces_->getVertices().size(), corners_->size(), [&](size_t face, auto visit) {
                            for (const int vertex : corners_->getVertices(face))
                                visit(size_t(vertex));
                        }};
}

// Seen from the nearest places of the surface, its bends are exact. From a point in the middle of a wide face they
// aren't.
void CurvedWalls::findPassings(const Geometry& surface, const std::vector<Bend>& bends) {
    surface.getFaceTree();
    const TripletYOLVector &vertices = faces_->getVertices(), &places = surface.getVertices();
    passings_.resize(vertices.size());
    const double aFace = reach_ / mostBulge;
    parallelFor(vertices.size(), 1 << 8, [&](size_t begin, size_t end) {
        Triplet place;
        std::vector<float> weights;
        for (size_t i = begin; i < end; ++i) {
            const Shape face = surface.findNearestFaceAgainst({}, aFace, vertices[i], place, weights).shape;
            if (!face)
                continue;
            Passing passing{{}, 0};
            for (size_t k = 0; k < weights.size(); ++k) {
                const auto corner = size_t(face.getVertex(int(k)));
                passing.height += weights[k] * bends[corner].getHeight(vertices[i] - places[corner]);
                passing.normal += bends[corner].normal * weights[k];
            }
            passing.normal.normalize();
            const Triplet way = vertices[i] - place;
            passing.isBesideEnd = way.length() > reach_ && std::abs(way.dot(passing.normal)) <= steepest * way.length();
            passings_[i] = passing;
        }
    });
}

// Whether the surface looks out of the mesh there, 1, or into it, -1; 0 when it doesn't run along the face.
float CurvedWalls::findSide(size_t face) const {
    constexpr float leastAlong = 0.9f; // a face that stands for 50 degrees of a circle
    float side = 0;
    for (const int vertex : corners_->getVertices(face))
        if (const Passing& passing = passings_[size_t(vertex)]; passing.isThere()) {
            const float along = passing.normal.dot(faces_->getFaceNormals()[face]);
            if (std::abs(along) < leastAlong || along * side < 0)
                return 0;
            side = std::copysign(1.f, along);
        }
    return isLeftAt(face) ? 0 : side;
}

// Whether the surface goes away from the wall there, and lies further from it than its flat face. A line that follows a
// wall and then turns into the metal has a run up to there.
bool CurvedWalls::isLeftAt(size_t face) const {
    constexpr double steep = 0.055;
    double steepest = 0, farthest = 0;
    forSides(corners_->getVertices(face), [&](int from, int to) {
        steepest = std::max(steepest, findSlope(from, to).length());
        if (passings_[from].isThere())
            farthest = std::max(farthest, std::abs(passings_[from].height));
    });
    return steepest > steep && farthest > std::max(findMostBulge(face, 1), findMostBulge(face, -1));
}

// How far the wall lies over a flat face, on one side of the surface, where it bends as that does. Its normals tell: a
// drawn line may bend anywhere between two points that lie close together.
double CurvedWalls::findMostBulge(size_t face, float side) const {
    const std::span<const int> corners = corners_->getVertices(face);
    double most = 0;
    for (const int vertex : corners)
        for (const int other : corners) {
            const Passing &passing = passings_[size_t(vertex)], &next = passings_[size_t(other)];
            const Triplet way = faces_->getVertices()[size_t(other)] - faces_->getVertices()[size_t(vertex)];
            if (passing.isThere() && next.isThere())
                most = std::max(most, side * double((next.normal - passing.normal).dot(way)) / 8);
        }
    return most;
}

// How fast the surface leaves the wall between two vertices.
TripletD CurvedWalls::findSlope(size_t from, size_t to) const {
    const TripletD way(faces_->getVertices()[to] - faces_->getVertices()[from]);
    if (!passings_[from].isThere() || !passings_[to].isThere() || !(way.length() > 0))
        return {};
    return way * ((passings_[to].height - passings_[from].height) / way.dot(way));
}

void CurvedWalls::findRuns() {
    std::vector<float> sides(corners_->size());
    parallelFor(sides.size(), 1 << 8, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face)
            sides[face] = findSide(face);
    });
    runOfFace_.assign(sides.size(), -1);
    for (size_t face = 0; face < sides.size(); ++face)
        if (sides[face] != 0 && runOfFace_[face] < 0)
            runs_.push_back(followRun(face, sides));
}

CurvedWalls::Run CurvedWalls::followRun(size_t first, const std::vector<float>& sides) {
    const float side = sides[first];
    const int number = int(runs_.size());
    runOfFace_[first] = number;
    std::vector<size_t> faces{first};
    double least = DBL_MAX, most = -DBL_MAX; // that the surface lies beyond the wall
    Slopes slopes;
    Roundness roundness;
    double bulge = 0, hollow = 0; // the wall beyond its flat faces, as in a pipe, and these beyond it, as at a shaft
    for (size_t i = 0; i < faces.size(); ++i) {
        bulge = std::max(bulge, findMostBulge(faces[i], side));
        hollow = std::max(hollow, findMostBulge(faces[i], -side));
        for (const int vertex : corners_->getVertices(faces[i])) {
            if (!passings_[size_t(vertex)].isThere())
                continue;
            const double beyond = -side * passings_[size_t(vertex)].height;
            least = std::min(least, beyond);
            most = std::max(most, beyond);
            roundness.add(TripletD(faces_->getVertices()[size_t(vertex)]), TripletD(passings_[size_t(vertex)].normal));
            for (const uint32_t next : facesOfVertices_[size_t(vertex)])
                if (runOfFace_[next] < 0 && sides[next] == side) {
                    runOfFace_[next] = number;
                    faces.push_back(next);
                }
        }
        forSides(corners_->getVertices(faces[i]), [&](int from, int to) { slopes.add(findSlope(from, to)); });
    }
    const double doubt = std::max(bulge, hollow); // of what a point sees
    const auto isDeeper = [&](double times) { return isMeshBelow(faces, times * most); };
    const auto isRounder = [&](double times) { return times * most < roundness.getRadius(); };
    // No round numbers, at whose limit a typed radius might lie.
    constexpr double ofDigits = 8600, ofNoise = 500, ofFewDigits = 85;
    constexpr double ofThreeDigits = 190, ofFourDigits = 1900; // half of the last one, in a radius that begins with 1
    constexpr double rounding = 1.01;                          // of the bends
    Run run;
    run.least = least - doubt;
    run.most = most + doubt;
    run.isBeyond = least > most / 4;
    // Uneven faces and a line's straight pieces make it go in and out by a few bulges. With an even slope it passes.
    run.isOn = isDeeper(ofDigits) || (!run.isBeyond && (most < 4 * doubt || isDeeper(ofNoise)) && !slopes.areAlike());
    // A section of flat faces around a shaft lies that far within it, and turns into a surface beyond the wall.
    run.isBeside = run.isBeyond && (most < rounding * hollow || (isRounder(ofThreeDigits) && isDeeper(ofFewDigits)));
    run.isFarBeside = run.isBeside && !isRounder(ofFourDigits);
    if (run.isFarBeside) {
        reachBeside_ = std::max(reachBeside_, float(most / 2 + doubt));
        for (size_t i = 0; i < faces.size(); i += faces.size() / enoughFaces + 1)
            normalsBeside_.push_back(faces_->getFaceNormals()[faces[i]]);
    }
    return run;
}

// From where to where a face reaches on a way.
std::pair<float, float> CurvedWalls::findRange(size_t face, const Triplet& way) const {
    std::pair range(FLT_MAX, -FLT_MAX);
    for (const int vertex : corners_->getVertices(face)) {
        const float place = way.dot(faces_->getVertices()[size_t(vertex)]);
        range = {std::min(range.first, place), std::max(range.second, place)};
    }
    return range;
}

// What the faces beside one tell, on a way of the surface and seen along its normal. On the border of flat and curved
// the side counts that is more like the surface. So does the surface itself where the wall has only one face on that
// way, as in a thin sector of a round pipe.
float CurvedWalls::findCurvature(size_t face, const Triplet& way, const Triplet& aside, float ofSurface) const {
    constexpr float sharpest = 0.64f; // what turns by more than 50 degrees is an edge
    const TripletYOLVector& normals = faces_->getFaceNormals();
    const Triplet along = takeAlong(way, normals[face]);
    const float leaving = normals[face].dot(aside), slant = std::sqrt(1 - leaving * leaving);
    const float side = std::copysign(1.f, normals[face].dot(way.cross(aside)));
    const auto [from, to] = findRange(face, along);
    float found = 0, difference = FLT_MAX;
    for (const int vertex : corners_->getVertices(face))
        for (const uint32_t neighbour : facesOfVertices_[size_t(vertex)]) {
            const auto [first, last] = findRange(neighbour, along);
            const float away = (first + last - from - to) / 2;
            if (std::abs(away) < 0.25f * (to - from) || normals[neighbour].dot(normals[face]) < sharpest)
                continue;
            const float curvature = side * normals[neighbour].dot(along) / (away * slant);
            if (std::abs(curvature - ofSurface) < difference) {
                difference = std::abs(curvature - ofSurface);
                found = curvature;
            }
        }
    return difference == FLT_MAX ? ofSurface : found;
}

Bend CurvedWalls::findBendOfWall(size_t face, const Bend& surface) const {
    const Triplet aside = surface.normal.cross(surface.tangent);
    Bend wall = surface;
    wall.curvature = findCurvature(face, surface.tangent, aside, surface.curvature);
    wall.across = findCurvature(face, aside, -surface.tangent, surface.across);
    return wall;
}

bool CurvedWalls::isInMesh(const Triplet& point) const {
    std::vector<float> weights;
    return mesh_.findElement(point, weights, {}).isValid();
}

// The nearest face that looks against a direction along the surface's normal. Those across the surface, at the end of a
// wall, tell nothing of it.
std::optional<CurvedWalls::Wall> CurvedWalls::findWall(const Triplet& point, const Bend& surface,
                                                       const Triplet& against) const {
    Triplet place;
    std::vector<float> weights;
    const shapeIndex found = faces_->findNearestFaceAgainst(against, reach_, point, place, weights);
    if (!found.isValid())
        return std::nullopt;
    Wall wall{found.shape, size_t(found.second), place, -against};
    const Triplet normal = faces_->getFaceNormals()[size_t(found.second)];
    if (normal.dot(wall.outwards) < steepest)
        return std::nullopt;
    wall.height = (point - place).dot(normal) / normal.dot(wall.outwards);
    Triplet below = point - wall.outwards * wall.height;
    // A twisted face bends between its corners, as the elements behind it do.
    for (int step = 0; step < 4; ++step) {
        found.shape.constructWeights(below, faces_->getVertices(), weights);
        const TripletD onFace =
            mixPlaces({found.shape.getVertices(), weights.size()}, weights.data(), faces_->getVertices().data());
        const double nearer = (TripletD(below) - onFace).dot(TripletD(normal)) / normal.dot(wall.outwards);
        if (std::abs(nearer) <= 1e-6 * std::abs(wall.height) + 1e-7 * below.length())
            break;
        wall.height += nearer;
        below = point - wall.outwards * wall.height;
    }
    const Bend bend = findBendOfWall(size_t(found.second), surface);
    const float side = std::copysign(1.f, surface.normal.dot(wall.outwards));
    const auto corner = [&](int i) { return faces_->getVertices()[size_t(found.shape.getVertex(i))]; };
    Triplet beside = -below;
    for (int i = 0; i < found.shape.getNumVertices(); ++i) {
        wall.bulge += side * weights[size_t(i)] * bend.getDepthAt(corner(i) - point);
        wall.size = std::max(wall.size, (corner(i) - corner(0)).length());
        beside += corner(i) * weights[size_t(i)];
    }
    settle(wall, weights, point, surface);
    wall.isBelow = beside.length() < 0.02f * wall.size;
    if (std::abs(wall.bulge) > mostBulge * wall.size || std::abs(wall.height) > mostBulge * wall.size)
        return std::nullopt;
    return wall;
}

// A surface that bends as the wall does lies as far beyond it as it passes the corners of the face. The bends alone
// tell that less exactly.
void CurvedWalls::settle(Wall& wall, const std::vector<float>& weights, const Triplet& point,
                         const Bend& surface) const {
    double over = 0, depth = 0; // of the corners over the surface
    for (int i = 0; i < wall.face.getNumVertices(); ++i) {
        const auto vertex = size_t(wall.face.getVertex(i));
        if (!passings_[vertex].isNear())
            return;
        over += weights[size_t(i)] * passings_[vertex].height;
        depth = std::max(depth, std::abs(surface.getDepthAt(faces_->getVertices()[vertex] - point)));
    }
    constexpr double accuracy = 0.01;
    const double beyond = surface.normal.dot(wall.outwards) > 0 ? -over : over;
    if (std::abs(beyond - wall.getBeyond()) > accuracy * depth)
        return;
    wall.bulge = wall.height - beyond;
    wall.isExact = true;
}

const CurvedWalls::Run& CurvedWalls::getRun(const Wall& wall) const {
    const int run = runOfFace_[wall.number];
    if (run < 0)
        return none;
    const Run& known = runs_[size_t(run)];
    return wall.getBeyond() < known.least || wall.getBeyond() > known.most ? none : known;
}

bool CurvedWalls::standsAsBeside(const Triplet& normal) const {
    constexpr float alike = 0.9f;
    return std::ranges::any_of(normalsBeside_,
                               [&](const Triplet& beside) { return std::abs(beside.dot(normal)) > alike; });
}

void CurvedWalls::leaveOutFarBeside() {
    for (Run& run : runs_)
        run.isBeside &= !run.isFarBeside;
}

bool CurvedWalls::areBeside() const {
    return std::ranges::any_of(runs_, &Run::isBeside);
}

// Where the wall bends away the surface goes on in the flow: that doesn't count.
float CurvedWalls::getReachAcross() const {
    double farthest = 0;
    for (const Run& run : runs_)
        if (run.most > 0 && (run.isOn || run.isBeside))
            farthest = std::max({farthest, run.most, std::min(-run.least, 4 * run.most), 0.01 * reach_});
    return float(2 * farthest);
}

bool CurvedWalls::holdBeside(const Triplet& point, const Bend& surface) const {
    if (!touch(around_, {point, point}))
        return false;
    return std::ranges::any_of(std::array{surface.normal, -surface.normal}, [&](const Triplet& against) {
        const std::optional<Wall> wall = findWall(point, surface, against);
        return wall && getRun(*wall).isBeside && isMeshBelow(*wall, point);
    });
}

// Beside the end of a wall there is none.
bool CurvedWalls::isMeshBelow(const Wall& wall, const Triplet& point) const {
    return isInMesh(point - wall.outwards * (wall.height + 1e-4 * wall.size));
}
bool CurvedWalls::isMeshBelow(const Triplet& place, const Triplet& outwards, double depth) const {
    return isInMesh(place - outwards * (depth / 2)) && isInMesh(place - outwards * depth);
}
// That counts for most of some faces: at the end of a slanted wall there is no mesh straight below.
bool CurvedWalls::isMeshBelow(const std::vector<size_t>& faces, double depth) const {
    const size_t step = faces.size() / enoughFaces + 1;
    size_t all = 0, deep = 0;
    for (size_t i = 0; i < faces.size(); i += step, ++all)
        deep += isMeshBelow((*corners_)[faces[i]].calcCentroid(faces_->getVertices()),
                            faces_->getFaceNormals()[faces[i]], depth);
    return 2 * deep > all;
}

bool CurvedWalls::hold(const Triplet& point, const Bend& surface, bool isInMesh) const {
    return hold(point, surface, isInMesh, true);
}

bool CurvedWalls::hold(const Triplet& point, const Bend& surface, bool isInMesh, bool isOnSurface) const {
    if (!touch(around_, {point, point}))
        return isInMesh;
    bool isHeld = isInMesh;
    for (const Triplet& against : {surface.normal, -surface.normal}) {
        const std::optional<Wall> wall = findWall(point, surface, against);
        if (!wall)
            continue;
        const Run& run = isOnSurface ? getRun(*wall) : none; // it knows more than a point
        const bool isWithin = run.isOn || (!run.isBeyond && wall->isWithin());
        if (wall->isOver() && isWithin)
            isHeld |= isMeshBelow(*wall, point);
        else if (wall->isBelow && !isWithin && (!wall->isOver() || !this->isInMesh(point)))
            return false; // in the mesh or a hair beside it, but also in a shaft
    }
    return isHeld;
}

std::optional<Triplet> CurvedWalls::findEnd(const Triplet& point, const Bend& surface, const Triplet& out) const {
    if (!touch(around_, {point, point}))
        return std::nullopt;
    const auto moveInwards = [&](const Triplet& place, const Shape& face) { // from edges that others have, too
        return place + (face.calcCentroid(faces_->getVertices()) - place) * 0.02f;
    };
    std::optional<Wall> along;
    for (const Triplet& against : {surface.normal, -surface.normal})
        if (const std::optional<Wall> wall = findWall(point, surface, against);
            wall && (!along || std::abs(wall->getBeyond()) < std::abs(along->getBeyond())))
            along = wall;
    constexpr float onlyAcross = 0.43f; // the shorter the direction, the more must a face look along it
    Triplet place;
    std::vector<float> weights;
    if (const shapeIndex across = faces_->findNearestFaceAgainst(-out * onlyAcross, reach_, point, place, weights);
        across.isValid()) {
        constexpr float hair = 1e-4f; // what runs in a wall ends at the one across
        const float distance = std::abs((point - place).dot(faces_->getFaceNormals()[size_t(across.second)]));
        if (along ? distance <= std::abs(along->getBeyond()) + hair * along->size : distance < 0.01f * reach_)
            return moveInwards(place, across.shape);
    }
    if (!along)
        return std::nullopt;
    constexpr float step = 0.1f; // of a face: so much further a surface that ends at the wall has left it
    const Triplet way = out * (step * along->size), next = point + way - surface.normal * surface.getDepthAt(way);
    if (hold(next, surface, isInMesh(next), false))
        return std::nullopt;
    return moveInwards(along->place, along->face);
}

} // namespace yol
