#pragma once

#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/HeatInCells.h"

namespace yol {

// Which solids may make or store heat that neither their cells nor their joints tell. What flows through their walls
// may then be far off.
class UntoldHeat {
  public:
    using Field = TemperatureInCells;

    // `made`: by volume and cell, unknown where nothing tells it. `flows`: outwards at the open faces, by area.
    UntoldHeat(const std::vector<Field>& fields, const HeatInCells& inside, const std::vector<float>& made,
               const std::vector<float>& flows)
        : fields_(fields), inside_(inside), sides_(inside.sides), made_(made), flows_(flows) {}

    // By domain, whether it is too thin to tell what it makes, or stores as it warms up.
    std::vector<char> findUntold() const;
    // By domain, whether solids without conductivities lead to another temperature in their joints than those beyond:
    // then one of them makes heat. `slopes`: outwards at the open faces. `atNodes`: what flows by the slopes there,
    // which stay where no others are known.
    std::vector<char> findContradicted(std::vector<float> slopes, const std::vector<float>& atNodes) const;
    // By domain, whether it may make or store heat without telling it everywhere.
    std::vector<char> findMakers(bool isAnyUntold) const;

  private:
    using Open = SideCells::Open;

    const std::vector<Field>& fields_;
    const HeatInCells& inside_;
    const SideCells& sides_;
    const std::vector<float>&made_, &flows_;
};

} // namespace yol
