#pragma once

#include <compare>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// How the frame moves from which a domain sees its flow. The one that stands still comes first, then the slowest.
//
// In the joint of domains whose frames move differently, an object shows what the first one sees, however it looks for
// its values: else a velocity would depend on the kind of object.
struct DomainFrame {
    static DomainFrame find(const std::string& domain); // or a copy of it. Solids have no flow, and count as at rest

    float turning = 0, travelling = 0; // in rad/s and m/s
    float ways[9] = {};                // tell apart those that are equally fast
    std::partial_ordering operator<=>(const DomainFrame&) const = default;
};

// Puts the meshes of a case's domains in that order. Gives for each how many of the first ones precede it, none where
// all frames are one. Those of several cases stay as they are.
std::vector<size_t> sortByFrames(std::vector<const Geometry*>& meshes);

} // namespace yol
