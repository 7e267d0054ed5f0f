/*
 * Decides which nodes of a mesh count as lying on a surface although their distances are not quite
 * 0, and how large such a distance may be. The reaches grow with the coordinates and the size of
 * the mesh, and are at least those of a common box, which CommonRounding sets for its lifetime.
 * From the candidates, drawLimit() picks a limit in a gap between distances,
 * chooseNodesOnSurface() marks the nodes within it, and leaveOutThinElements() takes some marks
 * back. settleOnSurface() runs this search once or twice and then sets the distances of the marked
 * nodes to 0.
 */
#include "yol/Geometry/OnSurface.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/stoppableFor.h"

#include <mutex>

namespace yol {

// Read without a lock, also from parallel work, so it may change only while no such work runs.
// setBox() writes both variables together, as the slack is derived from the box.
static Extents commonBox;      // undefined without one
static double commonSlack = 0; // its own along all axes, which is asked for each pair of domains

// How far from the origin a mesh reaches along each axis, as a sum with these shares.
static double findReach(const Extents& mesh, const TripletD& shares) {
    // An undefined box ends the loop at once and gives 0, so it never wins where the larger of two
    // reaches is taken.
    double sum = 0;
    for (size_t c = 0; c < 3 && isDefined(mesh.max[c]); ++c)
        sum += std::fabs(shares[c]) * std::max(std::fabs(double{mesh.min[c]}), std::fabs(double{mesh.max[c]}));
    return sum;
}

static const TripletD allAxes(1, 1, 1);

// A box from -1 to 2 along each axis reaches 2 + 2 + 2 = 6, which gives 6e-6.
static double findOwnRounding(const Extents& mesh) {
    return 1e-6 * findReach(mesh, allAxes);
}

// The least of three bounds counts. For a cube of side 1 at the origin, with all axes, the first
// one wins: 15 * 3e-6 = 4.5e-5. Moved by 1e6 along each axis, the same cube has bounds of about
// 45, 120 and 1.5, and the last one keeps the slack from growing far beyond the cube.
static double findOwnSlack(const Extents& mesh, const TripletD& normal) {
    if (!isDefined(mesh.max[0]))
        return 0;
    const Triplet sizes = mesh.max - mesh.min;
    const double size = sizes.length(), least = std::min({sizes.x(), sizes.y(), sizes.z()});
    const double away = findReach(mesh, normal);
    return std::min(
        {15 * findOwnRounding(mesh), 4e-5 * (away + 3 * size), 5e-7 * away + std::max(1e-3 * size, 1.1e-2 * least)});
}

double getRounding(const Extents& mesh) {
    return std::max(findOwnRounding(mesh), findOwnRounding(commonBox));
}

double getSlack(const Extents& mesh) {
    return std::max(findOwnSlack(mesh, allAxes), commonSlack);
}
// The stored slack holds for all axes only, so with a normal that of the common box is computed
// anew.
double getSlack(const Extents& mesh, const TripletD& normal) {
    return std::max(findOwnSlack(mesh, normal), findOwnSlack(commonBox, normal));
}

bool isMeantOnSide(const Geometry& mesh, const TripletD& side, const TripletD& out, double deeper) {
    if (isRounding(out.length(), side))
        return true;
    // With `out` 0.001 long and the default factor of 1000, this looks 1 below the side: the place
    // counts only if the mesh is still there, or no further away than `beside`.
    const Triplet below(side - out * deeper); // it may lie in another side, or beside that by rounding
    const double beside = out.length() + 2 * FLT_EPSILON * side.length() * deeper;
    std::vector<float> weights;
    return mesh.findElement(below, weights, {}).isValid() || mesh.findNearestElement(below, beside, weights).isValid();
}

static double getDiagonal(const Extents& box) {
    return isDefined(box.max[0]) ? box.diagonal() : 0;
}

// The box is read here once: a CommonRounding made later doesn't change an existing object.
SlackOfElements::SlackOfElements(const Extents& mesh, const TripletD& shares)
    : most_(1.5e-5 * std::max(getDiagonal(mesh), getDiagonal(commonBox))), shares_(shares) {}

double getReachOfDigits(const Extents& mesh, const TripletD& direction, bool isNormal) {
    const TripletD shares(std::fabs(direction.x()), std::fabs(direction.y()), std::fabs(direction.z()));
    const double most = std::max({shares.x(), shares.y(), shares.z()}); // one along an axis is exact
    // 0 for a normal along an axis; for (0.6, 0.8, 0) it is 1.4 - 0.8 = 0.6, and that share of the
    // diagonal is added.
    const double turned = isNormal ? shares.x() + shares.y() + shares.z() - most : 0;
    const auto find = [&](const Extents& box) {
        const double size = getDiagonal(box);
        const double away = std::min(findReach(box, shares), 100 * size); // who works on a map types more of them
        return 1.5e-5 * (away + turned * size) + 1e-6 * size;
    };
    return std::max(find(mesh), find(commonBox));
}

static void setBox(const Extents& whole) {
    commonBox = whole;
    commonSlack = findOwnSlack(whole, allAxes);
}

// The old box is copied before setBox() replaces it, so nested objects restore each other's boxes
// when they end in reverse order.
CommonRounding::CommonRounding(const Extents& whole) : before_(commonBox) {
    setBox(whole);
}
CommonRounding::~CommonRounding() {
    setBox(before_);
}

double drawLimit(size_t count, const std::function<double(size_t)>& distance, double rounding) {
    constexpr size_t grain = 1 << 16;
    // Places are typed as round numbers. Their distances shall not lie where it is chance in which domain they count.
    const double about = 1.13 * rounding, least = about / 2, most = about * 2;
    // Each block fills the list of its own grain, so the threads need no lock. NaN fails both
    // comparisons and is left out.
    std::vector<std::vector<double>> found((count + grain - 1) / grain);
    stoppableFor(count, grain, [&](size_t begin, size_t end) {
        for (size_t node = begin; node < end; ++node)
            if (const double away = std::fabs(distance(node)); away > least && away < most)
                found[begin / grain].push_back(away);
    });
    std::vector<double> distances{least, most};
    for (const std::vector<double>& some : found)
        distances.insert(distances.end(), some.begin(), some.end());
    std::ranges::sort(distances);
    // Gaps are compared as ratios, and the limit is the geometric mean of the widest one. With a
    // rounding of 1 the ends are 0.565 and 2.26; distances of 0.6 and 2 between them give
    // sqrt(1.2), about 1.1. Without any, it stays at 1.13. With a rounding of 0 the ratio is NaN,
    // and the limit remains 0.
    double limit = about, widest = 0;
    for (size_t i = 0; i + 1 < distances.size(); ++i)
        if (const double gap = distances[i + 1] / distances[i]; gap > widest) {
            widest = gap;
            limit = std::sqrt(distances[i] * distances[i + 1]);
        }
    return limit;
}

namespace {

// Of a face, where it is narrowest.
double getWidth(const Shape& face, const TripletYOLVector& vertices) {
    Triplet low, high;
    face.calcExtents(vertices, low, high);
    const double length = (high - low).length();
    return length > 0 ? FacePolygon(face, vertices).areaVector().length() / length : 0;
}

// Takes the mark from a node if some element around it reaches less than 100 times as far from the
// surface as the node itself. Where the furthest node is at 0.05, one at 0.001 loses its mark, but
// one at 0.0002 keeps it.
void leaveOutThinElements(const Geometry& mesh, const std::function<double(size_t)>& distance,
                          std::vector<uint8_t>& near) {
    constexpr double much = 100;
    std::vector<size_t> beside; // nodes of thin elements
    std::mutex mutex;
    const std::vector<const ShapeSet*> elements = mesh.getElementSets();
    const auto checkSet = [&](const ShapeSet& set) {
        parallelFor(set.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const std::span<const int> nodes = set.getVertices(i);
                double nearest = 0, furthest = 0; // of those that are near, and of all
                for (const int node : nodes)
                    if (near[static_cast<size_t>(node)])
                        nearest = std::max(nearest, std::fabs(distance(static_cast<size_t>(node))));
                if (nearest == 0)
                    continue;
                // fmax passes over NaN, so nodes without a value don't count.
                for (const int node : nodes)
                    furthest = std::fmax(furthest, std::fabs(distance(static_cast<size_t>(node))));
                if (furthest >= much * nearest)
                    continue;
                // Nodes at exactly 0 are no candidates and have no mark, yet they lie in the
                // surface.
                const auto isNear = [&](int node) {
                    return near[static_cast<size_t>(node)] || distance(static_cast<size_t>(node)) == 0;
                };
                if (elements.empty() && std::ranges::all_of(nodes, isNear) &&
                    getWidth(set[i], mesh.getVertices()) >= much * nearest) // it lies in the surface as a whole
                    continue;
                const std::lock_guard lock(mutex);
                for (const int node : nodes)
                    if (near[static_cast<size_t>(node)] &&
                        furthest < much * std::fabs(distance(static_cast<size_t>(node))))
                        beside.push_back(static_cast<size_t>(node));
            }
        });
    };
    for (const ShapeSet* set : elements.empty() ? mesh.getFaceSets() : elements)
        checkSet(*set);
    // Marks are cleared only after all elements were judged by the same ones, so the order of the
    // threads doesn't matter. A node may be listed twice.
    for (const size_t node : beside)
        near[node] = 0;
}

} // namespace

std::vector<uint8_t> chooseNodesOnSurface(const Geometry& mesh, size_t count, const std::vector<size_t>& candidates,
                                          const std::function<double(size_t)>& distance, double rounding) {
    const double limit = drawLimit(
        candidates.size(), [&](size_t i) { return distance(candidates[i]); }, rounding);
    std::vector<uint8_t> near(count);
    bool isAnyNear = false;
    for (const size_t node : candidates)
        if (std::fabs(distance(node)) <= limit) {
            near[node] = 1;
            isAnyNear = true;
        }
    // Empty means that no node is within the limit. Later all marks may still be taken back, which
    // leaves a list of zeros.
    if (!isAnyNear)
        return {};
    leaveOutThinElements(mesh, distance, near);
    return near;
}

double findRounding(const Geometry& mesh, size_t count, const std::function<double(size_t)>& value, double level) {
    constexpr size_t samples = 1000;
    std::vector<double> distances;
    for (size_t node = 0; node < count; node += count / samples + 1)
        if (const double distance = std::fabs(value(node) - level); distance == distance)
            distances.push_back(distance);
    const double size = mesh.getExtents().diagonal();
    if (distances.empty() || !(size > 0))
        return getRounding(level);
    const auto middle = distances.begin() + std::ptrdiff_t(distances.size() / 2);
    std::ranges::nth_element(distances, middle);
    // If the values run evenly from -5 to 5 around the level, the median distance is 2.5, and 4 *
    // 2.5 = 10 is their whole range across the mesh.
    const double slope = 4 * *middle / size; // as if the values grew evenly
    // A level that isn't nearly 0 tells itself how large the numbers are, but not those of a mesh far from the origin.
    const double part = std::fabs(level) > 0.1 * *middle ? 0.1 : 1;
    return std::max(getRounding(level), part * getRounding(mesh.getExtents()) * slope);
}

// Of the nodes that are near a surface which cuts faces: those where it runs through one of them, beside the node.
static std::vector<uint8_t> findNodesBesideCut(const Geometry& faces, const FloatYOLVector& distances,
                                               const std::vector<uint8_t>& near) {
    std::vector<uint8_t> found(near.size());
    for (const ShapeSet* set : faces.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            // Both start at 0, so a face without corners further away finds nothing. A near node
            // at -0.001 is found if such a corner is at 1, but not if all of them are below 0.
            float low = 0, high = 0; // of the corners further away
            for (const int node : set->getVertices(i))
                if (const float distance = distances[static_cast<size_t>(node)];
                    !near[static_cast<size_t>(node)] && isDefined(distance)) {
                    low = std::min(low, distance);
                    high = std::max(high, distance);
                }
            for (const int node : set->getVertices(i))
                if (const float distance = distances[static_cast<size_t>(node)];
                    near[static_cast<size_t>(node)] && ((distance < 0 && high > 0) || (distance > 0 && low < 0)))
                    found[static_cast<size_t>(node)] = 1;
        }
    return found;
}

void settleOnSurface(const Geometry& mesh, FloatYOLVector& distances) {
    const auto distance = [&](size_t node) {
        return isDefined(distances[node]) ? double{distances[node]} : std::nan("");
    };
    const auto find = [&](double reach) { return findNodesOnSurface(mesh, distances.size(), distance, reach); };
    // Nodes within the rounding stay on the surface even where it cuts a face beside them; those
    // only within the slack don't.
    std::vector<uint8_t> on = find(getRounding(mesh.getExtents()));
    // The line around a cut that lies in a side is there, too.
    std::vector<uint8_t> near = mesh.getNumElements() > 0 ? std::vector<uint8_t>() : find(getSlack(mesh.getExtents()));
    if (!near.empty()) {
        const std::vector<uint8_t> isCut = findNodesBesideCut(mesh, distances, near);
        for (size_t node = 0; node < near.size(); ++node)
            near[node] = (near[node] && !isCut[node]) || (!on.empty() && on[node]);
        on = std::move(near);
    }
    // Zeros are written last, since both searches and the check for cuts read the distances.
    for (size_t node = 0; node < on.size(); ++node)
        if (on[node])
            distances[node] = 0;
}

} // namespace yol
