#pragma once

#include <string>

namespace yol {

// How an object is moved for display only: mirrored, shifted, turned. The texts are those of the command language.
struct TransformBase {
    virtual ~TransformBase() = default;
    bool operator==(const TransformBase&) const = default;

    std::string reflection = "OFF"; // or three points of the mirror plane, nine numbers
    std::string translation = "0 0 0";
    std::string rotationAxis = "0 0 0 0 0 1"; // two points
    float rotationAngle = 0;                  // degrees
};

struct ObjectTransform : TransformBase {
    bool isEnabled() const { return enabled; }
    bool operator==(const ObjectTransform&) const = default;

    std::string scale = "1 1 1";
    bool enabled = true;
};

// Copies of an object, each moved on by one more step.
struct InstanceTransform : TransformBase {
    bool isEnabled() const { return copies > 1 || reflection != "OFF"; }
    bool operator==(const InstanceTransform&) const = default;

    int copies = 1;
};

struct TransformInfo {
    // Lines that follow the flow: seen in turbo coordinates, a piece that jumps by more than half a turn is left out.
    bool isStreamline = false;
};

} // namespace yol
