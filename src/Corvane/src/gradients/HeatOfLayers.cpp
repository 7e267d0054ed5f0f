/*
 * Finds by least squares how much heat each thin solid makes by volume, from places where several
 * of them meet. `add` sums up the equations, and `find` solves them from several starts to see
 * which solids the places really tell apart.
 */
#include "Corvane/src/gradients/HeatOfLayers.h"

#include <algorithm>
#include <cmath>

namespace yol {

// Volumes 2 and 3 with a heat of 12 give the sums 24 and 36, and the products 4, 6, 6 and 9. A
// solid listed twice counts with its whole volume.
void HeatOfLayers::add(double heat, double passing, std::span<const Part> layers) {
    passing_ += passing;
    for (const Part& one : layers) {
        volume_ += one.volume;
        sums_[one.solid] += heat * one.volume;
        for (const Part& other : layers)
            products_[{one.solid, other.solid}] += one.volume * other.volume;
    }
}

// Of those that fit as well, the ones near `made`. No layer takes heat at a place where others make it.
std::vector<double> HeatOfLayers::settle(std::vector<double> made) const {
    constexpr int mostRounds = 10000;
    constexpr double exactness = 1e-7;
    // Dividing by whole rows shares a correction among layers: the example gives 24 / 10 and 36 /
    // 15, both 2.4, and 2 * 2.4 + 3 * 2.4 = 12. By 4 and 9 alone it would be twice too much.
    std::vector<double> sizes(made.size());
    for (const auto& [both, product] : products_)
        sizes[both.first] += product;
    for (int round = 0; round < mostRounds; ++round) {
        std::vector<double> left = sums_;
        for (const auto& [both, product] : products_)
            left[both.first] -= product * made[both.second];
        double largest = 0, change = 0;
        for (size_t i = 0; i < made.size(); ++i) {
            if (sizes[i] == 0)
                continue;
            const double next = made[i] + left[i] / sizes[i], before = made[i];
            made[i] = next * sums_[i] > 0 ? next : 0;
            change = std::max(change, std::abs(made[i] - before));
            largest = std::max(largest, std::abs(made[i]));
        }
        if (change <= exactness * largest)
            break;
    }
    return made;
}

std::vector<double> HeatOfLayers::find() {
    constexpr double considerable = 0.05;
    if (products_.empty())
        return std::vector<double>(sums_.size());
    const std::vector<double> made = settle(std::vector<double>(sums_.size()));
    for (size_t bit = 1; bit < made.size(); bit *= 2) { // starts far from even: any two solids differ in one of them
        std::vector<double> others(made.size());
        for (size_t i = 0; i < others.size(); ++i)
            if (const auto own = products_.find({uint32_t(i), uint32_t(i)}); (i & bit) && own != products_.end())
                others[i] = sums_[i] / own->second;
        others = settle(std::move(others));
        // Where the end depends on the start, the places don't tell this solid from others.
        for (size_t i = 0; i < made.size(); ++i)
            if (std::abs(made[i] - others[i]) > considerable * passing_ / volume_)
                areTold_[i] = false;
    }
    return made;
}

} // namespace yol
