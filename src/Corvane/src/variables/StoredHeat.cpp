/*
 * Estimates the heat that a solid takes up by volume and time: the rate at which a value rises,
 * times the capacity that goes with it. One path does this for elements, the other for nodes. Both
 * let findHeatContent choose the value and its factors, weigh the values at the timesteps around
 * with the shares from findSteps, and end in findSeeming. The element path keeps what it has read
 * so that elements can be asked one by one later, while the node path works out the whole mesh at
 * once.
 */
#include "Corvane/src/variables/StoredHeat.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/readInElements.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <span>

namespace yol {

// The weights in takeBend hold just for three points, and isSteady needs two intervals, so this
// number can't be changed alone.
constexpr size_t stepsForRate = 3;

// The timesteps that tell the rate, and the next one on each side of them, which has no share in that. The curve
// through them follows a swing, which bends beside them as it does there. Where it doesn't, something may have changed
// at once in between: so the slope to the nearest other timestep takes the bend from beside.
static std::vector<Instant> findSteps(const TROVDIImp& results) {
    const std::vector<Instant> forRate = findInstantsAround(results, stepsForRate),
                               wide = findInstantsAround(results, stepsForRate + 2);
    if (wide.size() <= forRate.size())
        return forRate;
    const auto first = std::ranges::find(wide, forRate.front().timestep, &Instant::timestep);
    // This takes forRate to be a run of three within `wide`. With timesteps 3 to 7 in `wide` and 4
    // to 6 in forRate, both flags are true and `steps` spans five; if `wide` begins with 4,
    // isBefore is false.
    const bool isBefore = first != wide.begin(), isAfter = first + stepsForRate != wide.end();
    std::vector<Instant> steps(first - isBefore, first + stepsForRate + isAfter);
    // The shares of the wide search belong to another rate. Cleared before those of forRate are
    // copied in, they leave the outer timesteps without a share in it.
    for (Instant& step : steps)
        step.share = step.shareOfNearest = 0;
    std::ranges::copy(forRate, steps.begin() + isBefore);
    // The slope between two points weighs the one at time 0 with -1 divided by the signed time to
    // the other, so a share of -0.5 gives back 2.
    const double toNearest = -1 / std::ranges::find(forRate, 0, &Instant::time)->shareOfNearest;
    // A slope to a point h away is off by h / 2 times the bend, which is taken off here. `bend` is
    // a point's weight in the second derivative: 1, -2 and 1 for times 0, 1 and 2. For values t *
    // t and the nearest timestep at 1, the plain slope is 1 and the bend 2, which leaves 0, the
    // true slope at time 0. With a bend on both sides, each counts half.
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

// Only its enthalpy tells what heat a solid takes while it melts or dries, for it hardly gets warmer then. Some solvers
// give metal the density of the flow, or no enthalpy. `canUse`: whether values lie where they are needed.
static HeatContent findHeatContent(const std::string& domain, const std::string& temperature, TROVDIImp& results,
                                   const std::function<bool(const Variable&)>& canUse) {
    // Tells a solid from a gas: 8000 kg/m^3 times 500 J/kg/K is 4e6 and passes, 1.2 times 1000 is
    // 1200 and doesn't.
    constexpr float least = 1e4f; // J/m^3/K
    const auto find = [&](const char* name) -> const Variable* {
        const Variable* values =
            results.hasVariable(name, domain) ? DataStorage::instance()->getVariable(name, domain) : nullptr;
        return values && !values->isUndef(VarType::Current) && canUse(*values) ? values : nullptr;
    };
    const auto findRange = [](const Variable& values) { return values.getMax() - values.getMin(); };
    const Variable *density = find("Density"), *ofMass = find("SpecificHeatPressure");
    if (!ofMass)
        ofMass = find("SpecificHeatVolume"); // the same in a solid
    // Nothing can be turned into heat by volume without density. Content without factors makes the
    // callers take usualCapacity.
    if (!density)
        return {temperature};
    const Variable* const warmth = temperature == "Temperature" ? find("Temperature") : nullptr;
    // Enthalpy goes first, as it also rises during melting. Where neither it nor the temperature
    // varies over the domain, 0 > 0 fails and the heat capacity is tried.
    if (const Variable* enthalpy = warmth ? find("Static Enthalpy") : nullptr;
        enthalpy && density->getMax() * findRange(*enthalpy) > least * findRange(*warmth))
        return {"Static Enthalpy", {density}};
    if (ofMass && density->getMax() * ofMass->getMax() > least)
        return {temperature, {density, ofMass}};
    return {temperature};
}

// What part of a solid is liquid, or still solid. None where the results don't tell it, or the heat for that counts
// already.
static std::string findMelting(const std::string& domain, const std::string& temperature, const HeatContent& content,
                               const TROVDIImp& results) {
    const auto& names = results.getVariableInfoMap();
    const auto found = std::ranges::find_if(names, [&](const auto& each) {
        return NameParseUtilities::tellsMelting(each.first) && results.hasVariable(each.first, domain);
    });
    return found == names.end() || content.variable != temperature ? "" : found->first;
}

// `capacity`: by volume. Some solvers let it count what a solid takes to melt.
static StoredHeat::Seeming findSeeming(double capacity, const std::array<double, 2>& rises,
                                       const std::array<double, 2>& melting) {
    // Above 6e6 the capacity is taken to include melting, so 8000 times 1000 gets no latent heat.
    // At 2e6 a rise of 0.5 K/s gives 1e6, and a liquid part that grows by 0.001 a second gives 2e5
    // in `melting`. With enthalpy, `capacity` is just the density, but the melting rates are 0
    // then.
    const double latent = capacity > mostCapacity ? 0 : latentOfWax;
    return {float(capacity * rises[0]), float(capacity * rises[1]), float(latent * melting[0]),
            float(latent * melting[1])};
}

StoredHeat::StoredHeat(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results)
    : mesh_(mesh), results_(results) {
    // Heat is asked for by element here, so values without element sets are passed over.
    const HeatContent content = findHeatContent(mesh.getName(), temperature, results, [](const Variable& values) {
        return !values.getElementSetNames().empty();
    });
    for (const Variable* factor : content.factors)
        factors_.emplace_back(*factor, mesh);
    steps_ = readSteps(content.variable);
    if (const std::string melting = findMelting(mesh.getName(), temperature, content, results); !melting.empty())
        ofMelting_ = readSteps(melting);
}

// Returns a whole set of steps or none, because the shares make a rate only together. If an outer
// timestep lacks the variable, the second try does with the three for the rate.
std::vector<StoredHeat::Step> StoredHeat::readSteps(const std::string& variable) const {
    std::vector<Step> steps;
    const auto read = [&](const std::vector<Instant>& instants) {
        steps.clear();
        for (const Instant& instant : instants)
            if (std::shared_ptr<const Variable> values = readInElements(variable, mesh_, results_, instant.timestep))
                steps.push_back({instant, values, ElementValues(*values, mesh_)});
        return steps.size() == instants.size();
    };
    if (!read(findSteps(results_)) && !read(findInstantsAround(results_, stepsForRate)))
        steps.clear();
    return steps;
}

// Needs a step after `from`. This is the plain slope, without shares: 300 at time -2 and 310 at
// time 0 give 5.
double StoredHeat::findRate(const Shape& element, size_t from) const {
    const Step &before = steps_[from], &after = steps_[from + 1];
    return before.values.has(element) && after.values.has(element)
               ? double(after.values[element].x() - before.values[element].x()) /
                     (after.instant.time - before.instant.time)
               : std::numeric_limits<double>::quiet_NaN();
}

// Compares sums over the elements, so a few that change at once weigh little beside the rest.
// Rates of 1 and 0.8 differ by 0.2 and count as steady, 1 and 0.5 don't.
bool StoredHeat::isSteady() const {
    constexpr double most = 0.3; // that it changes by, beside the larger rate
    constexpr size_t grain = 1 << 14;
    // A first step before time 0 also keeps the subtraction of 1 below from wrapping around.
    if (steps_.size() < stepsForRate || steps_[0].instant.time >= 0)
        return false;
    const auto shown = std::ranges::find(steps_, 0, [](const Step& step) { return step.instant.time; });
    // Takes the intervals on both sides of the shown step, or the last two if none follows. With
    // the shown step third of five this is min(1, 2) = 1; with it last of four, min(2, 1) = 1, so
    // findRate stays within the steps.
    const size_t first = std::min(size_t(shown - steps_.begin()) - 1, steps_.size() - stepsForRate);
    const NumberedElements elements(mesh_);
    const size_t count = mesh_.getElementVolumes().size();
    struct Sums {
        double changes = 0, rates = 0;
    };
    // Each block has its own sums, so threads needn't lock as long as their ranges don't share a
    // block. The count is rounded up: 20000 elements make 2.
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
    // One element that lacks a value makes `changes` not a number, the comparison fails and the
    // solid counts as not steady. Where nothing changes, 0 <= 0 holds.
    return all.changes <= most * all.rates;
}

// Where heating has just changed, the timesteps around tell different rates.
float StoredHeat::Seeming::findHidden(float made) const {
    constexpr float times = 2, steady = 0.6f; // beside the warming
    // With now = 1e5, byNearest = 1.2e5 and made = -3e5 the result is 3e5. It is 0 with byNearest
    // = 1.7e5, as the rates differ too much, or with made = -1.5e5, which is too little. It is
    // also 0 where `now` is 0.
    const bool isOpposite = made * now < 0, isSteady = std::abs(byNearest - now) < steady * std::abs(now);
    return isOpposite && isSteady && std::abs(made) > times * std::abs(now) ? std::abs(made) : 0;
}

// Shares of -0.5, 0 and 0.5 on 300, 310 and 316 give 8. A missing value clears both rates, as the
// rest of the sum would be far off. Without steps the rates are 0, as for a solid with no melting
// fraction.
std::array<double, 2> StoredHeat::findRates(const std::vector<Step>& steps, const Shape& element) {
    std::array<double, 2> rates{};
    for (const Step& step : steps) {
        if (!step.values.has(element))
            return {};
        const auto value = double(step.values[element].x());
        rates[0] += step.instant.share * value;
        rates[1] += step.instant.shareOfNearest * value;
    }
    return rates;
}

// An element that lacks a factor gets zeros rather than usualCapacity, which stands in only when
// the whole solid has no factors.
StoredHeat::Seeming StoredHeat::operator()(const Shape& element) const {
    double taken = factors_.empty() ? usualCapacity : 1;
    for (const ElementValues& factor : factors_) {
        if (!factor.has(element))
            return {};
        taken *= double(factor[element].x());
    }
    return findSeeming(taken, findRates(steps_, element), findRates(ofMelting_, element));
}

// At each node how fast a value rises, and that by the nearest timestep; none where one of them lacks it.
static std::vector<std::array<double, 2>> readRises(const DomainGeometry& mesh, const std::string& variable,
                                                    TROVDIImp& results, const std::vector<Instant>& instants) {
    const size_t count = mesh.getVertices().size();
    // An empty result means that there are no rates, so zeros to add to are made only if there are
    // timesteps.
    std::vector<std::array<double, 2>> rises(instants.empty() ? 0 : count);
    for (const Instant& instant : instants)
        try {
            const trovdi::DIFieldData read = results.readVertexVariable(variable, mesh.getName(), instant.timestep);
            // Values are matched to nodes by index, so one timestep with another count or several
            // components gives up the whole sum.
            if (read.undefined || read.components != 1 || read.values.size() != count)
                return {};
            parallelFor(count, 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i) {
                    // Not a number stays in the sum even where the share is 0, so a node that is
                    // undefined at one timestep has neither rate.
                    const double value =
                        isDefined(read.values[i]) ? double(read.values[i]) : std::numeric_limits<double>::quiet_NaN();
                    rises[i][0] += instant.share * value;
                    rises[i][1] += instant.shareOfNearest * value;
                }
            });
        } catch (const trovdi::DIFailure&) { // who asks for that timestep itself is told
            return {};
        }
    return rises;
}

// `heats` stays empty if no set of timesteps can be read; otherwise it has an entry for each
// vertex, in the mesh's order.
StoredAtNodes StoredAtNodes::find(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results) {
    const size_t count = mesh.getVertices().size();
    const auto findValues = [&](const Variable& values) {
        // The loop below indexes the factors by node, which needs scalars with one value for each
        // vertex.
        const auto* scalar = dynamic_cast<const ScalarVariable*>(&values);
        return scalar && scalar->getFloatValues().size() == count ? &scalar->getFloatValues() : nullptr;
    };
    const HeatContent content = findHeatContent(mesh.getName(), temperature, results,
                                                [&](const Variable& values) { return findValues(values) != nullptr; });
    const auto read = [&](const std::string& variable) {
        std::vector<std::array<double, 2>> rises = readRises(mesh, variable, results, findSteps(results));
        return rises.empty() ? readRises(mesh, variable, results, findInstantsAround(results, stepsForRate)) : rises;
    };
    const std::vector<std::array<double, 2>> rises = read(content.variable);
    if (rises.empty())
        return {};
    const std::string fraction = findMelting(mesh.getName(), temperature, content, results);
    std::vector<std::array<double, 2>> melting;
    if (!fraction.empty())
        melting = read(fraction);
    // Adds zeros where no fraction was read, so the loop can index this like the rises.
    melting.resize(count);
    StoredAtNodes stored{std::vector<StoredHeat::Seeming>(count), !content.factors.empty()};
    std::vector<const FloatYOLVector*> factors;
    for (const Variable* factor : content.factors)
        factors.push_back(findValues(*factor));
    for (size_t i = 0; i < count; ++i) {
        double taken = factors.empty() ? usualCapacity : 1;
        for (const FloatYOLVector* factor : factors)
            taken *= double((*factor)[i]);
        // A node without a rate keeps its zeros, while one that lacks just the melting fraction
        // still counts its warming.
        if (!std::isnan(rises[i][0]))
            stored.heats[i] =
                findSeeming(taken, rises[i], std::isnan(melting[i][0]) ? std::array<double, 2>() : melting[i]);
    }
    return stored;
}

} // namespace yol
