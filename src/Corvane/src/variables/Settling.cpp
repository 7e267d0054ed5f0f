#include "Corvane/src/variables/Settling.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace yol {

namespace {

constexpr size_t grain = 1 << 12;

template <class T>
double product(const std::vector<TripletBase<T>>& a, const std::vector<TripletD>& b) {
    std::vector<double> sums((a.size() + grain - 1) / grain);
    parallelFor(a.size(), grain, [&](size_t begin, size_t end) {
        double sum = 0;
        for (size_t i = begin; i < end; ++i)
            sum += TripletD(a[i]).dot(b[i]);
        sums[begin / grain] = sum;
    });
    return std::accumulate(sums.begin(), sums.end(), 0.);
}

double length(const std::vector<TripletD>& all) {
    return std::sqrt(product(all, all));
}

template <class T>
void addTo(std::vector<TripletD>& sum, const std::vector<TripletBase<T>>& more, double part) {
    parallelFor(sum.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            sum[i] += TripletD(more[i]) * part;
    });
}

void addTo(auto& trial, const auto& other, double part) {
    addTo(trial.slopes, other.slopes, part);
    addTo(trial.changes, other.changes, part);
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

void Settling::learnFrom(Trial<double> difference) {
    constexpr size_t fewest = 12, most = 150, memory = 10'000'000; // slopes; then the oldest one goes
    constexpr double newest = 1e-4;
    const double size = length(difference.changes);
    for (const Trial<float>& one : known_)
        addTo(difference, one, -product(one.changes, difference.changes));
    const double left = length(difference.changes);
    if (!(left > newest * size))
        return;
    if (known_.size() == std::clamp(memory / std::max(cells_.size(), size_t(1)), fewest, most))
        known_.erase(known_.begin());
    known_.push_back({scale(difference.slopes, 1 / left), scale(difference.changes, 1 / left)});
}

void Settling::goOn(std::vector<Triplet>& slopes, const std::vector<Triplet>& changes) {
    constexpr double step = 0.5, far = 1e7; // the latter: beside the least change
    constexpr double much = 0.5;
    constexpr int patience = 40; // steps without getting much better
    Trial<double> trial{std::vector<TripletD>(cells_.size()), std::vector<TripletD>(cells_.size())};
    for (size_t i = 0; i < cells_.size(); ++i) {
        const double scale = double(scales_[cells_[i]]);
        trial.slopes[i] = TripletD(slopes[cells_[i]]) * scale;
        trial.changes[i] = TripletD(changes[cells_[i]]) * scale;
    }
    const double change = length(trial.changes);
    if (!last_.slopes.empty()) {
        Trial<double> difference = trial;
        addTo(difference, last_, -1);
        learnFrom(std::move(difference));
    }
    if (best_.empty() || change < least_) {
        best_ = scale(trial.slopes, 1);
        least_ = change;
    }
    isSettled_ = !(change > negligible_ * length(trial.slopes) && change < far * least_);
    last_ = trial;
    for (const Trial<float>& one : known_)
        addTo(trial, one, -product(one.changes, trial.changes));
    // What is known can't take away. It gets less long before the changes do.
    const double left = length(trial.changes);
    if (sinceBetter_ == 0 || left < much * before_) {
        before_ = left;
        sinceBetter_ = 0;
    }
    isSettled_ |= ++sinceBetter_ > patience;
    addTo(trial.slopes, trial.changes, step);
    for (size_t i = 0; i < cells_.size(); ++i)
        slopes[cells_[i]] = Triplet(trial.slopes[i] / double(scales_[cells_[i]]));
}

void Settling::takeBest(std::vector<Triplet>& slopes) const {
    for (size_t i = 0; i < best_.size(); ++i)
        slopes[cells_[i]] = best_[i] / scales_[cells_[i]];
}

} // namespace yol
