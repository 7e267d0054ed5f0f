#pragma once

#include "Corvane/src/sides/LinearFit.h"
#include "yol/DataHandling/WeightedSum.h"

#include <vector>

namespace yol {

// The slopes of a few fields in the elements around a vertex, added up by their weights.
template <size_t fields>
struct SlopeSums {
    Triplet of[fields];
    float weight = 0;

    void add(const TripletD (&slopes)[fields], double share) {
        for (size_t field = 0; field < fields; ++field)
            of[field] += Triplet(slopes[field] * share);
        weight += static_cast<float>(share);
    }
    void operator+=(const SlopeSums& o) {
        for (size_t field = 0; field < fields; ++field)
            of[field] += o.of[field];
        weight += o.weight;
    }
};

// The mean of the values around a vertex, and of their places: for a linear field one belongs to the other.
struct Sample {
    TripletD offset; // from the vertex
    double value = 0;
    double weight = 0;

    void add(const TripletD& from, double more) {
        offset += from;
        value += more;
        ++weight;
    }
    void operator+=(const Sample& o) {
        offset += o.offset;
        value += o.value;
        weight += o.weight;
    }
};

// Where a mesh touches others. The elements on all sides make the gradient there, as within a mesh.
struct JointSums {
    std::vector<int> nodes;        // ascending
    std::vector<Sample> samples;   // sums of the values around each
    std::vector<WeightedSum> sums; // of the slopes around each
};

} // namespace yol
