#include "Corvane/src/variables/Settling.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace yol {

namespace {

constexpr size_t grain = 1 << 12;

double product(const std::vector<Triplet>& a, const std::vector<Triplet>& b) {
    std::vector<double> sums((a.size() + grain - 1) / grain);
    parallelFor(a.size(), grain, [&](size_t begin, size_t end) {
        double sum = 0;
        for (size_t i = begin; i < end; ++i)
            sum += TripletD(a[i]).dot(TripletD(b[i]));
        sums[begin / grain] = sum;
    });
    return std::accumulate(sums.begin(), sums.end(), 0.);
}

void addTo(std::vector<Triplet>& sum, const std::vector<Triplet>& more, double part) {
    parallelFor(sum.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            sum[i] += more[i] * float(part);
    });
}

} // namespace

void Settling::Trial::add(const Trial& other, double part) {
    addTo(slopes, other.slopes, part);
    addTo(changes, other.changes, part);
}

void Settling::Trial::scale(double factor) {
    for (std::vector<Triplet>* values : {&slopes, &changes})
        parallelFor(values->size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                (*values)[i] = (*values)[i] * factor;
        });
}

void Settling::learnFrom(Trial difference) {
    constexpr size_t fewest = 12, most = 150, memory = 10'000'000; // slopes; then the oldest one goes
    constexpr double newest = 1e-4;
    const double size = std::sqrt(product(difference.changes, difference.changes));
    for (const Trial& one : known_)
        difference.add(one, -product(one.changes, difference.changes));
    const double left = std::sqrt(product(difference.changes, difference.changes));
    if (!(left > newest * size))
        return;
    difference.scale(1 / left);
    if (known_.size() == std::clamp(memory / std::max(cells_.size(), size_t(1)), fewest, most))
        known_.erase(known_.begin());
    known_.push_back(std::move(difference));
}

void Settling::goOn(std::vector<Triplet>& slopes, const std::vector<Triplet>& found) {
    constexpr double step = 0.5, small = 3e-5, far = 1e7; // beside the slopes, and the least change
    constexpr double much = 0.5;
    constexpr int patience = 40; // steps without getting much better
    Trial trial{std::vector<Triplet>(cells_.size()), std::vector<Triplet>(cells_.size())};
    for (size_t i = 0; i < cells_.size(); ++i) {
        trial.slopes[i] = slopes[cells_[i]] * scales_[cells_[i]];
        trial.changes[i] = (found[cells_[i]] - slopes[cells_[i]]) * scales_[cells_[i]];
    }
    const double change = std::sqrt(product(trial.changes, trial.changes));
    if (!last_.slopes.empty()) {
        Trial difference = trial;
        difference.add(last_, -1);
        learnFrom(std::move(difference));
    }
    if (best_.empty() || change < least_) {
        best_ = trial.slopes;
        least_ = change;
    }
    if (sinceBetter_ == 0 || least_ < much * before_) {
        before_ = least_;
        sinceBetter_ = 0;
    }
    isSettled_ = ++sinceBetter_ > patience ||
                 !(change > small * std::sqrt(product(trial.slopes, trial.slopes)) && change < far * least_);
    last_ = trial;
    for (const Trial& one : known_)
        trial.add(one, -product(one.changes, trial.changes));
    addTo(trial.slopes, trial.changes, step);
    for (size_t i = 0; i < cells_.size(); ++i)
        slopes[cells_[i]] = trial.slopes[i] / scales_[cells_[i]];
}

void Settling::takeBest(std::vector<Triplet>& slopes) const {
    for (size_t i = 0; i < best_.size(); ++i)
        slopes[cells_[i]] = best_[i] / scales_[cells_[i]];
}

} // namespace yol
