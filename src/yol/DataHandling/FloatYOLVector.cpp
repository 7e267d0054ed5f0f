/*
 * Gives float vectors their behaviour in two forms: a view that reads values at a stride and
 * refuses to change size, and a concrete vector with storage of its own. The concrete one reads
 * through a pointer and a size that mirror its storage, so whatever changes the storage must renew
 * them. Minimum and sum come from one parallel pass that skips undefined values.
 */
#include "FloatYOLVector.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/parallelFor.h"

#include <cstdio>

namespace yol {
namespace {

[[noreturn]] void refuse(const CodePlace& place = CodePlace::current()) {
    throw internal::error("A view onto other values cannot change its size.", place);
}

} // namespace

void FloatYOLVector::resize(size_t) {
    refuse();
}

void FloatYOLVector::push_back(float) {
    refuse();
}

void FloatYOLVector::clear() {
    refuse();
}

// Each call goes through all the values again, as no result is kept. To get several figures, call
// summarise once.
float FloatYOLVector::getMin() const {
    return summarise(*this).min;
}

float FloatYOLVector::getSum() const {
    return summarise(*this).sum;
}

std::string FloatYOLVector::toString(int precision) const {
    std::string text;
    char number[400];
    for (size_t i = 0; i < size_; ++i) {
        if (i > 0)
            text += ' ';
        // The clamp keeps the text far shorter than the buffer, so the returned length is what was
        // really written and append stays within it.
        text.append(number, std::snprintf(number, sizeof number, "%.*g", std::clamp(precision, 0, 50), (*this)[i]));
    }
    return text;
}

FloatYOLVectorConcrete::FloatYOLVectorConcrete(size_t size, float value) {
    resize(size);
    std::fill(begin(), end(), value);
}

// Packs strided values closely: with stride 3, element 2 comes from from[6]. The resize must come
// first, as the threads write through data_, each to its own range.
FloatYOLVectorConcrete::FloatYOLVectorConcrete(const FloatYOLVector& o) {
    resize(o.size());
    const float* from = o.data();
    const size_t stride = o.stride();
    parallelFor(size_, 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            data_[i] = from[i * stride];
    });
}

// Must follow every change of values_, which may move the storage and leave data_ pointing at the
// old place.
void FloatYOLVectorConcrete::sync() {
    data_ = values_.data();
    size_ = values_.size();
}

void FloatYOLVectorConcrete::resize(size_t size) {
    values_.resize(size);
    sync();
}

void FloatYOLVectorConcrete::push_back(float value) {
    values_.push_back(value);
    sync();
}

void FloatYOLVectorConcrete::clear() {
    values_.clear();
    sync();
}

// The size stays, but the storage may move.
void FloatYOLVectorConcrete::reserve(size_t capacity) {
    values_.reserve(capacity);
    sync();
}

void FloatYOLVectorConcrete::swap(FloatYOLVectorConcrete& o) noexcept {
    values_.swap(o.values_);
    sync();
    o.sync();
}

void FloatYOLVectorConcrete::adopt(std::vector<float>&& values) {
    values_.adopt(std::move(values));
    sync();
}

void FloatYOLVectorConcrete::adopt(FieldValues&& values) {
    values_.adopt(std::move(values));
    sync();
}

void FloatYOLVectorConcrete::share(const FloatYOLVectorConcrete& whole, size_t offset, size_t size) {
    values_.share(whole.values_, offset, size);
    sync();
}

ValueSummary summarise(const FloatYOLVector& values) {
    struct Part {
        float min = FLT_MAX, max = -FLT_MAX;
        double sum = 0;
    };
    constexpr size_t grain = 1 << 16;
    const float* data = values.data();
    const size_t stride = values.stride();
    // Rounded up, so 100000 values get two parts. Each range fills the part numbered begin /
    // grain, which needs no lock as long as ranges start at multiples of grain.
    std::vector<Part> parts((values.size() + grain - 1) / grain);
    parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
        Part part;
        for (size_t i = begin; i < end; ++i)
            if (const float v = data[i * stride]; isDefined(v)) {
                part.min = std::min(part.min, v);
                part.max = std::max(part.max, v);
                part.sum += v;
            }
        parts[begin / grain] = part;
    });
    Part all;
    for (const Part& part : parts) {
        all.min = std::min(all.min, part.min);
        all.max = std::max(all.max, part.max);
        all.sum += part.sum;
    }
    // Without a defined value the limits keep their starting values, minimum above maximum.
    if (all.min > all.max)
        return {};
    return {all.min, all.max, static_cast<float>(all.sum)};
}

} // namespace yol
