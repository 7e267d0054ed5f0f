#pragma once

#include "yol/DataHandling/WeightedSum.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/stoppableFor.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <optional>

namespace yol {

// What elements have added to vertices, one after the other and by ranges of vertices, before it goes into the sums.
template <class Sum>
struct VertexNotes {
    struct Note {
        int vertex;
        Sum sum{};
    };
    std::vector<std::vector<Note>> ofRanges;
    int shift = 0; // from a vertex to its range
};

// The sums at a range of vertices. What elements add to vertices outside of it is lost: it counts in their own range.
// Made with notes, it takes what elements add to any vertex. A sum is good until the next is asked for.
template <class Sum>
class VertexSums {
  public:
    // `sums` holds that of the vertex `begin` first.
    VertexSums(Sum* sums, size_t begin, size_t end) : sums_(sums), begin_(begin), size_(end - begin) {
        std::fill_n(sums, size_, Sum{});
    }
    explicit VertexSums(VertexNotes<Sum>& notes) : notes_(&notes) {}
    Sum& operator[](int vertex) {
        const size_t i = static_cast<size_t>(vertex) - begin_;
        return i < size_ ? sums_[i] : notes_ ? note(vertex) : elsewhere_;
    }

  private:
    Sum& note(int vertex) {
        return notes_->ofRanges[static_cast<size_t>(vertex >> notes_->shift)].emplace_back(vertex).sum;
    }

    Sum* sums_ = nullptr;
    size_t begin_ = 0, size_ = 0;
    Sum elsewhere_{};
    VertexNotes<Sum>* notes_ = nullptr;
};

// The elements that touch some vertices of a mesh.
class MarkedElements {
  public:
    explicit MarkedElements(std::span<const char> marks = {}) : marks_(marks) {} // one for each vertex; empty: all
    bool has(std::span<const int> vertices) const {
        return marks_.empty() ||
               std::ranges::any_of(vertices, [&](int vertex) { return marks_[static_cast<size_t>(vertex)] != 0; });
    }

  private:
    std::span<const char> marks_;
};

// Which elements touch each of a few ranges of vertices. Elements at the border of two ranges belong to both; with the
// vertices of a mesh in any order that solvers use, they are few.
class ElementsOfRanges {
  public:
    static constexpr size_t maxRanges = 32;
    struct Run { // of neighbouring elements
        uint32_t set, begin, end;
    };

    ElementsOfRanges(const std::vector<const ShapeSet*>& sets, size_t vertexCount, const MarkedElements& wanted)
        : shift_(std::bit_width(vertexCount / maxRanges)) {
        for (uint32_t s = 0; s < sets.size(); ++s) {
            const size_t first = blocks_.size();
            blocks_.resize(first + (sets[s]->size() + grain - 1) / grain);
            stoppableFor(sets[s]->size(), grain, [&](size_t begin, size_t end) {
                Block& block = blocks_[first + begin / grain];
                for (size_t i = begin; i < end; ++i)
                    if (const std::span<const int> vertices = sets[s]->getVertices(i); wanted.has(vertices))
                        add(block, s, static_cast<uint32_t>(i), vertices);
            });
        }
    }
    size_t rangeSize() const { return size_t{1} << shift_; }
    template <class F>
    void forRuns(size_t range, F visit) const {
        for (const Block& block : blocks_)
            for (const Run& run : block[range])
                visit(run);
    }

  private:
    static constexpr size_t grain = 1 << 14;
    using Block = std::array<std::vector<Run>, maxRanges>;

    void add(Block& block, uint32_t set, uint32_t element, std::span<const int> vertices) const {
        uint32_t ranges = 0;
        for (const int vertex : vertices)
            ranges |= 1u << (static_cast<uint32_t>(vertex) >> shift_);
        for (; ranges != 0; ranges &= ranges - 1) {
            std::vector<Run>& runs = block[static_cast<size_t>(std::countr_zero(ranges))];
            if (runs.empty() || runs.back().end != element)
                runs.push_back({set, element, element});
            runs.back().end = element + 1;
        }
    }

    int shift_;
    std::vector<Block> blocks_;
};

// Whether the vertices of most elements lie far from each other, as where a mesh is numbered at random.
inline bool isInNoOrder(const std::vector<const ShapeSet*>& sets, size_t vertexCount) {
    constexpr size_t samples = 256, few = 1 << 16;
    size_t far = 0, all = 0;
    for (const ShapeSet* set : sets)
        for (size_t i = 0; i < set->size() && vertexCount > few; i += set->size() / samples + 1) {
            const auto [least, greatest] = std::ranges::minmax(set->getVertices(i));
            far += static_cast<size_t>(greatest - least) > vertexCount / 4;
            ++all;
        }
    return 2 * far > all;
}

// sumAtVertices for such a mesh: each element comes once, and what it adds is sorted by ranges of vertices before.
template <class Sum, class F>
void sumWithoutOrder(const std::vector<const ShapeSet*>& sets, SharedArray<Sum>& whole, F add,
                     const MarkedElements& wanted = MarkedElements()) {
    constexpr size_t grain = 1 << 13, blocks = 64, ranges = 256;
    const int shift = std::bit_width(whole.size() / ranges);
    parallelFor(whole.size(), 1 << 16,
                [&](size_t begin, size_t end) { std::fill(whole.data() + begin, whole.data() + end, Sum{}); });
    std::vector<VertexNotes<Sum>> notes(blocks);
    for (VertexNotes<Sum>& each : notes)
        each = {std::vector<std::vector<typename VertexNotes<Sum>::Note>>((whole.size() >> shift) + 1), shift};
    std::optional<ProgressTracker> progress;
    if (whole.size() > 1 << 20)
        progress.emplace("", false);
    for (size_t s = 0; s < sets.size(); ++s)
        for (size_t first = 0; first < sets[s]->size(); first += blocks * grain) {
            if (progress)
                progress->throwWhenAborted();
            parallelFor(std::min(blocks * grain, sets[s]->size() - first), grain, [&](size_t begin, size_t end) {
                VertexSums<Sum> sums(notes[begin / grain]);
                for (size_t i = first + begin; i < first + end; ++i)
                    if (wanted.has(sets[s]->getVertices(i)))
                        add((*sets[s])[i], s, i, sums);
            });
            parallelFor(notes[0].ofRanges.size(), 1, [&](size_t range, size_t) {
                for (VertexNotes<Sum>& each : notes) {
                    for (const auto& [vertex, sum] : each.ofRanges[range])
                        whole[static_cast<size_t>(vertex)] += sum;
                    each.ofRanges[range].clear();
                }
            });
        }
}

// Calls add(element, set, number in the set, sums) for all elements, in parallel, and take(begin, end, sums) for ranges
// of vertices whose sums are complete. `placeFor(begin, end)` tells where these are formed. An element comes several
// times when its vertices lie in several ranges. Each sum is formed in the order of the elements, whatever the number
// of threads. On a large mesh the user can stop it. Elements that aren't wanted are left out.
template <class Sum, class F, class P, class G>
void sumAtVertices(const Geometry& mesh, F add, P placeFor, G take, const MarkedElements& wanted = MarkedElements()) {
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const size_t count = mesh.getVertices().size();
    if (isInNoOrder(sets, count)) {
        SharedArray<Sum> whole;
        whole.adopt(FieldValues(count * sizeof(Sum) / sizeof(float)));
        sumWithoutOrder(sets, whole, add, wanted);
        parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
            const auto place = placeFor(begin, end);
            std::copy(whole.data() + begin, whole.data() + end, &place[0]);
            take(begin, end, &place[0]);
        });
        return;
    }
    const ElementsOfRanges elements(sets, count, wanted);
    std::optional<ProgressTracker> progress;
    if (count > 1 << 20)
        progress.emplace("", false);
    parallelFor(count, elements.rangeSize(), [&](size_t begin, size_t end) {
        const auto place = placeFor(begin, end);
        VertexSums<Sum> sums(&place[0], begin, end);
        elements.forRuns(begin / elements.rangeSize(), [&](const ElementsOfRanges::Run& run) {
            for (size_t i = run.begin; i < run.end; ++i) {
                if (progress && i % (1 << 14) == 0)
                    progress->throwWhenAborted();
                add((*sets[run.set])[i], run.set, i, sums);
            }
        });
        take(begin, end, &place[0]);
    });
}

// The same, and returns the sum at each vertex.
template <class Sum, class F>
SharedArray<Sum> sumAtVertices(const Geometry& mesh, F add) {
    SharedArray<Sum> whole;
    whole.adopt(FieldValues(mesh.getVertices().size() * sizeof(Sum) / sizeof(float))); // each range clears its own
    if (const std::vector<const ShapeSet*> sets = mesh.getElementSets(); isInNoOrder(sets, whole.size())) {
        sumWithoutOrder(sets, whole, add);
        return whole;
    }
    sumAtVertices<Sum>(
        mesh, add, [&](size_t begin, size_t) { return whole.data() + begin; }, [](size_t, size_t, const Sum*) {});
    return whole;
}

// The sums divided by their weights. `none`: the value where nothing was added. `get` finds the sum in its record.
template <class Sum, class F = std::identity>
TripletYOLVector divide(const SharedArray<Sum>& sums, const Triplet& none, F get = {}) {
    TripletYOLVector values;
    values.redefine(FieldValues(sums.size() * 3));
    parallelFor(sums.size(), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const WeightedSum& sum = get(sums[i]);
            values[i] = sum.weight == 0 ? none : safeDivide(sum.sum, sum.weight).second;
        }
    });
    return values;
}

} // namespace yol
