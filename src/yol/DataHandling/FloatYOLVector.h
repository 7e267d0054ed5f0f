#pragma once

#include "yol/DataHandling/SharedArray.h"
#include "yol/DataHandling/Triplet.h"

#include <initializer_list>
#include <string>

namespace yol {

// A list of floats, wherever they lie: contiguous (FloatYOLVectorConcrete) or one component of a list of triplets
// (FloatYOLVectorComponent). Hot loops take data() and stride() once: value i is data()[i * stride()].
class FloatYOLVector {
  public:
    virtual ~FloatYOLVector() = default;

    size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    float operator[](size_t i) const { return data_[i * stride_]; }
    float& operator[](size_t i) { return data_[i * stride_]; }
    const float* data() const { return data_; }
    float* data() { return data_; }
    unsigned stride() const { return stride_; }

    // New entries are 0. Views refuse all three with internal::error.
    virtual void resize(size_t size);
    virtual void push_back(float value);
    virtual void clear();

    // Over the defined values; UNDEFINED when there are none.
    float getMin() const;
    float getSum() const;

    std::string toString(int precision) const; // values with one blank between them

  protected:
    FloatYOLVector() = default;
    FloatYOLVector(const FloatYOLVector&) = default;
    FloatYOLVector& operator=(const FloatYOLVector&) = default;

    float* data_ = nullptr;
    size_t size_ = 0;
    unsigned stride_ = 1;
};

// A list that owns its floats.
class FloatYOLVectorConcrete : public FloatYOLVector {
  public:
    FloatYOLVectorConcrete() = default;
    explicit FloatYOLVectorConcrete(size_t size) { resize(size); }
    FloatYOLVectorConcrete(size_t size, float value);
    FloatYOLVectorConcrete(std::initializer_list<float> values) : FloatYOLVectorConcrete(std::vector<float>(values)) {}
    FloatYOLVectorConcrete(std::vector<float>&& values) { adopt(std::move(values)); }
    FloatYOLVectorConcrete(FieldValues&& values) { adopt(std::move(values)); }
    explicit FloatYOLVectorConcrete(const FloatYOLVector& o);
    FloatYOLVectorConcrete(const FloatYOLVectorConcrete& o) : FloatYOLVector(o), values_(o.values_) { sync(); }
    FloatYOLVectorConcrete(FloatYOLVectorConcrete&& o) noexcept { swap(o); }
    FloatYOLVectorConcrete& operator=(FloatYOLVectorConcrete o) noexcept {
        swap(o);
        return *this;
    }

    void resize(size_t size) override;
    void push_back(float value) override;
    void clear() override;
    void reserve(size_t capacity);
    void swap(FloatYOLVectorConcrete& o) noexcept;
    void adopt(std::vector<float>&& values); // takes over the memory
    void adopt(FieldValues&& values);
    // Becomes a part of another list: both show the same values until one of them changes its size.
    void share(const FloatYOLVectorConcrete& whole, size_t offset, size_t size);

    float* begin() { return data_; }
    float* end() { return data_ + size_; }
    const float* begin() const { return data_; }
    const float* end() const { return data_ + size_; }

  private:
    void sync();

    SharedArray<float> values_;
};

// What a list of values amounts to. Without defined values all is UNDEFINED.
struct ValueSummary {
    float min = UNDEFINED;
    float max = UNDEFINED;
    float sum = UNDEFINED; // formed in double
};
ValueSummary summarise(const FloatYOLVector& values);

} // namespace yol
