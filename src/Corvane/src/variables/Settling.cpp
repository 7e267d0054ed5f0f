#include "Corvane/src/variables/Settling.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace yol {

namespace {

constexpr size_t grain = 1 << 10; // cells

double product(const auto& a, const std::vector<TripletD>& b, size_t begin, size_t end) {
    double sum = 0;
    for (size_t i = begin; i < end; ++i)
        sum += TripletD(a[i]).dot(b[i]);
    return sum;
}

double length(const std::vector<TripletD>& all) {
    std::vector<double> squares((all.size() + grain - 1) / grain);
    parallelFor(all.size(), grain,
                [&](size_t begin, size_t end) { squares[begin / grain] = product(all, all, begin, end); });
    return std::sqrt(std::accumulate(squares.begin(), squares.end(), 0.));
}

void addTo(std::vector<TripletD>& sum, const auto& more, double part, size_t begin, size_t end) {
    for (size_t i = begin; i < end; ++i)
        sum[i] += TripletD(more[i]) * part;
}

std::vector<Triplet> scale(const std::vector<TripletD>& all, double factor) {
    std::vector<Triplet> scaled(all.size());
    parallelFor(all.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            scaled[i] = Triplet(all[i] * factor);
    });
    return scaled;
}

} // namespace

// Block by block: there are many of them, and far more cells than a cache holds.
void Settling::takeAwayKnown(Trial<double>& trial) const {
    const size_t count = known_.size(), size = cells_.size();
    std::vector<double> ofBlocks((size + grain - 1) / grain * count), parts(count);
    parallelFor(size, grain, [&](size_t begin, size_t end) {
        for (size_t k = 0; k < count; ++k)
            ofBlocks[begin / grain * count + k] = product(known_[k].changes, trial.changes, begin, end);
    });
    for (size_t i = 0; i < ofBlocks.size(); ++i)
        parts[i % count] += ofBlocks[i];
    parallelFor(size, grain, [&](size_t begin, size_t end) {
        for (size_t k = 0; k < count; ++k) {
            addTo(trial.slopes, known_[k].slopes, -parts[k], begin, end);
            addTo(trial.changes, known_[k].changes, -parts[k], begin, end);
        }
    });
}

void Settling::learnFrom(Trial<double> difference) {
    constexpr double newest = 1e-4, much = 0.5;
    const double size = length(difference.changes);
    double left = size, before = 0;
    do { // where little is left, rounding makes it no longer square to them
        before = left;
        takeAwayKnown(difference);
        left = length(difference.changes);
        if (!(left > newest * size))
            return;
    } while (left < much * before);
    known_.push_back({scale(difference.slopes, 1 / left), scale(difference.changes, 1 / left)});
}

void Settling::goOn(std::vector<Triplet>& slopes, const std::vector<Triplet>& changes) {
    constexpr double step = 0.5, far = 1e7; // the latter: beside the least change
    constexpr double much = 0.5;
    constexpr int patience = 40;                                   // steps without getting much better
    constexpr size_t fewest = 12, most = 150, memory = 10'000'000; // known slopes
    Trial<double> trial{std::vector<TripletD>(cells_.size()), std::vector<TripletD>(cells_.size())};
    parallelFor(cells_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const double scale = double(scales_[cells_[i]]);
            trial.slopes[i] = TripletD(slopes[cells_[i]]) * scale;
            trial.changes[i] = TripletD(changes[cells_[i]]) * scale;
        }
    });
    const double change = length(trial.changes);
    if (!last_.slopes.empty()) {
        Trial<double> difference = trial;
        parallelFor(cells_.size(), grain, [&](size_t begin, size_t end) {
            addTo(difference.slopes, last_.slopes, -1, begin, end);
            addTo(difference.changes, last_.changes, -1, begin, end);
        });
        learnFrom(std::move(difference));
    }
    if (best_.empty() || change < least_) {
        best_ = scale(trial.slopes, 1);
        least_ = change;
    }
    isSettled_ = !(change > negligible_ * length(trial.slopes) && change < far * least_);
    last_ = trial;
    takeAwayKnown(trial);
    // What is known can't take away. It gets less long before the changes do.
    const double left = length(trial.changes);
    if (sinceBetter_ == 0 || left < much * before_) {
        before_ = left;
        sinceBetter_ = 0;
    }
    isSettled_ |= ++sinceBetter_ > patience;
    // When it gets too much, all that is known goes: without a part of it the next slopes may run away.
    const bool startsAgain = known_.size() == std::clamp(memory / std::max(cells_.size(), size_t(1)), fewest, most);
    if (startsAgain) {
        known_.clear();
        last_ = {};
    }
    const double part = startsAgain ? 0 : step;
    parallelFor(cells_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            slopes[cells_[i]] = Triplet((trial.slopes[i] + trial.changes[i] * part) / double(scales_[cells_[i]]));
    });
}

void Settling::takeBest(std::vector<Triplet>& slopes) const {
    for (size_t i = 0; i < best_.size(); ++i)
        slopes[cells_[i]] = best_[i] / scales_[cells_[i]];
}

} // namespace yol
