#pragma once

#include "Corvane/src/gradients/BalancedSlopes.h"
#include "Corvane/src/gradients/CoupledSettling.h"

namespace yol {

// The heat through faces that cells don't look at squarely depends on the slopes in these, and they on it. Solvers
// differ in how: the right scheme is that with which the balances inside come out even.
class BestScheme {
  public:
    struct Told : BalancedSlopes::Told {
        std::vector<double> unevenness{}; // of what is made inside each domain, beside its heaters
        std::vector<double> leftOver{};   // heat, beside what passes the walls of each domain

        bool isBalanced(size_t domain) const {
            constexpr double large = 0.2, considerable = 0.15; // the latter: of the heat that passes
            return unevenness[domain] < large && leftOver[domain] < considerable;
        }
    };

    BestScheme(const BalancedSlopes& balances, const HeatInCells& inside);

    // In each domain by the scheme that is best there. Where none settles the slopes stay unknown.
    Told find(HeatInCells inside) const;

  private:
    using Open = SideCells::Open;
    using Gain = CellFlows::Gain;
    struct Sharing : BalancedSlopes::Held {
        Sharing(const std::vector<float>& partsIntoSolids, bool mayMakeHeat)
            : Held{{std::vector<float>(partsIntoSolids.size()), std::vector<float>(partsIntoSolids.size(), 1)},
                   partsIntoSolids},
              mayJointsMakeHeat(mayMakeHeat) {}
        bool mayJointsMakeHeat;    // else what the balances leave over there doesn't count
        bool wasAnyHeated = false; // joints, by what they left over so far
    };
    struct Trial : Told {
        double astray = 0;          // heat that is left over anywhere, and all that passes free faces
        bool isJointHeated = false; // by the balances, which may have settled so
    };

    std::vector<CellFlows::Scheme> findSchemes(HeatInCells inside) const;
    std::vector<uint32_t> findFarInside(const HeatInCells& inside) const;
    double findUnevennessOf(const std::vector<uint32_t>& cells, const std::vector<Gain>& gains) const;
    void startBest(const HeatInCells& inside, Told& best) const;
    std::vector<char> findWithNodesInside() const; // domains
    std::vector<char> findBalancedAtNodes() const;
    void takeBetter(const Trial& trial, Told& best) const;

    // `best`: the unevenness by other schemes.
    Trial tryOut(HeatInCells& inside, Sharing sharing, const std::vector<double>& best) const;
    bool canWin(const std::vector<float>& made, const std::vector<double>& unevenness,
                const std::vector<double>& best) const;
    std::vector<double> settle(HeatInCells& inside, Sharing& sharing, const std::vector<double>& best,
                               double exactness = 1e-6) const;
    std::vector<double> compare(const std::vector<Triplet>& changes, const std::vector<Triplet>& slopes) const;
    std::vector<Gain> renew(Sharing& sharing, const HeatInCells& inside) const;
    void weigh(Sharing& sharing) const;
    bool mayHelp(const std::vector<Gain>& gains, const std::vector<double>& best) const;

    std::vector<double> findUnevenness(const std::vector<Gain>& gains) const;
    void findLeftOver(const HeatInCells& inside, const std::vector<Gain>& gains, Trial& trial) const;

    const BalancedSlopes& balances_;
    const SideCells& sides_;
    CoupledSettling settling_;
    std::vector<size_t> sizes_;     // of the domains, in cells
    std::vector<double> roundings_; // the parts that these make of the heat inside
};

} // namespace yol
