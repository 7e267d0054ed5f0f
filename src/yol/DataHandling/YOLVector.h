#pragma once

#include <vector>

namespace yol {

// A standard vector that may be derived from and deleted through this class.
template <class T>
class YOLVector : public std::vector<T> {
  public:
    using std::vector<T>::vector;
    YOLVector() = default;
    YOLVector(const YOLVector&) = default;
    YOLVector(YOLVector&&) noexcept = default;
    YOLVector(std::vector<T> values) : std::vector<T>(std::move(values)) {}
    YOLVector& operator=(const YOLVector&) = default;
    YOLVector& operator=(YOLVector&&) noexcept = default;
    virtual ~YOLVector() = default;
};

using IntYOLVector = YOLVector<int>;

} // namespace yol
