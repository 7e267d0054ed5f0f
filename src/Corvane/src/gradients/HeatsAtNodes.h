#pragma once

#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/TemperatureAtNodes.h"

namespace yol {

// What a solver has balanced: finite elements, or volumes around the nodes. Between these it takes the slopes in the
// middles of their faces, or along the edges of the elements.
enum class Balancing { elements, volumes, alongEdges };

// What comes in through the sides of a solid at each node that lies on them.
struct HeatsAtNodes {
    std::vector<double> atNodes;
    std::vector<double> untold;     // the volumes there of which no node inside tells what is made
    double passing = 0, uneven = 0; // all of it, and what the nodes inside make more or less than the next ones
    // Else the solid warms up, and some of it is so thin that no nodes inside tell how much heat that takes.
    bool isHeatTold = true;
    bool isStoredKnown = false;         // it warms up or cools down, and other timesteps tell how much heat that takes
    std::vector<GuessedHeat> guessed{}; // what comes in depends on; none without other timesteps
    // Else heat is made unevenly, or the solid conducts better in some directions: then its nodes tell little of how it
    // conducts beside others.
    bool areMadeEvenly() const {
        constexpr double small = 0.03;
        return uneven <= small * passing;
    }
};

// By what the elements around a node take from it. What is made there, or warms it up, is as much by volume as at the
// next nodes inside; nothing where there are none.
HeatsAtNodes findHeats(const TemperatureAtNodes& solid, const std::vector<char>& isOnSide, Balancing balancing);

} // namespace yol
