#pragma once

#include <cstdint>
#include <map>
#include <vector>

namespace yol {

// How well solids conduct beside each other, where no file tells it: as much heat leaves one of them as enters the
// other.
class RelativeConductivities {
  public:
    explicit RelativeConductivities(size_t solids) : count_(solids) {}

    // What two solids take in at a place where they touch nothing else, as if each had a conductivity of 1. Nothing at
    // other places where they touch.
    void compare(uint32_t one, uint32_t other, double heat = 0, double otherHeat = 0);

    // By solid; empty where heat doesn't tell all of those that touch.
    std::vector<double> find() const;

  private:
    struct Joint {
        double squares = 0, otherSquares = 0, products = 0; // of the heats
        bool isTold() const;
    };
    std::map<std::pair<uint32_t, uint32_t>, Joint> joints_; // the first solid is the lower one
    size_t count_;
};

} // namespace yol
