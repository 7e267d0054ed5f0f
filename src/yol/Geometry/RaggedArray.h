/*
 * Stores lists back to back in one array and the places where they begin in another. Offsets are
 * set only as far as `made_`: lists beyond read as empty, and setLength() fills the gap up to its
 * own. A new length moves the values behind it, so spans taken earlier must not be used
 * afterwards.
 */
#pragma once

#include "yol/DataHandling/SharedArray.h"

#include <cstdint>
#include <span>

namespace yol {

// A list of lists in two flat arrays. Lists are given their lengths in ascending order; changing an earlier one later
// moves all that follow.
template <class T>
class RaggedArray {
  public:
    size_t size() const { return size_; }
    void resize(size_t size) {
        // The offset at `size` is still set here, and tells where the remaining values end.
        if (size < made_) {
            made_ = size;
            values_.resize(static_cast<size_t>(offsets_[size]));
        }
        offsets_.resize(size + 1);
        size_ = size;
    }

    std::span<const T> operator[](size_t i) const {
        return i < made_ ? std::span(values_.data() + offsets_[i], length(i)) : std::span<const T>();
    }
    std::span<T> operator[](size_t i) {
        return i < made_ ? std::span(values_.data() + offsets_[i], length(i)) : std::span<T>();
    }

    // New values are `value`.
    void setLength(size_t i, size_t length, T value) {
        if (i >= made_) {
            const auto end = static_cast<int64_t>(values_.size());
            for (size_t k = made_; k <= i; ++k)
                offsets_[k] = end;
            offsets_[i + 1] = end;
            made_ = i + 1;
        }
        const size_t old = this->length(i);
        if (length == old)
            return;
        const auto oldEnd = static_cast<size_t>(offsets_[i + 1]), tail = values_.size() - oldEnd;
        if (length > old) {
            const size_t wanted = values_.size() + (length - old);
            if (wanted > reserved_)
                values_.reserve(reserved_ = 2 * wanted);
            values_.resize(wanted);
        }
        // Taken after the resizing, which may move the values. They are moved as raw bytes, so T
        // must be trivially copyable. With lengths 2 and 3, setting the first to 4 moves three
        // values from 2 to 4, fills 2 and 3, and turns the offsets 0, 2, 5 into 0, 4, 7.
        T* const end = values_.data() + oldEnd;
        std::memmove(static_cast<void*>(end + length - old), end, tail * sizeof(T));
        if (length < old)
            values_.resize(values_.size() - (old - length));
        else
            std::fill(end, end + (length - old), value);
        for (size_t k = i + 1; k <= made_; ++k)
            offsets_[k] += static_cast<int64_t>(length) - static_cast<int64_t>(old);
    }

    const SharedArray<T>& values() const { return values_; }
    SharedArray<T>& values() { return values_; }

  private:
    size_t length(size_t i) const { return static_cast<size_t>(offsets_[i + 1] - offsets_[i]); }

    SharedArray<int64_t> offsets_{1};
    SharedArray<T> values_;
    size_t size_ = 0;
    size_t made_ = 0; // lists from here on are empty, their offsets unset
    size_t reserved_ = 0;
};

} // namespace yol
