#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace yol {

// Elements that tell something of places, and how much each of them counts.
struct ElementWeights {
    void push(std::span<const uint32_t> ofPlace, std::span<const float> counts) {
        if (!counts.empty())
            elements.insert(elements.end(), ofPlace.begin(), ofPlace.end());
        weights.insert(weights.end(), counts.begin(), counts.end());
        firsts.push_back(weights.size());
    }
    void append(const ElementWeights& others) {
        const size_t first = weights.size();
        for (size_t i = 1; i < others.firsts.size(); ++i)
            firsts.push_back(first + others.firsts[i]);
        elements.insert(elements.end(), others.elements.begin(), others.elements.end());
        weights.insert(weights.end(), others.weights.begin(), others.weights.end());
    }

    std::vector<size_t> firsts{0}; // those of place i lie from firsts[i] to firsts[i + 1]
    std::vector<int> elements;
    std::vector<float> weights;
};

} // namespace yol
