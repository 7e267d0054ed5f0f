#pragma once

#include "Corvane/src/gradients/ContactSlopes.h"
#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/HeatInCells.h"
#include "Corvane/src/gradients/ThinLayers.h"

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
        // On the outer faces: what heat the cell behind has from the next ones, by its conductivity. None where the
        // file doesn't tell that.
        std::vector<float> gained{};
        Triplet learned{1, 1, 1}; // how well a solid conducts along each axis, where its cells tell it and not the file
    };

    // What the cells inside the solids seem to make, beside all that flows there, and how much it differs among them.
    struct Made {
        double all = 0, uneven = 0;
    };
    Made findMade(const std::vector<Field>& fields) const;
    // Corrects the slopes at the nodes on sides, and gives those on faces. In a solid whose conductivity isn't known
    // the balances must tell that heat only flows through.
    std::vector<Slopes> extend(const std::vector<Field>& fields) const;

  private:
    using Open = SideCells::Open;

    // By domain; empty where nothing is corrected. `slopes`: outwards, at the open faces. `ofSingleCells`: what flows
    // there.
    std::vector<TripletYOLVector> findOnFaces(const std::vector<Field>& fields, const HeatInCells& inside,
                                              const std::vector<float>& slopes,
                                              const std::map<ThinLayers::Contact, float>& ofSingleCells) const;
    std::vector<float> findGained(uint32_t mesh, const HeatInCells& inside,
                                  const std::vector<CellFlows::Gain>& gains) const;
    void correctNodes(const std::vector<Field>& fields, const std::vector<float>& slopes) const;

    SideCells sides_;
    ContactSlopes atContacts_;
};

} // namespace yol
