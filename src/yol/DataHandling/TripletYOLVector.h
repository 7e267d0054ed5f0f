#pragma once

#include "yol/DataHandling/FloatYOLVector.h"

namespace yol {

// A list of points or vector values: contiguous triplets, which are also flat x, y, z floats.
class TripletYOLVector {
  public:
    TripletYOLVector() = default;
    explicit TripletYOLVector(size_t size) : values_(size) {} // zeros
    TripletYOLVector(size_t size, const Triplet& value);
    TripletYOLVector(std::initializer_list<Triplet> values) { values_.assign(values.begin(), values.size()); }

    size_t size() const { return values_.size(); }
    bool empty() const { return values_.empty(); }
    Triplet& operator[](size_t i) { return values_[i]; }
    const Triplet& operator[](size_t i) const { return values_[i]; }
    Triplet* data() { return values_.data(); }
    const Triplet* data() const { return values_.data(); }
    Triplet* begin() { return values_.begin(); }
    Triplet* end() { return values_.end(); }
    const Triplet* begin() const { return values_.begin(); }
    const Triplet* end() const { return values_.end(); }

    void push_back(const Triplet& value) { values_.push_back(value); }
    void reserve(size_t capacity) { values_.reserve(capacity); }
    void resize(size_t size) { values_.resize(size); } // new entries are 0
    void clear() { values_.clear(); }
    void swap(TripletYOLVector& o) noexcept { values_.swap(o.values_); }
    // Becomes a part of another list: both show the same values until one of them changes its size.
    void share(const TripletYOLVector& whole, size_t offset, size_t size) {
        values_.share(whole.values_, offset, size);
    }

    // Takes flat coordinates x, y, z, x … without a copy. A rest of one or two numbers throws
    // data::invalid.
    void redefine(std::vector<float>&& coordinates);
    void redefine(FieldValues&& coordinates);

    // Smallest and largest by component, over the defined triplets; UNDEFINED when there are none.
    Triplet getMinExtents() const;
    Triplet getMaxExtents() const;

    const std::shared_ptr<Triplet>& memory() const { return values_.memory(); }

  private:
    SharedArray<Triplet> values_;
};

ValueSummary summariseLengths(const TripletYOLVector& list);

// The box around points; undefined without any.
struct Extents {
    Triplet min = Triplet::undefined();
    Triplet max = Triplet::undefined();

    void add(const Extents& other);
    float diagonal() const { return (max - min).length(); }
};
Extents getExtents(const TripletYOLVector& points);
bool overlap(const Extents& one, const Extents& other); // or nearly

// One component of a list of triplets, without a copy: writing to it writes to the list. It keeps the memory of the
// list as it was when the view was made, also when the list grows or goes.
class FloatYOLVectorComponent : public FloatYOLVector {
  public:
    FloatYOLVectorComponent(const TripletYOLVector& list, int component);

  private:
    std::shared_ptr<Triplet> memory_;
};

} // namespace yol
