#include "Corvane/src/gradients/ValuesOverTime.h"

#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/readInElements.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace yol {

constexpr size_t stepsForRate = 3;

// The timesteps that tell the rate, and the next one on each side of them, which has no share in that. The curve
// through them follows a swing, which bends beside them as it does there. Where it doesn't, something may have changed
// at once in between: so the slope to the nearest other timestep takes the bend from beside.
static std::vector<Instant> findStepsForSwing(const TROVDIImp& results) {
    const std::vector<Instant> forRate = findInstantsAround(results, stepsForRate),
                               wide = findInstantsAround(results, stepsForRate + 2);
    if (wide.size() <= forRate.size())
        return forRate;
    const auto first = std::ranges::find(wide, forRate.front().timestep, &Instant::timestep);
    const bool isBefore = first != wide.begin(), isAfter = first + stepsForRate != wide.end();
    std::vector<Instant> steps(first - isBefore, first + stepsForRate + isAfter);
    for (Instant& step : steps)
        step.share = step.shareOfNearest = 0;
    std::ranges::copy(forRate, steps.begin() + isBefore);
    const double toNearest = -1 / std::ranges::find(forRate, 0, &Instant::time)->shareOfNearest;
    const auto takeBend = [&](std::span<Instant> three) {
        for (Instant& one : three) {
            double bend = 2;
            for (const Instant& other : three)
                if (&other != &one)
                    bend /= one.time - other.time;
            one.shareOfNearest -= bend * toNearest / 2 / (isBefore + isAfter);
        }
    };
    if (isBefore)
        takeBend(std::span(steps).first(stepsForRate));
    if (isAfter)
        takeBend(std::span(steps).last(stepsForRate));
    return steps;
}

// Those that some values lack leave the others to tell it.
static auto readFirst(const TROVDIImp& results, auto read) {
    auto values = read(findStepsForSwing(results));
    return values.empty() ? read(findInstantsAround(results, stepsForRate)) : values;
}

ValuesOverTime::ValuesOverTime(const std::string& variable, const DomainGeometry& mesh, TROVDIImp& results)
    : steps_(readFirst(results, [&](const std::vector<Instant>& instants) {
          std::vector<Step> steps;
          for (const Instant& instant : instants) {
              std::shared_ptr<const Variable> values = readInElements(variable, mesh, results, instant.timestep);
              if (!values)
                  return std::vector<Step>();
              steps.push_back({instant, values, ElementValues(*values, mesh)});
          }
          return steps;
      })) {}

double ValuesOverTime::findRate(const Shape& element, size_t from) const {
    const Step &before = steps_[from], &after = steps_[from + 1];
    return before.values.has(element) && after.values.has(element)
               ? double(after.values[element].x() - before.values[element].x()) /
                     (after.instant.time - before.instant.time)
               : std::numeric_limits<double>::quiet_NaN();
}

bool ValuesOverTime::isSteady(const DomainGeometry& mesh) const {
    constexpr double most = 0.3; // that it changes by, beside the larger rate
    constexpr size_t grain = 1 << 14;
    if (steps_.size() < stepsForRate || steps_[0].instant.time >= 0)
        return false;
    const auto shown = std::ranges::find(steps_, 0, [](const Step& step) { return step.instant.time; });
    const size_t first = std::min(size_t(shown - steps_.begin()) - 1, steps_.size() - stepsForRate);
    const NumberedElements elements(mesh);
    const size_t count = mesh.getElementVolumes().size();
    struct Sums {
        double changes = 0, rates = 0;
    };
    std::vector<Sums> ofBlocks((count + grain - 1) / grain);
    parallelFor(count, grain, [&](size_t begin, size_t end) {
        Sums& sums = ofBlocks[begin / grain];
        for (size_t i = begin; i < end; ++i) {
            const Shape element = elements[uint32_t(i)];
            const double before = findRate(element, first), after = findRate(element, first + 1);
            sums.changes += std::abs(after - before);
            sums.rates += std::max(std::abs(before), std::abs(after));
        }
    });
    Sums all;
    for (const Sums& sums : ofBlocks)
        all = {all.changes + sums.changes, all.rates + sums.rates};
    return all.changes <= most * all.rates;
}

ValuesOverTime::Rate ValuesOverTime::operator()(const Shape& element) const {
    Rate rate;
    for (const Step& step : steps_) {
        if (!step.values.has(element))
            return {};
        const auto value = double(step.values[element].x());
        rate.now += step.instant.share * value;
        rate.byNearest += step.instant.shareOfNearest * value;
    }
    return rate;
}

std::vector<ValuesOverTime::Rate> readRatesAtNodes(const std::string& variable, const DomainGeometry& mesh,
                                                   TROVDIImp& results) {
    const size_t count = mesh.getVertices().size();
    return readFirst(results, [&](const std::vector<Instant>& instants) {
        std::vector<ValuesOverTime::Rate> rates(instants.empty() ? 0 : count);
        for (const Instant& instant : instants)
            try {
                const trovdi::DIFieldData read = results.readVertexVariable(variable, mesh.getName(), instant.timestep);
                if (read.undefined || read.components != 1 || read.values.size() != count)
                    return std::vector<ValuesOverTime::Rate>();
                parallelFor(count, 1 << 14, [&](size_t begin, size_t end) {
                    for (size_t i = begin; i < end; ++i) {
                        const double value = isDefined(read.values[i]) ? double(read.values[i])
                                                                       : std::numeric_limits<double>::quiet_NaN();
                        rates[i].now += instant.share * value;
                        rates[i].byNearest += instant.shareOfNearest * value;
                    }
                });
            } catch (const trovdi::DIFailure&) { // who asks for that timestep itself is told
                return std::vector<ValuesOverTime::Rate>();
            }
        for (ValuesOverTime::Rate& rate : rates)
            if (std::isnan(rate.now))
                rate = {};
        return rates;
    });
}

bool haveRatesInFlow(const DomainGeometry& mesh, TROVDIImp& results) {
    const std::vector<Instant> steps = findInstantsAround(results, stepsForRate);
    return !steps.empty() && steps.front().time < 0 && !results.hasMovingVertices(mesh.getNameInFile());
}

// The curve through the timesteps around tells best how fast the values change, but where a heater is switched on or
// off, the nearest one alone may do so. Where they lie too far apart, none does.
RateInFlow chooseRate(const std::function<double(RateInFlow)>& findLeft) {
    constexpr double clearly = 0.35; // less is left over with them
    RateInFlow best = nullptr;
    const double without = findLeft(nullptr); // unknown where the flow takes nothing along
    double least = std::isnan(without) ? std::numeric_limits<double>::infinity() : clearly * without;
    for (const RateInFlow rate : {&ValuesOverTime::Rate::byNearest, &ValuesOverTime::Rate::now})
        if (const double left = findLeft(rate); left < least) {
            best = rate;
            least = left;
        }
    return best;
}

} // namespace yol
