#include "Corvane/src/store/FlowingGas.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/DIGas.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitDimensions.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <ranges>

namespace yol {

constexpr double usualRatio = 1.4;
constexpr double rounding = 0.02; // of means in elements, as a part of the values

template <class T>
static const T* find(const std::string& name, const std::string& domain) {
    return dynamic_cast<const T*>(DataStorage::instance()->getVariable(name, domain));
}

// Without a value no number, so that nothing is made of it.
static double numberOf(float value) {
    return isDefined(value) ? double(value) : NAN;
}

// What a function makes of the values at each vertex: the mean, and how far it scatters, as a part of that.
struct Spread {
    double mean, scatter;
};

template <class F>
static Spread findSpread(size_t count, F valueAt) {
    struct Sums {
        double values = 0, squares = 0, known = 0;
    };
    constexpr size_t grain = 1 << 16;
    std::vector<Sums> blocks(count / grain + 1);
    parallelFor(count, grain, [&](size_t begin, size_t end) {
        Sums sums;
        for (size_t i = begin; i < end; ++i)
            if (const double value = valueAt(i); std::isfinite(value)) {
                sums.values += value;
                sums.squares += value * value;
                ++sums.known;
            }
        blocks[begin / grain] = sums;
    });
    Sums all;
    for (const Sums& block : blocks) {
        all.values += block.values;
        all.squares += block.squares;
        all.known += block.known;
    }
    const double mean = all.values / all.known;
    return {mean, std::sqrt(std::max(0.0, all.squares / all.known - mean * mean)) / std::abs(mean)};
}

template <class F>
static double findMean(size_t count, F valueAt) {
    return findSpread(count, valueAt).mean;
}

// How much y rises with x; 0 where other things change it as well. `alike`: what part of it goes with x.
template <class X, class Y>
static double findRise(size_t count, X xAt, Y yAt, double alike = 0.99) {
    const double x = findMean(count, xAt), y = findMean(count, yAt);
    const double both = findMean(count, [&](size_t i) { return (xAt(i) - x) * (yAt(i) - y); }),
                 ofX = findMean(count, [&](size_t i) { return (xAt(i) - x) * (xAt(i) - x); }),
                 ofY = findMean(count, [&](size_t i) { return (yAt(i) - y) * (yAt(i) - y); });
    return both > 0 && both * both > alike * ofX * ofY ? both / ofX : 0;
}

// --- Heat capacity

static double readHeatCapacityRatio(const std::string& domain, double gasConstant) {
    const auto* file = dynamic_cast<const trovdi::DIGasSource*>(OpenCases::getDI(domain, ""));
    return file ? file->getHeatCapacityRatio(domain, gasConstant) : 0;
}

template <class Read>
static double findHeatCapacityByEnergy(Read read, const std::string& phase, const std::string& domain,
                                       const FloatYOLVector& temperatures, double gasConstant) {
    struct Energy {
        const char* name;
        const char* velocity; // whose energy is in it; "" for none
        double difference;    // from the enthalpy, for each degree
    };
    for (const auto& [name, velocityName, difference] : {Energy{"Static Enthalpy", "", 0},
                                                         {"Internal Energy", "", gasConstant},
                                                         {"Total Enthalpy", "Velocity", 0},
                                                         {"Total Enthalpy in Stn Frame", "Velocity in Stn Frame", 0}}) {
        const FloatYOLVector* const energies = read(name);
        const auto* velocity = energies && *velocityName ? find<VectorVariable>(phase + velocityName, domain) : nullptr;
        if (!energies || (*velocityName && (!velocity || velocity->getTripletValues().size() != energies->size())))
            continue;
        const TripletYOLVector* speeds = velocity ? &velocity->getTripletValues() : nullptr;
        const auto temperatureAt = [&](size_t i) { return numberOf(temperatures[i]); };
        const double rise = findRise(temperatures.size(), temperatureAt, [&](size_t i) {
            const Triplet speed = speeds ? (*speeds)[i] : Triplet();
            return speed.isUndefined() ? NAN : numberOf((*energies)[i]) - speed.dot(speed) / 2;
        });
        if (rise > 0)
            return rise + difference;
    }
    return 0;
}

static const ScalarVariable* findRatioOfUser(const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    Geometry* mesh = store.hasVariableObject(FlowingGas::ratioName) ? store.getGeometry(domain) : nullptr;
    return mesh ? dynamic_cast<const ScalarVariable*>(mesh->getVariable(FlowingGas::ratioName)) : nullptr;
}

// Per mass and at constant pressure; 0 when nothing tells it.
static double findHeatCapacity(const std::string& phase, const std::string& domain, const FloatYOLVector& temperatures,
                               double gasConstant) {
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    const auto read = [&](const std::string& name) -> const FloatYOLVector* {
        const auto* variable = results.hasVariable(phase + name, domain) ? find<ScalarVariable>(phase + name, domain)
                               : name == FlowingGas::ratioName           ? findRatioOfUser(domain)
                                                                         : nullptr;
        return variable && variable->getFloatValues().size() == temperatures.size() ? &variable->getFloatValues()
                                                                                    : nullptr;
    };
    const auto fromRatio = [&](double ratio) { return gasConstant * ratio / (ratio - 1); };
    for (const char* name :
         {"Specific Heat Capacity At Constant Pressure", "SpecificHeatPressure"}) // the latter of CGNS
        if (const FloatYOLVector* known = read(name))
            return findMean(known->size(), [&](size_t i) { return numberOf((*known)[i]); });
    if (const FloatYOLVector* ratios = read(FlowingGas::ratioName))
        return fromRatio(findMean(ratios->size(), [&](size_t i) { return numberOf((*ratios)[i]); }));
    if (const FloatYOLVector* sound = read("Local Speed of Sound")) {
        return fromRatio(findMean(sound->size(), [&](size_t i) {
            return std::pow(numberOf((*sound)[i]), 2) / (gasConstant * numberOf(temperatures[i]));
        }));
    }
    if (const double ratio = readHeatCapacityRatio(domain, gasConstant); ratio > 1)
        return fromRatio(ratio);
    if (const FloatYOLVector* atVolume = read("SpecificHeatVolume"))
        return findMean(atVolume->size(), [&](size_t i) { return numberOf((*atVolume)[i]); }) + gasConstant;
    if (const double byEnergy = findHeatCapacityByEnergy(read, phase, domain, temperatures, gasConstant); byEnergy > 0)
        return byEnergy;
    for (const std::string frame : {"", " in Stn Frame"})
        for (const bool isMach : {false, true}) {
            const FloatYOLVector* known = read((isMach ? "Mach Number" : "Total Temperature") + frame);
            const auto* velocity = known ? find<VectorVariable>(phase + "Velocity" + frame, domain) : nullptr;
            if (!velocity || velocity->getTripletValues().size() != temperatures.size())
                continue;
            double energy = 0, rise = 0; // of all vertices, as those beside walls tell little
            for (size_t i = 0; i < temperatures.size(); ++i)
                if (const Triplet speed = velocity->getTripletValues()[i];
                    !speed.isUndefined() && isDefined((*known)[i]) && isDefined(temperatures[i])) {
                    const double value = (*known)[i];
                    energy += speed.dot(speed) / 2;
                    rise += isMach ? value * value * temperatures[i] / 2 : value - temperatures[i];
                }
            if (rise > 0 && energy > 0)
                return isMach ? fromRatio(energy / rise / gasConstant) : energy / rise;
        }
    return 0;
}

// --- State

namespace {

// At each vertex.
struct State {
    const FloatYOLVector &pressures, &densities;
    const FloatYOLVector* temperatures; // null where the results have none
    bool hasUnits;
    double referencePressure = 0;

    size_t size() const { return densities.size(); }
    double pressure(size_t i) const { return numberOf(pressures[i]) + referencePressure; }
    double density(size_t i) const { return numberOf(densities[i]); }
    double temperature(size_t i) const { return temperatures ? numberOf((*temperatures)[i]) : 1; }
    double product(size_t i) const { return density(i) * temperature(i); } // an ideal gas has such a pressure
    double constant(size_t i) const { return pressure(i) / product(i); }

    template <class Test>
    bool isAny(Test test) const {
        return std::ranges::any_of(std::views::iota(size_t(0), size()), test);
    }
    template <class Value>
    Spread spreadOf(Value value) const {
        return findSpread(size(), [&](size_t i) { return (this->*value)(i); });
    }
};

} // namespace

static bool hasUnits(const std::string& variable, const std::string& domain) {
    const auto& variables = OpenCases::getDI(domain, "")->getVariableInfoMap();
    const auto known = variables.find(variable);
    return known == variables.end() || UnitDimensions(known->second.dimensions) != UnitDimensions();
}

static double inBase(double value, const char* units) {
    return Quantity(value, units).convertToBase().getVal();
}

// Of heavy vapours that nearly condense, and of hydrogen: as an ideal gas, and where it is dense.
constexpr double lowestConstant = 20, highestIdealConstant = 4200, highestConstant = 7000;

static bool isOfGas(double constant, double highest) {
    return constant > inBase(lowestConstant, "J kg^-1 K^-1") && constant < inBase(highest, "J kg^-1 K^-1");
}

static bool isHeatOfGas(double atConstantPressure, double constant) {
    const double ratio = atConstantPressure / (atConstantPressure - constant);
    return ratio > 1.01 && ratio < 1.8;
}

static bool isLiquid(const State& state) {
    const double dense = inBase(400, "kg m^-3");
    return state.hasUnits && state.isAny([&](size_t vertex) { return state.density(vertex) > dense; });
}

// Nothing where the results don't tell it.
static std::optional<State> readState(const std::string& phase, const std::string& domain) {
    const auto* pressure = find<ScalarVariable>(phase + "Pressure", domain);
    const auto* density = find<ScalarVariable>(phase + "Density", domain);
    const auto* temperature = find<ScalarVariable>(phase + "Temperature", domain);
    if (!pressure || !density)
        return std::nullopt;
    const State state{pressure->getFloatValues(), density->getFloatValues(),
                      temperature ? &temperature->getFloatValues() : nullptr, hasUnits(phase + "Pressure", domain)};
    const bool fits =
        state.pressures.size() == state.size() && (!temperature || state.temperatures->size() == state.size());
    return fits ? std::optional(state) : std::nullopt;
}

// --- What pressures are relative to

namespace {

struct Reference {
    double pressure;
    bool isGuess;
};

} // namespace

double FlowingGas::readReferencePressure(const std::string& domain) {
    // Always in one case: that which is asked whether it has the expression is the one whose value counts.
    const ExpressionScope scope(domain.empty() ? getActiveCasePath() + "/" : domain);
    const bool isThere = expressions::findMeaning(FlowingGas::referenceName).kind == expressions::Meaning::expression;
    return isThere ? ExpressionEvaluator::evalSingleValue(FlowingGas::referenceName, "").convertToBase().getVal() : 0;
}

static bool isReferenceOfUser() {
    const ResultsExpressions& results = ResultsExpressions::instance();
    return !results.isDefined(FlowingGas::referenceName) || !results.getEdited(FlowingGas::referenceName).empty();
}

// Pressures of an ideal gas rise with density * temperature: from zero, or from what they are relative to. Nothing
// where other things change the pressure, or nothing does.
static std::optional<double> estimateReference(const State& state) {
    const double rise = findRise(
        state.size(), [&](size_t i) { return state.product(i); }, [&](size_t i) { return state.pressure(i); });
    if (!state.temperatures || rise == 0 || (state.hasUnits && !isOfGas(rise, highestIdealConstant)))
        return std::nullopt;
    return rise * state.spreadOf(&State::product).mean - state.spreadOf(&State::pressure).mean;
}

struct Telling {
    State state;
    double reference;
    std::shared_ptr<const void> values = {}; // of that state, where they are of another timestep
};

// A run that starts from rest has an even pressure, and ends with what the machine makes of it.
static std::optional<Telling> findTellingAtEnd(const State& now, const std::string& phase, const std::string& domain) {
    constexpr double even = 1e-5;
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    const DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    if (!mesh || !results.isTransientCase() || now.spreadOf(&State::density).scatter > even)
        return std::nullopt;
    const auto values = std::make_shared<std::array<FloatYOLVectorConcrete, 3>>();
    for (size_t i = 0; const char* const name : {"Pressure", "Density", "Temperature"}) {
        trovdi::DIFieldData atVertices;
        const std::unique_ptr<Variable> inElements =
            readInElements(phase + name, *mesh, results, results.getTransientInfoMap().rbegin()->first, &atVertices);
        if (!inElements || inElements->isVector())
            return std::nullopt;
        std::vector<float> all(atVertices.values.begin(), atVertices.values.end());
        for (const std::string& set : all.empty() ? mesh->getElementSetNames() : std::vector<std::string>()) {
            const SetValues inSet(*inElements, VarLocation::Element, set);
            for (size_t element = 0; element < inSet.size(); ++element)
                all.push_back(inSet[element].x());
        }
        (*values)[i++] = FloatYOLVectorConcrete(std::move(all));
    }
    const State state{(*values)[0], (*values)[1], &(*values)[2], now.hasUnits};
    const std::optional<double> reference = estimateReference(state);
    return reference ? std::optional(Telling{state, *reference, values}) : std::nullopt;
}

// One holds for all domains of a case, though the flow may be even in some of them: the first that tells it, or
// nothing.
static std::optional<Telling> findTelling(const State& own, const std::string& phase, const std::string& ownDomain) {
    if (const std::optional<double> reference = estimateReference(own))
        return Telling{own, *reference};
    if (isLiquid(own))
        return std::nullopt;
    const std::string caseName = OpenCases::getDI(ownDomain, "")->getCaseName();
    for (const std::string& domain : DataStorage::instance()->getLoadedDomainsForCase(caseName))
        if (const std::optional<State> state = readState(phase, domain))
            if (const std::optional<double> reference = estimateReference(*state))
                return Telling{*state, *reference};
    return findTellingAtEnd(own, phase, ownDomain);
}

// The user gives one value for all cases. He doesn't mean pressures that follow the law of gases far better without it,
// whether the case that he means is loaded, too, or not. Dense gases don't follow it well, whatever is added.
static bool isMeantForOthers(double told, double estimate, State state) {
    constexpr double farBetter = 4, little = 0.15;
    const auto findScatter = [&](double reference) {
        state.referencePressure = reference;
        return state.spreadOf(&State::constant).scatter;
    };
    const double withIt = findScatter(told);
    const bool isOther = std::abs(estimate - told) > little * std::abs(state.spreadOf(&State::pressure).mean);
    return farBetter * findScatter(0) < withIt || (isOther && farBetter * findScatter(estimate) < withIt);
}

static Reference findReference(const State& state, const std::string& phase, const std::string& domain) {
    const double told =
        hasWholePressures(*OpenCases::getDI(domain, "")) ? 0 : FlowingGas::readReferencePressure(domain);
    if (!state.temperatures || (told != 0 && !isReferenceOfUser()))
        return {told, false};
    const std::optional<Telling> telling = findTelling(state, phase, domain);
    if (!telling)
        return {told, false};
    const double estimate = telling->reference;
    if (told != 0 && !isMeantForOthers(told, estimate, telling->state))
        return {told, false};
    // Where it is little beside the pressures, it may as well be the difference from an ideal gas, and hardly matters.
    constexpr double little = 0.15;
    const bool isRelative = estimate > little * (estimate + state.spreadOf(&State::pressure).mean);
    return {isRelative ? estimate : 0, isRelative};
}

std::string FlowingGas::defineOwnReference(const std::string& domain) {
    const std::optional<State> state = OpenCases::getDI(domain, "") ? readState("", domain) : std::nullopt;
    const double own = state ? findReference(*state, "", domain).pressure : 0;
    if (!state || own == readReferencePressure(domain))
        return referenceName;
    return state->hasUnits ? StringUtilities::toString(own / inBase(1, "Pa")) + " [Pa]"
                           : StringUtilities::toString(own);
}

// As in a gas on its way through a machine, and not where others mix with it.
static bool risesWithPressure(const State& state) {
    constexpr double mostly = 0.8, lowestPower = 0.4, highestPower = 1.3;
    const double power = findRise(
        state.size(), [&](size_t i) { return std::log(state.pressure(i)); },
        [&](size_t i) { return std::log(state.density(i)); }, mostly);
    return power > lowestPower && power < highestPower;
}

// Liquids hardly change their density, whatever the pressure. Nor do gases that the solver takes for such.
static bool isCompressed(const State& state, const Spread& constant) {
    constexpr double even = 1e-5, least = 0.2;
    const double ofDensity = state.spreadOf(&State::density).scatter;
    if (isLiquid(state) || ofDensity + even < least * state.spreadOf(&State::pressure).scatter)
        return false;
    const bool followsLaw = ofDensity > 5 * constant.scatter; // of ideal gases
    if (followsLaw || !state.temperatures)
        return true;
    // Refrigerants, wet steam and what burns follow it roughly. Pressures that are relative to another may be so, too.
    return state.hasUnits && isOfGas(constant.mean, highestConstant) &&
           (constant.scatter < rounding || !state.isAny([&](size_t vertex) { return state.pressure(vertex) <= 0; }));
}

// Without temperatures only the file itself can tell it.
static double findHeatCapacity(const State& state, const std::string& phase, const std::string& domain,
                               double gasConstant) {
    if (state.temperatures)
        return findHeatCapacity(phase, domain, *state.temperatures, gasConstant);
    const double ratio = readHeatCapacityRatio(domain, 0);
    return ratio > 1 ? gasConstant * ratio / (ratio - 1) : 0;
}

std::string FlowingGas::defineOwnRatio(const std::string& domain) {
    std::optional<State> state = OpenCases::getDI(domain, "") ? readState("", domain) : std::nullopt;
    if (!state)
        return StringUtilities::toString(usualRatio);
    state->referencePressure = findReference(*state, "", domain).pressure;
    const double gasConstant = state->spreadOf(&State::constant).mean,
                 told = findHeatCapacity(*state, "", domain, gasConstant);
    return StringUtilities::toString(isHeatOfGas(told, gasConstant) ? told / (told - gasConstant) : usualRatio);
}

// --- What is a guess

// Slow flows are hardly compressed.
static bool isFast(const VectorVariable& velocity, double enthalpy) {
    constexpr double slow = 0.02; // Mach 0.3
    const TripletYOLVector& speeds = velocity.getTripletValues();
    return std::any_of(speeds.begin(), speeds.end(), [&](const Triplet& speed) {
        return !speed.isUndefined() && speed.dot(speed) / 2 > slow * enthalpy;
    });
}

// Once for each case: it has many domains, and several variables that need the gas. The subject has what the user may
// change, so that he is told again if that doesn't help.
static void warnOnce(const std::string& domain, const std::string& subject, const UserMsg& text) {
    const auto isNew = [&] {
        const KnownTroubles fromBefore;
        return WarningsOnce::isNew(OpenCases::getDI(domain, "")->getCaseName() + ": " + subject);
    };
    if (isNew())
        warn(text);
}

// A gas after all, perhaps: its density changes otherwise than by the temperature alone.
static void warnOfLostGas(const State& state, const VectorVariable& velocity, const std::string& domain) {
    if (state.hasUnits && state.temperatures && !isLiquid(state) &&
        state.spreadOf(&State::density).scatter > rounding && state.spreadOf(&State::product).scatter > rounding &&
        isFast(velocity, inBase(3e5, "J kg^-1"))) // of cold air
        warnOnce(
            domain, "lost gas " + std::to_string(state.referencePressure),
            UserMsg(
                "Total pressures and temperatures are worked out as if nothing compressed the flow, though its density "
                "changes: its pressures seem to be relative. Give the expression '%1' what they are relative to.")
                .arg(FlowingGas::referenceName));
}

static void warnOfReference(const State& state, const std::string& domain) {
    const std::string about =
        StringUtilities::toString(state.referencePressure / (state.hasUnits ? inBase(1, "bar") : 1), "%.4g");
    warnOnce(
        domain, "reference pressure",
        UserMsg("The pressures of a gas seem to be relative to about %1: its total pressures are worked out so. Give "
                "the expression '%2' the right value.")
            .arg(state.hasUnits ? about + " bar" : about)
            .arg(FlowingGas::referenceName));
}

static void warnOfRatio(double toldHeatCapacity, const std::string& domain) {
    warnOnce(
        domain, "ratio of heat capacities " + std::to_string(toldHeatCapacity),
        UserMsg(
            "The results don't tell the ratio of heat capacities of their gas: total pressures and temperatures are "
            "worked out with %1, as for cold air. For another one, make a variable '%2' with that number as its "
            "expression.")
            .arg(usualRatio)
            .arg(FlowingGas::ratioName));
}

static bool isColdAir(const State& state, double constant) { // what burns in it has the same constant
    return state.hasUnits && std::abs(constant / inBase(287.05, "J kg^-1 K^-1") - 1) < 0.01 &&
           state.spreadOf(&State::temperature).mean < inBase(500, "K");
}

// One that the user has made for the exhaust of a turbine counts for the air of its compressor, too.
static void warnOfSharedRatio(double ratio, const std::string& domain) {
    constexpr double little = 0.02; // as in damp air
    if (std::abs(ratio - usualRatio) < little || CaseObjects::getCases().size() < 2 || !findRatioOfUser(domain))
        return;
    const std::string shown = StringUtilities::toString(ratio, "%.4g");
    warnOnce(
        domain, "shared ratio " + shown,
        UserMsg("The variable '%1' counts for all results: the air of '%2' is worked out with %3, too, not with %4. "
                "To give each its own, let the expression tell them apart, as 'if(Temperature > 500 [K], %3, "
                "%4)' does.")
            .arg(FlowingGas::ratioName)
            .arg(OpenCases::getDI(domain, "")->getCaseName())
            .arg(shown)
            .arg(usualRatio));
}

// ---

std::optional<FlowingGas> FlowingGas::find(const std::string& phase, const std::string& domain,
                                           const VectorVariable& velocity) {
    std::optional<State> found = readState(phase, domain);
    const double toldRatio = found && !found->temperatures ? readHeatCapacityRatio(domain, 0) : 0;
    if (!found || (!found->temperatures && toldRatio <= 1 && !risesWithPressure(*found)))
        return std::nullopt;
    State& state = *found;
    const Reference reference = findReference(state, phase, domain);
    state.referencePressure = reference.pressure;
    const Spread constant = state.spreadOf(&State::constant);
    if (!isCompressed(state, constant)) {
        warnOfLostGas(state, velocity, domain);
        return std::nullopt;
    }
    const double told = findHeatCapacity(state, phase, domain, constant.mean);
    const bool isTold = isHeatOfGas(told, constant.mean);
    const double heatCapacity = isTold ? told : constant.mean * usualRatio / (usualRatio - 1);
    if (isFast(velocity, heatCapacity * state.spreadOf(&State::temperature).mean)) {
        if (reference.isGuess)
            warnOfReference(state, domain);
        if (!isTold && !isColdAir(state, constant.mean))
            warnOfRatio(told, domain);
        if (isTold && isColdAir(state, constant.mean))
            warnOfSharedRatio(told / (told - constant.mean), domain);
    }
    return FlowingGas{constant.mean, heatCapacity, state.referencePressure};
}

double FlowingGas::getTotalPressure(double pressure, double density, double energy) const {
    const double whole = pressure + referencePressure, enthalpy = heatCapacity * whole / (density * constant);
    return whole > 0 ? whole * std::pow(1 + energy / enthalpy, heatCapacity / constant) - referencePressure
                     : pressure + energy * density;
}

} // namespace yol
