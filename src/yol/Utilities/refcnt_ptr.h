#pragma once

#include <memory>

namespace yol {

// Shared ownership, made from a new object without further ado: refcnt_ptr<Model> model = new TreeModel;
template <class T>
class refcnt_ptr : public std::shared_ptr<T> {
  public:
    refcnt_ptr() = default;
    refcnt_ptr(std::nullptr_t) {}
    template <class U>
    refcnt_ptr(U* object) : std::shared_ptr<T>(object) {}
    template <class U>
    refcnt_ptr(const std::shared_ptr<U>& other) : std::shared_ptr<T>(other) {}
    template <class U>
    refcnt_ptr(std::shared_ptr<U>&& other) : std::shared_ptr<T>(std::move(other)) {}
};

} // namespace yol
