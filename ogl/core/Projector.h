#pragma once

#include "ogl/core/BigVector.h"
#include "ogl/core/Graphics.h"
#include "ogl/core/Rasteriser.h"

// Takes the points of one drawing from the model to the window, for back ends that draw without a graphics card.
class Projector {
  public:
    // Window coordinates count from the corner of `pass`. Lines along a clip plane have some slack.
    Projector(const Graphics&, const Graphics::PixelRect& pass, std::array<float, 2> slack = {});

    BigVector<Rasteriser::Corner> points;
    // Bits: 1 too near to the eye, 2 and 4 behind a clip plane, 8 and 16 by more than the slack.
    BigVector<uint8_t> outside;
    bool isWholeLine(uint32_t from, uint32_t to) const { return ((outside[from] | outside[to]) & ~6) == 0; }
    bool isHiddenLine(uint32_t from, uint32_t to) const { return (outside[from] & outside[to] & ~6) != 0; }

    void project(std::span<const Vec3f> positions);

    struct Part {
        std::vector<Rasteriser::Corner> corners;
        std::vector<Rasteriser::Attributes> attributes;
    };
    // The visible part of a triangle or line of which some corners are outside.
    Part clipped(std::span<const Vec3f> positions, std::span<const Rasteriser::Attributes> attributes) const;

    bool isPerspective() const { return isPerspective_; }
    const Matrix4& modelView() const { return modelView_; }

  private:
    Matrix4 modelView_, projection_, all_;
    const std::array<std::optional<std::array<double, 4>>, 2>& planes_;
    std::array<std::array<double, 4>, 2> modelPlanes_{};
    std::array<float, 2> slack_;
    double halfWidth_, halfHeight_, centreX_, centreY_;
    bool isPerspective_;
};
