#include "Corvane/src/variables/SurfaceMapping.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t batchSize = 1 << 16;
constexpr double reach = 0.05; // of the boundary's extent

struct Match {
    const Geometry* part = nullptr; // null: the node is too far away
    bool isOnFace = false;
    HybridInterpolantData corners;
};

// Makes the search trees too, before many threads search.
double prepareSearch(const std::vector<Geometry*>& parts) {
    TripletYOLVector ends;
    for (const Geometry* part : parts) {
        part->getFaceTree();
        ends.push_back(part->getExtents().min);
        ends.push_back(part->getExtents().max);
    }
    const Extents box = getExtents(ends);
    return (box.max - box.min).length();
}

void findMatch(const Triplet& node, const std::vector<Geometry*>& parts, const SurfaceMapping::Options& options,
               double extent, std::vector<float>& scratch, Match& match) {
    std::vector<float>& weights = match.corners.weights;
    double shortest = DBL_MAX;
    Shape face;
    match.part = nullptr;
    for (const Geometry* part : parts) {
        Triplet place;
        const shapeIndex found = part->findNearestFace(node, place, scratch);
        if (const double distance = (node - place).length(); found.isValid() && distance < shortest) {
            shortest = distance;
            face = found.shape;
            match.part = part;
            weights.swap(scratch);
        }
    }
    if (!match.part)
        return;
    const double size = face.lengthScale(match.part->getVertices());
    const double layer = options.layerTolerance / 100 * (options.layerTolerance < 0 ? -size : extent);
    match.isOnFace = shortest <= (options.usesLayer ? layer : size);
    if (match.isOnFace) {
        match.corners.nodes.assign(face.getVertices(), face.getVertices() + face.getNumVertices());
    } else if (!options.usesLayer && shortest <= reach * extent) {
        match.corners.nodes = {face.getVertex(static_cast<int>(std::ranges::max_element(weights) - weights.begin()))};
        weights = {1};
    } else {
        match.part = nullptr;
    }
}

} // namespace

SurfaceMapping::Options SurfaceMapping::Options::fromPreferences() {
    const Preferences& preferences = *Preferences::instance();
    return {preferences.getBoolValue("Enable FSI Octree Surface Mapping"),
            preferences.getFloatValue("FSI Octree Surface Mapping Layer Tolerance")};
}

SurfaceMapping::SurfaceMapping(const TripletYOLVector& nodes, const std::vector<Geometry*>& parts,
                               const Options& options) {
    ProgressTracker progress(UserMsg("Interpolant Calculation"), false);
    progress.add("Vertex Iteration", 1, static_cast<int>(nodes.size() / batchSize + 1));
    progress.start("Vertex Iteration");
    const double extent = prepareSearch(parts);
    std::vector<Match> matches(std::min(batchSize, nodes.size()));
    size_t onFaces = 0;
    for (size_t first = 0; first < nodes.size(); first += batchSize) {
        const size_t count = std::min(batchSize, nodes.size() - first);
        parallelFor(count, 512, [&](size_t begin, size_t end) {
            std::vector<float> scratch;
            for (size_t i = begin; i < end; ++i)
                findMatch(nodes[first + i], parts, options, extent, scratch, matches[i]);
        });
        for (const Match& match : std::span(matches).first(count)) {
            if (match.part)
                interpolant.pushVertex(match.corners, match.part->getDomain());
            else
                interpolant.pushVertex({}, "");
            onFaces += match.part && match.isOnFace;
        }
        progress.increment();
    }
    successPercentage = nodes.empty() ? 0 : static_cast<int>(100 * onFaces / nodes.size());
}

} // namespace yol
