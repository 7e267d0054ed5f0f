#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Utilities/ScratchList.h"

#include <cstdint>
#include <vector>

namespace yol {

// Finds the slopes in cells that a step leaves as they are. Repeated by itself such a step may swing, or run away,
// where cells are long and lean; what the last ones changed tells where they all come to rest, if it is linear.
class Settling {
  public:
    // `scales`: by which the slopes in all cells are comparable. `negligible`: what these may still change by, beside
    // them.
    Settling(std::vector<uint32_t> cells, const std::vector<float>& scales, double negligible)
        : cells_(std::move(cells)), scales_(scales), negligible_(negligible) {}

    // Puts the slopes to try next in place of those that the step would change so.
    void goOn(std::vector<Triplet>& slopes, const std::vector<Triplet>& changes);
    bool isSettled() const { return isSettled_; }
    // Puts back those that the step changed least.
    void takeBest(std::vector<Triplet>& slopes) const;

  private:
    template <class T>
    struct Trial {
        ScratchList<T> slopes{}, changes{}; // in these cells: three components each
    };
    void learnFrom(Trial<double>& difference, double size);
    void takeAwayKnown(Trial<double>& trial, size_t first = 0) const;

    std::vector<uint32_t> cells_;
    const std::vector<float>& scales_;
    double negligible_;
    // Fresh memory would take longer than all that is computed in it, so each step has that of the last ones.
    Trial<double> trial_, difference_;
    Trial<double> last_;              // without what is known; its difference from the next one may be far smaller
    std::vector<Trial<float>> known_; // what else the slopes would change by, for other slopes: square to each other
    size_t count_ = 0;                // of those that are known; the others are memory for the next
    ScratchList<float> best_;         // slopes
    double least_ = 0;                // change
    double before_ = 0;               // when it was much greater last
    int sinceBetter_ = 0;             // steps
    bool isSettled_ = false;
};

} // namespace yol
