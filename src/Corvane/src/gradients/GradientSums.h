#pragma once

#include "Corvane/src/sides/LinearFit.h"
#include "yol/DataHandling/WeightedSum.h"

#include <algorithm>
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

// The values around a vertex, each times its part of a surface that lies around the vertex, amid the elements. The same
// sums of the places tell what the shape does to them, so the slope is exact for linear fields.
struct SurfaceSums {
    Sample around;
    TripletD area; // 0 where the surface is closed
    TripletD ofValues;
    TripletD ofPlaces[3]; // by their coordinates
    double share = 0;     // how much the slope that findSlope is given counts in any case

    void add(const TripletD& part, const TripletD& from, double value) {
        around.add(from, value);
        area += part;
        ofValues += part * value;
        for (int axis = 0; axis < 3; ++axis)
            ofPlaces[axis] += part * from[axis];
    }
    void operator+=(const SurfaceSums& o) {
        around += o.around;
        area += o.area;
        ofValues += o.ofValues;
        for (int axis = 0; axis < 3; ++axis)
            ofPlaces[axis] += o.ofPlaces[axis];
        share = std::max(share, o.share);
    }
    // On the side of a mesh the surface is open: there `known` tells how the field goes on to the side.
    Triplet findSlope(const Triplet& known) const;
};

// Where a mesh touches others. The elements on all sides make the gradient there, as within a mesh.
struct JointSums {
    std::vector<int> nodes;            // ascending
    std::vector<Sample> samples;       // sums of the values around each
    std::vector<WeightedSum> sums;     // of the slopes around each
    std::vector<SurfaceSums> surfaces; // around each; none where the slopes are all
    // What lies beyond other nodes, behind faces that don't match. It counts as much as what is on this side.
    std::vector<std::pair<int, Sample>> beyond;

    Triplet findSlope(size_t node) const {
        const Triplet mean = sums[node].mean();
        return surfaces.empty() ? mean : surfaces[node].findSlope(mean);
    }
};

} // namespace yol
