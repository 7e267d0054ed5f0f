#pragma once

#include <algorithm>
#include <cmath>

namespace yol {

// How values lie along a colour map, from 0 to 1. Plots and their legends both ask here, so that they agree.
class ColourScale {
  public:
    ColourScale(double min, double max, bool isLogarithmic)
        : isLogarithmic_(isLogarithmic), low_(scaled(min)), range_(scaled(max) - low_) {}

    float getPlace(double value) const {
        if (isLogarithmic_ && value <= 0) // below every range
            return 0;
        return range_ == 0 ? 0.5f : static_cast<float>(std::clamp((scaled(value) - low_) / range_, 0., 1.));
    }
    // Whose place lies midway between those of the two.
    static float getMiddle(double low, double high, bool isLogarithmic) {
        return static_cast<float>(isLogarithmic ? std::sqrt(low * high) : (low + high) / 2);
    }

  private:
    double scaled(double value) const { return isLogarithmic_ ? std::log(value) : value; }

    bool isLogarithmic_;
    double low_, range_;
};

} // namespace yol
