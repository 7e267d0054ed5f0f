/*
 * Finds meshes that fill the same space by looking for a sample of one mesh's cells inside the
 * other. Pairs of bounding boxes come first: where two overlap, the mesh with the smaller box
 * gives the sample and the other one is searched. A mesh may be the smaller in one pair and the
 * larger in the next. Each larger mesh then tests the samples of all its partners in one go, and
 * the hits, summed for each smaller mesh, decide which pairs are named. The parallel loops over
 * meshes write only to the entry of their own mesh and so need no lock.
 */
#include "Corvane/src/store/DomainsInOnePlace.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <set>

namespace yol {

namespace {

float volumeOf(const Extents& box) {
    const Triplet sides = box.max - box.min;
    return sides[0] * sides[1] * sides[2];
}

// What two boxes have in common, if that is more than a joint with a little rounding.
std::optional<Extents> findCommonPart(const Extents& a, const Extents& b) {
    // Relative to the shorter side: boxes from 0 to 1 and from 0.99995 to 2 share 0.00005, less
    // than 0.0001 * 1, and count as merely touching.
    constexpr float rounding = 1e-4f;
    Extents common;
    for (size_t c = 0; c < 3; ++c) {
        common.min[c] = std::max(a.min[c], b.min[c]);
        common.max[c] = std::min(a.max[c], b.max[c]);
        const float smaller = std::min(a.max[c] - a.min[c], b.max[c] - b.min[c]);
        // Written as a negation so that NaN also ends here. A box without any thickness along an
        // axis has nothing in common with others, as 0 > 0 is false.
        if (!(common.max[c] - common.min[c] > rounding * smaller))
            return std::nullopt;
    }
    return common;
}

bool holds(const Extents& box, const Triplet& point) {
    for (size_t c = 0; c < 3; ++c)
        if (!(point[c] >= box.min[c] && point[c] <= box.max[c]))
            return false;
    return true;
}

struct Cell {
    Triplet middle, sides; // of the box around it
};

Cell describe(const Shape& element, const TripletYOLVector& vertices) {
    Triplet low, high;
    element.calcExtents(vertices, low, high);
    return {element.calcCentroid(vertices), high - low};
}

// Points in a grid of bins, so that each cell of a mesh meets only those beside it.
class Points {
  public:
    // Sorts the points by bin in two passes: count them, then put each in its place.
    explicit Points(std::vector<Triplet> points) : points_(std::move(points)) {
        for (const Triplet& point : points_)
            box_.add({point, point});
        // About one point per bin: 30 points give 3 bins along each axis, 27 in all. No points
        // still give one bin, and 64 limits the memory.
        perAxis_ = std::clamp<size_t>(size_t(std::cbrt(double(points_.size()))), 1, 64);
        starts_.resize(perAxis_ * perAxis_ * perAxis_ + 1);
        // Counted one entry ahead, so that the sums below turn each entry into the start of its
        // bin: bins with 2, 0 and 3 points give 0, 2, 2, 5. The last entry closes the last bin.
        for (const Triplet& point : points_)
            ++starts_[binOf(point) + 1];
        for (size_t bin = 1; bin < starts_.size(); ++bin)
            starts_[bin] += starts_[bin - 1];
        // A copy that moves on as bins fill up, while starts_ has to stay as it is for the
        // searches.
        std::vector<size_t> next = starts_;
        order_.resize(points_.size());
        for (size_t i = 0; i < points_.size(); ++i)
            order_[next[binOf(points_[i])]++] = i;
    }

    // Calls found(point, element) for those that lie in elements of the mesh. Many threads may call it at once.
    template <class F>
    void findIn(const DomainGeometry& mesh, F found) const {
        const TripletYOLVector& vertices = mesh.getVertices();
        // The loop runs over the mesh and not over the points, so the mesh needs no search
        // structure. A point on a face between elements may be reported for each of them, from
        // different threads at once, so found has to cope with both.
        for (const ShapeSet* set : mesh.getElementSets())
            parallelFor(set->size(), 1 << 12, [&](size_t begin, size_t end) {
                Extents box;
                for (size_t e = begin; e < end; ++e) {
                    const Shape element = (*set)[e];
                    element.calcExtents(vertices, box.min, box.max);
                    forAllIn(box, [&](size_t point) {
                        if (element.containsPoint(points_[point], vertices))
                            found(point, element);
                    });
                }
            });
    }

  private:
    // Points and boxes go through the same rounding, which never falls as the coordinate rises, so
    // a point within a box is in one of the bins between those of its ends. With 4 bins from 0 to
    // 10, 7 gives bin 2, and 10 would give 4 but is held at 3.
    size_t placeOf(float coordinate, size_t axis) const {
        const float side = box_.max[axis] - box_.min[axis];
        const float part = side > 0 ? (coordinate - box_.min[axis]) / side : 0;
        return std::min(size_t(std::max(part, 0.f) * float(perAxis_)), perAxis_ - 1);
    }
    size_t binOf(const Triplet& point) const {
        // Bins that are neighbours along x follow each other, which forAllIn relies on.
        return (placeOf(point[2], 2) * perAxis_ + placeOf(point[1], 1)) * perAxis_ + placeOf(point[0], 0);
    }
    template <class F>
    void forAllIn(const Extents& box, F visit) const {
        size_t low[3], high[3];
        for (size_t c = 0; c < 3; ++c) {
            // Without this, elements far from all points would be pushed into the bins at the edge
            // and tested there.
            if (!(box.min[c] <= box_.max[c] && box.max[c] >= box_.min[c]))
                return;
            low[c] = placeOf(box.min[c], c);
            high[c] = placeOf(box.max[c], c);
        }
        for (size_t k = low[2]; k <= high[2]; ++k)
            for (size_t j = low[1]; j <= high[1]; ++j) {
                // The bins from low to high along x are one unbroken stretch of order_, so a row
                // takes one loop.
                const size_t row = (k * perAxis_ + j) * perAxis_;
                for (size_t i = starts_[row + low[0]]; i < starts_[row + high[0] + 1]; ++i)
                    if (holds(box, points_[order_[i]]))
                        visit(order_[i]);
            }
    }

    std::vector<Triplet> points_;
    Extents box_;
    size_t perAxis_ = 1;
    std::vector<size_t> starts_, order_; // of the bins; points by bin
};

// Some cells from all over a mesh.
std::vector<Cell> pickCells(const DomainGeometry& mesh, size_t most) {
    constexpr double golden = 0.6180339887498949; // it keeps time with no row or layer
    std::vector<Cell> cells;
    const auto all = size_t(mesh.getNumElements());
    for (const ShapeSet* set : mesh.getElementSets()) {
        // Each set gives its share, rounded up, so that even a set of one element is represented.
        // The sum may thus exceed most by a few.
        const size_t count = all <= most ? set->size() : (set->size() * most + all - 1) / all;
        for (size_t i = 0; i < count; ++i) {
            // Steps of the golden ratio spread the picks evenly for any count: in a set of 100
            // they are 0, 61, 23, 85. When nearly all elements are wanted, one may be picked
            // twice.
            const size_t element =
                all <= most ? i
                            : std::min(size_t(std::fmod(double(i) * golden, 1) * double(set->size())), set->size() - 1);
            if (const Cell cell = describe((*set)[element], mesh.getVertices()); !cell.middle.isUndefined())
                cells.push_back(cell);
        }
    }
    return cells;
}

// Which cells of other meshes lie well within one. Those at a round joint, whose flat faces cut into each other, lie
// less deep than a fifth of the length of these faces. The same cell in both meshes may lie anywhere.
std::vector<size_t> findCellsWithin(const DomainGeometry& mesh, const std::vector<Cell>& cells) {
    constexpr float deep = 0.2f, same = 1e-3f;
    if (cells.empty())
        return {};
    std::vector<Triplet> middles;
    for (const Cell& cell : cells)
        middles.push_back(cell.middle);
    std::mutex mutex;
    std::vector<size_t> within, ofProbe;
    std::vector<Triplet> probes;
    std::vector<char> isKnown(cells.size());
    const Triplet whole = mesh.getExtents().max - mesh.getExtents().min;
    // Runs on many threads. The middles are in the order of the cells, so number serves for both,
    // and the costly describe stays outside the lock.
    Points(std::move(middles)).findIn(mesh, [&](size_t number, const Shape& element) {
        const Cell &own = cells[number], other = describe(element, mesh.getVertices());
        const std::lock_guard guard(mutex);
        if (std::exchange(isKnown[number], true)) // it lies on a face
            return;
        const float size = other.sides.length();
        // Equal within a thousandth of the cell's diagonal. Such a cell counts at once, since at
        // the edge of the mesh its probes would fall outside.
        if ((own.middle - other.middle).length() < same * size && (own.sides - other.sides).length() < same * size) {
            within.push_back(number);
            return;
        }
        float longest = 0;
        // Along an axis that a single cell spans, a probe could leave the mesh however well the
        // meshes coincide, so this axis neither gives the length nor moves a probe.
        const auto isAcrossAll = [&](size_t axis) { return other.sides[axis] > 0.99f * whole[axis]; }; // as in a sheet
        for (size_t axis = 0; axis < 3; ++axis)
            if (!isAcrossAll(axis))
                longest = std::max({longest, own.sides[axis], other.sides[axis]});
        // Six probes for each cell, two per axis. They are added under one lock and so stay
        // together, as the loop over the results expects. A longest side of 2 puts them 0.4 away
        // from the middle.
        for (size_t axis = 0; axis < 3; ++axis)
            for (const float way : {-deep * longest, deep * longest}) {
                Triplet probe = own.middle;
                probe[axis] += isAcrossAll(axis) ? 0 : way;
                probes.push_back(probe);
                ofProbe.push_back(number);
            }
    });
    if (probes.empty())
        return within;
    // Chars, since each probe needs an object of its own for atomic_ref. Threads that find the
    // same probe all store 1, and nobody reads before the search is over, so relaxed order will
    // do.
    std::vector<char> isFound(probes.size());
    Points(probes).findIn(
        mesh, [&](size_t probe, const Shape&) { std::atomic_ref(isFound[probe]).store(1, std::memory_order_relaxed); });
    // One probe outside is enough to reject the cell. The order of the result varies with the
    // threads, which doesn't matter to the caller, as it only counts.
    for (size_t first = 0; first < probes.size(); first += 6)
        if (std::all_of(&isFound[first], &isFound[first] + 6, [](char found) { return found != 0; }))
            within.push_back(ofProbe[first]);
    return within;
}

} // namespace

std::vector<std::string> findDomainsInOnePlace(const std::vector<const DomainGeometry*>& meshes) {
    constexpr size_t leastOfOne = 64, mostOfOne = 2000, mostOfAll = 1 << 15, enough = 3;
    // Shares the work out among the meshes: 10 of them may give 2000 cells each, 100 give 327, and
    // 1000 give the least, 64.
    const size_t most = std::clamp(mostOfAll / std::max<size_t>(meshes.size(), 1), leastOfOne, mostOfOne);
    std::vector<Extents> boxes(meshes.size());
    parallelFor(meshes.size(), 1, [&](size_t mesh, size_t) { boxes[mesh] = meshes[mesh]->getExtents(); });
    // The cells of the smaller one are looked for in the larger one.
    std::vector<std::vector<std::pair<size_t, Extents>>> smaller(meshes.size());
    std::vector<char> isSmaller(meshes.size());
    for (size_t a = 0; a < meshes.size(); ++a)
        for (size_t b = a + 1; b < meshes.size(); ++b)
            if (const auto common = findCommonPart(boxes[a], boxes[b])) {
                // With equal volumes the later mesh counts as the smaller, so each pair is entered
                // just once.
                const bool isFirst = volumeOf(boxes[a]) < volumeOf(boxes[b]);
                smaller[isFirst ? b : a].emplace_back(isFirst ? a : b, *common);
                isSmaller[isFirst ? a : b] = true;
            }
    std::vector<std::vector<Cell>> cells(meshes.size());
    parallelFor(meshes.size(), 1, [&](size_t mesh, size_t) {
        if (isSmaller[mesh])
            cells[mesh] = pickCells(*meshes[mesh], most);
    });
    std::vector<std::map<size_t, size_t>> counts(meshes.size()); // by the larger and the smaller one
    parallelFor(meshes.size(), 1, [&](size_t large, size_t) {
        std::vector<Cell> some;
        std::vector<size_t> meshOf;
        // All partners go into one list, so the large mesh is walked through once and not once for
        // each of them. meshOf leads from a cell back to its mesh.
        for (const auto& [small, common] : smaller[large])
            for (const Cell& cell : cells[small])
                if (holds(common, cell.middle)) {
                    some.push_back(cell);
                    meshOf.push_back(small);
                }
        for (const size_t cell : findCellsWithin(*meshes[large], some))
            ++counts[large][meshOf[cell]];
    });
    std::vector<size_t> sums(meshes.size()); // each neighbour may have a few
    for (const auto& ofLarge : counts)
        for (const auto& [small, count] : ofLarge)
            sums[small] += count;
    std::set<size_t> found;
    for (size_t large = 0; large < meshes.size(); ++large)
        for (const auto& [small, count] : counts[large])
            if (sums[small] >= std::min(enough, cells[small].size()))
                found.insert({small, large});
    // The set has each mesh once and gives the names in the order of the input.
    std::vector<std::string> names;
    for (const size_t mesh : found)
        names.push_back(meshes[mesh]->getName());
    return names;
}

} // namespace yol
