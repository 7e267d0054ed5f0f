#pragma once

#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/TemperatureAtNodes.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/SharedNodes.h"

#include <optional>

namespace yol {

struct SlopesOnSides { // of a solid
    TripletYOLVector onFaces;
    std::vector<GuessedHeat> guessed{}; // there; none unless the solid may warm up or cool down
    bool isHeatTold = true;             // by HeatsAtNodes, or HeatOfLayers where it is a single element thick
};
enum class Conduction { known, alike, unknown };

// The slopes on the outer faces of solids that have edges around which heat flows unevenly, as at the foot of a fin or
// the end of a heater, or are a single element thick somewhere; none for others. The nodes there get them, too. The
// temperature bends without end there, and no values tell how its slope goes on to the side. But what the elements
// around a node take from it has come through the sides on which it lies: that is exact for what finite elements have
// balanced. `shared`: nodes at which the solids touch, and `contacts` the faces there. Heat passes these. Where nobody
// knows how the solids conduct beside each other, it tells that, too: nothing if it doesn't.
std::optional<std::vector<SlopesOnSides>> findSlopesOnSides(const std::vector<TemperatureAtNodes>& solids,
                                                            const SharedNodes& shared, const JointFaces& contacts,
                                                            Conduction conduction);

} // namespace yol
