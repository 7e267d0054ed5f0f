#pragma once

#include <cstdint>

namespace yol {

// Thins out a long list, such as the vectors of a plot: by a factor, or to a largest number. Two passes over lists of
// the same length choose the same items.
//
//     reduction.initialize(count);
//     for (...) if (reduction.useThisItem()) ...
class ReductionUtility {
  public:
    ReductionUtility() = default;
    ReductionUtility(bool maxMode, float factor, int maximum) : maxMode_(maxMode), factor_(factor), maximum_(maximum) {}
    virtual ~ReductionUtility() = default;
    ReductionUtility(const ReductionUtility&) = default;
    ReductionUtility& operator=(const ReductionUtility&) = default;

    void setReductionOrMaxNum(bool maxMode) { maxMode_ = maxMode; }    // true: by the largest number
    void setReductionFactor(const float& factor) { factor_ = factor; } // 2 keeps every second item; below 1 is 1
    void setMaxNumber(const int& maximum) { maximum_ = maximum; }

    void initialize(int itemCount);
    bool useThisItem() {
        const std::int64_t item = next_++;
        if (maxMode_)
            return count_ <= maximum_ || (item + 1) * maximum_ / count_ != item * maximum_ / count_;
        return item == 0 || std::int64_t(double(item) / step_) != std::int64_t(double(item - 1) / step_);
    }

  private:
    bool maxMode_ = false;
    float factor_ = 1;
    std::int64_t maximum_ = INT32_MAX;
    std::int64_t count_ = 0;
    std::int64_t next_ = 0;
    double step_ = 1;
};

} // namespace yol
