/*
 * Builds a tree of boxes over the shapes of several sets, with eight boxes to a node. The
 * constructor numbers the shapes through all sets, sortItems puts these numbers in order along a
 * curve through space, and makeBoxes encloses each run of leafSize numbers in a box and joins the
 * boxes upwards. The order has to be final before the boxes are made, as a leaf is just a range of
 * it. The lowest level comes first in levels_, the root last.
 */
#include "BoxTree.h"

#include "SpatialCode.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/stoppableFor.h"

#include <tbb/parallel_sort.h>

#include <limits>

namespace yol {
namespace {

// An empty box begins with its limits the wrong way round, so the first point replaces both and
// joining it to another box changes nothing.
constexpr float nowhere = std::numeric_limits<float>::max();

struct Box {
    float min[3] = {nowhere, nowhere, nowhere};
    float max[3] = {-nowhere, -nowhere, -nowhere};

    void add(const Triplet& p) {
        for (size_t c = 0; c < 3; ++c) {
            min[c] = std::min(min[c], p[c]);
            max[c] = std::max(max[c], p[c]);
        }
    }
    void add(const Boxes& boxes) {
        for (size_t c = 0; c < 3; ++c) {
            min[c] = std::min(min[c], *std::min_element(boxes.min[c], boxes.min[c] + 8));
            max[c] = std::max(max[c], *std::max_element(boxes.max[c], boxes.max[c] + 8));
        }
    }
    // Points found a little outside an element still belong to it, and coordinates are rounded.
    void widen() {
        // An empty box is left as it is, since the difference of its limits would overflow.
        for (size_t c = 0; c < 3; ++c)
            if (min[c] <= max[c]) {
                // The first part grows with the box, the second with the distance from the origin,
                // as rounding does. From 100 to 200 it is 0.002 + 0.00006; a flat box at 200 still
                // gets the 0.00006.
                const float margin = 2e-5f * (max[c] - min[c]) + 3e-7f * std::max(std::fabs(min[c]), std::fabs(max[c]));
                min[c] -= margin;
                max[c] += margin;
            }
    }
    void write(Boxes& boxes, size_t k) const {
        for (size_t c = 0; c < 3; ++c) {
            boxes.min[c][k] = min[c];
            boxes.max[c][k] = max[c];
        }
    }
};

} // namespace

BoxTree::BoxTree(const std::vector<const ShapeSet*>& sets, const TripletYOLVector& vertices) : sets_(sets) {
    size_t count = 0;
    for (const ShapeSet* set : sets) {
        // Sets of 5 and 3 shapes begin at 0 and 5, so element 2 of the second set has number 7.
        firsts_.push_back(static_cast<uint32_t>(count));
        count += set->size();
    }
    // Numbers and bucket starts are kept in 32 bits, so this has to come before anything is
    // sorted.
    if (count > std::numeric_limits<uint32_t>::max())
        throw data::error(UserMsg("The mesh has more elements than can be searched."));
    if (count == 0)
        return;
    order_.resize(count);
    sortItems(vertices);
    makeBoxes(vertices);
}

// Shapes are put into buckets by the first bits of their code, then each bucket is sorted by the whole code. No list of
// all codes is needed.
void BoxTree::sortItems(const TripletYOLVector& vertices) {
    const SpatialCode code(vertices);
    const std::vector<uint32_t> starts = fillBuckets(code, vertices);
    using Entry = std::pair<uint64_t, uint32_t>;
    // Buckets are separate ranges of order_, so threads can sort them in place without locks.
    parallelFor(starts.size() - 1, 64, [&, isLarge = order_.size() > 1 << 20](size_t begin, size_t end) {
        if (isLarge)
            throwWhenStopped();
        std::vector<Entry> entries;
        for (size_t b = begin; b < end; ++b) {
            entries.clear();
            for (uint32_t i = starts[b]; i < starts[b + 1]; ++i) {
                const Item item = getItem(order_[i]);
                entries.emplace_back(code.getParts(getSet(item.set).getVertices(item.element), vertices.data()),
                                     item.number);
            }
            for (Entry& entry : entries)
                entry.first = SpatialCode::toCurve(entry.first);
            // Shapes with the same code are ordered by number, so the result doesn't depend on the
            // threads.
            tbb::parallel_sort(entries.begin(), entries.end()); // serial for few
            for (uint32_t i = starts[b]; i < starts[b + 1]; ++i)
                order_[i] = entries[i - starts[b]].second;
        }
    });
}

// Returns where each bucket begins, and the end.
std::vector<uint32_t> BoxTree::fillBuckets(const SpatialCode& code, const TripletYOLVector& vertices) {
    // The last 3 of the 18 bits are dropped: places 96 to 103 all go to bucket 12. A bucket's
    // number fits into 16 bits.
    constexpr int bucketBits = 15, startBits = 18;
    constexpr size_t buckets = size_t{1} << bucketBits, grain = 1 << 17;
    SharedArray<uint16_t> bucketOf(order_.size());
    struct Run {
        int set;
        size_t begin, end; // within the set
    };
    // A run stays within one set, so 300000 shapes make three runs. Both passes below must use the
    // same runs, because the counts of the first become the places to write to in the second.
    std::vector<Run> runs;
    for (size_t s = 0; s < sets_.size(); ++s)
        for (size_t begin = 0; begin < sets_[s]->size(); begin += grain)
            runs.push_back({static_cast<int>(s), begin, std::min(begin + grain, sets_[s]->size())});
    std::vector<std::vector<uint32_t>> counts(runs.size());
    // With a grain of 1 each call gets a single run, and counts into a list of its own.
    stoppableFor(runs.size(), 1, [&](size_t r, size_t) {
        const Run& run = runs[r];
        const ShapeSet& set = getSet(run.set);
        counts[r].resize(buckets);
        uint16_t* const own = &bucketOf[firsts_[static_cast<size_t>(run.set)]];
        std::vector<uint64_t> parts;
        for (size_t begin = run.begin; begin < run.end; begin += 1024) {
            const size_t end = std::min(begin + 1024, run.end);
            parts.clear();
            for (size_t i = begin; i < end; ++i)
                parts.push_back(code.getParts(set.getVertices(i), vertices.data()));
            for (size_t i = begin; i < end; ++i) {
                const uint64_t place = SpatialCode::toCurve(parts[i - begin], startBits);
                own[i] = static_cast<uint16_t>(place >> (startBits - bucketBits));
                ++counts[r][own[i]];
            }
        }
    });
    std::vector<uint32_t> starts(buckets + 1);
    uint32_t total = 0;
    for (size_t b = 0; b < buckets; ++b) {
        starts[b] = total;
        // Each count is replaced by the place where its run starts to write in this bucket. If two
        // runs have 2 and 3 shapes in bucket 0, they write from 0 and 2, and bucket 1 starts at 5.
        for (auto& count : counts)
            total += std::exchange(count[b], total);
    }
    starts[buckets] = total;
    stoppableFor(runs.size(), 1, [&](size_t r, size_t) {
        const uint32_t first = firsts_[static_cast<size_t>(runs[r].set)];
        // The place moves on with each shape. No two runs share one, so every entry of order_ is
        // written exactly once.
        for (size_t i = runs[r].begin; i < runs[r].end; ++i)
            order_[counts[r][bucketOf[first + i]]++] = static_cast<uint32_t>(first + i);
    });
    return starts;
}

void BoxTree::makeBoxes(const TripletYOLVector& vertices) {
    const size_t leaves = (order_.size() + leafSize - 1) / leafSize;
    // Rounded up: 20 leaves need 3 nodes, whose last 4 boxes stay empty.
    levels_.emplace_back((leaves + 7) / 8);
    SharedArray<Boxes>& lowest = levels_.front();
    stoppableFor(lowest.size(), 1 << 9, [&](size_t begin, size_t end) {
        for (size_t node = begin; node < end; ++node)
            for (size_t k = 0; k < 8; ++k) {
                Box box;
                for (const uint32_t number : getLeaf(node * 8 + k))
                    for (const int v : getNodes(number))
                        if (const Triplet& p = vertices[static_cast<size_t>(v)]; !p.hasInvalidComponent())
                            box.add(p);
                // Only the boxes of leaves are widened. Those above enclose them and so have the
                // margin already.
                box.widen();
                box.write(lowest[node], k);
            }
    });
    // Each level has an eighth of the nodes below, rounded up, until one is left: 100, 13, 2, 1.
    while (levels_.back().size() > 1) {
        // This refers into levels_, which may move its contents when it grows. The new level is
        // therefore made apart and added after the last use of this one.
        const SharedArray<Boxes>& below = levels_.back();
        SharedArray<Boxes> above((below.size() + 7) / 8);
        stoppableFor(above.size(), 1 << 9, [&](size_t begin, size_t end) {
            for (size_t node = begin; node < end; ++node)
                for (size_t k = 0; k < 8; ++k) {
                    Box box;
                    if (node * 8 + k < below.size())
                        box.add(below[node * 8 + k]);
                    // Places beyond the last node below are written too, as empty boxes, because
                    // the next level joins all eight.
                    box.write(above[node], k);
                }
        });
        levels_.push_back(std::move(above));
    }
}

} // namespace yol
