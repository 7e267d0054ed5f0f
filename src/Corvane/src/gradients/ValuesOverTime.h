#pragma once

#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/InstantsAround.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace yol {

// How fast the values in the elements of a mesh change at the timestep that is shown, as those around it tell.
class ValuesOverTime {
  public:
    struct Rate { // 0 where nothing tells it
        double now = 0;
        double byNearest = 0; // of the other timesteps alone
    };

    ValuesOverTime() = default; // that don't change
    // Takes as long for each timestep as for the one that is shown.
    ValuesOverTime(const std::string& variable, const DomainGeometry& mesh, TROVDIImp& results);

    // Whether they change as fast after this timestep as before. Else the timesteps may not tell the rate at this
    // moment: a heater may be switched on or off in between, or a run begin where nothing flows yet.
    bool isSteady(const DomainGeometry& mesh) const;
    Rate operator()(const Shape& element) const;

  private:
    struct Step {
        Instant instant;
        std::shared_ptr<const Variable> variable;
        ElementValues values;
    };
    // From one timestep to the next; not a number where the results lack them.
    double findRate(const Shape& element, size_t from) const;

    std::vector<Step> steps_; // two to five; none where nothing tells how the values change
};

// The same at the vertices; none as above.
std::vector<ValuesOverTime::Rate> readRatesAtNodes(const std::string& variable, const DomainGeometry& mesh,
                                                   TROVDIImp& results);

// Whether other timesteps tell how fast the values in a flow change now. Where something has just begun, it goes on
// much slower until the next one; and where the mesh moves, they also change with the places.
bool haveRatesInFlow(const DomainGeometry& mesh, TROVDIImp& results);
// Which of the rates a flow follows, or null for none of them. `findLeft` gives what each leaves over of the balances
// within the flow, as a part of all.
using RateInFlow = double ValuesOverTime::Rate::*;
RateInFlow chooseRate(const std::function<double(RateInFlow)>& findLeft);
// What that flow could follow instead: where both differ, something has changed at once.
inline RateInFlow findOther(RateInFlow chosen) {
    using Rate = ValuesOverTime::Rate;
    return chosen == &Rate::now ? &Rate::byNearest : chosen == &Rate::byNearest ? &Rate::now : nullptr;
}

} // namespace yol
