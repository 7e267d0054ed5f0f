#include "Corvane/src/gradients/Settling.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace yol {

namespace {

constexpr size_t grain = 3 << 10; // components of cells
constexpr size_t lanes = 8;       // that a processor computes at once

// Compiled for the processors that most users have, and for any other: most of the time is spent here.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__)
#define FOR_EACH_PROCESSOR __attribute__((target_clones("avx2", "default")))
#else
#define FOR_EACH_PROCESSOR
#endif

template <class T>
[[gnu::always_inline]] inline double addUpProducts(const T* a, const double* b, size_t count) {
    std::array<double, lanes> sums{};
    size_t i = 0;
    for (; i + lanes <= count; i += lanes)
        for (size_t k = 0; k < lanes; ++k)
            sums[k] += double(a[i + k]) * b[i + k];
    for (; i < count; ++i)
        sums[0] += double(a[i]) * b[i];
    return std::accumulate(sums.begin(), sums.end(), 0.);
}
FOR_EACH_PROCESSOR double product(const float* a, const double* b, size_t count) {
    return addUpProducts(a, b, count);
}
FOR_EACH_PROCESSOR double product(const double* a, const double* b, size_t count) {
    return addUpProducts(a, b, count);
}

double length(const ScratchList<double>& all) {
    std::vector<double> squares((all.size() + grain - 1) / grain);
    parallelFor(all.size(), grain, [&](size_t begin, size_t end) {
        const double* const first = all.data() + begin;
        squares[begin / grain] = product(first, first, end - begin);
    });
    return std::sqrt(std::accumulate(squares.begin(), squares.end(), 0.));
}

struct Part {
    const float* list;
    double factor;
};

// Several at once: what they are taken from is then read and written once for all of them.
FOR_EACH_PROCESSOR void takeAway(double* all, const std::array<Part, 4>& parts, size_t count) {
    const auto& [a, b, c, d] = parts;
    const float *const listA = a.list, *const listB = b.list, *const listC = c.list, *const listD = d.list;
    const double ofA = a.factor, ofB = b.factor, ofC = c.factor, ofD = d.factor;
    const auto findLeft = [&](size_t i) {
        return all[i] - double(listA[i]) * ofA - double(listB[i]) * ofB - double(listC[i]) * ofC -
               double(listD[i]) * ofD;
    };
    size_t i = 0;
    for (; i + lanes <= count; i += lanes) {
        std::array<double, lanes> left;
        for (size_t k = 0; k < lanes; ++k)
            left[k] = findLeft(i + k);
        for (size_t k = 0; k < lanes; ++k)
            all[i + k] = left[k];
    }
    for (; i < count; ++i)
        all[i] = findLeft(i);
}

void scale(const ScratchList<double>& all, double factor, ScratchList<float>& scaled) {
    scaled.resize(all.size());
    parallelFor(all.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            scaled[i] = float(all[i] * factor);
    });
}

void subtract(const ScratchList<double>& a, const ScratchList<double>& b, ScratchList<double>& difference) {
    difference.resize(a.size());
    parallelFor(a.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            difference[i] = a[i] - b[i];
    });
}

// Of cells.
template <class T>
TripletBase<T> tripletAt(const ScratchList<T>& components, size_t cell) {
    return {components[3 * cell], components[3 * cell + 1], components[3 * cell + 2]};
}

} // namespace

// Block by block: there are many of them, and far more cells than a cache holds.
void Settling::takeAwayKnown(Trial<double>& trial, size_t first) const {
    const size_t count = count_ - first, size = trial.changes.size();
    if (count == 0)
        return;
    std::vector<double> ofBlocks((size + grain - 1) / grain * count), parts(count);
    parallelFor(size, grain, [&](size_t begin, size_t end) {
        for (size_t k = 0; k < count; ++k)
            ofBlocks[begin / grain * count + k] =
                product(known_[first + k].changes.data() + begin, trial.changes.data() + begin, end - begin);
    });
    for (size_t i = 0; i < ofBlocks.size(); ++i)
        parts[i % count] += ofBlocks[i];
    parallelFor(size, grain, [&](size_t begin, size_t end) {
        for (size_t k = 0; k < count; k += 4) {
            const auto takeFrom = [&](ScratchList<double>& all, ScratchList<float> Trial<float>::*list) {
                const auto partOf = [&](size_t i) { // nothing of the last one where there are no more
                    return Part{(known_[first + std::min(i, count - 1)].*list).data() + begin,
                                i < count ? parts[i] : 0};
                };
                takeAway(all.data() + begin, {partOf(k), partOf(k + 1), partOf(k + 2), partOf(k + 3)}, end - begin);
            };
            takeFrom(trial.slopes, &Trial<float>::slopes);
            takeFrom(trial.changes, &Trial<float>::changes);
        }
    });
}

// `difference`: of two that are without what is known. `size`: of the changes that it was taken from.
void Settling::learnFrom(Trial<double>& difference, double size) {
    constexpr double newest = 1e-4, much = 0.5;
    double left = length(difference.changes);
    for (double before = size; left > newest * size && left < much * before;) {
        before = left; // where little is left, rounding makes it no longer square to them
        takeAwayKnown(difference);
        left = length(difference.changes);
    }
    if (!(left > newest * size))
        return;
    known_.resize(std::max(known_.size(), count_ + 1));
    scale(difference.slopes, 1 / left, known_[count_].slopes);
    scale(difference.changes, 1 / left, known_[count_].changes);
    ++count_;
}

void Settling::goOn(std::vector<Triplet>& slopes, const std::vector<Triplet>& changes) {
    constexpr double step = 0.5, far = 1e7; // the latter: beside the least change
    constexpr double much = 0.5;
    constexpr int patience = 40;                                   // steps without getting much better
    constexpr size_t fewest = 12, most = 150, memory = 10'000'000; // known slopes
    trial_.slopes.resize(3 * cells_.size());
    trial_.changes.resize(3 * cells_.size());
    parallelFor(cells_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (size_t c = 0; c < 3; ++c) {
                const double scale = double(scales_[cells_[i]]);
                trial_.slopes[3 * i + c] = double(slopes[cells_[i]][c]) * scale;
                trial_.changes[3 * i + c] = double(changes[cells_[i]][c]) * scale;
            }
    });
    const double change = length(trial_.changes);
    if (best_.empty() || change < least_) {
        scale(trial_.slopes, 1, best_);
        least_ = change;
    }
    isSettled_ = !(change > negligible_ * length(trial_.slopes) && change < far * least_);
    takeAwayKnown(trial_);
    if (!last_.slopes.empty()) {
        subtract(trial_.slopes, last_.slopes, difference_.slopes);
        subtract(trial_.changes, last_.changes, difference_.changes);
        const size_t count = count_;
        learnFrom(difference_, change);
        takeAwayKnown(trial_, count);
    }
    // What is known can't take away. It gets less long before the changes do.
    const double left = length(trial_.changes);
    if (sinceBetter_ == 0 || left < much * before_) {
        before_ = left;
        sinceBetter_ = 0;
    }
    isSettled_ |= ++sinceBetter_ > patience;
    // When it gets too much, all that is known goes: without a part of it the next slopes may run away.
    const bool startsAgain = count_ == std::clamp(memory / std::max(cells_.size(), size_t(1)), fewest, most);
    const double part = startsAgain ? 0 : step;
    parallelFor(cells_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            slopes[cells_[i]] = Triplet((tripletAt(trial_.slopes, i) + tripletAt(trial_.changes, i) * part) /
                                        double(scales_[cells_[i]]));
    });
    std::swap(last_, trial_);
    if (startsAgain) {
        count_ = 0;
        last_.slopes.clear();
    }
}

void Settling::takeBest(std::vector<Triplet>& slopes) const {
    for (size_t i = 0; 3 * i < best_.size(); ++i)
        slopes[cells_[i]] = tripletAt(best_, i) / scales_[cells_[i]];
}

} // namespace yol
