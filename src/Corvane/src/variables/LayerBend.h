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
    TripletD flatten(const TripletD& offset) const { return offset - across() * heightAt(offset); }
    // How far the layer there lies above the tangent of the point's. Those around a bore are bent less farther from it.
    double heightAt(const TripletD& offset) const { return measure(offset).height; }
    TripletD slopeOfHeight(const TripletD& offset) const {
        const auto [turn, bend, part, root, height] = measure(offset);
        return (turn * 2 - (turnTo(turn) - across() * (part * bend)) * (height / root) + across() * (bend * height)) *
               (1 / (part + root));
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
                     part = std::max(1 - bend * offset.dot(across()), 0.5), root = std::sqrt(part * part + square);
        return {turn, bend, part, root, twice / (part + root)};
    }

    Triplet across_;
    bool isBent_ = false;
    float most_ = 0;               // that it turns by, per length
    std::array<Triplet, 3> turns_; // per length; symmetric
};

} // namespace yol
