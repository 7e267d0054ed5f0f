#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <span>

namespace yol {

// How the layers of cells around a point are bent, as they are when they follow a round side of the mesh. Cells beside
// each other then lie below the tangent by more than a thin layer is high.
class LayerBend {
  public:
    LayerBend() = default; // flat
    // From places on the side, as seen from the point.
    LayerBend(std::span<const TripletD> side, const TripletD& about); // the way across

    TripletD across() const { return TripletD(across_); } // the layer of the point, of length 1, or 0 when it is flat
    TripletD flatten(const TripletD& offset, double lift = 0) const {
        return offset - across() * heightAt(offset, lift);
    }
    // From now on depths are counted so that what flows through all layers, as heat does, has the same slope in each,
    // though it has less room in smaller ones.
    void countByArea();
    // How far the layer there lies above the tangent of the point's. Those around a bore are bent less farther from it.
    double heightAt(const TripletD& offset, double lift = 0) const { // see ValueAt
        const double inSpace = offset.dot(across());
        return inSpace - countDepth(inSpace + lift - measure(offset).height);
    }
    // From the middle of an element, whose sides are flat, to that of its layer.
    double liftOf(std::span<const TripletD> corners) const;
    TripletD slopeOfHeight(const TripletD& offset) const {
        const auto [turn, bend, part, root, height] = measure(offset);
        const TripletD slope =
            (turn * 2 - (turnTo(turn) - across() * (part * bend)) * (height / root) + across() * (bend * height)) *
            (1 / (part + root));
        return across() - (across() - slope) * (1 / areaAt(offset.dot(across()) - height));
    }
    // By how much the way across turns up to there.
    TripletD turnTo(const TripletD& offset) const {
        return {TripletD(turns_[0]).dot(offset), TripletD(turns_[1]).dot(offset), TripletD(turns_[2]).dot(offset)};
    }
    bool isBent() const { return isBent_; }
    double size() const { return turns_[0].dot(turns_[0]) + turns_[1].dot(turns_[1]) + turns_[2].dot(turns_[2]); }

  private:
    struct Layer {
        TripletD turn;
        double bend, part, root, height;
    };
    Layer measure(const TripletD& offset) const {
        const TripletD turn = turnTo(offset);
        const double twice = offset.dot(turn), square = turn.dot(turn),
                     bend = std::copysign(std::min(square, most_ * std::abs(twice)), twice) /
                            std::max(std::abs(twice), DBL_MIN),
                     part = std::max(1 - bend * offset.dot(across()), 0.25), root = std::sqrt(part * part + square);
        return {turn, bend, part, root, twice / (part + root)};
    }
    double areaAt(double depth) const { // of a layer, as a part of the point's
        return std::max(1 - depth * (sum_ - depth * product_), 0.25);
    }
    double countDepth(double depth) const {
        if (sum_ == 0)
            return depth;
        const double half = areaAt(depth / 2), whole = areaAt(depth);
        return depth * (half * whole + 4 * whole + half) / (6 * half * whole);
    }

    Triplet across_;
    bool isBent_ = false;
    float most_ = 0;               // that it turns by, per length
    std::array<Triplet, 3> turns_; // per length; symmetric
    float sum_ = 0, product_ = 0;  // of the largest turns along the layer, where areas count
};

} // namespace yol
