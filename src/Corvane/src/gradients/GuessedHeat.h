#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <string>
#include <vector>

namespace yol {

// What leaves a solid or a flow through an outer face, as far as the balance of the cell behind it tells that, and what
// that depends on.
struct GuessedHeat {
    float heat = 0;
    float byNearest = 0; // how much more it would be by the nearest other timestep
    // What warms up the cell or leaves it as it cools down, where only the cells farther inside let guess that.
    float stored = 0;
    float hidden = 0;   // the same while it melts, dries or freezes, and its temperature tells little of that
    float rounding = 0; // of the temperatures
    float warming = 0;  // the cell, as the timesteps tell it
    float passing = 0;  // from cell to cell there, whatever leaves through the face
    // How much more it would be by other guesses of what a flow takes along, as far as the cells inside leave that
    // open.
    std::array<float, 5> others{};

    void operator+=(const GuessedHeat& other) {
        heat += other.heat;
        byNearest += other.byNearest;
        stored += other.stored;
        hidden += other.hidden;
        rounding += other.rounding;
        warming += other.warming;
        passing += other.passing;
        for (size_t i = 0; i < others.size(); ++i)
            others[i] += other.others[i];
    }
    GuessedHeat operator*(float part) const {
        GuessedHeat all{heat * part,     byNearest * part, stored * part, hidden * part,
                        rounding * part, warming * part,   passing * part};
        std::ranges::transform(others, all.others.begin(), [&](float other) { return other * part; });
        return all;
    }
    double findUnsure() const {
        constexpr double part = 0.3, ofHidden = 0.6; // of such guesses: the former are wrong now and then
        const auto [least, most] = std::ranges::minmax(others);
        return std::abs(double(byNearest)) + double(std::max(most, 0.f) - std::min(least, 0.f)) +
               part * double(stored) + ofHidden * double(hidden) - double(rounding);
    }
};
// By the variable of which a gradient has been made, on the outer faces of a mesh, which keeps it.
using GuessedHeatByVariable = std::map<std::string, std::vector<GuessedHeat>>;

} // namespace yol
