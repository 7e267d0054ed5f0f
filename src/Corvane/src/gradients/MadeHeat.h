#pragma once

#include "Corvane/src/gradients/CellFlows.h"

namespace yol {

// The heat that cells make, by their volume: what they lose without gaining it. Cells with open faces tell it only by
// those farther inside.
class MadeHeat {
  public:
    using Gain = CellFlows::Gain;

    explicit MadeHeat(const SideCells& sides) : sides_(sides) {}

    std::vector<float> findInside(const std::vector<Gain>& gains) const; // unknown in the cells with open faces
    // To those still unknown. Without `gains`, by which heaters may end beside the last cells, as much is made up to
    // these.
    // `areApart`: the domains to which it doesn't go on from others.
    void goOnToSides(const std::vector<Gain>& gains, std::vector<float>& made,
                     std::span<const char> areApart = {}) const;
    // How well the balance of the cell at an open face tells what flows there, by area: what warms it up is but guessed
    // by the cells before, and what it makes isn't exact.
    double findUnsure(const SideCells::Open& open, const std::vector<float>& made) const;
    // Where a solid has no other cells than in edges, and is told of. `inEdges`: what those at its joints make if none
    // of it leaves through their free sides. If that is the same in all of them it is so.
    void takeEvenInEdges(const std::vector<float>& inEdges, std::vector<float>& made) const;
    std::vector<float> findUsual(const std::vector<float>& made) const; // in each solid
    // How much what cells inside make differs from the usual in each domain, beside all that flows.
    std::vector<double> findDifference(const std::vector<Gain>& gains, const std::vector<float>& made,
                                       const std::vector<float>& usual) const;
    // The same, beside what heaters make in parts of a domain: hardly anything by the scheme of the solver.
    std::vector<double> findUnevenness(const std::vector<Gain>& gains, const std::vector<float>& made) const;
    // What all cells of a domain make, if it's the same or nothing; else unknown.
    std::vector<float> findEven(const std::vector<Gain>& gains) const;

    // Solids don't take heat: where most cells inside one do so, it warms up.
    bool isAnyWarming(const std::vector<Gain>& gains) const;

    // Blocks of a body without cells inside that are taken to make no heat, though others do, or heat seems to come in
    // through their free sides. `flows`: out of the open faces, by area.
    std::vector<char> findTakenAsUnheated(const std::vector<float>& made, const std::vector<float>& flows) const;

    // Means of cells and those around them, again and again.
    std::vector<float> smooth(std::vector<float> made) const;

  private:
    std::vector<float> findMeansOfEven(const std::vector<float>& made, double part) const;
    void goOnEvenly(std::vector<float>& made) const;
    std::vector<char> findHeated(const std::vector<float>& made) const; // by domain
    std::vector<char> findMixed() const;
    // By domain, whether some blocks of its body make heat, and others none: then blocks tell nothing of each other.
    std::vector<char> findHeatedApart(const std::vector<float>& made) const;
    // What a scheme gets wrong in each domain, beside all that flows.
    std::vector<double> findErrors(const std::vector<Gain>& gains, const std::vector<float>& made) const;
    // Unknown where nothing tells heaters from errors.
    std::vector<double> findErrorsBesideHeaters(const std::vector<Gain>& gains, const std::vector<float>& made) const;

    const SideCells& sides_;
};

} // namespace yol
