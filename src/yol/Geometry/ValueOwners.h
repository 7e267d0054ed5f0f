#pragma once

#include "yol/Geometry/Interpolant.h"

#include <set>
#include <span>

namespace yol {

class Geometry;

// Some geometries have values that no domain has: surfaces of the results, particle tracks. They read or make them when
// somebody asks (Geometry::getOwnVariable). What is made of such an owner keeps the way back to it, and asks it in
// turn.
class ValueOwners {
  public:
    // Null when points made of this geometry have no owner.
    static std::unique_ptr<ValueOwners> startFrom(const Geometry& source);

    // Adds points that are mixtures of a geometry's vertices: point i of those from offsets[i] on. They have no owner
    // when the geometry has none.
    void add(const Geometry& source, std::span<const size_t> offsets, std::span<const int> vertices,
             std::span<const double> weights);
    void addAll(const Geometry& source); // its vertices
    void addOwnerless(size_t count);
    // One that nobody else has lives as long as what is made of it.
    void keep(std::shared_ptr<const Geometry> owner) { kept_.insert(std::move(owner)); }
    const std::set<std::shared_ptr<const Geometry>>& getKept() const { return kept_; }

    // Asks others in the place of these owners, which have the same vertices. Null: nobody.
    void exchange(const std::function<Geometry*(const Geometry& owner)>& find);

    struct Found {
        std::unique_ptr<Variable> variable; // null when no owner has it
        std::vector<size_t> otherPoints{};  // whose owner hasn't
    };
    Found getVariable(const std::string& name) const;

  private:
    std::vector<std::weak_ptr<Geometry* const>> owners_; // in the order of the domains that points_ names
    HybridInterpolant points_;
    std::set<std::shared_ptr<const Geometry>> kept_;
};

} // namespace yol
