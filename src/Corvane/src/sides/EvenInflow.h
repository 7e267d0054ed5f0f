#pragma once

#include <vector>

namespace yol {

// Whether all that comes in through an inlet has one value, though layers that begin at its walls have reached the
// first cells behind it already.
class EvenInflow {
  public:
    struct Cell { // behind the inlet
        double value;
        double next;     // in the cell behind it
        double entering; // as both lead on to the inlet
        double flow;     // that comes in
    };
    // `isFlowEven`: it comes in equally fast everywhere. Then it has met no walls before.
    EvenInflow(std::vector<Cell> cells, bool isFlowEven);

    double getValue() const { return value_; } // that most has
    bool isSure() const { return isSure_; }    // whether the rest has it, too

  private:
    double value_ = 0;
    bool isSure_ = false;
};

} // namespace yol
