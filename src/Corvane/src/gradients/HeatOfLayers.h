#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

namespace yol {

// What heat is made in blocks that are a single element thick. No node lies inside them, but where they touch blocks of
// their own material nothing else makes heat, or takes it.
class HeatOfLayers {
  public:
    explicit HeatOfLayers(size_t solids) : sums_(solids), areTold_(solids, 1) {}

    struct Part {
        uint32_t solid;
        double volume;
    };
    // What seems to be made at a place where only such blocks meet, or others of which it is known, and how much of
    // them belongs to it. `passing`: all heat that the solids there pass on.
    void add(double heat, double passing, std::span<const Part> layers);

    // By solid and volume.
    std::vector<double> find();
    // False where other layers may make it as well.
    bool isTold(uint32_t solid) const { return areTold_[solid] != 0; }

  private:
    std::vector<double> settle(std::vector<double> made) const;

    std::map<std::pair<uint32_t, uint32_t>, double> products_; // of the volumes
    std::vector<double> sums_;                                 // of heat and volume, by solid
    std::vector<char> areTold_;
    double passing_ = 0, volume_ = 0;
};

} // namespace yol
