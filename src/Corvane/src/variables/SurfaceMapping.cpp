#include "Corvane/src/variables/SurfaceMapping.h"

#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t batchSize = 1 << 16;
constexpr double reach = 0.05;    // of the boundary's extent
constexpr double rounding = 1e-6; // of the same

bool isDirection(const Triplet& outwards) {
    return !(outwards == Triplet()) && !outwards.isUndefined();
}

} // namespace

// Makes the search trees too, before many threads search.
SurfaceMapping::Search::Search(const std::vector<Geometry*>& parts, const Options& options, const Geometry* model,
                               const std::vector<Geometry*>& metal)
    : parts_(parts), areMetal_(parts.size()), options_(options), model_(model) {
    Extents box;
    for (const Geometry* part : parts) {
        part->getFaceTree();
        box.add(part->getExtents());
    }
    extent_ = box.diagonal();
    if (!model)
        return;
    std::ranges::transform(parts, areMetal_.begin(), [](const Geometry* part) {
        return PostGeometryVariableProvider::isSolid(part->getDomain());
    });
    compareWithModel(metal);
}

void SurfaceMapping::Search::findSides(const std::vector<Geometry*>& metal) {
    hasMetalBeside_ = !metal.empty();
    std::vector<ModelWall> walls;
    for (size_t i = 0; i < parts_.size(); ++i)
        walls.push_back({parts_[i], areMetal_[i] != 0});
    for (const Geometry* other : metal)
        walls.push_back({other, true});
    sides_ = std::make_unique<SheetSides>(*model_, walls, usualDistance_);
}

// Out of what flows along the face, or would.
bool SurfaceMapping::Search::getNormal(size_t part, const Shape& face, Triplet& normal) const {
    if (!face.getNormal(parts_[part]->getVertices(), normal))
        return false;
    normal = ModelWall{parts_[part], areMetal_[part] != 0}.getDirection(normal);
    return true;
}

bool SurfaceMapping::Search::getNormal(const Match& match, Triplet& normal) const {
    return getNormal(static_cast<size_t>(match.part), match.face, normal);
}

Shape SurfaceMapping::Search::findAgainst(size_t part, const Triplet& outwards, double distance, const Triplet& point,
                                          Triplet& place, std::vector<float>& weights) const {
    const ModelWall wall{parts_[part], areMetal_[part] != 0};
    return wall.faces->findNearestFaceAgainst(wall.getDirection(outwards), distance, point, place, weights).shape;
}

// How far from the boundary the model lies, on which side of sheets, and which way it looks. Some of its elements tell.
void SurfaceMapping::Search::compareWithModel(const std::vector<Geometry*>& metal) {
    constexpr int samples = 1000;
    struct Sample {
        Triplet place, outwards;
        double distance;
    };
    std::vector<Sample> above;
    Match match;
    std::vector<float> scratch;
    model_->getFaceTree();
    const int step = model_->getNumFaces() / samples + 1;
    for (const ShapeSet* set : model_->getFaceSets())
        for (size_t i = 0; i < set->size(); i += static_cast<size_t>(step)) {
            const Triplet place = (*set)[i].calcCentroid(model_->getVertices());
            Triplet normal, outwards;
            const double distance = findNearest(place, match, scratch);
            if (match.part < 0 || !(*set)[i].getNormal(model_->getVertices(), outwards) || !getNormal(match, normal))
                continue;
            const double upright = std::fabs(normal.dot(place - match.place));
            if (distance - upright <= 0.1 * distance) // not beside them
                above.push_back({place, outwards, upright});
        }
    for (const Sample& sample : above)
        usualDistance_ += sample.distance / double(above.size());
    findSides(metal);
    std::erase_if(above, [&](const Sample& sample) { return sides_->find(sample.place).side == SheetSides::between; });

    // The outside of a solid has elements that look each way. Those that lie on the boundary tell which is meant.
    const auto findCloseness = [&](float sign) {
        double closeness = 0;
        for (const Sample& sample : above)
            if (findFacing(sample.place, sample.outwards * sign, sample.distance, match, scratch))
                closeness += 1 / (sample.distance + 0.1 * usualDistance_ + rounding * extent_);
        return closeness;
    };
    isTurned_ = findCloseness(-1) > 2 * findCloseness(1);
}

// Whether a place of the boundary belongs to another element of the model than the one at that distance: one that lies
// much nearer, or nearer and on the other side of a solid. An element that lies on the place has it, whatever rounding
// leaves between them.
bool SurfaceMapping::Search::isOfOther(const Triplet& place, double distance, const Triplet& outwards) const {
    if (distance <= rounding * extent_ + 4 * FLT_EPSILON * place.length())
        return false;
    Triplet own, normal;
    std::vector<float> weights;
    const Shape nearest = model_->findNearestFace(place, own, weights).shape;
    const double other = (place - own).length();
    return nearest &&
           (other < 0.5 * distance || (other < 0.98 * distance && nearest.getNormal(model_->getVertices(), normal) &&
                                       normal.dot(outwards) < -0.3f));
}

// Whether a place of a metal part has the wall of a fluid against it. The two meshes may divide a bent wall
// differently.
bool SurfaceMapping::Search::isBehindFlow(size_t part, const Shape& face, const Triplet& place) const {
    Triplet outwards, there;
    std::vector<float> weights;
    if (!areMetal_[part] || !face.getNormal(parts_[part]->getVertices(), outwards))
        return false;
    const double size = face.lengthScale(parts_[part]->getVertices());
    for (size_t i = 0; i < parts_.size(); ++i) {
        if (areMetal_[i] || !parts_[i]->findNearestFaceAgainst(outwards, 0.25 * size, place, there, weights).isValid())
            continue;
        const Triplet way = there - place;
        const double gap = std::fabs(outwards.dot(way));
        if ((way - outwards * outwards.dot(way)).length() <= 0.5 * gap + 0.01 * size) // not beside the fluid
            return true;
    }
    return false;
}

double SurfaceMapping::Search::findNearest(const Triplet& point, Match& match, std::vector<float>& scratch,
                                           bool onlyFlow) const {
    match.part = -1;
    double shortest = DBL_MAX;
    for (size_t i = 0; i < parts_.size(); ++i) {
        if (onlyFlow && areMetal_[i])
            continue;
        Triplet place;
        const shapeIndex found = parts_[i]->findNearestFace(point, place, scratch);
        if (const double distance = (point - place).length(); found.isValid() && distance < shortest) {
            shortest = distance;
            match.face = found.shape;
            match.place = place;
            match.part = static_cast<int>(i);
            match.corners.weights.swap(scratch);
        }
    }
    if (match.part >= 0 && isBehindFlow(static_cast<size_t>(match.part), match.face, match.place))
        return findNearest(point, match, scratch, true);
    return shortest;
}

// The nearest face that looks against the direction. Leaves the match as it is where there is none. `nearest`: the
// distance of any face.
bool SurfaceMapping::Search::findFacing(const Triplet& point, const Triplet& outwards, double nearest, Match& match,
                                        std::vector<float>& scratch, const SheetSides::Found& own) const {
    // The other side of a thin part is seen from within the part, or from beyond its nearer side; the other side of a
    // channel, from the flow.
    const auto isOfThinPart = [&](const Shape& face, size_t part, const Triplet& place) {
        Triplet normal;
        return getNormal(part, face, normal) && normal.dot(point - place) >= -1.01 * nearest - rounding * extent_ &&
               !isOfOther(place, (point - place).length());
    };
    // The model may lie nearer to one side, or, if it is coarse, pass through a curved sheet.
    double shortest = 3 * (nearest + 2 * usualDistance_) + rounding * extent_;
    const bool isSure = own.side != SheetSides::none;
    if (isSure)
        shortest +=
            mostBulge * (own.size + match.face.lengthScale(parts_[static_cast<size_t>(match.part)]->getVertices()));
    bool isFound = false;
    for (size_t i = 0; i < parts_.size(); ++i) {
        Triplet place;
        const Shape face = findAgainst(i, outwards, shortest, point, place, scratch);
        if (!face || !(isSure || isOfThinPart(face, i, place)) || isBehindFlow(i, face, place))
            continue;
        isFound = true;
        shortest = (point - place).length();
        match.face = face;
        match.place = place;
        match.part = static_cast<int>(i);
        match.corners.weights.swap(scratch);
    }
    return isFound;
}

// Whether the surface of the model goes about straight on from the place to the point.
bool SurfaceMapping::Search::goesOnTo(const Triplet& point, const Triplet& place, float straight) const {
    Triplet own, normal;
    std::vector<float> weights;
    const Shape nearest = model_->findNearestFace(place, own, weights).shape;
    return nearest && nearest.getNormal(model_->getVertices(), normal) &&
           std::fabs(normal.dot(point - own)) <= straight * (point - place).length();
}

// Whether the elements of the model at both places have a vertex in common.
bool SurfaceMapping::Search::areNeighbours(const Triplet& point, const Triplet& place) const {
    Triplet own;
    std::vector<float> weights;
    const Shape one = model_->findNearestFace(point, own, weights).shape,
                other = model_->findNearestFace(place, own, weights).shape;
    const auto isShared = [&](int vertex) {
        return std::find(other.getVertices(), other.getVertices() + other.getNumVertices(), vertex) !=
               other.getVertices() + other.getNumVertices();
    };
    return one && other && std::any_of(one.getVertices(), one.getVertices() + one.getNumVertices(), isShared);
}

// In a corner the nearest face may be on the other wall: the flat faces of a round one lie a little beside the model.
// The wall counts that looks against the direction. Leaves the match as it is where there is none.
bool SurfaceMapping::Search::findInCorner(const Triplet& point, const Triplet& outwards, const Triplet& ofModel,
                                          double nearest, Match& match, std::vector<float>& scratch) const {
    constexpr double besideCorner = 0.1; // of a face
    const TripletYOLVector& vertices = parts_[static_cast<size_t>(match.part)]->getVertices();
    const Triplet beside = match.place;
    Triplet across, low, high;
    if (!getNormal(match, across))
        return false;
    match.face.calcExtents(vertices, low, high);
    // The sides of a thin part aren't a corner, nor are those of a narrow gap.
    const auto meetsOther = [&](const Shape& face, size_t part, const Triplet& place) {
        constexpr float sharpestMetal = -0.8f, sharpestGap = -0.97f;
        Triplet normal;
        return getNormal(part, face, normal) &&
               normal.dot(across) >= (across.dot(place - beside) < 0 ? sharpestGap : sharpestMetal);
    };
    double shortest = nearest + 2 * usualDistance_ + besideCorner * (high - low).length();
    bool isFound = false;
    for (size_t i = 0; i < parts_.size(); ++i) {
        Triplet place;
        const Shape face = findAgainst(i, outwards, shortest, point, place, scratch);
        const double distance = (point - place).length();
        const bool isAtEdge = (place - beside).length() <= 0.5 * distance; // near both walls
        if (!face || !meetsOther(face, i, place) || isBehindFlow(i, face, place) ||
            (isOfOther(place, distance, ofModel) && !(isAtEdge && goesOnTo(point, place, 0.1f))))
            continue;
        isFound = true;
        shortest = distance;
        match.face = face;
        match.place = place;
        match.part = static_cast<int>(i);
        match.corners.weights.swap(scratch);
    }
    return isFound;
}

void SurfaceMapping::Search::find(const Triplet& point, Match& match, std::vector<float>& scratch,
                                  const Triplet& outwards) const {
    match.isOtherSide = false;
    double shortest = findNearest(point, match, scratch);
    if (match.part < 0)
        return;
    const bool hasSides = model_ && isDirection(outwards);
    const SheetSides::Found own = hasSides ? sides_->find(point) : SheetSides::Found();
    const bool isOnSide = own.side == SheetSides::flowAhead || own.side == SheetSides::flowBehind,
               leadsAway = own.side == SheetSides::flowBehind || (own.side == SheetSides::none && isTurned_);
    const Triplet direction = leadsAway ? outwards * -1 : outwards;
    const auto looksAway = [&](float least = -0.3f) {
        Triplet normal;
        return getNormal(match, normal) && normal.dot(direction) > least;
    };
    const auto leaveOut = [&] {
        match.part = -1;
        match.isOtherSide = !isOnSide;
    };
    if (hasSides && looksAway()) {
        const bool isFound = findInCorner(point, direction, outwards, shortest, match, scratch) ||
                             findFacing(point, direction, shortest, match, scratch, own);
        match.isOtherSide = isFound && !isOnSide;
        constexpr float back = 0.5f;
        if (!isFound &&
            ((hasMetalBeside_ && isOnSide && looksAway(back)) || isOfOther(match.place, shortest, outwards)))
            return leaveOut(); // the other side of a sheet, or the back of a solid
        shortest = (point - match.place).length();
    } else if (hasSides && isOfOther(match.place, shortest) && !goesOnTo(point, match.place, 0.5f) &&
               !areNeighbours(point, match.place)) {
        return leaveOut(); // a wall behind the one that lies there
    }
    if (hasMetalBeside_ && hasSides && sides_->isOnMetal(point, direction, shortest))
        return leaveOut();
    std::vector<float>& weights = match.corners.weights;
    const Shape& face = match.face;
    const double size = face.lengthScale(parts_[static_cast<size_t>(match.part)]->getVertices());
    const double layer = options_.layerTolerance / 100 * (options_.layerTolerance < 0 ? -size : extent_);
    match.isOnFace = shortest <= (options_.usesLayer ? layer : size);
    if (match.isOnFace) {
        match.corners.nodes.assign(face.getVertices(), face.getVertices() + face.getNumVertices());
    } else if (!options_.usesLayer && shortest <= reach * extent_) {
        match.corners.nodes = {face.getVertex(static_cast<int>(std::ranges::max_element(weights) - weights.begin()))};
        weights = {1};
    } else {
        match.part = -1;
    }
}

SurfaceMapping::Options SurfaceMapping::Options::fromPreferences() {
    const Preferences& preferences = *Preferences::instance();
    return {preferences.getBoolValue("Enable FSI Octree Surface Mapping"),
            preferences.getFloatValue("FSI Octree Surface Mapping Layer Tolerance")};
}

SurfaceMapping::SurfaceMapping(const TripletYOLVector& nodes, const std::vector<Geometry*>& parts,
                               const Options& options, const Geometry* model) {
    ProgressTracker progress(UserMsg("Interpolant Calculation"), false);
    progress.add("Vertex Iteration", 1, static_cast<int>(nodes.size() / batchSize + 1));
    progress.start("Vertex Iteration");
    const Search search(parts, options, model);
    const TripletYOLVector* outwards = model ? &model->getVertexNormals() : nullptr;
    std::vector<Search::Match> matches(std::min(batchSize, nodes.size()));
    size_t onFaces = 0;
    for (size_t first = 0; first < nodes.size(); first += batchSize) {
        const size_t count = std::min(batchSize, nodes.size() - first);
        parallelFor(count, 512, [&](size_t begin, size_t end) {
            std::vector<float> scratch;
            for (size_t i = begin; i < end; ++i)
                search.find(nodes[first + i], matches[i], scratch, outwards ? (*outwards)[first + i] : Triplet());
        });
        for (const Search::Match& match : std::span(matches).first(count)) {
            if (match.part >= 0)
                interpolant.pushVertex(match.corners, parts[static_cast<size_t>(match.part)]->getDomain());
            else
                interpolant.pushVertex({}, "");
            onFaces += match.part >= 0 && match.isOnFace;
        }
        progress.increment();
    }
    successPercentage = nodes.empty() ? 0 : static_cast<int>(100 * onFaces / nodes.size());
}

} // namespace yol
