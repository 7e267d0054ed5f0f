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

    // What two solids take in through their joint at a place where they touch nothing else, as if each had a
    // conductivity of 1. At the ends of the joint that is less exact: it counts where a single element leads from one
    // to the other, as in a fin. Nothing where more solids touch.
    void compare(uint32_t one, uint32_t other, double heat = 0, double otherHeat = 0, bool isAtEnd = false);

    // By solid; empty where heat doesn't tell all of those that touch.
    std::vector<double> find() const;

  private:
    struct Heats {
        double squares = 0, otherSquares = 0, products = 0;
        bool isTold(double close) const;
    };
    struct Joint {
        Heats within, atEnds;
        const Heats& get() const { return within.products == 0 ? atEnds : within; }
        bool isTold() const { return get().isTold(within.products == 0 ? 0.995 : 0.95); }
    };
    std::map<std::pair<uint32_t, uint32_t>, Joint> joints_; // the first solid is the lower one
    size_t count_;
};

} // namespace yol
