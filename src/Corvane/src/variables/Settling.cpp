/*
 * Drives a repeated step to rest by least squares over what its earlier trials changed. known_
 * holds pairs of a difference in slopes and the difference in changes that came with it; the
 * latter have length 1 and are square to each other. goOn() takes from the present trial all that
 * these pairs explain, learns a new pair from the difference to the last trial, and moves on along
 * what is left. It also keeps the slopes with the least change, for takeBest() to put back once
 * isSettled_ tells the caller to stop.
 */
#include "Corvane/src/variables/Settling.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace yol {

namespace {

// A multiple of both 3 and `lanes`, so blocks of components split neither a cell nor a group of
// lanes. Results by block are stored at begin / grain, which needs blocks that start at multiples
// of this.
constexpr size_t grain = 3 << 10; // components of cells
constexpr size_t lanes = 4;       // that a processor computes at once

double product(const auto& a, const std::vector<double>& b, size_t begin, size_t end) {
    // Separate sums for the lanes don't wait for each other, and can be computed side by side.
    // What is left after the last full group goes to the first sum.
    std::array<double, lanes> sums{};
    size_t i = begin;
    for (; i + lanes <= end; i += lanes)
        for (size_t k = 0; k < lanes; ++k)
            sums[k] += double(a[i + k]) * b[i + k];
    for (; i < end; ++i)
        sums[0] += double(a[i]) * b[i];
    return std::accumulate(sums.begin(), sums.end(), 0.);
}

double length(const std::vector<double>& all) {
    // Each block writes only its own entry, so threads share no sum. Adding these up in order
    // gives the same rounding each time.
    std::vector<double> squares((all.size() + grain - 1) / grain);
    parallelFor(all.size(), grain,
                [&](size_t begin, size_t end) { squares[begin / grain] = product(all, all, begin, end); });
    return std::sqrt(std::accumulate(squares.begin(), squares.end(), 0.));
}

void addTo(std::vector<double>& sum, const auto& more, double part, size_t begin, size_t end) {
    size_t i = begin;
    for (; i + lanes <= end; i += lanes)
        for (size_t k = 0; k < lanes; ++k)
            sum[i + k] += double(more[i + k]) * part;
    for (; i < end; ++i)
        sum[i] += double(more[i]) * part;
}

std::vector<float> scale(const std::vector<double>& all, double factor) {
    std::vector<float> scaled(all.size());
    parallelFor(all.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            scaled[i] = float(all[i] * factor);
    });
    return scaled;
}

// Of cells.
template <class T>
TripletBase<T> tripletAt(const std::vector<T>& components, size_t cell) {
    return {components[3 * cell], components[3 * cell + 1], components[3 * cell + 2]};
}

} // namespace

// Block by block: there are many of them, and far more cells than a cache holds.
void Settling::takeAwayKnown(Trial<double>& trial, size_t first) const {
    const size_t count = known_.size() - first, size = trial.changes.size();
    if (count == 0)
        return;
    // One row for each block and one column for each known pair; the rows are then added up into
    // `parts`.
    std::vector<double> ofBlocks((size + grain - 1) / grain * count), parts(count);
    parallelFor(size, grain, [&](size_t begin, size_t end) {
        for (size_t k = 0; k < count; ++k)
            ofBlocks[begin / grain * count + k] = product(known_[first + k].changes, trial.changes, begin, end);
    });
    for (size_t i = 0; i < ofBlocks.size(); ++i)
        parts[i % count] += ofBlocks[i];
    parallelFor(size, grain, [&](size_t begin, size_t end) {
        // Slopes and changes lose the same part, so they still belong together if the step is
        // linear. With known changes of (1, 0), changes of (3, 4) become (0, 4), and the slopes
        // lose 3 times the known slopes.
        for (size_t k = 0; k < count; ++k) {
            addTo(trial.slopes, known_[first + k].slopes, -parts[k], begin, end);
            addTo(trial.changes, known_[first + k].changes, -parts[k], begin, end);
        }
    });
}

// `difference`: of two that are without what is known. `size`: of the changes that it was taken from.
void Settling::learnFrom(Trial<double> difference, double size) {
    constexpr double newest = 1e-4, much = 0.5;
    double left = length(difference.changes);
    // Goes on while a pass leaves less than half. With a size of 8, a length of 3 asks for another
    // pass; if 2 is left then, it ends, as that isn't below 1.5.
    for (double before = size; left > newest * size && left < much * before;) {
        before = left; // where little is left, rounding makes it no longer square to them
        takeAwayKnown(difference);
        left = length(difference.changes);
    }
    // What is shorter than this is mostly rounding, and dividing by its length would blow it up.
    // Otherwise both parts get the same factor, which makes the changes 1 long.
    if (left > newest * size)
        known_.push_back({scale(difference.slopes, 1 / left), scale(difference.changes, 1 / left)});
}

void Settling::goOn(std::vector<Triplet>& slopes, const std::vector<Triplet>& changes) {
    constexpr double step = 0.5, far = 1e7; // the latter: beside the least change
    constexpr double much = 0.5;
    constexpr int patience = 40;                                   // steps without getting much better
    constexpr size_t fewest = 12, most = 150, memory = 10'000'000; // known slopes
    const size_t components = 3 * cells_.size();
    Trial<double> trial{std::vector<double>(components), std::vector<double>(components)};
    parallelFor(cells_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (size_t c = 0; c < 3; ++c) {
                const double scale = double(scales_[cells_[i]]);
                trial.slopes[3 * i + c] = double(slopes[cells_[i]][c]) * scale;
                trial.changes[3 * i + c] = double(changes[cells_[i]][c]) * scale;
            }
    });
    // Measured before anything known is taken away, so it tells what the step really did to these
    // slopes, and best_ can be compared between calls.
    const double change = length(trial.changes);
    if (best_.empty() || change < least_) {
        best_ = scale(trial.slopes, 1);
        least_ = change;
    }
    // Put as a negation so that a change that isn't a number also ends the search, as both
    // comparisons fail then.
    isSettled_ = !(change > negligible_ * length(trial.slopes) && change < far * least_);
    takeAwayKnown(trial);
    if (!last_.slopes.empty()) {
        Trial<double> difference = trial;
        parallelFor(components, grain, [&](size_t begin, size_t end) {
            addTo(difference.slopes, last_.slopes, -1, begin, end);
            addTo(difference.changes, last_.changes, -1, begin, end);
        });
        // Both trials are already without the older pairs, so only a pair that learnFrom() adds
        // now still has to be taken away. If it adds none, the call does nothing.
        const size_t count = known_.size();
        learnFrom(std::move(difference), change);
        takeAwayKnown(trial, count);
    }
    last_ = trial;
    // What is known can't take away. It gets less long before the changes do.
    const double left = length(trial.changes);
    if (sinceBetter_ == 0 || left < much * before_) {
        before_ = left;
        sinceBetter_ = 0;
    }
    // Counts calls since what is left last fell below half of before_. That call itself makes it
    // 1, so the search ends 40 calls later.
    isSettled_ |= ++sinceBetter_ > patience;
    // When it gets too much, all that is known goes: without a part of it the next slopes may run away.
    const bool startsAgain = known_.size() == std::clamp(memory / std::max(cells_.size(), size_t(1)), fewest, most);
    if (startsAgain) {
        known_.clear();
        last_ = {};
    }
    // When all is forgotten, the next slopes are those of this trial without a further move along
    // the changes.
    const double part = startsAgain ? 0 : step;
    parallelFor(cells_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            slopes[cells_[i]] =
                Triplet((tripletAt(trial.slopes, i) + tripletAt(trial.changes, i) * part) / double(scales_[cells_[i]]));
    });
}

void Settling::takeBest(std::vector<Triplet>& slopes) const {
    // Undoes the scaling of goOn(). Before its first call best_ is empty, and the slopes stay as
    // they are.
    for (size_t i = 0; 3 * i < best_.size(); ++i)
        slopes[cells_[i]] = tripletAt(best_, i) / scales_[cells_[i]];
}

} // namespace yol
