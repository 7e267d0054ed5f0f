#pragma once

#include <optional>
#include <string>
#include <unordered_set>

namespace yol {

class GeometricZAQObject;

// What GeometricZAQObject::isAvailable tells of one domain, for many of them: the list that the object names is read
// once, when the first is asked for.
class AvailableDomains {
  public:
    explicit AvailableDomains(const GeometricZAQObject& object) : object_(object) {}
    bool contains(const std::string& domain) const; // or a copy of one

  private:
    const GeometricZAQObject& object_;
    mutable std::optional<std::unordered_set<std::string>> named_;
};

} // namespace yol
