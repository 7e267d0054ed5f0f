#include "Corvane/src/store/StationaryFrame.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/DIGas.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitDimensions.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

namespace {

using Place = Variable::Description;

constexpr std::string_view suffix = " in Stn Frame";
constexpr std::string_view velocityName = "Velocity";
constexpr size_t grain = 1 << 16;

// A quantity of the flow brought to rest: that of the moving flow and a share of half the square of its speed.
struct Total {
    std::string_view name;
    const char* source;
    const char* property; // that the share is multiplied with or divided by; "" for neither
    bool isDivided;
    const char* description;
};
constexpr Total totals[] = {{"Total Pressure", "Pressure", "Density", false, "Pressure + density * speed^2 / 2"},
                            {"Total Temperature", "Temperature", "Specific Heat Capacity At Constant Pressure", true,
                             "Temperature + speed^2 / (2 * specific heat capacity)"},
                            {"Total Enthalpy", "Static Enthalpy", "", false, "Enthalpy + speed^2 / 2"}};

bool hasMovingDomain(const TROVDIImp& results) {
    const auto isMoving = [&](const auto& domain) {
        const trovdi::DIFrameMotion motion = results.getFrameMotion(domain.first);
        return motion.angularVelocity != 0 || Triplet(motion.translationVelocity[0], motion.translationVelocity[1],
                                                      motion.translationVelocity[2]) != Triplet();
    };
    const auto& domains = results.getDomainInfoMap();
    return std::any_of(domains.begin(), domains.end(), isMoving);
}

// --- Values

// Variables without hybrid values stand in with their conservative ones.
Place choose(const Variable& variable, const Place& place) {
    return {variable.getAllTypes(place.location).contains(place.type) ? place.type : VarType::Conservative,
            place.location, place.set};
}

// What stands in the elements is spread to the vertices afterwards when `leavesVertices`: between a domain that turns
// and one that doesn't, only the velocity that both see alike goes on from one element to the next.
std::unique_ptr<Variable> makeVelocity(const VectorVariable& velocity, const FrameMotion& motion, ValuePoints points,
                                       bool leavesVertices) {
    auto result = std::make_unique<VectorVariable>(VarType::Current, velocity.getLocation());
    for (const Place& place : velocity.getLists()) {
        if (leavesVertices && place.location == VarLocation::Vertex && !velocity.getElementSetNames().empty())
            continue;
        const TripletYOLVector& relative = velocity.getTripletValues(place);
        const TripletYOLVector& at = points.at(place);
        if (relative.size() != at.size())
            throw data::error(UserMsg("The values of '%1' don't fit to the mesh of domain '%2'.")
                                  .arg(velocity.getName())
                                  .arg(velocity.getDomain()));
        TripletYOLVector values(relative.size());
        parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                values[i] = relative[i].isUndefined() ? relative[i] : motion.convert(relative[i], at[i]);
        });
        result->setTripletValues(std::move(values), place);
    }
    return result;
}

// Of the heat capacities at constant pressure and at constant volume.
constexpr double usualRatio = 1.4;
constexpr const char* ratioName = "SpecificHeatRatio"; // in the file, or made by the user

// A gas that is compressed on its way to rest, as fast ones are. Liquids, and gases that the solver takes for such,
// have none.
struct PerfectGas {
    double constant, heatCapacity; // per mass
    double referencePressure;      // to which pressures are added
    bool isHeatKnown;              // else the heat capacity is that of most gases
    double enthalpyOfGuess;        // per mass, in the mean, where that is a guess; else 0

    double getTotalPressure(double pressure, double density, double energy) const {
        const double absolute = pressure + referencePressure, heat = heatCapacity * absolute / (density * constant);
        return absolute > 0 ? absolute * std::pow(1 + energy / heat, heatCapacity / constant) - referencePressure
                            : pressure + energy * density;
    }
};

std::unique_ptr<Variable> makeTotal(const Total& total, const ScalarVariable& source, const VectorVariable& velocity,
                                    const ScalarVariable* property, const std::optional<PerfectGas>& gas) {
    auto result = std::make_unique<ScalarVariable>(VarType::Current, source.getLocation());
    for (const Place& place : velocity.getLists()) {
        const FloatYOLVector& moving = source.getFloatValues(choose(source, place));
        const TripletYOLVector& speeds = velocity.getTripletValues(place);
        const FloatYOLVector* factors = property ? &property->getFloatValues(choose(*property, place)) : nullptr;
        const float constant = gas && total.isDivided ? static_cast<float>(gas->heatCapacity) : 1;
        if (moving.size() != speeds.size() || (factors && factors->size() != speeds.size()))
            continue; // it has no values here
        FloatYOLVectorConcrete values(moving.size());
        parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const float factor = factors ? (*factors)[i] : constant;
                if (!isDefined(moving[i]) || speeds[i].isUndefined() || !isDefined(factor)) {
                    values[i] = UNDEFINED;
                    continue;
                }
                const float energy = speeds[i].dot(speeds[i]) / 2;
                values[i] = gas && !total.isDivided
                                ? static_cast<float>(gas->getTotalPressure(moving[i], factor, energy))
                                : moving[i] + (total.isDivided ? energy / factor : energy * factor);
            }
        });
        result->setFloatValues(std::move(values), place);
    }
    return result;
}

// --- Names

// "Water.", "Total Pressure", true for "Water.Total Pressure in Stn Frame".
struct Name {
    std::string phase;
    std::string quantity;
    bool isStationary;
};

Name split(const std::string& name) {
    const bool isStationary = name.ends_with(suffix);
    const std::string rest = name.substr(0, name.size() - (isStationary ? suffix.size() : 0));
    const size_t quantity = rest.rfind('.') + 1; // 0 without a phase
    return {rest.substr(0, quantity), rest.substr(quantity), isStationary};
}

template <class T>
const T* find(const std::string& name, const std::string& domain) {
    return dynamic_cast<const T*>(DataStorage::instance()->getVariable(name, domain));
}

// For solids, and for timesteps without a velocity.
template <class T>
std::unique_ptr<Variable> makeUndefined(size_t count) {
    auto variable = std::make_unique<T>();
    variable->makeUndef(VarType::Conservative, count);
    return variable;
}

trovdi::DIVariableInfo describe(const trovdi::DIVariableInfo& source, const std::string& name,
                                const std::string& description) {
    trovdi::DIVariableInfo info = source;
    info.name = name;
    info.group = "Derived";
    info.userLevel = "2";
    info.description = description;
    info.ranges = {};
    info.ranges.isValid = false;
    return info;
}

} // namespace

// Of the two velocities, the one from the other. Only what the file lists gets its vertices afterwards: a run in which
// nothing turns may stand beside one with a rotor, and knows no velocity in another frame.
static std::unique_ptr<Variable> makeVelocityFrom(const std::string& source, const std::string& name,
                                                  const std::string& domain, const DomainGeometry& mesh) {
    const bool forwards = name.ends_with(suffix);
    const auto* velocity = find<VectorVariable>(source, domain);
    if (!velocity || velocity->isUndef(VarType::Conservative))
        return velocity ? makeUndefined<VectorVariable>(mesh.getVertices().size()) : nullptr;
    TROVDIImp& results = *OpenCases::getDI(domain, "");
    const bool isListed = results.getVariableInfoMap().contains(name);
    return makeVelocity(*velocity, FrameMotion(results, domain, forwards), {mesh, results},
                        isListed && (!forwards || isCgns(results)));
}

// Without a value no number, so that nothing is made of it.
static double numberOf(float value) {
    return isDefined(value) ? double(value) : NAN;
}

// The mean of what a function makes of the values at each vertex, and how far these scatter, as a part of it.
template <class F>
static std::pair<double, double> findMean(size_t count, F valueAt) {
    double sum = 0, squares = 0, known = 0;
    for (size_t i = 0; i < count; ++i)
        if (const double value = valueAt(i); std::isfinite(value)) {
            sum += value;
            squares += value * value;
            ++known;
        }
    const double mean = sum / known;
    return {mean, std::sqrt(std::max(0.0, squares / known - mean * mean)) / std::abs(mean)};
}

static double readHeatCapacityRatio(const std::string& domain, double gasConstant) {
    const auto* file = dynamic_cast<const trovdi::DIGasSource*>(OpenCases::getDI(domain, ""));
    return file ? file->getHeatCapacityRatio(domain, gasConstant) : 0;
}

// In J/(kg K), whatever units the numbers have; 0 for results without units.
static double toSpecificGasConstant(double constant, const std::string& temperature, const std::string& domain) {
    const auto& variables = OpenCases::getDI(domain, "")->getVariableInfoMap();
    const auto known = variables.find(temperature);
    const bool isPlain = known != variables.end() && UnitDimensions(known->second.dimensions) == UnitDimensions();
    return isPlain ? 0 : constant / Quantity(1, "J kg^-1 K^-1").convertToBase().getVal();
}

// How much an energy per mass rises with the temperature; 0 where other things change it as well.
template <class F>
static double findRise(const FloatYOLVector& temperatures, F energyAt) {
    constexpr double alike = 0.99;
    const size_t count = temperatures.size();
    const double middle = findMean(count, [&](size_t i) { return numberOf(temperatures[i]); }).first,
                 energy = findMean(count, energyAt).first;
    const auto meanOf = [&](auto product) {
        return findMean(count,
                        [&](size_t i) { return product(numberOf(temperatures[i]) - middle, energyAt(i) - energy); })
            .first;
    };
    const double both = meanOf([](double t, double e) { return t * e; }),
                 ofTemperature = meanOf([](double t, double) { return t * t; }),
                 ofEnergy = meanOf([](double, double e) { return e * e; });
    return both > 0 && both * both > alike * ofTemperature * ofEnergy ? both / ofTemperature : 0;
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
        const double rise = findRise(temperatures, [&](size_t i) {
            const Triplet speed = velocity ? velocity->getTripletValues()[i] : Triplet();
            return speed.isUndefined() ? NAN : numberOf((*energies)[i]) - speed.dot(speed) / 2;
        });
        if (rise > 0)
            return rise + difference;
    }
    return 0;
}

static const ScalarVariable* findRatioOfUser(const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    const GenericZAQObject* object = store.getVariableObject(ratioName);
    Geometry* mesh = object && object->isA("user-variable") ? store.getGeometry(domain) : nullptr;
    return mesh ? dynamic_cast<const ScalarVariable*>(mesh->getVariable(ratioName)) : nullptr;
}

// Per mass and at constant pressure; 0 when nothing tells it.
static double findHeatCapacity(const std::string& phase, const std::string& domain, const FloatYOLVector& temperatures,
                               double gasConstant) {
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    const auto read = [&](const std::string& name) -> const FloatYOLVector* {
        const auto* variable = results.hasVariable(phase + name, domain) ? find<ScalarVariable>(phase + name, domain)
                               : name == ratioName                       ? findRatioOfUser(domain)
                                                                         : nullptr;
        return variable && variable->getFloatValues().size() == temperatures.size() ? &variable->getFloatValues()
                                                                                    : nullptr;
    };
    const auto fromRatio = [&](double ratio) { return gasConstant * ratio / (ratio - 1); };
    for (const char* name :
         {"Specific Heat Capacity At Constant Pressure", "SpecificHeatPressure"}) // the latter of CGNS
        if (const FloatYOLVector* known = read(name))
            return findMean(known->size(), [&](size_t i) { return numberOf((*known)[i]); }).first;
    if (const FloatYOLVector* ratios = read(ratioName))
        return fromRatio(findMean(ratios->size(), [&](size_t i) { return numberOf((*ratios)[i]); }).first);
    if (const FloatYOLVector* sound = read("Local Speed of Sound")) {
        return fromRatio(findMean(sound->size(), [&](size_t i) {
                             return std::pow(numberOf((*sound)[i]), 2) / (gasConstant * numberOf(temperatures[i]));
                         }).first);
    }
    if (const double ratio = readHeatCapacityRatio(domain, gasConstant); ratio > 1)
        return fromRatio(ratio);
    if (const FloatYOLVector* atVolume = read("SpecificHeatVolume"))
        return findMean(atVolume->size(), [&](size_t i) { return numberOf((*atVolume)[i]); }).first + gasConstant;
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

static std::optional<PerfectGas> findGas(const std::string& phase, const std::string& domain) {
    const auto* pressure = find<ScalarVariable>(phase + "Pressure", domain);
    const auto* density = find<ScalarVariable>(phase + "Density", domain);
    const auto* temperature = find<ScalarVariable>(phase + "Temperature", domain);
    const double toldRatio = temperature ? 0 : readHeatCapacityRatio(domain, 0);
    if (!pressure || !density || !(temperature || toldRatio > 1))
        return std::nullopt;
    const FloatYOLVector &pressures = pressure->getFloatValues(), &densities = density->getFloatValues();
    // Where the ratio is told, pressures are the same at any temperature.
    const FloatYOLVectorConcrete any(temperature ? 0 : densities.size(), 1.f);
    const FloatYOLVector& temperatures = temperature ? temperature->getFloatValues() : any;
    const size_t count = temperatures.size();
    if (pressures.size() != count || densities.size() != count)
        return std::nullopt;
    const double reference = CaseObjects::getReferencePressure(domain);
    const auto [constant, scatter] = findMean(count, [&](size_t i) {
        const bool isKnown = isDefined(pressures[i]) && isDefined(densities[i]) && isDefined(temperatures[i]);
        return isKnown ? (pressures[i] + reference) / (double(densities[i]) * temperatures[i]) : NAN;
    });
    constexpr double even = 1e-5, rounding = 0.02; // of means in elements
    const double ofDensity = findMean(count, [&](size_t i) { return numberOf(densities[i]); }).second;
    const bool keepsItsDensity = ofDensity < even && scatter > even; // whatever the pressure
    if (!(constant > 0) || (temperature && !(scatter < rounding)) || keepsItsDensity)
        return std::nullopt;
    const double known =
        temperature ? findHeatCapacity(phase, domain, temperatures, constant) : constant * toldRatio / (toldRatio - 1);
    // For pressures that of air will do: what it changes is small beside the compression itself.
    const double specific = toSpecificGasConstant(constant, phase + "Temperature", domain);
    const bool isGas = specific > 0 ? specific > 50 && specific < 4200 // from refrigerants to hydrogen
                                    : ofDensity > 5 * scatter;         // it follows pressure and temperature
    const bool isLikeAir = std::abs(specific / 287.05 - 1) < 0.01;     // as what burns in it is as well
    const double heatCapacity = known > 0 || !isGas ? known : usualRatio / (usualRatio - 1) * constant;
    const double ratio = heatCapacity / (heatCapacity - constant);
    if (!(ratio > 1.01 && ratio < 1.8))
        return std::nullopt;
    const double mean = findMean(count, [&](size_t i) { return numberOf(temperatures[i]); }).first;
    const bool isAir = isLikeAir && mean < Quantity(500, "K").convertToBase().getVal();
    return PerfectGas{constant, heatCapacity, reference, known > 0 || isLikeAir,
                      known > 0 || isAir ? 0 : heatCapacity * mean};
}

// Slow flows are hardly compressed: there the ratio doesn't matter.
static void warnOfGuess(const PerfectGas& gas, const VectorVariable& velocity) {
    constexpr float slow = 0.02f; // Mach 0.3
    const TripletYOLVector& speeds = velocity.getTripletValues();
    const auto isFast = [&](const Triplet& speed) {
        return !speed.isUndefined() && speed.dot(speed) / 2 > slow * gas.enthalpyOfGuess;
    };
    if (gas.enthalpyOfGuess > 0 && std::any_of(speeds.begin(), speeds.end(), isFast))
        warn(UserMsg("The results don't tell the ratio of heat capacities of their gas: total pressures and "
                     "temperatures are worked out with %1, as for cold air. For another one, make a variable "
                     "'%2' with that number as its expression.")
                 .arg(usualRatio)
                 .arg(ratioName));
}

static std::unique_ptr<Variable> makeTotalFrom(const std::string& velocityName, const std::string& phase,
                                               const Total& total, const std::string& domain, size_t vertices) {
    const bool lacksHeatCapacity = total.isDivided && !find<ScalarVariable>(phase + total.property, domain);
    const std::optional<PerfectGas> gas =
        total.name == "Total Pressure" || lacksHeatCapacity ? findGas(phase, domain) : std::nullopt;
    const auto* velocity = find<VectorVariable>(velocityName, domain);
    const auto* source = find<ScalarVariable>(phase + total.source, domain);
    const auto* property = *total.property ? find<ScalarVariable>(phase + total.property, domain) : nullptr;
    if (!velocity || !source || (*total.property && !property && !(lacksHeatCapacity && gas && gas->isHeatKnown)))
        return nullptr;
    const bool isUndefined = velocity->isUndef(VarType::Conservative) || source->isUndef(VarType::Conservative) ||
                             (property && property->isUndef(VarType::Conservative));
    if (gas && !isUndefined)
        warnOfGuess(*gas, *velocity);
    return isUndefined ? makeUndefined<ScalarVariable>(vertices) : makeTotal(total, *source, *velocity, property, gas);
}

// Without the enthalpy itself: in both frames it is the same, so the totals differ as the speeds do.
static std::unique_ptr<Variable> makeTotalEnthalpyFromRest(const std::string& phase, const std::string& domain) {
    const std::string velocityHere = phase + std::string(velocityName), atRest(suffix);
    const auto* total = find<ScalarVariable>(phase + "Total Enthalpy" + atRest, domain);
    const auto* here = find<VectorVariable>(velocityHere, domain);
    const auto* there = find<VectorVariable>(velocityHere + atRest, domain);
    if (!total || !here || !there)
        return nullptr;
    auto result = std::make_unique<ScalarVariable>(VarType::Current, total->getLocation());
    for (const Place& place : here->getLists()) {
        const FloatYOLVector& totals = total->getFloatValues(choose(*total, place));
        const TripletYOLVector& own = here->getTripletValues(place);
        const TripletYOLVector& other = there->getTripletValues(choose(*there, place));
        if (totals.size() != own.size() || other.size() != own.size())
            continue; // it has no values here
        FloatYOLVectorConcrete values(own.size());
        parallelFor(values.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                values[i] = isDefined(totals[i]) && !own[i].isUndefined() && !other[i].isUndefined()
                                ? totals[i] + (own[i].dot(own[i]) - other[i].dot(other[i])) / 2
                                : UNDEFINED;
        });
        result->setFloatValues(std::move(values), place);
    }
    return result;
}

// Some files have a quantity in the stationary frame alone.
static bool isOnlyStationary(const std::string& name, const std::string& domain) {
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    return !results.hasVariable(name, domain) && results.hasVariable(name + std::string(suffix), domain);
}

std::unique_ptr<Variable> StationaryFrame::makeVariable(const std::string& name, const std::string& domain) {
    const auto [phase, quantity, isStationary] = split(name);
    const auto total =
        std::find_if(std::begin(totals), std::end(totals), [&](const Total& known) { return quantity == known.name; });
    const bool isVelocity = quantity == velocityName;
    if (!isVelocity && total == std::end(totals))
        return nullptr;
    const bool isKnownAtRest = isOnlyStationary(phase + quantity, domain);
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    const bool isMadeHere = !isVelocity && isCgns(results) && !results.getVariableInfoMap().contains(phase + quantity);
    const GenericZAQObject* object =
        isStationary || isKnownAtRest || isMadeHere ? DataStorage::instance()->getVariableObject(name) : nullptr;
    const DomainGeometry* mesh =
        object && !object->isA("user-variable") ? DataStorage::instance()->getDomainGeometry(domain) : nullptr;
    if (!mesh)
        return nullptr;
    const size_t vertices = mesh->getVertices().size();
    const std::string velocity = phase + std::string(velocityName), stationary = velocity + std::string(suffix);
    if (quantity == "Total Enthalpy" && !isStationary && !find<ScalarVariable>(phase + total->source, domain))
        return makeTotalEnthalpyFromRest(phase, domain);
    if (!isVelocity)
        return makeTotalFrom(isStationary ? stationary : velocity, phase, *total, domain, vertices);
    if (isStationary && isKnownAtRest) // but not at this timestep
        return makeUndefined<VectorVariable>(vertices);
    return makeVelocityFrom(isStationary ? velocity : stationary, name, domain, *mesh);
}

std::string StationaryFrame::findOtherVelocity(const std::string& name, const std::string& domain) {
    const auto [phase, quantity, isStationary] = split(name);
    const TROVDIImp* results = quantity == velocityName ? OpenCases::getDI(domain, "") : nullptr;
    const std::string other = phase + quantity + std::string(isStationary ? "" : suffix);
    return results && !results->hasVariable(name, domain) && results->hasVariable(other, domain) ? other : "";
}

void StationaryFrame::takeFromOther(const std::string& name, const std::string& domain, const Triplet* places,
                                    std::span<float> xyz) {
    const FrameMotion motion(*OpenCases::getDI(domain, ""), domain, name.ends_with(suffix));
    parallelFor(xyz.size() / 3, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Triplet velocity(xyz[3 * i], xyz[3 * i + 1], xyz[3 * i + 2]);
            if (velocity.isUndefined())
                continue;
            const Triplet converted = motion.convert(velocity, places[i]);
            for (size_t c = 0; c < 3; ++c)
                xyz[3 * i + c] = converted[c];
        }
    });
}

std::string StationaryFrame::findVelocityAtRest(const std::string& name, const TROVDIImp& results) {
    const auto [phase, quantity, isStationary] = split(name);
    const std::string atRest = name + std::string(suffix);
    const bool goesOn = quantity == velocityName && !isStationary && isCgns(results) &&
                        DataStorage::instance()->hasVariableObject(atRest);
    return goesOn ? atRest : "";
}

bool StationaryFrame::isVelocityAtRest(const std::string& name, const TROVDIImp& results) {
    const auto [phase, quantity, isStationary] = split(name);
    return quantity == velocityName && isStationary && isCgns(results);
}

// --- Frames of domains that touch

static bool isSeenFromDomain(const std::string& name, std::set<std::string>& visited) {
    DataStorage& store = *DataStorage::instance();
    const GenericZAQObject* object = store.getVariableObject(name);
    if (!object || name.ends_with(suffix) || !visited.insert(name).second)
        return false;
    if (store.hasVariableObject(name + std::string(suffix)))
        return true;
    std::set<std::string> sources =
        ExpressionEvaluator::getVariablesUsed(Geometry::getGeometryInfo()->getVariableExpressions(name), false, name);
    for (const char* parameter : {"Variable", "Variable to Gradient", "Variable to Copy", "Velocity Names"})
        sources.merge(StringUtilities::stringToSet(object->getValue(parameter), ','));
    return std::ranges::any_of(sources, [&](const std::string& source) { return isSeenFromDomain(source, visited); });
}

bool StationaryFrame::isSeenFromDomain(const std::string& variable) {
    std::set<std::string> visited;
    return yol::isSeenFromDomain(variable, visited);
}

std::vector<size_t> StationaryFrame::findFrames(const std::vector<const DomainGeometry*>& domains,
                                                const TROVDIImp& results) {
    std::vector<FrameMotion> motions;
    Extents extents;
    for (const DomainGeometry* domain : domains) {
        motions.emplace_back(results, domain->getName(), true);
        extents.add(domain->getExtents());
    }
    return findLikeMotions(domains.size(), extents,
                           [&](size_t i, const Triplet& point) { return motions[i].at(point); });
}

// Whether the results tell the heat capacity of a gas outright.
static bool tellsHeatCapacity(const TROVDIImp& results, const std::string& phase) {
    const auto& variables = results.getVariableInfoMap();
    const auto has = [&](const char* name) { return variables.contains(phase + name); };
    if (!has("Pressure") || !has("Density") || !has("Temperature"))
        return false;
    constexpr const char* tellingNames[] = {"SpecificHeatPressure", ratioName, "Local Speed of Sound"};
    const auto* const file = dynamic_cast<const trovdi::DIGasSource*>(&results);
    const auto isTold = [&](const auto& domain) {
        constexpr double any = 1; // gas constant, which the flow tells
        return file && file->getHeatCapacityRatio(domain.first, any) > 1;
    };
    return std::ranges::any_of(tellingNames, has) || std::ranges::any_of(results.getDomainInfoMap(), isTold);
}

std::vector<StationaryFrame::Description> StationaryFrame::describeVariables(const TROVDIImp& results) {
    std::vector<Description> found;
    const auto& variables = results.getVariableInfoMap();
    if (!hasMovingDomain(results))
        return found;
    for (const auto& [name, velocity] : variables) {
        if (velocity.type != 3 || (name != velocityName && !name.ends_with("." + std::string(velocityName))))
            continue;
        const std::string phase = name.substr(0, name.size() - velocityName.size());
        const auto add = [&](const trovdi::DIVariableInfo& source, std::string_view quantity,
                             const std::string& description, const std::vector<std::string>& others) {
            const std::string own = phase + std::string(quantity), atRest = own + std::string(suffix);
            if (variables.contains(atRest))
                return;
            found.push_back({describe(source, atRest, description + " in the stationary frame"), name, others});
            if (isCgns(results) && !variables.contains(own))
                found.push_back({describe(source, own, description + " as the domain sees it"), name, others});
        };
        add(velocity, velocityName, "Velocity", {});
        for (const Total& total : totals) {
            const auto source = variables.find(phase + total.source);
            const bool hasProperty = *total.property && variables.contains(phase + total.property);
            if (source == variables.end() ||
                (*total.property && !hasProperty && !(total.isDivided && tellsHeatCapacity(results, phase))))
                continue;
            trovdi::DIVariableInfo info = source->second;
            info.hybrid = velocity.hybrid;
            std::vector<std::string> others = {phase + total.source};
            if (hasProperty)
                others.push_back(phase + total.property);
            else if (total.isDivided)
                others.insert(others.end(), {phase + "Pressure", phase + "Density"});
            if (total.name != "Total Enthalpy")
                others.push_back(ratioName);
            add(info, total.name, total.description, others);
        }
    }
    return found;
}

} // namespace yol
