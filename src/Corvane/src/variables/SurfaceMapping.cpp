#include "Corvane/src/variables/SurfaceMapping.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t batchSize = 1 << 16;
constexpr double reach = 0.05;    // of the boundary's extent
constexpr double rounding = 1e-6; // of the same
constexpr double similar = 3;     // distances

bool isDirection(const Triplet& outwards) {
    return !(outwards == Triplet()) && !outwards.isUndefined();
}

} // namespace

// Makes the search trees too, before many threads search.
SurfaceMapping::Search::Search(const std::vector<Geometry*>& parts, const Options& options,
                               const TripletYOLVector& model, const TripletYOLVector& outwards)
    : parts_(parts), options_(options) {
    Extents box;
    for (const Geometry* part : parts) {
        part->getFaceTree();
        box.add(part->getExtents());
    }
    extent_ = box.diagonal();
    compareWith(model, outwards);
}

// How far from the boundary the model lies, and which way it looks. Some of its places tell.
void SurfaceMapping::Search::compareWith(const TripletYOLVector& model, const TripletYOLVector& outwards) {
    constexpr size_t samples = 1000;
    struct Sample {
        Triplet place, outwards;
        double distance;
    };
    std::vector<Sample> above;
    Match match;
    std::vector<float> scratch;
    for (size_t i = 0; i < model.size(); i += model.size() / samples + 1) {
        match.part = -1;
        const double distance = findNearest(model[i], {}, DBL_MAX, match, scratch);
        Triplet normal;
        if (match.part < 0 || !match.face.getNormal(parts_[static_cast<size_t>(match.part)]->getVertices(), normal))
            continue;
        const double upright = std::fabs(normal.dot(model[i] - match.place));
        if (distance - upright <= 0.1 * distance) // not beside them
            above.push_back({model[i], outwards[i], upright});
    }
    for (const Sample& sample : above)
        usualDistance_ += sample.distance / double(above.size());

    // The outside of a solid has elements that look each way. Those that lie on the boundary tell which is meant.
    struct Way {
        double closeness = 0, distance = 0, count = 0;
    };
    const auto compare = [&](float sign) {
        Way way;
        for (const Sample& sample : above)
            if (const double limit = findLimit(sample.distance);
                isDirection(sample.outwards) &&
                findNearest(sample.place, sample.outwards * sign, limit, match, scratch) < limit) {
                way.closeness += 1 / (sample.distance + 0.1 * usualDistance_ + rounding * extent_);
                way.distance += sample.distance;
                ++way.count;
            }
        return way;
    };
    const Way outside = compare(1), inside = compare(-1);
    isTurned_ = inside.closeness > outside.closeness;
    const Way& way = isTurned_ ? inside : outside;
    facingDistance_ = way.count > 0 ? way.distance / way.count : 0;
}

// Up to there a side of a thin part counts as about as near as one at that distance: the model may lie nearer to one of
// them, or pass through it on a curved sheet.
double SurfaceMapping::Search::findLimit(double distance) const {
    return similar * std::max(distance, usualDistance_) + rounding * extent_;
}

// Leaves the match as it is where nothing is nearer than the limit.
double SurfaceMapping::Search::findNearest(const Triplet& point, const Triplet& outwards, double limit, Match& match,
                                           std::vector<float>& scratch) const {
    std::vector<float>& weights = match.corners.weights;
    double shortest = limit;
    for (size_t i = 0; i < parts_.size(); ++i) {
        Triplet place;
        const shapeIndex found = outwards == Triplet()
                                     ? parts_[i]->findNearestFace(point, place, scratch)
                                     : parts_[i]->findNearestFaceAgainst(outwards, shortest, point, place, scratch);
        if (const double distance = (point - place).length(); found.isValid() && distance < shortest) {
            shortest = distance;
            match.face = found.shape;
            match.place = place;
            match.part = static_cast<int>(i);
            weights.swap(scratch);
        }
    }
    return shortest;
}

void SurfaceMapping::Search::find(const Triplet& point, Match& match, std::vector<float>& scratch,
                                  const Triplet& outwards) const {
    match.part = -1;
    double shortest = findNearest(point, {}, DBL_MAX, match, scratch);
    if (match.part < 0)
        return;
    const Triplet direction = isTurned_ ? outwards * -1 : outwards;
    const auto looksAway = [&] {
        Triplet normal;
        return match.face.getNormal(parts_[static_cast<size_t>(match.part)]->getVertices(), normal) &&
               normal.dot(direction) > -0.3f;
    };
    match.isOtherSide = false;
    if (isDirection(outwards) && looksAway()) {
        const double limit = findLimit(shortest), facing = findNearest(point, direction, limit, match, scratch);
        match.isOtherSide = facing < limit;
        if (match.isOtherSide) {
            shortest = facing;
        } else if (shortest > similar * facingDistance_ + rounding * extent_) {
            match.part = -1; // the back of a solid
            return;
        }
    }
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
                               const Options& options, const TripletYOLVector& outwards) {
    ProgressTracker progress(UserMsg("Interpolant Calculation"), false);
    progress.add("Vertex Iteration", 1, static_cast<int>(nodes.size() / batchSize + 1));
    progress.start("Vertex Iteration");
    const Search search(parts, options, outwards.empty() ? TripletYOLVector() : nodes, outwards);
    std::vector<Search::Match> matches(std::min(batchSize, nodes.size()));
    size_t onFaces = 0;
    for (size_t first = 0; first < nodes.size(); first += batchSize) {
        const size_t count = std::min(batchSize, nodes.size() - first);
        parallelFor(count, 512, [&](size_t begin, size_t end) {
            std::vector<float> scratch;
            for (size_t i = begin; i < end; ++i)
                search.find(nodes[first + i], matches[i], scratch, outwards.empty() ? Triplet() : outwards[first + i]);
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
