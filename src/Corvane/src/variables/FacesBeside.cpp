/*
 * Finds, for a point and its normal, the nearest fitting face among several surfaces. The
 * constructor numbers the faces of each surface and prepares the search trees; `find` then asks
 * one surface after another and narrows its reach with each hit.
 */
#include "Corvane/src/variables/FacesBeside.h"

#include "yol/Geometry/Geometry.h"

namespace yol {

FacesBeside::FacesBeside(std::span<Geometry* const> surfaces) : surfaces_(surfaces.begin(), surfaces.end()) {
    for (const Geometry* surface : surfaces) {
        // Starts with a 0, then adds up the sizes: sets of 10 and 5 faces give 0, 10, 15, so face
        // 3 of the second set is 13.
        std::vector<int>& firsts = firstFaces_.emplace_back(1);
        for (const ShapeSet* set : surface->getFaceSets())
            firsts.push_back(firsts.back() + int(set->size()));
        surface->getFaceTree(); // before many threads search
    }
}

FaceOfSeveral FacesBeside::find(const Triplet& point, const Triplet& normal, double beside, double along) const {
    FaceOfSeveral found;
    Triplet place;
    std::vector<float> weights;
    double reach = std::hypot(beside, along);
    for (size_t i = 0; i < surfaces_.size(); ++i) {
        const shapeIndex there = surfaces_[i]->findNearestFaceAgainst(-normal, float(reach), point, place, weights);
        const Triplet way = place - point;
        const float height = way.dot(normal);
        // Of two faces equally far off, the one of the earlier surface stays.
        if (!there.isValid() || std::abs(height) > beside || (way - normal * height).length() > along ||
            (found.surface >= 0 && way.length() >= reach))
            continue;
        found = {int(i), firstFaces_[i][size_t(there.first)] + there.second};
        reach = way.length();
        if (reach == 0)
            break;
    }
    return found;
}

} // namespace yol
