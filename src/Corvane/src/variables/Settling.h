#pragma once

#include "yol/DataHandling/Triplet.h"

#include <cstdint>
#include <vector>

namespace yol {

// Finds the slopes in cells that a step leaves as they are. Repeated by itself such a step may swing, or run away,
// where cells are long and lean; what the last ones changed tells where they all come to rest, if it is linear.
class Settling {
  public:
    // `scales`: by which the slopes in all cells are comparable.
    Settling(std::vector<uint32_t> cells, const std::vector<float>& scales)
        : cells_(std::move(cells)), scales_(scales) {}

    // Puts the slopes to try next in place of those that the step has turned into `found`.
    void goOn(std::vector<Triplet>& slopes, const std::vector<Triplet>& found);
    bool isSettled() const { return isSettled_; }
    // Puts back those that the step changed least.
    void takeBest(std::vector<Triplet>& slopes) const;

  private:
    struct Trial {
        std::vector<Triplet> slopes, changes; // in these cells
        void add(const Trial& other, double part);
        void scale(double factor);
    };
    void learnFrom(Trial difference);

    std::vector<uint32_t> cells_;
    const std::vector<float>& scales_;
    Trial last_;
    std::vector<Trial> known_;  // what else the slopes would change by, for other slopes: square to each other
    std::vector<Triplet> best_; // slopes
    double least_ = 0;          // change
    double before_ = 0;         // when it was much greater last
    int sinceBetter_ = 0;       // steps
    bool isSettled_ = false;
};

} // namespace yol
