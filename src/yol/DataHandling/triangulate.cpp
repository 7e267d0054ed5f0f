/*
 * Cuts a polygonal face into triangles of corner numbers. triangulate chooses between a fan around
 * corner 0, a cheapest cut for small bent faces (cutBent) and ear cutting for the rest
 * (cutConcave). The tests measure against the sum from findNormal, which isn't scaled to length
 * one, so limits and costs carry its length along. No state outlives a call.
 */
#include "yol/DataHandling/triangulate.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace yol {

namespace {

using Corners = std::span<const Triplet>;
using Triangles = std::vector<std::array<uint32_t, 3>>;

Triplet findArea(const Triplet& a, const Triplet& b, const Triplet& c) {
    return (b - a).cross(c - a);
}

Triplet findNormal(Corners p) {
    Triplet normal;
    // In a concave face some of these triangles turn the other way and subtract, so the sum keeps
    // the face's own direction.
    for (size_t i = 2; i < p.size(); ++i)
        normal += findArea(p[0], p[i - 1], p[i]);
    return normal;
}

bool isConvex(Corners p) {
    const Triplet normal = findNormal(p);
    for (size_t i = 0; i < p.size(); ++i) {
        const Triplet &a = p[i], &b = p[(i + 1) % p.size()], &c = p[(i + 2) % p.size()];
        if ((b - a).cross(c - b).dot(normal) < 0)
            return false;
    }
    return true;
}

// Of all cuts the one whose triangles have the least area, each counted the more the steeper it stands on the face.
void cutBent(Corners p, Triangles& triangles) {
    const auto findCost = [&, normal = findNormal(p)](uint32_t a, uint32_t b, uint32_t c) {
        const Triplet area = findArea(p[a], p[b], p[c]);
        const float seen = area.dot(normal);
        // But for a constant factor this is the area divided by the cosine of the slant: at 60
        // degrees a triangle counts double. Upright or turned over, it costs infinity.
        return seen > 0 ? area.dot(area) / seen : std::numeric_limits<float>::infinity();
    };
    struct Part {
        float cost = 0;
        uint32_t middle = 0; // the third corner of the triangle at its open side
    };
    const auto n = uint32_t(p.size());
    std::vector<Part> parts(n * n); // from one corner to another
    // Narrow parts come first, since each wider one adds up the costs of two narrower ones;
    // neighbours cost 0.
    for (uint32_t width = 2; width < n; ++width)
        for (uint32_t from = 0, to = width; to < n; ++from, ++to) {
            // The middle is a usable corner from the start, as all cuts may cost infinity.
            Part& best = parts[from * n + to] = {std::numeric_limits<float>::infinity(), from + 1};
            for (uint32_t i = from + 1; i < to; ++i)
                if (const float cost = parts[from * n + i].cost + parts[i * n + to].cost + findCost(from, i, to);
                    cost < best.cost)
                    best = {cost, i};
        }
    triangles.push_back({0, parts[n - 1].middle, n - 1});
    // The list is its own queue: with 5 corners, {0, 2, 4} adds {0, 1, 2} and {2, 3, 4}. Each
    // entry is copied, as push_back may move the list.
    for (size_t i = 0; i < triangles.size(); ++i) {
        const auto [from, middle, to] = triangles[i];
        for (const auto& [a, b] : {std::pair(from, middle), {middle, to}})
            if (b - a > 1)
                triangles.push_back({a, parts[a * n + b].middle, b});
    }
}

// Cuts off ears: corners that bend outwards and whose triangle holds no other corner.
void cutConcave(Corners p, Triangles& triangles) {
    std::vector<uint32_t> ring(p.size());
    std::iota(ring.begin(), ring.end(), 0u);
    const auto side = [&, normal = findNormal(p)](uint32_t a, uint32_t b, uint32_t c) {
        return findArea(p[a], p[b], p[c]).dot(normal);
    };
    const auto isEar = [&](size_t i) {
        const size_t m = ring.size();
        const uint32_t a = ring[(i + m - 1) % m], b = ring[i], c = ring[(i + 1) % m];
        return side(a, b, c) > 0 && std::ranges::none_of(ring, [&](uint32_t q) {
                   return q != a && q != b && q != c && side(a, b, q) >= 0 && side(b, c, q) >= 0 && side(c, a, q) >= 0;
               });
    };
    while (ring.size() > 3) {
        size_t ear = 0;
        while (ear < ring.size() && !isEar(ear))
            ++ear;
        ear = ear < ring.size() ? ear : 0; // a polygon that crosses itself: any cut will do
        const size_t m = ring.size();
        triangles.push_back({ring[(ear + m - 1) % m], ring[ear], ring[(ear + 1) % m]});
        ring.erase(ring.begin() + std::ptrdiff_t(ear));
    }
    triangles.push_back({ring[0], ring[1], ring[2]});
}

} // namespace

bool isFlat(Corners p) {
    constexpr float slightly = 1e-3f; // of the face's width
    const Triplet normal = findNormal(p);
    // For a flat face size is twice the area, its root is about the width, and each dot product is
    // a distance times size. A unit square has size 2, so a corner may lie about 0.0014 off.
    const float size = normal.length(), most = slightly * size * std::sqrt(size);
    return std::ranges::all_of(p, [&](const Triplet& q) { return std::fabs((q - p[0]).dot(normal)) <= most; });
}

bool isFan(Corners p) {
    return isConvex(p) && (p.size() <= 4 || isFlat(p));
}

void triangulate(Corners p, Triangles& triangles) {
    constexpr size_t mostBent = 100, mostConcave = 1000; // corners; more would take too long
    triangles.clear();
    // Beyond 1000 corners even a concave face gets the fan; fewer than three corners give no
    // triangles.
    if (p.size() <= 3 || p.size() > mostConcave || isFan(p))
        for (uint32_t i = 2; i < p.size(); ++i)
            triangles.push_back({0, i - 1, i});
    else if (p.size() > 4 && p.size() <= mostBent && !isFlat(p))
        cutBent(p, triangles);
    else
        cutConcave(p, triangles);
}

size_t findFirstCorner(Corners corners) {
    if (corners.size() != 4)
        return 0;
    const Triplet aslant(0.53f, 0.41f, 0.29f); // hardly any edge is upright to it
    const auto first = std::ranges::min_element(corners, {}, [&](const Triplet& corner) { return corner.dot(aslant); });
    // Corners 0 and 2 lie on one diagonal, 1 and 3 on the other, so a lowest corner 3 gives 1.
    return size_t(first - corners.begin()) % 2;
}

} // namespace yol
