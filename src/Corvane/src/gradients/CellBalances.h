#pragma once

#include "Corvane/src/gradients/ContactSlopes.h"
#include "Corvane/src/gradients/DirectedSolids.h"
#include "Corvane/src/gradients/DividedOutflows.h"
#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/JointCoats.h"
#include "Corvane/src/gradients/StoredInCells.h"

namespace yol {

// The slopes of a temperature at the sides of a mesh, from the balances of the cells there. What heat a cell takes in
// from others, and what is made in it, leaves through its open faces; how much is made goes on from the cells farther
// inside. This holds in corners and beside hot spots, too, where the values around tell little of how the field bends,
// and it is exact for what a solver has balanced. In a fluid more goes on than that: there only the faces beside the
// edges of bodies have their slopes from it.
class CellBalances {
  public:
    using Domain = SideCells::Domain;
    using Field = TemperatureInCells;

    // Cells of one material go on beyond the contacts and periodic sides. What passes those of all solids is told by
    // the temperatures and conductivities on both sides.
    CellBalances(const std::vector<Domain>& domains, const JointFaces& contacts, const JointFaces& solids,
                 std::shared_ptr<const PeriodicNodes> periodic)
        : sides_(domains, contacts, solids, std::move(periodic)), atContacts_(domains, contacts, solids) {}

    struct Slopes {                   // in one domain
        TripletYOLVector onFaces;     // outer ones; empty where nothing is corrected
        bool areKnown = true;         // else no balance of the cells comes out even, nor do the slopes at the nodes
        bool isMadeTold = true;       // else it is too thin to tell what heat it makes, or stores as it warms up
        bool isHeatTold = true;       // else it does so
        bool areJointsTold = true;    // else it is thin, and what flows through its joints is uncertain
        bool areFreeWallsTold = true; // else it is a single cell of a body, and may make heat or not
        std::vector<GuessedHeat> guessed{}; // on the outer faces; none unless it may warm up or cool down
        Triplet learned{1, 1, 1}; // how well a solid conducts along each axis, where its cells tell it and not the file
    };

    // Corrects the slopes at the nodes on sides, and gives those on faces. In a solid whose conductivity isn't known
    // the balances must tell that heat only flows through.
    std::vector<Slopes> extend(const std::vector<Field>& fields) const;

  private:
    using Link = SideCells::Link;
    using Open = SideCells::Open;
    using Gain = CellFlows::Gain;
    using Scheme = CellFlows::Scheme;
    struct Inside : CellFlows {
        // By volume, for each domain in whose cells it's the same; unknown in others. None: the balances tell which
        // are.
        std::vector<float> made{};
        StoredInCells byTimesteps{};
    };
    struct Sharing : DividedOutflows::Held {
        Sharing(const std::vector<float>& partsIntoSolids, bool mayMakeHeat)
            : Held{std::vector<float>(partsIntoSolids.size()), std::vector<float>(partsIntoSolids.size(), 1)},
              intoSolids(partsIntoSolids), mayJointsMakeHeat(mayMakeHeat) {}
        // What passes into other solids, as JointCoats tell it.
        std::vector<float> intoSolids;
        bool mayJointsMakeHeat;    // else what the balances leave over there doesn't count
        bool wasAnyHeated = false; // joints, by what they left over so far
    };
    struct Told {
        std::vector<float> slopes{};      // outwards, at the open faces
        std::vector<double> unevenness{}; // of what is made inside each domain, beside its heaters
        std::vector<double> leftOver{};   // heat, beside what passes the walls of each domain
        double astray = 0;                // heat that is left over anywhere, and all that passes free faces
        bool isJointHeated = false;       // by the balances, which may have settled so
        JointCoats::Balances balanced{};  // without the solids beyond
        std::vector<float> made{};        // by volume and cell; unknown where nothing tells it
        std::set<uint32_t> doubtful{};    // domains, as JointCoats have it

        bool isBalanced(size_t domain) const {
            constexpr double large = 0.2, considerable = 0.15; // the latter: of the heat that passes
            return unevenness[domain] < large && leftOver[domain] < considerable;
        }
    };

    // What is made in cells differs by less, beside all that flows.
    static constexpr double even = 0.005, exact = 3e-4;
    static constexpr double muchMade = 0.03; // beside all that flows

    void startBest(const std::vector<Field>& fields, const Inside& inside, const std::vector<float>& expected,
                   Told& best) const;
    void takeBetter(const Told& told, Told& best) const;
    Told findBestSlopes(const std::vector<Field>& fields, Inside inside, const std::vector<float>& expected) const;
    // `areAtRest`: while slopes settle, the domains that have. Then only the slopes in the others are told.
    Told findSlopes(const std::vector<Field>& fields, const Inside& inside, const std::vector<float>& expected,
                    const Sharing* held = nullptr, std::span<const char> areAtRest = {}) const;
    std::vector<float> findMade(const std::vector<Field>& fields, const Inside& inside,
                                const std::vector<Gain>& gains) const;
    std::vector<char> findTold(const Inside& inside, const std::vector<Gain>& gains,
                               const std::vector<float>& expected) const;
    std::vector<float> findOut(const std::vector<Gain>& gains, const std::vector<float>& made) const;
    std::vector<TripletYOLVector> findOnFaces(const std::vector<Field>& fields, const Inside& inside,
                                              const std::vector<float>& slopes,
                                              const std::map<ThinLayers::Contact, float>& ofSingleCells) const;
    static bool isAllMadeKnown(const std::vector<Field>& fields, const Inside& inside);
    Told findSlopesBy(const std::vector<Field>& fields, Inside& inside, const std::vector<float>& expected,
                      Sharing sharing, const std::vector<double>& best) const;

    Inside readInside(const std::vector<Field>& fields) const;
    // In solids that conduct better in some directions than the one conductivity in the file tells.
    DirectedSolids learnDirections(const std::vector<Field>& fields, Inside& inside) const;
    void findAcrossOpens(Inside& inside) const;
    std::vector<double> settle(const std::vector<Field>& fields, Inside& inside, const std::vector<float>& expected,
                               Sharing& sharing, const std::vector<double>& best, double exactness = 1e-6) const;
    bool canWin(const std::vector<Field>& fields, Inside& inside, const std::vector<float>& expected, Sharing& sharing,
                const std::vector<double>& best) const;
    std::vector<double> compare(const std::vector<Triplet>& changes, const std::vector<Triplet>& slopes) const;
    std::vector<double> renew(Sharing& sharing, const std::vector<Field>& fields, const Inside& inside,
                              const std::vector<float>& expected) const;
    std::vector<double> findUnevenness(const Inside& inside) const;
    // How much more would leave each cell at a side by the nearest other timestep alone, and by the other share that is
    // as likely to be stored. None without other timesteps.
    struct Otherwise {
        std::vector<float> byNearest{}, byShare{};
    };
    Otherwise findOtherwise(const std::vector<Field>& fields, const Inside& inside) const;
    std::vector<std::vector<GuessedHeat>> findGuessedHeats(const std::vector<Field>& fields, const Inside& inside,
                                                           const std::vector<float>& made,
                                                           const std::vector<float>& flows) const;
    static bool mayHelp(const std::vector<double>& unevenness, const std::vector<double>& best);
    // Unknown where the balances tell it. `balanced`: what these tell, `parts`: as JointCoats do.
    std::vector<float> findFlowsIntoSolids(const std::vector<float>& direct, const std::vector<float>& balanced,
                                           const std::vector<float>& parts) const;
    bool isPassedThrough(const std::vector<float>& parts, const std::vector<float>& made) const;
    // Whether most of their sides are walls or joints: through others, such as the ends of a slice, no heat may flow.
    std::vector<char> findWalled() const;                                                                  // domains
    std::vector<char> findBalanced(const std::vector<Gain>& gains, const std::vector<float>& flows) const; // domains
    std::vector<char> findBalancedAtNodes(const std::vector<float>& flows) const;

    std::vector<char> findUntold(const std::vector<float>& made, const Inside& inside) const; // domains
    // Whether solids without conductivities lead to another temperature in their joints than those beyond: then one of
    // them makes heat.
    // `atNodes`: what flows by the slopes there, which stay where no others are known.
    std::vector<char> findContradicted(const Inside& inside, std::vector<float> slopes,
                                       const std::vector<float>& atNodes) const;
    std::vector<char> findHeatMakers(const std::vector<Field>& fields, const StoredInCells& byTimesteps,
                                     const std::vector<float>& made, const std::vector<float>& flows,
                                     bool isWarming) const; // domains

    void findLeftOver(const Inside& inside, Told& told) const;
    void learnFromJoints(const std::vector<float>& intoSolids, const std::vector<Gain>& gains,
                         std::vector<float>& made) const;
    // `made`: the heat per volume, unknown in the cells with open faces until these tell it.
    void takeEven(const std::vector<Field>& fields, const std::vector<Gain>& gains, const std::vector<float>& known,
                  std::vector<float>& made) const;

    std::vector<float> findExpected(const std::vector<Field>& fields, const Inside& inside) const;
    void correctNodes(const std::vector<Field>& fields, const std::vector<float>& slopes) const;

    SideCells sides_;
    ContactSlopes atContacts_;
};

} // namespace yol
