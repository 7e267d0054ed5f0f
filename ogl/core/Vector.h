/*
 * Small value types for points, colours and bounding boxes, with the arithmetic on them. Packed
 * coordinate arrays can be viewed as points without copying, which depends on a point being
 * exactly three floats. Boxes begin inside out and grow as points are added.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <span>
#include <vector>

struct Vec3f {
    float x = 0, y = 0, z = 0;

    friend Vec3f operator+(Vec3f a, Vec3f b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vec3f operator-(Vec3f a, Vec3f b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vec3f operator-(Vec3f a) { return {-a.x, -a.y, -a.z}; }
    friend Vec3f operator*(float s, Vec3f a) { return {s * a.x, s * a.y, s * a.z}; }
    friend bool operator==(Vec3f, Vec3f) = default;
};

inline float dot(Vec3f a, Vec3f b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
// Right-handed: x cross y gives z.
inline Vec3f cross(Vec3f a, Vec3f b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(Vec3f a) {
    return std::sqrt(dot(a, a));
}
// The zero vector stays zero.
inline Vec3f normalised(Vec3f a) {
    const float l = length(a);
    return l > 0 ? (1 / l) * a : a;
}

// Arrays of packed coordinates, seen as points.
inline std::span<const Vec3f> asPoints(std::span<const float> packed) {
    // Padding in Vec3f would shift each point after the first.
    static_assert(sizeof(Vec3f) == 3 * sizeof(float));
    return {reinterpret_cast<const Vec3f*>(packed.data()), packed.size() / 3};
}
// Writes go to the vector itself; the view is void once the vector reallocates. Left-over numbers
// are dropped: 7 floats give 2 points.
inline std::span<Vec3f> asPoints(std::vector<float>& packed) {
    return {reinterpret_cast<Vec3f*>(packed.data()), packed.size() / 3};
}

struct Rgba {
    uint8_t r = 255, g = 255, b = 255, a = 255;
    friend bool operator==(Rgba, Rgba) = default;
};

// Stands for "no value" wherever a colour value is optional.
constexpr float unsetValue = std::numeric_limits<float>::max();

// The reversed limits let the first point added become both corners.
struct Box {
    Vec3f min{unsetValue, unsetValue, unsetValue};
    Vec3f max{-unsetValue, -unsetValue, -unsetValue};

    // A single point is not empty; a limit that isn't a number makes the box empty.
    bool isEmpty() const { return !(min.x <= max.x && min.y <= max.y && min.z <= max.z); }
    Vec3f centre() const { return 0.5f * (min + max); }
    float largestExtent() const { return isEmpty() ? 0 : std::max({max.x - min.x, max.y - min.y, max.z - min.z}); }
    // Corner 0 to 7: bit 0 picks the larger x, bit 1 y, bit 2 z.
    Vec3f corner(int i) const { return {i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z}; }
    void add(Vec3f p) {
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    }
    void add(const Box& other) {
        // The reversed corners of an empty box would otherwise blow this one up to the whole float
        // range.
        if (!other.isEmpty()) {
            add(other.min);
            add(other.max);
        }
    }
};
