#pragma once

#include "yol/Utilities/FieldValues.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <type_traits>
#include <vector>

namespace yol {

// Zero-filled memory for a large list. Big blocks come as untouched pages, so that the parallel loop that fills them
// is the first to touch them.
std::shared_ptr<void> allocateZeroed(size_t bytes);
// Moves a large block that came from elsewhere into large pages, where the system can do that.
void useLargePages(void* memory, size_t bytes);

// The storage of the large lists: a growing array whose memory views may share. A view keeps the memory that it was
// made from, whatever happens to the array later. New entries are 0.
template <class T>
class SharedArray {
    static_assert(std::is_trivially_copyable_v<T>);

  public:
    SharedArray() = default;
    explicit SharedArray(size_t size) { resize(size); }
    SharedArray(const SharedArray& o) { assign(o.data(), o.size()); }
    SharedArray(SharedArray&& o) noexcept { swap(o); }
    SharedArray& operator=(SharedArray o) noexcept {
        swap(o);
        return *this;
    }

    size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    T* data() { return data_.get(); }
    const T* data() const { return data_.get(); }
    T& operator[](size_t i) { return data_.get()[i]; }
    const T& operator[](size_t i) const { return data_.get()[i]; }
    T* begin() { return data(); }
    T* end() { return data() + size_; }
    const T* begin() const { return data(); }
    const T* end() const { return data() + size_; }

    void push_back(T value) {
        if (size_ == capacity_)
            reserve(std::max<size_t>(16, 2 * capacity_));
        data_.get()[size_++] = value;
    }
    void resize(size_t size) {
        if (size > capacity_)
            reserve(size);
        else if (size > size_)
            std::memset(static_cast<void*>(data() + size_), 0, (size - size_) * sizeof(T));
        size_ = size;
    }
    void reserve(size_t capacity) {
        if (capacity <= capacity_)
            return;
        auto memory = std::static_pointer_cast<T>(allocateZeroed(capacity * sizeof(T)));
        if (size_ > 0)
            std::memcpy(static_cast<void*>(memory.get()), data(), size_ * sizeof(T));
        data_ = std::move(memory);
        capacity_ = capacity;
    }
    void clear() { size_ = 0; }
    void assign(const T* values, size_t count) {
        clear();
        resize(count);
        if (count > 0)
            std::memcpy(static_cast<void*>(data()), values, count * sizeof(T));
    }
    // Takes over the memory of a vector of T, or of the numbers that T consists of, without a copy.
    template <class U, class Allocator>
    void adopt(std::vector<U, Allocator>&& values) {
        static_assert(sizeof(T) % sizeof(U) == 0);
        auto owner = std::make_shared<std::vector<U, Allocator>>(std::move(values));
        size_ = capacity_ = owner->size() * sizeof(U) / sizeof(T);
        if constexpr (std::is_same_v<Allocator, std::allocator<U>>)
            useLargePages(owner->data(), owner->size() * sizeof(U));
        data_ = std::shared_ptr<T>(owner, reinterpret_cast<T*>(owner->data()));
    }
    // Becomes a part of another array: both share the memory until one of them needs more.
    void share(const SharedArray& whole, size_t offset, size_t size) {
        data_ = std::shared_ptr<T>(whole.data_, whole.data_.get() + offset);
        size_ = capacity_ = size;
    }
    void swap(SharedArray& o) noexcept {
        std::swap(data_, o.data_);
        std::swap(size_, o.size_);
        std::swap(capacity_, o.capacity_);
    }

    const std::shared_ptr<T>& memory() const { return data_; }

  private:
    std::shared_ptr<T> data_;
    size_t size_ = 0;
    size_t capacity_ = 0;
};

} // namespace yol
